#include "scanner/linear/matching/drawn_runs.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <utility>

namespace korvo::scanner {
namespace {

constexpr int kPixel = ScanLine::kPartsOfPixel;
// What rounding leaves of less is nothing.
constexpr int kLeastInk = 3;
// What a bar or a space of a whole pixel has at least, whatever rounding left of it.
constexpr int kLeastRun = kPixel * 7 / 8;  // by photographs

// How much of each pixel is ink, in parts of one.
class Ink {
 public:
  Ink(std::span<const uint8_t> samples, int lightest, int darkest) : samples_(samples) {
    // Ink grows by kPixel / contrast from each grey to the next. Dividing takes longer than all
    // else.
    const int contrast = lightest - darkest;
    std::fill(table_.begin() + lightest, table_.end(), 0);
    std::fill(table_.begin(), table_.begin() + darkest + 1, kPixel);
    int ink = 0, rest = contrast / 2;
    for (int grey = lightest - 1; grey > darkest; --grey) {
      for (rest += kPixel; rest >= contrast; rest -= contrast) ++ink;
      table_[grey] = ink < kLeastInk ? 0 : ink > kPixel - kLeastInk ? kPixel : ink;
    }
  }

  int operator[](int i) const { return table_[samples_[i]]; }
  // Whether this pixel alone differs from those around it, and by less than a bar or a space.
  bool IsSpeck(int i) const {
    if (i == 0 || i + 1 == std::ssize(samples_)) return false;
    const int around = (*this)[i - 1];
    return around % kPixel == 0 && around == (*this)[i + 1] &&
           std::abs((*this)[i] - around) < kLeastRun;
  }

 private:
  std::span<const uint8_t> samples_;
  std::array<int, 256> table_;
};

// Where a picture was made smaller, an edge may leave greys in two pixels: then a bar seems to have
// a slit beside its first or last pixel, and a space a line. Gives them back what they lack.
void CloseSlits(RunLengthList& runs) {
  constexpr int kWidestSlit = kPixel / 6;  // a space has kLeastRun at least
  size_t count = 1;
  for (size_t i = 1; i < runs.size(); ++i) {
    if (i + 2 < runs.size() && count > 1 && runs[i] <= kWidestSlit) {
      // The narrower one of both beside it is the pixel.
      const bool isBegin = runs[count - 1] < runs[i + 1];
      runs[count - 1] += runs[i + 1];
      if (isBegin) {
        runs[count - 2] += runs[i];
      } else {
        runs[i + 2] += runs[i];
      }
      ++i;
    } else {
      runs[count++] = runs[i];
    }
  }
  runs.resize(count);
}

}  // namespace

std::optional<RunLengthList> MeasureDrawnRuns(std::span<const uint8_t> samples,
                                              std::span<const uint8_t> bars) {
  if (bars.empty()) return std::nullopt;
  const auto [darkest, lightest] = std::ranges::minmax(bars);
  if (lightest - darkest < 32) return std::nullopt;
  const Ink ink(samples, lightest, darkest);
  const int count = static_cast<int>(samples.size());
  RunLengthList runs;
  int edge = 0;
  bool isDark = false;
  for (int i = 0; i < count; ++i) {
    const int here = ink[i];
    if (here == (isDark ? kPixel : 0) || ink.IsSpeck(i)) continue;
    const bool isWhole = here % kPixel == 0;
    const int next = i * kPixel + (isWhole ? 0 : isDark ? here : kPixel - here);
    runs.push_back(next - edge);
    edge = next;
    isDark = !isDark;
  }
  runs.push_back(count * kPixel - edge);
  if (isDark) runs.push_back(0);
  // Letters have others, too, but no more than stand beside the bars.
  constexpr int kOthers = 3;  // one of so many; by sharp
  const auto isWhole = [](int run) { return run >= kLeastRun; };
  const bool isDrawn =
      HaveStretch(runs, ScanLine::kStretch, isWhole) &&
      kOthers * std::ranges::count_if(runs, std::not_fn(isWhole)) <= std::ssize(runs);
  if (!isDrawn) return std::nullopt;
  CloseSlits(runs);
  return runs;
}

}  // namespace korvo::scanner
