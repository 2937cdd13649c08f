#include "scanner/linear/looks.h"

#include <array>
#include <utility>

namespace korvo::scanner {
namespace {

using Fault = ScanLine::Fault;

constexpr std::array kThirds = {1 / 6.0, 1 / 2.0, 5 / 6.0};
// Where blurred bars are read. The middle tells most; a glare may leave nothing but the ends, which
// are worth a look where that is quick.
constexpr std::array kBlurredStrips = {0.5, 0.17, 0.83, 0.11, 0.89, 0.33, 0.67, 0.25, 0.75};
constexpr size_t kFewStrips = Look::kFewStrips;
// High enough to quiet noise, low enough for bars that lean.
constexpr double kBlurredHeight = 8;

Look ForBlurred(ReaderSet readers, Evidence needs) {
  return {.readers = std::move(readers),
          .needs = needs,
          .strips = kBlurredStrips,
          .mostHeight = kBlurredHeight,
          .mostVain = kFewStrips,
          .leastContrast = RegionScanLine::kFaint,
          .contrastLater = RegionScanLine::kClear};
}

}  // namespace

std::vector<Look> PlanLooks(BarCodeReadType types) {
  const ReaderSet all = ReaderRegistry::CreateReaderSet(types);
  std::vector<Look> plan;
  // For scratches: on a high strip one across the bars is hardly a shadow. Some symbols have bars
  // and spaces so wide that they fall apart into several places.
  plan.push_back({.readers = all,
                  .strips = kThirds,
                  .mostVain = kThirds.size(),
                  .reach = 4,
                  .mayMeetNeighbours = true,
                  .leastContrast = RegionScanLine::kStrong});
  // For dead dots of a printer and dust on a scanner, which are there all the way down: one strip
  // tells.
  for (const Fault fault : {Fault::Slits, Fault::Specks}) {
    plan.push_back({.readers = all, .strips = kThirds, .mends = fault});
  }
  // For bars that run into each other, by their ink where they still have edges.
  Look byInk = ForBlurred(all, Evidence::WideSymbol);
  byInk.mayMeetNeighbours = byInk.weighsBars = true;
  plan.push_back(std::move(byInk));
  // Then by drawing them. It takes long to try all symbols, most of all those of narrow and wide
  // elements, so that one family follows the other.
  const auto draw = [&](Bars bars, size_t mostVain, size_t mostVainOnPage) {
    Look look = ForBlurred(ReaderRegistry::CreateReaderSet(types, bars), Evidence::SteadyBars);
    if (look.readers.IsEmpty()) return;
    look.mostVain = mostVain;
    look.mostVainOnPage = mostVainOnPage;
    look.draws = true;
    look.endsWithFirst = bars == Bars::Modules;  // all of which have check characters
    look.comparesEnds = bars == Bars::NarrowAndWide;
    plan.push_back(std::move(look));
  };
  draw(Bars::EanUpc, kBlurredStrips.size(), kFewStrips);
  draw(Bars::Modules, 2, kFewStrips);
  draw(Bars::NarrowAndWide, 1, kFewStrips);
  return plan;
}

}  // namespace korvo::scanner
