#include "scanner/matrix/grid_sampler.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner {
namespace {

// So many modules at once, which the compiler must know to work on them side by side.
constexpr int kTogether = 8;

// Adds to each module of a row what it lacks to look, once blurred, as it is seen.
KORVO_VECTORIZED void AddMissing(const std::array<float, 9>& k, const FloatImage& seen,
                                 FloatImage& sharp, int y, float* __restrict missing) {
  const float *a = sharp.Row(y), *c = sharp.Row(y + 2), *here = seen.Row(y);
  float* b = sharp.Row(y + 1);
  for (int first = 0; first < seen.Width(); first += kTogether) {
    for (int x = first; x < first + kTogether; ++x) {
      missing[x] = here[x] - (k[0] * a[x] + k[1] * a[x + 1] + k[2] * a[x + 2] +  //
                              k[3] * b[x] + k[4] * b[x + 1] + k[5] * b[x + 2] +  //
                              k[6] * c[x] + k[7] * c[x + 1] + k[8] * c[x + 2]);
    }
  }
  for (int first = 0; first < seen.Width(); first += kTogether) {
    for (int x = first; x < first + kTogether; ++x) {
      b[x + 1] = std::min(std::max(b[x + 1] + missing[x], 0.0f), 1.0f);
    }
  }
}

// Where the middles of the modules in a row lie.
class PlacesOfRow {
 public:
  explicit PlacesOfRow(int modules) : x_(modules + 8), y_(modules + 8) {}

  void Fill(const ModuleGrid& grid, int first, float y) {
    const ModuleGrid::Line line(grid, y);
    for (int i = 0; i + 4 <= std::ssize(x_); i += 4) {
      const FourPlaces places = line.At(kFirstFour + (first + i + 0.5f));
      StoreFour(places.x, &x_[i]);
      StoreFour(places.y, &y_[i]);
    }
  }
  FourPlaces From(int module) const { return {LoadFour(&x_[module]), LoadFour(&y_[module])}; }

 private:
  std::vector<float> x_, y_;
};

}  // namespace

void ModuleBlur::LearnAll(const GrayImage& centres, const GrayImage& modules) {
  const int width = centres.Width(), height = centres.Height();
  // Of three modules above each other, and three such columns side by side.
  const auto column = [&](int x, int y) {
    const auto isLight = [&](int row) { return modules.GetPixel(x, row) >= ModuleGrid::kUnknown; };
    return isLight(y - 1) | isLight(y) << 3 | isLight(y + 1) << 6;
  };
  for (int y = 0; y < height; ++y) {
    unsigned light = column(-1, y) << 1 | column(0, y) << 2;
    for (int x = 0; x < width; ++x) {
      light = (light >> 1 & 0b011011011) | column(x + 1, y) << 2;
      Learn(light, centres.Row(y)[x]);
    }
  }
}

LeastSquares<10> ModuleBlur::Equations() const {
  // All places where some modules are light at least, whatever the others are.
  std::array<uint64_t, 512> seen = seen_;
  for (size_t bit = 1; bit < seen.size(); bit *= 2) {
    for (size_t from = 0; from < seen.size(); from += 2 * bit) {
      for (size_t i = from; i < from + bit; ++i) seen[i] += seen[i + bit];
    }
  }
  // A base for each module, and one for black.
  LeastSquares<10>::Sums sums{};
  for (size_t i = 0; i < 10; ++i) {
    const size_t light = 1 << i & 511;
    for (size_t j = i; j < 10; ++j) {
      sums[i][j] = static_cast<double>(seen[light | (1 << j & 511)] / kOne);
    }
    sums[i][10] = static_cast<double>(seen[light] % kOne);
  }
  return LeastSquares<10>(sums);
}

// Blurring the result should give what is seen: what is missing is added.
GrayImage ModuleBlur::Undo(const GrayImage& centres) const {
  const int width = centres.Width(), height = centres.Height();
  // Black, and so much more for each light one among a module and its neighbours.
  const auto solution = Equations().Solve(0.01);
  std::array<float, 9> k;
  std::copy_n(solution.begin(), 9, k.begin());
  const float black = static_cast<float>(solution[9]);
  const float whole = std::max(std::accumulate(k.begin(), k.end(), 0.0f), 1.0f);
  for (float& factor : k) factor /= whole;
  // 0 for black, 1 for white. There is a frame of paper around, and on the right whatever makes
  // rows full: white that no blur makes dark.
  const int full = (width + kTogether - 1) / kTogether * kTogether;
  FloatImage seen(full, height, 1e9f), sharp(full + 2, height + 2, 1), missing(full, 1);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float light = (centres.Row(y)[x] - black) / whole;
      seen.Row(y)[x] = light;
      sharp.Row(y + 1)[x + 1] = std::clamp(light, 0.0f, 1.0f);
    }
  }
  for (int round = 0; round < 12; ++round) {
    for (int y = 0; y < height; ++y) AddMissing(k, seen, sharp, y, missing.Row(0));
  }
  GrayImage result(width, height);
  for (int y = 0; y < height; ++y) {
    const float* row = sharp.Row(y + 1) + 1;
    for (int x = 0; x < width; ++x) result.Row(y)[x] = static_cast<uint8_t>(255 * row[x]);
  }
  return result;
}

namespace GridSampler {

GrayImage SampleCentres(const ModuleGrid& grid, const GrayImage& image, int edge) {
  // Of larger modules in pixels no more is seen by looking between these.
  constexpr float kAside = 0.2f, kLargeModule = 4;  // by photographs
  const int width = grid.Modules().width - 2 * edge, height = grid.Modules().height - 2 * edge;
  WorkLimit::Count(40 * int64_t{width} * height);  // and to decode them
  GrayImage centres(width, height);
  const FourSampler sampler(image);
  const auto between = [&](const FourPlaces& p) { return sampler.Bilinear(p); };
  const auto nearest = [&](const FourPlaces& p) { return sampler.Nearest(p); };
  const float right = static_cast<float>(image.Width()),
              bottom = static_cast<float>(image.Height());
  // Four modules at once, and perhaps some behind the last one.
  PlacesOfRow here(width), below(width);
  below.Fill(grid, edge, edge + 0.5f);
  for (int y = 0; y < height; ++y) {
    std::swap(here, below);
    below.Fill(grid, edge, edge + y + 1.5f);
    for (int x = 0; x < width; x += 4) {
      const FourPlaces p = here.From(x), next = here.From(x + 1), under = below.From(x);
      const FourFloats ux = kAside * (next.x - p.x), uy = kAside * (next.y - p.y);
      const FourFloats vx = kAside * (under.x - p.x), vy = kAside * (under.y - p.y);
      const auto mean = [&](auto pixels) {
        return (pixels(p) + pixels({p.x + ux + vx, p.y + uy + vy}) +
                pixels({p.x + ux - vx, p.y + uy - vy}) + pixels({p.x - ux + vx, p.y - uy + vy}) +
                pixels({p.x - ux - vx, p.y - uy - vy})) /
               5;
      };
      const FourFloats reach = Abs(ux) + Abs(uy) + Abs(vx) + Abs(vy), least = reach + 0.5f;
      const FourInts areLarge = (reach > 2 * kAside * kLargeModule) & (p.x >= least) &
                                (p.y >= least) & (p.x + least < right) & (p.y + least < bottom);
      const int large = BitsOf(areLarge);
      FourFloats means{};
      if (large != 0b1111) means = mean(between);
      if (large != 0) means = areLarge ? mean(nearest) : means;
      for (int i = 0; i < std::min(4, width - x); ++i) {
        centres.Row(y)[x + i] = static_cast<uint8_t>(means[i]);
      }
    }
  }
  return centres;
}

GrayImage Threshold(const GrayImage& centres) {
  constexpr int kAround = 4;  // modules to each side, in about the same light
  const int width = centres.Width(), height = centres.Height();
  // The middle between the dark modules' mean and that of the light ones. These are summed up with
  // their number, in multiples of kOne: all greys together are less.
  constexpr int kOne = 1 << 16;
  FloatImage allSums(width, height);
  IntImage light(width, height);
  WindowSums all(centres, kAround);
  for (int y = 0; y < height; ++y) {
    all.MoveToNextRow();
    const float *sums = all.Sums(), *areas = all.Areas();
    const uint8_t* row = centres.Row(y);
    int32_t* marks = light.Row(y);
    for (int x = 0; x < width; ++x) marks[x] = row[x] * areas[x] > sums[x] ? kOne + row[x] : 0;
    std::copy_n(sums, width, allSums.Row(y));
  }
  const auto [least, greatest] = std::ranges::minmax(centres.Data());
  // Where nothing stands out, small differences say little.
  const float leastContrast = (greatest - least) / 4.0f + 1;
  GrayImage modules(width, height);
  WindowSums lights(light, kAround);
  for (int y = 0; y < height; ++y) {
    lights.MoveToNextRow();
    const float *sums = allSums.Row(y), *areas = lights.Areas(), *lightSums = lights.Sums();
    const uint8_t* row = centres.Row(y);
    uint8_t* result = modules.Row(y);
    for (int x = 0; x < width; ++x) {
      const int sum = static_cast<int>(lightSums[x]);
      const float count = static_cast<float>(sum / kOne), values = static_cast<float>(sum % kOne);
      // Where all are equal, both means are the same.
      const float dark = std::max(areas[x] - count, 1.0f);
      const float lightMean = count > 0 ? values / count : sums[x] / areas[x];
      const float darkMean = (sums[x] - values) / dark;
      const float contrast = std::max(leastContrast, (lightMean - darkMean) / 2);
      const float value = (row[x] - (lightMean + darkMean) / 2) / contrast;
      result[x] = static_cast<uint8_t>(std::min(std::max(128 + 128 * value, 0.0f), 255.0f));
    }
  }
  return modules;
}

GrayImage ThresholdBlurred(const GrayImage& centres, const GrayImage& fixed, GrayImage modules) {
  WorkLimit::Count(80 * std::ssize(centres.Data()));
  // Each time fewer modules are mistaken, and the blur is better known.
  for (int round = 0; round < 3; ++round) {
    for (size_t i = 0; i < fixed.Data().size(); ++i) {
      const uint8_t module = fixed.Data()[i];
      if (module != ModuleGrid::kUnknown) modules.Data()[i] = module;
    }
    ModuleBlur blur;
    blur.LearnAll(centres, modules);
    modules = Threshold(blur.Undo(centres));
  }
  return modules;
}

bool AreAlike(const GrayImage& modules, const GrayImage& others) {
  const auto isLight = [](uint8_t module) { return module >= ModuleGrid::kUnknown; };
  return std::ranges::equal(modules.Data(), others.Data(), {}, isLight, isLight);
}

bool ArePlain(std::span<const uint8_t> modules) {
  const auto doubtful = std::ranges::count_if(
      modules, [](uint8_t module) { return std::abs(module - ModuleGrid::kUnknown) < 64; });
  return 50 * doubtful < std::ssize(modules);
}

}  // namespace GridSampler
}  // namespace korvo::scanner
