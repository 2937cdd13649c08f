#include "scanner/linear/surroundings.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "common/numbers.h"
#include "scanner/context/result_places.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

constexpr double kEdge = 3;         // pixels that the corners may be off
constexpr double kContrast = 0.33;  // thin lines are grey where they lie between pixels
// Lines around the middle of the bars, as parts of their height.
constexpr std::array kMiddle = {0.4, 0.45, 0.5, 0.55, 0.6};

// How many bars or letters the line crosses.
int CountDark(const std::vector<double>& line) {
  int count = 0;
  for (size_t i = 1; i < line.size(); ++i) count += line[i] > kContrast && line[i - 1] <= kContrast;
  return count;
}

// It makes most places of a line darker than the lightest.
void LeaveOutNoise(std::vector<double>& dark) {
  std::vector<double> sorted = dark;
  const auto median = sorted.begin() + sorted.size() / 2;
  std::ranges::nth_element(sorted, median);
  for (double& place : dark) place -= *median;
}

// Corners are a pixel off now and then, and the ends of strips so many pixels. Upright strips
// follow the pixels, whose middles alone show the true greys of what a computer drew.
std::array<PointD, 4> AlongPixels(std::array<PointD, 4> strip, double mostOff) {
  auto& [a, b, c, d] = strip;
  const auto straighten = [&](double PointD::*along, double PointD::*aside) {
    if (std::max(std::abs(a.*aside - b.*aside), std::abs(c.*aside - d.*aside)) > mostOff) return;
    a.*along = d.*along = std::floor((a.*along + d.*along) / 2) + 0.5;
    b.*along = c.*along = std::floor((b.*along + c.*along) / 2) + 0.5;
    a.*aside = b.*aside = (a.*aside + b.*aside) / 2;
    c.*aside = d.*aside = (c.*aside + d.*aside) / 2;
  };
  straighten(&PointD::x, &PointD::y);
  straighten(&PointD::y, &PointD::x);
  return strip;
}

}  // namespace

Surroundings::Surroundings(const GrayImage& image, const DecodeResult& result)
    : image_(image),
      corners_(result.points),
      width_(std::max(WidthOf(result), 1.0)),
      height_(std::max(HeightOf(result), 1.0)),
      edge_(kEdge / width_) {
  const auto [dark, light] = std::ranges::minmax(Mean(kMiddle, 0, 1));
  middle_ = (dark + light) / 2;
  contrast_ = std::max(light - dark, 1);
}

double Surroundings::WidestStroke(double narrowest) const {
  std::vector<double> least(Line(0.5, 0, 1).size(), std::numeric_limits<double>::max());
  const bool showsFirst = KeepLeastInk(-1 / height_, 0, narrowest, least);
  const bool showsLast = KeepLeastInk(1 / height_, 1, narrowest, least);
  return showsFirst || showsLast ? std::ranges::max(least) : 0;
}

bool Surroundings::KeepLeastInk(double step, double end, double narrowest,
                                std::vector<double>& least) const {
  // To where letters that touch the bars at both ends hardly reach, in pixels, and how far aside a
  // stroke may lean. In a smaller copy it is half as long.
  constexpr int kLetter = 9, kAside = 3;
  // Where the next lines show as many bars as the symbol itself, its ends are round.
  constexpr int kNext = 4;
  const int bars = CountDark(Darkness(Line(0.5, 0, 1))),
            lines = std::max(kLetter, ToInt(height_ / 5));
  bool areEnds = false;
  int light = 0;  // how many lines were seen there: one at the border may have a part of the bars
  std::vector<double> ink = least;
  // Another symbol may begin two pixels behind: no line there may be missed.
  for (double i = 0; i <= lines && IsInImage(At(end + i * step, 0.5)); i += i < kNext ? 0.5 : 1) {
    std::vector<double> dark = Darkness(Line(end + i * step, 0, 1));
    areEnds = areEnds || (i <= kNext && 3 * CountDark(dark) < bars);
    if (!areEnds && i >= kNext) return false;
    light += areEnds;
    if (areEnds) LeaveOutNoise(dark);
    std::vector<double> sums(dark.size() + 1);
    std::partial_sum(dark.begin(), dark.end(), sums.begin() + 1);
    for (int x = 0; x < std::ssize(dark); ++x) {
      const int from = std::max(x - kAside, 0), to = std::min<int>(x + kAside + 1, dark.size());
      ink[x] = std::min(ink[x], sums[to] - sums[from]);
    }
    if (light >= 2 && std::ranges::max(ink) < narrowest) break;
  }
  if (light < 2) return false;
  least = std::move(ink);
  return true;
}

bool Surroundings::IsPaperBeside(double width) const {
  constexpr double kLightest = 0.8;  // by sheets
  constexpr int kNoise = 5;          // grey levels
  width /= width_;
  const auto isPaper = [&](double from, double to, double end) {
    Profile beside = Mean(kMiddle, from, to);
    const auto median = beside.begin() + beside.size() / 2;
    std::ranges::nth_element(beside, median);
    return *median + kNoise * 256 > GreyBeside(end, kLightest);
  };
  return isPaper(-width, -edge_, 0) && isPaper(1 + edge_, 1 + width, 1);
}

bool Surroundings::EndAtPaper(double end, double width, double guards) const {
  // In halves of a pixel: how far the corners may be off, and what an edge between pixels takes.
  constexpr int kFarthest = 10, kMostOfEdge = 4;
  constexpr double kNone = 0.04, kAll = 0.96;  // of the places where bars are dark
  const Profile bars = Mean(kMiddle, 0, 1);
  // Longer ones reach down between the digits, about twice as far as they are wide.
  const int farthest = kFarthest + ToInt(2 * 2 * guards);
  const auto tellsEnd = [&](size_t x) {
    return guards == 0 || std::min(x, bars.size() - 1 - x) < guards;
  };
  // The sides of bars are now dark, now light: where corners lie between pixels, or bars lean.
  const int32_t clearlyDark = middle_ - contrast_ / 4;
  const auto isDarkAt = [&](const Profile& line, size_t x) {
    const size_t first = x > 0 ? x - 1 : 0, last = std::min(x + 1, line.size() - 1);
    return std::min({line[first], line[x], line[last]}) < middle_;
  };
  const auto lineAt = [&](int i) {
    return Line(end + (end == 0 ? -0.5 : 0.5) * i / height_, 0, 1);
  };
  int linesOfEdge = 0, i = -kFarthest;
  for (;; ++i) {
    const Profile line = lineAt(i);
    int all = 0, dark = 0;
    for (size_t x = 0; x < line.size(); ++x) {
      if (bars[x] >= clearlyDark || !tellsEnd(x)) continue;
      ++all;
      dark += isDarkAt(line, x);
    }
    if (dark <= kNone * all) break;
    linesOfEdge += dark < kAll * all;
    if (i == farthest || linesOfEdge > kMostOfEdge) return false;
  }
  if (i == -kFarthest) return false;
  // What a scratch leaves of the bars stands where they do. Letters also stand between, and a line
  // of a table, dark all along, ends whatever stood before it.
  constexpr int kLetters = 4;  // one of so many dark places
  const auto all = std::ranges::count_if(bars, [&](int32_t grey) { return grey < middle_; });
  int dark = 0, between = 0;
  for (; i < 2 * width - kMostOfEdge; ++i) {
    const Profile line = lineAt(i);
    if (std::ranges::max(line) < middle_) return true;
    for (size_t x = 0; x < line.size(); ++x) {
      dark += line[x] < middle_;
      between += line[x] < middle_ && bars[x] >= middle_;
    }
  }
  // The other symbol's edge may be a little nearer than its corners.
  return 2 * dark < all || kLetters * between >= dark;
}

bool Surroundings::IsDarkBehind(double width) const {
  return std::ranges::min(Mean(kMiddle, 1 + edge_, 1 + std::max(width / width_, edge_))) < middle_;
}

std::array<int, 2> Surroundings::CountBarsBeside(double width) const {
  width /= width_;
  return {CountBars(-width, -edge_), CountBars(1 + edge_, 1 + width)};
}

bool Surroundings::FadeAway(double width) const {
  constexpr double kLeast = 0.35;  // of the ink of others; by versus
  // A reflection may leave them clear at some height.
  constexpr std::array kHeights = {0.1, 0.3, 0.5, 0.7, 0.9};
  return std::ranges::all_of(kHeights, [&](double down) {
    const Profile bars = Line(down, 0, 1);
    const size_t part = std::clamp<size_t>(ToInt(width), 1, bars.size());
    const auto inkFrom = [&](size_t first) {
      const auto [dark, light] = std::ranges::minmax(std::span(bars).subspan(first, part));
      return 1 - static_cast<double>(dark) / std::max(light, 1);
    };
    double most = 0;
    for (size_t i = 0; i + part <= bars.size(); i += part) most = std::max(most, inkFrom(i));
    return std::min(inkFrom(0), inkFrom(bars.size() - part)) < kLeast * most;
  });
}

std::array<PointD, 4> Surroundings::StripBeside(bool isBefore, double height, double widths) const {
  const double first = isBefore ? Reach(0, -widths) : Reach(1, 1);
  const double last = isBefore ? Reach(0, 0) : Reach(1, 1 + widths);
  const double upper = (1 - height) / 2, lower = 1 - upper;
  return AlongPixels({At(upper, first), At(upper, last), At(lower, last), At(lower, first)}, 1);
}

std::array<PointD, 4> Surroundings::StripAcross(double from, double to, double margin) const {
  const double first = Reach(0, -margin / width_), last = Reach(1, 1 + margin / width_);
  return AlongPixels({At(from, first), At(from, last), At(to, last), At(to, first)}, last - first);
}

bool Surroundings::Shows(double width) const {
  width /= width_;
  return IsInImage(At(0.5, -width)) && IsInImage(At(0.5, 1 + width));
}

bool Surroundings::StandOnPaper(double width) const {
  constexpr double kLeast = 0.85;  // by false_readings
  width /= width_;
  const auto greyOf = [&](double from, double to) {
    Profile beside = Mean(kMiddle, from, to);
    const auto median = beside.begin() + beside.size() / 2;
    std::ranges::nth_element(beside, median);
    return *median;
  };
  // The light may fall from one side.
  const int32_t paper = std::min(greyOf(-width, -edge_), greyOf(1 + edge_, 1 + width));
  const int32_t dark = middle_ - contrast_ / 2;
  return contrast_ > kLeast * (paper - dark);
}

bool Surroundings::HasBarsEverywhere(size_t bars) const {
  constexpr int kHeights = 30, kMostOthers = 1;  // by sharp
  constexpr int kPerPixel = 5;                   // bars may be no wider
  constexpr double kFine = 3;                    // pixels an element
  // Fine bars may have a half of two pixels each.
  const bool areFine = width_ < kFine * static_cast<double>(2 * bars - 1);
  const int32_t paper = middle_ + (areFine ? contrast_ / 10 : 0);
  const double end = std::min(0.2, kEdge / height_);  // low bars are hardly higher than an error
  int others = 0;
  for (int i = 0; i < kHeights; ++i) {
    const double down = end + (1 - 2 * end) * (i + 0.5) / kHeights;
    size_t count = 0;
    bool wasDark = false;
    for (const int32_t grey : Mean({&down, 1}, -edge_, 1 + edge_, kPerPixel)) {
      const bool isDark = grey < paper;
      count += isDark && !wasDark;
      wasDark = isDark;
    }
    others += count != bars;
  }
  return others <= kMostOthers;
}

bool Surroundings::ShowsSameBars(double from, double to) const {
  constexpr float kLeastLikeness = 0.993f;  // by versus
  const auto greysOf = [&](double first, double last) {
    std::array<double, 8> heights;
    for (size_t i = 0; i < heights.size(); ++i) {
      heights[i] = first + (last - first) * (static_cast<double>(i) + 0.5) / heights.size();
    }
    const Profile mean = Mean(heights, -edge_, 1 + edge_);
    return std::vector<float>(mean.begin(), mean.end());
  };
  return Likeness(greysOf(from, to), greysOf(0.1, 0.9)) >= kLeastLikeness;
}

bool Surroundings::HasEnds() const {
  constexpr int kNext = 8;  // halves of a pixel: another symbol may stand right behind
  const auto ends = [&](double end, double step) {
    for (int i = 0; i <= kNext; ++i) {
      const double down = end + i * step;
      if (!IsInImage(At(down, 0.5)) || std::ranges::min(Line(down, 0, 1)) > middle_) return true;
    }
    return false;
  };
  return ends(0, -0.5 / height_) && ends(1, 0.5 / height_);
}

PointD Surroundings::At(double down, double across) const {
  // Outside the bars, small errors of the corners must not grow.
  const double inside = std::clamp(across, 0.0, 1.0), outside = across - inside;
  const auto between = [&](int a, int b, int c, int d) {
    const double first = a + inside * (b - a), last = d + inside * (c - d);
    return first + down * (last - first) + outside * (b - a + c - d) / 2;
  };
  const auto& [a, b, c, d] = std::tie(corners_[0], corners_[1], corners_[2], corners_[3]);
  return {between(a.x, b.x, c.x, d.x), between(a.y, b.y, c.y, d.y)};
}

double Surroundings::Reach(double end, double farthest) const {
  const double pixel = end == 0 ? -1 / width_ : 1 / width_;
  // Where the bars stand upright, this is the middle of one.
  double place = end + (end == 0 ? -edge_ : edge_) + pixel / 2;
  while (std::abs(place - end) < std::abs(farthest - end) && IsInImage(At(0.5, place + pixel))) {
    place += pixel;
  }
  return place;
}

bool Surroundings::IsInImage(PointD p) const {
  const double x = ToMiddles(p.x), y = ToMiddles(p.y);
  return image_.Contains({ToInt(std::floor(x)), ToInt(std::floor(y))}) &&
         image_.Contains({ToInt(std::ceil(x)), ToInt(std::ceil(y))});
}

Surroundings::Profile Surroundings::Mean(std::span<const double> heights, double from, double to,
                                         int perPixel) const {
  Profile mean(std::max(ToInt(std::abs(to - from) * width_ * perPixel) + 1, 2));
  for (const double down : heights) AddSamples(image_, At(down, from), At(down, to), mean);
  for (int32_t& grey : mean) grey /= static_cast<int32_t>(heights.size());
  return mean;
}

std::vector<double> Surroundings::Darkness(const Profile& line) const {
  const auto lightest = [](int32_t a, int32_t b) { return std::max(a, b); };
  Profile before(line.size()), behind(line.size());
  std::partial_sum(line.begin(), line.end(), before.begin(), lightest);
  std::partial_sum(line.rbegin(), line.rend(), behind.rbegin(), lightest);
  std::vector<double> dark(line.size());
  for (size_t i = 0; i < line.size(); ++i) {
    dark[i] = static_cast<double>(std::min(before[i], behind[i]) - line[i]) / contrast_;
  }
  return dark;
}

int32_t Surroundings::GreyBeside(double end, double part) const {
  // The light may change along a symbol. The bars next to a place tell; where it fades there it
  // goes on fading.
  constexpr double kNext = 0.12;  // of their width
  const double inwards = end == 0 ? kNext : -kNext;
  const auto greys = [&](double from, double to) {
    return std::ranges::minmax(Mean(kMiddle, from, to));
  };
  const auto [dark, light] = greys(end, end + inwards);
  const int32_t before = greys(end + inwards, end + 2 * inwards).max;
  const double paper = light * std::min(1.0, static_cast<double>(light) / std::max(before, 1));
  return ToInt(dark + part * (paper - dark));
}

Surroundings::End Surroundings::EndOfBars(int end) const {
  // What is left of the ink of bars where they still are dark, and where paper begins.
  constexpr double kDark = 0.8, kLight = 0.2;
  const double pixel = (end == 0 ? -1 : 1) / height_;
  const Profile bars = Mean(kMiddle, 0, 1);
  const auto inkAt = [&](double way) {
    const Profile line = Line(end + way * pixel, 0, 1);
    double ink = 0, all = 0;
    for (size_t x = 0; x < bars.size(); ++x) {
      if (bars[x] >= middle_) continue;
      ink += middle_ + contrast_ / 2.0 - line[x];
      all += middle_ + contrast_ / 2.0 - bars[x];
    }
    return ink / std::max(all, 1.0);
  };
  End found{end - kEdge * pixel, end + kEdge * pixel};
  for (double way = -kEdge; way <= kEdge; way += 0.5) {
    const double ink = inkAt(way);
    if (ink >= kDark) found.dark = end + way * pixel;
    if (ink > kLight) continue;
    found.light = end + way * pixel;
    break;
  }
  return found;
}

int Surroundings::CountBars(double from, double to) const {
  // Letters and dirt are not dark at all heights, boxes and columns of a table also right beyond
  // them: other symbols may stand farther away.
  constexpr int kLines = 7;
  const std::array ends{EndOfBars(0), EndOfBars(1)};
  std::vector<std::vector<double>> lines;
  for (int i = 0; i < kLines; ++i) {
    const double down = (i + 0.5) / kLines;
    lines.push_back(Darkness(Mean(std::array{down - 0.02, down, down + 0.02}, from, to)));
  }
  // They end where these do, and hardly a letter does.
  const double pixel = 1 / height_;
  lines.push_back(Darkness(Line(ends[0].dark + pixel, from, to)));
  lines.push_back(Darkness(Line(ends[1].dark - pixel, from, to)));
  const auto areDark = [&](size_t x) {
    return std::ranges::count_if(lines, [&](const auto& line) { return line[x] > kContrast; });
  };
  // A line may run right beyond them, too, and be all dark.
  const std::array beyond{Line(ends[0].light - pixel, from, to),
                          Line(ends[1].light + pixel, from, to)};
  const auto paper = static_cast<int32_t>(middle_ + (0.5 - kContrast) * contrast_);
  const auto goesOn = [&](size_t x) { return beyond[0][x] < paper || beyond[1][x] < paper; };
  int bars = 0;
  const size_t size = lines[0].size();
  for (size_t x = 0; x < size; ++x) {
    const size_t begin = x;
    size_t whole = 0;  // where it is dark all the way down; not at the sides of one that leans
    bool isClear = true;
    for (; x < size && areDark(x) > 0; ++x) {
      whole += areDark(x) == std::ssize(lines);
      isClear = isClear && !goesOn(x);
    }
    bars += isClear && whole > 0 && x - begin <= 2 * whole + 2;
  }
  return bars;
}

}  // namespace korvo::scanner
