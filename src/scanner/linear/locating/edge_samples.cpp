#include "scanner/linear/locating/edge_samples.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/gradient.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kBins = 90;  // of 2 degrees

// The next of these values, 0 behind them.
inline FourFloats Load(const UnwrittenVector<float>& values, size_t first) {
  if (first + 4 <= values.size()) return LoadFour(&values[first]);
  FourFloats four{};
  for (size_t i = first; i < values.size(); ++i) four[i - first] = values[i];
  return four;
}

// Of the directions of edges, 0 to pi in kBins parts.
inline FourInts BinsOf(FourFloats dx, FourFloats dy) {
  const FourFloats x = Abs(dy), y = Abs(dx);
  const FourFloats part = y > x ? x / y : y / x;
  // The arctangent, good to a quarter of a degree.
  FourFloats angle = part * (0.7854f + 0.273f * (1 - part));
  angle = y > x ? static_cast<float>(kPi) / 2 - angle : angle;
  angle = dx * dy > 0 ? static_cast<float>(kPi) - angle : angle;
  const FourInts bins = __builtin_convertvector(angle * static_cast<float>(kBins / kPi), FourInts);
  return bins < kBins ? bins : kBins - 1;
}

constexpr int kColumns = 8;  // of places that are looked at at once

// Places a step apart, some of which lie in a box.
struct Grid {
  const GrayImage& image;
  int step, right, bottom;  // the last two behind all places
  float mostAlong, mostAcross;
  // What the columns add to the places of each row: downwards, and from the middle of the box. Some
  // more stand behind them, which are far away.
  std::vector<int> down;
  std::vector<float> along, across;
};

// Where a row begins, and how far from the middle of the box.
struct Row {
  int x, y;
  float along, across;
};

// The edges in a row from the column `first` on. Returns how many edges there are then.
KORVO_VECTORIZED size_t AddRow(const Grid& grid, const Row& row, int first, int end,
                               EdgeSamples& edges, size_t found) {
  constexpr int kLeastContrast = 10;  // of neighbouring pixels; by photographs
  const int width = grid.image.Width();
  const uint8_t* pixels = grid.image.Data().data();
  float *ofX = edges.x.data(), *ofY = edges.y.data();
  float *ofDx = edges.dx.data(), *ofDy = edges.dy.data();
  for (; first < end; first += kColumns) {
    int x[kColumns], y[kColumns], places[kColumns], dx[kColumns], dy[kColumns], isEdge[kColumns];
    for (int i = 0; i < kColumns; ++i) {
      x[i] = row.x + (first + i) * grid.step;
      y[i] = row.y + grid.down[first + i];
      places[i] = std::min(y[i], grid.bottom - 1) * width + std::min(x[i], grid.right - 1);
    }
    for (int i = 0; i < kColumns; ++i) {
      const uint8_t* p = pixels + places[i];
      const auto [across, down] = GradientAt(p - width, p, p + width);
      dx[i] = across;
      dy[i] = down;
    }
    // Without branches, which noise takes at random.
    for (int i = 0; i < kColumns; ++i) {
      const float along = std::abs(row.along + grid.along[first + i]);
      const float across = std::abs(row.across + grid.across[first + i]);
      isEdge[i] = int{std::abs(dx[i]) + std::abs(dy[i]) >= 16 * kLeastContrast} &
                  int{along <= grid.mostAlong} & int{across <= grid.mostAcross} &
                  int{x[i] < grid.right} & int{y[i] < grid.bottom};
    }
    for (int i = 0; i < kColumns; ++i) {
      ofX[found] = static_cast<float>(x[i]);
      ofY[found] = static_cast<float>(y[i]);
      ofDx[found] = static_cast<float>(dx[i]);
      ofDy[found] = static_cast<float>(dy[i]);
      found += isEdge[i];
    }
  }
  return found;
}

// By the double angle, so that both ways along an edge are one direction.
struct Sum {
  double weight = 0, c = 0, s = 0;
};
using Sums = std::array<Sum, kBins>;

KORVO_VECTORIZED Sums SumByBin(const EdgeSamples& edges) {
  Sums sums{};
  for (size_t first = 0; first < edges.Size(); first += 4) {
    const FourFloats dx = Load(edges.dx, first), dy = Load(edges.dy, first);
    const FourInts bins = BinsOf(dx, dy);
    const FourFloats x = dx * dx, y = dy * dy, weights = x + y, c = y - x, s = 2 * dx * dy;
    for (size_t i = 0; i < std::min<size_t>(edges.Size() - first, 4); ++i) {
      Sum& sum = sums[bins[i]];
      sum.weight += weights[i];
      sum.c += c[i];
      sum.s -= s[i];
    }
  }
  return sums;
}

KORVO_VECTORIZED void SumUp(const EdgeSamples& edges, PointD down, Directions& directions) {
  constexpr double kAside = 0.25, kAcross = 0.587;  // the squared sines of 30 and 50 degrees
  FourDoubles total{}, along{}, aside{}, across{}, changeAlong{};
  for (size_t first = 0; first < edges.Size(); first += 4) {
    const FourFloats dx = Load(edges.dx, first), dy = Load(edges.dy, first);
    const FourDoubles strength = __builtin_convertvector(dx * dx + dy * dy, FourDoubles);
    FourDoubles change = __builtin_convertvector(dx, FourDoubles) * down.x +
                         __builtin_convertvector(dy, FourDoubles) * down.y;
    change *= change;
    total += strength;
    along += change <= Directions::kMostChange * strength ? strength : FourDoubles{};
    aside += change <= kAside * strength ? strength : FourDoubles{};
    across += change > kAcross * strength ? strength : FourDoubles{};
    changeAlong += change;
  }
  for (int i = 0; i < 4; ++i) {
    directions.total += total[i];
    directions.along += along[i];
    directions.aside += aside[i] - along[i];
    directions.across += across[i];
    directions.changeAlong += changeAlong[i];
  }
}

}  // namespace

EdgeSamples SampleEdges(const GrayImage& image, const OrientedBox& box, int margin, int places) {
  const auto corners = box.Corners();
  const auto [x0, x1] = std::ranges::minmax(corners, {}, &Point::x);
  const auto [y0, y1] = std::ranges::minmax(corners, {}, &Point::y);
  const int left = std::max(x0.x - margin, 1), right = std::min(x1.x + margin, image.Width() - 1);
  const int top = std::max(y0.y - margin, 1), bottom = std::min(y1.y + margin, image.Height() - 1);
  EdgeSamples edges;
  if (left >= right || top >= bottom) return edges;
  // A low symbol that is turned fills little of the rectangle around it.
  const double area = std::min(static_cast<double>(right - left) * (bottom - top),
                               (box.Length() + 2 * margin) * (box.Width() + 2 * margin));
  const int step = std::max(1, ToInt(std::ceil(std::sqrt(area / places))));
  // Scattered places within the step: bars as far apart as the samples must not hide between them.
  const auto scatter = [&](int i) { return static_cast<int>((i * 40503u & 0xFFFF) * step >> 16); };
  const float c = std::cos(box.angle), s = std::sin(box.angle);
  const auto middleAlong = static_cast<float>((box.alongMin + box.alongMax) / 2);
  const auto middleAcross = static_cast<float>((box.acrossMin + box.acrossMax) / 2);
  const int size = (right - left + step - 1) / step;
  constexpr float kFar = 1e9f;  // outside of any box
  Grid grid{.image = image,
            .step = step,
            .right = right,
            .bottom = bottom,
            .mostAlong = static_cast<float>(box.Length() / 2 + margin),
            .mostAcross = static_cast<float>(box.Width() / 2 + margin),
            .down = std::vector<int>(size + kColumns),
            .along = std::vector<float>(size + kColumns, kFar),
            .across = std::vector<float>(size + kColumns, kFar)};
  for (int i = 0; i < size; ++i) {
    const int x = left + i * step, y = grid.down[i] = scatter(i);
    grid.along[i] = x * c + y * s - middleAlong;
    grid.across[i] = y * c - x * s - middleAcross;
  }
  edges.Resize(2 * places);  // hardly ever as many
  size_t found = 0;
  for (int i = 0; top + i * step < bottom; ++i) {
    const int aside = scatter(i), down = top + i * step;
    const Row row{left + aside, down, aside * c + down * s, down * c - aside * s};
    // Hardly any columns of a large picture lie in a narrow box.
    int first = 0, end = size;
    const auto keepWithin = [&](float begin, float perColumn, float most) {
      if (std::abs(perColumn) < 0.1f) return;
      const float middle = -begin / perColumn, half = (most + step) / std::abs(perColumn);
      first = std::clamp(ToInt(middle - half), first, size);
      end = std::min(end, ToInt(middle + half) + 2);
    };
    keepWithin(row.along + left * c - middleAlong, step * c, grid.mostAlong);
    keepWithin(row.across - left * s - middleAcross, -step * s, grid.mostAcross);
    if (first >= end) continue;
    const size_t most = found + end - first + kColumns;
    if (edges.Size() < most) edges.Resize(2 * most);
    found = AddRow(grid, row, first, end, edges, found);
  }
  edges.Resize(found);
  return edges;
}

void WeakenStrongest(EdgeSamples& edges) {
  constexpr float kMost = 1.5f;    // by photographs
  constexpr size_t kEnough = 400;  // by photographs
  if (edges.Size() == 0) return;
  std::vector<float> strengths;
  for (size_t i = 0; i < edges.Size(); i += 1 + edges.Size() / kEnough) {
    strengths.push_back(edges.Strength(i));
  }
  const auto strong = strengths.begin() + strengths.size() * 4 / 5;
  std::ranges::nth_element(strengths, strong);
  const float most = kMost * kMost * *strong;
  for (size_t i = 0; i < edges.Size(); ++i) {
    const float strength = edges.Strength(i);
    if (strength <= most) continue;
    const float part = std::sqrt(most / strength);
    edges.dx[i] *= part;
    edges.dy[i] *= part;
  }
}

std::vector<double> MainAngles(const EdgeSamples& edges) {
  constexpr int kMostAngles = 3;
  constexpr int kRounds = 3, kAround = 5;  // to the middle of a peak; bins to each side of it
  const Sums sums = SumByBin(edges);
  Sums smooth;
  double total = 0;
  for (const Sum& sum : sums) total += sum.weight;
  for (int i = 0; i < kBins; ++i) {
    const Sum &a = sums[(i + kBins - 1) % kBins], &b = sums[i], &c = sums[(i + 1) % kBins];
    smooth[i] = {a.weight + b.weight + c.weight, a.c + b.c + c.c, a.s + b.s + c.s};
  }
  std::vector<double> angles;
  double first = 0;
  for (int found = 0; found < kMostAngles; ++found) {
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

Directions::Directions(const EdgeSamples& edges, PointD down) { SumUp(edges, down, *this); }

}  // namespace korvo::scanner
