/*
 * Turns the regions that RegionFinder reports into boxes lying along their strongest edge
 * directions, so that barcodes of different tilts in one region get boxes of their own. Locate
 * takes sampled edges from FindEdges, MainAngles weighs them into at most three directions, and
 * AddPlaces measures how far the edges of one direction reach along and across it. A region
 * without a dominant direction adds nothing, which also keeps empty lists away from AddPlaces and
 * Extent.
 */
#include "scanner/linear/linear_region_locator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

#include "common/numbers.h"
#include "scanner/imaging/region_finder.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kBins = 90;  // of 2 degrees
constexpr int kMostEdges = 20000;
constexpr double kLeastSlant = 0.05;

// A place where the grey changes, and the direction of the edge there, 0 to pi.
struct Edge {
  float x, y, angle, weight;
};

// Between two such directions.
double AngleBetween(double a, double b) {
  const double difference = std::abs(a - b);
  return std::min(difference, kPi - difference);
}

// Samples of a region, not on a grid that bars could hide from.
std::vector<Edge> FindEdges(const GrayImage& image, const Rectangle& region) {
  // Stays one pixel inside the image, as the gradient reads all eight neighbours.
  const int left = std::max(region.x, 1), right = std::min(region.Right(), image.Width() - 1);
  const int top = std::max(region.y, 1), bottom = std::min(region.Bottom(), image.Height() - 1);
  std::vector<Edge> edges;
  if (left >= right || top >= bottom) return edges;
  const double area = static_cast<double>(right - left) * (bottom - top);
  const int step = std::max(1, ToInt(std::sqrt(area / kMostEdges)));
  int shift = 0;
  for (int y = top; y < bottom; y += step) {
    const uint8_t *above = image.Row(y - 1), *row = image.Row(y), *below = image.Row(y + 1);
    for (int x = left + shift % step; x < right; x += step) {
      const int dx =
          above[x + 1] - above[x - 1] + 2 * (row[x + 1] - row[x - 1]) + below[x + 1] - below[x - 1];
      const int dy =
          below[x - 1] - above[x - 1] + 2 * (below[x] - above[x]) + below[x + 1] - above[x + 1];
      // A vertical edge of 10 grey levels gives a dx of 40 and just passes.
      if (std::abs(dx) + std::abs(dy) < 40) continue;
      // The edge runs at right angles to the gradient (dx, dy). The two sides of a bar have
      // opposite gradients and so differ by pi, which the fold below takes away.
      const float angle = std::atan2(static_cast<float>(-dx), static_cast<float>(dy));
      edges.push_back({static_cast<float>(x), static_cast<float>(y),
                       angle < 0 ? angle + static_cast<float>(kPi) : angle,
                       static_cast<float>(dx * dx + dy * dy)});
    }
    shift += 7;
  }
  return edges;
}

int BinOf(double angle) { return std::clamp(ToInt(angle / kPi * kBins), 0, kBins - 1); }

// The edges' main directions.
std::vector<double> MainAngles(const std::vector<Edge>& edges) {
  std::array<double, kBins> sums{}, smooth;
  double total = 0;
  for (const Edge& edge : edges) {
    sums[BinOf(edge.angle)] += edge.weight;
    total += edge.weight;
  }
  for (int i = 0; i < kBins; ++i) {
    smooth[i] = sums[(i + kBins - 1) % kBins] + sums[i] + sums[(i + 1) % kBins];
  }
  std::vector<double> angles;
  double first = 0;
  for (int found = 0; found < 3; ++found) {
    const int best = static_cast<int>(std::ranges::max_element(smooth) - smooth.begin());
    // Evenly spread edges put about 3/90 of the total into a smoothed bin, less than the twelfth
    // needed here, so mere texture yields no direction. Later directions must also exceed a fifth
    // of the first.
    if (smooth[best] <= std::max(first / 5, total / 12)) break;
    first = std::max(first, smooth[best]);
    const double middle = (best + 0.5) * kPi / kBins;
    double c = 0, s = 0;
    for (const Edge& edge : edges) {
      if (AngleBetween(edge.angle, middle) > 2.5 * kPi / kBins) continue;
      // Doubled angles average correctly across the wrap: 1 and 179 degrees become 2 and 358,
      // whose mean is 0, not 90.
      c += edge.weight * std::cos(2 * edge.angle);
      s += edge.weight * std::sin(2 * edge.angle);
    }
    const double angle = std::atan2(s, c) / 2;
    angles.push_back(angle < 0 ? angle + kPi : angle);
    for (int i = -5; i <= 5; ++i) smooth[(best + i + kBins) % kBins] = 0;
  }
  return angles;
}

using Values = std::vector<double>;

// But for a few far off.
std::pair<double, double> Extent(Values& values) {
  // Leaves out one value in 200 at each end; fewer than 200 keep their true extremes. Needs at
  // least one value, and reorders them.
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
  // Starts at 1 so that points of equal x give a slope of 0 rather than a division by zero.
  double products = 0, squares = 1;
  for (size_t i = 0; i < x.size(); ++i) {
    products += (x[i] - meanX) * (y[i] - meanY);
    squares += (x[i] - meanX) * (x[i] - meanX);
  }
  return products / squares;
}

// Around the edges of one direction.
void AddPlaces(const std::vector<Edge>& edges, double direction, std::vector<BarPlace>& places) {
  const double angle = direction > kPi / 2 ? direction - kPi : direction;
  const double c = std::cos(angle), s = std::sin(angle);
  Values along, across;
  for (const Edge& edge : edges) {
    if (AngleBetween(edge.angle, direction) > 5 * kPi / kBins) continue;
    along.push_back(edge.x * c + edge.y * s);
    across.push_back(edge.y * c - edge.x * s);
  }
  const double slant = Slope(across, along);
  Values slanted = along;
  // Must come before Extent, which reorders the lists and so breaks their pairing by index. At a
  // slant of 0.1, bars 300 pixels apart have ends offset by 30.
  for (size_t i = 0; i < along.size(); ++i) slanted[i] -= slant * across[i];
  const auto [alongMin, alongMax] = Extent(along);
  const auto [slantedMin, slantedMax] = Extent(slanted);
  const auto [acrossMin, acrossMax] = Extent(across);
  places.push_back({{angle, alongMin, alongMax, acrossMin, acrossMax}});
  if (std::abs(slant) < kLeastSlant) return;
  // These limits along the bars hold where across is 0 and shift by slant times across elsewhere.
  // The straight box goes first: LinearRecognizer scans the slanted one only if the scan before it
  // found nothing.
  places.push_back({{angle, slantedMin, slantedMax, acrossMin, acrossMax}, slant});
}

}  // namespace

std::vector<BarPlace> LinearRegionLocator::Locate(const GrayImage& image) {
  std::vector<BarPlace> places;
  const RegionFinder finder(image);
  for (const RegionRecord& region : finder.Records()) {
    const std::vector<Edge> edges = FindEdges(image, region.rectangle);
    for (const double angle : MainAngles(edges)) AddPlaces(edges, angle, places);
  }
  return places;
}

}  // namespace korvo::scanner
