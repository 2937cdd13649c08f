/*
 * Guesses how characters of unequal width are laid out in a blurred symbol. For each set of parts
 * and each number of modules that may fit, the guards are sampled and compared first; only where
 * they fit is the whole symbol sampled and the cheapest chain of characters between them sought.
 * Errors are squared differences from drawn patterns, averaged over the samples so that guesses
 * with different numbers of modules can be compared.
 */
#include "scanner/linear/matching/run_width_normalizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/linear/matching/module_place.h"

namespace korvo::scanner {
namespace {

constexpr int kSteps = BlurredPart::kStepsOfModule;
constexpr int kMostModules = 250;  // each number of them is tried
constexpr int kMostGuard = 16;     // modules of a start or stop pattern
constexpr size_t kBlur = 2;        // half of them are sharper
// What a drawing may be off by, as a part of the contrast.
constexpr float kMostErrorOfGuards = 0.22f, kMostError = 0.3f;
constexpr float kNever = std::numeric_limits<float>::max();

// A guard or the characters of one width, and what they look like.
struct Part {
  explicit Part(const SymbolCharacterMatcher& patterns)
      : patterns(&patterns),
        drawing(&DrawingsOf(patterns)[kBlur]),
        modules(patterns.ModuleCount()) {}

  const SymbolCharacterMatcher* patterns;
  const BlurredPart* drawing;
  int modules;
};

struct Parts {
  explicit Parts(const TwoWidthSymbology::UnequalParts& parts)
      : start(parts.start), stop(parts.stop), data(parts.data.begin(), parts.data.end()) {}

  Part start, stop;
  std::vector<Part> data;
};

struct Guess {
  float error;
  SymbolLayout layout;
};

// The picture of a symbol of so many modules, as ink from 0 to 1.
class Ink {
 public:
  Ink(const SampleSequence& line, const BlurredPlace& place)
      : line_(line), begin_(place.begin), width_(place.end - place.begin) {
    // About one sample a pixel, so that a step is width / size. There must be at least one, as
    // minmax needs a value.
    std::vector<float> grey(std::clamp(ToInt(width_), 1, kMostModules * kSteps));
    SampleHalfModules(line_, {begin_, width_ * kSteps / static_cast<double>(grey.size()), 0}, 0,
                      grey);
    const auto [darkest, lightest] = std::ranges::minmax(grey);
    lightest_ = lightest;
    // At least one grey level, so that an even line doesn't make Measure divide by zero.
    contrast_ = std::max(lightest - darkest, 1.f);
  }

  void Measure(int modules, int first, std::span<float> ink) const {
    SampleHalfModules(line_, {begin_, width_ / modules, 0}, first * kSteps, ink);
    for (float& value : ink) value = (lightest_ - value) / contrast_;
  }

 private:
  const SampleSequence& line_;
  double begin_, width_;
  float lightest_, contrast_;
};

// How much the part's best pattern is off by there, squared.
float QuantizeCharacter(const Part& part, const float* ink) {
  float best = kNever;
  for (int pattern = 0; pattern < part.drawing->count; ++pattern) {
    const float* drawn = part.drawing->Ink(pattern) + BlurredPart::kMargin;
    // A plain sum, not a mean, so that the errors of parts add up along a symbol.
    float error = 0;
    for (int i = 0; i < part.modules * kSteps; ++i) {
      error += (ink[i] - drawn[i]) * (ink[i] - drawn[i]);
    }
    best = std::min(best, error);
  }
  return best;
}

// Whether the guards are seen where they must be.
bool HasGuards(const Parts& parts, const Ink& picture, int modules) {
  std::array<float, kMostGuard * kSteps> ink;
  const auto error = [&](const Part& guard, int first) {
    picture.Measure(modules, first, std::span(ink).first(guard.modules * kSteps));
    return QuantizeCharacter(guard, ink.data());
  };
  const auto steps = static_cast<float>((parts.start.modules + parts.stop.modules) * kSteps);
  // The limit is for both guards together, 0.22 * 0.22 = 0.0484 a step on average. Where the start
  // pattern alone reaches it, the stop pattern isn't even sampled.
  const float most = kMostErrorOfGuards * kMostErrorOfGuards * steps;
  const float ofStart = error(parts.start, 0);
  return ofStart < most && ofStart + error(parts.stop, modules - parts.stop.modules) < most;
}

// The cheapest way from the start pattern to the stop pattern, character by character.
std::optional<Guess> QuantizeSymbol(const Parts& parts, const std::vector<float>& ink) {
  struct Way {
    float error = kNever;
    const Part* last = nullptr;
  };
  const int modules = static_cast<int>(ink.size()) / kSteps;
  const int first = parts.start.modules, end = modules - parts.stop.modules;
  const float most = kMostError * kMostError * static_cast<float>(ink.size());
  // Each holds the smallest error on the way there, and the last character of that way. With
  // guards of 4 and 5 modules and 30 in all, ways lead from 4 to 25; characters of 7 and 14
  // modules get there by way of 11 or 18.
  std::vector<Way> ways(modules + 1);  // to each module
  // Both guards are counted in advance, so that every way can be held against the limit for the
  // whole symbol.
  ways[first].error = QuantizeCharacter(parts.start, ink.data()) +
                      QuantizeCharacter(parts.stop, &ink[end * kSteps]);
  for (int at = first; at < end; ++at) {
    // Errors never shrink, so a way beyond the limit can't come back. This also skips modules that
    // no way has reached, which still hold kNever.
    if (ways[at].error > most) continue;
    for (const Part& part : parts.data) {
      const int next = at + part.modules;
      // Relies on the parts being in order of width, the narrowest first.
      if (next > end) break;
      const float error = ways[at].error + QuantizeCharacter(part, &ink[at * kSteps]);
      if (error < ways[next].error) ways[next] = {error, &part};
    }
  }
  if (ways[end].error > most) return std::nullopt;
  std::vector<const Part*> characters;
  // Goes back from the stop pattern by the width of each last character, so they are found in
  // reverse and appended from the back below.
  for (int at = end; at > first; at -= characters.back()->modules) {
    characters.push_back(ways[at].last);
  }
  Guess guess{ways[end].error / static_cast<float>(ink.size()), {}};
  guess.layout.Append(*parts.start.patterns, false);
  for (size_t i = characters.size(); i-- > 0;) guess.layout.Append(*characters[i]->patterns, true);
  guess.layout.Append(*parts.stop.patterns, false);
  return guess;
}

}  // namespace

SymbolLayout::List RunWidthNormalizer::Normalize(const SampleSequence& line,
                                                 const BlurredPlace& place) const {
  const double width = place.end - place.begin;
  const int most = std::min(ToInt(width / place.leastModule), kMostModules);
  const Ink symbol(line, place);
  std::vector<float> ink;
  std::vector<Guess> guesses;
  for (const auto& unequal : symbology_.InUnequalParts()) {
    const Parts parts(unequal);
    const int fewest = parts.start.modules + parts.data[0].modules + parts.stop.modules;
    // A symbol of 200 pixels with modules of 1.5 to 2.5 pixels is tried with 80 to 133 modules,
    // but never with fewer than the guards and one character need.
    const int least = std::max(fewest, ToInt(std::ceil(width / place.mostModule)));
    for (int modules = least; modules <= most; ++modules) {
      if (!HasGuards(parts, symbol, modules)) continue;
      ink.resize(modules * kSteps);
      symbol.Measure(modules, 0, ink);
      auto guess = QuantizeSymbol(parts, ink);
      if (guess) guesses.push_back(std::move(*guess));
    }
  }
  std::ranges::sort(guesses, {}, &Guess::error);
  SymbolLayout::List layouts;
  for (Guess& guess : guesses) {
    if (layouts.size() < 3) layouts.push_back(std::move(guess.layout));
  }
  return layouts;
}

}  // namespace korvo::scanner
