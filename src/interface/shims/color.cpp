/*
 * Makes colours, answers questions about them and lists the functions through which callers reach
 * them. A known colour holds just a number, which RowOf turns into a row of the table; a colour
 * made from components holds its ARGB, and one with an unknown name holds that text. ToArgb
 * settles which of these applies, and the components, brightness, saturation and hue start from
 * it. Equality and the hash look at the kind and the stored fields, not at the resulting ARGB.
 */
#include "interface/shims/color.h"

#include <algorithm>
#include <array>
#include <functional>
#include <unordered_map>

#include "common/string_compare.h"
#include "interface/shims/functions.h"
#include "interface/shims/hash.h"

namespace korvo::interface {
namespace {

// The name must be plain ASCII, because Ascii() widens it one character at a time. The ARGB value
// has alpha in its top byte, then red, green and blue.
struct KnownRow {
  std::string_view name;
  uint32_t argb;
  // A flag rather than a range of numbers, since the system colours stand in two runs: 1 to 26
  // before the web colours and 168 to 174 after them.
  bool isSystem;
};

// Row i is the known colour i + 1. System colours do not follow any desktop theme.
constexpr KnownRow kKnownColors[] = {
    {"ActiveBorder", 0xFFD4D0C8, true},
    {"ActiveCaption", 0xFF0054E3, true},
    {"ActiveCaptionText", 0xFFFFFFFF, true},
    {"AppWorkspace", 0xFF808080, true},
    {"Control", 0xFFECE9D8, true},
    {"ControlDark", 0xFFACA899, true},
    {"ControlDarkDark", 0xFF716F64, true},
    {"ControlLight", 0xFFF1EFE2, true},
    {"ControlLightLight", 0xFFFFFFFF, true},
    {"ControlText", 0xFF000000, true},
    {"Desktop", 0xFF004E98, true},
    {"GrayText", 0xFFACA899, true},
    {"Highlight", 0xFF316AC5, true},
    {"HighlightText", 0xFFFFFFFF, true},
    {"HotTrack", 0xFF000080, true},
    {"InactiveBorder", 0xFFD4D0C8, true},
    {"InactiveCaption", 0xFF7A96DF, true},
    {"InactiveCaptionText", 0xFFD8E4F8, true},
    {"Info", 0xFFFFFFE1, true},
    {"InfoText", 0xFF000000, true},
    {"Menu", 0xFFFFFFFF, true},
    {"MenuText", 0xFF000000, true},
    {"ScrollBar", 0xFFD4D0C8, true},
    {"Window", 0xFFFFFFFF, true},
    {"WindowFrame", 0xFF000000, true},
    {"WindowText", 0xFF000000, true},
#define KORVO_ROW(name, argb) {#name, argb, false},
    KORVO_WEB_COLORS(KORVO_ROW)
#undef KORVO_ROW
        {"ButtonFace", 0xFFF0F0F0, true},
    {"ButtonHighlight", 0xFFFFFFFF, true},
    {"ButtonShadow", 0xFFA0A0A0, true},
    {"GradientActiveCaption", 0xFFB9D1EA, true},
    {"GradientInactiveCaption", 0xFFD7E4F2, true},
    {"MenuBar", 0xFFF0F0F0, true},
    {"MenuHighlight", 0xFF3399FF, true},
    {"RebeccaPurple", 0xFF663399, false},
};
// 26 system colours, 141 web colours and 8 later rows. This checks the count but not the order:
// the web colours must start at index 26, because KnownColor numbers them from 27 on.
static_assert(std::size(kKnownColors) == 175);

// The number must be 1 to 175. Colours of other kinds keep number 0, which would read before the
// table, so callers test IsKnownColor() first.
const KnownRow& RowOf(int16_t number) { return kKnownColors[number - 1]; }

// Both bounds are allowed. The message carries the component's name, the refused value and the
// bounds, so alpha 256 ends in "alpha, 256, 0, 255".
void CheckComponent(std::string_view name, int32_t value) {
  if (value >= 0 && value <= 255) return;
  throw ArgumentException("InvalidEx2BoundArgument, " + std::string(name) + ", " +
                          std::to_string(value) + ", 0, 255");
}

Text Ascii(std::string_view text) { return Text(text.begin(), text.end()); }

// Digits come out lowest first, so each goes in at the front. There is no padding: 0x00FF0000
// gives "ff0000".
Text Hexadecimal(uint32_t value) {
  Text text;
  do {
    // The body runs before the test, so zero still gives "0" and not an empty text.
    text.insert(text.begin(), u"0123456789abcdef"[value & 15]);
  } while (value >>= 4);
  return text;
}

}  // namespace

// The kind is Argb whatever the value. FromArgb(0) is therefore not the empty colour, and
// 0xFFFFFFFF does not equal the known colour White.
Color Color::FromArgb(uint32_t argb) {
  Color color;
  color.kind_ = Kind::Argb;
  color.argb_ = argb;
  return color;
}

// The first component out of range, in the order alpha, red, green, blue, is the one reported.
Color Color::FromArgb(int32_t alpha, int32_t red, int32_t green, int32_t blue) {
  CheckComponent("alpha", alpha);
  CheckComponent("red", red);
  CheckComponent("green", green);
  CheckComponent("blue", blue);
  // After the checks each component fits its own byte, so the parts cannot overlap: 255, 16, 32,
  // 48 gives 0xFF102030. Alpha is made unsigned before the shift because 255 << 24 is more than an
  // int32_t can hold.
  return FromArgb(static_cast<uint32_t>(alpha) << 24 | red << 16 | green << 8 | blue);
}

// The result is of kind Argb even when the base is a known colour with the same alpha, so the
// base's name is lost.
Color Color::FromArgb(int32_t alpha, const Color& base) {
  return FromArgb(alpha, base.Red(), base.Green(), base.Blue());
}

// The number is not checked here, and argb_ stays 0: the value is looked up when it is asked for.
Color Color::FromKnownColor(KnownColor number) {
  Color color;
  color.kind_ = Kind::Known;
  color.number_ = static_cast<int16_t>(number);
  return color;
}

// A match yields the known colour, so Name() gives the table's spelling and not the caller's:
// "control" is found at index 4, becomes number 5 and is then called "Control".
Color Color::FromName(const Text& name) {
  const auto* row = std::ranges::find_if(kKnownColors, [&](const KnownRow& known) {
    return StringCompare::EqualsIgnoreCase(Ascii(known.name), name);
  });
  if (row != std::end(kKnownColors)) {
    return FromKnownColor(static_cast<KnownColor>(row - std::begin(kKnownColors) + 1));
  }
  // The text is kept as given and the ARGB stays 0, but the kind differs from that of the empty
  // colour, so IsEmpty() is false.
  Color color;
  color.kind_ = Kind::Named;
  color.name_ = name;
  return color;
}

// For the empty colour and for unknown names argb_ is still 0, which makes their four components 0
// too.
uint32_t Color::ToArgb() const { return IsKnownColor() ? RowOf(number_).argb : argb_; }

bool Color::IsSystemColor() const { return IsKnownColor() && RowOf(number_).isSystem; }

// A colour made from components is named by its ARGB in hexadecimal, and the empty colour, which
// takes the same path, is named "0".
Text Color::Name() const {
  if (kind_ == Kind::Named) return name_;
  return IsKnownColor() ? Ascii(RowOf(number_).name) : Hexadecimal(argb_);
}

// With empty, known and named colours answered first, the last line is left for those made from
// components: 0xFF102030 gives "Color [A=255, R=16, G=32, B=48]".
Text Color::ToString() const {
  if (IsEmpty()) return u"Color [Empty]";
  if (IsNamedColor()) return u"Color [" + Name() + u"]";
  return Ascii("Color [A=" + std::to_string(Alpha()) + ", R=" + std::to_string(Red()) +
               ", G=" + std::to_string(Green()) + ", B=" + std::to_string(Blue()) + "]");
}

// The mean of the largest and smallest component, scaled by 510, twice 255: pure red gives 255 /
// 510 = 0.5.
float Color::Brightness() const {
  const auto [min, max] = std::minmax({Red(), Green(), Blue()});
  return static_cast<float>(max + min) / 510;
}

float Color::Saturation() const {
  const auto [min, max] = std::minmax({Red(), Green(), Blue()});
  // Greys leave here, which also keeps black and white from dividing 0 by 0 below.
  if (min == max) return 0;
  const int sum = max + min;
  // The divisor is the widest spread possible at this brightness. For 255, 128, 128 the sum is
  // 383, so the spread of 127 is divided by 510 - 383 = 127 and gives 1.
  return static_cast<float>(max - min) / static_cast<float>(sum <= 255 ? sum : 510 - sum);
}

float Color::Hue() const {
  const int red = Red(), green = Green(), blue = Blue();
  const auto [min, max] = std::minmax({red, green, blue});
  if (min == max) return 0;
  const auto delta = static_cast<float>(max - min);
  // The hue is counted in sixths of the circle: red lies at 0, green at 2 and blue at 4, and the
  // other two components shift it by at most 1. This line assumes that blue is largest; the tests
  // below replace it otherwise.
  float hue = static_cast<float>(red - green) / delta + 4;
  if (red == max) {
    hue = static_cast<float>(green - blue) / delta;
  } else if (green == max) {
    hue = static_cast<float>(blue - red) / delta + 2;
  }
  hue *= 60;
  // Just the red case can fall below zero: 255, 0, 128 gives about -30, which becomes about 330.
  return hue < 0 ? hue + 360 : hue;
}

// Mixes the same four fields that equality compares, so equal colours have equal hashes. The
// namespace is spelled out because this method's own name hides the function.
int32_t Color::HashCode() const {
  return interface::HashCode(static_cast<int64_t>(std::hash<Text>()(name_)),
                             static_cast<int64_t>(argb_), static_cast<int32_t>(kind_),
                             static_cast<int32_t>(number_));
}

namespace {

// Keeps the bits and changes the sign, so colours with alpha 128 or more come out negative: opaque
// white is -1. FromNumber is the way back.
int32_t ArgbOf(const Color& color) { return static_cast<int32_t>(color.ToArgb()); }
Color FromNumber(int32_t argb) { return Color::FromArgb(static_cast<uint32_t>(argb)); }
Color FromRgb(int32_t red, int32_t green, int32_t blue) {
  return Color::FromArgb(255, red, green, blue);
}
Color FromArgb(int32_t alpha, int32_t red, int32_t green, int32_t blue) {
  return Color::FromArgb(alpha, red, green, blue);
}
Color WithAlpha(int32_t alpha, const Color& base) { return Color::FromArgb(alpha, base); }

// The number is a template argument, so each web colour gets a function without parameters that
// its row can name.
template <KnownColor number>
Color Known() {
  return Color::FromKnownColor(number);
}

}  // namespace

// The colours of the web, each with a getter of its own.
#define KORVO_MEMBER_ROW_OF_WEB(name, argb) \
  KORVO_MEMBER_ROW(StaticGetter, Color, name, Handle, Known<KnownColor::name>)
#define KORVO_EXPORT_ROW_OF_WEB(name, argb) \
  KORVO_EXPORT_ROW(StaticGetter, Color, name, Handle, Known<KnownColor::name>)

// The third column tells overloads apart, while the fourth holds the name they share, as with the
// four rows of FromArgb. The last row pastes _OF_WEB onto the name passed as P, so a macro of that
// name must exist for whatever P is given.
#define KORVO_COLOR_FUNCTIONS(P)                                                                 \
  P(Getter, Color, A, int32_t, &Color::Alpha)                                                    \
  P(Getter, Color, R, int32_t, &Color::Red)                                                      \
  P(Getter, Color, G, int32_t, &Color::Green)                                                    \
  P(Getter, Color, B, int32_t, &Color::Blue)                                                     \
  P(Getter, Color, IsKnownColor, uint8_t, &Color::IsKnownColor)                                  \
  P(Getter, Color, IsEmpty, uint8_t, &Color::IsEmpty)                                            \
  P(Getter, Color, IsNamedColor, uint8_t, &Color::IsNamedColor)                                  \
  P(Getter, Color, IsSystemColor, uint8_t, &Color::IsSystemColor)                                \
  P(Getter, Color, Name, char*, &Color::Name)                                                    \
  P(Static, Color, Empty, Empty, Handle, [] { return Color(); })                                 \
  P(Static, Color, FromArgb, FromArgb, Handle, FromNumber, int32_t)                              \
  P(Static, Color, FromArgbRGB, FromArgb, Handle, FromRgb, int32_t, int32_t, int32_t)            \
  P(Static, Color, FromArgbARGB, FromArgb, Handle, FromArgb, int32_t, int32_t, int32_t, int32_t) \
  P(Static, Color, FromArgbAB, FromArgb, Handle, WithAlpha, int32_t, Handle)                     \
  P(Static, Color, FromName, FromName, Handle, &Color::FromName, const char*)                    \
  P(Method, Color, ToArgb, ToArgb, int32_t, ArgbOf)                                              \
  P(Method, Color, GetBrightness, GetBrightness, float, &Color::Brightness)                      \
  P(Method, Color, GetHue, GetHue, float, &Color::Hue)                                           \
  P(Method, Color, GetSaturation, GetSaturation, float, &Color::Saturation)                      \
  P(Static, Color, op_Equality, op_Equality, uint8_t, AreEqual<Color>, Handle, Handle)           \
  P(Static, Color, op_Inequality, op_Inequality, uint8_t, Differ<Color>, Handle, Handle)         \
  P(Method, Color, Equals, Equals, uint8_t, EqualsValue<Color>, Handle)                          \
  P(Method, Color, GetHashCode, GetHashCode, int32_t, &Color::HashCode)                          \
  P(Method, Color, ToString, ToString, char*, &Color::ToString)                                  \
  KORVO_WEB_COLORS(P##_OF_WEB)
KORVO_CLASS(Color, KORVO_COLOR_FUNCTIONS)

}  // namespace korvo::interface
