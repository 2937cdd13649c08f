/*
 * Replaces the codes of the Symbol font by Unicode characters through two tables of 0x60 entries,
 * one for each half of the code range.
 */
#include "text/symbol_font.h"

#include "common/string_compare.h"
#include "text/font_names.h"

namespace korvo::text {
namespace {

// Row by row, from 0x20 and from 0xA0 on.
constexpr TextView kLower =
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼\u007F";
constexpr TextView kUpper =
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\uF0F0⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭\uF0FF";
// ToUnicode indexes without a further check, so a sign lost or added in a row must stop the build.
static_assert(kLower.size() == 0x60 && kUpper.size() == 0x60);

}  // namespace

bool SymbolFont::IsNamed(TextView familyName) {
  return StringCompare::EqualsIgnoreCase(FontNameTables::Trim(familyName), u"Symbol");
}

Text SymbolFont::ToUnicode(Text text) {
  for (char16_t& c : text) {
    // Both 0x61 and 0xF061 give code 0x61 and so kLower[0x41], which is α. The tests look at code
    // and not at c, which the first one may have replaced. Codes outside both ranges stay.
    const char16_t code = c >= 0xF000 && c < 0xF100 ? c - 0xF000 : c;
    if (code >= 0x20 && code < 0x80) c = kLower[code - 0x20];
    if (code >= 0xA0 && code < 0x100) c = kUpper[code - 0xA0];
  }
  return text;
}

}  // namespace korvo::text
