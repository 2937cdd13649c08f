#include "scanner/matrix/module_grid.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

#include "scanner/imaging/integral_image.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

// Between the middles of four pixels; beyond the picture its border goes on. What is not a number
// counts as 0: that takes std::max with the 0 first.
float Bilinear(const GrayImage& image, PointF p) {
  const float x = std::min(std::max(0.0f, p.x - 0.5f), static_cast<float>(image.Width() - 1));
  const float y = std::min(std::max(0.0f, p.y - 0.5f), static_cast<float>(image.Height() - 1));
  const int left = std::min(static_cast<int>(x), std::max(image.Width() - 2, 0));
  const int top = std::min(static_cast<int>(y), std::max(image.Height() - 2, 0));
  const int right = std::min(left + 1, image.Width() - 1);
  const uint8_t* upper = image.Row(top);
  const uint8_t* lower = image.Row(std::min(top + 1, image.Height() - 1));
  const float dx = x - left, dy = y - top;
  const float above = upper[left] + dx * (upper[right] - upper[left]);
  const float below = lower[left] + dx * (lower[right] - lower[left]);
  return above + dy * (below - above);
}

// How far the edge between two modules lies from where the grid has it, in modules, on the way from
// `first` to `last`, which lie at -kReach and kReach.
constexpr float kReach = 0.8f;

std::optional<float> FindEdge(const GrayImage& image, PointF first, PointF last, bool toLight) {
  constexpr int kSteps = 8;
  std::array<float, kSteps + 1> values;
  for (int i = 0; i <= kSteps; ++i) {
    const float t = static_cast<float>(i) / kSteps;
    const float value =
        Bilinear(image, {first.x + t * (last.x - first.x), first.y + t * (last.y - first.y)});
    values[i] = toLight ? value : 255 - value;
  }
  const auto [least, greatest] = std::ranges::minmax(values);
  if (greatest - least < 12) return std::nullopt;
  const float middle = (least + greatest) / 2;
  std::optional<float> nearest;
  for (int i = 0; i < kSteps; ++i) {
    if (values[i] > middle || values[i + 1] <= middle) continue;
    const float at = i + (middle - values[i]) / (values[i + 1] - values[i]);
    const float offset = (2 * at / kSteps - 1) * kReach;
    if (!nearest || std::abs(offset) < std::abs(*nearest)) nearest = offset;
  }
  return nearest;
}

constexpr double kRestraint = 0.1;

struct Edge {
  float x, y;    // of its middle, in modules
  bool upright;  // between two modules of a row, not of a column
  float offset = 0;
};

// Far off edges may be wrong ones.
double Weight(const Edge& edge) { return 1 / (1 + 9 * edge.offset * edge.offset); }

struct EdgeList {
  std::vector<Edge> found;
  int expected = 0;

  // Of the edges that are where the grid has them.
  float Share() const {
    const auto near =
        std::ranges::count_if(found, [](const Edge& edge) { return std::abs(edge.offset) < 0.3f; });
    return expected == 0 ? 0 : static_cast<float>(near) / expected;
  }
};

EdgeList FindEdges(const ModuleGrid& grid, const GrayImage& image, const GrayImage& pattern) {
  EdgeList edges;
  const auto look = [&](Edge edge, uint8_t before, uint8_t after) {
    const bool toLight = after > ModuleGrid::kUnknown;
    if (before == ModuleGrid::kUnknown || after == ModuleGrid::kUnknown) return;
    if ((before > ModuleGrid::kUnknown) == toLight) return;
    ++edges.expected;
    const float dx = edge.upright ? kReach : 0, dy = edge.upright ? 0 : kReach;
    const auto offset = FindEdge(image, grid.At(edge.x - dx, edge.y - dy),
                                 grid.At(edge.x + dx, edge.y + dy), toLight);
    if (!offset) return;
    edge.offset = *offset;
    edges.found.push_back(edge);
  };
  for (int y = 0; y < pattern.Height(); ++y) {
    const uint8_t* row = pattern.Row(y);
    for (int x = 1; x < pattern.Width(); ++x) {
      look({static_cast<float>(x), y + 0.5f, true}, row[x - 1], row[x]);
    }
    if (y == 0) continue;
    const uint8_t* above = pattern.Row(y - 1);
    for (int x = 0; x < pattern.Width(); ++x) {
      look({x + 0.5f, static_cast<float>(y), false}, above[x], row[x]);
    }
  }
  return edges;
}

PointQuad Outline(Size modules) {
  const float right = static_cast<float>(modules.width);
  const float bottom = static_cast<float>(modules.height);
  return {PointF{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
}

// Masks keep data from forming areas of one colour: something else lies there.
void DoubtPlainAreas(GrayImage& modules) {
  constexpr int kAround = 2;
  GrayImage light = modules;
  for (uint8_t& module : light.Data()) module = module >= ModuleGrid::kUnknown;
  const IntegralImage<uint8_t> lights(light);
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) {
      const auto [sum, area] = lights.SumAndArea(x, y, kAround);
      if (sum == 0) modules.Row(y)[x] = ModuleGrid::kUnknown - 1;
      if (sum == area) modules.Row(y)[x] = ModuleGrid::kUnknown;
    }
  }
}

}  // namespace

ModuleGrid::ModuleGrid(Size modules, const PointQuad& corners)
    : ModuleGrid(modules, Outline(modules), corners) {}

ModuleGrid::ModuleGrid(Size modules, const PointQuad& known, const PointQuad& image)
    : modules_(modules), transform_(Homography::FromQuads(known, image)) {}

PointF ModuleGrid::Normal(float x, float y) const {
  return {2 * x / modules_.width - 1, 2 * y / modules_.height - 1};
}

ModuleGrid::Terms ModuleGrid::TermsAt(PointF p) {
  const double x = p.x, y = p.y;
  const double xx = x * x, yy = y * y;
  return {1,      x,      y,       xx,         x * y,   yy,         xx * x, xx * y,
          x * yy, y * yy, xx * xx, xx * x * y, xx * yy, x * y * yy, yy * yy};
}

PointF ModuleGrid::At(float x, float y) const {
  if (!bent_) return transform_.MapPoint(PointF{x, y});
  const Terms terms = TermsAt(Normal(x, y));
  const double dx = std::inner_product(terms.begin(), terms.end(), bendX_.begin(), 0.0);
  const double dy = std::inner_product(terms.begin(), terms.end(), bendY_.begin(), 0.0);
  const auto [px, py] = transform_.Map(x + dx, y + dy);
  return {static_cast<float>(px), static_cast<float>(py)};
}

PointQuad ModuleGrid::Corners() const {
  PointQuad corners = Outline(modules_);
  for (PointF& corner : corners) corner = At(corner.x, corner.y);
  return corners;
}

GrayImage ModuleGrid::Sample(const GrayImage& image) const {
  GrayImage samples(modules_.width, modules_.height);
  for (int y = 0; y < modules_.height; ++y) {
    for (int x = 0; x < modules_.width; ++x) {
      constexpr float kAside = 0.2f;
      const PointF middle = At(x + 0.5f, y + 0.5f);
      const PointF right = At(x + 0.5f + kAside, y + 0.5f), below = At(x + 0.5f, y + 0.5f + kAside);
      const float ux = right.x - middle.x, uy = right.y - middle.y;
      const float vx = below.x - middle.x, vy = below.y - middle.y;
      const float sum = Bilinear(image, middle) +
                        Bilinear(image, {middle.x + ux + vx, middle.y + uy + vy}) +
                        Bilinear(image, {middle.x + ux - vx, middle.y + uy - vy}) +
                        Bilinear(image, {middle.x - ux + vx, middle.y - uy + vy}) +
                        Bilinear(image, {middle.x - ux - vx, middle.y - uy - vy});
      samples.Row(y)[x] = static_cast<uint8_t>(sum / 5 + 0.5f);
    }
  }
  return samples;
}

float ModuleGrid::Fit(const GrayImage& image, const GrayImage& pattern) {
  const EdgeList edges = FindEdges(*this, image, pattern);
  // A projective map near the identity has eight parameters, two of them shared by x and y.
  LeastSquares<8> equations;
  for (const Edge& edge : edges.found) {
    const auto [x, y] = Normal(edge.x, edge.y);
    if (edge.upright) {
      equations.Add({1, x, y, 0, 0, 0, x * x, x * y}, edge.offset, Weight(edge));
    } else {
      equations.Add({0, 0, 0, 1, x, y, x * y, y * y}, edge.offset, Weight(edge));
    }
  }
  const auto s = equations.Solve(kRestraint);
  const PointQuad outline = Outline(modules_);
  PointQuad corners;
  for (int i = 0; i < 4; ++i) {
    const auto [x, y] = Normal(outline[i].x, outline[i].y);
    const double common = s[6] * x + s[7] * y;
    corners[i] = At(static_cast<float>(outline[i].x + s[0] + s[1] * x + s[2] * y + common * x),
                    static_cast<float>(outline[i].y + s[3] + s[4] * x + s[5] * y + common * y));
  }
  transform_ = Homography::FromQuads(outline, corners);
  return edges.Share();
}

float ModuleGrid::Bend(const GrayImage& image, const GrayImage& pattern) {
  const EdgeList edges = FindEdges(*this, image, pattern);
  LeastSquares<kTerms> across, down;
  for (const Edge& edge : edges.found) {
    (edge.upright ? across : down).Add(TermsAt(Normal(edge.x, edge.y)), edge.offset, Weight(edge));
  }
  AddBend(across.Solve(kRestraint), down.Solve(kRestraint));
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

void ModuleGrid::AddBend(const Terms& x, const Terms& y) {
  for (int i = 0; i < kTerms; ++i) {
    bendX_[i] += x[i];
    bendY_[i] += y[i];
  }
  bent_ = true;
}

GrayImage Sharpen(const GrayImage& samples, float shared) {
  constexpr int kRounds = 12;
  const int width = samples.Width(), height = samples.Height();
  const float paper = *std::ranges::max_element(samples.Data());
  // With a frame of paper around. Blurring it should give the samples; what it lacks is added.
  FloatImage sharp(width + 2, height + 2, paper), across = sharp;
  for (int y = 0; y < height; ++y) std::copy_n(samples.Row(y), width, sharp.Row(y + 1) + 1);
  for (int round = 0; round < kRounds; ++round) {
    for (int y = 0; y < height + 2; ++y) {
      const float* row = sharp.Row(y);
      for (int x = 1; x <= width; ++x) {
        across.Row(y)[x] = row[x] + shared * (row[x - 1] + row[x + 1] - 2 * row[x]);
      }
    }
    for (int y = 1; y <= height; ++y) {
      const float *above = across.Row(y - 1), *row = across.Row(y), *below = across.Row(y + 1);
      const uint8_t* sample = samples.Row(y - 1);
      for (int x = 1; x <= width; ++x) {
        const float blurred = row[x] + shared * (above[x] + below[x] - 2 * row[x]);
        float& value = sharp.Row(y)[x];
        value = std::clamp(value + sample[x - 1] - blurred, 0.0f, 255.0f);
      }
    }
  }
  GrayImage result(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      result.Row(y)[x] = static_cast<uint8_t>(sharp.Row(y + 1)[x + 1]);
    }
  }
  return result;
}

GrayImage DecideModules(const GrayImage& samples) {
  constexpr int kAround = 4;
  const int width = samples.Width(), height = samples.Height();
  const IntegralImage<uint8_t> all(samples);
  // The middle between the dark modules' mean and that of the light ones.
  Raster<int32_t> lightValues(width, height), lightCounts(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint8_t value = samples.Row(y)[x];
      const bool light = value > all.Mean(x, y, kAround);
      lightCounts.Row(y)[x] = light;
      lightValues.Row(y)[x] = light ? value : 0;
    }
  }
  const IntegralImage<int32_t> values(lightValues), counts(lightCounts);
  const auto [least, greatest] = std::ranges::minmax(samples.Data());
  GrayImage modules(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const auto [sum, area] = all.SumAndArea(x, y, kAround);
      const float lightSum = values.SumAndArea(x, y, kAround).sum;
      const float light = counts.SumAndArea(x, y, kAround).sum;
      float threshold = sum / area;
      // Where nothing stands out, small differences say little.
      float contrast = (greatest - least) / 4.0f + 1;
      if (light > 0 && light < area) {
        const float lightMean = lightSum / light, darkMean = (sum - lightSum) / (area - light);
        threshold = (lightMean + darkMean) / 2;
        contrast = std::max(contrast, (lightMean - darkMean) / 2);
      }
      const float value = (samples.Row(y)[x] - threshold) / contrast;
      modules.Row(y)[x] = static_cast<uint8_t>(std::clamp(128 + 128 * value, 0.0f, 255.0f));
    }
  }
  DoubtPlainAreas(modules);
  return modules;
}

}  // namespace korvo::scanner
