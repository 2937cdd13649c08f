#include "scanner/matrix/module_grid.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <optional>
#include <vector>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

// On both sides of an edge between two modules it is sought this many modules away.
constexpr float kReach = 0.8f;

// How far the edge lies from the middle between `first` and `last`, in modules.
std::optional<float> EdgeScan(const GrayImage& image, PointF first, PointF last, bool toLight) {
  constexpr int kSteps = 8;
  const float dx = (last.x - first.x) / kSteps, dy = (last.y - first.y) / kSteps;
  std::array<float, kSteps + 1> values;
  const float black = toLight ? 0 : 255, sign = toLight ? 1 : -1;
  for (int i = 0; i < kSteps; i += 4) {
    const FourFloats steps = kFirstFour + static_cast<float>(i);
    StoreFour(black + sign * Bilinear(image, {first.x + steps * dx, first.y + steps * dy}),
              &values[i]);
  }
  values[kSteps] = black + sign * image.Bilinear(first.x + kSteps * dx, first.y + kSteps * dy);
  float least = values[0], greatest = least;
  for (const float value : values) {
    least = std::min(least, value);
    greatest = std::max(greatest, value);
  }
  if (greatest - least < 12) return std::nullopt;
  const float middle = (least + greatest) / 2;
  // One bit for each value.
  const int above = BitsOf(LoadFour(&values[0]) > middle) |
                    BitsOf(LoadFour(&values[4]) > middle) << 4 | (values[kSteps] > middle) << 8;
  std::optional<float> nearest;
  ForEachBit(~above & above >> 1, 0, [&](int i) {
    const float at = i + (middle - values[i]) / (values[i + 1] - values[i]);
    const float offset = (2 * at / kSteps - 1) * kReach;
    if (!nearest || std::abs(offset) < std::abs(*nearest)) nearest = offset;
  });
  return nearest;
}

constexpr double kRestraint = 0.1;

struct EdgeSample {
  float x, y;    // of its middle, in modules
  bool upright;  // between two modules of a row, not of a column
  float offset;  // from where the grid has it

  // Far off edges may be wrong ones.
  double Weight() const { return 1 / (1 + 9 * offset * offset); }
};

struct EdgeList {
  std::vector<EdgeSample> found;
  int expected = 0;

  // Of the edges that are where the grid has them.
  float Share() const {
    const auto near = std::ranges::count_if(
        found, [](const EdgeSample& edge) { return std::abs(edge.offset) < 0.3f; });
    return expected == 0 ? 0 : static_cast<float>(near) / expected;
  }
};

// Tells for each place of two rows whether one is light there and the other dark.
KORVO_VECTORIZED void Compare(const uint8_t* __restrict before, const uint8_t* __restrict after,
                              uint8_t* __restrict differ, int count) {
  for (int i = 0; i < count; ++i) {
    const uint8_t a = before[i], b = after[i];
    differ[i] = (a != ModuleGrid::kUnknown) & (b != ModuleGrid::kUnknown) &
                ((a > ModuleGrid::kUnknown) != (b > ModuleGrid::kUnknown));
  }
}

EdgeList FindEdges(const ModuleGrid& grid, const GrayImage& image, const GrayImage& pattern) {
  EdgeList edges;
  const auto look = [&](EdgeSample edge, PointF first, PointF last, uint8_t after) {
    ++edges.expected;
    const auto offset = EdgeScan(image, first, last, after > ModuleGrid::kUnknown);
    if (!offset) return;
    edge.offset = *offset;
    edges.found.push_back(edge);
  };
  const int width = pattern.Width(), height = pattern.Height();
  // The paper around is light.
  std::vector<uint8_t> above(width + 2, ModuleGrid::kLight), row = above, differ(width + 1);
  const auto forEachEdge = [&](const uint8_t* before, const uint8_t* after, int count, auto visit) {
    Compare(before, after, differ.data(), count);
    const uint8_t *first = differ.data(), *end = first + count;
    const auto next = [&](const uint8_t* i) {
      return static_cast<const uint8_t*>(std::memchr(i, 1, end - i));
    };
    for (const uint8_t* i = next(first); i; i = next(i + 1)) visit(static_cast<int>(i - first));
  };
  for (int y = 0; y <= height; ++y) {
    above.swap(row);
    // Many rows have no edge: they need no lines.
    std::optional<ModuleGrid::Line> middle, upper, lower;
    if (y < height) {
      std::copy_n(pattern.Row(y), width, row.begin() + 1);
      forEachEdge(&row[0], &row[1], width + 1, [&](int x) {
        if (!middle) middle.emplace(grid, y + 0.5f);
        look({static_cast<float>(x), y + 0.5f, true, 0}, middle->At(x - kReach),
             middle->At(x + kReach), row[x + 1]);
      });
    } else {
      std::ranges::fill(row, ModuleGrid::kLight);
    }
    forEachEdge(&above[1], &row[1], width, [&](int x) {
      if (!upper) upper.emplace(grid, y - kReach), lower.emplace(grid, y + kReach);
      look({x + 0.5f, static_cast<float>(y), false, 0}, upper->At(x + 0.5f), lower->At(x + 0.5f),
           row[x + 1]);
    });
  }
  WorkLimit::Count(100 * int64_t{edges.expected});
  return edges;
}

PointQuad Outline(Size modules) {
  const float right = static_cast<float>(modules.width);
  const float bottom = static_cast<float>(modules.height);
  return {PointF{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
}

}  // namespace

ModuleGrid::ModuleGrid(Size modules, const PointQuad& corners)
    : ModuleGrid(modules, Outline(modules), corners) {}

ModuleGrid::ModuleGrid(Size modules, const PointQuad& known, const PointQuad& image)
    : modules_(modules) {
  MapTo(known, image);
}

void ModuleGrid::MapTo(const PointQuad& known, const PointQuad& image) {
  std::ranges::copy(Homography::FromQuads(known, image).Matrix(), projection_.begin());
}

PointF ModuleGrid::Normal(float x, float y) const {
  return {2 * x / modules_.width - 1, 2 * y / modules_.height - 1};
}

ModuleGrid::Terms ModuleGrid::TermsAt(PointF p) {
  const double x = p.x, y = p.y;
  const double xx = x * x, yy = y * y;
  return {1,      x,      y,       xx,         x * y,   yy,         xx * x, xx * y,
          x * yy, y * yy, xx * xx, xx * x * y, xx * yy, x * y * yy, yy * yy};
}

ModuleGrid::Line::Line(const ModuleGrid& grid, float y)
    : y_(y),
      scale_(2.0f / grid.modules_.width),
      isBent_(grid.isBent_),
      projection_(grid.projection_) {
  if (!grid.foldsX_.IsEmpty()) folds_ = Folds{{grid.foldsX_, y}, {grid.foldsY_, y}};
  if (!isBent_) return;
  const double n = grid.Normal(0, y).y;
  // The terms of TermsAt, by their power of x.
  const auto along = [&](const Terms& t) {
    return Polynomial{static_cast<float>(t[0] + n * (t[2] + n * (t[5] + n * (t[9] + n * t[14])))),
                      static_cast<float>(t[1] + n * (t[4] + n * (t[8] + n * t[13]))),
                      static_cast<float>(t[3] + n * (t[7] + n * t[12])),
                      static_cast<float>(t[6] + n * t[11]), static_cast<float>(t[10])};
  };
  bendX_ = along(grid.bendX_);
  bendY_ = along(grid.bendY_);
}

FourPlaces ModuleGrid::At(FourFloats x, FourFloats y) const {
  if (!isBent_) return Project(projection_, x, y);
  for (int i = 0; i < 4; ++i) {
    const PointF place = At(x[i], y[i]);
    x[i] = place.x;
    y[i] = place.y;
  }
  return {x, y};
}

PointQuad ModuleGrid::Corners() const {
  PointQuad corners = Outline(modules_);
  for (PointF& corner : corners) corner = At(corner.x, corner.y);
  return corners;
}

float ModuleGrid::Fit(const GrayImage& image, const GrayImage& pattern) {
  const EdgeList edges = FindEdges(*this, image, pattern);
  // A projective map near the identity has eight parameters, two of them shared by x and y: what
  // they add is in proportion to the sides.
  const double aspect = static_cast<double>(modules_.height) / modules_.width;
  LeastSquares<8> equations;
  for (const EdgeSample& edge : edges.found) {
    const auto [x, y] = Normal(edge.x, edge.y);
    if (edge.upright) {
      equations.Add({1, x, y, 0, 0, 0, x * x, x * y}, edge.offset, edge.Weight());
    } else {
      equations.Add({0, 0, 0, 1, x, y, aspect * x * y, aspect * y * y}, edge.offset, edge.Weight());
    }
  }
  const auto s = equations.Solve(kRestraint);
  const PointQuad outline = Outline(modules_);
  PointQuad corners;
  for (int i = 0; i < 4; ++i) {
    const auto [x, y] = Normal(outline[i].x, outline[i].y);
    const double common = s[6] * x + s[7] * y;
    corners[i] =
        At(static_cast<float>(outline[i].x + s[0] + s[1] * x + s[2] * y + common * x),
           static_cast<float>(outline[i].y + s[3] + s[4] * x + s[5] * y + aspect * common * y));
  }
  MapTo(outline, corners);
  return edges.Share();
}

float ModuleGrid::Bend(const GrayImage& image, const GrayImage& pattern) {
  const EdgeList edges = FindEdges(*this, image, pattern);
  WorkLimit::Count(2000 + 50 * std::ssize(edges.found));
  LeastSquares<kTerms> across, down;
  for (const EdgeSample& edge : edges.found) {
    (edge.upright ? across : down).Add(TermsAt(Normal(edge.x, edge.y)), edge.offset, edge.Weight());
  }
  const Terms x = across.Solve(kRestraint), y = down.Solve(kRestraint);
  AddBend(x, y);
  std::vector<ShiftField::Shift> restX, restY;
  for (const EdgeSample& edge : edges.found) {
    const Terms terms = TermsAt(Normal(edge.x, edge.y));
    const Terms& bend = edge.upright ? x : y;
    const double bent = std::inner_product(terms.begin(), terms.end(), bend.begin(), 0.0);
    (edge.upright ? restX : restY)
        .push_back({edge.x, edge.y, static_cast<float>(edge.offset - bent),
                    static_cast<float>(edge.Weight())});
  }
  foldsX_.Add(modules_, restX);
  foldsY_.Add(modules_, restY);
  return edges.Share();
}

void ModuleGrid::Bend(std::span<const Shift> shifts) {
  LeastSquares<kTerms> across, down;
  for (const auto& [place, offset] : shifts) {
    const Terms terms = TermsAt(Normal(place.x, place.y));
    across.Add(terms, offset.x);
    down.Add(terms, offset.y);
  }
  AddBend(across.Solve(kRestraint), down.Solve(kRestraint));
}

void ModuleGrid::BendSides(PointF offset) {
  const double x = offset.x, y = offset.y;
  AddBend({x, 0, 0, 0, 0, -x}, {y, 0, 0, -y});
}

void ModuleGrid::AddBend(const Terms& x, const Terms& y) {
  for (int i = 0; i < kTerms; ++i) {
    bendX_[i] += x[i];
    bendY_[i] += y[i];
  }
  isBent_ = true;
}

}  // namespace korvo::scanner
