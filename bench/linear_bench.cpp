// What is read of linear symbols, and how fast, beside zxing-cpp and zbar.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "bench/random_symbols.h"
#include "bench/reader_race.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/wear.h"
#include "tests/support/zbar_peer.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;
using scanner::GrayImage;
using scanner::ScanContext;
using scanner::ScanPipeline;
using enum BarCodeReadType;

// One way to spoil a picture, with the module size at which the symbol is drawn before that.
struct Wear {
  const char* name;
  double module;  // in pixels
  GrayPicture (*apply)(GrayPicture picture, std::mt19937& random);
};

// Lambdas without captures turn into plain function pointers, which lets the table be constant.
// Angles come in tenths of a degree: a random 1234 turns by 123.4, and the largest is 359.9.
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
       // Noise comes last, since turning and blurring after it would smooth it away.
       return AddNoise(Blur(Turn(p, r() % 3600 / 10.0), 0.7), 15, r());
     }},
};

struct Count {
  int read = 0, wrong = 0;

  // A symbol counts as read once, however often its text is told, and as wrong once if any text
  // differs. The right text beside a false one raises both counts; no text at all raises neither.
  void Judge(const std::vector<std::string>& texts, const Symbology& symbology,
             const std::string& expected) {
    const auto right = std::ranges::count_if(
        texts, [&](const std::string& text) { return Says(text, symbology, expected); });
    read += right > 0;
    wrong += right < std::ssize(texts);
  }
};

std::vector<std::string> Texts(const std::vector<peers::Reading>& readings) {
  std::vector<std::string> texts;
  for (const auto& reading : readings) texts.push_back(reading.text);
  return texts;
}

// Of 100 symbols with random texts.
void ReadRate(benchmark::State& state, const Symbology& symbology, const Wear& wear) {
  // These add up over all iterations, so the rates are out of 100 only because the benchmark is
  // registered with a single one.
  Count korvo, all, zxing, zbar;
  for (auto _ : state) {
    // The fixed seed gives each run the same symbols. Texts and wear draw from this one sequence,
    // so another draw in either changes the symbols that follow.
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
      const std::string text = symbology.text(random);
      // Drawn once, so that all readers judge the very same picture.
      const GrayPicture picture = wear.apply(Draw(symbology, text, wear.module), random);
      const auto judge = [&](Count& count, const std::vector<std::string>& texts) {
        count.Judge(texts, symbology, text);
      };
      judge(korvo, ReadKorvo(picture, symbology.type));
      judge(all, ReadKorvo(picture, kEveryType));
      // Where a symbology has no name for zxing, its counters stay 0, which then does not mean
      // that it failed.
      if (symbology.zxing) judge(zxing, Texts(peers::ReadZxing(picture, symbology.zxing)));
      judge(zbar, Texts(peers::ReadZbar(picture)));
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

// Setting this constant registers the benchmarks before main() runs. Each keeps references to its
// symbology and wear, so both must live until the benchmarks have run.
const bool kRatesRegistered = [] {
  for (const Symbology& symbology : Symbologies()) {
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
  // Drawn at the first call and then shared, so the readers get the same million pixels, 1250 by
  // 800.
  static const GrayPicture label = [] {
    GrayPicture page(1250, 800, 235);
    peers::Paste(page, peers::DrawZint({.height = 60}, "Korvo 1234567890", 4), 150, 250);
    return peers::AddNoise(peers::Blur(page, 0.8), 4, 1);
  }();
  return label;
}

void LabelKorvo(benchmark::State& state) {
  // Made outside the loop, so its cost is not in the time. The context is new in each round
  // because it collects the results.
  const GrayImage image(Label().pixels, Label().width);
  for (auto _ : state) {
    ScanContext context(image, state.range(0) ? AllSupportedTypes : Code128);
    ScanPipeline(context.ReadTypeMask()).Process(context);
    // Exactly one result is expected; none, or a second one, is reported as an error, so that a
    // fast miss does not pass for speed.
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

// The argument "all" is 0 to look for Code 128 alone and 1 for all types. The zbar reader takes no
// choice of types and so runs once.
BENCHMARK(LabelKorvo)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelZxing)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelZbar)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace korvo::bench
