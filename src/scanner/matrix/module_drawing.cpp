/*
 * Finds out which modules of a symbol are dark by drawing them as blurred as the picture and
 * changing them until the two agree. Look takes nine grey samples of each module, Compare fits the
 * levels of paper and ink, and FindBlur seeks the blur that explains the samples best. Fill and
 * Decide then change modules while rest_ follows, and Align moves the corners by what is left
 * over. It empties part_, so the next Look samples the picture anew. FindRest must come before
 * Change and Loss, which rely on rest_.
 */
#include "scanner/matrix/module_drawing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/matrix.h"
#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner {

// How a dark module shows in the samples around it, in a row. Blur goes the same way down a column,
// and both factors together tell it of any other place.
struct ModuleDrawing::Blur {
  // The weights are areas under a bell curve. For the middle sample of a module, x is 0 at the
  // module itself, so with a deviation of 0.5 it takes erf(0.71) = 0.68 of its shade from there
  // and the rest from its neighbours.
  explicit Blur(float deviation) {  // in modules
    const auto ink = [&](float x) {
      return std::erf(x / deviation / std::numbers::sqrt2_v<float>) / 2;
    };
    const auto density = [&](float x) {
      return std::exp(-x * x / (2 * deviation * deviation)) /
             (deviation * std::sqrt(2 * std::numbers::pi_v<float>));
    };
    for (int sample = 0; sample < kSide; ++sample) {
      for (int i = 0; i <= 2 * kReach; ++i) {
        const float x = (sample + 0.5f) / kSide - 0.5f - static_cast<float>(i - kReach);
        shade[sample][i] = ink(x + 0.5f) - ink(x - 0.5f);
        slope[sample][i] = density(x + 0.5f) - density(x - 0.5f);
      }
    }
    for (int distance = 0; distance <= 2 * kReach; ++distance) {
      for (const Taps& taps : shade) {
        const int away = distance - kReach;
        for (int i = std::max(0, away); i <= 2 * kReach + std::min(0, away); ++i) {
          overlap[distance] += taps[i] * taps[i - away];
        }
      }
    }
  }

  // Of each sample in a module, by the module kReach before it and those that follow.
  std::array<Taps, kSide> shade, slope;
  // The entry at kReach is what a module shares with itself. For two modules apart in both x and
  // y, the product of two entries counts.
  Taps overlap{};  // what two modules' shades have in common, by their distance
};

// Ordered by deviation, as FindBlur steps from one index to the next. They are computed once, at
// the first call.
const std::array<ModuleDrawing::Blur, 10>& ModuleDrawing::Blurs() {
  static const std::array<Blur, 10> blurs = {Blur(0.2f), Blur(0.3f), Blur(0.4f), Blur(0.5f),
                                             Blur(0.6f), Blur(0.7f), Blur(0.8f), Blur(0.9f),
                                             Blur(1.0f), Blur(1.1f)};
  return blurs;
}
const ModuleDrawing::Blur& ModuleDrawing::ThisBlur() const { return Blurs()[blur_]; }

namespace {

// Each value becomes the sum of those around it in its row or column, `step` apart.
template <size_t N>
void Spread(const float* __restrict from, ptrdiff_t step, const std::array<float, N>& taps,
            float* __restrict to, int count) {
  from -= step * static_cast<ptrdiff_t>(N / 2);
  for (int x = 0; x < count; ++x) {
    float sum = 0;
    for (size_t i = 0; i < N; ++i) sum += taps[i] * from[x + static_cast<ptrdiff_t>(i) * step];
    to[x] = sum;
  }
}

// All values of a part and of N / 2 rows above and below it. There are as many more to each side.
template <size_t N>
KORVO_VECTORIZED void SpreadAcross(const FloatImage& from, const Rectangle& part,
                                   const std::array<float, N>& taps, FloatImage& to) {
  constexpr int kEdge = N / 2;
  for (int y = part.y - kEdge; y < part.Bottom() + kEdge; ++y) {
    Spread(from.Row(y) + part.x, 1, taps, to.Row(y) + part.x, part.width);
  }
}

// And then down those of the part alone.
template <size_t N>
KORVO_VECTORIZED void SpreadDown(const FloatImage& from, const Rectangle& part,
                                 const std::array<float, N>& taps, FloatImage& to) {
  for (int y = part.y; y < part.Bottom(); ++y) {
    Spread(from.Row(y) + part.x, from.Width(), taps, to.Row(y) + part.x, part.width);
  }
}

// Between the sixteen pixels around a place. Between four of them, modules of one pixel would look
// the more blurred the farther they are from the middle of one.
float Cubic(const GrayImage& image, PointF place) {
  constexpr float kSteep = 0.75f;  // a pixel's weight falls so steeply where the next one stands
  const auto weights = [](float t) {
    const float s = 1 - t, near = 2 - kSteep, far = 3 - kSteep;
    // The four add up to 1. On a pixel (t = 0) they are 0, 1, 0, 0, and halfway between two they
    // are -0.09, 0.59, 0.59, -0.09.
    return std::array{-kSteep * t * s * s, (near * t - far) * t * t + 1,
                      (near * s - far) * s * s + 1, -kSteep * s * t * t};
  };
  const float x = std::floor(ToMiddles(place.x)), y = std::floor(ToMiddles(place.y));
  const auto across = weights(ToMiddles(place.x) - x), down = weights(ToMiddles(place.y) - y);
  const int left = ToInt(x) - 1, top = ToInt(y) - 1;
  const bool isInside =
      left >= 0 && top >= 0 && left <= image.Width() - 4 && top <= image.Height() - 4;
  float sum = 0;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) {
      const int pixel = isInside ? image.Row(top + j)[left + i] : image.GetPixel(left + i, top + j);
      sum += across[i] * down[j] * static_cast<float>(pixel);
    }
  }
  return sum;
}

// Mirrored taps send a sample's value back to the modules it came from, where the plain ones
// gather it from them.
template <size_t N>
std::array<float, N> Reversed(std::array<float, N> taps) {
  std::ranges::reverse(taps);
  return taps;
}

}  // namespace

// The image is kept by reference and must outlive the drawing. The fixed modules are copied into a
// frame of `around`, so that taps can reach past the symbol without a test of bounds.
ModuleDrawing::ModuleDrawing(const GrayImage& image, const PointQuad& corners,
                             const GrayImage& fixed, ModuleGrid::Module around)
    : image_(image),
      corners_(corners),
      modules_(fixed.Size()),
      fixed_(modules_.width + 2 * kMargin, modules_.height + 2 * kMargin, around),
      dark_(fixed_.Width(), fixed_.Height()) {
  for (int y = 0; y < modules_.height; ++y) {
    std::copy_n(fixed.Row(y), modules_.width, fixed_.Row(y + kMargin) + kMargin);
  }
  // An unknown module starts halfway between light and dark and so favours neither.
  for (size_t i = 0; i < dark_.Data().size(); ++i) {
    const uint8_t module = fixed_.Data()[i];
    dark_.Data()[i] = module == ModuleGrid::kUnknown ? 0.5f : module == ModuleGrid::kDark;
  }
  for (FloatImage& samples : samples_) samples = FloatImage(dark_.Width(), dark_.Height());
  weights_ = FloatImage(dark_.Width(), dark_.Height(), 1.0f);
  rest_ = weights_;
  shades_.fill(weights_);
  slopes_.fill(weights_);
  // Nothing writes on their edges, which stay empty.
  for (FloatImage& drawn : drawn_) drawn = FloatImage(dark_.Width(), dark_.Height());
}

// Leaves one module of the margin on each side. For 21 modules the images are 31 wide, and this
// part is 23 wide from column 4 on.
Rectangle ModuleDrawing::Whole() const {
  return {kReach, kReach, dark_.Width() - 2 * kReach, dark_.Height() - 2 * kReach};
}

// Calls visit(column, row, samples) for the samples that have the same place in their modules.
template <typename Visit>
void ModuleDrawing::ForEachSampleGrid(Visit visit) const {
  for (int row = 0; row < kSide; ++row) {
    for (int column = 0; column < kSide; ++column) {
      visit(column, row, samples_[row * kSide + column]);
    }
  }
}

// Keeps the samples if they are of this very part. That relies on Align, which clears part_ once
// it has moved the corners.
void ModuleDrawing::Look(const Rectangle& part) {
  constexpr float kSmallModule = 1.5f;  // pixels
  if (part == part_) return;
  part_ = part;
  const ModuleGrid grid(modules_, corners_);
  const auto sampleAll = [&](auto valuesAt) {
    for (int y = part.y; y < part.Bottom(); ++y) {
      for (int row = 0; row < kSide; ++row) {
        const ModuleGrid::Line line(grid, static_cast<float>(y - kMargin) + (row + 0.5f) / kSide);
        for (int column = 0; column < kSide; ++column) {
          float* samples = samples_[row * kSide + column].Row(y);
          // What lies behind the part is in the margin.
          for (int x = part.x; x < part.Right(); x += 4) {
            const FourFloats modules = kFirstFour + static_cast<float>(x - kMargin);
            StoreFour(valuesAt(line.At(modules + (column + 0.5f) / kSide)), samples + x);
          }
        }
      }
    }
  };
  if (GeometryMath::Distance(corners_[0], corners_[1]) < kSmallModule * modules_.width) {
    sampleAll([&](const FourPlaces& p) {
      FourFloats values;
      for (int i = 0; i < 4; ++i) values[i] = Cubic(image_, {p.x[i], p.y[i]});
      return values;
    });
  } else {
    const FourSampler sampler(image_);
    sampleAll([&](const FourPlaces& p) { return sampler.Bilinear(p); });
  }
}

void ModuleDrawing::BlurAcross(const std::array<Taps, kSide>& taps, Across& across) {
  for (int column = 0; column < kSide; ++column) {
    SpreadAcross(dark_, part_, taps[column], across[column]);
  }
}

// The result stays in drawn_[number] until the next call with that number, so drawings needed
// together must have different ones, as in Align.
const FloatImage& ModuleDrawing::BlurDown(const FloatImage& across, const Taps& taps, int number) {
  WorkLimit::Count(8 * int64_t{part_.width} * part_.height);
  SpreadDown(across, part_, taps, drawn_[number]);
  return drawn_[number];
}

// Fits gray = light - contrast * shade to the samples by weighted least squares. What this line
// leaves over, as a share of the spread of the grey values, is `unexplained`. shades_ and
// drawn_[0] are overwritten on the way.
ModuleDrawing::Levels ModuleDrawing::Compare(const Blur& blur) {
  double count = 0, shades = 0, squares = 0, grays = 0, graySquares = 0, products = 0;
  BlurAcross(blur.shade, shades_);
  ForEachSampleGrid([&](int column, int row, const FloatImage& samples) {
    const FloatImage& drawing = BlurDown(shades_[column], blur.shade[row]);
    for (int y = part_.y; y < part_.Bottom(); ++y) {
      const float *shade = drawing.Row(y), *gray = samples.Row(y), *weight = weights_.Row(y);
      // A float total over the whole part would lose small values, so floats are summed over one
      // row and then added to doubles.
      float sums[6] = {};
      for (int x = part_.x; x < part_.Right(); ++x) {
        const float s = weight[x] * shade[x], g = weight[x] * gray[x];
        sums[0] += s;
        sums[1] += s * shade[x];
        sums[2] += g;
        sums[3] += g * gray[x];
        sums[4] += g * shade[x];
        sums[5] += weight[x];
      }
      count += sums[5];
      shades += sums[0], squares += sums[1], grays += sums[2], graySquares += sums[3];
      products += sums[4];
    }
  });
  // Shades 0 and 1 with grey values 200 and 50 give spread 0.5, common -75 and all 11250. That
  // makes contrast 150, light (250 + 150) / 2 = 200 and unexplained 0.
  const double spread = squares - shades * shades / count;
  const double common = products - shades * grays / count;
  const double all = graySquares - grays * grays / count;
  // Without variation in the drawing or the picture there is no line to fit. Written with `!`, the
  // tests also catch the NaN that a count of 0 leads to. The contrast returned is not 0, as
  // FindRest divides by it.
  if (!(spread > 0) || !(all > 0) || common == 0) return {255, 255, 1};
  const double contrast = -common / spread;
  return {static_cast<float>((grays + contrast * shades) / count), static_cast<float>(contrast),
          static_cast<float>(1 - common * common / spread / all)};
}

void ModuleDrawing::FindBlur() {
  levels_ = Compare(ThisBlur());
  for (const int way : {-1, 1}) {
    // blur_ is unsigned: a step down from 0 wraps to a huge number, which fails this test too.
    while (blur_ + way < Blurs().size()) {
      const Levels next = Compare(Blurs()[blur_ + way]);
      if (next.unexplained >= levels_.unexplained) break;
      levels_ = next;
      blur_ += way;
    }
  }
}

// Takes the drawing from the picture and spreads the difference back over the modules it may stem
// from. Where rest_ is positive, the picture is darker than drawn. levels_ must come from an
// earlier Compare.
void ModuleDrawing::FindRest() {
  const Blur& blur = ThisBlur();
  Look(Whole());
  std::ranges::fill(rest_.Data(), 0.0f);
  BlurAcross(blur.shade, shades_);
  ForEachSampleGrid([&](int column, int row, const FloatImage& samples) {
    BlurDown(shades_[column], blur.shade[row]);
    FloatImage& missing = drawn_[0];
    for (int y = part_.y; y < part_.Bottom(); ++y) {
      const float* gray = samples.Row(y);
      float* shade = missing.Row(y);
      for (int x = part_.x; x < part_.Right(); ++x) {
        // Grey levels become shades first. With light 200 and contrast 150, a sample of 125 is a
        // shade of 0.5; if 0.3 was drawn, 0.2 is missing.
        shade[x] = (levels_.light - gray[x]) / levels_.contrast - shade[x];
      }
    }
    // slopes_[0] is scratch space here, and the result goes to drawn_[1] because drawn_[0] still
    // holds what is missing.
    SpreadAcross(missing, part_, Reversed(blur.shade[column]), slopes_[0]);
    const FloatImage& back = BlurDown(slopes_[0], Reversed(blur.shade[row]), 1);
    for (size_t i = 0; i < rest_.Data().size(); ++i) rest_.Data()[i] += back.Data()[i];
  });
}

// Corrects rest_ for one changed module without drawing again: the 81 places around it lose their
// overlap with it. The module must lie at least kReach from the edges of the images.
void ModuleDrawing::Change(int x, int y, float by) {
  const Taps& overlap = ThisBlur().overlap;
  dark_.Row(y)[x] += by;
  for (int i = 0; i <= 2 * kReach; ++i) {
    float* rest = rest_.Row(y + i - kReach) + x - kReach;
    const float factor = by * overlap[i];
    for (int k = 0; k <= 2 * kReach; ++k) rest[k] -= factor * overlap[k];
  }
}

// Gives each module what its surroundings lack, in turns.
void ModuleDrawing::Fill() {
  constexpr float kLeast = 0.002f;  // less changes no module's colour
  constexpr float kHaste = 1.5f;    // more than is lacking, which takes fewer rounds
  FindRest();
  const float whole = ThisBlur().overlap[kReach] * ThisBlur().overlap[kReach];
  for (int round = 0; round < 12; ++round) {
    for (int y = kMargin; y < dark_.Height() - kMargin; ++y) {
      for (int x = kMargin; x < dark_.Width() - kMargin; ++x) {
        if (fixed_.Row(y)[x] != ModuleGrid::kUnknown) continue;
        const float dark = dark_.Row(y)[x];
        // With 0.2 lacking, a module at 0.5 goes to 0.5 + 1.5 * 0.2 = 0.8. Change updates rest_ at
        // once, so the next module already takes this into account.
        const float by = std::clamp(dark + kHaste * rest_.Row(y)[x] / whole, 0.0f, 1.0f) - dark;
        if (std::abs(by) > kLeast) Change(x, y, by);
      }
    }
  }
}

// Moves the corners to where the slopes of the drawing explain what is left of the picture.
void ModuleDrawing::Align() {
  // The less is seen, the less the symbol's tilt can be told.
  constexpr double kRestraint = 1e3, kTilt = 0.05;
  constexpr float kMost = 0.5f;
  const Blur& blur = ThisBlur();
  // Holds the map of the old corners, so writing corners_ one by one below does not disturb it.
  const ModuleGrid grid(modules_, corners_);
  const auto normal = [](double place, int modules) { return 2 * place / modules - 1; };
  LeastSquares<8> equations;
  BlurAcross(blur.shade, shades_);
  BlurAcross(blur.slope, slopes_);
  ForEachSampleGrid([&](int column, int row, const FloatImage& samples) {
    const FloatImage& drawing = BlurDown(shades_[column], blur.shade[row]);
    const FloatImage& slopesX = BlurDown(slopes_[column], blur.shade[row], 1);
    const FloatImage& slopesY = BlurDown(shades_[column], blur.slope[row], 2);
    for (int i = part_.y; i < part_.Bottom(); ++i) {
      const double y = normal(i - kMargin + (row + 0.5) / kSide, modules_.height);
      for (int k = part_.x; k < part_.Right(); ++k) {
        if (weights_.Row(i)[k] == 0) continue;
        const double x = normal(k - kMargin + (column + 0.5) / kSide, modules_.width);
        const double gray = levels_.light - levels_.contrast * drawing.Row(i)[k];
        const double a = levels_.contrast * slopesX.Row(i)[k];
        const double b = levels_.contrast * slopesY.Row(i)[k];
        // Scaled down by kTilt, the last two unknowns must be twenty times as large for the same
        // move, so the restraint holds them back more.
        const double common = kTilt * (a * x + b * y);
        // Three unknowns are for a shift in x that varies linearly over the symbol, three for one
        // in y, and two for the tilt that both share. A sample lighter than drawn where `a` is
        // positive calls for a move to greater x.
        equations.Add({a, a * x, a * y, b, b * x, b * y, common * x, common * y},
                      samples.Row(i)[k] - gray);
      }
    }
  });
  const auto s = equations.Solve(kRestraint);
  for (int i = 0; i < 4; ++i) {
    const int x = i == 1 || i == 2 ? 1 : -1, y = i >= 2 ? 1 : -1;
    const double common = kTilt * (s[6] * x + s[7] * y);
    // The slopes describe small moves alone, so a corner goes at most half a module in x and in y
    // per call.
    const auto move = [&](double by) { return std::clamp(static_cast<float>(by), -kMost, kMost); };
    corners_[i] =
        grid.At((x + 1) / 2 * modules_.width + move(s[0] + s[1] * x + s[2] * y + common * x),
                (y + 1) / 2 * modules_.height + move(s[3] + s[4] * x + s[5] * y + common * y));
  }
  part_ = {};
}

// How the squared difference changes if the module is turned, as a share of `whole`; below 0 the
// turn helps. A light module with rest_ at 0.8 of `whole` gives 1 - 2 * 0.8 = -0.6. This holds for
// modules at exactly 0 or 1, so Decide rounds them first.
float ModuleDrawing::Loss(int x, int y) const {
  const float whole = ThisBlur().overlap[kReach] * ThisBlur().overlap[kReach];
  return 1 - 2 * (1 - 2 * dark_.Row(y)[x]) * rest_.Row(y)[x] / whole;
}

void ModuleDrawing::Decide() {
  const Taps& overlap = ThisBlur().overlap;
  const float whole = overlap[kReach] * overlap[kReach];
  const auto isOpen = [&](int x, int y) { return fixed_.Row(y)[x] == ModuleGrid::kUnknown; };
  const auto forEachOpen = [&](auto visit) {
    for (int y = kMargin; y < dark_.Height() - kMargin; ++y) {
      for (int x = kMargin; x < dark_.Width() - kMargin; ++x) {
        if (isOpen(x, y)) visit(x, y);
      }
    }
  };
  const auto turn = [&](int x, int y) { Change(x, y, 1 - 2 * dark_.Row(y)[x]); };
  forEachOpen([&](int x, int y) {
    const float dark = dark_.Row(y)[x];
    // Goes through Change so that rest_ follows. A module still at 0.5 becomes dark, as std::round
    // goes away from zero.
    Change(x, y, std::round(dark) - dark);
  });
  bool hasChanged = true;
  for (int round = 0; hasChanged && round < 10; ++round) {
    hasChanged = false;
    forEachOpen([&](int x, int y) {
      if (Loss(x, y) < 0) {
        turn(x, y);
        hasChanged = true;
        return;
      }
      // Blur shows little of which of two neighbours is dark.
      for (const auto& [dx, dy] : {std::pair{1, 0}, {-1, 1}, {0, 1}, {1, 1}}) {
        if (!isOpen(x + dx, y + dy)) continue;
        const bool areEqual = dark_.Row(y)[x] == dark_.Row(y + dy)[x + dx];
        const float common = overlap[kReach + dx] * overlap[kReach + dy] / whole;
        // Turning both brings in their overlap, with a plus if both go the same way. A dark and a
        // light module with a Loss of 0.7 each and 0.8 in common give 1.4 - 1.6 = -0.2, so they
        // swap though neither would turn alone. The small limit keeps rounding errors from
        // swapping a pair to and fro.
        if (Loss(x, y) + Loss(x + dx, y + dy) + (areEqual ? 2 : -2) * common > -1e-4f) continue;
        turn(x, y);
        turn(x + dx, y + dy);
        hasChanged = true;
        return;
      }
    });
  }
}

// Settle ends with a Compare at the moved corners, so both tests of Likeness are about these. The
// first round counts among `rounds`.
bool ModuleDrawing::SettleIfAlike(int rounds, float leastAtFirst, float least) {
  Settle(1);
  if (Likeness() < leastAtFirst) return false;
  Settle(rounds - 1);
  return Likeness() >= least;
}

void ModuleDrawing::Settle(int rounds) {
  // The eight neighbours have to be known as well, since their blur reaches into this module and
  // an unknown one would falsify the comparison.
  const auto isKnown = [&](int x, int y) {
    for (int i = 0; i < 9; ++i) {
      if (fixed_.Row(y + i / 3 - 1)[x + i % 3 - 1] == ModuleGrid::kUnknown) return false;
    }
    return true;
  };
  Point first{dark_.Width(), dark_.Height()}, last;
  for (int y = kReach; y < dark_.Height() - kReach; ++y) {
    for (int x = kReach; x < dark_.Width() - kReach; ++x) {
      weights_.Row(y)[x] = isKnown(x, y);
      if (weights_.Row(y)[x] == 0) continue;
      first = {std::min(first.x, x), std::min(first.y, y)};
      last = {std::max(last.x, x), std::max(last.y, y)};
    }
  }
  const Rectangle known{first.x, first.y, last.x - first.x + 1, last.y - first.y + 1};
  for (int round = 0; round < rounds; ++round) {
    Look(known);
    FindBlur();
    Align();
  }
  // After the last Align the samples are out of date. levels_ is fitted anew while the weights
  // still leave out unknown modules; then they go back to 1 for Improve.
  Look(known);
  levels_ = Compare(ThisBlur());
  std::ranges::fill(weights_.Data(), 1.0f);
}

// The blur is sought with the modules of the round before, and Fill works with the levels this
// gives. They are fitted again before Align, which compares against them. Likeness afterwards
// describes the corners from before the move.
void ModuleDrawing::Improve() {
  Look(Whole());
  FindBlur();
  Fill();
  levels_ = Compare(ThisBlur());
  Align();
}

GrayImage ModuleDrawing::Modules() const {
  GrayImage modules(modules_.width, modules_.height);
  for (int y = 0; y < modules_.height; ++y) {
    const float* dark = dark_.Row(y + kMargin) + kMargin;
    for (int x = 0; x < modules_.width; ++x) {
      modules.Row(y)[x] = static_cast<uint8_t>(255 * (1 - dark[x]) + 0.5f);
    }
  }
  return modules;
}

// Works on dark_ itself and puts it back at the end, so that a later Improve goes on from the
// shades in between. rest_ is not put back, but Fill computes it anew.
GrayImage ModuleDrawing::DecidedModules() {
  const FloatImage before = dark_;
  FindRest();
  Decide();
  // How much less like the picture the drawing would be with a module of the other colour.
  GrayImage modules(modules_.width, modules_.height);
  for (int y = 0; y < modules_.height; ++y) {
    for (int x = 0; x < modules_.width; ++x) {
      const bool isDark = dark_.Row(y + kMargin)[x + kMargin] > 0.5f;
      // A Loss of 1 or more gives the plainest values, 0 or 255, and one of 0 or less gives 127 or
      // 128, next to the border.
      const int plain = ToInt(std::clamp(127 * Loss(x + kMargin, y + kMargin), 0.0f, 127.0f));
      modules.Row(y)[x] = static_cast<uint8_t>(isDark ? 127 - plain : 128 + plain);
    }
  }
  dark_ = before;
  return modules;
}

}  // namespace korvo::scanner
