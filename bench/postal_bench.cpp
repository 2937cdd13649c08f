// What is read of postal codes, and how fast. Neither zxing-cpp nor zbar reads any of them.

#include <benchmark/benchmark.h>

#include <algorithm>

#include "raster/image_file.h"
#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/pages.h"
#include "tests/support/postal_symbols.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// Sends the picture through our own JPEG encoder and decoder to give it the losses of that
// quality. The grey value goes into three equal colour channels with full alpha, and MakeGray
// leads back to one.
GrayPicture ToJpeg(const GrayPicture& picture, int quality) {
  raster::Pixels pixels(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      std::fill_n(pixels.Row(y) + 4 * x, 3, picture.At(x, y));
      pixels.Row(y)[4 * x + 3] = 255;
    }
  }
  const Raster<uint8_t> gray =
      raster::MakeGray(raster::DecodeImage(raster::EncodeJpeg(pixels, quality))).values;
  // Sized by what was decoded, so that the copy below fits.
  GrayPicture result(gray.Width(), gray.Height());
  std::ranges::copy(gray.Data(), result.pixels.begin());
  return result;
}

// One kind of damage: the symbol is drawn with bars of the given width, then `apply` spoils it.
// Whatever is random must come from the generator passed in, or runs would no longer repeat.
struct Wear {
  const char* name;
  double bar;  // its width in pixels; the next one stands two widths on
  GrayPicture (*apply)(const GrayPicture& picture, std::mt19937& random);
};

// The lambdas capture nothing, which lets them become the plain function pointers of a constant
// table.
constexpr Wear kWears[] = {
    {"clean", 3, [](const GrayPicture& p, std::mt19937&) { return p; }},
    {"1.5px", 1.5, [](const GrayPicture& p, std::mt19937&) { return p; }},
    {"1.2px", 1.2, [](const GrayPicture& p, std::mt19937&) { return p; }},
    {"1px", 1.03, [](const GrayPicture& p, std::mt19937&) { return p; }},
    {"blur", 2.3, [](const GrayPicture& p, std::mt19937&) { return Blur(p, 1.4); }},
    {"blur2", 4, [](const GrayPicture& p, std::mt19937&) { return Blur(p, 3); }},
    {"noise", 2.3, [](const GrayPicture& p, std::mt19937& r) { return AddNoise(p, 40, r()); }},
    {"noise2", 1.7,
     [](const GrayPicture& p, std::mt19937& r) { return AddNoise(Blur(p, 0.8), 30, r()); }},
    {"shade", 2.3,
     [](const GrayPicture& p, std::mt19937& r) {
       return AddNoise(Shade(Blur(p, 1), 0.15), 4, r());
     }},
    {"jpeg", 1.7, [](const GrayPicture& p, std::mt19937&) { return ToJpeg(p, 25); }},
    {"turned", 2.3,
     [](const GrayPicture& p, std::mt19937& r) { return Turn(p, r() % 3600 / 10.0); }},
    {"turned2", 1.6,
     [](const GrayPicture& p, std::mt19937& r) {
       // Angles come in tenths of a degree, from 0 to 359.9: a remainder of 1234 turns by 123.4.
       return AddNoise(Blur(Turn(p, r() % 3600 / 10.0), 0.7), 15, r());
     }},
    // Each corner moves in by up to 8 %.
    {"tilted", 2.5,
     [](const GrayPicture& p, std::mt19937& r) {
       // For a side of 500 pixels and a remainder of 50 this is 500 * 0.08 * 50 / 100 = 20 pixels,
       // out of 40 at most.
       const auto in = [&](int size) { return size * 0.08 * (r() % 101) / 100; };
       const double left = in(p.width), right = p.width - in(p.width), top = in(p.height);
       return Tilt(p, p.width, p.height,
                   {{{left, top},
                     {right, in(p.height)},
                     {p.width - in(p.width), p.height - in(p.height)},
                     {in(p.width), p.height - in(p.height)}}});
     }},
    {"letter", 2,
     [](const GrayPicture& p, std::mt19937& r) {
       // The code lies among lines of text, turned by -5 to 4.9 degrees, so it must also be found
       // and not merely read.
       GrayPicture page = peers::TextPage(700, 400);
       peers::Paste(page, Turn(p, r() % 100 / 10.0 - 5), 20 + r() % 100, 60 + r() % 200);
       return AddNoise(Blur(page, 0.8), 8, r());
     }},
};

// Of 100 symbols with random texts.
void ReadRate(benchmark::State& state, size_t post, const Wear& wear) {
  // Both counts run on over all rounds of the loop, so they are out of 100 only because the
  // benchmark is registered with a single iteration.
  int read = 0, wrong = 0;
  for (auto _ : state) {
    // The fixed seed makes runs comparable. Wears that draw random numbers share this generator
    // with the texts, so after the first symbol their texts differ from those of the wears that
    // draw none.
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
      // Makes symbols for all posts and copies the one wanted, as the list is gone after this
      // statement.
      const PostalSymbol symbol = RandomPostalSymbols(random)[post];
      const GrayPicture drawn = peers::DrawZint({.symbology = symbol.zint}, symbol.text, wear.bar);
      const GrayPicture picture = wear.apply(drawn, random);
      ScanContext context(GrayImage(picture.pixels, picture.width), ReadTypeMask::kPostal);
      ScanPipeline(context.ReadTypeMask()).Process(context);
      const DecodeResultList& results = context.Results();
      const auto right = std::ranges::count_if(results, [&](const DecodeResult& result) {
        return result.readType == symbol.type && ToUtf8(result.Text()) == symbol.expected;
      });
      read += right > 0;
      // A picture counts once as wrong if any result has another type or text, even beside a right
      // one: two results with one right add to both counts. No result at all is a miss, not an
      // error.
      wrong += right != std::ssize(results);
    }
  }
  state.counters["read"] = read;
  state.counters["wrong"] = wrong;
}

// Initialising this constant registers a benchmark for each pair of post and wear before main
// runs. The order of kPosts must be that of RandomPostalSymbols, because ReadRate uses the
// position as index.
const bool kRatesRegistered = [] {
  constexpr const char* kPosts[] = {"OneCode", "RM4SCC", "Postnet", "Planet", "AustraliaPost"};
  for (size_t post = 0; post < std::size(kPosts); ++post) {
    for (const Wear& wear : kWears) {
      const std::string name = std::string("PostalRate/") + kPosts[post] + "/" + wear.name;
      // The benchmark runs long after this loop, so `post` is captured by value; `wear` refers to
      // an element of the static table and may stay a reference.
      benchmark::RegisterBenchmark(
          name.c_str(), [&, post](benchmark::State& state) { ReadRate(state, post, wear); })
          ->Iterations(1)
          ->Unit(benchmark::kMillisecond);
    }
  }
  return true;
}();

// Four megapixels, with an address and a code or without.
void Letter(benchmark::State& state) {
  GrayPicture page(2400, 1700, 235);
  peers::Paste(page, peers::TextPage(900, 400), 1000, 800);
  const bool hasCode = state.range(0);
  if (hasCode) {
    const auto code = peers::DrawZint({.symbology = 85}, "01234567094987654321-01234", 4, 3);
    peers::Paste(page, code, 1200, 1300);
  }
  const GrayPicture worn = peers::AddNoise(peers::Blur(page, 0.8), 4, 1);
  const GrayImage image(worn.pixels, worn.width);
  for (auto _ : state) {
    ScanContext context(image, ReadTypeMask::kPostal);
    ScanPipeline(context.ReadTypeMask()).Process(context);
    // The flag compares as 0 or 1: exactly one result is due with the code and none without, so a
    // code imagined in the address fails as well.
    if (context.Results().size() != hasCode) state.SkipWithError("not read");
  }
}
BENCHMARK(Letter)->ArgName("code")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvo::scanner
