#include "scanner/linear/readers/databar_reading.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace korvo::scanner {
namespace {

using symbology::DataBarCharacterGroup;
using symbology::DataBarCharacterSet;
using symbology::DataBarHalf;
using symbology::DataBarWidths;

// How much the size of a module may change from one part to the next.
constexpr float kMostDrift = 0.25f;  // by camera
// How far a part may be from its pattern, in squared modules an element, and how much nearer it
// must be than to any other pattern.
constexpr float kMostCost = 0.08f, kLeastLead = 0.035f;  // by photographs
// So many elements speak for the ink spread known so far.
constexpr float kInertia = 4;
// How much a guard's element may be off, in modules, besides ink spread.
constexpr float kMostOff = 0.5f;  // by camera
// How much wider its bar may be. Where a symbol fills its picture, programs that change its size
// make whole pixels of the outermost bars.
constexpr float kMostWider = 1;  // by sharp
// The same for the last one where a frame touches it.
constexpr float kWidestOfFrame = 3;

// The cost of a pattern and that of the next best one.
struct Cost {
  float best = std::numeric_limits<float>::max(), next = best;

  void Add(float cost) {
    next = std::min(next, std::max(cost, best));
    best = std::min(best, cost);
  }
  bool IsClear(int elements) const {
    return best <= kMostCost * elements && next - best >= kLeastLead * elements;
  }
};

// What is left of squared differences when ink spread explains what it can of them; `spread` is
// their sum with the sign of bars and spaces.
float Unexplained(float squares, float spread, float known, int elements) {
  const float pull = spread + kInertia * known;
  return squares - pull * pull / (elements + kInertia) + kInertia * known * known;
}

// The odd or the even elements of a character.
struct Half {
  int first, elements, modules, widest;
};

Half HalfOf(const DataBarCharacterSet& set, const DataBarCharacterGroup& group, DataBarHalf half) {
  const bool odd = half == DataBarHalf::Odd;
  return {odd ? 0 : 1, set.elements, odd ? group.oddModules : set.EvenModules(group),
          odd ? group.widestOdd : group.WidestEven()};
}

// Module by module to the element that lacks most of its measured width. `narrow` gets only one.
void ShareOut(const Half& half, std::span<const float> measured, DataBarWidths& widths,
              int narrow = -1) {
  int left = half.modules;
  for (int i = half.first; i < half.elements; i += 2, --left) widths[i] = 1;
  while (left-- > 0) {
    int neediest = -1;
    for (int i = half.first; i < half.elements; i += 2) {
      if (widths[i] == half.widest || i == narrow) continue;
      if (neediest < 0 || measured[i] - widths[i] > measured[neediest] - widths[neediest]) {
        neediest = i;
      }
    }
    if (neediest < 0) return;
    ++widths[neediest];
  }
}

// The same for elements of which one must be narrow.
void ShareOutWithNarrow(const Half& half, std::span<const float> measured, DataBarWidths& widths) {
  ShareOut(half, measured, widths);
  int narrowest = half.first;
  for (int i = half.first; i < half.elements; i += 2) {
    if (widths[i] == 1) return;
    if (measured[i] < measured[narrowest]) narrowest = i;
  }
  ShareOut(half, measured, widths, narrowest);
}

// Where the even elements have the narrow one, and where the odd ones have it.
DataBarWidths RebuildWidthsNarrowFirst(const Half& odd, const Half& even,
                                       std::span<const float> measured) {
  DataBarWidths widths{};
  ShareOut(odd, measured, widths);
  ShareOutWithNarrow(even, measured, widths);
  return widths;
}
DataBarWidths RebuildWidthsWideFirst(const Half& odd, const Half& even,
                                     std::span<const float> measured) {
  DataBarWidths widths{};
  ShareOutWithNarrow(odd, measured, widths);
  ShareOut(even, measured, widths);
  return widths;
}

// What it costs at least to move a module from one element to another.
float CheapestMove(const Half& half, std::span<const float> measured, const DataBarWidths& widths) {
  float most = -9, least = 9;
  for (int i = half.first; i < half.elements; i += 2) {
    if (widths[i] < half.widest) most = std::max(most, measured[i] - widths[i]);
    if (widths[i] > 1) least = std::min(least, measured[i] - widths[i]);
  }
  return 2 - 2 * (most - least);
}

}  // namespace

float DataBarReading::SizeAt(int position, const Part& part) const {
  return static_cast<float>(edges_[position + part.elements] - edges_[position]) / part.modules;
}

bool DataBarReading::BeginsWith(std::span<const Part> parts) {
  int end = position_;
  for (const Part& part : parts) end += part.elements;
  if (end + 1 >= std::ssize(edges_)) return false;
  int position = position_;
  for (const Part& part : parts) {
    const float size = SizeAt(position, part);
    const float before = known_ == 0 ? size : sizes_[known_ - 1].module;
    if (!(std::abs(size - before) <= kMostDrift * before)) return false;
    sizes_[known_++] = {(edges_[position] + edges_[position + part.elements]) / 2, size};
    position += part.elements;
  }
  end_ = end;
  return true;
}

// The first module is light: there the line stands apart.
bool DataBarReading::IsFramed(float line) const {
  constexpr float kLeastPaper = 5;  // modules outside
  if (guard_ < 3) return false;
  const float left = sizes_[0].module, right = sizes_[known_ - 1].module;
  return std::abs(Width(guard_ - 1) / left - 1) <= kMostOff &&
         std::abs(Width(guard_ - 2) / left - line) <= kMostOff &&
         Width(guard_ - 3) >= kLeastPaper * left && Width(end_ + 2) >= kLeastPaper * right;
}

bool DataBarReading::MayHaveGuards() {
  if (end_ + 3 >= std::ssize(edges_)) return false;
  const float left = Width(guard_) / sizes_[0].module, size = sizes_[known_ - 1].module;
  const float space = Width(end_) / size, right = Width(end_ + 1) / size;
  constexpr float kWidestSpace = 2;  // in modules, and it has one
  if (space > kWidestSpace) return false;
  mostWider_ = IsFramed(right - 1) ? kWidestOfFrame : kMostWider;
  // Ink makes a space as much narrower as it makes the bars wider.
  const auto canBe = [&](float bar) {
    const float off = bar + space - 2;
    return off >= -2 * kMostOff - 0.01f && off <= mostWider_ + kMostOff + 0.01f;
  };
  return canBe(left) && canBe(right);
}

// From the part before to the one behind, where they are known.
float DataBarReading::Growth() const {
  const int first = std::max(taken_ - 1, 0), last = std::min(taken_ + 1, known_ - 1);
  if (first >= last) return 0;
  return (sizes_[last].module - sizes_[first].module) /
         (sizes_[last].middle - sizes_[first].middle);
}

bool DataBarReading::CanBe(const Part& part) const {
  if (!HasRuns(part.elements)) return false;
  const float size = SizeAt(position_, part);
  return size > 0 && (module_ == 0 || std::abs(size - module_) <= kMostDrift * module_);
}

DataBarReading::Measured DataBarReading::ToModules(const Part& part, Direction direction) const {
  const float size = SizeAt(position_, part), growth = Growth();
  Measured measured{};
  float sum = 0;
  for (int i = 0; i < part.elements; ++i) {
    const float width = Width(position_ + i) / size;
    const float centre = sum + width / 2 - part.modules / 2.f;
    measured[i] = width * (1 - growth * centre);
    sum += width;
  }
  if (direction == Direction::Backward) {
    std::reverse(measured.begin(), measured.begin() + part.elements);
  }
  return measured;
}

float DataBarReading::Sign(const Part& part, Direction direction) const {
  const int first = direction == Direction::Forward ? position_ : position_ + part.elements - 1;
  return first % 2 == 1 ? 1.f : -1.f;
}

void DataBarReading::Take(const Part& part, float inkSpread) {
  module_ = SizeAt(position_, part);
  ++taken_;
  inkSpread_ = (inkSpread_ + inkSpread) / 2;
  position_ += part.elements;
}

std::optional<DataBarReading::Widths> DataBarReading::CharacterWidths(
    const DataBarCharacterSet& set, Direction direction) {
  const Part part{set.elements, set.modules};
  if (!CanBe(part)) return std::nullopt;
  const Measured measured = ToModules(part, direction);
  const float sign = Sign(part, direction);
  float oddWidth = 0;
  for (int i = 0; i < set.elements; i += 2) oddWidth += measured[i];

  Cost cost;
  Widths best{};
  float inkSpread = 0;
  for (const DataBarCharacterGroup& group : set.groups) {
    // Odd elements are too wide by as much as even ones are too narrow.
    const float spread = 2 * sign * (oddWidth - group.oddModules);
    if (std::abs(spread) > set.elements) continue;
    const Half odd = HalfOf(set, group, DataBarHalf::Odd);
    const Half even = HalfOf(set, group, DataBarHalf::Even);
    const Widths widths = set.narrow == DataBarHalf::Even
                              ? RebuildWidthsNarrowFirst(odd, even, measured)
                              : RebuildWidthsWideFirst(odd, even, measured);
    float squares = 0;
    for (int i = 0; i < set.elements; ++i) {
      squares += (measured[i] - widths[i]) * (measured[i] - widths[i]);
    }
    const float own = Unexplained(squares, spread, inkSpread_, set.elements);
    if (own < cost.best) {
      best = widths;
      inkSpread = (spread + kInertia * inkSpread_) / (set.elements + kInertia);
    }
    cost.Add(own);
    cost.Add(own + CheapestMove(odd, measured, widths));
    cost.Add(own + CheapestMove(even, measured, widths));
  }
  if (!cost.IsClear(set.elements)) return std::nullopt;
  Take(part, inkSpread);
  return best;
}

std::optional<int> DataBarReading::PatternIndex(std::span<const symbology::Widths> patterns,
                                                Direction direction) {
  Part part{symbology::ElementCount(patterns[0]), 0};
  for (int i = 0; i < part.elements; ++i) part.modules += symbology::ElementWidth(patterns[0], i);
  if (!CanBe(part)) return std::nullopt;
  const Measured measured = ToModules(part, direction);
  Cost cost;
  int best = 0;
  float inkSpread = 0;
  for (int index = 0; index < static_cast<int>(patterns.size()); ++index) {
    float squares = 0, spread = 0, sign = Sign(part, direction);
    symbology::Widths rest = patterns[index];
    for (int i = part.elements; i-- > 0; rest >>= 4) {
      const float difference = measured[i] - static_cast<float>(rest & 15);
      squares += difference * difference;
      spread += (i % 2 == 0 ? sign : -sign) * difference;
    }
    const float own = Unexplained(squares, spread, inkSpread_, part.elements);
    if (own < cost.best) {
      best = index;
      inkSpread = (spread + kInertia * inkSpread_) / (part.elements + kInertia);
    }
    cost.Add(own);
  }
  if (!cost.IsClear(part.elements)) return std::nullopt;
  Take(part, inkSpread);
  return best;
}

bool DataBarReading::IsNarrow(int run, float module) const {
  const bool isBar = run % 2 == 1;
  const float off = Width(run) / module - 1 - (isBar ? inkSpread_ : -inkSpread_);
  return off >= -kMostOff && off <= (isBar ? mostWider_ : kMostOff);
}

bool DataBarReading::TakeGuards(int elements) {
  if (!HasRuns(elements)) return false;
  for (int i = 0; i < elements; ++i) {
    if (!IsNarrow(position_++, module_)) return false;
  }
  return IsNarrow(guard_, sizes_[0].module);
}

}  // namespace korvo::scanner
