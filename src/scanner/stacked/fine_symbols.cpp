#include "scanner/stacked/fine_symbols.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <utility>

namespace korvo::scanner {
namespace {

constexpr int kLongest = 150;  // pixels

// Whether any of a row's pixels from `first` up to `end` is dark.
bool HasDark(const BitImage& dark, int y, int first, int end) {
  if (y < 0 || y >= dark.Height()) return false;
  first = std::max(first, 0), end = std::min(end, dark.Width());
  for (int x = first, next; x < end; x = next) {
    next = std::min(end, (x / 64 + 1) * 64);
    if (dark.Row(y)[x / 64] >> x % 64 << (64 - (next - x)) != 0) return true;
  }
  return false;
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
  const int firstWord = std::max(from.x - kLongest - kWidestSpace, 0) / 64;
  const int endWord = std::min((from.x + kLongest + kWidestSpace) / 64 + 1, dark.Words());
  std::array<uint64_t, 2 * (kLongest + kWidestSpace) / 64 + 2> columns{};  // dark in some row
  const auto addRow = [&](int y) {
    if (y < 0 || y >= dark.Height()) return;
    for (int i = firstWord; i < endWord; ++i) columns[i - firstWord] |= dark.Row(y)[i];
  };
  const auto isColumnDark = [&](int x) {
    return x >= 0 && x < dark.Width() && (columns[x / 64 - firstWord] >> x % 64 & 1) != 0;
  };
  // How far it goes on.
  const auto reach = [](auto isDark) {
    int i = kWidestSpace;
    while (i > 0 && !isDark(i)) --i;
    return i;
  };
  addRow(from.y);
  int left = from.x, top = from.y, right = from.x + 1, bottom = from.y + 1;
  while (right - left <= kLongest && bottom - top <= kLongest) {
    const int before = right - left + bottom - top;
    left -= reach([&](int i) { return isColumnDark(left - i); });
    right += reach([&](int i) { return isColumnDark(right - 1 + i); });
    const int above = reach([&](int i) { return HasDark(dark, top - i, left, right); });
    const int below = reach([&](int i) { return HasDark(dark, bottom - 1 + i, left, right); });
    for (int i = 0; i < above; ++i) addRow(--top);
    for (int i = 0; i < below; ++i) addRow(bottom++);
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
  const auto isLying = [&](int y) {
    int x = left;
    while (x < right && dark.IsDark(x, y)) ++x;
    return x == right;
  };
  return (box.width >= kLeastLength && isUpright(left - 1) && isUpright(right)) ||
         (box.height >= kLeastLength && isLying(top - 1) && isLying(bottom));
}

void Whiten(BitImage& dark, const Rectangle& box) {
  const int left = std::max(box.x, 0), right = std::min(box.Right(), dark.Width());
  const int bottom = std::min(box.Bottom(), dark.Height());
  for (int y = std::max(box.y, 0); y < bottom; ++y) dark.Whiten(y, left, right);
}

// Whether at least so many bits are set.
bool HasFour(uint64_t bits) {
  for (int i = 0; i < 3; ++i) bits &= bits - 1;
  return bits != 0;
}

}  // namespace

std::vector<Rectangle> FindFineSymbols(BitImage dark) {
  // Of so many pixels of a row, at least four in a symbol differ from the next one.
  constexpr int kPixels = 16;
  constexpr uint64_t kPairs = (1 << (kPixels - 1)) - 1;
  constexpr int kStep = 5;  // rows
  std::vector<Rectangle> places;
  for (int y = kStep / 2; y < dark.Height(); y += kStep) {
    for (int first = 0; first < dark.Width(); first += kPixels) {
      const uint64_t bits = std::as_const(dark).Row(y)[first / 64] >> first % 64;
      if (bits == 0) first |= 64 - kPixels;  // the rest of the word is paper
      if (!HasFour((bits ^ bits >> 1) & kPairs)) continue;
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
