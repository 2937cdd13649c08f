/*
 * Turns a typed line into the characters to be drawn from left to right, with ICU telling the
 * Arabic forms and the direction of each run. JoinLetters comes first, because joining depends on
 * neighbours in typed order, and InSeenOrder then moves the characters about. Both find their way
 * by the typed positions that each character carries. Lines with nothing at or above U+0590 pass
 * through both without a call to ICU.
 */
#include "text/seen_line.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>
#include <new>

namespace korvo::text {
namespace {

constexpr char16_t kFirstHebrew = 0x590;
constexpr char16_t kLam = 0x644;
constexpr char32_t kJoiner = 0x200D;

bool IsArabicLetter(char32_t c) { return c >= 0x620 && c <= 0x6FF; }

// Lam and an alef behind it are written as one letter.
bool IsLamAlef(char16_t form) { return form >= 0xFEF5 && form <= 0xFEFC; }

// ICU's warnings, such as one for a result without a closing zero, are not failures and pass.
void CheckMemory(UErrorCode error) {
  if (U_FAILURE(error)) throw std::bad_alloc();
}

// ICU joins letters across few marks and ends a text at a zero: it is shown nothing but letters.
void JoinArabicLetters(std::vector<LineCharacter>& characters, const CanDrawForm& canDraw) {
  std::vector<LineCharacter*> letters;
  Text typed;
  for (LineCharacter& character : characters) {
    if (character.isMark) continue;
    letters.push_back(&character);
    const bool counts = IsArabicLetter(character.codePoint) || character.codePoint == kJoiner;
    // Each letter gives exactly one unit, even one beyond 16 bits, so typed[i] and letters[i]
    // belong together. The space keeps letters on its two sides from joining.
    typed += counts ? static_cast<char16_t>(character.codePoint) : u' ';
  }
  Text joined(typed.size(), u'\0');
  UErrorCode error = U_ZERO_ERROR;
  const auto length = static_cast<int32_t>(typed.size());
  u_shapeArabic(typed.data(), length, joined.data(), length, U_SHAPE_LETTERS_SHAPE, &error);
  CheckMemory(error);

  size_t i = 0;
  for (const char16_t form : joined) {
    // Each lam-alef pair makes the result one form shorter and leaves unused units at its end.
    // Lam, alef, beh give two forms: i goes from 0 to 2 to 3, and the loop stops.
    if (i == typed.size()) break;
    const bool isPair = typed[i] == kLam && IsLamAlef(form);
    if (IsArabicLetter(typed[i]) && canDraw(typed[i], form)) {
      letters[i]->codePoint = form;
      // The alef is now part of the form before it. As a joiner it is erased by JoinLetters.
      if (isPair) letters[i + 1]->codePoint = kJoiner;
    }
    i += isPair ? 2 : 1;
  }
}

}  // namespace

bool IsNeverDrawn(char32_t codePoint) {
  if (codePoint < kFirstHebrew) return false;
  return u_hasBinaryProperty(static_cast<UChar32>(codePoint), UCHAR_BIDI_CONTROL) ||
         u_hasBinaryProperty(static_cast<UChar32>(codePoint), UCHAR_JOIN_CONTROL);
}

bool IsSeenAsTyped(TextView line) {
  // Surrogates lie above the limit too, so characters beyond 16 bits take the longer way.
  return std::ranges::all_of(line, [](char16_t c) { return c < kFirstHebrew; });
}

std::vector<LineCharacter> JoinLetters(TextView line, const CanDrawForm& canDraw) {
  std::vector<LineCharacter> characters;
  characters.reserve(line.size());
  const bool isPlain = IsSeenAsTyped(line);
  for (size_t position = 0; position < line.size();) {
    LineCharacter character{.position = position};
    character.codePoint = NextCodePoint(line, position);
    character.isMark =
        !isPlain && u_charType(static_cast<UChar32>(character.codePoint)) == U_NON_SPACING_MARK;
    characters.push_back(character);
  }
  if (isPlain) return characters;
  if (std::ranges::any_of(line, IsArabicLetter)) JoinArabicLetters(characters, canDraw);
  // Only now, since joiners had to be there while the forms were chosen.
  std::erase_if(characters, [](const LineCharacter& c) { return IsNeverDrawn(c.codePoint); });
  return characters;
}

std::vector<LineCharacter> InSeenOrder(TextView line, std::vector<LineCharacter> characters) {
  if (IsSeenAsTyped(line)) return characters;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
  if (!order) throw std::bad_alloc();
  UErrorCode error = U_ZERO_ERROR;
  // ICU keeps a pointer to the text, so `line` must stay alive as long as `order`. After a failure
  // here the next call does nothing, and one check serves both.
  ubidi_setPara(order.get(), line.data(), static_cast<int32_t>(line.size()), UBIDI_DEFAULT_LTR,
                nullptr, &error);
  const int runs = ubidi_countRuns(order.get(), &error);
  CheckMemory(error);

  std::vector<LineCharacter> seen;
  seen.reserve(characters.size());
  for (int run = 0; run < runs; ++run) {
    int32_t start = 0, length = 0;
    const bool isRightToLeft = ubidi_getVisualRun(order.get(), run, &start, &length) == UBIDI_RTL;
    const auto at = [&](int32_t position) {
      // Works because the characters are still sorted by position. A run's start may have been
      // erased or merged; the next character kept is then found.
      return std::ranges::lower_bound(characters, static_cast<size_t>(position), {},
                                      &LineCharacter::position);
    };
    const auto first = at(start);
    auto end = at(start + length);
    if (!isRightToLeft) {
      seen.insert(seen.end(), first, end);
      continue;
    }
    // Takes a run from its back, one letter with its marks at a time: A, mark, B becomes B, A,
    // mark.
    while (end != first) {
      auto letter = end - 1;
      while (letter != first && letter->isMark) --letter;
      letter->codePoint =
          static_cast<char32_t>(u_charMirror(static_cast<UChar32>(letter->codePoint)));
      seen.insert(seen.end(), letter, end);
      end = letter;
    }
  }
  return seen;
}

}  // namespace korvo::text
