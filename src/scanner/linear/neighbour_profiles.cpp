#include "scanner/linear/neighbour_profiles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/numbers.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/imaging/oriented_box.h"
#include "scanner/linear/result_places.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// What stands around the bars of a result.
class Surroundings {
 public:
  Surroundings(const GrayImage& image, const DecodeResult& result)
      : image_(image),
        result_(result),
        greys_(std::clamp(ToInt(WidthOf(result)), 2, 1000)),
        edge_(3 / std::max(WidthOf(result), 1.0)) {
    const auto [dark, light] = Greys(0.5, 0, 1);
    middle_ = (dark + light) / 2;
    hasContrast_ = light - dark >= kLeastContrast * 256;
  }

  // Whether nothing dark stands beside the bars, for so many times their width.
  bool IsLightBeside(double width, double down = 0.5) {
    return hasContrast_ && Greys(down, -width, -edge_).min > LeastLight(0) &&
           Greys(down, 1 + edge_, 1 + width).min > LeastLight(1);
  }
  // Whether the image shows so much on both sides.
  bool Shows(double width) const {
    const auto shows = [&](PointD p) { return image_.Contains({ToInt(p.x), ToInt(p.y)}); };
    return shows(At(0.5, -width)) && shows(At(0.5, 1 + width));
  }
  // Whether other bars stand in line with these, not farther away than some times their width, and
  // belong to none of the results. One on each side may be a frame; not always are both clear.
  bool HasUnreadBars(double width, const DecodeResultList& results, bool mayHaveFrame) {
    const int before = CountUnreadBars(-width, -edge_, LeastLight(0), results);
    const int behind = CountUnreadBars(1 + edge_, 1 + width, LeastLight(1), results);
    return std::max(before, behind) > (mayHaveFrame ? 1 : 0);
  }
  // Whether so many bars run all the way down: those of a grid do not.
  bool HasBarsEverywhere(size_t bars) {
    constexpr int kHeights = 30, kMostOthers = 1;
    int others = 0;
    for (int i = 0; i < kHeights; ++i) {
      Greys((i + 1.0) / (kHeights + 1), -edge_, 1 + edge_);
      size_t count = 0;
      bool wasDark = false;
      for (const int32_t grey : greys_) {
        const bool isDark = grey < middle_;
        count += isDark && !wasDark;
        wasDark = isDark;
      }
      others += count != bars;
    }
    return others <= kMostOthers;
  }
  // Whether nothing dark stands where the bars end.
  bool IsLightBeyond() {
    constexpr double kParts[] = {0.08, 0.16, 0.24};  // of the bars' height
    return std::ranges::all_of(kParts, [&](double part) {
      return Greys(-part, 0, 1).min > middle_ && Greys(1 + part, 0, 1).min > middle_;
    });
  }

 private:
  static constexpr int kLeastContrast = 40;

  // A place so far down the bars and across them, as parts of the whole.
  PointD At(double down, double across) const {
    const auto& corners = result_.points;
    const auto between = [&](int a, int b, int c, int d) {
      const double first = a + across * (b - a), last = d + across * (c - d);
      return first + down * (last - first);
    };
    return {between(corners[0].x, corners[1].x, corners[2].x, corners[3].x),
            between(corners[0].y, corners[1].y, corners[2].y, corners[3].y)};
  }
  // The darkest and the lightest on the way.
  std::ranges::min_max_result<int32_t> Greys(double down, double from, double to) {
    std::ranges::fill(greys_, 0);
    AddSamples(image_, At(down, from), At(down, to), greys_);
    return std::ranges::minmax(greys_);
  }

  // What counts as light beside the first bars, at 0, or the last, at 1. The light may change along
  // a symbol; the bars next to a place tell.
  int32_t LeastLight(double end) {
    constexpr double kNext = 0.12;
    const auto [dark, light] = Greys(0.5, end * (1 - kNext), kNext + end * (1 - kNext));
    return dark + 2 * (light - dark) / 5;
  }

  // Some readers leave out the outermost bars.
  bool IsInside(const DecodeResultList& results, double across) const {
    constexpr double kTolerance = 0.05;
    return std::ranges::any_of(results, [&](const DecodeResult& result) {
      return std::ranges::any_of(std::array{-kTolerance, 0.0, kTolerance}, [&](double shift) {
        const PointD p = At(0.5, across + shift);
        return PolygonMath::PointInPolygon({ToInt(p.x), ToInt(p.y)}, result.points);
      });
    });
  }
  // The bars as high as these that belong to none of the results. Letters and dirt are not dark at
  // all these heights, frames and columns of a table also beyond them.
  int CountUnreadBars(double from, double to, int32_t leastLight,
                      const DecodeResultList& results) const {
    constexpr double kHeights[] = {0.25, 0.5, 0.75, -0.3, 1.3};
    constexpr int kWidestPart = 8;  // of the whole width
    const int width = std::clamp(ToInt(WidthOf(result_)), 2, 1000);
    std::array<std::vector<int32_t>, 5> lines;
    for (size_t i = 0; i < lines.size(); ++i) {
      lines[i].assign(ToInt((to - from) * width) + 1, 0);
      AddSamples(image_, At(kHeights[i], from), At(kHeights[i], to), lines[i]);
    }
    int length = 0, bars = 0;
    for (size_t i = 0; i < lines[0].size(); ++i) {
      const auto isDark = [&](const auto& line) { return line[i] < leastLight; };
      if (std::all_of(lines.begin(), lines.begin() + 3, isDark) &&
          std::none_of(lines.begin() + 3, lines.end(), isDark)) {
        ++length;
        continue;
      }
      const double middle = from + (i - (length + 1) / 2.0) / width;
      const bool isBar = length > 0 && length * kWidestPart <= width &&
                         std::none_of(lines.begin(), lines.end(), isDark);
      length = 0;
      bars += isBar && !IsInside(results, middle);
    }
    return bars;
  }

  const GrayImage& image_;
  const DecodeResult& result_;
  std::vector<int32_t> greys_;
  double edge_;
  int32_t middle_ = 0;
  bool hasContrast_ = false;
};

// A few bars anywhere make a Pharmacode: true ones are seen by all lines across them, and nothing
// stands around them. Who asks for nothing else may cut the picture close to the quiet zones.
bool IsTruePharmacode(const GrayImage& image, const DecodeResult& result, BarCodeReadType asked) {
  constexpr int kFewestVotes = 3;
  constexpr double kLeastHeight = 0.15, kBeside = 0.3;  // as parts of the width
  const double width = WidthOf(result), height = HeightOf(result);
  if (result.VoteCount() < kFewestVotes || height < kLeastHeight * width) return false;
  Surroundings around(image, result);
  const size_t bars = (result.endRun - result.startRun) / 2 + 1;
  return (asked == Pharmacode || around.Shows(kBeside)) && around.HasBarsEverywhere(bars) &&
         around.IsLightBeside(std::max(kBeside, 0.8 * height / width)) && around.IsLightBeyond();
}

// Where no check character tells, or a weak one, part of a damaged symbol may look like a whole.
bool IsDoubtful(const GrayImage& image, const DecodeResult& result, const DecodeResultList& results,
                BarCodeReadType asked) {
  // Parts of these even begin and end like whole ones.
  constexpr BarCodeReadType kWeakGuards = Standard2of5 | Interleaved2of5 | Matrix2of5 |
                                          ItalianPost25 | IATA2of5 | ITF14 | ITF6 |
                                          DeutschePostIdentcode | DeutschePostLeitcode | OPC | MSI;
  constexpr BarCodeReadType kUnproved =
      kWeakGuards | Codabar | Code11 | Code39Standard | Code39Extended;
  if (!HasArea(result)) return false;
  if (result.readType == Pharmacode) return !IsTruePharmacode(image, result, asked);
  if (!Contains(result.readType, kUnproved)) return false;
  if (result.VoteCount() < 2) return true;
  // About the width of a narrow element, by the characters between them and the guards.
  const double modules = Contains(result.readType, Code39Standard | Code39Extended) ? 13 : 8;
  const double narrow = 1 / (modules * static_cast<double>(result.Text().size() + 1.5));
  Surroundings around(image, result);
  if (!around.IsLightBeside(5 * narrow)) return true;
  // A glare or a label may hide the middle of a symbol, or one end of most bars.
  constexpr double kWidestGap = 2.5;
  if (Contains(result.readType, Code39Standard | Code39Extended)) return false;
  const bool mayBeItf14 = Contains(result.readType, ITF14 | Interleaved2of5) &&
                          result.Text().size() + result.checkText.size() == 14;
  if (around.HasUnreadBars(kWidestGap, results, mayBeItf14)) return true;
  return Contains(result.readType, kWeakGuards) &&
         (!around.Shows(3.5 * narrow) || !around.IsLightBeside(5 * narrow, 0.15) ||
          !around.IsLightBeside(5 * narrow, 0.85));
}

}  // namespace

void CheckNeighbourProfiles(const GrayImage& image, BarCodeReadType asked,
                            DecodeResultList& results) {
  const DecodeResultList all = results;
  std::erase_if(results, [&](const DecodeResult& r) { return IsDoubtful(image, r, all, asked); });
}

}  // namespace korvo::scanner
