#include "scanner/stacked/pattern_matcher.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <mutex>
#include <numbers>
#include <numeric>
#include <optional>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {
namespace {

using symbology::Widths;

constexpr int kReach = 2;  // modules that blur mixes, on each side

// What stands beside a pattern: one module is known, of the next one only how dark it mostly is.
constexpr float kMostlyLight = 0.4f, kMostlyDark = 0.6f;

std::array<float, 2 * kReach + 1> Kernel(double blur) {
  std::array<float, 2 * kReach + 1> kernel{};
  // A module's mean over what a Gaussian makes of another one.
  const auto integral = [&](double x) {  // of the integral of the Gaussian
    return blur < 0.01
               ? std::max(x, 0.0)
               : x / 2 * std::erfc(-x / blur / std::sqrt(2)) +
                     blur / std::sqrt(2 * std::numbers::pi) * std::exp(-x * x / (2 * blur * blur));
  };
  float sum = 0;
  for (int i = -kReach; i <= kReach; ++i) {
    kernel[i + kReach] = static_cast<float>(integral(i + 1) - 2 * integral(i) + integral(i - 1));
    sum += kernel[i + kReach];
  }
  for (float& weight : kernel) weight /= sum;
  return kernel;
}

constexpr size_t kLanes = PatternSet::kLanes;

using Lanes = std::array<float, kLanes>;

// The greatest of all lanes, by halves: one after the other would take longer than the comparison.
inline float Greatest(Lanes values) {
  for (size_t half = kLanes / 2; half > 0; half /= 2) {
    for (size_t lane = 0; lane < half; ++lane) {
      values[lane] = std::max(values[lane], values[lane + half]);
    }
  }
  return values[0];
}

struct TopScores {
  float first, second;
  size_t lane;  // of the first
};

// Scores of all patterns, and the two best ones.
KORVO_VECTORIZED TopScores Correlate(const float* __restrict values,
                                     const float* __restrict modules, float* __restrict scores,
                                     int count, size_t blocks) {
  Lanes first{}, second{};
  for (size_t block = 0; block < blocks; ++block) {
    float sums[kLanes];
    for (size_t lane = 0; lane < kLanes; ++lane) sums[lane] = modules[0] * values[lane];
    for (int i = 1; i < count; ++i) {
      values += kLanes;
      for (size_t lane = 0; lane < kLanes; ++lane) sums[lane] += modules[i] * values[lane];
    }
    values += kLanes;
    for (size_t lane = 0; lane < kLanes; ++lane) {
      scores[lane] = sums[lane];
      second[lane] = std::max(second[lane], std::min(first[lane], sums[lane]));
      first[lane] = std::max(first[lane], sums[lane]);
    }
    scores += kLanes;
  }
  TopScores top{Greatest(first), 0, 0};
  while (first[top.lane] != top.first) ++top.lane;
  first[top.lane] = second[top.lane];
  top.second = Greatest(first);
  return top;
}

using StackedPatterns::PrintOf;

// One for each print, made when somebody first asks. Each `make` has its own.
template <typename Make>
const PatternSet& SetFor(int blur, Make make) {
  static std::array<std::once_flag, StackedPatterns::kPrints> isMade;
  static std::array<std::optional<PatternSet>, StackedPatterns::kPrints> sets;
  std::call_once(isMade[blur], [&] { sets[blur].emplace(make(PrintOf(blur))); });
  return *sets[blur];
}

std::vector<BlurredPattern> ForAllPrints(Widths pattern, BlurredPattern::Kind kind) {
  std::vector<BlurredPattern> patterns;
  for (int print = 0; print < StackedPatterns::kPrints; ++print) {
    patterns.emplace_back(pattern, PrintOf(print), kind);
  }
  return patterns;
}

// The root of the sum of squares, off the mean.
float Spread(const Modules& modules, int count) {
  float sum = 0, squares = 0;
  for (int i = 0; i < count; ++i) {
    sum += modules[i];
    squares += modules[i] * modules[i];
  }
  return std::sqrt(std::max(squares - sum * sum / static_cast<float>(count), 1.0f));
}

template <int table>
const PatternSet& CodewordsOf(int blur) {
  return SetFor(blur, [](const Print& print) {
    const auto& patterns = symbology::kPdf417Patterns[table];
    return PatternSet(std::vector<Widths>(std::begin(patterns), std::end(patterns)), print);
  });
}

}  // namespace

BlurredPattern::BlurredPattern(Widths pattern, const Print& print, Kind kind)
    : modules_(symbology::ModuleCount(pattern) + (kind != kCodeword)) {
  const auto kernel = Kernel(print.blur);
  std::array<float, kMostModules + 2 * kReach> modules{kMostlyLight, 0};
  auto end = modules.begin() + kReach + (kind != kCodeword);
  int shift = 4 * symbology::ElementCount(pattern);
  for (float dark = 1; shift > 0; dark = 1 - dark) {
    shift -= 4;
    end = std::fill_n(end, pattern >> shift & 15, dark);
  }
  if (kind != kStop) {
    *end++ = 1;
    *end = kMostlyDark;
  }
  const auto known = modules;
  for (size_t i = 1; print.spread > 0 && i + 1 < modules.size(); ++i) {
    const float ink = print.spread / 2 * (known[i - 1] + known[i + 1]);
    modules[i] = std::min(1.0f, known[i] + ink);
  }
  float mean = 0;
  for (int i = 0; i < modules_; ++i) {
    values_[i] = std::inner_product(kernel.begin(), kernel.end(), modules.begin() + i, 0.0f);
    mean += values_[i] / static_cast<float>(modules_);
  }
  float squares = 0;
  for (int i = 0; i < modules_; ++i) squares += (values_[i] - mean) * (values_[i] - mean);
  for (int i = 0; i < modules_; ++i) values_[i] = (values_[i] - mean) / std::sqrt(squares);
}

float BlurredPattern::Score(const Modules& modules) const {
  return std::inner_product(modules.begin(), modules.begin() + modules_, values_.begin(), 0.0f) /
         Spread(modules, modules_);
}

PatternSet::PatternSet(std::span<const Widths> patterns, const Print& print)
    : modules_(symbology::ModuleCount(patterns[0])),
      count_(patterns.size()),
      blocks_((count_ + kLanes - 1) / kLanes),
      values_(modules_ * blocks_ * kLanes) {
  for (size_t p = 0; p < count_; ++p) {
    const BlurredPattern pattern(patterns[p], print);
    float* values = values_.data() + p / kLanes * modules_ * kLanes + p % kLanes;
    for (int i = 0; i < modules_; ++i) values[i * kLanes] = pattern.Values()[i];
  }
}

LikelyPattern PatternSet::Match(const Modules& modules) const {
  constexpr size_t kMostBlocks = (symbology::kPdf417Codewords + kLanes - 1) / kLanes;
  WorkLimit::Count(100 + static_cast<int64_t>(modules_ * count_) / 6);
  std::array<float, kMostBlocks * kLanes> scores;
  const TopScores top = Correlate(values_.data(), modules.data(), scores.data(), modules_, blocks_);
  LikelyPattern match{-1, top.first, top.second};
  if (match.score <= 0) return {};
  size_t best = top.lane;
  while (scores[best] != top.first) best += kLanes;
  match.pattern = static_cast<int>(best);
  const float length = Spread(modules, modules_);
  match.score /= length;
  match.second /= length;
  return match;
}

float PatternSet::Score(int pattern, const Modules& modules) const {
  return Ink(pattern, modules) / Spread(modules, modules_);
}

float PatternSet::Ink(int pattern, const Modules& modules) const {
  const float* values = values_.data() + pattern / kLanes * modules_ * kLanes + pattern % kLanes;
  float sum = 0;
  for (int i = 0; i < modules_; ++i) sum += modules[i] * values[i * kLanes];
  return sum;
}

namespace StackedPatterns {

const BlurredPattern& Start(int blur) {
  static const auto patterns = ForAllPrints(symbology::kPdf417Start, BlurredPattern::kStart);
  return patterns[blur];
}

const BlurredPattern& Stop(int blur) {
  static const auto patterns = ForAllPrints(symbology::kPdf417Stop, BlurredPattern::kStop);
  return patterns[blur];
}

const PatternSet& Codewords(int blur, int table) {
  return table == 0   ? CodewordsOf<0>(blur)
         : table == 1 ? CodewordsOf<1>(blur)
                      : CodewordsOf<2>(blur);
}

const PatternSet& OuterAddresses(int blur) {
  return SetFor(blur, [](const Print& print) {
    return PatternSet(symbology::MicroPdf417Tables::kOuterAddresses, print);
  });
}

const PatternSet& Code16KGuards(int blur) {
  return SetFor(blur,
                [](const Print& print) { return PatternSet(symbology::kCode16KGuards, print); });
}

const PatternSet& Code16KCharacters(int blur) {
  return SetFor(blur, [](const Print& print) {
    std::vector<Widths> patterns(std::begin(symbology::kCode128),
                                 std::begin(symbology::kCode128) + 106);
    patterns.push_back(symbology::kCode16KLast);
    return PatternSet(patterns, print);
  });
}

}  // namespace StackedPatterns
}  // namespace korvo::scanner
