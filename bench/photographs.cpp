// photographs FOLDER [SYMBOLOGY [alone]]: reads every picture of a folder whose index.json tells
// what each says, with our scanner, zxing-cpp and zbar, and prints who reads how many texts, wrong
// ones and processor times. With a symbology it also lists each picture that somebody misses;
// "alone" asks our scanner and zxing-cpp for nothing but the symbology of the picture. Pictures of
// whole pages have a list of texts and no symbology: the first word of their file's name groups
// them.

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <string_view>

#include "bench/reader_race.h"
#include "common/text.h"

namespace korvo::bench {
namespace {

struct Photograph {
  std::string file, symbology;
  std::vector<std::string> texts;
};

// What to ask for when only one symbology is wanted. zxing-cpp's names; none means all.
struct Wanted {
  const char* symbology = "";
  BarCodeReadType type = kEveryType;
  const char* zxing = "";
};

constexpr Wanted kAlone[] = {
    {"aztec", BarCodeReadType::Aztec, "Aztec"},
    {"codabar", BarCodeReadType::Codabar, "Codabar"},
    {"code128", BarCodeReadType::Code128 | BarCodeReadType::GS1Code128, "Code128"},
    {"code39", BarCodeReadType::Code39Standard | BarCodeReadType::Code39Extended, "Code39"},
    {"datamatrix", BarCodeReadType::DataMatrix, "DataMatrix"},
    {"ean13", BarCodeReadType::EAN13 | BarCodeReadType::Supplement, "EAN-13"},
    {"ean8", BarCodeReadType::EAN8, "EAN-8"},
    {"itf", BarCodeReadType::Interleaved2of5, "ITF"},
    {"microqrcode", BarCodeReadType::MicroQR, "MicroQRCode"},
    {"micropdf417", BarCodeReadType::MicroPdf417, "PDF417"},
    {"pdf417", BarCodeReadType::Pdf417, "PDF417"},
    {"qrcode", BarCodeReadType::QR, "QRCode"},
    {"rss14", BarCodeReadType::DatabarOmniDirectional, "DataBar"},
    {"rssexpanded", BarCodeReadType::DatabarExpanded, "DataBarExpanded"},
    {"upca", BarCodeReadType::UPCA | BarCodeReadType::Supplement, "UPC-A"},
    {"upce", BarCodeReadType::UPCE, "UPC-E"},
};

Wanted Alone(const std::string& symbology) {
  for (const Wanted& wanted : kAlone) {
    if (symbology.starts_with(wanted.symbology)) return wanted;
  }
  return {};
}

// The text of a JSON string that begins behind its opening quote at `i`.
std::string JsonString(const std::string& json, size_t& i) {
  std::u16string text;
  std::string plain;
  const auto flush = [&] {
    plain += ToUtf8(text);
    text.clear();
  };
  for (; i < json.size() && json[i] != '"'; ++i) {
    if (json[i] != '\\') {
      flush();
      plain += json[i];
      continue;
    }
    const char escape = json[++i];
    if (escape == 'u') {
      text += static_cast<char16_t>(std::stoi(json.substr(i + 1, 4), nullptr, 16));
      i += 4;
    } else {
      flush();
      const size_t known = std::string("nrtbf").find(escape);
      plain += known == std::string::npos ? escape : "\n\r\t\b\f"[known];
    }
  }
  flush();
  ++i;
  return plain;
}

// The index is a list of objects of strings, and lists of strings.
std::vector<Photograph> ReadIndex(const std::string& path) {
  std::ifstream file(path);
  std::stringstream content;
  content << file.rdbuf();
  const std::string json = content.str();
  std::vector<Photograph> photographs;
  std::string key;
  bool isList = false;
  for (size_t i = 0; i < json.size();) {
    const char c = json[i++];
    if (c == '{') photographs.emplace_back();
    if (c == '[') isList = !key.empty();
    if (c == ']') {
      isList = false;
      key.clear();
    }
    if (c != '"' || photographs.empty()) continue;
    const std::string value = JsonString(json, i);
    if (key.empty()) {
      key = value;
      continue;
    }
    Photograph& photograph = photographs.back();
    if (key == "file") photograph.file = value;
    if (key == "symbology") photograph.symbology = value;
    if (key == "text" || key == "texts") photograph.texts.push_back(value);
    if (!isList) key.clear();
  }
  for (Photograph& photograph : photographs) {
    if (!photograph.symbology.empty()) continue;
    photograph.symbology = photograph.file.substr(0, photograph.file.find('-'));
  }
  return photographs;
}

// Readers differ in brackets, line ends and separators.
std::string Plain(std::string text) {
  // A leading function character is told by its symbology identifier.
  if (text.starts_with("]C1") || text.starts_with("]Q3") || text.starts_with("]d2"))
    text.erase(0, 3);
  std::string plain;
  for (const char c : text) {
    if (std::string_view("()\r\n\x1d").find(c) == std::string_view::npos) plain += c;
  }
  return plain;
}

// The six digits of UPC-E between a number system of 0 and any check digit, as UPC-A.
std::string ExpandUpce(std::string digits) {
  if (digits.size() == 7 || digits.size() == 8) digits = digits.substr(1, 6);
  if (digits.size() != 6) return digits;
  const char last = digits[5];
  if (last <= '2') return "0" + digits.substr(0, 2) + last + "0000" + digits.substr(2, 3);
  if (last == '3') return "0" + digits.substr(0, 3) + "00000" + digits.substr(3, 2);
  if (last == '4') return "0" + digits.substr(0, 4) + "00000" + digits[4];
  return "0" + digits.substr(0, 5) + "0000" + last;
}

// Readers differ in whether they tell check digits, start letters and number systems, and an
// add-on may come as a text of its own.
bool Says(const std::string& read, const std::string& written, const std::string& symbology) {
  const std::string text = Plain(written);
  std::string plain = symbology == "upce" ? ExpandUpce(read) : Plain(read);
  // The label of an imported car says so before its number.
  if (symbology == "vin" && plain.starts_with("I")) plain.erase(0, 1);
  const size_t rest = symbology.ends_with("extension") ? 7 : 2;
  return !plain.empty() && text.find(plain) != std::string::npos &&
         plain.size() + rest >= text.size();
}

struct Score {
  int read = 0, wrong = 0;
  double milliseconds = 0;
};

// A text is wrong where nobody wrote it and one of those that somebody wrote is missing.
Score Judge(const std::vector<std::string>& texts, const Photograph& photograph) {
  const auto says = [&](const std::string& read, const std::string& written) {
    return Says(read, written, photograph.symbology);
  };
  const auto isRead = [&](const std::string& written) {
    return std::ranges::any_of(texts, [&](const std::string& read) { return says(read, written); });
  };
  const auto isWritten = [&](const std::string& read) {
    return std::ranges::any_of(photograph.texts,
                               [&](const std::string& written) { return says(read, written); });
  };
  const int count = static_cast<int>(photograph.texts.size());
  const int read = static_cast<int>(std::ranges::count_if(photograph.texts, isRead));
  const int others = static_cast<int>(texts.size() - std::ranges::count_if(texts, isWritten));
  return {read, std::min(others, count - read)};
}

int Run(const std::string& folder, const std::string& only, bool alone) {
  std::map<std::string, std::pair<int, std::array<Score, 3>>> table;
  for (const Photograph& photograph : ReadIndex(folder + "/index.json")) {
    if (!only.empty() && photograph.symbology.find(only) == std::string::npos) continue;
    const peers::GrayPicture picture = Load(folder + "/" + photograph.file);
    const Wanted wanted = alone ? Alone(photograph.symbology) : Wanted{};
    auto& [count, scores] = table[photograph.symbology];
    const int written = static_cast<int>(photograph.texts.size());
    count += written;
    std::string line;
    bool missed = false;
    const auto readings = Race(picture, wanted.type, wanted.zxing, 3);
    for (size_t i = 0; i < scores.size(); ++i) {
      const auto& [texts, milliseconds] = readings[i];
      scores[i].milliseconds += milliseconds;
      const Score score = Judge(texts, photograph);
      scores[i].read += score.read;
      scores[i].wrong += score.wrong;
      missed = missed || score.read < written;
      line += "  " + std::to_string(score.read) + " of " + std::to_string(written);
      if (score.wrong > 0) line += " WRONG '" + Plain(texts[0]).substr(0, 30) + "'";
    }
    if (!only.empty() && missed) std::printf("%-42s %s\n", photograph.file.c_str(), line.c_str());
  }
  std::printf("%-18s %5s", "symbology", "count");
  for (const char* name : kReaders) std::printf(" | %6s wrong      ms", name);
  std::array<Score, 3> totals;
  int all = 0;
  for (const auto& [symbology, row] : table) {
    std::printf("\n%-18s %5d", symbology.c_str(), row.first);
    all += row.first;
    for (size_t i = 0; i < totals.size(); ++i) {
      const Score& score = row.second[i];
      std::printf(" | %6d %5d %7.0f", score.read, score.wrong, score.milliseconds);
      totals[i].read += score.read;
      totals[i].wrong += score.wrong;
      totals[i].milliseconds += score.milliseconds;
    }
  }
  std::printf("\n%-18s %5d", "all", all);
  for (const Score& t : totals) std::printf(" | %6d %5d %7.0f", t.read, t.wrong, t.milliseconds);
  std::printf("\n");
  return 0;
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: photographs FOLDER [SYMBOLOGY [alone]]\n");
    return 2;
  }
  return korvo::bench::Run(argv[1], argc > 2 ? argv[2] : "", argc > 3);
}
