#include "scanner/exact_corners.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/context/result_places.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

struct Line {
  PointD from, to;
};

// Where a line across the side of a symbol meets its edge.
struct Crossing {
  double part;   // of the way along the side
  double place;  // -1 where the line begins, in the symbol, and 1 where it ends
  double contrast;
};

// The edge from dark to light that is nearest to the middle of the line, which gets so many
// samples.
std::optional<Crossing> FindCrossing(const GrayImage& image, double part, const Line& line,
                                     std::span<float> greys) {
  const auto steps = static_cast<int>(greys.size()) - 1;
  const PointD step = (line.to - line.from) * (1.0 / steps);
  for (int i = 0; i <= steps; ++i) greys[i] = image.Bilinear(line.from + step * i);
  const auto [least, greatest] = std::ranges::minmax(greys);
  const float level = (least + greatest) / 2;
  std::optional<Crossing> nearest;
  for (int i = 0; i < steps; ++i) {
    if (greys[i] > level || greys[i + 1] <= level) continue;
    const double place = 2 * (i + (level - greys[i]) / (greys[i + 1] - greys[i])) / steps - 1;
    if (nearest && std::abs(nearest->place) < std::abs(place)) break;
    nearest = {part, place, greatest - least};
  }
  return nearest;
}

// The edge of a symbol near one of its sides: `out` leads as far out of it as that may be.
Line FindEdge(const GrayImage& image, const Line& side, PointD out) {
  constexpr int kLines = 64;  // with less, hardly any meets the guards that UPC-E ends at
  std::vector<float> greys(std::max(4, ToInt(2 * Length(out))) + 1);
  std::vector<Crossing> crossings;
  crossings.reserve(kLines);
  double greatest = 0;
  for (int i = 0; i < kLines; ++i) {
    const double part = (i + 0.5) / kLines;
    const PointD middle = Between(side.from, side.to, part);
    const auto crossing = FindCrossing(image, part, {middle - out, middle + out}, greys);
    if (!crossing) continue;
    crossings.push_back(*crossing);
    greatest = std::max(greatest, crossing->contrast);
  }
  // Beside a space of the symbol there is only noise.
  std::erase_if(crossings, [&](const Crossing& c) { return 2 * c.contrast < greatest; });
  constexpr size_t kLeast = 5;  // a curve goes through any three
  if (crossings.size() < kLeast) return side;
  // Where the outer modules are light there is an edge, too, further in.
  const auto outer = crossings.begin() + std::ssize(crossings) * 4 / 5;
  std::ranges::nth_element(crossings, outer, {}, &Crossing::place);
  std::array<double, 3> curve{outer->place};   // for paper is seldom flat
  for (const double most : {0.5, 0.3, 0.2}) {  // the edge further in is 0.7 away
    LeastSquares<3> fit;
    for (const auto& [part, place, contrast] : crossings) {
      const double off = place - (curve[0] + part * (curve[1] + part * curve[2]));
      if (std::abs(off) < most) fit.Add({1, part, part * part}, place);
    }
    curve = fit.Solve(1e-3);
  }
  return {side.from + out * curve[0], side.to + out * (curve[0] + curve[1] + curve[2])};
}

}  // namespace

void MoveCornersToEdges(const GrayImage& image, DecodeResult& result) {
  if (!HasArea(result) || result.module == 0) return;
  std::array<PointD, 4> corners;
  std::ranges::transform(result.points, corners.begin(), ToDouble<int>);
  // Readers know the rows of stacked symbols to half a row, which has three modules.
  const double reach = 1.5 * result.module;
  // The corners of a mirrored symbol go round the other way.
  const bool isMirrored = Cross(corners[1] - corners[0], corners[2] - corners[0]) < 0;
  std::array<Line, 4> edges;
  for (int i = 0; i < 4; ++i) {
    const Line side{corners[i], corners[(i + 1) % 4]};
    if (side.from == side.to) return;
    edges[i] =
        FindEdge(image, side, Across(Unit(side.to - side.from)) * (isMirrored ? reach : -reach));
  }
  for (int i = 0; i < 4; ++i) {
    const Line &a = edges[i], &b = edges[(i + 3) % 4];
    const PointD corner = Meet(a.from, a.to - a.from, b.from, b.to - b.from);
    // Sides that are nearly parallel meet nowhere, or far away.
    if (!(Length(corner - corners[i]) < 2 * reach)) continue;
    result.points[i] = {ToInt(std::round(corner.x)), ToInt(std::round(corner.y))};
  }
}

}  // namespace korvo::scanner
