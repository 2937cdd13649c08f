#include "generator/linear/code128_renderer.h"

#include <algorithm>

#include "generator/pattern.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::kFnc1;

enum class CodeSet { A, B, C };

// The codeword that starts a symbol in a set, and the one that changes to it.
constexpr char16_t StartOf(CodeSet set) { return 103 + static_cast<int>(set); }
constexpr char16_t SwitchTo(CodeSet set) { return 101 - static_cast<int>(set); }

constexpr char16_t kCodewordFnc1 = 102;
constexpr int kStop = 106;

// The digits that the text begins with, up to four.
size_t CountDigits(TextView text) {
  const TextView head = text.substr(0, 4);
  return std::ranges::find_if_not(head, symbology::IsDigit) - head.begin();
}

// Characters above U+007F are their lower half behind FNC4.
char16_t LowerHalf(char16_t c) { return c & 0x7F; }

// Set A holds the control characters, set B the small letters, both hold the rest.
CodeSet SetFor(char16_t c) { return c != kFnc1 && LowerHalf(c) < 0x20 ? CodeSet::A : CodeSet::B; }

bool Holds(CodeSet set, char16_t c) {
  return set == CodeSet::A ? LowerHalf(c) < 0x60 : LowerHalf(c) >= 0x20;
}

CodeSet ChooseStart(TextView text, int setMode) {
  if (text.starts_with(kFnc1)) return CodeSet::C;
  if (setMode >= 0 && setMode <= 2) return static_cast<CodeSet>(setMode);
  const size_t digits = CountDigits(text);
  if (digits >= 4 || (digits == 2 && text.size() == 2)) return CodeSet::C;
  return SetFor(text[0]);
}

void AppendCharacter(Text& codewords, CodeSet set, char16_t c) {
  // FNC4 has the codeword that would change to the set that is active.
  if (c > 0x7F) codewords += SwitchTo(set);
  const char16_t low = LowerHalf(c);
  codewords += static_cast<char16_t>(low < 0x20 ? low + 64 : low - 32);
}

}  // namespace

Text EncodeCode128(TextView text, int setMode) {
  CodeSet set = ChooseStart(text, setMode);
  Text codewords(1, StartOf(set));
  const auto change = [&](CodeSet next) {
    set = next;
    codewords += SwitchTo(set);
  };

  while (!text.empty()) {
    const size_t digits = CountDigits(text);
    if (text[0] == kFnc1) {
      codewords += kCodewordFnc1;
      text.remove_prefix(1);
    } else if (set == CodeSet::C && digits >= 2) {
      codewords += static_cast<char16_t>((text[0] - u'0') * 10 + text[1] - u'0');
      text.remove_prefix(2);
    } else if (set == CodeSet::C) {
      // A single digit is in both sets: what follows it decides.
      change(SetFor(text[digits < text.size() ? digits : 0]));
    } else if (digits >= 4) {
      change(CodeSet::C);
    } else if (!Holds(set, text[0])) {
      change(SetFor(text[0]));
    } else {
      AppendCharacter(codewords, set, text[0]);
      text.remove_prefix(1);
    }
  }
  return codewords;
}

std::string Code128Renderer::Encode(const Text& text) {
  Text codewords = EncodeCode128(symbology::WithFnc1(text, u"]C1"), settings_.code128SetMode);
  const Text check = symbology::Code128Check(codewords);
  SetCheckText(check);
  codewords += check;

  std::string pattern;
  pattern.reserve(codewords.size() * 11 + 13);
  for (const char16_t codeword : codewords) AppendModules(pattern, symbology::kCode128[codeword]);
  AppendModules(pattern, symbology::kCode128[kStop]);
  return pattern;
}

}  // namespace korvo::generator
