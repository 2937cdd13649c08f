#include "scanner/stacked/main_way.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/gradient.h"

namespace korvo::scanner {
namespace {

// Adds four times the angle of each gradient, as a vector: quarter turns make no difference. Steep
// ones count for more. A few pixels at the end of the row may be left out.
struct Sum {
  static constexpr int kLanes = 16;
  std::array<float, kLanes> x{}, y{}, lengths{};
};

KORVO_VECTORIZED void AddGradients(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                   const uint8_t* __restrict below, int count, Sum& sum) {
  std::array<float, Sum::kLanes> sumX = sum.x, sumY = sum.y, lengths = sum.lengths;
  for (int first = 1; first + Sum::kLanes < count; first += Sum::kLanes) {
    for (int lane = 0; lane < Sum::kLanes; ++lane) {
      const int i = first + lane;
      const auto [across, down] = GradientAt(above + i, row + i, below + i);
      const float x = static_cast<float>(across) / 4096, y = static_cast<float>(down) / 4096;
      const float twiceX = x * x - y * y, twiceY = 2 * x * y, length = x * x + y * y;
      sumX[lane] += twiceX * twiceX - twiceY * twiceY;
      sumY[lane] += 2 * twiceX * twiceY;
      lengths[lane] += length * length;
    }
  }
  sum = {sumX, sumY, lengths};
}

constexpr int kCell = 32;           // pixels
constexpr float kLeastEven = 0.5f;  // of the edges in a cell; by camera

// Whether edges run nearly one way in both cells, which have one.
bool AreAlike(const MainWay& one, const MainWay& other) {
  constexpr double kMostTurn = 0.14;  // radians
  // Nearly the angle between both, whichever side of the symbol each tells.
  return std::abs(Cross(one.way, other.way) * Dot(one.way, other.way)) < kMostTurn;
}

// Takes all cells that go on as the first one out of the others, and tells where they lie.
Rectangle TakeEven(Raster<MainWay>& cells, Point first) {
  const MainWay main = cells.Row(first.y)[first.x];
  int left = first.x, right = first.x, top = first.y, bottom = first.y;
  std::vector<Point> open{first};
  while (!open.empty()) {
    const Point cell = open.back();
    open.pop_back();
    left = std::min(left, cell.x), right = std::max(right, cell.x);
    top = std::min(top, cell.y), bottom = std::max(bottom, cell.y);
    for (int y = std::max(cell.y - 1, 0); y < std::min(cell.y + 2, cells.Height()); ++y) {
      for (int x = std::max(cell.x - 1, 0); x < std::min(cell.x + 2, cells.Width()); ++x) {
        MainWay& next = cells.Row(y)[x];
        if (next.share < kLeastEven || !AreAlike(main, next)) continue;
        next.share = 0;
        open.push_back({x, y});
      }
    }
  }
  return FromEdges(left, top, right + 1, bottom + 1);
}

}  // namespace

MainWay FindMainWay(const GrayImage& image, const Rectangle& place) {
  constexpr int kMostRows = 100;  // tell enough
  const int step = place.height / kMostRows + 1;
  Sum sum;
  for (int y = place.y + 1; y + 1 < place.Bottom(); y += step) {
    const auto row = [&](int i) { return image.Row(i) + place.x; };
    AddGradients(row(y - 1), row(y), row(y + 1), place.width, sum);
  }
  const auto total = [](const auto& lanes) {
    return std::accumulate(lanes.begin(), lanes.end(), 0.0);
  };
  const double x = total(sum.x), y = total(sum.y);
  const double angle = std::atan2(y, x) / 4;
  return {{std::cos(angle), std::sin(angle)}, std::hypot(x, y) / (total(sum.lengths) + 1e-9)};
}

std::vector<Rectangle> FindEvenParts(const GrayImage& image, const Rectangle& place) {
  WorkLimit::Count(int64_t{place.width} * place.height);
  // What lies in these cells, in pixels, and so many more around them.
  const auto inside = [&](const Rectangle& box, int around) {
    const int left = place.x + box.x * kCell - around, top = place.y + box.y * kCell - around;
    return FromEdges(std::max(left, place.x), std::max(top, place.y),
                     std::min(left + box.width * kCell + 2 * around, place.Right()),
                     std::min(top + box.height * kCell + 2 * around, place.Bottom()));
  };
  Raster<MainWay> cells((place.width + kCell - 1) / kCell, (place.height + kCell - 1) / kCell,
                        kUnwritten);
  for (int y = 0; y < cells.Height(); ++y) {
    for (int x = 0; x < cells.Width(); ++x) {
      cells.Row(y)[x] = FindMainWay(image, inside({x, y, 1, 1}, 1));
    }
  }
  std::vector<Rectangle> parts;
  for (int y = 0; y < cells.Height(); ++y) {
    for (int x = 0; x < cells.Width(); ++x) {
      if (cells.Row(y)[x].share < kLeastEven) continue;
      const Rectangle even = TakeEven(cells, {x, y});
      // Single cells are so by chance.
      if (even.width * even.height > 1) parts.push_back(inside(even, kCell));
    }
  }
  return parts;
}

}  // namespace korvo::scanner
