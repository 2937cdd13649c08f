#include "scanner/stacked/fine_symbols.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

namespace korvo::scanner {
namespace {

constexpr int kLongest = 150;  // pixels

// How many of a row's pixels from `first` up to `end` are dark.
int CountDark(const BitImage& dark, int y, int first, int end) {
  if (y < 0 || y >= dark.Height()) return 0;
  first = std::max(first, 0), end = std::min(end, dark.Width());
  int count = 0;
  for (int x = first, next; x < end; x = next) {
    next = std::min(end, (x / 64 + 1) * 64);
    count += std::popcount(dark.Row(y)[x / 64] >> x % 64 << (64 - (next - x)));
  }
  return count;
}

// The first pixel of a column from `first` up to `end` that is dark, or that is not; `end` where
// none is.
int FindInColumn(const BitImage& dark, int x, int first, int end, bool isDark) {
  int y = first;
  while (y < end && dark.IsDark(x, y) != isDark) ++y;
  return y;
}

// Grows until nothing but paper is around it, wider than spaces are that all rows have; none where
// that is too large.
std::optional<Rectangle> GrowBox(const BitImage& dark, Point from) {
  constexpr int kWidestSpace = 3;
  int left = from.x, top = from.y, right = from.x + 1, bottom = from.y + 1;
  while (right - left <= kLongest && bottom - top <= kLongest) {
    const int before = right - left + bottom - top;
    for (int i = 1; i <= kWidestSpace; ++i) {
      if (FindInColumn(dark, left - i, top, bottom, true) < bottom) left -= i;
      if (FindInColumn(dark, right - 1 + i, top, bottom, true) < bottom) right += i;
      if (CountDark(dark, top - i, left, right) > 0) top -= i;
      if (CountDark(dark, bottom - 1 + i, left, right) > 0) bottom += i;
    }
    if (right - left + bottom - top == before) return FromEdges(left, top, right, bottom);
  }
  return std::nullopt;
}

// Whether it is as large as the smallest symbol, and begins and ends with a bar, be it upright or
// lying.
bool MayBeSymbol(const BitImage& dark, const Rectangle& box) {
  constexpr int kLeastLength = 36, kLeastHeight = 6;
  if (std::min(box.width, box.height) < kLeastHeight) return false;
  // A bar's last pixels may be light.
  const int left = box.x + 1, right = box.Right() - 1, top = box.y + 1, bottom = box.Bottom() - 1;
  const auto isUpright = [&](int x) { return FindInColumn(dark, x, top, bottom, false) == bottom; };
  const auto isLying = [&](int y) { return CountDark(dark, y, left, right) == right - left; };
  return (box.width >= kLeastLength && isUpright(left - 1) && isUpright(right)) ||
         (box.height >= kLeastLength && isLying(top - 1) && isLying(bottom));
}

void Whiten(BitImage& dark, const Rectangle& box) {
  const int left = std::max(box.x, 0), right = std::min(box.Right(), dark.Width());
  const int bottom = std::min(box.Bottom(), dark.Height());
  for (int y = std::max(box.y, 0); y < bottom; ++y) dark.Whiten(y, left, right);
}

}  // namespace

std::vector<Rectangle> FindFineSymbols(BitImage dark) {
  // Of so many pixels of a row, the fewest in a symbol that differ from the next one.
  constexpr int kPixels = 16, kLeastChanges = 4;
  constexpr uint64_t kPairs = (1 << (kPixels - 1)) - 1;
  constexpr int kStep = 5;  // rows
  std::vector<Rectangle> places;
  for (int y = kStep / 2; y < dark.Height(); y += kStep) {
    for (int first = 0; first < dark.Width(); first += kPixels) {
      const uint64_t bits = std::as_const(dark).Row(y)[first / 64] >> first % 64;
      if (std::popcount((bits ^ bits >> 1) & kPairs) < kLeastChanges) continue;
      const Point seed{first + std::countr_zero(bits), y};
      const auto box = GrowBox(dark, seed);
      if (box && MayBeSymbol(dark, *box)) places.push_back(*box);
      // Once is enough.
      constexpr int kHalf = kLongest / 2;
      Whiten(dark, box.value_or(Rectangle{seed.x - kHalf, seed.y - kHalf, kLongest, kLongest}));
    }
  }
  return places;
}

}  // namespace korvo::scanner
