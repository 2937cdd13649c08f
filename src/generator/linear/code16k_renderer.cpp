/*
 * Encodes a text as a stack of rows with five symbol characters each. EncodeText turns the text
 * into values and tells the first code set. Encode puts the mode character before them, pads,
 * appends two check characters and only then cuts the list into rows, since the checks cover all
 * that stands before them. ComputeBarHeightPixels sets the height of one row, by which PaintBorder
 * later places the lines between rows.
 */
#include "generator/linear/code16k_renderer.h"

#include <algorithm>
#include <string>
#include <vector>

#include "common/errors.h"
#include "generator/pattern.h"
#include "generator/units.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/function_characters.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

constexpr size_t kRowCharacters = 5, kFewestRows = 2, kMostRows = 16, kCheckCharacters = 2;
constexpr int kModes = 7, kPad = 103;

enum class CodeSet { A, B, C };

// The value of a character in set A or B; -1 where the set does not have it.
int ValueOf(char16_t c, CodeSet set) {
  using namespace symbology;
  if (c == kFnc1) return 102;
  if (c == kFnc2) return 97;
  if (c == kFnc3) return 96;
  // FNC4 has the value that would latch to the set that is already active.
  if (c == kFnc4) return set == CodeSet::A ? 101 : 100;
  if (c >= 32 && c < 96) return c - 32;
  // Values 64 to 95 are control characters in set A and U+0060 to U+007F in set B.
  if (set == CodeSet::A) return c < 32 ? c + 64 : -1;
  return c >= 96 && c < 128 ? c - 32 : -1;
}

// The codeword that changes to `set`.
int LatchTo(CodeSet set) { return set == CodeSet::A ? 101 : set == CodeSet::B ? 100 : 99; }

// The values of the text. Its first set is told by the mode, not by a latch, so it comes back too.
std::vector<int> EncodeText(TextView text, CodeSet& firstSet) {
  std::vector<int> values;
  // Set B is preferred for a start without two digits; A is taken only for what B lacks.
  CodeSet set = CodeSet::B;
  bool isFirst = true;
  const auto change = [&](CodeSet wanted) {
    if (isFirst) {
      firstSet = wanted;
    } else if (wanted != set) {
      values.push_back(LatchTo(wanted));
    }
    set = wanted;
    isFirst = false;
  };
  while (!text.empty()) {
    // Pairs of digits go to set C. "123" gives 12, the latch 100 and 19 for the single 3 in set B.
    if (text.size() >= 2 && symbology::IsAllDigits(text.substr(0, 2))) {
      change(CodeSet::C);
      values.push_back((text[0] - u'0') * 10 + text[1] - u'0');
      text.remove_prefix(2);
      continue;
    }
    const char16_t c = text.front();
    // FNC1 has the same value in set C, so it needs no latch there.
    const bool staysInC = set == CodeSet::C && c == symbology::kFnc1 && !isFirst;
    if (!staysInC) {
      const CodeSet letters = set == CodeSet::C ? CodeSet::B : set;
      change(ValueOf(c, letters) >= 0 ? letters : letters == CodeSet::A ? CodeSet::B : CodeSet::A);
    }
    values.push_back(ValueOf(c, set));
    text.remove_prefix(1);
  }
  return values;
}

symbology::Widths WidthsOf(int value) {
  // In Code 128, 106 is the longer stop pattern; here it is an ordinary value that a check
  // character can have.
  return value == 106 ? symbology::kCode16KLast : symbology::kCode128[value];
}

}  // namespace

std::string Code16KRenderer::Encode(const Text& text) {
  if (symbology::IsBlank(text)) ThrowInvalidData("is blank");
  CodeSet firstSet = CodeSet::B;
  std::vector<int> values = EncodeText(text, firstSet);
  // One more for the mode character. Seven values make 10 characters and fill two rows; eight make
  // 11 and need a third.
  const size_t characters = values.size() + 1 + kCheckCharacters;
  const size_t rows = std::max(kFewestRows, (characters + kRowCharacters - 1) / kRowCharacters);
  if (rows > kMostRows) {
    throw BarcodeException("Code 16K holds " + std::to_string(kMostRows * kRowCharacters) +
                           " symbol characters; this data needs " + std::to_string(characters) +
                           ".");
  }
  // The mode tells rows and first set at once: three rows that start in set C give 7 * 1 + 2 = 9.
  values.insert(values.begin(),
                kModes * static_cast<int>(rows - kFewestRows) + static_cast<int>(firstSet));
  // Padding fills all places but the last two, which the check characters take.
  values.resize(rows * kRowCharacters - kCheckCharacters, kPad);

  const Text checkText = symbology::Code16KCheck(Text(values.begin(), values.end()));
  SetCheckText(checkText);
  const std::string checks = ToUtf8(checkText);
  // The check text holds two numbers with a semicolon between them; stoi stops there, so "12;34"
  // gives 12 and 34.
  values.push_back(std::stoi(checks));
  values.push_back(std::stoi(checks.substr(checks.find(';') + 1)));

  std::string pattern;
  for (size_t row = 0; row < rows; ++row) {
    const int number = static_cast<int>(row);
    if (row > 0) pattern += '\n';
    AppendModules(pattern, symbology::kCode16KGuards[symbology::Code16KStartGuard(number)]);
    // A bar of one module parts the guard from the characters. These begin with a space and end
    // with a bar, so the stop guard begins with a space too.
    pattern += '1';
    for (size_t i = 0; i < kRowCharacters; ++i) {
      AppendModules(pattern, WidthsOf(values[row * kRowCharacters + i]), First::Space);
    }
    AppendModules(pattern, symbology::kCode16KGuards[symbology::Code16KStopGuard(number)],
                  First::Space);
  }
  return pattern;
}

void Code16KRenderer::ComputeBarHeightPixels() {
  constexpr float kLeast = 0.3f, kMost = 0.4f, kUsual = 0.35f;
  const float dpi = settings_.resolution.dpiY;
  const float asked = BarcodeUnitConverter::ToInches(settings_.unit, dpi, settings_.barHeight);
  // A height outside the range is replaced, not clamped: 0.5 inches become 0.35, not 0.4.
  metrics_.barHeight = WholePixels((asked < kLeast || asked > kMost ? kUsual : asked) * dpi);
}

// The outer lines reach into the quiet zones.
void Code16KRenderer::PaintBorder(SymbolCanvas& canvas) {
  const int left = metrics_.symbolX, width = metrics_.mainWidth;
  const int top = metrics_.symbolY + metrics_.barsTop;
  const int bottom = metrics_.symbolY + metrics_.barsBottom;
  // Held to the space on the left, so that the lines do not start before the picture.
  const int reach = std::min(metrics_.wideWidth / 2, left);
  // Only the inner lines: with top 10, bottom 70 and rows of 30 there is one, at 40.
  for (int y = top + metrics_.barHeight; y < bottom; y += metrics_.barHeight) {
    canvas.FillBar({left, y, width, 1});
  }
  canvas.FillBar({left - reach, top, width + 2 * reach, 1});
  canvas.FillBar({left - reach, bottom, width + 2 * reach, 1});
}

}  // namespace korvo::generator
