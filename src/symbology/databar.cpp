/*
 * Converts between the element widths of a DataBar character and its value. Both directions find
 * the group, split it into an odd and an even Half, and number the widths of each half in rising
 * order with the same count, WaysLeft, which is what makes them inverse to each other.
 * DataBarWeightedSum is separate and supplies the sum for check values.
 */
#include "symbology/databar.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

int Combinations(int n, int r) {
  if (r < 0 || r > n) return 0;
  int64_t result = 1;
  // After step i the result is the binomial coefficient of n over i, so the division leaves no
  // remainder: 5 over 2 goes 5, then 5 * 4 / 2 = 10.
  for (int i = 1; i <= std::min(r, n - r); ++i) result = result * (n - i + 1) / i;
  return static_cast<int>(result);
}

// How many ways there are to share the modules among so many elements of 1 to `widest`.
int Ways(int elements, int modules, int widest) {
  if (elements == 0) return modules == 0;
  int ways = 0, sign = 1;
  // Inclusion and exclusion: shares with too wide an element are taken off, and those taken off
  // twice are added again. Two elements, 5 modules, widest 3: 4 - 2 = 2, namely 2+3 and 3+2.
  for (int tooWide = 0; modules > tooWide * widest && tooWide <= elements;
       ++tooWide, sign = -sign) {
    ways += sign * Combinations(elements, tooWide) *
            Combinations(modules - tooWide * widest - 1, elements - 1);
  }
  return ways;
}

// The same, where one of them must be 1.
int WaysWithNarrow(int elements, int modules, int widest) {
  // Takes off the ways in which all elements are 2 or wider; with one module less in each, they
  // are the ways of the second call. For no elements the result is 0, so a half that ends without
  // a narrow one is not counted.
  return Ways(elements, modules, widest) - Ways(elements, modules - elements, widest - 1);
}

// The odd or the even elements of a group.
struct Half {
  int elements, modules, widest;
  int count;
  bool needsNarrow;

  int WaysLeft(int left, int shared, bool hasNarrow) const {
    return needsNarrow && !hasNarrow ? WaysWithNarrow(left, shared, widest)
                                     : Ways(left, shared, widest);
  }
};

Half HalfOf(const DataBarCharacterSet& set, const DataBarCharacterGroup& group, DataBarHalf half) {
  const bool odd = half == DataBarHalf::Odd;
  return {set.elements / 2, odd ? group.oddModules : set.EvenModules(group),
          odd ? group.widestOdd : group.WidestEven(), odd ? group.oddCount : group.evenCount,
          set.narrow == half};
}

// The place of these widths, every second from `first` on, among all ways in rising order.
int WidthsToValue(const Half& half, std::span<const int> widths, int first) {
  int value = 0, modules = half.modules;
  bool hasNarrow = false;
  for (int i = 0; i < half.elements; ++i) {
    const int own = widths[2 * i + first];
    // Adds the ways that have a smaller width here and the same widths before. For 5 modules and
    // widest 2, the widths 1, 2, 1, 1 follow 1112 and 1121, so their value is 2.
    for (int width = 1; width < own; ++width) {
      value += half.WaysLeft(half.elements - i - 1, modules - width, hasNarrow || width == 1);
    }
    hasNarrow = hasNarrow || own == 1;
    modules -= own;
  }
  return value;
}

void ValueToWidths(const Half& half, int value, DataBarWidths& widths, int first) {
  int modules = half.modules;
  bool hasNarrow = false;
  for (int i = 0; i < half.elements; ++i) {
    int width = 1;
    // Nothing but `value` ends this loop, so it must be less than the number of ways of the half.
    // Value 2 in the example above leads back to 1, 2, 1, 1.
    for (;; ++width) {
      const int count =
          half.WaysLeft(half.elements - i - 1, modules - width, hasNarrow || width == 1);
      if (value < count) break;
      value -= count;
    }
    hasNarrow = hasNarrow || width == 1;
    modules -= width;
    widths[2 * i + first] = width;
  }
}

bool Fits(const Half& half, std::span<const int> widths, int first) {
  int sum = 0, narrowest = half.widest;
  for (int i = 0; i < half.elements; ++i) {
    const int width = widths[2 * i + first];
    if (width < 1 || width > half.widest) return false;
    sum += width;
    narrowest = std::min(narrowest, width);
  }
  return sum == half.modules && (narrowest == 1 || !half.needsNarrow);
}

}  // namespace

int CharacterValue(const DataBarCharacterSet& set, std::span<const int> widths) {
  for (const DataBarCharacterGroup& group : set.groups) {
    const Half odd = HalfOf(set, group, DataBarHalf::Odd);
    const Half even = HalfOf(set, group, DataBarHalf::Even);
    // The groups of a set differ in their odd modules, so one at most can fit. The span must hold
    // all elements of the set, as its length is not checked.
    if (!Fits(odd, widths, 0) || !Fits(even, widths, 1)) continue;
    const int a = WidthsToValue(odd, widths, 0), b = WidthsToValue(even, widths, 1);
    if (a >= odd.count || b >= even.count) return -1;
    // The leading half is multiplied by the count of the other. In the outside group from 161, a =
    // 3 and b = 4 give 161 + 3 * 10 + 4 = 195.
    return group.firstValue +
           (set.leading == DataBarHalf::Odd ? a * even.count + b : b * odd.count + a);
  }
  return -1;
}

DataBarWidths DataBarElements(const DataBarCharacterSet& set, int value) {
  // Places beyond the elements of the set stay 0, such as the last six for a set of eight.
  DataBarWidths widths{};
  for (const DataBarCharacterGroup& group : set.groups) {
    const Half odd = HalfOf(set, group, DataBarHalf::Odd);
    const Half even = HalfOf(set, group, DataBarHalf::Even);
    const int rest = value - group.firstValue;
    if (rest < 0 || rest >= odd.count * even.count) continue;
    const bool oddLeads = set.leading == DataBarHalf::Odd;
    // Value 195 of the outside set leaves 34 in its group; 34 / 10 = 3 is the odd part and 34 % 10
    // = 4 the even one.
    const int low = oddLeads ? even.count : odd.count;
    ValueToWidths(odd, oddLeads ? rest / low : rest % low, widths, 0);
    ValueToWidths(even, oddLeads ? rest % low : rest / low, widths, 1);
    return widths;
  }
  throw ArgumentOutOfRangeException("No DataBar character has the value " + std::to_string(value) +
                                    ".");
}

int DataBarWeightedSum(const DataBarCharacterSet& set, std::span<const int> widths, int place,
                       int modulus) {
  int weight = 1, sum = 0;
  // Skips the weights of the characters before this one. Reducing at each step keeps the power
  // small: for place 1, eight elements and modulus 79, the first weight is 6561 % 79 = 4.
  for (int i = 0; i < place * set.elements; ++i) weight = weight * 3 % modulus;
  for (int i = 0; i < set.elements; ++i) {
    sum += weight * widths[i];
    weight = weight * 3 % modulus;
  }
  return sum % modulus;
}

}  // namespace korvo::symbology
