#include "generator/linear/ean_renderers.h"

#include <algorithm>

#include "common/numbers.h"
#include "generator/ean_pattern.h"
#include "generator/pattern.h"
#include "generator/typed_text.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/text_filter.h"
#include "symbology/upce.h"

namespace korvo::generator {

// Books, serials and music have numbers of their own, which EAN-13 holds behind a prefix.
struct Publication {
  std::string_view name;
  TextView words;  // in front of the number
  size_t digits;   // of its own number, check digit left out
  TextView prefix, otherPrefix = prefix;
};

namespace {

constexpr Publication kBook{"book", u"ISBN", 9, u"978", u"979"};
constexpr Publication kSerial{"serial", u"ISSN", 7, u"977"};
constexpr Publication kMusic{"music", u"ISMN M", 8, u"9790"};

// Two halves between guards, the right one in set C.
std::string EncodeHalves(TextView left, std::string_view leftSets, TextView right) {
  std::string pattern;
  AppendModules(pattern, symbology::kEanGuard);
  AppendEanDigits(pattern, left, leftSets);
  AppendModules(pattern, symbology::kEanCentreGuard, First::Space);
  AppendEanDigits(pattern, right, "CCCCCC");
  AppendModules(pattern, symbology::kEanGuard);
  return pattern;
}

}  // namespace

Text EanUpcRenderer::CompleteNumber(const Text& digits) {
  const Text number = digits + ComputeCheckText(digits);
  SetDisplayText(number);
  return number;
}

void EanUpcRenderer::DrawText(SymbolCanvas& canvas, int top) {
  struct PlacedDigits {
    TextLines digits;
    float x;
  };
  const std::vector<DigitGroup> groups = GetDigitGroups();
  const int module = metrics_.moduleWidth;
  std::vector<PlacedDigits> placed;
  float height = 0;
  size_t next = 0;
  for (const DigitGroup& group : groups) {
    TextLines digits = LayOut(GetDisplayText().substr(next, group.length));
    next += group.length;
    height = digits.Height();
    const float width = digits.Width();
    const auto [left, right] = GetRoom(group);
    if (width > right - left) return SymbologyRenderer::DrawText(canvas, top);
    const float x = group.width > 0   ? (left + right - width) / 2
                    : group.left == 0 ? right - width
                                      : left;
    placed.push_back({std::move(digits), x});
  }

  if (top >= metrics_.barsBottom) {
    const int bottom = top + ToInt(height / 2);
    for (const Rectangle& bar : LayOutBars(GetPattern(), metrics_)) {
      const bool hasDigits = std::ranges::any_of(groups, [&](const DigitGroup& group) {
        return bar.x >= group.left * module && bar.x < (group.left + group.width) * module;
      });
      if (hasDigits) continue;
      canvas.FillBar({bar.x, metrics_.barsBottom, bar.width, bottom - metrics_.barsBottom});
    }
  }
  for (const auto& [digits, x] : placed) {
    canvas.DrawLines(digits, drawing::colors::kBlack, {x, static_cast<float>(top)});
  }
}

// From the left to the right edge, in pixels from the left edge of the bars.
std::pair<int, int> EanUpcRenderer::GetRoom(const DigitGroup& group) const {
  const int module = metrics_.moduleWidth;
  if (group.width > 0) return {group.left * module, (group.left + group.width) * module};
  if (group.left == 0) return {metrics_.borderX - metrics_.symbolX, -module};
  const int end =
      GetSupplementPattern().empty()
          ? metrics_.imageWidth - metrics_.borderX - metrics_.symbolX
          : metrics_.symbolWidth - static_cast<int>(GetSupplementPattern().size()) * module;
  return {metrics_.mainWidth + module, end};
}

// A word in front tells the number of a publication, its own or the one that EAN-13 holds.
Text Ean13Renderer::ValidateData(const Text& text) const {
  for (const Publication* kind : {&kBook, &kSerial, &kMusic}) {
    const TextView number = WithoutWords(text, kind->words);
    const size_t digits = symbology::DigitsOnly(number).size();
    const bool isWhole = digits == kind->digits || digits == kind->digits + 1 || digits >= 12;
    if (number.size() < text.size() && isWhole) return FitPublication(*kind, number);
  }
  return FitGtin(text);
}

Text Ean13Renderer::FitPublication(const Publication& kind, TextView text) const {
  text = WithoutWords(text, kind.words);
  // The check digit of an old number may be an X.
  if (text.ends_with(u'X') || text.ends_with(u'x')) text.remove_suffix(1);
  const Text digits = KeepCharacters(text);
  if (digits.empty()) return {};
  if (digits.size() <= kind.digits + 1) {
    // Behind a serial's number the last two digits tell variants of one issue: 00 is the usual one.
    return FitNumber(Text(kind.prefix) + digits.substr(0, kind.digits));
  }
  if (!digits.starts_with(kind.prefix) && !digits.starts_with(kind.otherPrefix)) {
    ThrowInvalidData("names no " + std::string(kind.name));
  }
  return FitNumber(digits);
}

std::string Ean13Renderer::Encode(const Text& text) {
  const Text number = CompleteNumber(text);
  return EncodeHalves(number.substr(1, 6), symbology::kEan13Parity[number[0] - u'0'],
                      number.substr(7));
}

std::string Ean8Renderer::Encode(const Text& text) {
  const Text number = CompleteNumber(text);
  return EncodeHalves(number.substr(0, 4), "AAAA", number.substr(4));
}

std::string UpcaRenderer::Encode(const Text& text) {
  const Text number = CompleteNumber(text);
  return EncodeHalves(number.substr(0, 6), "AAAAAA", number.substr(6));
}

// Number system 0 only. Seven digits are the number system and six, as scanners tell them, or six
// and their check digit; those that begin with 1 may be of the other number system.
Text UpceRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  if (digits.size() < 6 || digits.size() > 8) ThrowWrongLength(digits);
  if (digits.size() == 6) return digits;
  if (digits[0] == u'0') return digits.substr(1, 6);
  const Text number = digits.substr(0, 6);
  const Text check = symbology::GtinCheck(symbology::ExpandToUpca(u"0" + number));
  if (digits[0] != u'1' && digits == number + check) return number;
  ThrowInvalidData("does not begin with 0, nor is it six digits and their check digit");
}

std::string UpceRenderer::Encode(const Text& text) {
  const Text expanded = symbology::ExpandToUpca(u"0" + text);
  if (expanded.empty()) ThrowInvalidData("is not the short form of any UPC-A");
  const Text check = ComputeCheckText(expanded);
  SetDisplayText(u"0" + text + check);

  std::string pattern;
  AppendModules(pattern, symbology::kEanGuard);
  AppendEanDigits(pattern, text, symbology::kUpceParity[check[0] - u'0']);
  AppendModules(pattern, symbology::kUpceEndGuard, First::Space);
  return pattern;
}

Text IsbnRenderer::ValidateData(const Text& text) const { return FitPublication(kBook, text); }
Text IssnRenderer::ValidateData(const Text& text) const { return FitPublication(kSerial, text); }
Text IsmnRenderer::ValidateData(const Text& text) const { return FitPublication(kMusic, text); }

}  // namespace korvo::generator
