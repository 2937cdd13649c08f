#include "scanner/stacked/pattern_matcher.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <mutex>
#include <numbers>
#include <numeric>
#include <optional>
#include <utility>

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

// All patterns are compared in whole numbers, many at once, and then the few that are most alike in
// full precision.
constexpr size_t kLanes = 16, kBlock = 2 * kLanes;
// Of loops over arrays of them the compiler makes something much slower here.
using Lanes = int16_t __attribute__((vector_size(kLanes * sizeof(int16_t))));

constexpr int kOne = 1 << 15;  // of the numbers that are multiplied; of likeness the half
constexpr int kMostOff = 24;   // what rounding may make of the difference of two patterns

// The upper half of each product, which is a single instruction.
inline void AddProducts(const int16_t* values, int16_t module, Lanes& sums) {
  std::array<int16_t, kLanes> products;
  for (size_t i = 0; i < kLanes; ++i) {
    products[i] = static_cast<int16_t>(values[i] * module >> 16);
  }
  Lanes all;
  std::memcpy(&all, products.data(), sizeof all);
  sums += all;
}

// The two greatest that were seen in each lane.
struct TopLanes {
  std::array<int16_t, kLanes> first, second;

  // The greatest of all, and the next one.
  std::pair<int, int> Greatest() const {
    int most = 0, next = 0;
    for (size_t lane = 0; lane < kLanes; ++lane) {
      next = std::max({next, std::min<int>(most, first[lane]), int{second[lane]}});
      most = std::max<int>(most, first[lane]);
    }
    return {most, next};
  }
};

inline void Keep(const Lanes& likeness, Lanes& first, Lanes& second) {
  const Lanes lower = likeness < first ? likeness : first;
  second = second < lower ? lower : second;
  first = first < likeness ? likeness : first;
}

// The likeness of all patterns.
KORVO_VECTORIZED void Correlate(const int16_t* values, const int16_t* modules, int count,
                                size_t blocks, int16_t* likeness, TopLanes& top) {
  Lanes first{}, second{};
  for (size_t block = 0; block < blocks; ++block) {
    Lanes left{}, right{};
    for (int i = 0; i < count; ++i) {
      AddProducts(values, modules[i], left);
      AddProducts(values + kLanes, modules[i], right);
      values += kBlock;
    }
    Keep(left, first, second);
    Keep(right, first, second);
    std::memcpy(likeness, &left, sizeof left);
    std::memcpy(likeness + kLanes, &right, sizeof right);
    likeness += kBlock;
  }
  std::memcpy(top.first.data(), &first, sizeof first);
  std::memcpy(top.second.data(), &second, sizeof second);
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

struct Greys {
  float mean, spread;  // the root of the sum of squares, off the mean
};

Greys GreysOf(const Modules& modules, int count) {
  // Counted from one of them, so that little is lost where the contrast is low.
  const float first = modules[0];
  float sum = 0, squares = 0;
  for (int i = 1; i < count; ++i) {
    const float off = modules[i] - first;
    sum += off;
    squares += off * off;
  }
  const float mean = sum / static_cast<float>(count);
  return {first + mean, std::sqrt(std::max(squares - sum * mean, 1.0f))};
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
         GreysOf(modules, modules_).spread;
}

PatternSet::PatternSet(std::span<const Widths> patterns, const Print& print)
    : modules_(symbology::ModuleCount(patterns[0])),
      count_(patterns.size()),
      blocks_((count_ + kBlock - 1) / kBlock),
      values_(modules_ * blocks_ * kBlock),
      rounded_(values_.size()) {
  for (size_t p = 0; p < count_; ++p) {
    const BlurredPattern pattern(patterns[p], print);
    int16_t* rounded = rounded_.data() + p / kBlock * modules_ * kBlock + p % kBlock;
    for (int i = 0; i < modules_; ++i) {
      const float value = pattern.Values()[i];
      values_[p * modules_ + i] = value;
      rounded[i * kBlock] = static_cast<int16_t>(std::lround(value * kOne));
    }
  }
}

LikelyPattern PatternSet::Match(const Modules& modules) const {
  constexpr size_t kMostBlocks = (symbology::kPdf417Codewords + kBlock - 1) / kBlock;
  WorkLimit::Count(80 + static_cast<int64_t>(modules_ * count_) / 40);
  const auto [mean, spread] = GreysOf(modules, modules_);
  const float scale = kOne / spread;
  std::array<int16_t, kMostModules> rounded;
  for (int i = 0; i < modules_; ++i) {
    rounded[i] = static_cast<int16_t>((modules[i] - mean) * scale);
  }
  std::array<int16_t, kMostBlocks * kBlock> likeness;
  TopLanes top;
  Correlate(rounded_.data(), rounded.data(), modules_, blocks_, likeness.data(), top);
  const auto [most, next] = top.Greatest();
  if (most <= kMostOff) return {};  // blank paper is as like one as any other
  const int least = next - kMostOff;
  LikelyPattern match;
  for (size_t lane = 0; lane < kLanes; ++lane) {
    if (top.first[lane] < least) continue;
    for (size_t p = lane; p < count_; p += kLanes) {
      if (likeness[p] < least) continue;
      const float score = Ink(static_cast<int>(p), modules) / spread;
      match.second = std::max(match.second, std::min(match.score, score));
      if (score <= match.score) continue;
      match.score = score;
      match.pattern = static_cast<int>(p);
    }
  }
  return match;
}

float PatternSet::Score(int pattern, const Modules& modules) const {
  return Ink(pattern, modules) / GreysOf(modules, modules_).spread;
}

float PatternSet::Ink(int pattern, const Modules& modules) const {
  const float* values = values_.data() + static_cast<ptrdiff_t>(pattern) * modules_;
  return std::inner_product(values, values + modules_, modules.begin(), 0.0f);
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
