// Pages with ten linear symbols, each turned its own way: how many are found, and how fast.

#include <benchmark/benchmark.h>

#include <algorithm>

#include "scanner/context/read_types.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zbar_peer.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// The page has four columns, so ten symbols fill three rows, the last one in part.
constexpr int kSymbols = 10;

// From "Parcel 100" to "Parcel 109": all differ and are equally long.
std::string TextOf(int i) { return "Parcel " + std::to_string(100 + i); }

GrayPicture DrawPage(GrayPicture page) {
  const int cell = page.width / 4;
  for (int i = 0; i < kSymbols; ++i) {
    // The angles run from 5 to 329 degrees in steps of 36, and none is a multiple of 90, so no
    // symbol lies straight.
    const auto symbol = peers::Turn(peers::DrawZint({.height = 25}, TextOf(i), 2), 36 * i + 5);
    // Division comes before multiplication here. On a page 1600 wide a cell is 400, and symbol 9
    // goes to column 1, row 2, at 400, 800.
    peers::Paste(page, symbol, i % 4 * cell, i / 4 * cell);
  }
  return page;
}

std::vector<std::string> ReadKorvo(const GrayPicture& page) {
  ScanContext context(GrayImage(page.pixels, page.width), ReadTypeMask::kLinear);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  std::vector<std::string> texts;
  for (const DecodeResult& result : context.Results()) texts.push_back(ToUtf8(result.Text()));
  return texts;
}

std::vector<std::string> Texts(const std::vector<peers::Reading>& readings) {
  std::vector<std::string> texts;
  for (const auto& reading : readings) texts.push_back(reading.text);
  return texts;
}

using Reader = std::vector<std::string> (*)(const GrayPicture& page);

// Gives all readers one shape. Korvo and zxing are told to look for linear symbols only.
constexpr std::pair<const char*, Reader> kReaders[] = {
    {"Korvo", ReadKorvo},
    {"Zxing", [](const GrayPicture& page) { return Texts(peers::ReadZxing(page, "LinearCodes")); }},
    {"Zbar", [](const GrayPicture& page) { return Texts(peers::ReadZbar(page)); }},
};

const bool kRegistered = [] {
  // Static, as the benchmarks run long after this function has returned and hold the pages by
  // reference.
  static const std::pair<const char*, GrayPicture> pages[] = {
      {"White", DrawPage(GrayPicture(1600, 1200))},
      {"Text", DrawPage(peers::TextPage(1600, 1200))},
      {"Photo", DrawPage(peers::PhotoPage(1600, 1200))},
  };
  for (const auto& [kind, page] : pages) {
    for (const auto& [name, read] : kReaders) {
      const auto run = [&page = page, read = read](benchmark::State& state) {
        std::vector<std::string> texts;
        for (auto _ : state) texts = read(page);
        int found = 0;
        // Only the texts of the last round are judged. A symbol counts if its text is told exactly
        // once, so one told twice adds nothing; false texts cost nothing.
        for (int i = 0; i < kSymbols; ++i) found += std::ranges::count(texts, TextOf(i)) == 1;
        state.counters["found"] = found;
      };
      benchmark::RegisterBenchmark((std::string("TenSymbolsOn") + kind + "/" + name).c_str(), run)
          ->Unit(benchmark::kMillisecond);
    }
  }
  return true;
}();

}  // namespace
}  // namespace korvo::scanner
