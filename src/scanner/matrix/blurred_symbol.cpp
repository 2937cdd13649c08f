#include "scanner/matrix/blurred_symbol.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/matrix/grid_sampler.h"

namespace korvo::scanner::BlurredSymbol {
namespace {

constexpr int kReach = 2;  // modules that the colour of one spreads to, on each side
constexpr int kSpan = 2 * kReach + 1;

// How much of the light at a place comes from each of the modules around it, along one axis.
class Spread {
 public:
  using Shares = std::array<float, kSpan>;

  // `blur` is the lens's, `pixel` the width of a pixel, both in modules.
  Spread(float blur, float pixel) {
    const float half = pixel / 2;
    const auto bell = [&](float x) { return Bell(x / blur); };
    // A module is what lies below its right edge but not below its left one; the same for a pixel.
    const auto across = [&](float left, auto below) {
      return (below(left + 1 + half) - below(left + 1 - half) - below(left + half) +
              below(left - half)) /
             pixel;
    };
    for (int i = 0; i <= kPlaces; ++i) {
      const float place = static_cast<float>(i) / kPlaces - 0.5f;
      for (int k = 0; k < kSpan; ++k) {
        const float left = k - kReach - place - 0.5f;
        shares_[i][k] = across(left, [&](float x) { return x * Below(x / blur) + blur * bell(x); });
        slopes_[i][k] = -across(left, [&](float x) { return Below(x / blur); });
      }
    }
  }

  // `place` lies from -0.5 to 0.5 around the middle of a module.
  const Shares& At(float place) const { return shares_[Index(place)]; }
  // How the shares change to the right of it.
  const Shares& SlopesAt(float place) const { return slopes_[Index(place)]; }

 private:
  static constexpr int kPlaces = 32;

  // The normal distribution.
  static float Bell(float x) {
    return std::exp(-x * x / 2) * std::numbers::inv_sqrtpi_v<float> / std::numbers::sqrt2_v<float>;
  }
  static float Below(float x) { return std::erfc(-x / std::numbers::sqrt2_v<float>) / 2; }
  static int Index(float place) { return static_cast<int>((place + 0.5f) * kPlaces + 0.5f); }

  std::array<Shares, kPlaces + 1> shares_, slopes_;
};

// A pixel of the picture.
struct Sample {
  int module = 0;      // that it lies in
  float x = 0, y = 0;  // from the middle of the module
  float u = 0, v = 0;  // in the symbol, from -1 to 1
  float value = 0;
};

// Of a large symbol's, for what is the same all over it.
constexpr size_t kEnoughSamples = 2000;

// The symbol as it is believed to be, beside its picture.
class Drawing {
 public:
  // Modules around the symbol that are drawn, too: one is looked for, and blur reaches two further
  // from there, and two from these.
  static constexpr int kMargin = 1 + 2 * kReach;

  explicit Drawing(const GrayImage& modules)
      : width_(modules.Width() + 2 * kMargin),
        light_(width_, modules.Height() + 2 * kMargin, 1.0f) {
    for (int y = 0; y < modules.Height(); ++y) {
      for (int x = 0; x < modules.Width(); ++x) {
        light_.Data()[At(x, y)] = modules.Row(y)[x] / 255.0f;
      }
    }
  }

  int At(int x, int y) const { return (y + kMargin) * width_ + x + kMargin; }
  float& Light(int module) { return light_.Data()[module]; }
  float Light(int module) const { return light_.Data()[module]; }
  int Width() const { return width_; }

  // Visits the modules whose colour shows at a sample, with their shares.
  template <typename Visit>
  void ForEachShare(const Sample& sample, const Spread::Shares& across, const Spread::Shares& down,
                    Visit visit) const {
    int module = sample.module - kReach * width_ - kReach;
    for (int j = 0; j < kSpan; ++j, module += width_) {
      for (int i = 0; i < kSpan; ++i) visit(module + i, across[i] * down[j]);
    }
  }
  float Draw(const Sample& sample, const Spread::Shares& across, const Spread::Shares& down) const {
    float sum = 0;
    ForEachShare(sample, across, down,
                 [&](int module, float share) { sum += share * Light(module); });
    return sum;
  }

 private:
  int width_;
  FloatImage light_;  // of each module, from 0 to 1
};

// How wide a pixel is in modules.
float PixelWidth(const ModuleGrid& grid) {
  const float x = grid.Modules().width / 2.0f, y = grid.Modules().height / 2.0f;
  const PointF middle = grid.At(x, y), right = grid.At(x + 1, y), below = grid.At(x, y + 1);
  const PointF u{right.x - middle.x, right.y - middle.y}, v{below.x - middle.x, below.y - middle.y};
  return 1 / std::sqrt(std::max(std::abs(u.x * v.y - u.y * v.x), 0.01f));
}

// Where a module lies in the picture: its middle, and its sides.
struct Cell {
  PointF middle, u, v;
};

// Adds the pixels of a module. `common` says what they share.
void AddSamples(const GrayImage& image, const Cell& cell, Size modules, const Sample& common,
                std::vector<Sample>& samples) {
  const auto& [middle, u, v] = cell;
  const float area = u.x * v.y - u.y * v.x;
  if (!(std::abs(area) > 0.25f)) return;
  const int step = std::max(1, ToInt(std::sqrt(std::abs(area)) / 3));  // nine tell enough
  const float reachX = (std::abs(u.x) + std::abs(v.x)) / 2;
  const float reachY = (std::abs(u.y) + std::abs(v.y)) / 2;
  const int left = std::max(0, ToInt(middle.x - reachX));
  const int top = std::max(0, ToInt(middle.y - reachY));
  const int right = std::min(ToInt(middle.x + reachX), image.Width() - 1);
  const int bottom = std::min(ToInt(middle.y + reachY), image.Height() - 1);
  for (int y = top; y <= bottom; y += step) {
    for (int x = left; x <= right; x += step) {
      const float dx = FromMiddles(static_cast<float>(x)) - middle.x;
      const float dy = FromMiddles(static_cast<float>(y)) - middle.y;
      Sample sample = common;
      sample.x = (dx * v.y - dy * v.x) / area;
      sample.y = (dy * u.x - dx * u.y) / area;
      if (std::max(std::abs(sample.x), std::abs(sample.y)) > 0.5f) continue;
      sample.u += 2 * sample.x / modules.width;
      sample.v += 2 * sample.y / modules.height;
      sample.value = image.Row(y)[x];
      samples.push_back(sample);
    }
  }
}

// The pixels of the modules that `isWanted` names, which may lie one beside the symbol.
template <typename IsWanted>
std::vector<Sample> CollectSamples(const ModuleGrid& grid, const GrayImage& image,
                                   const Drawing& drawing, IsWanted isWanted) {
  const Size modules = grid.Modules();
  std::vector<Sample> samples;
  for (int row = -1; row <= modules.height; ++row) {
    const float y = row + 0.5f;
    const ModuleGrid::Line above(grid, y - 1), line(grid, y), below(grid, y + 1);
    for (int column = -1; column <= modules.width; ++column) {
      if (!isWanted(column, row)) continue;
      const float x = column + 0.5f;
      const PointF left = line.At(x - 1), right = line.At(x + 1);
      const PointF top = above.At(x), bottom = below.At(x);
      const Cell cell{line.At(x),
                      {(right.x - left.x) / 2, (right.y - left.y) / 2},
                      {(bottom.x - top.x) / 2, (bottom.y - top.y) / 2}};
      const Sample common{.module = drawing.At(column, row),
                          .u = 2 * x / modules.width - 1,
                          .v = 2 * y / modules.height - 1};
      AddSamples(image, cell, modules, common, samples);
    }
  }
  return samples;
}

// How the values of the picture follow from those of the drawing.
struct Likeness {
  double contrast = 0;
  double share = 0;  // of the picture's variance

  Likeness(const Drawing& drawing, std::span<const Sample> samples, const Spread& spread) {
    double count = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
    for (size_t i = 0; i < samples.size(); i += 1 + samples.size() / kEnoughSamples) {
      const Sample& sample = samples[i];
      const double drawn = drawing.Draw(sample, spread.At(sample.x), spread.At(sample.y));
      const double seen = sample.value;
      ++count, x += drawn, y += seen, xx += drawn * drawn, xy += drawn * seen, yy += seen * seen;
    }
    xx -= x * x / count, xy -= x * y / count, yy -= y * y / count;
    if (!(xx > 0 && yy > 0 && xy > 0)) return;
    contrast = xy / xx;
    share = xy * xy / (xx * yy);
  }
};

// Knows how blurred a picture is, better each time that it looks.
class Blur {
 public:
  explicit Blur(float pixel) : pixel_(pixel) {}

  Spread Measure(const Drawing& drawing, std::span<const Sample> samples) {
    Spread best(blur_, pixel_);
    double most = Likeness(drawing, samples, best).share;
    const float middle = blur_;
    for (int i = -tries_; i <= tries_; ++i) {
      const float blur = middle + i * step_;
      if (i == 0 || blur < kLeast || blur > kMost) continue;
      const Spread spread(blur, pixel_);
      const double share = Likeness(drawing, samples, spread).share;
      if (share <= most) continue;
      most = share;
      best = spread;
      blur_ = blur;
    }
    tries_ = 1;
    step_ = std::max(step_ / 2, 0.04f);
    return best;
  }

 private:
  static constexpr float kLeast = 0.05f, kMost = 1.1f;
  float pixel_, blur_ = 0.5f, step_ = 0.15f;
  int tries_ = 4;
};

// The drawing is moved by what makes up best for the difference: a projective map near the
// identity. False where the picture shows nothing like it.
bool Move(ModuleGrid& grid, const Drawing& drawing, std::span<const Sample> samples,
          const Spread& spread, double contrast) {
  // The less is seen, the less the symbol's tilt can be told.
  constexpr double kTilt = 0.01, kRestraint = 1;
  LeastSquares<12> equations;
  for (const Sample& sample : samples) {
    const auto &across = spread.At(sample.x), &down = spread.At(sample.y);
    const double light = drawing.Draw(sample, across, down);
    const double dx = contrast * drawing.Draw(sample, spread.SlopesAt(sample.x), down);
    const double dy = contrast * drawing.Draw(sample, across, spread.SlopesAt(sample.y));
    const double u = sample.u, v = sample.v, tilt = kTilt * (dx * u + dy * v);
    equations.Add({1, u, v, light, dx, dx * u, dx * v, dy, dy * u, dy * v, tilt * u, tilt * v},
                  sample.value);
  }
  const auto s = equations.Solve(kRestraint);
  const Size modules = grid.Modules();
  PointQuad corners;
  for (int i = 0; i < 4; ++i) {
    const double u = i == 1 || i == 2 ? 1 : -1, v = i >= 2 ? 1 : -1;
    const double tilt = kTilt * (s[10] * u + s[11] * v);
    const double dx = s[4] + s[5] * u + s[6] * v + tilt * u;
    const double dy = s[7] + s[8] * u + s[9] * v + tilt * v;
    if (!(std::hypot(dx, dy) < modules.width / 4.0)) return false;
    corners[i] = grid.At(static_cast<float>((u + 1) / 2 * modules.width - dx),
                         static_cast<float>((v + 1) / 2 * modules.height - dy));
  }
  grid = ModuleGrid(modules, corners);
  return true;
}

// Looks for the modules that make the drawing most like the picture.
class ModuleSearch {
 public:
  // `open` names the modules that are not known, in order.
  ModuleSearch(Drawing& drawing, std::span<const Sample> samples, std::vector<int> open)
      : drawing_(drawing), samples_(samples), open_(std::move(open)), modules_(open_.back() + 1) {}

  void Run(const Spread& spread) {
    constexpr int kRounds = 10, kSweeps = 10;
    constexpr float kStill = 0.003f;  // of a module's light, on average
    Prepare(spread);
    // Between dark and light at first, so that no module is decided before its neighbours.
    for (int round = 0; round < kRounds; ++round) {
      MeasureLight(spread);
      int sweep = 0;
      while (sweep < kSweeps && Relax() > kStill) ++sweep;
      if (sweep == 0) break;
    }
    for (const int module : open_) drawing_.Light(module) = drawing_.Light(module) >= 0.5f;
    MeasureLight(spread);
    for (int sweep = 0; sweep < kSweeps && Flip(); ++sweep) continue;
  }

  // What the error would grow by if a module had the other colour, as a share of what it would if
  // nothing else stood there.
  float Certainty(int module) const { return Cost(module) / Own(module); }

 private:
  static constexpr int kPairs = 2 * kSpan - 1;
  static constexpr int kSelf = (kSpan - 1) * kPairs + kSpan - 1;

  // What the pixels around a module tell of it, each by how much of the module it shows.
  struct Module {
    float value = 0, share = 0;
    float u = 0, v = 0;
    std::array<float, kPairs * kPairs> common{};  // with each module around
    float wanted = 0;                             // the light that they show
  };

  void Prepare(const Spread& spread) {
    modules_.assign(modules_.size(), {});
    for (const Sample& sample : samples_) {
      const auto &across = spread.At(sample.x), &down = spread.At(sample.y);
      for (int j = 0; j < kSpan; ++j) {
        for (int i = 0; i < kSpan; ++i) {
          const int place = sample.module + (j - kReach) * drawing_.Width() + i - kReach;
          const float share = across[i] * down[j];
          if (share < 1e-4f || place >= std::ssize(modules_)) continue;
          Module& module = modules_[place];
          module.value += share * sample.value;
          module.share += share;
          module.u += share * sample.u;
          module.v += share * sample.v;
          float* common = &module.common[(kSpan - 1 - j) * kPairs + kSpan - 1 - i];
          for (int l = 0; l < kSpan; ++l) {
            for (int k = 0; k < kSpan; ++k) common[l * kPairs + k] += share * down[l] * across[k];
          }
        }
      }
    }
  }

  // Paper and ink are darker on one side than on the other.
  void MeasureLight(const Spread& spread) {
    LeastSquares<6> equations;
    for (size_t i = 0; i < samples_.size(); i += 1 + samples_.size() / kEnoughSamples) {
      const Sample& s = samples_[i];
      const double light = drawing_.Draw(s, spread.At(s.x), spread.At(s.y));
      equations.Add({1, s.u, s.v, light, light * s.u, light * s.v}, s.value);
    }
    const auto f = equations.Solve(0.1);
    for (const int i : open_) {
      Module& m = modules_[i];
      const double share = std::max(m.share, 1e-3f), u = m.u / share, v = m.v / share;
      const double black = f[0] + f[1] * u + f[2] * v;
      const double contrast = std::max(f[3] + f[4] * u + f[5] * v, 4.0);
      m.wanted = static_cast<float>((m.value - black * m.share) / contrast);
    }
  }

  float Own(int module) const { return std::max(modules_[module].common[kSelf], 1e-3f); }

  // By how much the pixels around a module are lighter than drawn.
  float Missing(int module) const {
    float sum = modules_[module].wanted;
    const float* common = modules_[module].common.data();
    const float* light = &drawing_.Light(module) - (kSpan - 1) * (drawing_.Width() + 1);
    for (int l = 0; l < kPairs; ++l, common += kPairs, light += drawing_.Width()) {
      for (int k = 0; k < kPairs; ++k) sum -= common[k] * light[k];
    }
    return sum;
  }

  // Returns how much the modules changed, on average.
  float Relax() {
    constexpr float kHaste = 1.5f;
    float changes = 0;
    for (const int module : open_) {
      const float before = drawing_.Light(module);
      const float light = before + kHaste * Missing(module) / Own(module);
      drawing_.Light(module) = std::clamp(light, 0.0f, 1.0f);
      changes += std::abs(drawing_.Light(module) - before);
    }
    return changes / static_cast<float>(open_.size());
  }

  float Cost(int module) const {
    return Own(module) - 2 * (1 - 2 * drawing_.Light(module)) * Missing(module);
  }

  // Changes colours where that makes the error less; of two neighbours at once, too, as blur shows
  // little of which of them is dark.
  bool Flip() {
    bool hasChanged = false;
    for (const int module : open_) {
      float& here = drawing_.Light(module);
      const float cost = Cost(module);
      if (cost < 0) {
        here = 1 - here;
        hasChanged = true;
        continue;
      }
      const int width = drawing_.Width();
      for (const auto& [next, pair] : {std::pair{module + 1, kSelf + 1},
                                       {module + width - 1, kSelf + kPairs - 1},
                                       {module + width, kSelf + kPairs},
                                       {module + width + 1, kSelf + kPairs + 1}}) {
        if (!std::ranges::binary_search(open_, next)) continue;
        float& there = drawing_.Light(next);
        const float both = 2 * (1 - 2 * here) * (1 - 2 * there) * modules_[module].common[pair];
        if (cost + Cost(next) + both >= -1e-5f) continue;
        here = 1 - here;
        there = 1 - there;
        hasChanged = true;
        break;
      }
    }
    return hasChanged;
  }

  Drawing& drawing_;
  std::span<const Sample> samples_;
  std::vector<int> open_;
  std::vector<Module> modules_;
};

// Whether a module and all that touch it are known.
bool IsKnown(const GrayImage& pattern, int x, int y) {
  if (x < 1 || y < 1 || x + 1 >= pattern.Width() || y + 1 >= pattern.Height()) return false;
  for (int row = y - 1; row <= y + 1; ++row) {
    for (int column = x - 1; column <= x + 1; ++column) {
      if (pattern.Row(row)[column] == ModuleGrid::kUnknown) return false;
    }
  }
  return true;
}

}  // namespace

float FitGrid(ModuleGrid& grid, const GrayImage& image, const GrayImage& pattern) {
  constexpr int kRounds = 3;
  constexpr size_t kFewest = 30;
  const Drawing drawing(pattern);
  Blur blur(PixelWidth(grid));
  float share = 0;
  for (int round = 0; round < kRounds; ++round) {
    const auto samples =
        CollectSamples(grid, image, drawing, [&](int x, int y) { return IsKnown(pattern, x, y); });
    if (samples.size() < kFewest) return 0;
    const Spread spread = blur.Measure(drawing, samples);
    const Likeness likeness(drawing, samples, spread);
    if (likeness.share == 0 || !Move(grid, drawing, samples, spread, likeness.contrast)) return 0;
    share = static_cast<float>(likeness.share);
  }
  return share;
}

GrayImage FitModules(const ModuleGrid& grid, const GrayImage& image, const GrayImage& fixed) {
  const auto [width, height] = grid.Modules();
  GrayImage modules = GridSampler::ThresholdBlurred(GridSampler::SampleCentres(grid, image), fixed);
  std::vector<int> open;
  Drawing drawing(modules);
  for (int y = -1; y <= height; ++y) {
    for (int x = -1; x <= width; ++x) {
      const bool isInside = x >= 0 && y >= 0 && x < width && y < height;
      const uint8_t known = isInside ? fixed.Row(y)[x] : uint8_t{ModuleGrid::kUnknown};
      if (known == ModuleGrid::kUnknown) open.push_back(drawing.At(x, y));
      if (isInside) {
        const uint8_t module = known == ModuleGrid::kUnknown ? modules.Row(y)[x] : known;
        drawing.Light(drawing.At(x, y)) = module >= ModuleGrid::kUnknown;
      }
    }
  }
  const auto samples = CollectSamples(grid, image, drawing, [](int, int) { return true; });
  Blur blur(PixelWidth(grid));
  ModuleSearch search(drawing, samples, std::move(open));
  // The fewer modules are mistaken, the better the blur is known.
  for (int round = 0; round < 2; ++round) search.Run(blur.Measure(drawing, samples));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int module = drawing.At(x, y);
      const float plain = std::clamp(128 * search.Certainty(module), 0.0f, 127.0f);
      modules.Row(y)[x] =
          static_cast<uint8_t>(drawing.Light(module) > 0.5f ? 128 + plain : 127 - plain);
    }
  }
  return modules;
}

}  // namespace korvo::scanner::BlurredSymbol
