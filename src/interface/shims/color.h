#pragma once

#include <cstdint>

#include "common/text.h"
#include "common/web_colors.h"
#include "interface/object.h"

namespace korvo::interface {

// The known colours are numbered 1 to 175; these are the ones that callers get by a function.
enum class KnownColor : int16_t {
  LastSystemColor = 26,
#define KORVO_NUMBER(name, argb) name,
  KORVO_WEB_COLORS(KORVO_NUMBER)
#undef KORVO_NUMBER
};

// A colour as callers make and compare it: it remembers whether it was made from its components,
// from the table of known colours, or from a name that no known colour has. Two colours are equal
// only if they were made alike. Drawing needs no more than ToArgb().
class Color {
 public:
  Color() = default;  // the empty colour: ARGB 0
  static Color FromArgb(uint32_t argb);
  // Components outside 0 to 255 are refused.
  static Color FromArgb(int32_t alpha, int32_t red, int32_t green, int32_t blue);
  static Color FromArgb(int32_t alpha, const Color& base);
  // Letter case does not matter. Any text is a name.
  static Color FromName(const Text& name);
  static Color FromKnownColor(KnownColor color);

  uint32_t ToArgb() const;
  int32_t Alpha() const { return ToArgb() >> 24; }
  int32_t Red() const { return ToArgb() >> 16 & 0xFF; }
  int32_t Green() const { return ToArgb() >> 8 & 0xFF; }
  int32_t Blue() const { return ToArgb() & 0xFF; }

  bool IsEmpty() const { return kind_ == Kind::Empty; }
  bool IsKnownColor() const { return kind_ == Kind::Known; }
  bool IsNamedColor() const { return kind_ == Kind::Known || kind_ == Kind::Named; }
  bool IsSystemColor() const;

  Text Name() const;
  Text ToString() const;
  float Brightness() const;  // 0 to 1
  float Saturation() const;  // 0 to 1
  float Hue() const;         // degrees, 0 to less than 360
  int32_t HashCode() const;

  bool operator==(const Color&) const = default;

 private:
  enum class Kind { Empty, Known, Argb, Named };

  Kind kind_ = Kind::Empty;
  uint32_t argb_ = 0;
  int16_t number_ = 0;
  Text name_;
};

template <>
const Members& MembersOf<Color>();

}  // namespace korvo::interface
