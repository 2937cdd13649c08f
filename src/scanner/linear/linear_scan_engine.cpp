#include "scanner/linear/linear_scan_engine.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "scanner/linear/profile_scan.h"

namespace korvo::scanner {
namespace {

using Matcher = SymbolCharacterMatcher;

// How far a character may be from its pattern, in squared modules an element, and how much nearer
// it must be than to any other pattern.
constexpr float kMostCost = 0.09f, kLeastLead = 0.1f;
// How much the size of a module may change from one character to the next.
constexpr float kMostDrift = 0.35f;
// Smaller modules leave nothing of single elements to measure, so that chance chooses characters.
constexpr float kLeastModule = 1.15f * ScanLine::kPartsOfPixel;
// A guard has one bar more than spaces, or one fewer, so that ink spread changes its size, too.
constexpr float kMostGuardDrift = 0.35f;

// Two widths make symbols of many things. How much the elements of a symbol may be off on average,
// in squared modules: few elements must be right, many may be worn.
constexpr float kMostDoubt = 0.02f, kMostDoubtPerElement = 0.0006f;
// Of drawings whose characters no check character proves; see ProfileDecoder::Reading.
constexpr float kUncheckedLead = 80;
// Blur brings narrow and wide elements nearer to each other than they were printed.
constexpr float kBlurredRatio = 0.72f, kLeastRatio = 1.2f;

// The elements of one character, as the matcher compares them.
using Measured = std::array<float, Matcher::kMostElements>;

// Follows a symbol along the line and learns about its print as it goes.
class Reading {
 public:
  Reading(const ScanLine& line, int first) : line_(line), position_(first) {}

  int Position() const { return position_; }
  float Confidence() const { return std::clamp(100 * (1 - off_ / total_), 0.f, 100.f); }
  // See SymbologyRules.
  float Certainty() const { return leastLead_ * elements_ / std::max(cost_, 1e-4f); }
  // Whether the symbol as a whole looks like one.
  bool IsLikely() const { return true; }

 protected:
  bool HasElements(int count) const {
    return position_ + count < static_cast<int>(line_.GetRuns().size());
  }

  Matcher::Match Match(const Matcher& part, const Measured& measured) const {
    return part.Find({measured.data(), static_cast<size_t>(part.ElementCount())}, inkSpread_);
  }

  std::optional<BarPattern> Accept(const Matcher& part, const Matcher::Match& match, float scale) {
    const int count = part.ElementCount();
    if (match.cost > kMostCost * count || match.runnerUp - match.cost < kLeastLead) {
      return std::nullopt;
    }
    inkSpread_ = (inkSpread_ + match.inkSpread) / 2;
    off_ += match.deviation * scale;
    cost_ += match.cost;
    leastLead_ = std::min(leastLead_, match.runnerUp - match.cost);
    elements_ += static_cast<float>(count);
    total_ += line_.Offset(position_ + count) - line_.Offset(position_);
    position_ += count;
    return match.pattern;
  }

  const ScanLine& line_;
  int position_;
  float cost_ = 0, elements_ = 0;

 private:
  float inkSpread_ = 0, off_ = 0, total_ = 0;
  float leastLead_ = std::numeric_limits<float>::max();
};

class ModuleReading : public Reading {
 public:
  // Where the number of characters is fixed, the whole symbol tells the size of a module.
  template <typename Symbology>
  ModuleReading(const ScanLine& line, int first, const Symbology& symbology)
      : Reading(line, first) {
    const int characters = symbology.Rules().characterCount;
    if (characters == 0) return;
    int modules = symbology.Start().ModuleCount() + symbology.Stop().ModuleCount() +
                  characters * symbology.Data().ModuleCount();
    if constexpr (std::is_same_v<Symbology, EanUpcSymbology>) {
      modules += symbology.CentreGuard().ModuleCount();
    }
    const int width = line.Offset(first + symbology.MinElementCount()) - line.Offset(first);
    module_ = static_cast<float>(width) / modules;
  }

  float Module() const { return module_; }

  std::optional<BarPattern> Take(const Matcher& part) {
    const int count = part.ElementCount();
    if (!HasElements(count)) return std::nullopt;
    const int width = line_.Offset(position_ + count) - line_.Offset(position_);
    const float size = static_cast<float>(width) / part.ModuleCount();
    const float drift = count % 2 == 0 ? kMostDrift : kMostGuardDrift;
    if (size < kLeastModule || (module_ > 0 && std::abs(size - module_) > drift * module_)) {
      return std::nullopt;
    }
    Measured measured;
    for (int i = 0; i < count; ++i) measured[i] = line_.GetRuns()[position_ + i] / size;
    const auto pattern = Accept(part, Match(part, measured), size);
    if (pattern) module_ = module_ > 0 ? (module_ + size) / 2 : size;
    return pattern;
  }
  bool SkipGap(int) const { return true; }

 private:
  float module_ = 0;
};

class TwoWidthReading : public Reading {
 public:
  TwoWidthReading(const ScanLine& line, int first, const TwoWidthSymbology& symbology)
      : Reading(line, first), rules_(symbology.Rules()) {}

  float Module() const { return narrow_; }
  bool IsLikely() const {
    return cost_ / elements_ + mostJump_ * mostJump_ / 4 <=
           kMostDoubt + kMostDoubtPerElement * elements_;
  }

  std::optional<BarPattern> Take(const Matcher& part) {
    const int count = part.ElementCount();
    if (!HasElements(count)) return std::nullopt;
    std::array<int, Matcher::kMostElements> sorted;
    std::copy_n(line_.GetRuns().begin() + position_, count, sorted.begin());
    std::sort(sorted.begin(), sorted.begin() + count);

    Matcher::Match best{.cost = std::numeric_limits<float>::max()};
    float narrow = 0, wide = 0;
    const auto [least, most] = part.WideElements();
    for (int wides = least; wides <= most; ++wides) {
      const size_t narrows = count - wides;
      const float n = Mean({sorted.data(), narrows});
      const float w = wides > 0   ? Mean({sorted.data() + narrows, static_cast<size_t>(wides)})
                      : wide_ > 0 ? wide_
                                  : n * (rules_.minWidthRatio + rules_.maxWidthRatio) / 2;
      if (!IsPossible(n, w)) continue;
      Measured measured;
      for (int i = 0; i < count; ++i) {
        measured[i] = (line_.GetRuns()[position_ + i] - n) / (w - n);
      }
      const auto match = Match(part, measured);
      if (match.cost >= best.cost) continue;
      best = match;
      narrow = n, wide = w;
    }
    if (narrow <= 0) return std::nullopt;
    const auto pattern = Accept(part, best, wide - narrow);
    if (!pattern) return std::nullopt;
    if (narrow_ > 0) mostJump_ = std::max(mostJump_, std::abs(narrow - narrow_) / narrow_);
    narrow_ = narrow, wide_ = wide;
    return pattern;
  }

  bool SkipGap(int gap) {
    if (gap == 0) return true;
    if (!HasElements(1) || line_.GetRuns()[position_] > 2 * wide_) return false;
    ++position_;
    return true;
  }

 private:
  // Whether these may be the widths of the next character's elements.
  bool IsPossible(float narrow, float wide) const {
    constexpr float kError = ScanLine::kPartsOfPixel / 4;
    const float leastRatio = std::max(kLeastRatio, kBlurredRatio * rules_.minWidthRatio);
    if (narrow <= 0 || wide < narrow * leastRatio) return false;
    if (wide - kError > (narrow + kError) * rules_.maxWidthRatio) return false;
    return narrow_ <= 0 || std::abs(narrow - narrow_) <= 2 * kMostDrift * narrow_;
  }

  static float Mean(std::span<const int> widths) {
    float sum = 0;
    for (const int width : widths) sum += width;
    return widths.empty() ? 0 : sum / widths.size();
  }

  const SymbologyRules& rules_;
  float narrow_ = 0, wide_ = 0;
  float mostJump_ = 0;  // of the narrow elements from one character to the next
};

bool IsQuiet(const ScanLine& line, int run, float module, float ratio) {
  return line.IsEnd(run) || line.GetRuns()[run] >= ratio * module;
}

template <typename Symbology>
using ReadingOf = std::conditional_t<std::is_same_v<Symbology, TwoWidthSymbology>, TwoWidthReading,
                                     ModuleReading>;

// Reads the next character, behind the centre guard where one stands before it.
template <typename Symbology>
std::optional<BarPattern> TakeCharacter(ReadingOf<Symbology>& reading, const Symbology& symbology,
                                        [[maybe_unused]] size_t index) {
  if constexpr (std::is_same_v<Symbology, EanUpcSymbology>) {
    const size_t half = symbology.Rules().characterCount / 2;
    if (index == half && !reading.Take(symbology.CentreGuard())) return std::nullopt;
    if (index >= half) return reading.Take(symbology.RightHalf());
  }
  return reading.Take(symbology.Data());
}

// The symbol that begins with the bar `first`.
template <typename Symbology>
std::optional<DecodeResult> ReadFrom(const ScanLine& line, int first, const Symbology& symbology) {
  const SymbologyRules& rules = symbology.Rules();
  const size_t characters = rules.characterCount;
  ReadingOf<Symbology> reading(line, first, symbology);
  const auto start = reading.Take(symbology.Start());
  if (!start || !IsQuiet(line, first - 1, reading.Module(), rules.quietZoneRatio)) {
    return std::nullopt;
  }
  Text codes;
  while (reading.SkipGap(rules.gap)) {
    if (characters == 0 ? !codes.empty() : codes.size() == characters) {
      auto end = reading;
      const auto stop = end.Take(symbology.Stop());
      if (stop && end.IsLikely() && end.Certainty() >= rules.leastCertainty &&
          IsQuiet(line, end.Position(), end.Module(), rules.quietZoneRatio)) {
        DecodeResult result(std::move(codes), first, end.Position() - 1, start->character,
                            stop->character, rules.readType);
        result.confidence = end.Confidence();
        return result;
      }
      if (characters > 0) return std::nullopt;
    }
    const auto character = TakeCharacter(reading, symbology, codes.size());
    if (!character) return std::nullopt;
    codes += static_cast<char16_t>(character->character);
  }
  return std::nullopt;
}

// Reads what is too blurred for its runs to be measured.
template <typename Symbology>
DecodeResultList ScanBlurred(const ScanLine& line, const Symbology& symbology) {
  if constexpr (std::is_same_v<Symbology, TwoWidthSymbology>) {
    DecodeResultList found;
    for (const MultiWidthSymbology& inModules : symbology.InModules()) {
      const auto& layouts = SymbolLayout::AllOf(inModules);
      if (found.empty()) found = ScanProfile(line, symbology.Rules(), layouts, kUncheckedLead);
    }
    return found;
  } else {
    return ScanProfile(line, symbology.Rules(), SymbolLayout::AllOf(symbology));
  }
}

template <typename Symbology>
DecodeResultList ScanFor(ScanLine& line, const Symbology& symbology) {
  DecodeResultList results = line.Remember(symbology.Family(), [&] {
    const auto& family = static_cast<const Symbology&>(symbology.Family());
    DecodeResultList found;
    const int last = static_cast<int>(line.GetRuns().size()) - 1 - family.MinElementCount();
    for (int first = 1; first <= last; first += 2) {
      if (auto result = ReadFrom(line, first, symbology)) {
        first = result->endRun;
        found.push_back(std::move(*result));
      }
    }
    if (found.empty() && line.Context().secondPass) found = ScanBlurred(line, family);
    return found;
  });
  for (DecodeResult& result : results) result.readType = symbology.ReadType();
  return results;
}

}  // namespace

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const TwoWidthSymbology& symbology) {
  return ScanFor(line, symbology);
}

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const MultiWidthSymbology& symbology) {
  return ScanFor(line, symbology);
}

DecodeResultList LinearScanEngine::Scan(ScanLine& line, const EanUpcSymbology& symbology) {
  return ScanFor(line, symbology);
}

}  // namespace korvo::scanner
