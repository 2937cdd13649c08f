#include "interface/shims/color.h"

#include <algorithm>
#include <array>
#include <functional>
#include <unordered_map>

#include "common/string_compare.h"
#include "interface/export.h"
#include "interface/shims/hash.h"

namespace korvo::interface {
namespace {

struct KnownRow {
  std::string_view name;
  uint32_t argb;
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
static_assert(std::size(kKnownColors) == 175);

const KnownRow& RowOf(int16_t number) { return kKnownColors[number - 1]; }

void CheckComponent(std::string_view name, int32_t value) {
  if (value >= 0 && value <= 255) return;
  throw ArgumentException("InvalidEx2BoundArgument, " + std::string(name) + ", " +
                          std::to_string(value) + ", 0, 255");
}

Text Ascii(std::string_view text) { return Text(text.begin(), text.end()); }

Text Hexadecimal(uint32_t value) {
  Text text;
  do {
    text.insert(text.begin(), u"0123456789abcdef"[value & 15]);
  } while (value >>= 4);
  return text;
}

}  // namespace

Color Color::FromArgb(uint32_t argb) {
  Color color;
  color.kind_ = Kind::Argb;
  color.argb_ = argb;
  return color;
}

Color Color::FromArgb(int32_t alpha, int32_t red, int32_t green, int32_t blue) {
  CheckComponent("alpha", alpha);
  CheckComponent("red", red);
  CheckComponent("green", green);
  CheckComponent("blue", blue);
  return FromArgb(static_cast<uint32_t>(alpha) << 24 | red << 16 | green << 8 | blue);
}

Color Color::FromArgb(int32_t alpha, const Color& base) {
  return FromArgb(alpha, base.Red(), base.Green(), base.Blue());
}

Color Color::FromKnownColor(KnownColor number) {
  Color color;
  color.kind_ = Kind::Known;
  color.number_ = static_cast<int16_t>(number);
  return color;
}

Color Color::FromName(const Text& name) {
  const auto* row = std::ranges::find_if(kKnownColors, [&](const KnownRow& known) {
    return StringCompare::EqualsIgnoreCase(Ascii(known.name), name);
  });
  if (row != std::end(kKnownColors)) {
    return FromKnownColor(static_cast<KnownColor>(row - std::begin(kKnownColors) + 1));
  }
  Color color;
  color.kind_ = Kind::Named;
  color.name_ = name;
  return color;
}

uint32_t Color::ToArgb() const { return IsKnownColor() ? RowOf(number_).argb : argb_; }

bool Color::IsSystemColor() const { return IsKnownColor() && RowOf(number_).isSystem; }

Text Color::Name() const {
  if (kind_ == Kind::Named) return name_;
  return IsKnownColor() ? Ascii(RowOf(number_).name) : Hexadecimal(argb_);
}

Text Color::ToString() const {
  if (IsEmpty()) return u"Color [Empty]";
  if (IsNamedColor()) return u"Color [" + Name() + u"]";
  return Ascii("Color [A=" + std::to_string(Alpha()) + ", R=" + std::to_string(Red()) +
               ", G=" + std::to_string(Green()) + ", B=" + std::to_string(Blue()) + "]");
}

float Color::Brightness() const {
  const auto [min, max] = std::minmax({Red(), Green(), Blue()});
  return static_cast<float>(max + min) / 510;
}

float Color::Saturation() const {
  const auto [min, max] = std::minmax({Red(), Green(), Blue()});
  if (min == max) return 0;
  const int sum = max + min;
  return static_cast<float>(max - min) / static_cast<float>(sum <= 255 ? sum : 510 - sum);
}

float Color::Hue() const {
  const int red = Red(), green = Green(), blue = Blue();
  const auto [min, max] = std::minmax({red, green, blue});
  if (min == max) return 0;
  const auto delta = static_cast<float>(max - min);
  float hue = static_cast<float>(red - green) / delta + 4;
  if (red == max) {
    hue = static_cast<float>(green - blue) / delta;
  } else if (green == max) {
    hue = static_cast<float>(blue - red) / delta + 2;
  }
  hue *= 60;
  return hue < 0 ? hue + 360 : hue;
}

int32_t Color::HashCode() const {
  return interface::HashCode(static_cast<int64_t>(std::hash<Text>()(name_)),
                             static_cast<int64_t>(argb_), static_cast<int32_t>(kind_),
                             static_cast<int32_t>(number_));
}

#define KORVO_COLOR_PROPERTIES(P)                 \
  P(Color, int32_t, A, Alpha)                     \
  P(Color, int32_t, R, Red)                       \
  P(Color, int32_t, G, Green)                     \
  P(Color, int32_t, B, Blue)                      \
  P(Color, uint8_t, IsKnownColor, IsKnownColor)   \
  P(Color, uint8_t, IsEmpty, IsEmpty)             \
  P(Color, uint8_t, IsNamedColor, IsNamedColor)   \
  P(Color, uint8_t, IsSystemColor, IsSystemColor) \
  P(Color, char*, Name, Name)

template <>
const Members& MembersOf<Color>() {
  static const Members members = {
    Method("ToArgb", [](const Color& color) { return static_cast<int32_t>(color.ToArgb()); }),
    Method("GetBrightness", &Color::Brightness),
    Method("GetHue", &Color::Hue),
    Method("GetSaturation", &Color::Saturation),
    Method("GetHashCode", &Color::HashCode),
    Method("ToString", &Color::ToString),
    Method("Equals", EqualsValue<Color>),
    Static("FromName", &Color::FromName),
    KORVO_COLOR_PROPERTIES(KORVO_PROPERTY)
  };
  return members;
}

KORVO_COLOR_PROPERTIES(KORVO_VALUE_GETTER)
#define KORVO_NAMED_COLOR(name, argb)                                           \
  KORVO_EXPORT Handle Color_get_##name(ErrorSlot error) {                       \
    return Call(error, [] { return Color::FromKnownColor(KnownColor::name); }); \
  }
KORVO_WEB_COLORS(KORVO_NAMED_COLOR)

KORVO_EXPORT Handle Color_Empty(ErrorSlot error) {
  return Call(error, [] { return Color(); });
}

KORVO_EXPORT Handle Color_FromArgb(int32_t argb, ErrorSlot error) {
  return Call(error, [&] { return Color::FromArgb(static_cast<uint32_t>(argb)); });
}

KORVO_EXPORT Handle Color_FromArgbRGB(int32_t red, int32_t green, int32_t blue, ErrorSlot error) {
  return Call(error, [&] { return Color::FromArgb(255, red, green, blue); });
}

KORVO_EXPORT Handle Color_FromArgbARGB(int32_t alpha, int32_t red, int32_t green, int32_t blue,
                                       ErrorSlot error) {
  return Call(error, [&] { return Color::FromArgb(alpha, red, green, blue); });
}

KORVO_EXPORT Handle Color_FromArgbAB(int32_t alpha, Handle base, ErrorSlot error) {
  return Call(error, [&] { return Color::FromArgb(alpha, Resolve<Color>(base)); });
}

KORVO_EXPORT Handle Color_FromName(const char* name, ErrorSlot error) {
  return Call(error, [&] { return Color::FromName(PtrToString(name)); });
}

KORVO_EXPORT int32_t Color_ToArgb(Handle color, ErrorSlot error) {
  return Call(error, [&] { return static_cast<int32_t>(Resolve<Color>(color).ToArgb()); });
}

KORVO_EXPORT float Color_GetBrightness(Handle color, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(color).Brightness(); });
}

KORVO_EXPORT float Color_GetHue(Handle color, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(color).Hue(); });
}

KORVO_EXPORT float Color_GetSaturation(Handle color, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(color).Saturation(); });
}

KORVO_EXPORT uint8_t Color_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(a) == Resolve<Color>(b); });
}

KORVO_EXPORT uint8_t Color_op_Inequality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(a) != Resolve<Color>(b); });
}

KORVO_EXPORT uint8_t Color_Equals(Handle color, Handle other, ErrorSlot error) {
  return Call(error, [&] { return EqualsValue(Resolve<Color>(color), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t Color_GetHashCode(Handle color, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(color).HashCode(); });
}

KORVO_EXPORT char* Color_ToString(Handle color, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Color>(color).ToString(); });
}

}  // namespace korvo::interface
