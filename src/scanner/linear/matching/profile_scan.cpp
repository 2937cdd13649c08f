#include "scanner/linear/matching/profile_scan.h"

#include <algorithm>
#include <cmath>

namespace korvo::scanner {
namespace {

constexpr float kPixel = ScanLine::kPartsOfPixel;
constexpr float kLeastModule = 0.8f;  // in pixels; by camera
// Blur swallows narrow elements but makes no new ones, noise makes few.
constexpr float kFewestElements = 0.3f, kMostElements = 1.1f;  // by camera
// Of the quiet zone that sharp symbols need.
constexpr float kQuiet = 0.8f;  // by photographs

// Drawings that a line is worth. Symbols were read by the 33rd at most.
constexpr int kMostDrawings = 40;

class ProfileScan {
 public:
  ProfileScan(ScanLine& line, const SymbologyRules& rules, float leastLead)
      : line_(line),
        rules_(rules),
        leastLead_(leastLead),
        decoder_(line.Blurred().decoder),
        rhythm_(line.Blurred().rhythm) {}

  const SampleSequence& Samples() const { return decoder_.Line(); }

  // `layoutsOf` tells which layouts a symbol may have in a place.
  template <typename LayoutsOf>
  DecodeResultList Find(LayoutsOf layoutsOf) {
    DecodeResultList found;
    const int last = static_cast<int>(line_.GetRuns().size()) - 1;
    for (int before = 0; before < last; before += 2) {
      int widest = 0;
      for (int after = before + 2; after <= last && StandsOut(before, widest); after += 2) {
        if (drawings_ == kMostDrawings) return found;
        std::optional<DecodeResult> result;
        if (StandsOut(after, widest)) {
          const BlurredPlace place = PlaceBetween(before, after, widest);
          result = Read(place, layoutsOf(place), before + 1, after - 1);
        }
        if (result) {
          found.push_back(std::move(*result));
          before = after - 2;
          break;
        }
        widest = std::max(widest, line_.GetRuns()[after]);
      }
    }
    return found;
  }

 private:
  // A quiet zone is wider than all spaces within the symbol.
  bool StandsOut(int run, int widestSpace) const {
    return line_.IsEnd(run) || 8 * line_.GetRuns()[run] > 9 * widestSpace;
  }

  BlurredPlace PlaceBetween(int before, int after, int widestSpace) const {
    // Narrow bars in a row may look like a light element of their own, of 16 modules at most.
    BlurredPlace place{.begin = line_.Offset(before + 1) / kPixel,
                       .end = line_.Offset(after) / kPixel,
                       .leastModule = std::max(kLeastModule, widestSpace / kPixel / 16)};
    for (const int run : {before, after}) {
      if (line_.IsEnd(run)) continue;
      const float quiet = line_.GetRuns()[run] / kPixel;
      place.mostModule = std::min(place.mostModule, quiet / (kQuiet * rules_.quietZoneRatio));
    }
    return place;
  }

  std::optional<DecodeResult> Read(const BlurredPlace& place, const SymbolLayout::List& layouts,
                                   int first, int last) {
    if (layouts.empty()) return std::nullopt;
    const int elements = last - first + 1;
    auto reading = ReadBest(place, layouts, elements, false);
    // Long symbols show by themselves how much they grow, see ProfileDecoder.
    if (!reading && layouts.size() == 1) reading = ReadBest(place, layouts, elements, true);
    if (!reading) return std::nullopt;
    DecodeResult result(reading->codes, first, last, reading->start, reading->stop,
                        rules_.readType);
    result.confidence = 100 * (1 - 2 * reading->error);
    result.module = reading->module;
    return result;
  }

  // Of several layouts that seem to fit, the one whose drawing is most like the picture. The
  // modules of tilted ones grow from one end to the other.
  std::optional<ProfileDecoder::Reading> ReadBest(const BlurredPlace& place,
                                                  const SymbolLayout::List& layouts, int elements,
                                                  bool isTilted) {
    // Blur leaves little of guards that have no wide elements.
    const SymbolCharacterMatcher& guard = *layouts[0].slots[0].part;
    const float leastLikeness =
        guard.ModuleCount() > guard.ElementCount() ? 0.55f : 0.2f;  // by camera
    std::optional<ProfileDecoder::Reading> best;
    for (const SymbolLayout& layout : layouts) {
      if (drawings_ == kMostDrawings) break;
      const float module = (place.end - place.begin) / layout.Modules();
      if (module < place.leastModule || module > place.mostModule ||
          elements < kFewestElements * layout.elements ||
          elements > kMostElements * layout.elements) {
        continue;
      }
      const float growth =
          isTilted ? rhythm_.FindGrowth(place.begin, place.end, layout.Modules()) : 0;
      // Where modules grow less, the decoder finds out for itself.
      if (isTilted && std::abs(growth) < 0.02f) continue;
      const ModulePlace modules = {place.begin, module * (1 - growth),
                                   module * growth / layout.Modules()};
      if (decoder_.LikenessOfGuards(layout, modules) < leastLikeness) continue;
      ++drawings_;
      auto reading = decoder_.Decode(layout, modules);
      if (!reading || reading->lead < leastLead_) continue;
      if (!best || reading->error < best->error) best = std::move(reading);
    }
    return best;
  }

  const ScanLine& line_;
  const SymbologyRules& rules_;
  const float leastLead_;
  const ProfileDecoder& decoder_;
  const EdgeRhythm& rhythm_;
  int drawings_ = 0;
};

}  // namespace

DecodeResultList ScanProfile(ScanLine& line, const SymbologyRules& rules,
                             const SymbolLayout::List& layouts, float leastLead) {
  return ProfileScan(line, rules, leastLead)
      .Find([&](const BlurredPlace&) -> const SymbolLayout::List& { return layouts; });
}

DecodeResultList ScanProfile(ScanLine& line, const SymbologyRules& rules,
                             const RunWidthNormalizer& normalizer, float leastLead) {
  ProfileScan scan(line, rules, leastLead);
  return scan.Find(
      [&](const BlurredPlace& place) { return normalizer.Normalize(scan.Samples(), place); });
}

}  // namespace korvo::scanner
