#include "scanner/shapes/square_middles.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

// How a pixel may differ from the next one, in grey values: by rounding alone, and hardly where a
// square ends.
constexpr int kMostEven = 1, kLeastStep = 10;

constexpr int kWord = 64;

// A bit for each of 64 pixels: whether it differs from the next one at all, and plainly.
struct Differences {
  uint64_t changes = 0, steps = 0;
};

Differences FindDifferences(const uint8_t* pixels) {
  constexpr int kStep = sizeof(__m128i);
  uint64_t even = 0, small = 0;
  for (int i = 0; i < kWord; i += kStep) {
    const __m128i here = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + i));
    const __m128i next = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + i + 1));
    const __m128i difference = _mm_or_si128(_mm_subs_epu8(here, next), _mm_subs_epu8(next, here));
    const auto upTo = [&](char most) {
      const __m128i limit = _mm_set1_epi8(most);
      const __m128i isLess = _mm_cmpeq_epi8(_mm_max_epu8(difference, limit), limit);
      return uint64_t{static_cast<uint16_t>(_mm_movemask_epi8(isLess))};
    };
    even |= upTo(kMostEven) << i;
    small |= upTo(kLeastStep) << i;
  }
  return {~even, ~small};
}

// Bits for the pixels of a row.
class RowBits {
 public:
  explicit RowBits(int width) : words_(width / kWord + 3) {}

  void Set(int word, uint64_t bits) { words_[word + 1] = bits; }
  // Whether a word and those beside it have none.
  bool AreNoneAround(int word) const {
    return (words_[word] | words_[word + 1] | words_[word + 2]) == 0;
  }
  // Those of the pixels so many behind the ones of a word.
  uint64_t At(int word, int offset) const {
    const uint64_t* here = &words_[word + 1];
    if (offset == 0) return *here;
    return offset > 0 ? *here >> offset | here[1] << (kWord - offset)
                      : *here << -offset | here[-1] >> (kWord + offset);
  }

 private:
  std::vector<uint64_t> words_;  // with one more before and behind them
};

// Sides of squares around a point in a pixel are even, as far as they surely go: three pixels of
// those that are three pixels away, five of the next. changesAt(i) tells whether pixel i of such a
// side, counted from its middle, differs from the one behind it.
template <typename ChangesAt>
auto IsNearSideUneven(ChangesAt changesAt) {
  return changesAt(-1) | changesAt(0);
}
template <typename ChangesAt>
auto IsFarSideUneven(ChangesAt changesAt) {
  return changesAt(-2) | changesAt(-1) | changesAt(0) | changesAt(1);
}
constexpr int kNearSide = 3, kFarSide = 4;

// Whether one square ends and another begins near the middle of a line.
template <typename ChangesAt>
auto HasStep(ChangesAt changesAt) {
  return changesAt(-4) | changesAt(-3) | changesAt(2) | changesAt(3);
}

// What a row of pixels tells of squares whose sides it is, or whose middle.
class RowOfSides {
 public:
  explicit RowOfSides(int width)
      : near(width / kWord + 1), far(near), changes_(width), steps_(width) {}

  // A bit for each pixel whose side is uneven there.
  std::vector<uint64_t> near, far;

  void Find(const uint8_t* row, int width) {
    const auto take = [&](int word, const Differences& differences) {
      changes_.Set(word, differences.changes);
      steps_.Set(word, differences.steps);
    };
    int x = 0;
    for (; x + kWord < width; x += kWord) take(x / kWord, FindDifferences(row + x));
    std::array<uint8_t, kWord + 1> last;  // goes on as the row ends
    last.fill(row[width - 1]);
    std::copy(row + x, row + width, last.begin());
    take(x / kWord, FindDifferences(last.data()));
    for (int word = 0; word < std::ssize(near); ++word) {
      if (changes_.AreNoneAround(word)) {
        near[word] = far[word] = 0;
        continue;
      }
      const auto changesAt = [&](int i) { return changes_.At(word, i); };
      near[word] = IsNearSideUneven(changesAt);
      far[word] = IsFarSideUneven(changesAt);
    }
  }
  // Bits for the pixels of a word around which squares end and others begin: on both sides, and
  // plainly on one of them.
  uint64_t StepsAround(int word) const {
    if (steps_.AreNoneAround(word)) return 0;  // paper
    return (changes_.At(word, -4) | changes_.At(word, -3)) &
           (changes_.At(word, 2) | changes_.At(word, 3)) &
           HasStep([&](int i) { return steps_.At(word, i); });
  }

 private:
  RowBits changes_, steps_;
};

// Whether a pixel may be the middle of squares by those to its left and right.
bool HasSidesBeside(const GrayImage& image, Point middle) {
  const ptrdiff_t width = image.Width();
  const uint8_t* pixel = image.Row(middle.y) + middle.x;
  const auto change = [&](int i, int side) {
    const uint8_t* at = pixel + i * width + side;
    return std::abs(at[0] - at[width]);
  };
  const auto changesAt = [&](int side) {
    return [&change, side](int i) { return change(i, side) > kMostEven; };
  };
  return std::max(change(-4, 0), change(-3, 0)) > kMostEven &&
         std::max(change(2, 0), change(3, 0)) > kMostEven &&
         HasStep([&](int i) { return change(i, 0) > kLeastStep; }) &&
         !IsNearSideUneven(changesAt(-kNearSide)) && !IsNearSideUneven(changesAt(kNearSide)) &&
         !(IsFarSideUneven(changesAt(-kFarSide)) && IsFarSideUneven(changesAt(kFarSide)));
}

}  // namespace

std::vector<Point> FindSquareMiddles(const GrayImage& image) {
  constexpr int kRows = 2 * kFarSide + 1;
  const int width = image.Width(), height = image.Height();
  std::vector<RowOfSides> rows(kRows, RowOfSides(width));
  std::vector<Point> middles;
  for (int y = 0; y < height; ++y) {
    rows[y % kRows].Find(image.Row(y), width);
    const int middle = y - kFarSide;
    if (middle < kFarSide) continue;
    const auto sides = [&](int side) -> const RowOfSides& { return rows[(middle + side) % kRows]; };
    const RowOfSides &above = sides(-kNearSide), &farAbove = sides(-kFarSide);
    const RowOfSides &below = sides(kNearSide), &farBelow = sides(kFarSide);
    for (int word = 0; word <= width / kWord; ++word) {
      // The smallest squares may end before one of the far sides.
      const uint64_t isNone =
          above.near[word] | below.near[word] | (farAbove.far[word] & farBelow.far[word]);
      if (~isNone == 0) continue;
      ForEachBit(~isNone & sides(0).StepsAround(word), word * kWord, [&](int x) {
        if (x < kFarSide || x >= width - kFarSide) return;
        if (HasSidesBeside(image, {x, middle})) middles.push_back({x, middle});
      });
    }
  }
  return middles;
}

int EvenReach(const GrayImage& image, Point middle, int most) {
  const auto isUneven = [&](int x, int y) {
    const int stepX = x == 0, stepY = y == 0;  // along the side
    return IsFarSideUneven([&](int i) {
      const Point at = middle + Point{x + i * stepX, y + i * stepY};
      return std::abs(image.GetPixel(at.x, at.y) - image.GetPixel(at.x + stepX, at.y + stepY)) >
             kMostEven;
    });
  };
  int reach = kFarSide;
  while (reach < most) {
    const int next = reach + 1;
    if (isUneven(0, -next) && isUneven(0, next)) break;
    if (isUneven(-next, 0) && isUneven(next, 0)) break;
    reach = next;
  }
  return reach;
}

}  // namespace korvo::scanner
