#include "generator/linear/ean_renderers.h"

#include <algorithm>

#include "common/numbers.h"
#include "generator/ean_pattern.h"
#include "generator/pattern.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/text_filter.h"
#include "symbology/upce.h"

namespace korvo::generator {
namespace {

// Without the name in front.
TextView Unlabelled(TextView text, TextView label) {
  return text.starts_with(label) ? text.substr(label.size()) : text;
}

// Without the check character of an old number, which may be an X.
TextView WithoutX(TextView text) {
  return text.ends_with(u'X') || text.ends_with(u'x') ? text.substr(0, text.size() - 1) : text;
}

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
    canvas.DrawLines(digits, settings_.foreColor, {x, static_cast<float>(top)});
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

// Number system 0 only. Seven digits are the number system and six, as scanners tell them.
Text UpceRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  if (digits.size() < 6 || digits.size() > 8) ThrowWrongLength(digits);
  if (digits.size() == 6) return digits;
  if (digits[0] != u'0') ThrowInvalidData("does not begin with 0");
  return digits.substr(1, 6);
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

Text IsbnRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(WithoutX(Unlabelled(text, u"ISBN")));
  if (digits.empty()) return {};
  if (digits.size() <= 10) return FitNumber(u"978" + digits.substr(0, 9));
  if (!digits.starts_with(u"978") && !digits.starts_with(u"979")) ThrowInvalidData("names no book");
  return FitNumber(digits);
}

Text IssnRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(WithoutX(Unlabelled(text, u"ISSN")));
  if (digits.empty()) return {};
  if (digits.size() <= 8) {
    // The last two digits tell variants of one issue: 00 is the usual one.
    const Text number = digits.substr(0, 7);
    return u"977" + number + Text(9 - number.size(), u'0');
  }
  if (!digits.starts_with(u"977")) ThrowInvalidData("names no serial");
  return FitNumber(digits);
}

Text IsmnRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(Unlabelled(Unlabelled(text, u"ISMN "), u"M"));
  if (digits.empty()) return {};
  if (digits.size() <= 9) return FitNumber(u"9790" + digits.substr(0, 8));
  if (!digits.starts_with(u"9790")) ThrowInvalidData("names no music");
  return FitNumber(digits);
}

}  // namespace korvo::generator
