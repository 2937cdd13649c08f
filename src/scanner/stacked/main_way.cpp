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

// How far edges turn from a way that they nearly run along, and from the one across it. Steep ones
// count for more.
struct Slants {
  using Lanes = std::array<float, Sum::kLanes>;
  Lanes along{}, alongTurn{}, across{}, acrossTurn{};
};

KORVO_VECTORIZED void AddSlants(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                const uint8_t* __restrict below, int count, float x, float y,
                                Slants& slants) {
  Slants::Lanes along = slants.along, alongTurn = slants.alongTurn;
  Slants::Lanes across = slants.across, acrossTurn = slants.acrossTurn;
  for (int first = 1; first + Sum::kLanes < count; first += Sum::kLanes) {
    for (int lane = 0; lane < Sum::kLanes; ++lane) {
      const int i = first + lane;
      const auto [right, down] = GradientAt(above + i, row + i, below + i);
      const float toRight = static_cast<float>(right) / 4096;
      const float toBelow = static_cast<float>(down) / 4096;
      const float with = toRight * x + toBelow * y, aside = toBelow * x - toRight * y;
      const float withSquare = with * with, asideSquare = aside * aside;
      const float product = with * aside;
      const float ifAlong = 4 * withSquare < asideSquare ? asideSquare : 0.0f;
      const float ifAcross = 4 * asideSquare < withSquare ? withSquare : 0.0f;
      along[lane] += ifAlong * asideSquare;
      alongTurn[lane] -= ifAlong * product;
      across[lane] += ifAcross * withSquare;
      acrossTurn[lane] += ifAcross * product;
    }
  }
  slants = {along, alongTurn, across, acrossTurn};
}

double Total(const std::array<float, Sum::kLanes>& lanes) {
  return std::accumulate(lanes.begin(), lanes.end(), 0.0);
}

// Some rows of a place tell enough.
template <typename Visit>
void VisitRows(const GrayImage& image, const Rectangle& place, Visit visit) {
  constexpr int kMostRows = 100;
  const int step = place.height / kMostRows + 1;
  for (int y = place.y + 1; y + 1 < place.Bottom(); y += step) {
    const auto row = [&](int i) { return image.Row(i) + place.x; };
    visit(row(y - 1), row(y), row(y + 1));
  }
}

}  // namespace

MainWay FindMainWay(const GrayImage& image, const Rectangle& place) {
  Sum sum;
  VisitRows(image, place, [&](const uint8_t* above, const uint8_t* row, const uint8_t* below) {
    AddGradients(above, row, below, place.width, sum);
  });
  const double x = Total(sum.x), y = Total(sum.y);
  const double angle = std::atan2(y, x) / 4;
  return {{std::cos(angle), std::sin(angle)}, std::hypot(x, y) / (Total(sum.lengths) + 1e-9)};
}

std::array<PointD, 2> FindBothWays(const GrayImage& image, const Rectangle& place, PointD way) {
  const float x = static_cast<float>(way.x), y = static_cast<float>(way.y);
  Slants slants;
  VisitRows(image, place, [&](const uint8_t* above, const uint8_t* row, const uint8_t* below) {
    AddSlants(above, row, below, place.width, x, y, slants);
  });
  const auto turn = [](PointD from, const Slants::Lanes& turns, const Slants::Lanes& all) {
    return Unit(from + Across(from) * (Total(turns) / (Total(all) + 1e-9)));
  };
  return {turn(way, slants.alongTurn, slants.along),
          turn(Across(way), slants.acrossTurn, slants.across)};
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
