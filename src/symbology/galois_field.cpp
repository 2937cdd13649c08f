/*
 * Does arithmetic in finite fields and with polynomials over them. A field rests on two tables,
 * powers and logarithms, which its constructor fills; the named fields are built once, on first
 * use, and live until the program ends. GfPoly keeps a pointer to its field, which must therefore
 * outlive it, and holds its coefficients from the highest power down, without leading zeros.
 */
#include "symbology/galois_field.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::symbology {

GaloisField::GaloisField(int primitive, int size)
    : size_(size), exp_(2 * static_cast<size_t>(size)), log_(size) {
  int x = 1;
  // The table is twice the field's size, so the sum of two logarithms, at most 2 * (size - 2), is
  // still a valid index.
  for (uint16_t& power : exp_) {
    power = static_cast<uint16_t>(x);
    x *= 2;
    // `primitive` includes the bit worth `size`, so this brings x back below `size`: with 0x11D,
    // 128 doubles to 256 and becomes 29.
    if (x >= size) x ^= primitive;
  }
  FillLogarithms();
}

GaloisField::GaloisField(Prime, int prime, int generator)
    : size_(prime), prime_(true), exp_(2 * static_cast<size_t>(prime)), log_(prime) {
  int x = 1;
  for (uint16_t& power : exp_) {
    power = static_cast<uint16_t>(x);
    // With 929 and 3 the powers run 1, 3, 9, 27, 81, 243, 729, then 2187 % 929 = 329. Every value
    // but 0 gets a logarithm only if the generator's powers reach them all.
    x = x * generator % prime;
  }
  FillLogarithms();
}

void GaloisField::FillLogarithms() {
  // Stops before size - 1, where the powers start again at 1; otherwise the logarithm of 1 would
  // be overwritten. No power is 0, so 0 gets no logarithm here.
  for (int i = 0; i < size_ - 1; ++i) log_[exp_[i]] = static_cast<uint16_t>(i);
}

const GaloisField& QrField() {
  static const GaloisField field(0x11D, 256);
  return field;
}

const GaloisField& DataMatrixField() {
  static const GaloisField field(0x12D, 256);
  return field;
}

const GaloisField& AztecField(int wordSize) {
  static const GaloisField field4(0x13, 16), field6(0x43, 64), field10(0x409, 1024),
      field12(0x1069, 4096);
  switch (wordSize) {
    case 4:
      return field4;
    case 6:
      return field6;
    case 8:
      return DataMatrixField();
    case 10:
      return field10;
    case 12:
      return field12;
  }
  throw ArgumentOutOfRangeException("Aztec has no words of " + std::to_string(wordSize) +
                                    " bits, only of 4, 6, 8, 10 and 12.");
}

const PrimeField& Pdf417Field() {
  static const PrimeField field(929, 3);
  return field;
}

// Horner's rule, highest power first: over the field of 929, {1, 2, 3} at 2 goes 1, 4, 11. No
// coefficients give 0.
int Evaluate(const GaloisField& field, std::span<const int> coefficients, int x) {
  int value = 0;
  for (const int coefficient : coefficients) {
    value = field.Add(field.Multiply(value, x), coefficient);
  }
  return value;
}

GfPoly::GfPoly(const GaloisField& field, std::vector<int> coefficients)
    : field_(&field), coefficients_(std::move(coefficients)) {
  StripLeadingZeros();
}

GfPoly GfPoly::Monomial(const GaloisField& field, int degree, int coefficient) {
  std::vector<int> coefficients(static_cast<size_t>(degree) + 1);
  coefficients[0] = coefficient;
  return {field, std::move(coefficients)};
}

void GfPoly::StripLeadingZeros() {
  const auto first = std::ranges::find_if(coefficients_, [](int c) { return c != 0; });
  if (first == coefficients_.end()) {
    // Zero, or an empty list, is kept as the single coefficient 0, so there is always a first
    // coefficient and Multiply never computes a size below 1.
    coefficients_.assign(1, 0);
  } else {
    coefficients_.erase(coefficients_.begin(), first);
  }
}

int GfPoly::EvaluateAt(int x) const { return Evaluate(*field_, coefficients_, x); }

GfPoly GfPoly::Add(const GfPoly& other) const {
  // From here on this polynomial is at least as long as the other, so the offset below, which
  // lines up the constant terms, cannot wrap. Both must be over the same field.
  if (Degree() < other.Degree()) return other.Add(*this);
  std::vector<int> sum = coefficients_;
  const size_t offset = sum.size() - other.coefficients_.size();
  for (size_t i = offset; i < sum.size(); ++i) {
    sum[i] = field_->Add(sum[i], other.coefficients_[i - offset]);
  }
  return {*field_, std::move(sum)};
}

GfPoly GfPoly::Negate() const {
  std::vector<int> negated = coefficients_;
  for (int& coefficient : negated) coefficient = field_->Subtract(0, coefficient);
  return {*field_, std::move(negated)};
}

GfPoly GfPoly::Multiply(const GfPoly& other) const {
  std::vector<int> product(coefficients_.size() + other.coefficients_.size() - 1);
  for (size_t i = 0; i < coefficients_.size(); ++i) {
    for (size_t j = 0; j < other.coefficients_.size(); ++j) {
      product[i + j] =
          field_->Add(product[i + j], field_->Multiply(coefficients_[i], other.coefficients_[j]));
    }
  }
  return {*field_, std::move(product)};
}

GfPoly GfPoly::MultiplyScalar(int factor) const {
  std::vector<int> product = coefficients_;
  for (int& coefficient : product) coefficient = field_->Multiply(coefficient, factor);
  return {*field_, std::move(product)};
}

// Subtracts other * factor * x^degree in place. If the factor makes the leading terms equal, they
// cancel and the strip at the end lowers the degree.
void GfPoly::SubtractMultiple(const GfPoly& other, int factor, int degree) {
  const size_t needed = other.coefficients_.size() + static_cast<size_t>(degree);
  if (needed > coefficients_.size()) {
    coefficients_.insert(coefficients_.begin(), needed - coefficients_.size(), 0);
  }
  // Must follow the padding, which changes the size. With 5 coefficients here, 3 in `other` and
  // degree 1, 4 are needed, so indexes 1 to 3 change and the constant term stays.
  const size_t offset = coefficients_.size() - needed;
  for (size_t i = 0; i < other.coefficients_.size(); ++i) {
    int& target = coefficients_[offset + i];
    target = field_->Subtract(target, field_->Multiply(other.coefficients_[i], factor));
  }
  StripLeadingZeros();
}

}  // namespace korvo::symbology
