/*
 * Finds and corrects wrong codewords in a Reed-Solomon block. Decode computes the syndromes,
 * multiplies them by a locator of the known erasures and lets RunEuclidean derive the error
 * locator and the evaluator. The locator's roots give the places, the evaluator the amounts to
 * subtract. Places are handled as powers of the field's generator: the last codeword has exponent
 * 0, the first count - 1.
 */
#include "scanner/coding/reed_solomon_decoder.h"

#include <algorithm>

namespace korvo::scanner {
namespace {

using symbology::GfPoly;

// The terms below x^degree.
GfPoly Truncate(const symbology::GaloisField& field, const GfPoly& polynomial, int degree) {
  std::vector<int> coefficients = polynomial.Coefficients();
  // Coefficients stand highest first, so the surplus is at the front: degree 5 cut to 4 terms
  // loses two.
  const int surplus = polynomial.Degree() + 1 - degree;
  if (surplus > 0) coefficients.erase(coefficients.begin(), coefficients.begin() + surplus);
  return {field, std::move(coefficients)};
}

}  // namespace

std::optional<std::vector<int>> ReedSolomonDecoder::Decode(std::span<const int> received, int twoS,
                                                           std::span<const int> erasures) const {
  const int count = static_cast<int>(received.size());
  const int erased = static_cast<int>(erasures.size());
  const auto isBelow = [](int end) { return [end](int i) { return i >= 0 && i < end; }; };
  // Each codeword needs a power of its own as location, and there are only Size() - 1 of them.
  if (twoS <= 0 || twoS > count || count >= field_.Size() || erased > twoS ||
      !std::ranges::all_of(received, isBelow(field_.Size())) ||
      !std::ranges::all_of(erasures, isBelow(count))) {
    return std::nullopt;
  }

  std::vector<int> corrected(received.begin(), received.end());
  const GfPoly syndromes = ComputeSyndromes(corrected, twoS);
  if (syndromes.IsZero()) return corrected;

  GfPoly erasureLocator(field_, {1});
  for (const int index : erasures) {
    const int location = field_.Exp(count - 1 - index);
    // The factor 1 - location * x, which is zero at the inverse of the location.
    erasureLocator = erasureLocator.Multiply({field_, {field_.Subtract(0, location), 1}});
  }
  // The stop degree leaves room for as many errors as the check words can still pay for. With twoS
  // 10 and 2 erasures it is 6, so sigma gets at most degree 10 - 6 = 4.
  const auto polynomials = RunEuclidean(GfPoly::Monomial(field_, twoS),
                                        Truncate(field_, syndromes.Multiply(erasureLocator), twoS),
                                        (twoS + erased + 1) / 2);
  if (!polynomials) return std::nullopt;
  const auto& [sigma, omega] = *polynomials;
  std::vector<int> locations = FindErrorLocations(sigma, count);
  // A locator with fewer roots within the block than its degree describes no possible set of
  // errors.
  if (std::ssize(locations) != sigma.Degree()) return std::nullopt;
  for (const int index : erasures) {
    const int location = field_.Exp(count - 1 - index);
    // FindErrorMagnitudes needs distinct locations, so a place found twice ends the decoding.
    if (std::ranges::find(locations, location) != locations.end()) return std::nullopt;
    locations.push_back(location);
  }
  const std::vector<int> magnitudes = FindErrorMagnitudes(omega, locations);
  for (size_t i = 0; i < locations.size(); ++i) {
    // In a block of 26 codewords the location with logarithm 3 belongs to index 22.
    int& codeword = corrected[count - 1 - field_.Log(locations[i])];
    codeword = field_.Subtract(codeword, magnitudes[i]);
  }
  // With too many errors the steps above can still yield a plausible result; only zero syndromes
  // show that it is a codeword.
  if (!ComputeSyndromes(corrected, twoS).IsZero()) return std::nullopt;
  return corrected;
}

GfPoly ReedSolomonDecoder::ComputeSyndromes(std::span<const int> received, int twoS) const {
  std::vector<int> roots(twoS), syndromes(twoS);
  // Filled from the back, so that the syndrome of a^firstRoot_ becomes the constant term.
  for (int i = 0; i < twoS; ++i) roots[twoS - 1 - i] = field_.Exp(firstRoot_ + i);
  // All side by side: a step has to wait for the one before it, but not for its neighbours.
  for (const int codeword : received) {
    for (int i = 0; i < twoS; ++i) {
      // Horner's rule, one step for each codeword.
      syndromes[i] = field_.Add(field_.Multiply(syndromes[i], roots[i]), codeword);
    }
  }
  return {field_, std::move(syndromes)};
}

std::optional<std::pair<GfPoly, GfPoly>> ReedSolomonDecoder::RunEuclidean(GfPoly a, GfPoly b,
                                                                          int stopDegree) const {
  GfPoly previous(field_, {0}), sigma(field_, {1});
  // Each remainder stays paired with its factor, a with previous and b with sigma: modulo x^twoS
  // it equals that factor times the starting b. Hence both pairs take the same steps and swap
  // together.
  while (b.Degree() >= stopDegree) {
    const int inverse = field_.Inverse(b.Coefficients().front());
    while (a.Degree() >= b.Degree() && !a.IsZero()) {
      const int factor = field_.Multiply(a.Coefficients().front(), inverse);
      const int degree = a.Degree() - b.Degree();
      a.SubtractMultiple(b, factor, degree);
      previous.SubtractMultiple(sigma, factor, degree);
    }
    std::swap(a, b);
    std::swap(previous, sigma);
  }
  const int constant = sigma.Coefficient(0);
  if (constant == 0) return std::nullopt;
  // The divisor in FindErrorMagnitudes is built from factors 1 - location * x, so sigma must be 1
  // at zero. Omega takes the same scale to keep their ratio.
  const int scale = field_.Inverse(constant);
  return std::pair(sigma.MultiplyScalar(scale), b.MultiplyScalar(scale));
}

std::vector<int> ReedSolomonDecoder::FindErrorLocations(const GfPoly& sigma, int codewords) const {
  const int period = field_.Size() - 1;
  // Its values at the inverses of all locations. From one to the next the logarithm of each term
  // falls by its degree.
  std::vector<int> values(codewords);
  for (int degree = 0; degree <= sigma.Degree(); ++degree) {
    const int coefficient = sigma.Coefficient(degree);
    if (coefficient == 0) continue;
    int power = field_.Log(coefficient);
    for (int& value : values) {
      value = field_.Add(value, field_.Exp(power));
      // Keeps the exponent within 0 to period - 1: with period 255 and degree 3, a power of 1 goes
      // on to 253.
      power += power < degree ? period - degree : -degree;
    }
  }
  std::vector<int> locations;
  for (int i = 0; i < codewords; ++i) {
    if (values[i] == 0) locations.push_back(field_.Exp(i));
  }
  return locations;
}

// Forney's formula, with the derivative of the locator written as the product over its roots.
std::vector<int> ReedSolomonDecoder::FindErrorMagnitudes(const GfPoly& omega,
                                                         std::span<const int> locations) const {
  std::vector<int> magnitudes;
  for (const int location : locations) {
    const int inverse = field_.Inverse(location);
    int divisor = 1;
    for (const int other : locations) {
      if (other == location) continue;
      // Zero only if both locations were equal, so the divisor has an inverse.
      divisor = field_.Multiply(divisor, field_.Subtract(1, field_.Multiply(other, inverse)));
    }
    int magnitude = field_.Multiply(omega.EvaluateAt(inverse), field_.Inverse(divisor));
    // Syndromes that begin at a^firstRoot_ leave that power of the location in omega's value; it
    // is divided out here.
    for (int i = 0; i < firstRoot_; ++i) magnitude = field_.Multiply(magnitude, inverse);
    magnitudes.push_back(magnitude);
  }
  return magnitudes;
}

}  // namespace korvo::scanner
