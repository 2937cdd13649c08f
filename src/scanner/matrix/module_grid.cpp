/*
 * Maps places in a symbol, counted in modules, to the picture and corrects this map by the edges
 * seen there. FindEdges lists where neighbouring modules of a pattern differ, and EdgeScanner
 * measures, four at once, how far from there the picture has its edge. Fit turns these offsets
 * into a new projective map, while Bend adds a polynomial of fourth degree and local folds. Both
 * return the share of edges that were in place before the correction.
 */
#include "scanner/matrix/module_grid.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <optional>
#include <vector>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

// On both sides of an edge between two modules it is sought this many modules away.
constexpr float kReach = 0.8f;

constexpr double kRestraint = 0.1;  // keeps the grid still where few edges are seen

struct EdgeSample {
  float x, y;    // of its middle, in modules
  bool upright;  // between two modules of a row, not of a column
  // Positive towards greater x or y. The weight falls from 1 at no offset to one half at a third
  // of a module and 0.15 at 0.8, the farthest sought.
  float offset;  // from where the grid has it

  // Far off edges may be wrong ones.
  double Weight() const { return 1 / (1 + 9 * offset * offset); }
};

struct EdgeList {
  std::vector<EdgeSample> found;
  int expected = 0;

  // Of the edges that are where the grid has them.
  float Share() const {
    // Edges that were not seen still count in `expected` and so lower the share.
    const auto near = std::ranges::count_if(
        found, [](const EdgeSample& edge) { return std::abs(edge.offset) < 0.3f; });
    return expected == 0 ? 0 : static_cast<float>(near) / expected;
  }
};

// Looks for edges between modules, four at once.
class EdgeScanner {
 public:
  EdgeScanner(const GrayImage& image, EdgeList& edges) : sampler_(image), edges_(edges) {}

  // One between `first` and `last`, which are equally far from where the grid has it.
  void Add(const EdgeSample& edge, PointF first, PointF last, bool toLight) {
    ++edges_.expected;
    // Those behind it are looked at, too, where there are no more.
    for (int i = count_; i < 4; ++i) {
      first_[0][i] = first.x, first_[1][i] = first.y;
      last_[0][i] = last.x, last_[1][i] = last.y;
    }
    toLight_[count_] = toLight ? 1 : -1;
    waiting_[count_++] = edge;
    if (count_ == 4) Finish();
  }
  // Call it once all were added.
  void Finish() {
    if (count_ == 0) return;
    constexpr int kSteps = 8;
    constexpr float kLeastContrast = 12;  // grey levels
    const FourPlaces first{LoadFour(first_[0].data()), LoadFour(first_[1].data())};
    const FourPlaces last{LoadFour(last_[0].data()), LoadFour(last_[1].data())};
    // Turns the grey values round where the edge goes from light to dark, so that the edge sought
    // rises in all four and one search fits them.
    const FourFloats sign = LoadFour(toLight_.data()),
                     black = sign < 0 ? FourFloats{} + 255 : FourFloats{};
    const FourFloats dx = (last.x - first.x) / kSteps, dy = (last.y - first.y) / kSteps;
    std::array<FourFloats, kSteps + 1> values;
    for (int i = 0; i <= kSteps; ++i) {
      const float step = static_cast<float>(i);
      values[i] = black + sign * sampler_.Bilinear({first.x + step * dx, first.y + step * dy});
    }
    FourFloats least = values[0], greatest = least;
    for (const FourFloats& value : values) {
      least = value < least ? value : least;
      greatest = value > greatest ? value : greatest;
    }
    const FourFloats middle = (least + greatest) / 2;
    constexpr float kNone = 9;  // farther than any
    FourFloats nearest = FourFloats{} + kNone;
    for (int i = 0; i < kSteps; ++i) {
      // Where the line between two values crosses the middle, in steps. With values[4] = 90,
      // values[5] = 130 and a middle of 100, this is 4.25, and the offset is (8.5 / 8 - 1) * 0.8 =
      // 0.05. Equal values divide by zero, but isNearer refuses them.
      const FourFloats at =
          static_cast<float>(i) + (middle - values[i]) / (values[i + 1] - values[i]);
      const FourFloats offset = (2 * at / kSteps - 1) * kReach;
      // Falling slopes are passed over, and of several rising ones the nearest to the expected
      // place wins.
      const FourInts isNearer =
          (values[i] <= middle) & (values[i + 1] > middle) & (Abs(offset) < Abs(nearest));
      nearest = isNearer ? offset : nearest;
    }
    const int areSeen = BitsOf((greatest - least >= kLeastContrast) & (nearest != kNone));
    for (int i = 0; i < count_; ++i) {
      if (!(areSeen >> i & 1)) continue;
      waiting_[i].offset = nearest[i];
      edges_.found.push_back(waiting_[i]);
    }
    count_ = 0;
  }

 private:
  const FourSampler sampler_;
  EdgeList& edges_;
  int count_ = 0;
  std::array<EdgeSample, 4> waiting_;
  std::array<std::array<float, 4>, 2> first_, last_;  // all x, all y
  std::array<float, 4> toLight_{};
};

// Tells for each place of two rows whether one is light there and the other dark.
KORVO_VECTORIZED void Compare(const uint8_t* __restrict before, const uint8_t* __restrict after,
                              uint8_t* __restrict differ, int count) {
  // Writes 1 or 0, and FindEdges searches for that very 1 with memchr. Unknown modules make no
  // edge with anything.
  for (int i = 0; i < count; ++i) {
    const uint8_t a = before[i], b = after[i];
    differ[i] = (a != ModuleGrid::kUnknown) & (b != ModuleGrid::kUnknown) &
                ((a > ModuleGrid::kUnknown) != (b > ModuleGrid::kUnknown));
  }
}

EdgeList FindEdges(const ModuleGrid& grid, const GrayImage& image, const GrayImage& pattern) {
  EdgeList edges;
  EdgeScanner scanner(image, edges);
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
  // One turn beyond the last row compares it with the paper below.
  for (int y = 0; y <= height; ++y) {
    above.swap(row);
    // Many rows have no edge: they need no lines.
    std::optional<ModuleGrid::Line> middle, upper, lower;
    if (y < height) {
      std::copy_n(pattern.Row(y), width, row.begin() + 1);
      // The light frame shifts the modules by one: row[x] is module x - 1, so a difference at x is
      // the edge at coordinate x, and row[x + 1] is the module to its right.
      forEachEdge(&row[0], &row[1], width + 1, [&](int x) {
        if (!middle) middle.emplace(grid, y + 0.5f);
        scanner.Add({static_cast<float>(x), y + 0.5f, true, 0}, middle->At(x - kReach),
                    middle->At(x + kReach), row[x + 1] > ModuleGrid::kUnknown);
      });
    } else {
      std::ranges::fill(row, ModuleGrid::kLight);
    }
    forEachEdge(&above[1], &row[1], width, [&](int x) {
      if (!upper) upper.emplace(grid, y - kReach), lower.emplace(grid, y + kReach);
      scanner.Add({x + 0.5f, static_cast<float>(y), false, 0}, upper->At(x + 0.5f),
                  lower->At(x + 0.5f), row[x + 1] > ModuleGrid::kUnknown);
    });
  }
  // Up to three edges may still be waiting for a full batch.
  scanner.Finish();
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

// Runs from -1 to 1 across the symbol, which keeps the powers in TermsAt within the same range
// whatever the number of modules.
PointF ModuleGrid::Normal(float x, float y) const {
  return {2 * x / modules_.width - 1, 2 * y / modules_.height - 1};
}

// Other code relies on the order of these fifteen terms: Line picks them by index, and BendSides
// sets 0, 3 and 5.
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
    // With y fixed, fifteen terms shrink to five factors. t[0], t[2], t[5], t[9] and t[14] hold no
    // x, so they make up the first one, summed from the highest power of y inwards.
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

float ModuleGrid::ShareOfEdges(const GrayImage& image, const GrayImage& pattern) const {
  return FindEdges(*this, image, pattern).Share();
}

// Shifts, stretches and tilts the grid by the offsets of the edges. The share returned is that of
// the grid before the move; ShareOfEdges tells how well the new one fits.
float ModuleGrid::Fit(const GrayImage& image, const GrayImage& pattern) {
  const EdgeList edges = FindEdges(*this, image, pattern);
  // A projective map near the identity has eight parameters, two of them shared by x and y: what
  // they add is in proportion to the sides.
  const double aspect = static_cast<double>(modules_.height) / modules_.width;
  LeastSquares<8> equations;
  for (const EdgeSample& edge : edges.found) {
    const auto [x, y] = Normal(edge.x, edge.y);
    if (edge.upright) {
      // An edge between modules of a row tells of a shift in x alone, and one in a column of a
      // shift in y. Each kind has three unknowns of its own, and both help to find the two they
      // share.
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
    // Goes through the old map, so all four corners have to be ready before MapTo replaces it.
    corners[i] =
        At(static_cast<float>(outline[i].x + s[0] + s[1] * x + s[2] * y + common * x),
           static_cast<float>(outline[i].y + s[3] + s[4] * x + s[5] * y + aspect * common * y));
  }
  MapTo(outline, corners);
  return edges.Share();
}

// The smooth polynomial is fitted first, and what it leaves of each offset goes to the folds.
// Offsets are measured from the grid as already bent, so the results add to earlier ones.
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

// Takes offsets that are already known, and fits the polynomial alone, without folds.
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
  // The shift in x is greatest at half the height and 0 at the upper and lower side, and the one
  // in y likewise between left and right, so the corners stay. With offset.x = 2, rows move by 2
  // at half the height and by 1.5 at a quarter of it.
  AddBend({x, 0, 0, 0, 0, -x}, {y, 0, 0, -y});
}

// The shifts are linear in these factors, so adding the factors adds the bends. isBent_ makes At
// and Line take them into account.
void ModuleGrid::AddBend(const Terms& x, const Terms& y) {
  for (int i = 0; i < kTerms; ++i) {
    bendX_[i] += x[i];
    bendY_[i] += y[i];
  }
  isBent_ = true;
}

}  // namespace korvo::scanner
