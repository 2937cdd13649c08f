#include "scanner/linear/matching/scan_engines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace korvo::scanner {
namespace {

using Matcher = SymbolCharacterMatcher;

// How far a character may be from its pattern, in squared modules an element, and how much nearer
// it must be than to any other pattern.
constexpr float kMostCost = 0.09f, kLeastLead = 0.1f;  // by photographs
// How much the size of a module, or of narrow elements, may change from one character to the next.
// Ink spread changes that of guards, too, which have one bar more than spaces, or one fewer.
constexpr float kMostDrift = 0.35f, kMostNarrowDrift = 0.7f;  // by photographs
// Smaller modules leave nothing of single elements to measure, so that chance chooses characters.
constexpr float kLeastModule = 0.9f * ScanLine::kPartsOfPixel;  // by sharp

constexpr float kHalfPixel = ScanLine::kPartsOfPixel / 2.f;
// Blur brings narrow and wide elements nearer to each other than they were printed.
constexpr float kBlurredRatio = 0.72f, kLeastRatio = 1.2f;  // by sheets

// What a wide element is taken for until one was seen.
constexpr float kUsualRatio = 2.6f;  // by photographs

float Mean(std::span<const float> widths) {
  return std::accumulate(widths.begin(), widths.end(), 0.f) / static_cast<float>(widths.size());
}

}  // namespace

float ScanEngine::Refine() const { return std::clamp(100 * (1 - off_ / total_), 0.f, 100.f); }

float ScanEngine::Certainty() const { return leastLead_ * elements_ / std::max(cost_, 1e-4f); }

std::optional<BarPattern> ScanEngine::Accept(const PatternMatch& match, int elements, float scale) {
  const float most = kMostCost + Rounding(0.2f, scale);
  if (match.cost > most * elements || match.runnerUp - match.cost < kLeastLead) {
    return std::nullopt;
  }
  inkSpread_ = (inkSpread_ + match.inkSpread) / 2;
  off_ += match.deviation * scale;
  cost_ += match.cost;
  leastLead_ = std::min(leastLead_, match.runnerUp - match.cost);
  elements_ += static_cast<float>(elements);
  total_ += WidthOf(elements);
  position_ += elements;
  return match.pattern;
}

float ScanEngine::Rounding(float squarePixels, float scale) const {
  if (!line_.IsWholePixels()) return 0;
  const float pixel = ScanLine::kPartsOfPixel / scale;
  return std::min(squarePixels * pixel * pixel, 0.09f);
}

MultiWidthScanEngine::MultiWidthScanEngine(const ScanLineBase& line, int first,
                                           const LinearSymbology& symbology)
    : ScanEngine(line, first, symbology) {
  // Where the number of characters is fixed, the whole symbol tells the size of a module.
  if (symbology.ModuleCount() == 0) return;
  module_ = static_cast<float>(WidthOf(symbology.MinElementCount())) / symbology.ModuleCount();
}

float MultiWidthScanEngine::EstimateModule(const Matcher& patterns, float missing) const {
  const float module = (static_cast<float>(WidthOf(patterns.ElementCount())) + missing) /
                       static_cast<float>(patterns.ModuleCount());
  const bool differs = module_ > 0 && std::abs(module - module_) > kMostDrift * module_;
  return module < kLeastModule || differs ? 0 : module;
}

std::optional<BarPattern> MultiWidthScanEngine::MatchCharacter(PatternPart part) {
  const Matcher& patterns = symbology_.PatternsOf(part);
  const int count = patterns.ElementCount();
  if (!HasElements(count)) return std::nullopt;
  if (const auto pattern = MatchElements(patterns)) return pattern;
  const bool isStart = part == PatternPart::Start;
  return isStart || part == PatternPart::Stop ? MatchCut(patterns, isStart ? 0 : count - 1)
                                              : std::nullopt;
}

std::optional<BarPattern> MultiWidthScanEngine::MatchElements(const Matcher& patterns, int cut,
                                                              float missing) {
  const int count = patterns.ElementCount();
  const float module = EstimateModule(patterns, missing);
  if (module == 0) return std::nullopt;
  Matcher::WidthSequence widths;
  for (int i = 0; i < count; ++i) widths[i] = line_.GetRuns()[position_ + i] / module;
  widths[cut] += missing / module;
  const auto pattern = Accept(MatchPart(patterns, widths), count, module);
  if (pattern) module_ = module_ > 0 ? (module_ + module) / 2 : module;
  return pattern;
}

std::optional<BarPattern> MultiWidthScanEngine::MatchCut(const Matcher& patterns, int outermost) {
  const int modules = symbology_.Rules().outermostBar;
  if (modules == 1) return std::nullopt;
  const int bar = line_.GetRuns()[position_ + outermost];
  const float module = static_cast<float>(WidthOf(patterns.ElementCount()) - bar) /
                       static_cast<float>(patterns.ModuleCount() - modules);
  const float missing = static_cast<float>(modules) * module - static_cast<float>(bar);
  if (missing <= 0 || 2 * static_cast<float>(bar) < module) return std::nullopt;
  return MatchElements(patterns, outermost, missing);
}

std::optional<BarPattern> EanUpcScanEngine::MatchData(size_t index) {
  const size_t half = symbology_.Rules().characterCount / 2;
  if (index == half && !MatchCharacter(PatternPart::CentreGuard)) return std::nullopt;
  return MatchCharacter(index < half ? PatternPart::LeftData : PatternPart::RightData);
}

std::optional<BarPattern> TwoWidthScanEngine::MatchCharacter(PatternPart part) {
  const Matcher& patterns = symbology_.PatternsOf(part);
  const int count = patterns.ElementCount();
  if (!HasElements(count)) return std::nullopt;
  const int* runs = &line_.GetRuns()[position_];
  // As printed, without the ink beyond the bars.
  const float ink = inkSpread_ * (wide_ - module_);
  std::array<float, Matcher::kMostElements> sorted;
  for (int i = 0; i < count; ++i) sorted[i] = runs[i] + (i % 2 == 0 ? -ink : ink);
  std::sort(sorted.begin(), sorted.begin() + count);

  PatternMatch best{.cost = std::numeric_limits<float>::max()};
  float narrow = 0, wide = 0;
  const auto [least, most] = patterns.WideElements();
  for (int wides = least; wides <= most; ++wides) {
    const size_t narrows = count - wides;
    const float n = Mean({sorted.data(), narrows});
    const float w = wides > 0   ? Mean({sorted.data() + narrows, static_cast<size_t>(wides)})
                    : wide_ > 0 ? wide_
                                : n * kUsualRatio;
    if (!IsPossible(n, w)) continue;
    Matcher::WidthSequence widths;
    for (int i = 0; i < count; ++i) widths[i] = (runs[i] - n) / (w - n);
    const PatternMatch match = MatchPart(patterns, widths);
    if (match.cost >= best.cost) continue;
    best = match;
    narrow = n, wide = w;
  }
  if (narrow <= 0 || 2 * widestOfGuard_ > narrow + wide) return std::nullopt;
  const auto pattern = Accept(best, count, wide - narrow);
  if (!pattern) return std::nullopt;
  if (module_ > 0) {
    const float jump = std::abs(narrow - module_) - (line_.IsWholePixels() ? kHalfPixel : 0);
    mostJump_ = std::max(mostJump_, jump / module_);
  }
  module_ = narrow, wide_ = wide;
  widestOfGuard_ = most == 0 ? sorted[count - 1] : 0;
  return pattern;
}

bool TwoWidthScanEngine::SkipGap() {
  if (symbology_.Rules().gapAfter == 0) return true;
  if (!HasElements(1) || line_.GetRuns()[position_] > 2 * wide_) return false;
  ++position_;
  return true;
}

bool TwoWidthScanEngine::IsLikely() const {
  // How much elements may be off on average, in squared modules.
  const float most = 0.02f + 0.0006f * elements_ + Rounding(0.15f, wide_ - module_);
  return cost_ / elements_ + mostJump_ * mostJump_ / 4 <= most;
}

bool TwoWidthScanEngine::IsPossible(float narrow, float wide) const {
  const float error = line_.IsWholePixels() ? kHalfPixel : kHalfPixel / 2;
  const SymbologyRules& rules = symbology_.Rules();
  const float leastRatio = std::max(kLeastRatio, kBlurredRatio * rules.minWidthRatio);
  if (narrow <= 0 || wide < narrow * leastRatio) return false;
  if (wide - error > (narrow + error) * rules.maxWidthRatio) return false;
  return module_ <= 0 || std::abs(narrow - module_) <= kMostNarrowDrift * module_;
}

}  // namespace korvo::scanner
