#include "scanner/linear/locating/edge_samples.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "common/numbers.h"
#include "scanner/imaging/gradient.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kBins = 90;  // of 2 degrees

// Of the direction of an edge, 0 to pi in kBins parts.
int BinOf(const EdgeSample& edge) {
  const float x = std::abs(edge.dy), y = std::abs(edge.dx);
  const float part = std::min(x, y) / std::max(x, y);
  // The arctangent, good to a quarter of a degree.
  float angle = part * (0.7854f + 0.273f * (1 - part));
  if (y > x) angle = static_cast<float>(kPi) / 2 - angle;
  if (edge.dx * edge.dy > 0) angle = static_cast<float>(kPi) - angle;
  return std::clamp(static_cast<int>(angle * static_cast<float>(kBins / kPi)), 0, kBins - 1);
}

}  // namespace

std::vector<EdgeSample> SampleEdges(const GrayImage& image, const OrientedBox& box, int margin,
                                    int places) {
  const auto corners = box.Corners();
  const auto [x0, x1] = std::ranges::minmax(corners, {}, &Point::x);
  const auto [y0, y1] = std::ranges::minmax(corners, {}, &Point::y);
  const int left = std::max(x0.x - margin, 1), right = std::min(x1.x + margin, image.Width() - 1);
  const int top = std::max(y0.y - margin, 1), bottom = std::min(y1.y + margin, image.Height() - 1);
  constexpr int kLeastContrast = 10;  // of neighbouring pixels; by photographs
  std::vector<EdgeSample> edges;
  if (left >= right || top >= bottom) return edges;
  // A low symbol that is turned fills little of the rectangle around it.
  const double area = std::min(static_cast<double>(right - left) * (bottom - top),
                               (box.Length() + 2 * margin) * (box.Width() + 2 * margin));
  const int step = std::max(1, ToInt(std::ceil(std::sqrt(area / places))));
  // Scattered places within the step: bars as far apart as the samples must not hide between them.
  const auto scatter = [&](int i) { return static_cast<int>((i * 40503u & 0xFFFF) * step >> 16); };
  // What the columns add to the places of each row.
  struct Column {
    int y;
    float along, across;  // from the middle of the box
  };
  const float c = std::cos(box.angle), s = std::sin(box.angle);
  const auto middleAlong = static_cast<float>((box.alongMin + box.alongMax) / 2);
  const auto middleAcross = static_cast<float>((box.acrossMin + box.acrossMax) / 2);
  std::vector<Column> columns((right - left + step - 1) / step);
  for (int i = 0; i < std::ssize(columns); ++i) {
    const int x = left + i * step, y = scatter(i);
    columns[i] = {y, x * c + y * s - middleAlong, y * c - x * s - middleAcross};
  }
  const auto mostAlong = static_cast<float>(box.Length() / 2 + margin);
  const auto mostAcross = static_cast<float>(box.Width() / 2 + margin);
  const auto size = static_cast<int>(columns.size());
  edges.reserve(places / 2);
  for (int row = 0; top + row * step < bottom; ++row) {
    const int aside = scatter(row), down = top + row * step;
    const float along = aside * c + down * s, across = down * c - aside * s;
    // Hardly any columns of a large picture lie in a narrow box.
    int first = 0, end = size;
    const auto keepWithin = [&](float begin, float perColumn, float most) {
      if (std::abs(perColumn) < 0.1f) return;
      const float middle = -begin / perColumn, half = (most + step) / std::abs(perColumn);
      first = std::clamp(ToInt(middle - half), first, size);
      end = std::min(end, ToInt(middle + half) + 2);
    };
    keepWithin(along + left * c - middleAlong, step * c, mostAlong);
    keepWithin(across - left * s - middleAcross, -step * s, mostAcross);
    int x = left + aside + first * step;
    for (int i = first; i < end; ++i) {
      const Column& column = columns[i];
      const int y = down + column.y, here = std::exchange(x, x + step);
      if (std::abs(along + column.along) > mostAlong ||
          std::abs(across + column.across) > mostAcross || here >= right || y >= bottom) {
        continue;
      }
      const uint8_t* p = image.Row(y) + here;
      const auto [dx, dy] = GradientAt(p - image.Width(), p, p + image.Width());
      if (std::abs(dx) + std::abs(dy) < 16 * kLeastContrast) continue;
      edges.push_back({static_cast<float>(here), static_cast<float>(y), static_cast<float>(dx),
                       static_cast<float>(dy)});
    }
  }
  return edges;
}

void WeakenStrongest(std::vector<EdgeSample>& edges) {
  constexpr float kMost = 1.5f;    // by photographs
  constexpr size_t kEnough = 400;  // by photographs
  if (edges.empty()) return;
  std::vector<float> strengths;
  for (size_t i = 0; i < edges.size(); i += 1 + edges.size() / kEnough) {
    strengths.push_back(edges[i].Strength());
  }
  const auto strong = strengths.begin() + strengths.size() * 4 / 5;
  std::ranges::nth_element(strengths, strong);
  const float most = kMost * kMost * *strong;
  for (EdgeSample& edge : edges) {
    if (edge.Strength() <= most) continue;
    const float part = std::sqrt(most / edge.Strength());
    edge.dx *= part;
    edge.dy *= part;
  }
}

std::vector<double> MainAngles(const std::vector<EdgeSample>& edges) {
  constexpr int kMostAngles = 3, kRounds = 3, kAround = 5;  // bins to each side of a peak
  // By the double angle, so that both ways along an edge are one direction.
  struct Sum {
    double weight = 0, c = 0, s = 0;
  };
  std::array<Sum, kBins> sums{}, smooth;
  double total = 0;
  for (const EdgeSample& edge : edges) {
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

}  // namespace korvo::scanner
