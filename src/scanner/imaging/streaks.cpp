#include "scanner/imaging/streaks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>
#include <utility>
#include <vector>

#include "scanner/imaging/lightest_lines.h"

namespace korvo::scanner {
namespace {

constexpr int kLeastShade = 25;  // of a streak on paper; what is less is noise

// A row or column and those beside it: both times the same one where the image ends.
struct Line {
  uint8_t *pixels, *before, *after;
  ptrdiff_t step;
  int length;
  // Those beside the two, or again these where the image ends.
  uint8_t *farBefore, *farAfter;

  uint8_t& At(int i) const { return pixels[i * step]; }
  uint8_t Before(int i) const { return before[i * step]; }
  uint8_t After(int i) const { return after[i * step]; }
  uint8_t FarBefore(int i) const { return farBefore[i * step]; }
  uint8_t FarAfter(int i) const { return farAfter[i * step]; }
};

// Whether one line alone is darker than those around it. Bars may reach from one end of a picture
// to the other, too: others stand no farther away than a symbol's widest space.
bool IsAlone(const std::vector<uint8_t>& lightest, int line) {
  constexpr int kReach = 12;  // by sharp
  const int first = std::max(line - kReach, 0), count = static_cast<int>(lightest.size());
  const auto around =
      std::span(lightest).subspan(first, std::min(line + kReach + 1, count) - first);
  const int paper = std::ranges::max(around) - kLeastShade;
  return std::ranges::count_if(around, [&](uint8_t value) { return value < paper; }) == 1;
}

// Whether there is paper on both sides in enough places.
bool IsOnPaper(const Line& line, int shade) {
  constexpr int kLeastPaper = 10;  // one of so many pixels
  int paper = 0;
  for (int i = 0; i < line.length; ++i) {
    paper += std::min(line.Before(i), line.After(i)) >= shade + kLeastShade;
  }
  return paper * kLeastPaper >= line.length;
}

// How light a pixel may be between paper and a grey one that has paper behind it, too. The thinnest
// bar has the ink of a whole pixel: what the grey one lacks of that lies under the streak.
int LightestBeside(int grey, int behind, int darkest, int paper) {
  const bool isPartOfBar = grey < paper - kLeastShade && behind >= paper - kLeastShade;
  return isPartOfBar ? darkest + paper - grey : paper;
}

// What is no darker than the streak was lighter before. Between two bars that is paper.
void Repair(const Line& line, int shade, int darkest, uint8_t paper) {
  for (int i = 0; i < line.length; ++i) {
    if (line.At(i) < shade - kLeastShade) continue;
    const uint8_t before = line.Before(i), after = line.After(i);
    const auto [darker, lighter] = std::minmax(before, after);
    uint8_t behindDarker = line.FarBefore(i), behindLighter = line.FarAfter(i);
    if (after < before) std::swap(behindDarker, behindLighter);
    // The lighter one is as light as paper, unless another bar ends in it.
    const bool isEndOfBar = behindLighter + kLeastShade < lighter;
    const int lightest = LightestBeside(darker, behindDarker, darkest,
                                        isEndOfBar ? std::max(paper, lighter) : lighter);
    line.At(i) =
        lighter <= shade ? paper : static_cast<uint8_t>(std::max<int>(line.At(i), lightest));
  }
}

}  // namespace

std::optional<GrayImage> WithoutStreaks(const GrayImage& image) {
  constexpr int kLeastSide = 3;  // a streak has something on each side
  std::optional<GrayImage> clean;
  if (std::min(image.Width(), image.Height()) < kLeastSide) return clean;
  int darkest = -1;
  bool isDusty = false;
  const auto look = [&](const std::vector<uint8_t>& lightest, ptrdiff_t step, ptrdiff_t aside,
                        int length) {
    const int last = static_cast<int>(lightest.size()) - 1;
    for (int i = 0; i <= last; ++i) {
      const int before = i == 0 ? 1 : i - 1, after = i == last ? last - 1 : i + 1;
      const uint8_t shade = lightest[i], paper = std::min(lightest[before], lightest[after]);
      if (shade + kLeastShade > paper || !IsAlone(lightest, i)) continue;
      if (darkest < 0) darkest = std::ranges::min(image.Data());
      if (shade < darkest + kLeastShade) continue;
      if (!clean) clean = image;
      const auto at = [&](int line) { return clean->Row(0) + line * aside; };
      const Line line{at(i),
                      at(before),
                      at(after),
                      step,
                      length,
                      at(std::max(before - 1, 0)),
                      at(std::min(after + 1, last))};
      if (!IsOnPaper(line, shade)) continue;
      Repair(line, shade, darkest, paper);
      isDusty = true;
    }
  };
  const LightestLines lightest = FindLightest(image);
  look(lightest.columns, image.Width(), 1, image.Height());
  look(lightest.rows, 1, image.Width(), image.Width());
  if (!isDusty) clean.reset();
  return clean;
}

}  // namespace korvo::scanner
