/*
 * Fits a drawing of expected bars to grey samples in small least-squares steps. Each round fits
 * the light against the current drawing, turns grey into ink, moves the place by what the
 * differences explain, samples again there and takes the neighbouring blur with the least error.
 * Ink and drawing hold one value for each half module and must both be filled before the first
 * round. The spread found in one round is taken off the ink in the next.
 */
#include "scanner/linear/matching/fitted_drawing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "common/vectorized.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

KORVO_VECTORIZED void Measure(const PaperLight& light, const float* __restrict grey, int count,
                              float* __restrict ink) {
  const PaperLight here = light;
  for (int i = 0; i < count; ++i) ink[i] = here.InkOf(grey[i], PaperLight::Along(i, count));
}

// Less what bars have of it that are wider than drawn, by so many modules on each side.
KORVO_VECTORIZED void TakeSpread(const float* __restrict drawn, float spread, int count,
                                 float* __restrict ink) {
  // The central difference is the slope in ink per module: from 0 to 1 across two half modules it
  // is 1, so a spread of 0.1 takes 0.1. Both ends lack a neighbour and stay as they are.
  for (int i = 1; i + 1 < count; ++i) {
    ink[i] -= spread * std::abs((drawn[i + 1] - drawn[i - 1]) * FittedDrawing::kSteps / 2);
  }
}

KORVO_VECTORIZED float SumOfSquares(const float* __restrict a, const float* __restrict b,
                                    size_t count) {
  constexpr size_t kAtOnce = 16;
  float sums[kAtOnce] = {}, sum = 0;
  size_t i = 0;
  for (; i + kAtOnce <= count; i += kAtOnce) {
    for (size_t k = 0; k < kAtOnce; ++k) sums[k] += (a[i + k] - b[i + k]) * (a[i + k] - b[i + k]);
  }
  for (; i < count; ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return std::accumulate(sums, sums + kAtOnce, sum);
}

// What explains a difference between picture and drawing at each step, the first N of these: that
// the bars lie farther to the right, are stretched, are bent, and are wider.
template <size_t N>
typename LeastSquares<N>::Sums Compare(const float* __restrict ink, const float* __restrict drawn,
                                       int count, bool hasInkSpread) {
  using Squares = LeastSquaresOfMany<N>;
  using Lanes = typename Squares::Lanes;
  Squares squares;
  Lanes steps{0, 1, 2, 3}, before, here, behind, seen;
  for (int i = 1; i + 1 < count; i += Squares::kLanes) {
    // So many steps still have neighbours on both sides: of 10 steps, 4 are left at i = 5, and
    // `behind` ends with the last one.
    const int left = count - 1 - i;
    Squares::Load(drawn + i - 1, left, before);
    Squares::Load(drawn + i, left, here);
    Squares::Load(drawn + i + 1, left, behind);
    Squares::Load(ink + i, left, seen);
    const Lanes change = (behind - before) * (FittedDrawing::kSteps / 2.);
    const Lanes module = steps / FittedDrawing::kSteps + FittedDrawing::ModuleAt(i);
    if constexpr (N == 2) {
      squares.Add({change, change * module}, seen - here);
    } else {
      // Rising and falling edges both gain ink when a bar grows, hence the size of the slope.
      // Without ink spread this column is zero and explains nothing.
      const Lanes size = change < 0 ? -change : change;
      squares.Add({change, change * module, change * module * module, hasInkSpread * size},
                  seen - here);
    }
  }
  return squares.Total();
}

KORVO_VECTORIZED LeastSquares<4>::Sums ComparePlaces(const float* ink, const float* drawn,
                                                     int count, bool hasInkSpread) {
  return Compare<4>(ink, drawn, count, hasInkSpread);
}

KORVO_VECTORIZED LeastSquares<2>::Sums CompareEnds(const float* ink, const float* drawn,
                                                   int count) {
  return Compare<2>(ink, drawn, count, false);
}

}  // namespace

// Keeps a reference, so the picture must outlive the drawing. Draw is pure virtual and can't be
// called from here: drawn_ stays zero until a derived class fills it.
FittedDrawing::FittedDrawing(const SampleSequence& picture, const ModulePlace& place, size_t steps,
                             size_t blurs, size_t blur, bool hasInkSpread)
    : picture_(picture),
      place_(place),
      blur_(blur),
      lastBlur_(blur),
      ink_(steps),
      drawn_(steps),
      blurs_(blurs),
      hasInkSpread_(hasInkSpread),
      grey_(steps) {
  SampleHalfModules(picture_, place_, -kMargin, grey_);
  const auto [darkest, lightest] = std::ranges::minmax(grey_);
  light_ = PaperLight(darkest, lightest);
}

void FittedDrawing::Resample() {
  SampleHalfModules(picture_, place_, -kMargin, grey_);
  MeasureInk();
}

void FittedDrawing::MeasureInk() {
  const size_t count = ink_.size();
  Measure(light_, grey_.data(), static_cast<int>(count), ink_.data());
  if (spread_ == 0) return;
  TakeSpread(drawn_.data(), spread_, static_cast<int>(count), ink_.data());
}

void FittedDrawing::FitToPicture() {
  light_.Fit(grey_, drawn_);
  MeasureInk();
  FitPlace();
  Resample();
  // Set before the choice, so that HasNewBlur tells of this round alone.
  lastBlur_ = blur_;
  ChooseBlur();
}

void FittedDrawing::FitPlace() {
  constexpr std::array kMostShift = {0.5, 0.05, 0.0005};  // in modules
  const LeastSquares<4> fit(
      ComparePlaces(ink_.data(), drawn_.data(), static_cast<int>(ink_.size()), hasInkSpread_));
  const auto shift = fit.Solve();
  // Taken before the loop, which changes place_[1] itself.
  const double size = place_[1];
  for (size_t i = 0; i < place_.size(); ++i) {
    // A positive shift means that the picture shows what the drawing has farther right, so the
    // place moves back. Slopes hold only near the edges, hence the limits: a shift of 0.8 counts
    // as 0.5 modules.
    place_[i] -= std::clamp(shift[i], -kMostShift[i], kMostShift[i]) * size;
  }
  // The old spread is already off the ink, so the fit finds only what remains, and that is added.
  spread_ = std::clamp(spread_ + static_cast<float>(shift[3]), -0.35f, 0.35f);
}

void FittedDrawing::FitEnds() {
  const LeastSquares<2> fit(CompareEnds(ink_.data(), drawn_.data(), static_cast<int>(ink_.size())));
  const auto [shift, stretch] = fit.Solve();
  const double size = place_[1];
  place_[0] -= std::clamp(shift, -0.5, 0.5) * size;
  place_[1] -= std::clamp(stretch, -0.03, 0.03) * size;
  Resample();
}

void FittedDrawing::ChooseBlur() {
  std::vector<float> other(drawn_.size());
  float least = std::numeric_limits<float>::max();
  // Fixed before the loop, which changes blur_. At blur 0 of 5, only 0 and 1 are tried.
  const size_t first = blur_ > 0 ? blur_ - 1 : 0, last = std::min(blur_ + 1, blurs_ - 1);
  for (size_t blur = first; blur <= last; ++blur) {
    Draw(blur, other);
    const float error = ErrorOf(other, 0, other.size());
    if (error >= least) continue;
    least = error;
    blur_ = blur;
    // drawn_ keeps the best drawing so far; the next Draw overwrites the one swapped out. Equal
    // errors leave the sharper blur.
    std::swap(drawn_, other);
  }
}

float FittedDrawing::ErrorOf(const std::vector<float>& drawn, size_t first, size_t last) const {
  return SumOfSquares(&ink_[first], &drawn[first], last - first);
}

}  // namespace korvo::scanner
