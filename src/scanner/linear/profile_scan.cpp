#include "scanner/linear/profile_scan.h"

#include <algorithm>

#include "scanner/linear/profile_decoder.h"

namespace korvo::scanner {
namespace {

constexpr float kPixel = ScanLine::kPartsOfPixel;
constexpr float kLeastModule = 0.8f * kPixel;
// Blur swallows narrow elements but makes no new ones, noise makes few.
constexpr float kFewestElements = 0.3f, kMostElements = 1.1f;
// In modules. Narrow bars in a row may look like a light element of their own.
constexpr float kWidestSpace = 16;
// How much the guards must look like the picture; short ones tell less.
constexpr float kLeastLikeness = 0.4f, kLeastLikenessOfShort = 0.2f;
constexpr int kShortGuard = 10;  // in modules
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
        decoder_(line.Samples()) {}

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
    return line_.IsEnd(run) || line_.GetRuns()[run] >= kQuiet * rules_.quietZoneRatio * module;
  }

  // Of several layouts that seem to fit, the one whose drawing is most like the picture.
  std::optional<DecodeResult> ReadBetween(int before, int after, int widestSpace) const {
    const int elements = after - before - 1;
    const int begin = line_.Offset(before + 1), end = line_.Offset(after);
    const bool isShort = layouts_[0].slots[0].part->ModuleCount() < kShortGuard;
    const float leastLikeness = isShort ? kLeastLikenessOfShort : kLeastLikeness;
    std::optional<ProfileDecoder::Reading> best;
    for (const SymbolLayout& layout : layouts_) {
      const float module = static_cast<float>(end - begin) / layout.Modules();
      if (module < kLeastModule || widestSpace > kWidestSpace * module ||
          elements < kFewestElements * layout.elements ||
          elements > kMostElements * layout.elements || !IsQuiet(before, module) ||
          !IsQuiet(after, module)) {
        continue;
      }
      if (decoder_.LikenessOfGuards(layout, begin / kPixel, end / kPixel) < leastLikeness) continue;
      auto reading = decoder_.Decode(layout, begin / kPixel, end / kPixel);
      if (!reading || reading->lead < leastLead_) continue;
      if (!best || reading->error < best->error) best = std::move(reading);
    }
    if (!best) return std::nullopt;
    DecodeResult result(best->codes, before + 1, after - 1, best->start, best->stop,
                        rules_.readType);
    result.confidence = 100 * (1 - 2 * best->error);
    return result;
  }

  const ScanLine& line_;
  const SymbologyRules& rules_;
  const SymbolLayout::List& layouts_;
  const float leastLead_;
  const ProfileDecoder decoder_;
};

}  // namespace

DecodeResultList ScanProfile(const ScanLine& line, const SymbologyRules& rules,
                             const SymbolLayout::List& layouts, float leastLead) {
  return ProfileScan(line, rules, layouts, leastLead).Find();
}

}  // namespace korvo::scanner
