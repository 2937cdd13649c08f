#include "scanner/linear/neighbour_profiles.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <span>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/read_type_result_groups.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/shapes/oriented_box.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// The grey values of a line.
using Profile = std::vector<int32_t>;
// A result and those around it.
using Neighbours = std::vector<const DecodeResult*>;

// How far other bars may stand from a result that they belong to, in its width or height.
constexpr double kWidestGap = 1.5;

// Lines across the bars of a result and past them. Places are told as parts of the bars: `down`
// their height, `from` and `to` across them, all 0 and 1 at the outermost ones.
class NeighbourProfiles {
 public:
  NeighbourProfiles(const GrayImage& image, const DecodeResult& result)
      : image_(image),
        result_(result),
        width_(std::max(WidthOf(result), 1.0)),
        edge_(kEdge / width_),
        height_(std::max(HeightOf(result), 1.0)) {
    const auto [dark, light] = std::ranges::minmax(Mean(Around(0.5), 0, 1));
    middle_ = (dark + light) / 2;
    contrast_ = light - dark;
  }

  // Whether nothing dark stands beside the bars, for so many times their width. Light may change
  // along them: what is dark, the bars next to it tell.
  bool IsLightBeside(double width, double down = 0.5) const {
    const auto isLight = [&](double from, double to, double end) {
      return std::ranges::min(Mean(Around(down), from, to)) > LeastLight(end, down);
    };
    return contrast_ >= kLeastContrast * 256 && isLight(-width, -edge_, 0) &&
           isLight(1 + edge_, 1 + width, 1);
  }
  // Whether what stands there is as light as the spaces between the bars. A label or a shadow that
  // hides the rest of a symbol has another shade.
  bool IsPaperBeside(double width) const {
    constexpr double kLightest = 0.7;
    constexpr int kNoise = 5;
    const auto isPaper = [&](double from, double to, double end) {
      Profile beside = Mean(Around(0.5), from, to);
      const auto median = beside.begin() + beside.size() / 2;
      std::ranges::nth_element(beside, median);
      return *median + kNoise * 256 > GreyBeside(end, 0.5, kLightest);
    };
    return isPaper(-width, -edge_, 0) && isPaper(1 + edge_, 1 + width, 1);
  }
  // Whether the image shows so much on both sides.
  bool Shows(double width) const {
    return IsInImage(At(0.5, -width)) && IsInImage(At(0.5, 1 + width));
  }
  // Whether other bars stand in line with these, not farther away than some times their size, and
  // belong to none of the results.
  bool HasUnreadBars(double width, const Neighbours& others) const {
    width *= std::max(1.0, height_ / width_);
    double from = InImage(-width), to = InImage(1 + width);
    // What stands behind another symbol does not belong to this one.
    std::vector<std::span<const Point>> symbols;
    for (const DecodeResult* other : others) {
      if (!symbols.empty() && std::ranges::equal(symbols.back(), other->points)) continue;
      const auto crossed = PartAcross(other->points);
      if (!crossed) continue;
      symbols.emplace_back(other->points);
      if (crossed->first > 1) to = std::min(to, crossed->first);
      if (crossed->second < 0) from = std::max(from, crossed->second);
    }
    return CountUnreadBars(from, -edge_, symbols) > 0 ||
           CountUnreadBars(1 + edge_, to, symbols) > 0;
  }
  // Whether so many bars run all the way down: those of a grid do not.
  bool HasBarsEverywhere(size_t bars) const {
    constexpr int kHeights = 30, kMostOthers = 1;
    int others = 0;
    for (int i = 0; i < kHeights; ++i) {
      size_t count = 0;
      bool wasDark = false;
      for (const int32_t grey : Line((i + 1.0) / (kHeights + 1), -edge_, 1 + edge_)) {
        const bool isDark = grey < middle_;
        count += isDark && !wasDark;
        wasDark = isDark;
      }
      others += count != bars;
    }
    return others <= kMostOthers;
  }
  // Whether nothing dark stands where the bars end.
  bool IsLightBeyond() const {
    return std::ranges::all_of(std::array{-0.24, -0.16, -0.08, 1.08, 1.16, 1.24}, [&](double down) {
      return std::ranges::min(Line(down, 0, 1)) > middle_;
    });
  }
  // Whether strokes run along the bars and past both of their ends. Nobody knows what they hide.
  bool HasStrokes() const {
    constexpr double kLeastWay = 0.2, kFaint = 0.17;
    constexpr int kLines = 6;
    constexpr double kLetter = 18;  // pixels; what stands above and below a label is no stroke
    const double gap = kEdge / height_, step = std::max(kLeastWay, kLetter / height_) / kLines;
    std::vector<bool> isStroke;
    for (int i = 0; i <= kLines; ++i) {
      // The first line lies where the bars of the next label in a column have not begun yet.
      const double way = gap + (i == 0 ? 1.5 / height_ : i * step);
      for (const double down : {-way, 1 + way}) {
        const std::vector<bool> dark = DarkPlaces(Mean(Beside(down), 0, 1), kFaint);
        isStroke.resize(dark.size(), true);
        for (size_t x = 1; x + 1 < dark.size(); ++x) {
          isStroke[x] = isStroke[x] && (dark[x - 1] || dark[x] || dark[x + 1]);
        }
      }
    }
    return std::find(isStroke.begin() + 1, isStroke.end() - 1, true) != isStroke.end() - 1;
  }

 private:
  static constexpr int kLeastContrast = 16;
  static constexpr double kEdge = 3;  // pixels that the corners may be off

  PointD At(double down, double across) const {
    const auto& corners = result_.points;
    // Outside the bars, small errors of the corners must not grow.
    const double inside = std::clamp(across, 0.0, 1.0), outside = across - inside;
    const auto between = [&](int a, int b, int c, int d) {
      const double first = a + inside * (b - a), last = d + inside * (c - d);
      return first + down * (last - first) + outside * (b - a + c - d) / 2;
    };
    return {between(corners[0].x, corners[1].x, corners[2].x, corners[3].x),
            between(corners[0].y, corners[1].y, corners[2].y, corners[3].y)};
  }
  // Where the line midway across the bars enters another symbol and where it leaves it, if it does.
  std::optional<std::pair<double, double>> PartAcross(std::span<const Point> symbol) const {
    const PointD first = At(0.5, 0), along = At(0.5, 1) - first;
    const double square = along.x * along.x + along.y * along.y;
    std::vector<double> crossings;
    for (size_t i = 0; i < symbol.size(); ++i) {
      const auto way = [&](Point p) { return PointD{p.x - first.x, p.y - first.y}; };
      const PointD a = way(symbol[i]), b = way(symbol[(i + 1) % symbol.size()]);
      const double asideA = a.x * along.y - a.y * along.x, asideB = b.x * along.y - b.y * along.x;
      if ((asideA < 0) == (asideB < 0)) continue;
      const double part = asideA / (asideA - asideB);
      const PointD p{a.x + part * (b.x - a.x), a.y + part * (b.y - a.y)};
      crossings.push_back((p.x * along.x + p.y * along.y) / square);
    }
    if (crossings.empty()) return std::nullopt;
    const auto [least, most] = std::ranges::minmax(crossings);
    return std::pair{least, most};
  }
  // The same place across the bars, or the last one before it that the image shows.
  double InImage(double across) const {
    constexpr int kSteps = 50;
    const double end = across < 0 ? 0 : 1, step = (across - end) / kSteps;
    double last = end;
    for (int i = 1; i <= kSteps && IsInImage(At(0.5, last + step)); ++i) last += step;
    return last;
  }
  // With all pixels around it: beyond the border everything is white.
  bool IsInImage(PointD p) const {
    const double x = ToMiddles(p.x), y = ToMiddles(p.y);
    return image_.Contains({ToInt(std::floor(x)), ToInt(std::floor(y))}) &&
           image_.Contains({ToInt(std::ceil(x)), ToInt(std::ceil(y))});
  }

  // Of one line, or of several, which quiets noise and rows that a printer left out.
  Profile Mean(std::span<const double> heights, double from, double to) const {
    Profile mean(std::max(ToInt(std::abs(to - from) * width_) + 1, 2));
    for (const double down : heights) AddSamples(image_, At(down, from), At(down, to), mean);
    for (int32_t& grey : mean) grey /= static_cast<int32_t>(heights.size());
    return mean;
  }

  Profile Line(double down, double from, double to) const { return Mean({&down, 1}, from, to); }
  static std::array<double, 5> Around(double down) {
    return {down - 0.1, down - 0.05, down, down + 0.05, down + 0.1};
  }
  static std::array<double, 3> Beside(double down) { return {down - 0.02, down, down + 0.02}; }

  // What is much darker than some places on both sides of it, as bars, letters and strokes are. The
  // light may change along the line. With `fading` places count for no lighter than the paper here,
  // and less the farther away they are: for each pixel by that part of the contrast.
  std::vector<bool> DarkPlaces(const Profile& line, double contrast, double fading = 0) const {
    const int32_t less = ToInt(fading * contrast_);
    const int32_t most = less > 0 ? middle_ + contrast_ / 2 : 256 * 256;
    const auto fade = [&](int32_t light, int32_t grey) {
      return std::max(std::min(light, most) - less, grey);
    };
    Profile paper(line.size());  // the lightest from there on
    std::partial_sum(line.rbegin(), line.rend(), paper.rbegin(), fade);
    std::vector<bool> dark(line.size());
    int32_t before = 0;
    for (size_t i = 0; i < line.size(); ++i) {
      before = fade(before, line[i]);
      dark[i] = std::min(before, paper[i]) - line[i] > contrast * contrast_;
    }
    return dark;
  }

  // A grey beside the first bars, at 0, or the last, at 1: from dark, 0, to paper, 1. The light may
  // change along a symbol. The bars next to a place tell; where it fades there it goes on fading.
  int32_t GreyBeside(double end, double down, double part) const {
    constexpr double kNext = 0.12;
    const double inwards = end == 0 ? kNext : -kNext;
    const auto greys = [&](double from, double to) {
      return std::ranges::minmax(Mean(Around(down), from, to));
    };
    const auto [dark, light] = greys(end, end + inwards);
    const int32_t before = greys(end + inwards, end + 2 * inwards).max;
    const double paper = light * std::min(1.0, static_cast<double>(light) / std::max(before, 1));
    return ToInt(dark + part * (paper - dark));
  }
  int32_t LeastLight(double end, double down = 0.5) const { return GreyBeside(end, down, 0.4); }

  // Some readers leave out the outermost bars.
  bool IsInside(std::span<const std::span<const Point>> symbols, double across) const {
    constexpr double kTolerance = 0.05;
    return std::ranges::any_of(symbols, [&](std::span<const Point> symbol) {
      return std::ranges::any_of(std::array{-kTolerance, 0.0, kTolerance}, [&](double shift) {
        const PointD p = At(0.5, across + shift);
        return PolygonMath::PointInPolygon({ToInt(p.x), ToInt(p.y)}, symbol);
      });
    });
  }
  // The bars as high as these that belong to none of the results. Letters and dirt are not dark at
  // all heights, boxes and columns of a table also beyond them.
  int CountUnreadBars(double from, double to,
                      std::span<const std::span<const Point>> symbols) const {
    constexpr int kLines = 7, kWidestPart = 8;  // of the whole width
    constexpr double kContrast = 0.33;          // thin lines are grey where they lie between pixels
    // A photograph on white paper is darker than that all over: bars are next to light places.
    const double fading = kWidestPart / width_ / 2;
    if (from >= to) return 0;
    const double next = 2 * kEdge / height_;
    std::vector<std::vector<bool>> beyond;
    for (const double down : {-0.3, -next, 1 + next, 1.3}) {
      beyond.push_back(DarkPlaces(Line(down, from, to), kContrast, fading));
    }
    std::vector<int> dark(beyond[0].size());
    for (int i = 0; i < kLines; ++i) {
      const auto line = DarkPlaces(Mean(Beside((i + 0.5) / kLines), from, to), kContrast, fading);
      for (size_t x = 0; x < std::min(dark.size(), line.size()); ++x) dark[x] += line[x];
    }
    int bars = 0;
    for (size_t x = 0; x < dark.size(); ++x) {
      const size_t begin = x;
      size_t whole = 0;  // where it is dark all the way down; not at the sides of one that leans
      bool isClear = true;
      for (; x < dark.size() && dark[x] > 0; ++x) {
        whole += dark[x] == kLines;
        for (const auto& line : beyond) isClear = isClear && !line[x];
      }
      const size_t width = x - begin;
      const bool isBar =
          isClear && whole > 0 && width <= 2 * whole + 2 && width * kWidestPart <= width_;
      bars += isBar && !IsInside(symbols, from + (begin + x) / 2.0 / width_);
    }
    return bars;
  }

  const GrayImage& image_;
  const DecodeResult& result_;
  double width_, edge_, height_;
  int32_t middle_ = 0, contrast_ = 0;
};

// Beside a symbol of few bars, in its widths.
double QuietZone(const DecodeResult& result) {
  if (result.readType == PatchCode) return 0.95;  // as wide as the symbol, or nearly so
  // Seven narrow bars. Spaces are as wide as two, wide bars as three; those are the ones in the
  // number's successor, behind the first.
  const auto wide = std::popcount(static_cast<uint32_t>(std::stoi(ToUtf8(result.Text())) + 1)) - 1;
  const int bars = (result.endRun - result.startRun) / 2 + 1;
  return 7.0 / (3 * bars - 2 + 2 * wide);
}

// A few bars anywhere make a Pharmacode or a Patch Code: true ones are seen by all lines across
// them, and nothing stands around them. Who asks for nothing else may cut the picture close to the
// quiet zones.
bool StandsAlone(const GrayImage& image, const DecodeResult& result, BarCodeReadType asked) {
  constexpr int kFewestVotes = 3;
  const bool isPharmacode = result.readType == Pharmacode;
  const double width = WidthOf(result), height = HeightOf(result), ratio = height / width;
  if (result.VoteCount() < kFewestVotes) return false;
  if (ratio < (isPharmacode ? 0.15 : 0.5) || ratio > (isPharmacode ? 5 : 15)) return false;
  const NeighbourProfiles around(image, result);
  const int bars = (result.endRun - result.startRun) / 2 + 1;
  const double quietZone = QuietZone(result);
  return (asked == result.readType || around.Shows(quietZone)) && around.HasBarsEverywhere(bars) &&
         around.IsLightBeside(isPharmacode ? std::max({quietZone, 0.3, 0.8 * ratio}) : quietZone) &&
         around.IsLightBeyond();
}

// The width of a narrow element, as a part of the whole: about, by the characters and the guards.
double NarrowElement(const DecodeResult& result) {
  const int modules = ReaderRegistry::TraitsOf(result.readType).modules;
  return 1 / (modules * static_cast<double>(result.Text().size() + result.checkText.size() + 1.5));
}

// Whether other lines read another text of these bars, and not much fewer of them. Dirt that covers
// some of the height changes what the lines below it read.
bool IsContested(const DecodeResult& result, const Neighbours& others) {
  constexpr int kMajority = 4;
  return std::ranges::any_of(others, [&](const DecodeResult* other) {
    return other->readType == result.readType && other->Text() != result.Text() &&
           other->VoteCount() > 1 && kMajority * other->VoteCount() > result.VoteCount() &&
           AreInOnePlace(result, *other) && !ReadsPartOf(*other, result);
  });
}

// Of part of another symbol hardly ever so many digits are left, with the right one at the end.
// What stands beside them is a frame, or the next label.
bool IsItf14(const DecodeResult& result) {
  const Text digits = result.Text() + result.checkText;
  return Contains(result.readType, ITF14 | Interleaved2of5) && digits.size() == 14 &&
         symbology::GtinCheck(TextView(digits).substr(0, 13)) == digits.substr(13);
}

// Where no check character tells, or a weak one, part of a damaged symbol may look like a whole.
bool MayBePart(const GrayImage& image, const DecodeResult& result, const Neighbours& others,
               BarCodeReadType asked) {
  if (!HasArea(result)) return false;
  if (Contains(result.readType, Pharmacode | PatchCode)) return !StandsAlone(image, result, asked);
  const Proof proof = ReaderRegistry::TraitsOf(result.readType).proof;
  if (proof == Proof::Check) return false;
  if (IsContested(result, others)) return true;
  const double narrow = NarrowElement(result);
  const NeighbourProfiles around(image, result);
  if (!around.IsLightBeside(5 * narrow) || !around.IsPaperBeside(5 * narrow)) return true;
  if (around.HasStrokes()) return true;
  if (proof == Proof::LongGuards) return false;
  // A glare or a label may hide the middle of a symbol, or one end of most bars.
  if (!IsItf14(result) && around.HasUnreadBars(kWidestGap, others)) return true;
  return proof == Proof::WeakGuards &&
         (!around.Shows(3.5 * narrow) || !around.IsLightBeside(5 * narrow, 0.2) ||
          !around.IsLightBeside(5 * narrow, 0.8));
}

enum class Verdict {
  Stays,
  // Too few lines read it, but its bars are those of a whole symbol: none of its neighbours'.
  LeavesBars,
  Goes,
};

Verdict Judge(const GrayImage& image, const DecodeResult& result, const Neighbours& others,
              BarCodeReadType asked) {
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  const bool isUnclear = HasArea(result) && traits.proof != Proof::Check &&
                         !Contains(result.readType, Pharmacode | PatchCode) &&
                         !IsClearlyRead(result);
  // Parts of symbols may read as short texts.
  if (isUnclear && result.Text().size() <= traits.shortText) return Verdict::Goes;
  if (MayBePart(image, result, others, asked)) return Verdict::Goes;
  return isUnclear ? Verdict::LeavesBars : Verdict::Stays;
}

// Whether they are two names of the same symbol, about which the picture says the same.
bool AreReadAlike(const DecodeResult& a, const DecodeResult& b) {
  return a.points == b.points && ReaderRegistry::AreRelated(a.readType, b.readType) &&
         ReaderRegistry::TraitsOf(a.readType).proof == ReaderRegistry::TraitsOf(b.readType).proof &&
         a.Text() + a.checkText == b.Text() + b.checkText && a.VoteCount() == b.VoteCount();
}

}  // namespace

void CheckNeighbourProfiles(const GrayImage& image, BarCodeReadType asked,
                            DecodeResultList& results) {
  const ResultMap map(results);
  const auto near = [&](size_t i) {
    const DecodeResult& result = results[i];
    const double size = HasArea(result) ? std::max(WidthOf(result), HeightOf(result)) : 0;
    return map.Near(result, ToInt(kWidestGap * size));
  };
  std::vector<Verdict> verdicts(results.size(), Verdict::Stays);
  const auto isGone = [&](size_t i) { return verdicts[i] == Verdict::Goes; };
  std::vector<size_t> open(results.size());
  std::iota(open.begin(), open.end(), 0);
  while (!open.empty()) {
    std::map<size_t, Verdict> judged;
    for (const size_t i : open) {
      Neighbours others;
      auto twin = judged.end();
      for (const size_t k : near(i)) {
        if (isGone(k)) continue;
        others.push_back(&results[k]);
        if (twin == judged.end() && AreReadAlike(results[i], results[k])) twin = judged.find(k);
      }
      judged.emplace(i,
                     twin == judged.end() ? Judge(image, results[i], others, asked) : twin->second);
    }
    for (const auto& [i, verdict] : judged) verdicts[i] = verdict;
    // Whose bars a result reads no longer belong to any when it goes.
    std::set<size_t> next;
    for (const auto& [i, verdict] : judged) {
      if (verdict != Verdict::Goes) continue;
      for (const size_t k : near(i)) {
        if (!isGone(k)) next.insert(k);
      }
    }
    open.assign(next.begin(), next.end());
  }
  size_t index = 0;
  std::erase_if(results, [&](const DecodeResult&) { return verdicts[index++] != Verdict::Stays; });
}

}  // namespace korvo::scanner
