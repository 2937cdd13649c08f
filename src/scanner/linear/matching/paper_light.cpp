/*
 * Finds by least squares the paper and contrast, each with its slope, that best explain the grey
 * values by the ink drawn there, and puts them in place of the old ones.
 */
#include "scanner/linear/matching/paper_light.h"

#include "common/vectorized.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

KORVO_VECTORIZED LeastSquares<4>::Sums Compare(const float* __restrict grey,
                                               const float* __restrict drawn, int count) {
  using Squares = LeastSquaresOfMany<4>;
  using Lanes = Squares::Lanes;
  Squares squares;
  Lanes seen, ink;
  for (int i = 0; i < count; i += Squares::kLanes) {
    Squares::Load(grey + i, count - i, seen);
    Squares::Load(drawn + i, count - i, ink);
    const Lanes step = Lanes{0, 1, 2, 3} + i, paper = step < count ? Lanes{} + 1 : Lanes{};
    const Lanes along = paper * (step / count - 0.5);
    // Solves grey = white + slope * along - ink * (contrast + slope * along); the order of terms
    // is that of light_, and the minus keeps the contrast positive for dark ink.
    squares.Add({paper, along, -ink, -ink * along}, seen);
  }
  return squares.Total();
}

}  // namespace

void PaperLight::Fit(std::span<const float> grey, std::span<const float> drawn) {
  const LeastSquares<4> fit(Compare(grey.data(), drawn.data(), static_cast<int>(grey.size())));
  light_ = fit.Solve();
}

}  // namespace korvo::scanner
