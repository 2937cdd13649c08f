#pragma once

#include <array>
#include <optional>
#include <vector>

#include "drawing/colors.h"
#include "raster/pixels.h"

namespace korvo::drawing {

// Maps the row vector red, green, blue, alpha, 1. A new matrix is the identity.
struct ColorMatrix {
  std::array<std::array<float, 5>, 5> elements = {
      {{1, 0, 0, 0, 0}, {0, 1, 0, 0, 0}, {0, 0, 1, 0, 0}, {0, 0, 0, 1, 0}, {0, 0, 0, 0, 1}}};

  bool operator==(const ColorMatrix&) const = default;
  bool IsIdentity() const { return *this == ColorMatrix(); }
  // `a` acts first.
  static ColorMatrix Multiply(const ColorMatrix& a, const ColorMatrix& b);
};

// How the colours of a picture change before it is drawn. Setting another matrix adds its effect.
class ColorMatrixHolder {
 public:
  std::vector<ColorRemap> remapTable;
  float threshold = -1;  // none

  const std::optional<ColorMatrix>& Matrix() const { return matrix_; }
  void SetMatrix(const ColorMatrix& matrix) {
    matrix_ = ColorMatrix::Multiply(matrix_.value_or(ColorMatrix()), matrix);
  }

 private:
  std::optional<ColorMatrix> matrix_;
};

// Changes the colours of a picture before it is drawn. Colours count without their alpha multiplied
// in.
struct ColorMatrixApplier {
  // Table, matrix and threshold in turn.
  static void Apply(raster::Pixels& pixels, const ColorMatrixHolder& attributes);
  static void ApplyColorMatrix(raster::Pixels& pixels, const ColorMatrix& matrix);
  // White where red, green or blue reach the threshold, else black. Nothing outside 0 to 1.
  static void ApplyThreshold(raster::Pixels& pixels, float threshold);
};

}  // namespace korvo::drawing
