/*
 * Times complete scans and single steps of image processing on generated pages of 1, 4 and 16
 * megapixels. One group shares the noisy page that Page keeps; the other is registered by
 * RegisterOnPages for four kinds of difficult pages. Pages are made before the timed loops, so
 * only the work counts.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <map>
#include <random>

#include "extras/scanner/line_segment_detector.h"
#include "extras/scanner/local_stats.h"
#include "extras/scanner/more_gray_filters.h"
#include "extras/scanner/shape_analyzer.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/min_max_filter.h"
#include "scanner/scan_pipeline.h"
#include "scanner/shapes/region_finder.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::scanner {
namespace {

// A noisy page with a Code 128 in its middle, four by three, of so many megapixels.
const peers::GrayPicture& Page(int megapixels) {
  // Each size is drawn once and kept. The elements of a std::map do not move when others are
  // added, so returned references stay valid.
  static std::map<int, peers::GrayPicture> pages;
  peers::GrayPicture& page = pages[megapixels];
  // operator[] has just made an empty picture if the size is new.
  if (page.width > 0) return page;
  // The page is 12 squares of this side, four by three: one megapixel gives 288.7, thus 1154 x 866
  // pixels.
  const double unit = std::sqrt(megapixels * 1e6 / 12);
  page = peers::GrayPicture(static_cast<int>(4 * unit), static_cast<int>(3 * unit));
  // A fixed seed gives the same noise in each run, which keeps times comparable.
  std::mt19937 random(1);
  for (int y = 0; y < page.height; ++y) {
    // Goes from 180 to at most 180 + 39 + 15 = 234, so it fits into a byte.
    for (int x = 0; x < page.width; ++x) page.At(x, y) = 180 + x * 40 / page.width + random() % 16;
  }
  const auto symbol = peers::DrawZint({.height = 50}, "Korvo 12345", 3);
  peers::Paste(page, symbol, page.width / 3, page.height / 3);
  return page;
}

// The image is built once before the loop. DoNotOptimize keeps the compiler from dropping work
// whose result nobody uses.
template <typename Work>
void Run(benchmark::State& state, Work work) {
  const peers::GrayPicture& page = Page(static_cast<int>(state.range(0)));
  const GrayImage image(page.pixels, page.width);
  for (auto _ : state) benchmark::DoNotOptimize(work(image));
}

// Does not go through Run, because ReadZxing takes the picture and not a GrayImage.
void ZxingReadsAll(benchmark::State& state) {
  const peers::GrayPicture& page = Page(static_cast<int>(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(peers::ReadZxing(page));
}

void KorvoReadsAll(benchmark::State& state) {
  Run(state, [](const GrayImage& image) {
    ScanContext context(image);
    ScanPipeline(context.ReadTypeMask()).Process(context);
    // A scan that misses the symbol, or finds more, must not pass as a fast one.
    if (context.Results().size() != 1) throw InvalidOperationException("The symbol is not read.");
    return context.Results().size();
  });
}

// Makes and registers one benchmark from an expression. The lambda captures nothing, so the
// expression has only `image` and constants to work with.
#define KORVO_IMAGING_BENCH(name, ...)                              \
  void name(benchmark::State& state) {                              \
    Run(state, [](const GrayImage& image) { return __VA_ARGS__; }); \
  }                                                                 \
  BENCHMARK(name)->Arg(1)->Arg(4)->Arg(16)->Unit(benchmark::kMillisecond)

BENCHMARK(KorvoReadsAll)->Arg(1)->Arg(4)->Arg(16)->Unit(benchmark::kMillisecond);
BENCHMARK(ZxingReadsAll)->Arg(1)->Arg(4)->Arg(16)->Unit(benchmark::kMillisecond);
KORVO_IMAGING_BENCH(BinarizeOtsu, GrayFilters::BinarizeOtsu(image));
KORVO_IMAGING_BENCH(MinMaxFilter11, MinMaxFilter(image, 11));
KORVO_IMAGING_BENCH(MidRangeThreshold, GrayFilters::MidRangeThreshold(image, 5));
KORVO_IMAGING_BENCH(AdaptiveThreshold, GrayFilters::AdaptiveThreshold(image, 5));
KORVO_IMAGING_BENCH(LocalMeanThreshold, GrayFilters::LocalMeanThreshold(image, 22, 0.05f));
KORVO_IMAGING_BENCH(LocalDeviationThreshold, GrayFilters::LocalDeviationThreshold(image, 7, 0.5f));
KORVO_IMAGING_BENCH(CombinedThreshold, GrayFilters::Combined(image));
KORVO_IMAGING_BENCH(MultiScaleThreshold,
                    LocalStats::MultiScaleThreshold(image, 30, 2, 3, 0.52f, 0.1f));

// Pages that are hard on whatever looks for shapes, with a symbol on them. Time should go with the
// pixels on all of them.
using MakePage = peers::GrayPicture (*)(int width, int height);

// The lambdas fix the last two to two arguments, since these functions can also be called with a
// third.
constexpr std::pair<const char*, MakePage> kPages[] = {
    {"Text", peers::TextPage},
    {"Photo", peers::PhotoPage},
    {"Halftone", [](int width, int height) { return peers::HalftonePage(width, height); }},
    {"Hatching", [](int width, int height) { return peers::HatchingPage(width, height); }},
};

void RegisterOnPages(const std::string& name, void (*work)(const peers::GrayPicture&)) {
  for (const auto& [kind, make] : kPages) {
    // Page maker and work are captured by value, because the benchmark runs after this function
    // has returned.
    const auto run = [make = make, work](benchmark::State& state) {
      const double unit = std::sqrt(static_cast<double>(state.range(0)) * 1e6 / 12);
      peers::GrayPicture page = make(static_cast<int>(4 * unit), static_cast<int>(3 * unit));
      // Turned by 20 degrees, the bars are parallel to no edge of the page.
      const auto symbol = peers::Turn(peers::DrawZint({.height = 50}, "Korvo 12345", 3), 20);
      peers::Paste(page, symbol, page.width / 3, page.height / 3);
      for (auto _ : state) work(page);
    };
    // The names are joined, for example RegionFinderOnText.
    benchmark::RegisterBenchmark((name + "On" + kind).c_str(), run)
        ->Arg(1)
        ->Arg(4)
        ->Arg(16)
        ->Unit(benchmark::kMillisecond);
  }
}

// The initializer registers the benchmarks before main starts; the value itself is not needed.
const bool kRegistered = [] {
  RegisterOnPages("ZxingReadsLinear", [](const peers::GrayPicture& page) {
    benchmark::DoNotOptimize(peers::ReadZxing(page, "LinearCodes"));
  });
  RegisterOnPages("RegionFinder", [](const peers::GrayPicture& page) {
    // The GrayImage is built in each round here and counts in the time, unlike in Run.
    benchmark::DoNotOptimize(RegionFinder(GrayImage(page.pixels, page.width)).Records().size());
  });
  RegisterOnPages("ShapeAnalyzer", [](const peers::GrayPicture& page) {
    const GrayImage image(page.pixels, page.width);
    // The analyzer needs a binary image, so the time includes this threshold.
    const GrayImage binary = GrayFilters::MidRangeThreshold(image, 5);
    benchmark::DoNotOptimize(ShapeAnalyzer(binary, image).Shapes().size());
  });
  RegisterOnPages("LineSegments", [](const peers::GrayPicture& page) {
    const GrayImage image(page.pixels, page.width);
    benchmark::DoNotOptimize(
        LineSegmentDetector::Detect(FloatImage(GrayImageOps::BoxMean(image, 1))).size());
  });
  return true;
}();

}  // namespace
}  // namespace korvo::scanner
