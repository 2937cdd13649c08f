#include "scanner/linear/locating/linear_region_locator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/locating/divided_places.h"
#include "scanner/linear/locating/edge_samples.h"
#include "scanner/linear/locating/sharp_places.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {
namespace {

// By photographs.
constexpr int kMargin = 8;            // pixels around a region whose edges are its own
constexpr double kMostlyBars = 0.75;  // the share where there is little text; by photographs
constexpr double kSureShare = 0.94;   // and where few edges do not tell that there is no symbol

using Values = std::vector<double>;

// But for a few far off.
std::pair<double, double> Extent(Values& values) {
  const auto off = static_cast<std::ptrdiff_t>(values.size() / 200);
  std::ranges::nth_element(values, values.begin() + off);
  const double least = values[off];
  std::ranges::nth_element(values, values.end() - 1 - off);
  return {least, *(values.end() - 1 - off)};
}

double Reach(const Values& values) {
  const auto [least, most] = std::ranges::minmax(values);
  return most - least;
}

// The line that fits the points best.
double Slope(const Values& x, const Values& y) {
  const double count = static_cast<double>(x.size());
  const double meanX = std::accumulate(x.begin(), x.end(), 0.0) / count;
  const double meanY = std::accumulate(y.begin(), y.end(), 0.0) / count;
  double products = 0, squares = 1;
  for (size_t i = 0; i < x.size(); ++i) {
    products += (x[i] - meanX) * (y[i] - meanY);
    squares += (x[i] - meanX) * (x[i] - meanX);
  }
  return products / squares;
}

// Which way edges run, as the sum of their squared changes: along some bars, up to 30 degrees aside
// of them, and across or nearly so.
struct Directions {
  double total = 0, along = 0, aside = 0, across = 0;

  Directions(const std::vector<EdgeSample>& edges, PointD down) {
    constexpr double kAside = 0.25, kAcross = 0.587;  // the squared sines of 30 and 50 degrees
    for (const EdgeSample& edge : edges) {
      const double strength = edge.Strength(), change = edge.StrengthAlong(down);
      total += strength;
      if (edge.RunsAlong(down)) {
        along += strength;
      } else if (change <= kAside * strength) {
        aside += strength;
      } else if (change > kAcross * strength) {
        across += strength;
      }
    }
  }

  // Grass, hair and the grain of wood run more or less one way, bars exactly. Noise has edges in
  // all directions, and of these the ones across tell.
  // `doubt` is what few edges may be off.
  bool AreOfBars(double doubt = 0) const {
    const double noise = across / 4;  // in 10 degrees
    return along >= (0.3 - doubt) * total &&
           aside - 2 * noise <= (0.8 + 4 * doubt) * (along - noise);
  }

  // These have slanted strokes and bows, too. The ends of low bars have edges straight across.
  bool AreOfLetters() const { return along < 0.45 * total && total - along - across > 0.1 * total; }
};

// The edges that run along the bars of a place, and what the others tell about it.
struct BarEdges {
  std::vector<EdgeSample> edges;
  double share = 0;          // of all change in the grey that is across the bars
  double leastStrength = 0;  // of edges that are no noise around the bars
};

BarEdges ChooseEdges(const std::vector<EdgeSample>& all, PointD down) {
  constexpr double kLeastStrength = 0.3;  // of the mean; by photographs
  BarEdges bars;
  double total = 0, alongBars = 0, strength = 0;
  for (const EdgeSample& edge : all) {
    total += edge.Strength();
    alongBars += edge.StrengthAlong(down);
    if (!edge.RunsAlong(down)) continue;
    bars.edges.push_back(edge);
    strength += edge.Strength();
  }
  if (bars.edges.empty()) return bars;
  bars.share = 1 - alongBars / total;
  // What changes along the bars tells how strong noise is, unless that is text.
  const double noise = bars.share > kMostlyBars ? alongBars / static_cast<double>(all.size()) : 0;
  const double mean = strength / static_cast<double>(bars.edges.size());
  // Three standard deviations, squared.
  bars.leastStrength = std::min(9 * noise, kLeastStrength * mean);
  return bars;
}

// Around the edges of one direction: straight, and slanted where they may be a slanted symbol's.
void AddPlaces(const std::vector<EdgeSample>& edges, double angle, std::vector<BarPlace>& places) {
  constexpr double kLeastSlant = 0.05;  // by photographs
  const PointD down{std::cos(angle), std::sin(angle)};
  if (!Directions(edges, down).AreOfBars()) return;
  const BarEdges bars = ChooseEdges(edges, down);
  if (bars.edges.empty()) return;
  Values along, across;
  const auto measureSlant = [&] {
    const PointD way{std::cos(angle), std::sin(angle)};
    along.clear(), across.clear();
    for (const EdgeSample& edge : bars.edges) {
      along.push_back(edge.PlaceAlong(way));
      across.push_back(edge.PlaceAlong(Across(way)));
    }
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
  Values straight, slanted;
  for (size_t i = 0; i < bars.edges.size(); ++i) {
    if (bars.edges[i].Strength() < bars.leastStrength) continue;
    straight.push_back(along[i]);
    slanted.push_back(along[i] - slant * across[i]);
  }
  const std::pair<double, double> height = Extent(across);
  const auto add = [&](Values& positions, double lean) {
    const auto [alongMin, alongMax] = Extent(positions);
    places.push_back({{angle, alongMin, alongMax, height.first, height.second}, bars.share, lean});
  };
  add(straight, 0);
  // Text leans, too, but has edges in many directions. By photographs.
  const bool isSlanted = std::abs(slant) >= kLeastSlant && std::abs(slant) <= 1.2;
  if (isSlanted && bars.share >= 0.4) add(slanted, slant);
}

// A stretch of an axis.
using Range = std::pair<double, double>;

void KeepWithin(Range range, PointD axis, std::vector<EdgeSample>& edges) {
  std::erase_if(edges, [&](const EdgeSample& edge) {
    const double place = edge.PlaceAlong(axis);
    return place < range.first || place > range.second;
  });
}

// How edges are spread along an axis of the place that they stand in.
class Spread {
 public:
  // Bars run `down`.
  Spread(const std::vector<EdgeSample>& edges, PointD down, PointD axis, Range whole)
      : from_(whole.first), part_((whole.second - whole.first) / kParts) {
    for (const EdgeSample& edge : edges) {
      const int part = ToInt((edge.PlaceAlong(axis) - from_) / part_);
      if (part < 0 || part >= kParts) continue;
      all_[part] += edge.Strength();
      off_[part] += edge.StrengthAlong(down);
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
  static constexpr int kParts = 128;

  Range Between(int first, int last) const { return {from_ + first * part_, from_ + last * part_}; }

  const double from_, part_;
  std::array<double, kParts> all_{}, off_{};  // how strong they are, and what of it is no bar's
};

bool AreNear(double angle, double other) { return Geometry::AngleDifference(angle, other) < 0.3; }

// Around the edges of every main direction near that of the bars: letters beside them have others.
void AddPlacesNear(const std::vector<EdgeSample>& edges, double direction,
                   std::vector<BarPlace>& places) {
  for (const double angle : MainAngles(edges)) {
    if (AreNear(angle, direction)) AddPlaces(edges, angle, places);
  }
}

// The edges of a region, none where it is no symbol. A few are enough to tell, and for text.
std::vector<EdgeSample> EdgesOf(const GrayImage& image, const BarPlace& region) {
  constexpr double kDoubt = 0.1;
  const auto sample = [&](int places) {
    std::vector<EdgeSample> edges = SampleEdges(image, region, kMargin, places);
    WeakenStrongest(edges);
    return edges;
  };
  std::vector<EdgeSample> few = sample(kFewPlaces);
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
  constexpr int kLines = 10, kApart = 3;
  constexpr double kMostApart = 8;          // in pixels: rows of a stack may be no higher
  constexpr size_t kPart = 96, kStep = 24;  // in pixels: a symbol may stand beside letters
  if (place.Length() > kMostHeight) return false;
  std::array<std::vector<float>, kLines> lines;
  std::vector<int32_t> sums(ToInt(place.Width()) + 1);
  int turns = 0;
  for (int i = 0; i < kLines; ++i) {
    const double along = place.alongMin + (i + 0.5) / kLines * place.Length();
    std::ranges::fill(sums, 0);
    AddSamples(image, place.At(along, place.acrossMin), place.At(along, place.acrossMax), sums);
    turns = std::max(turns, CountTurns(sums));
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

}  // namespace

std::vector<BarPlace> LinearRegionLocator::Locate(const ImageView& view, int fewestChanges) {
  // In pixels. What is smaller is no symbol, but where a computer drew a few fine bars and nothing
  // else.
  constexpr double kLeastWidth = 24, kLeastDrawn = 8, kShareOfDrawn = 0.92;  // by sharp
  constexpr double kBarsAlone = 0.96;                                        // by false_readings
  const GrayImage& image = view.Image();
  const bool isDrawn = view.MayBeDrawn();
  // Where low bars end within the cells of the region finder, a symbol may come in three parts.
  const int fewestOfPart = std::max(fewestChanges / 3, kFewestChanges);
  const auto hasChanges = [&](const BarPlace& place, int least) {
    return CountChanges(image, place, least) >= least;
  };
  std::vector<BarPlace> regions = view.BarPlaces();
  UniteDivided(image, regions);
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
  // Parts of a symbol all lead to it.
  const auto isKnown = [&](const BarPlace& symbol) {
    const Point middle = symbol.Middle();
    return std::ranges::any_of(places, [&](const BarPlace& place) {
      if (std::abs(place.Width() - symbol.Width()) >= kMargin) return false;
      const Point way = place.Middle() - middle;
      return std::abs(way.x) + std::abs(way.y) < kMargin;
    });
  };
  for (const BarPlace& region : regions) {
    auto [symbols, areAll, isSearched] = isDrawn ? FindSharpPlaces(image, region) : SharpPlaces();
    // Where a printer left out rows, each part would pass for a symbol.
    const size_t parts = symbols.size();
    UniteDivided(image, symbols);
    const bool isDivided = symbols.size() < parts;
    if (isDivided) symbols.clear();
    std::erase_if(symbols,
                  [&](const BarPlace& symbol) { return !hasChanges(symbol, fewestChanges); });
    for (const BarPlace& symbol : symbols) {
      if (!isKnown(symbol)) places.push_back(symbol);
    }
    if (!symbols.empty() && areAll) continue;
    // Had low bars between letters been sharp, they were found by now.
    if (isSearched && !isDivided && ShowsLetters(image, region)) continue;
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
    std::ranges::fill(line, 0);
    AddSamples(image, at(place.acrossMin - margin), at(place.acrossMax + margin), line);
    most = std::max(most, CountTurns(line));
  }
  return most;
}

std::vector<BarPlace> LinearRegionLocator::FindCores(const GrayImage& image,
                                                     const BarPlace& place) {
  // Words have such parts, too, but they are small.
  constexpr double kSmaller = 0.9, kLeastShare = 0.85, kWide = 50, kHigh = 20;  // by camera
  std::vector<BarPlace> cores;
  if (place.Width() < kWide || place.Length() < kHigh) return cores;
  std::vector<EdgeSample> edges = SampleEdges(image, place, kMargin);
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
