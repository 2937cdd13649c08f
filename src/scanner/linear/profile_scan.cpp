#include "scanner/linear/profile_scan.h"

#include <algorithm>
#include <cmath>

#include "scanner/linear/edge_rhythm.h"
#include "scanner/linear/profile_decoder.h"

namespace korvo::scanner {
namespace {

constexpr float kPixel = ScanLine::kPartsOfPixel;
constexpr float kLeastModule = 0.8f;  // in pixels
// Blur swallows narrow elements but makes no new ones, noise makes few.
constexpr float kFewestElements = 0.3f, kMostElements = 1.1f;
// Where modules grow less, the decoder finds out for itself.
constexpr float kLeastGrowth = 0.02f;
// In modules. Narrow bars in a row may look like a light element of their own.
constexpr float kWidestSpace = 16;
// How much the guards must look like the picture; short ones tell less.
constexpr float kLeastLikeness = 0.4f, kLeastLikenessOfShort = 0.2f;
constexpr int kShortGuard = 10;  // in modules
// How well the edges of tilted symbols keep in step, where many layouts would have to be tried.
constexpr float kLeastStep = 0.35f;
// Of the quiet zone that sharp symbols need.
constexpr float kQuiet = 0.8f;

class ProfileScan {
 public:
  ProfileScan(const ScanLine& line, const SymbologyRules& rules, const SymbolLayout::List& layouts,
              float leastLead)
      : line_(line),
        rules_(rules),
        layouts_(layouts),
        leastLead_(leastLead),
        decoder_(line.Samples()),
        rhythm_(line.Samples()) {}

  DecodeResultList Find() const {
    DecodeResultList found;
    const int last = static_cast<int>(line_.GetRuns().size()) - 1;
    for (int before = 0; before < last; before += 2) {
      int widest = 0;
      for (int after = before + 2; after <= last && StandsOut(before, widest); after += 2) {
        std::optional<DecodeResult> result;
        if (StandsOut(after, widest)) result = ReadBetween(before, after, widest);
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

  bool IsQuiet(int run, float module) const {
    return line_.IsEnd(run) ||
           line_.GetRuns()[run] >= kQuiet * rules_.quietZoneRatio * module * kPixel;
  }

  std::optional<DecodeResult> ReadBetween(int before, int after, int widestSpace) const {
    auto reading = ReadBest(before, after, widestSpace, false);
    if (!reading) reading = ReadBest(before, after, widestSpace, true);
    if (!reading) return std::nullopt;
    DecodeResult result(reading->codes, before + 1, after - 1, reading->start, reading->stop,
                        rules_.readType);
    result.confidence = 100 * (1 - 2 * reading->error);
    return result;
  }

  // Of several layouts that seem to fit, the one whose drawing is most like the picture. The
  // modules of tilted ones grow from one end to the other.
  std::optional<ProfileDecoder::Reading> ReadBest(int before, int after, int widestSpace,
                                                  bool isTilted) const {
    const int elements = after - before - 1;
    const float begin = line_.Offset(before + 1) / kPixel, end = line_.Offset(after) / kPixel;
    const bool isShort = layouts_[0].slots[0].part->ModuleCount() < kShortGuard;
    const float leastLikeness = isShort ? kLeastLikenessOfShort : kLeastLikeness;
    const float leastStep = layouts_.size() > 1 ? kLeastStep : 0;
    std::optional<ProfileDecoder::Reading> best;
    for (const SymbolLayout& layout : layouts_) {
      const float module = (end - begin) / layout.Modules();
      if (module < kLeastModule || widestSpace > kWidestSpace * module * kPixel ||
          elements < kFewestElements * layout.elements ||
          elements > kMostElements * layout.elements || !IsQuiet(before, module) ||
          !IsQuiet(after, module)) {
        continue;
      }
      const float growth =
          isTilted ? rhythm_.FindGrowth(begin, end, layout.Modules(), leastStep) : 0;
      if (isTilted && std::abs(growth) < kLeastGrowth) continue;
      const ModulePlace place = {begin, module * (1 - growth), module * growth / layout.Modules()};
      if (decoder_.LikenessOfGuards(layout, place) < leastLikeness) continue;
      auto reading = decoder_.Decode(layout, place);
      if (!reading || reading->lead < leastLead_) continue;
      if (!best || reading->error < best->error) best = std::move(reading);
    }
    return best;
  }

  const ScanLine& line_;
  const SymbologyRules& rules_;
  const SymbolLayout::List& layouts_;
  const float leastLead_;
  const ProfileDecoder decoder_;
  const EdgeRhythm rhythm_;
};

}  // namespace

DecodeResultList ScanProfile(const ScanLine& line, const SymbologyRules& rules,
                             const SymbolLayout::List& layouts, float leastLead) {
  return ProfileScan(line, rules, layouts, leastLead).Find();
}

}  // namespace korvo::scanner
