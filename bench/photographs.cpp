// photographs FOLDER [SYMBOLOGY [alone]]: reads every picture of a folder whose index.json tells
// what each says, with our scanner, zxing-cpp and zbar, and prints who reads how many texts, wrong
// ones and processor times. With a symbology it also lists each picture that somebody misses;
// "alone" asks our scanner and zxing-cpp for nothing but the symbology of the picture. Pictures of
// whole pages have a list of texts and no symbology: the first word of their file's name groups
// them. SCALE=4 in the environment enlarges all pictures four times before they are read, SCALE=0.5
// halves them; PEERS=0 leaves out zxing-cpp and zbar, PEERS=one.so:other.so lets other builds of
// the library read in their place.

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include "bench/photograph_index.h"
#include "bench/reader_race.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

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

int Run(const std::string& folder, const std::string& only, bool alone, double scale) {
  const size_t readers = Readers().size();
  std::map<std::string, std::pair<int, std::vector<Score>>> table;
  for (const Photograph& photograph : ReadIndex(folder)) {
    if (!only.empty() && photograph.symbology.find(only) == std::string::npos) continue;
    peers::GrayPicture picture = Load(folder + "/" + photograph.file);
    if (scale != 1) picture = peers::ResizeSmoothly(picture, scale);
    const Wanted wanted = alone ? Alone(photograph.symbology) : Wanted{};
    auto& [count, scores] = table[photograph.symbology];
    scores.resize(readers);
    const int written = static_cast<int>(photograph.texts.size());
    count += written;
    std::string line;
    bool missed = false;
    const auto readings = Race(picture, wanted.type, wanted.zxing, 3);
    for (size_t i = 0; i < readers; ++i) {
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
  for (const std::string& name : Readers()) std::printf(" | %6s wrong      ms", name.c_str());
  std::vector<Score> totals(readers);
  int all = 0;
  for (const auto& [symbology, row] : table) {
    std::printf("\n%-18s %5d", symbology.c_str(), row.first);
    all += row.first;
    for (size_t i = 0; i < readers; ++i) {
      const Score& score = row.second[i];
      std::printf(" | %6d %5d %7.0f", score.read, score.wrong, score.milliseconds);
      totals[i].read += score.read;
      totals[i].wrong += score.wrong;
      totals[i].milliseconds += score.milliseconds;
    }
  }
  std::printf("\n%-18s %5d", "all", all);
  for (size_t i = 0; i < readers; ++i) {
    const Score& score = totals[i];
    std::printf(" | %6d %5d %7.0f", score.read, score.wrong, score.milliseconds);
  }
  std::printf("\n");
  return 0;
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  korvo::bench::AdmitBuilds(argc, argv);
  if (argc < 2) {
    std::fprintf(stderr, "usage: [SCALE=4] [PEERS=0] photographs FOLDER [SYMBOLOGY [alone]]\n");
    return 2;
  }
  const char* scale = std::getenv("SCALE");
  const double factor = scale ? std::atof(scale) : 1;
  if (!(factor > 0 && factor <= 20)) {
    std::fprintf(stderr, "SCALE is a number above 0 and up to 20.\n");
    return 2;
  }
  return korvo::bench::Run(argv[1], argc > 2 ? argv[2] : "", argc > 3, factor);
}
