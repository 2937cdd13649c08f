#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "common/web_colors.h"

namespace korvo::drawing {

// 0xAARRGGBB, the colour not multiplied by its alpha. All zeros is the empty colour.
struct ArgbColor {
  uint32_t argb = 0;

  constexpr ArgbColor() = default;
  constexpr ArgbColor(uint32_t value) : argb(value) {}
  constexpr ArgbColor(int alpha, int red, int green, int blue)
      : argb(ClampByte(alpha) << 24 | ClampByte(red) << 16 | ClampByte(green) << 8 |
             ClampByte(blue)) {}

  constexpr int Alpha() const { return argb >> 24; }
  constexpr int Red() const { return argb >> 16 & 0xFF; }
  constexpr int Green() const { return argb >> 8 & 0xFF; }
  constexpr int Blue() const { return argb & 0xFF; }
  constexpr bool operator==(const ArgbColor&) const = default;

  static constexpr uint32_t ClampByte(int value) { return std::clamp(value, 0, 255); }
};

// kBlack, kWhite, kTransparent (white without opacity) and the other named colours.
namespace colors {
#define KORVO_DEFINE_COLOR(name, argb) inline constexpr ArgbColor k##name(argb);
KORVO_WEB_COLORS(KORVO_DEFINE_COLOR)
#undef KORVO_DEFINE_COLOR
inline constexpr ArgbColor kEmpty;
}  // namespace colors

// Maps the row vector red, green, blue, alpha, 1. A new matrix is the identity.
struct ColorMatrix {
  std::array<std::array<float, 5>, 5> elements = {
      {{1, 0, 0, 0, 0}, {0, 1, 0, 0, 0}, {0, 0, 1, 0, 0}, {0, 0, 0, 1, 0}, {0, 0, 0, 0, 1}}};

  bool operator==(const ColorMatrix&) const = default;
  bool IsIdentity() const { return *this == ColorMatrix(); }
  // `a` acts first.
  static ColorMatrix Multiply(const ColorMatrix& a, const ColorMatrix& b);
};

struct ColorRemap {
  ArgbColor from, to;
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

}  // namespace korvo::drawing
