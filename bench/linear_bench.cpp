// What is read of linear symbols, and how fast, beside zxing-cpp and zbar.

#include <benchmark/benchmark.h>

#include <cstring>
#include <random>

#include "scanner/scan_pipeline.h"
#include "symbology/check_characters.h"
#include "symbology/upce.h"
#include "tests/peers/wear.h"
#include "tests/peers/zbar_peer.h"
#include "tests/peers/zint_peer.h"
#include "tests/peers/zxing_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;
using enum BarCodeReadType;

std::string RandomText(std::mt19937& random, std::string_view alphabet, int least, int most) {
  std::string text(least + random() % (most - least + 1), ' ');
  for (char& c : text) c = alphabet[random() % alphabet.size()];
  return text;
}

constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kCapitals = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-.";
constexpr std::string_view kLetters =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-/.";

// `length` digits and their GTIN check digit. With a leading 0 EAN-13 would be UPC-A.
std::string Gtin(std::mt19937& random, int length, char first = 0) {
  std::string digits = RandomText(random, kDigits, length, length);
  if (digits[0] == '0') digits[0] = '4';
  if (first) digits[0] = first;
  int sum = 0;
  for (int i = 0; i < length; ++i) sum += (digits[length - 1 - i] - '0') * (i % 2 == 0 ? 3 : 1);
  return digits + static_cast<char>('0' + (10 - sum % 10) % 10);
}

// Number system, six digits and check digit.
std::string UpceNumber(std::mt19937& random) {
  std::string digits = RandomText(random, kDigits, 7, 7);
  digits[0] = static_cast<char>('0' + random() % 2);
  // Zeros before those that were left out have a shorter form.
  const int last = digits[6] - '0';
  if (last > 2) digits[std::min(last, 5)] = static_cast<char>('3' + random() % 7);
  return digits + ToUtf8(*symbology::GtinCheck(symbology::ExpandToUpca(FromUtf8(digits))));
}

// zbar tells the whole number.
std::string ToUpca(const std::string& upce) {
  return ToUtf8(symbology::ExpandToUpca(FromUtf8(upce.substr(0, 7)))) + upce.back();
}

struct Symbology {
  const char* name;
  int zint;
  BarCodeReadType type;
  const char* zxing;  // null where Debian's build aborts now and then
  std::string (*text)(std::mt19937&);
  int inputMode = 1;
  int option2 = 0;           // for Code 11: one check character
  const char* implied = "";  // what readers tell before the text
};

constexpr Symbology kSymbologies[] = {
    {"Code128", 20, Code128, "Code128",
     [](std::mt19937& r) { return RandomText(r, kLetters, 4, 16); }},
    {"GS1Code128", 16, GS1Code128, "Code128",
     [](std::mt19937& r) {
       return "[01]" + Gtin(r, 13) + "[10]" + RandomText(r, kLetters, 1, 6) + "[21]" +
              RandomText(r, kDigits, 1, 6);
     },
     2},
    {"EAN13", 13, EAN13, "EAN13", [](std::mt19937& r) { return Gtin(r, 12); }},
    {"EAN8", 14, EAN8, "EAN8", [](std::mt19937& r) { return Gtin(r, 7); }},
    {"UPCA", 34, UPCA, "UPCA", [](std::mt19937& r) { return Gtin(r, 11); }},
    {"UPCE", 37, UPCE, "UPCE", UpceNumber},
    {"Code39", 8, Code39Standard, "Code39",
     [](std::mt19937& r) { return RandomText(r, kCapitals, 3, 14); }},
    {"Codabar", 18, Codabar, "Codabar",
     [](std::mt19937& r) { return "A" + RandomText(r, kDigits, 4, 14) + "B"; }},
    {"Code11", 1, Code11, "", [](std::mt19937& r) { return RandomText(r, kDigits, 3, 8); }, 1, 1},
    {"Interleaved2of5", 3, Interleaved2of5, "ITF",
     [](std::mt19937& r) { return RandomText(r, kDigits, 12, 12); }},
    {"ITF14", 3, ITF14, "ITF", [](std::mt19937& r) { return Gtin(r, 13); }},
    {"Standard2of5", 7, Standard2of5, "",
     [](std::mt19937& r) { return RandomText(r, kDigits, 4, 12); }},
    {"Matrix2of5", 2, Matrix2of5, "",
     [](std::mt19937& r) { return RandomText(r, kDigits, 4, 12); }},
    {"IATA2of5", 4, IATA2of5, "", [](std::mt19937& r) { return Gtin(r, 4 + r() % 9); }},
    {"MSI", 47, MSI, "", [](std::mt19937& r) { return RandomText(r, kDigits, 4, 12); }},
    {"Code93", 25, Code93Standard, "Code93",
     [](std::mt19937& r) { return RandomText(r, kLetters.substr(0, 36), 4, 14); }},
    {"DataBar", 29, DatabarOmniDirectional, nullptr, [](std::mt19937& r) { return Gtin(r, 13); }, 1,
     0, "01"},
    {"DataBarLimited", 30, DatabarLimited, nullptr,
     [](std::mt19937& r) { return Gtin(r, 13, '1'); }, 1, 0, "01"},
    {"DataBarExpanded", 31, DatabarExpanded, nullptr,
     [](std::mt19937& r) { return "[01]" + Gtin(r, 13) + "[10]" + RandomText(r, kLetters, 1, 6); },
     2},
};

struct Wear {
  const char* name;
  double module;  // in pixels
  GrayPicture (*apply)(GrayPicture picture, std::mt19937& random);
};

constexpr Wear kWears[] = {
    {"clean", 2, [](GrayPicture p, std::mt19937&) { return p; }},
    {"1.5px", 1.5, [](GrayPicture p, std::mt19937&) { return p; }},
    {"1.2px", 1.2, [](GrayPicture p, std::mt19937&) { return p; }},
    {"1px", 1.03, [](GrayPicture p, std::mt19937&) { return p; }},
    {"blur", 2.3, [](GrayPicture p, std::mt19937&) { return Blur(p, 1.6); }},
    {"blur2", 3.7, [](GrayPicture p, std::mt19937&) { return Blur(p, 3.3); }},
    {"noise", 2.3, [](GrayPicture p, std::mt19937& r) { return AddNoise(p, 40, r()); }},
    {"noise2", 1.7, [](GrayPicture p, std::mt19937& r) { return AddNoise(Blur(p, 0.8), 30, r()); }},
    {"shade", 2.3,
     [](GrayPicture p, std::mt19937& r) { return AddNoise(Shade(Blur(p, 1), 0.15), 4, r()); }},
    {"turned", 2.3, [](GrayPicture p, std::mt19937& r) { return Turn(p, r() % 3600 / 10.0); }},
    {"turned2", 1.6,
     [](GrayPicture p, std::mt19937& r) {
       return AddNoise(Blur(Turn(p, r() % 3600 / 10.0), 0.7), 15, r());
     }},
};

// Readers differ in brackets, separators, the zeros that make UPC-A an EAN-13, and the letters at
// Codabar's ends.
std::string Plain(std::string text) {
  const bool isCodabar = text.size() > 2 && text.front() == 'A' && text.back() == 'B' &&
                         text.find_first_not_of(kDigits, 1) == text.size() - 1;
  if (isCodabar) text = text.substr(1, text.size() - 2);
  if (text.starts_with("]C1")) text.erase(0, 3);
  std::erase_if(text, [](char c) { return std::strchr("[]()\x1d", c) != nullptr; });
  return text.erase(0, text.find_first_not_of('0'));
}

struct Count {
  int read = 0, wrong = 0;

  void Judge(const std::vector<std::string>& texts, const std::string& expected) {
    const auto right = std::ranges::count(texts, Plain(expected), Plain);
    read += right > 0;
    wrong += right < std::ssize(texts);
  }
};

std::vector<std::string> ReadKorvo(const GrayPicture& picture, BarCodeReadType types) {
  ScanContext context(GrayImage(picture.pixels, picture.width), {.readTypes = types});
  ScanPipeline(context.Settings()).Process(context);
  std::vector<std::string> texts;
  for (const auto& result : context.Results()) {
    const bool hasCheckDigit =
        !Contains(result.readType, Code128 | GS1Code128 | Code11 | Code93Standard | Code93Extended);
    texts.push_back(ToUtf8(hasCheckDigit ? result.Text() + result.checkText : result.Text()));
  }
  return texts;
}

std::vector<std::string> Texts(const std::vector<peers::Reading>& readings) {
  std::vector<std::string> texts;
  for (const auto& reading : readings) texts.push_back(reading.text);
  return texts;
}

// Of 100 symbols with random texts.
void ReadRate(benchmark::State& state, const Symbology& symbology, const Wear& wear) {
  Count korvo, all, zxing, zbar;
  for (auto _ : state) {
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
      const std::string text = symbology.text(random);
      const auto drawn = peers::DrawZint({.symbology = symbology.zint,
                                          .option2 = symbology.option2,
                                          .inputMode = symbology.inputMode,
                                          .height = 40},
                                         text, wear.module);
      const GrayPicture picture = wear.apply(drawn, random);
      const std::string told = symbology.implied + text;
      korvo.Judge(ReadKorvo(picture, symbology.type), told);
      all.Judge(ReadKorvo(picture, AllSupportedTypes), told);
      if (symbology.zxing) zxing.Judge(Texts(peers::ReadZxing(picture, symbology.zxing)), told);
      zbar.Judge(Texts(peers::ReadZbar(picture)), symbology.type == UPCE ? ToUpca(text) : told);
    }
  }
  state.counters["korvo"] = korvo.read;
  state.counters["korvo_wrong"] = korvo.wrong;
  state.counters["all_types"] = all.read;
  state.counters["all_wrong"] = all.wrong;
  state.counters["zxing"] = zxing.read;
  state.counters["zxing_wrong"] = zxing.wrong;
  state.counters["zbar"] = zbar.read;
  state.counters["zbar_wrong"] = zbar.wrong;
}

const bool kRatesRegistered = [] {
  for (const Symbology& symbology : kSymbologies) {
    for (const Wear& wear : kWears) {
      const std::string name = std::string("Rate/") + symbology.name + "/" + wear.name;
      benchmark::RegisterBenchmark(
          name.c_str(), [&](benchmark::State& state) { ReadRate(state, symbology, wear); })
          ->Iterations(1)
          ->Unit(benchmark::kMillisecond);
    }
  }
  return true;
}();

// One label of a megapixel.
const GrayPicture& Label() {
  static const GrayPicture label = [] {
    GrayPicture page(1250, 800, 235);
    peers::Paste(page, peers::DrawZint({.height = 60}, "Korvo 1234567890", 4), 150, 250);
    return peers::AddNoise(peers::Blur(page, 0.8), 4, 1);
  }();
  return label;
}

void LabelKorvo(benchmark::State& state) {
  const GrayImage image(Label().pixels, Label().width);
  for (auto _ : state) {
    ScanContext context(image, {.readTypes = state.range(0) ? AllSupportedTypes : Code128});
    ScanPipeline(context.Settings()).Process(context);
    if (context.Results().size() != 1) state.SkipWithError("not read");
  }
}
void LabelZxing(benchmark::State& state) {
  for (auto _ : state) {
    const auto found = peers::ReadZxing(Label(), state.range(0) ? "" : "Code128");
    if (found.size() != 1) state.SkipWithError("not read");
  }
}
void LabelZbar(benchmark::State& state) {
  for (auto _ : state) {
    if (peers::ReadZbar(Label()).size() != 1) state.SkipWithError("not read");
  }
}

BENCHMARK(LabelKorvo)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelZxing)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelZbar)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace korvo::scanner
