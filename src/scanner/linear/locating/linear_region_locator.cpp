#include "scanner/linear/locating/linear_region_locator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kBins = 90;  // of 2 degrees
constexpr int kMostSamples = 4000;
constexpr int kLeastContrast = 10;      // of neighbouring pixels
constexpr double kMostNoise = 9;        // 3 standard deviations, squared
constexpr double kLeastStrength = 0.3;  // of the mean
// In pixels. What is smaller is no symbol.
constexpr double kLeastWidth = 24, kLeastHeight = 4;
// The least symbols have three bars, one of them perhaps at the place's edge. Textures have fewer.
constexpr int kFewestChanges = 5;
constexpr double kMostlyBars = 0.75;  // the share where there is little text
// Text leans, too, but has edges in many directions.
constexpr double kLeastSlant = 0.05, kMostSlant = 1.2, kLeastSlantedShare = 0.4;

// A place where the grey changes: how much along both axes.
struct Edge {
  float x, y, dx, dy;

  // Squared.
  float Strength() const { return dx * dx + dy * dy; }

  // The change and the direction of the edge are at right angles.
  bool HasDirection(double c, double s, double tolerance) const {
    const double off = dx * c + dy * s;
    return off * off <= tolerance * tolerance * Strength();
  }
};

// A label's own edge on a dark table may be many times as strong as its bars: it counts no more.
void WeakenStrongest(std::vector<Edge>& edges) {
  constexpr float kMost = 1.5f;
  constexpr size_t kEnough = 400;
  std::vector<float> strengths;
  for (size_t i = 0; i < edges.size(); i += 1 + edges.size() / kEnough) {
    strengths.push_back(edges[i].Strength());
  }
  const auto strong = strengths.begin() + strengths.size() * 4 / 5;
  std::ranges::nth_element(strengths, strong);
  const float most = kMost * kMost * *strong;
  for (Edge& edge : edges) {
    if (edge.Strength() <= most) continue;
    const float part = std::sqrt(most / edge.Strength());
    edge.dx *= part;
    edge.dy *= part;
  }
}

constexpr int kMargin = 8;  // pixels around a region whose edges are its own

// Samples in a box and so many pixels around it.
std::vector<Edge> FindEdges(const GrayImage& image, const OrientedBox& box, int margin) {
  const auto corners = box.Corners();
  const auto [x0, x1] = std::ranges::minmax(corners, {}, &Point::x);
  const auto [y0, y1] = std::ranges::minmax(corners, {}, &Point::y);
  const int left = std::max(x0.x - margin, 1), right = std::min(x1.x + margin, image.Width() - 1);
  const int top = std::max(y0.y - margin, 1), bottom = std::min(y1.y + margin, image.Height() - 1);
  const float c = std::cos(box.angle), s = std::sin(box.angle);
  const auto isInside = [&](int x, int y) {
    const float along = x * c + y * s, across = y * c - x * s;
    return along >= box.alongMin - margin && along <= box.alongMax + margin &&
           across >= box.acrossMin - margin && across <= box.acrossMax + margin;
  };
  std::vector<Edge> edges;
  if (left >= right || top >= bottom) return edges;
  const double area = static_cast<double>(right - left) * (bottom - top);
  const int step = std::max(1, ToInt(std::ceil(std::sqrt(area / kMostSamples))));
  // Scattered places within the step: bars as far apart as the samples must not hide between them.
  const auto scatter = [&](int i) { return static_cast<int>((i * 40503u & 0xFFFF) * step >> 16); };
  for (int row = 0; top + row * step < bottom; ++row) {
    for (int column = 0; left + column * step < right; ++column) {
      const int x = left + column * step + scatter(row), y = top + row * step + scatter(column);
      if (x >= right || y >= bottom || !isInside(x, y)) continue;
      const uint8_t* p = image.Row(y) + x;
      const uint8_t *above = p - image.Width(), *below = p + image.Width();
      // These weights (Scharr's) are as good at all angles.
      const int down = below[1] - above[-1], up = above[1] - below[-1];
      const int dx = 3 * (down + up) + 10 * (p[1] - p[-1]);
      const int dy = 3 * (down - up) + 10 * (below[0] - above[0]);
      if (std::abs(dx) + std::abs(dy) < 16 * kLeastContrast) continue;
      edges.push_back({static_cast<float>(x), static_cast<float>(y), static_cast<float>(dx),
                       static_cast<float>(dy)});
    }
  }
  return edges;
}

// Of the direction of an edge, 0 to pi in kBins parts.
int BinOf(const Edge& edge) {
  const float x = std::abs(edge.dy), y = std::abs(edge.dx);
  const float part = std::min(x, y) / std::max(x, y);
  // The arctangent, good to a quarter of a degree.
  float angle = part * (0.7854f + 0.273f * (1 - part));
  if (y > x) angle = static_cast<float>(kPi) / 2 - angle;
  if (edge.dx * edge.dy > 0) angle = static_cast<float>(kPi) - angle;
  return std::clamp(static_cast<int>(angle * static_cast<float>(kBins / kPi)), 0, kBins - 1);
}

// The edges' main directions, -pi/2 to pi/2.
std::vector<double> MainAngles(const std::vector<Edge>& edges) {
  constexpr int kAround = 5, kRounds = 3;  // bins
  // By the double angle, so that both ways along an edge are one direction.
  struct Sum {
    double weight = 0, c = 0, s = 0;
  };
  std::array<Sum, kBins> sums{}, smooth;
  double total = 0;
  for (const Edge& edge : edges) {
    Sum& sum = sums[BinOf(edge)];
    const float x = edge.dx * edge.dx, y = edge.dy * edge.dy;
    sum.weight += x + y;
    sum.c += y - x;
    sum.s -= 2 * edge.dx * edge.dy;
    total += x + y;
  }
  for (int i = 0; i < kBins; ++i) {
    const Sum &a = sums[(i + kBins - 1) % kBins], &b = sums[i], &c = sums[(i + 1) % kBins];
    smooth[i] = {a.weight + b.weight + c.weight, a.c + b.c + c.c, a.s + b.s + c.s};
  }
  std::vector<double> angles;
  double first = 0;
  for (int found = 0; found < 3; ++found) {
    const auto best = std::ranges::max_element(smooth, {}, &Sum::weight);
    if (best->weight <= std::max(first / 5, total / 12)) break;
    first = std::max(first, best->weight);
    // Noise scatters the directions of edges: from the peak on, to the middle of those around it.
    // In the end the nearest count, for those of letters lie farther off.
    double angle = 0;
    int bin = static_cast<int>(best - smooth.begin());
    for (int round = 0; round < kRounds; ++round) {
      Sum around;
      const int wide = round + 1 < kRounds ? kAround : 1;
      for (int i = -wide; i <= wide; ++i) {
        const int next = (bin + i + kBins) % kBins;
        around.c += sums[next].c;
        around.s += sums[next].s;
        smooth[next] = {};
      }
      angle = std::atan2(around.s, around.c) / 2;
      bin = (ToInt(std::floor(angle * kBins / kPi)) + kBins) % kBins;
    }
    angles.push_back(angle);
  }
  return angles;
}

using Values = std::vector<double>;

// But for a few far off.
std::pair<double, double> Extent(Values& values) {
  const auto off = static_cast<std::ptrdiff_t>(values.size() / 200);
  std::ranges::nth_element(values, values.begin() + off);
  const double least = values[off];
  std::ranges::nth_element(values, values.end() - 1 - off);
  return {least, *(values.end() - 1 - off)};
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

// Around the edges of one direction.
void AddPlaces(const std::vector<Edge>& edges, double angle, std::vector<BarPlace>& places) {
  const double c = std::cos(angle), s = std::sin(angle);
  std::vector<Edge> bars;
  double total = 0, alongBars = 0, strength = 0;
  for (const Edge& edge : edges) {
    const double off = edge.dx * c + edge.dy * s;
    total += edge.Strength();
    alongBars += off * off;
    if (!edge.HasDirection(c, s, 5 * kPi / kBins)) continue;
    bars.push_back(edge);
    strength += edge.Strength();
  }
  if (bars.empty()) return;
  const double share = 1 - alongBars / total;
  // Noise makes edges all around the bars. How strong it is, what changes along the bars tells,
  // unless that is text.
  const double noise = share > kMostlyBars ? alongBars / static_cast<double>(edges.size()) : 0;
  const double least =
      std::min(kMostNoise * noise, kLeastStrength * strength / static_cast<double>(bars.size()));
  Values along, across;
  for (const Edge& edge : bars) {
    along.push_back(edge.x * c + edge.y * s);
    across.push_back(edge.y * c - edge.x * s);
  }
  const double slant = Slope(across, along);
  Values straight, slanted;
  for (size_t i = 0; i < bars.size(); ++i) {
    if (bars[i].Strength() < least) continue;
    straight.push_back(along[i]);
    slanted.push_back(along[i] - slant * across[i]);
  }
  const auto [alongMin, alongMax] = Extent(straight);
  const auto [slantedMin, slantedMax] = Extent(slanted);
  const auto [acrossMin, acrossMax] = Extent(across);
  places.push_back({{angle, alongMin, alongMax, acrossMin, acrossMax}, share});
  if (std::abs(slant) < kLeastSlant || std::abs(slant) > kMostSlant || share < kLeastSlantedShare) {
    return;
  }
  places.push_back({{angle, slantedMin, slantedMax, acrossMin, acrossMax}, share, slant});
}

// How the edges of a place are spread along one of its axes.
class Spread {
 public:
  Spread(double from, double to) : from_(from), part_((to - from) / kParts) {}

  // `off`: how much of it is no bar's.
  void Add(double position, double strength, double off) {
    const int part = ToInt((position - from_) / part_);
    if (part < 0 || part >= kParts) return;
    all_[part] += strength;
    off_[part] += off;
  }

  // The part with the most bars and hardly anything else.
  std::pair<double, double> WithoutText() const {
    // A part of a small place has few edges, of which chance makes this or that.
    constexpr double kWindow = 3;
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
  std::pair<double, double> WithoutFrame() const {
    constexpr double kFarther = 1.5, kLeastOfMean = 0.2;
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

  std::pair<double, double> Between(int first, int last) const {
    return {from_ + first * part_, from_ + last * part_};
  }

  const double from_, part_;
  std::array<double, kParts> all_{}, off_{};
};

bool AreNear(double angle, double other) { return Geometry::AngleDifference(angle, other) < 0.3; }

// Around the edges of every main direction near that of the bars: letters beside them have others.
void AddPlacesNear(const std::vector<Edge>& edges, double direction,
                   std::vector<BarPlace>& places) {
  for (const double angle : MainAngles(edges)) {
    if (AreNear(angle, direction)) AddPlaces(edges, angle, places);
  }
}

// Two places whose bars run the same way, measured along and across those of the first.
class Neighbours {
 public:
  static constexpr double kWidestGap = 24;  // along the bars, in pixels

  Neighbours(const GrayImage& image, const BarPlace& a, const BarPlace& b)
      : image_(image), a_(a), b_(a), c_(std::cos(a.angle)), s_(std::sin(a.angle)) {
    const Point middle = b.Middle();
    const double along = middle.x * c_ + middle.y * s_, across = middle.y * c_ - middle.x * s_;
    b_.alongMin = along - b.Length() / 2, b_.alongMax = along + b.Length() / 2;
    b_.acrossMin = across - b.Width() / 2, b_.acrossMax = across + b.Width() / 2;
  }

  // Whether the bars of one place go on in the other: a printer left out some rows, or a scratch or
  // a shadow lies between. Labels above each other have other bars.
  bool ShareBars() const {
    constexpr double kLeastCommon = 0.85;
    constexpr float kLeastLikeness = 0.8f;
    const double from = std::max(a_.acrossMin, b_.acrossMin);
    const double to = std::min(a_.acrossMax, b_.acrossMax);
    if (to - from < kLeastCommon * std::max(a_.Width(), b_.Width())) return false;
    if (std::max(a_.alongMin, b_.alongMin) - std::min(a_.alongMax, b_.alongMax) > kWidestGap) {
      return false;
    }
    const auto sample = [&](const BarPlace& place) {
      return Sample((place.alongMin + place.alongMax) / 2, from, to);
    };
    return Likeness(sample(a_), sample(b_)) > kLeastLikeness;
  }

  // Whether more bars stand between them, so narrow that blur makes an even grey of them. It ends
  // where the other bars do. Paper does not, and neither does the table that two labels lie on.
  bool ShareGrey() const {
    constexpr double kBeyond = 16;        // pixels: past what blur leaves of the bars' ends
    constexpr double kLeastCommon = 0.7;  // guards are longer
    constexpr float kLeastContrast = 20;
    const double first = std::max(a_.alongMin, b_.alongMin);
    const double last = std::min(a_.alongMax, b_.alongMax);
    if (last - first < kLeastCommon * std::max(a_.Length(), b_.Length())) return false;
    double from = std::min(a_.acrossMax, b_.acrossMax), to = std::max(a_.acrossMin, b_.acrossMin);
    if (to < from - kBeyond || to - from > last - first) return false;
    // Where the grey ends above or below it is no longer even, and the places may touch there.
    if (to < from + kBeyond) {
      const double middle = (from + to) / 2;
      from = middle - kBeyond / 2, to = middle + kBeyond / 2;
    }
    const auto lightest = [&](double along) {
      return std::ranges::max(Sample(along, from, to)) / 256;
    };
    // Guards and texts may go on at one end.
    const float grey =
        std::max(lightest(first + (last - first) / 3), lightest(last - (last - first) / 3));
    return grey + kLeastContrast < std::max(lightest(first - kBeyond), lightest(last + kBeyond));
  }

 private:
  std::vector<float> Sample(double along, double from, double to) const {
    const auto at = [&](double across) {
      return PointD{FromMiddles(along * c_ - across * s_), FromMiddles(along * s_ + across * c_)};
    };
    std::vector<int32_t> sums(ToInt(to - from) + 1);
    AddSamples(image_, at(from), at(to), sums);
    return {sums.begin(), sums.end()};
  }

  const GrayImage& image_;
  BarPlace a_, b_;
  const double c_, s_;
};

// The largest ones are enough: there may be thousands of scraps.
void UniteParts(const GrayImage& image, std::vector<BarPlace>& places) {
  constexpr size_t kMost = 1000;
  constexpr double kOneAngle = 0.1;
  std::vector<Point> middles;
  for (const BarPlace& place : places) middles.push_back(place.Middle());
  const auto areNear = [&](size_t i, size_t k) {
    const BarPlace &a = places[i], &b = places[k];
    const int way =
        std::max(std::abs(middles[i].x - middles[k].x), std::abs(middles[i].y - middles[k].y));
    return way < (a.Length() + a.Width() + b.Length() + b.Width()) / 2 + Neighbours::kWidestGap;
  };
  const auto belongTogether = [&](size_t i, size_t k) {
    if (!areNear(i, k)) return false;
    if (Geometry::AngleDifference(places[i].angle, places[k].angle) > kOneAngle) return false;
    const Neighbours neighbours(image, places[i], places[k]);
    return neighbours.ShareBars() || neighbours.ShareGrey();
  };
  for (size_t i = 0; i < std::min(places.size(), kMost); ++i) {
    for (size_t k = i + 1; k < std::min(places.size(), kMost);) {
      if (!belongTogether(i, k)) {
        ++k;
        continue;
      }
      const auto corners = places[k].Corners();
      places[i].Unite(OrientedBox::Fit(corners, places[i].angle));
      middles[i] = places[i].Middle();
      places.erase(places.begin() + k);
      middles.erase(middles.begin() + k);
      k = i + 1;
    }
  }
}

}  // namespace

std::vector<BarPlace> LinearRegionLocator::Locate(const GrayImage& image) {
  std::vector<BarPlace> regions = RegionFinder(image).Records();
  UniteParts(image, regions);
  std::erase_if(regions, [&](const BarPlace& place) {
    return place.Width() < kLeastWidth || place.Length() < kLeastHeight ||
           CountChanges(image, place) < kFewestChanges;
  });
  // An image may show a symbol and hardly anything else.
  if (regions.empty()) {
    regions.push_back({{0, 0, image.Width() - 1.0, 0, image.Height() - 1.0}});
  }
  std::vector<BarPlace> places;
  for (const BarPlace& region : regions) {
    std::vector<Edge> edges = FindEdges(image, region, kMargin);
    if (edges.empty()) continue;
    WeakenStrongest(edges);
    AddPlacesNear(edges, region.angle, places);
  }
  return places;
}

int LinearRegionLocator::CountChanges(const GrayImage& image, const BarPlace& place) {
  constexpr int kLeastChange = 8 * 256;  // as AddSamples counts them
  // At odd distances: labels that touch each other in a column have even gaps.
  constexpr std::array kLines = {0.5, 0.29, 0.71, 0.13, 0.87};
  const double c = std::cos(place.angle), s = std::sin(place.angle);
  const auto at = [&](double along, double across) {
    along += place.slant * across;
    return PointD{FromMiddles(along * c - across * s), FromMiddles(along * s + across * c)};
  };
  // What is higher than wide may be one bar of many.
  const double margin = std::max<double>(kMargin, place.Length() - place.Width());
  int most = 0;
  std::vector<int32_t> line(ToInt(place.Width() + 2 * margin) + 1);
  for (const double part : kLines) {
    const double along = place.alongMin + part * place.Length();
    std::ranges::fill(line, 0);
    AddSamples(image, at(along, place.acrossMin - margin), at(along, place.acrossMax + margin),
               line);
    int changes = 0, sign = 1;  // -1 while it gets darker
    int32_t farthest = line[0];
    for (const int32_t grey : line) {
      const int32_t back = sign * (farthest - grey);
      if (back < 0) farthest = grey;
      if (back < kLeastChange) continue;
      ++changes;
      farthest = grey;
      sign = -sign;
    }
    most = std::max(most, changes);
  }
  return most;
}

std::vector<BarPlace> LinearRegionLocator::FindCores(const GrayImage& image,
                                                     const BarPlace& place) {
  // Words have such parts, too, but they are small.
  constexpr double kSmaller = 0.9, kLeastShare = 0.85, kWide = 50, kHigh = 20;
  std::vector<BarPlace> cores;
  if (place.Width() < kWide || place.Length() < kHigh) return cores;
  std::vector<Edge> edges = FindEdges(image, place, kMargin);
  if (edges.empty()) return cores;
  WeakenStrongest(edges);

  const double c = std::cos(place.angle), s = std::sin(place.angle);
  const auto along = [&](const Edge& edge) { return edge.x * c + edge.y * s; };
  const auto across = [&](const Edge& edge) { return edge.y * c - edge.x * s; };
  const auto measure = [&](auto position, double from, double to) {
    Spread spread(from, to);
    for (const Edge& edge : edges) {
      const double off = edge.dx * c + edge.dy * s;
      spread.Add(position(edge), edge.Strength(), off * off);
    }
    return spread;
  };
  const auto cut = [&](auto position, std::pair<double, double> part, double whole) {
    std::erase_if(edges, [&](const Edge& edge) {
      return position(edge) < part.first || position(edge) > part.second;
    });
    return part.second - part.first < kSmaller * whole;
  };
  const auto addCore = [&] {
    // What was cut may have pulled the angle of the place.
    const std::vector<double> angles = MainAngles(edges);
    if (!angles.empty() && AreNear(angles[0], place.angle)) AddPlaces(edges, angles[0], cores);
  };
  const auto bars = measure(along, place.alongMin, place.alongMax).WithoutText();
  cut(along, bars, place.Length());
  // Where there is little text, the whole place was looked at as hard.
  if (place.share < kMostlyBars) addCore();
  const auto symbol = measure(across, place.acrossMin, place.acrossMax).WithoutFrame();
  if (cut(across, symbol, place.Width())) addCore();
  std::erase_if(cores, [](const BarPlace& core) {
    return core.slant != 0 || core.share < kLeastShare || core.Width() < kWide ||
           core.Length() < kHigh;
  });
  for (BarPlace& core : cores) core.isPart = true;
  return cores;
}

std::vector<BarPlace> LinearRegionLocator::LocateWithin(const GrayImage& image,
                                                        const OrientedBox& box) {
  std::vector<BarPlace> places;
  AddPlacesNear(FindEdges(image, box, 0), box.angle, places);
  return places;
}

}  // namespace korvo::scanner
