#include "scanner/linear/locating/linear_region_locator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numeric>
#include <span>
#include <utility>

#include "common/large_memory.h"
#include "common/numbers.h"
#include "scanner/imaging/dots.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/locating/edge_samples.h"
#include "scanner/linear/locating/sharp_places.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {
namespace {

// By photographs.
constexpr int kMargin = 8;            // pixels around a region whose edges are its own
constexpr double kMostlyBars = 0.75;  // the share where there is little text; by photographs
constexpr double kSureShare = 0.94;   // and where few edges do not tell that there is no symbol

using Values = UnwrittenVector<double>;

// But for a few far off. What does not lie near an end need not be sorted.
std::pair<double, double> Extent(Values& values) {
  const auto off = static_cast<std::ptrdiff_t>(values.size() / 200);
  const auto ends = std::ranges::minmax(values);
  const double near = (ends.max - ends.min) / 16;
  const auto outermost = [&](auto isNear, auto isBefore) {
    auto last = std::partition(values.begin(), values.end(), isNear);
    if (last - values.begin() <= off) last = values.end();
    std::nth_element(values.begin(), values.begin() + off, last, isBefore);
    return values[off];
  };
  return {outermost([&](double value) { return value <= ends.min + near; }, std::less()),
          outermost([&](double value) { return value >= ends.max - near; }, std::greater())};
}

double Reach(const Values& values) {
  const auto [least, most] = std::ranges::minmax(values);
  return most - least;
}

// The line that fits the points best.
double Slope(const Values& x, const Values& y) {
  const auto count = static_cast<double>(x.size());
  double sumX = 0, sumY = 0, products = 0, squares = 0;
  for (size_t i = 0; i < x.size(); ++i) {
    // From the first point, so that little is lost far out.
    const double offX = x[i] - x[0], offY = y[i] - y[0];
    sumX += offX;
    sumY += offY;
    products += offX * offY;
    squares += offX * offX;
  }
  return (products - sumX * sumY / count) / (squares - sumX * sumX / count + 1);
}

// Those that run along some bars.
struct BarEdges {
  Values x, y, strengths;

  BarEdges(const EdgeSamples& edges, PointD down)
      : x(edges.Size()), y(edges.Size()), strengths(edges.Size()) {
    size_t count = 0;
    for (size_t i = 0; i < edges.Size(); ++i) {
      x[count] = edges.x[i];
      y[count] = edges.y[i];
      strengths[count] = edges.Strength(i);
      count += edges.StrengthAlong(i, down) <= Directions::kMostChange * strengths[count];
    }
    for (Values* values : {&x, &y, &strengths}) values->resize(count);
  }

  // How far along an axis they lie.
  Values PlacesAlong(PointD axis) const {
    Values places(x.size());
    for (size_t i = 0; i < x.size(); ++i) places[i] = x[i] * axis.x + y[i] * axis.y;
    return places;
  }
};

// Around the edges of one direction: straight, and slanted where they may be a slanted symbol's.
void AddPlaces(const EdgeSamples& edges, double angle, std::vector<BarPlace>& places) {
  constexpr double kLeastSlant = 0.05;    // by photographs
  constexpr double kLeastStrength = 0.3;  // of the mean; by photographs
  const PointD down{std::cos(angle), std::sin(angle)};
  const Directions directions(edges, down);
  if (!directions.AreOfBars()) return;
  const BarEdges bars(edges, down);
  const size_t count = bars.x.size();
  if (count == 0) return;
  // Of all change in the grey, what is across the bars.
  const double share = 1 - directions.changeAlong / directions.total;
  // What changes along the bars tells how strong noise is, unless that is text.
  const double noise =
      share > kMostlyBars ? directions.changeAlong / static_cast<double>(edges.Size()) : 0;
  // Three standard deviations, squared.
  const double leastStrength =
      std::min(9 * noise, kLeastStrength * directions.along / static_cast<double>(count));

  Values along, across;
  const auto measureSlant = [&] {
    const PointD way{std::cos(angle), std::sin(angle)};
    along = bars.PlacesAlong(way);
    across = bars.PlacesAlong(Across(way));
    return Slope(across, along);
  };
  double slant = measureSlant();
  // Pixels tell the direction of short edges badly, unless these run along them. That of a long row
  // of them is at right angles.
  const bool isUpright = std::min(std::abs(down.x), std::abs(down.y)) < 0.002;
  if (!isUpright && std::abs(slant) < kLeastSlant && 8 * Reach(along) < Reach(across)) {
    angle -= slant;
    slant = measureSlant();
  }
  // Where the strong ones lie, if they lean so much.
  const auto add = [&](double lean, std::pair<double, double> height) {
    Values positions(count);
    size_t strong = 0;
    for (size_t i = 0; i < count; ++i) {
      positions[strong] = along[i] - lean * across[i];
      strong += bars.strengths[i] >= leastStrength;
    }
    positions.resize(strong);
    const auto [alongMin, alongMax] = Extent(positions);
    places.push_back({{angle, alongMin, alongMax, height.first, height.second}, share, lean});
  };
  Values all = across;
  const std::pair<double, double> height = Extent(all);
  add(0, height);
  // Text leans, too, but has edges in many directions. By photographs.
  const bool isSlanted = std::abs(slant) >= kLeastSlant && std::abs(slant) <= 1.2;
  if (isSlanted && share >= 0.4) add(slant, height);
}

// A stretch of an axis.
using Range = std::pair<double, double>;

void KeepWithin(Range range, PointD axis, EdgeSamples& edges) {
  size_t kept = 0;
  for (size_t i = 0; i < edges.Size(); ++i) {
    const double place = edges.PlaceAlong(i, axis);
    for (auto* values : {&edges.x, &edges.y, &edges.dx, &edges.dy}) (*values)[kept] = (*values)[i];
    kept += place >= range.first && place <= range.second;
  }
  edges.Resize(kept);
}

// How edges are spread along an axis of the place that they stand in.
class Spread {
 public:
  // Bars run `down`.
  Spread(const EdgeSamples& edges, PointD down, PointD axis, Range whole)
      : from_(whole.first), part_((whole.second - whole.first) / kParts) {
    for (size_t i = 0; i < edges.Size(); ++i) {
      const int part = ToInt((edges.PlaceAlong(i, axis) - from_) / part_);
      if (part < 0 || part >= kParts) continue;
      all_[part] += edges.Strength(i);
      off_[part] += edges.StrengthAlong(i, down);
    }
  }

  // The part with the most bars and hardly anything else.
  Range WithoutText() const {
    // A part of a small place has few edges, of which chance makes this or that.
    constexpr double kWindow = 3;  // by photographs
    const int aside = ToInt(kWindow / part_);
    const auto around = [&](const auto& values, int i) {
      return std::accumulate(values.begin() + std::max(i - aside, 0),
                             values.begin() + std::min(i + aside + 1, kParts), 0.0);
    };
    int first = 0, last = 0;
    double bars = 0, most = 0;
    for (int i = 0, start = 0; i < kParts; ++i) {
      bars += all_[i];
      if (around(off_, i) > (1 - kMostlyBars) * around(all_, i)) {
        start = i + 1;
        bars = 0;
      }
      if (bars > most) {
        most = bars;
        first = start;
        last = i + 1;
      }
    }
    return Between(first, last);
  }

  // Without what stands farther from the bars than these from each other.
  Range WithoutFrame() const {
    constexpr double kFarther = 1.5, kLeastOfMean = 0.2;  // by photographs
    const double least = kLeastOfMean * std::reduce(all_.begin(), all_.end()) / kParts;
    // From the middle outwards; gaps near the middle are such as bars have.
    const auto end = [&](int step) {
      int gap = 0, widest = 2, last = kParts / 2;
      for (int i = last; i >= 0 && i < kParts; i += step) {
        if (all_[i] <= least) {
          ++gap;
          continue;
        }
        if (gap > kFarther * widest && std::abs(i - kParts / 2) > kParts / 4) break;
        widest = std::max(widest, std::exchange(gap, 0));
        last = i;
      }
      return last;
    };
    return Between(end(-1), end(1) + 1);
  }

 private:
  static constexpr int kParts = 128;  // gaps are measured in them

  Range Between(int first, int last) const { return {from_ + first * part_, from_ + last * part_}; }

  const double from_, part_;
  std::array<double, kParts> all_{}, off_{};  // how strong they are, and what of it is no bar's
};

bool AreNear(double angle, double other) { return Geometry::AngleDifference(angle, other) < 0.3; }

// Around the edges of every main direction near that of the bars: letters beside them have others.
void AddPlacesNear(const EdgeSamples& edges, double direction, std::vector<BarPlace>& places) {
  for (const double angle : MainAngles(edges)) {
    if (AreNear(angle, direction)) AddPlaces(edges, angle, places);
  }
}

// A region's own, without those of its neighbours above and below.
void KeepWithin(const BarPlace& region, EdgeSamples& edges) {
  const PointD down{std::cos(region.angle), std::sin(region.angle)};
  const PointD aslant = down - Across(down) * region.slant;
  KeepWithin({region.alongMin - kMargin, region.alongMax + kMargin}, aslant, edges);
}

// Straight, around a slanted one.
OrientedBox BoxAround(const BarPlace& region) {
  OrientedBox box = region;
  const double first = region.slant * region.acrossMin, last = region.slant * region.acrossMax;
  box.alongMin += std::min(first, last);
  box.alongMax += std::max(first, last);
  return box;
}

// The edges of a region, none where it is no symbol. A few are enough to tell, and for text.
EdgeSamples EdgesOf(const GrayImage& image, const BarPlace& region) {
  constexpr double kDoubt = 0.1;  // what chance makes of few edges
  const auto sample = [&](int places) {
    EdgeSamples edges = SampleEdges(image, BoxAround(region), kMargin, places);
    if (region.slant != 0) KeepWithin(region, edges);
    WeakenStrongest(edges);
    return edges;
  };
  EdgeSamples few = sample(kFewPlaces);
  bool mayBeBars = region.share >= kSureShare, isText = false;
  for (const double angle : MainAngles(few)) {
    const Directions directions(few, {std::cos(angle), std::sin(angle)});
    if (!AreNear(angle, region.angle) || !directions.AreOfBars(kDoubt)) continue;
    mayBeBars = true;
    isText = directions.AreOfLetters();
    break;
  }
  if (!mayBeBars) return {};
  return isText ? few : sample(kManyPlaces);
}

// Whether a place is as low as a line of text and shows letters: light and dark follow each other
// too seldom, or differently from one height to the next. Those of bars are alike all the way.
bool ShowsLetters(const GrayImage& image, const BarPlace& place) {
  constexpr double kMostHeight = 50;                 // in pixels; by sharp
  constexpr int kFewestTurns = 14;                   // by sharp
  constexpr float kAlike = 0.93f, kNoise = 4 * 256;  // by sheets
  constexpr int kLines = 10, kApart = 3;             // and from one to the one it is compared with
  constexpr double kMostApart = 8;                   // in pixels: rows of a stack may be no higher
  constexpr size_t kPart = 96, kStep = 24;           // in pixels: a symbol may stand beside letters
  if (place.Length() > kMostHeight) return false;
  std::array<std::vector<float>, kLines> lines;
  std::vector<int32_t> sums(ToInt(place.Width()) + 1);
  int turns = 0;
  for (int i = 0; i < kLines; ++i) {
    const double along = place.alongMin + (i + 0.5) / kLines * place.Length();
    std::ranges::fill(sums, 0);
    const auto at = [&](double across) { return place.At(along + place.slant * across, across); };
    AddSamples(image, at(place.acrossMin), at(place.acrossMax), sums);
    if (turns < kFewestTurns) turns = std::max(turns, CountTurns(sums));
    lines[i].assign(sums.begin(), sums.end());
  }
  if (turns < kFewestTurns) return true;
  const int apart = std::clamp(ToInt(kMostApart / place.Length() * kLines), 1, kApart);
  const size_t size = std::min(sums.size(), kPart);
  for (size_t first = 0; first + size <= sums.size(); first += kStep) {
    const auto part = [&](int line) { return std::span(lines[line]).subspan(first, size); };
    for (int i = apart; i < kLines; ++i) {
      if (Likeness(part(i - apart), part(i), kNoise) >= kAlike) return false;
    }
  }
  return true;
}

// Of so many steps from `start` on, the first that comes near the image and the one behind the
// last. Farther out than a pixel nothing changes any more: all is white there.
std::pair<int, int> StepsNear(const GrayImage& image, PointD start, PointD step, int count) {
  double first = 0, last = count - 1;
  const auto clip = [&](double place, double way, int size) {
    // A line beside the image is infinitely far from it.
    const double enters = (-1 - place) / way, leaves = (size + 1 - place) / way;
    first = std::max(first, std::min(enters, leaves));
    last = std::min(last, std::max(enters, leaves));
  };
  clip(start.x, step.x, image.Width());
  clip(start.y, step.y, image.Height());
  if (first > last) return {};
  return {ToInt(std::floor(first)), ToInt(std::ceil(last)) + 1};
}

}  // namespace

std::vector<BarPlace> LinearRegionLocator::Locate(const ImageView& view, int fewestChanges) {
  // In pixels. What is smaller is no symbol, but where a computer drew a few fine bars and nothing
  // else.
  constexpr double kLeastWidth = 24, kLeastDrawn = 8, kShareOfDrawn = 0.92;  // by sharp
  constexpr double kBarsAlone = 0.96;                                        // by false_readings
  const GrayImage& image = view.Image();
  const bool isDrawn = view.MayBeDrawn(), hasDots = isDrawn && HasDots(image);
  // Where low bars end within the cells of the region finder, a symbol may come in three parts.
  const int fewestOfPart = std::max(fewestChanges / 3, kFewestChanges);
  const auto hasChanges = [&](const BarPlace& place, int least) {
    return CountChanges(image, place, least) >= least;
  };
  std::vector<BarPlace> regions = view.BarPlaces();
  std::erase_if(regions, [&](const BarPlace& place) {
    const bool areFineBars = isDrawn && place.share >= kShareOfDrawn;
    return place.Width() < (areFineBars ? kLeastDrawn : kLeastWidth) ||
           place.Length() < kLeastBarHeight || !hasChanges(place, fewestOfPart);
  });
  // An image may show a symbol and hardly anything else.
  if (regions.empty()) {
    regions.push_back({{0, 0, image.Width() - 1.0, 0, image.Height() - 1.0}});
  }
  std::vector<BarPlace> places;
  std::vector<Point> middles;  // of the places, worked out once
  // Parts of a symbol all lead to it.
  const auto isKnown = [&](const BarPlace& symbol) {
    while (middles.size() < places.size()) middles.push_back(places[middles.size()].Middle());
    const Point middle = symbol.Middle();
    for (size_t i = 0; i < places.size(); ++i) {
      const Point way = middles[i] - middle;
      if (std::abs(way.x) + std::abs(way.y) < kMargin &&
          std::abs(places[i].Width() - symbol.Width()) < kMargin) {
        return true;
      }
    }
    return false;
  };
  for (const BarPlace& region : regions) {
    auto [symbols, areAll, isSearched] =
        isDrawn ? FindSharpPlaces(image, {BoxAround(region), region.share}) : SharpPlaces();
    std::erase_if(symbols,
                  [&](const BarPlace& symbol) { return !hasChanges(symbol, fewestChanges); });
    for (const BarPlace& symbol : symbols) {
      if (!isKnown(symbol)) places.push_back(symbol);
    }
    if (!symbols.empty() && areAll) continue;
    // Had low bars between letters been sharp, they were found by now. Lines across dotted ones are
    // as unlike as those of letters.
    if (isSearched && !hasDots && ShowsLetters(image, region)) continue;
    // Blur and noise hide bars: there, a third of them tells as much.
    const bool mayHideBars = !isDrawn || region.share >= kBarsAlone;
    if (mayHideBars || fewestChanges == fewestOfPart || hasChanges(region, fewestChanges)) {
      AddPlacesNear(EdgesOf(image, region), region.angle, places);
    }
  }
  return places;
}

int LinearRegionLocator::CountChanges(const GrayImage& image, const BarPlace& place, int enough) {
  // A line about every 15 pixels, since a frame may make a place as high as the page; at odd
  // distances, because labels in a column have even gaps.
  const int lines = std::max(5, ToInt(place.Length() / 15));
  // What is higher than wide may be one bar of many.
  const double margin = std::max<double>(kMargin, place.Length() - place.Width());
  int most = 0;
  std::vector<int32_t> line(ToInt(place.Width() + 2 * margin) + 1);
  double part = 0.5;
  for (int i = 0; i < lines && most < enough; ++i, part = std::fmod(part + 0.618, 1)) {
    const auto at = [&](double across) {
      return place.At(place.alongMin + part * place.Length() + place.slant * across, across);
    };
    const PointD start = at(place.acrossMin - margin), end = at(place.acrossMax + margin);
    const PointD step = (end - start) * (1.0 / (std::ssize(line) - 1));
    const auto [first, behind] = StepsNear(image, start, step, static_cast<int>(line.size()));
    if (first == behind) continue;
    const std::span<int32_t> inside = std::span(line).subspan(first, behind - first);
    std::ranges::fill(inside, 0);
    AddSamples(image, start + step * first, start + step * (behind - 1), inside);
    most = std::max(most, CountTurns(inside));
  }
  return most;
}

std::vector<BarPlace> LinearRegionLocator::FindCores(const GrayImage& image,
                                                     const BarPlace& place) {
  // Words have such parts, too, but they are small.
  constexpr double kSmaller = 0.9, kLeastShare = 0.85, kWide = 50, kHigh = 20;  // by camera
  std::vector<BarPlace> cores;
  if (place.Width() < kWide || place.Length() < kHigh) return cores;
  EdgeSamples edges = SampleEdges(image, place, kMargin);
  WeakenStrongest(edges);
  const PointD down{std::cos(place.angle), std::sin(place.angle)}, across = Across(down);
  const auto addCore = [&] {
    // What was cut may have pulled the angle of the place.
    const std::vector<double> angles = MainAngles(edges);
    if (!angles.empty() && AreNear(angles[0], place.angle)) AddPlaces(edges, angles[0], cores);
  };

  const Range bars = Spread(edges, down, down, {place.alongMin, place.alongMax}).WithoutText();
  KeepWithin(bars, down, edges);
  // Where there is little text, the whole place was looked at as hard.
  if (place.share < kMostlyBars) addCore();

  const Range symbol =
      Spread(edges, down, across, {place.acrossMin, place.acrossMax}).WithoutFrame();
  KeepWithin(symbol, across, edges);
  if (symbol.second - symbol.first < kSmaller * place.Width()) addCore();

  std::erase_if(cores, [](const BarPlace& core) {
    return core.slant != 0 || core.share < kLeastShare || core.Width() < kWide ||
           core.Length() < kHigh;
  });
  for (BarPlace& core : cores) core.isPart = true;
  std::ranges::reverse(cores);
  return cores;
}

std::vector<BarPlace> LinearRegionLocator::LocateWithin(const GrayImage& image,
                                                        const OrientedBox& box) {
  std::vector<BarPlace> places;
  AddPlacesNear(SampleEdges(image, box, 0), box.angle, places);
  return places;
}

}  // namespace korvo::scanner
