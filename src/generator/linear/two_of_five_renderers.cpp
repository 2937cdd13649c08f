/*
 * Turns digits into bar patterns of the 2 of 5 family, with a check digit where WantsCheckSum asks
 * for one. Standard and IATA share EncodeBars and differ in their guards, Matrix also uses the
 * spaces within a digit, and Interleaved weaves two digits into each other. The classes derived
 * from Interleaved2of5Renderer keep its Encode and change the display text through ComposeText;
 * Itf14Renderer also draws bearer bars.
 */
#include "generator/linear/two_of_five_renderers.h"

#include <algorithm>

#include "generator/pattern.h"
#include "symbology/element_patterns.h"

namespace korvo::generator {
namespace {

using symbology::kTwoOfFive;
using symbology::Widths;

// What the settings may ask of itf14BearerBars; any other value asks for none.
constexpr int kBearerFrame = 1, kBearerLines = 2;  // lines only above and below

void AppendBars(std::string& pattern, Widths bars) {
  AppendNarrowWide(pattern, symbology::WithNarrowSpaces(bars));
}

std::string EncodeBars(Widths start, TextView digits, Widths stop) {
  std::string pattern;
  AppendBars(pattern, start);
  // The distance from '0' is the index into the table, so the text must hold nothing but digits by
  // now.
  for (const char16_t c : digits) AppendBars(pattern, kTwoOfFive[c - u'0']);
  AppendBars(pattern, stop);
  return pattern;
}

}  // namespace

std::string Standard2of5Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  // The check digit goes into the bars only; the display text was set without it.
  const Text digits = WantsCheckSum() ? text + ComputeCheckText(text) : text;
  return EncodeBars(symbology::kStandard2of5Start, digits, symbology::kStandard2of5Stop);
}

std::string Iata2of5Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  const Text digits = WantsCheckSum() ? text + ComputeCheckText(text) : text;
  return EncodeBars(symbology::kIata2of5Start, digits, symbology::kIata2of5Stop);
}

std::string Matrix2of5Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  std::string pattern;
  AppendModules(pattern, symbology::kMatrix2of5Guard);
  for (const char16_t c : WantsCheckSum() ? text + ComputeCheckText(text) : text) {
    // A space of one module keeps the last bar of the guard or digit before from running into the
    // next one.
    pattern += '0';
    AppendNarrowWide(pattern, kTwoOfFive[c - u'0']);
  }
  pattern += '0';
  AppendModules(pattern, symbology::kMatrix2of5Guard);
  return pattern;
}

std::string Interleaved2of5Renderer::Encode(const Text& text) {
  const size_t checkDigits = WantsCheckSum() ? 1 : 0;
  // The check digit counts towards the even number: "1234" with one becomes "01234" and the check
  // digit, six in all, while "12345" needs no zero.
  Text digits = (text.size() + checkDigits) % 2 == 0 ? text : u"0" + text;
  if (checkDigits > 0) digits += ComputeCheckText(digits);
  // Takes `text` rather than `digits`, so that a zero put in front is not shown.
  SetDisplayText(ComposeText(text, GetCheckText()));

  std::string pattern;
  AppendNarrowWide(pattern, symbology::kInterleavedStart);
  // Reading digits[i + 1] relies on the even number made above.
  for (size_t i = 0; i < digits.size(); i += 2) {
    AppendNarrowWide(pattern, symbology::Interleaved(kTwoOfFive[digits[i] - u'0'],
                                                     kTwoOfFive[digits[i + 1] - u'0']));
  }
  AppendNarrowWide(pattern, symbology::kInterleavedStop);
  return pattern;
}

Text Interleaved2of5Renderer::ComposeText(const Text& data, const Text&) const { return data; }

Text ItalianPost25Renderer::ComposeText(const Text& data, const Text& checkText) const {
  return data + u" " + checkText;
}

Text Itf14Renderer::ComposeText(const Text& data, const Text& checkText) const {
  return data + checkText;
}

void Itf14Renderer::ComputeBorderPixels() {
  // Only the frame needs room at the sides; PaintBorder takes the width of its side bars from
  // here.
  if (settings_.itf14BearerBars == kBearerFrame) metrics_.borderX = metrics_.wideWidth;
}

// As high as the bars, across the whole picture.
void Itf14Renderer::PaintBorder(SymbolCanvas& canvas) {
  if (settings_.itf14BearerBars != kBearerFrame && settings_.itf14BearerBars != kBearerLines)
    return;
  const int height = metrics_.barsBottom - metrics_.barsTop;
  // At most a quarter of the height each, so that the two lines leave at least half of the bars
  // free: with a height of 20 and a wide bar of 8, they are 5 thick.
  const int thickness = std::min(metrics_.wideWidth, height / 4);
  const int top = metrics_.symbolY + metrics_.barsTop, bottom = top + height;
  canvas.FillBar({0, top, metrics_.imageWidth, thickness});
  canvas.FillBar({0, bottom - thickness, metrics_.imageWidth, thickness});
  canvas.FillBar({0, top, metrics_.borderX, height});
  canvas.FillBar({metrics_.imageWidth - metrics_.borderX, top, metrics_.borderX, height});
}

Text OpcRenderer::ComposeText(const Text& data, const Text& checkText) const {
  return data + checkText;
}

}  // namespace korvo::generator
