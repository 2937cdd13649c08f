#pragma once

#include <algorithm>
#include <cstdint>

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

struct ColorRemap {
  ArgbColor from, to;
};

}  // namespace korvo::drawing
