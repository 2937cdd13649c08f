/*
 * Sets text whose letters join, stack or run from right to left. The constructor gives the whole
 * text to ICU's bidirectional algorithm once, and cuts it into items of one typeface, one script
 * and either spaces or none. Line then asks for the visual runs of a range, and PlaceRun clips the
 * items to each run and appends their glyphs from left to right. Items hold bare pointers to
 * typefaces, which the list of typefaces keeps alive and which each line gets as well.
 */
#include "text/shaped_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <new>
#include <utility>

#include "text/code_points.h"
#include "text/font_resolver.h"

namespace korvo::text {
namespace {

// Belongs to the letter before it.
bool IsMark(char32_t codePoint) {
  return (U_GET_GC_MASK(static_cast<UChar32>(codePoint)) & U_GC_M_MASK) != 0 ||
         IsNeverDrawn(codePoint);
}

// Any failure that ICU reports is taken for a lack of memory.
void CheckMemory(UErrorCode error) {
  if (U_FAILURE(error)) throw std::bad_alloc();
}

// Around all glyphs, and the baseline.
RectangleF InkOf(const std::vector<PlacedGlyph>& glyphs) {
  // Top and bottom start on the baseline and can only move away from it, while left and right have
  // no such anchor and start from the first glyph with ink. One glyph with ink from x 5 to 9 and y
  // -7 to -2 gives {5, -7, 4, 7}.
  float left = 0, right = 0, top = 0, bottom = 0;
  bool isFirst = true;
  for (const PlacedGlyph& glyph : glyphs) {
    if (glyph.isSpace || glyph.ink.width == 0) continue;
    left = isFirst ? glyph.ink.x : std::min(left, glyph.ink.x);
    right = isFirst ? glyph.ink.Right() : std::max(right, glyph.ink.Right());
    top = std::min(top, glyph.ink.y);
    bottom = std::max(bottom, glyph.ink.Bottom());
    isFirst = false;
  }
  return {left, top, right - left, bottom - top};
}

// USCRIPT_COMMON for characters that stand by themselves.
UScriptCode ScriptOf(char32_t codePoint) {
  // ICU has these selectors as inherited, which the switch below would turn into USCRIPT_COMMON.
  // As Han they send their item through shaping, together with the sign before them.
  const auto c = static_cast<UChar32>(codePoint);
  // The forms of Chinese signs in names.
  if (codePoint >= 0xE0100 && codePoint < 0xE01F0) return USCRIPT_HAN;
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(c, &error);
  if (U_FAILURE(error)) return USCRIPT_COMMON;
  switch (script) {
    case USCRIPT_INHERITED:
    case USCRIPT_UNKNOWN:
    case USCRIPT_LATIN:
    case USCRIPT_GREEK:
    case USCRIPT_CYRILLIC:
    case USCRIPT_HAN:
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
    case USCRIPT_BOPOMOFO:
    case USCRIPT_YI:
      return USCRIPT_COMMON;
    // A whole syllable such as U+AC00 has a glyph of its own, but single jamo must be joined into
    // a block and so keep their script.
    case USCRIPT_HANGUL: {
      const int type = u_getIntPropertyValue(c, UCHAR_HANGUL_SYLLABLE_TYPE);
      const bool isPart =
          type == U_HST_LEADING_JAMO || type == U_HST_VOWEL_JAMO || type == U_HST_TRAILING_JAMO;
      return isPart ? script : USCRIPT_COMMON;
    }
    default:
      return script;
  }
}

// True for right-to-left letters, Arabic-Indic digits and the controls that embed, override or
// isolate. The classes listed here bring in no right-to-left order by themselves.
bool SteersDirection(char32_t codePoint) {
  switch (u_charDirection(static_cast<UChar32>(codePoint))) {
    case U_LEFT_TO_RIGHT:
    case U_EUROPEAN_NUMBER:
    case U_EUROPEAN_NUMBER_SEPARATOR:
    case U_EUROPEAN_NUMBER_TERMINATOR:
    case U_COMMON_NUMBER_SEPARATOR:
    case U_BLOCK_SEPARATOR:
    case U_SEGMENT_SEPARATOR:
    case U_WHITE_SPACE_NEUTRAL:
    case U_OTHER_NEUTRAL:
    case U_DIR_NON_SPACING_MARK:
    case U_BOUNDARY_NEUTRAL:
      return false;
    default:
      return true;
  }
}

}  // namespace

bool ShapedText::IsNeededFor(TextView text) {
  constexpr char16_t kFirstOther = 0x530;  // behind Latin, Greek and Cyrillic letters
  // Most Western text ends here without being decoded. Surrogates lie above the limit, so
  // characters beyond the basic plane reach the loop below.
  if (std::ranges::all_of(text, [](char16_t c) { return c < kFirstOther; })) return false;
  for (size_t at = 0; at < text.size();) {
    const char32_t codePoint = NextCodePoint(text, at);
    if (codePoint < kFirstOther) continue;
    if (ScriptOf(codePoint) != USCRIPT_COMMON || SteersDirection(codePoint)) return true;
  }
  return false;
}

ShapedText::Order ShapedText::NewOrder() {
  Order order(ubidi_open());
  if (!order) throw std::bad_alloc();
  return order;
}

ShapedText::ShapedText(Text text, const Font& font, UBiDiLevel direction)
    : text_(std::move(text)), font_(font), order_(NewOrder()) {
  UErrorCode error = U_ZERO_ERROR;
  // ICU keeps a pointer to the characters, so it must get the member, which outlives order_, and
  // not the parameter that was moved from.
  ubidi_setPara(order_.get(), text_.data(), static_cast<int32_t>(text_.size()), direction, nullptr,
                &error);
  CheckMemory(error);
  // The font's own face must be in the list before the first ReadItem, since Choose takes the
  // front entry for it.
  typefaces_.push_back(FontResolver::GetTypeface(font));
  for (size_t start = 0; start < text_.size();) {
    const Item item = ReadItem(start);
    start = item.end;
    // Letters that agree in all three grow the last item, so a Hebrew word in one face is shaped
    // as a whole and not letter by letter.
    const bool goesOn = !items_.empty() && items_.back().typeface == item.typeface &&
                        items_.back().script == item.script &&
                        items_.back().isSpace == item.isSpace;
    if (goesOn) {
      items_.back().end = item.end;
    } else {
      items_.push_back(item);
    }
  }
  FindNeighbours();
}

// Brackets, say, may look otherwise in each script.
void ShapedText::FindNeighbours() {
  const auto hasScript = [](const Item& item) { return item.script != USCRIPT_COMMON; };
  const auto first = std::ranges::find_if(items_, hasScript);
  // Items before the first one with a script look ahead to it, all others look back. In "(" +
  // Arabic + ")" + Hebrew, both brackets get Arabic. Without any script, all stay USCRIPT_COMMON.
  UScriptCode last = first == items_.end() ? USCRIPT_COMMON : first->script;
  for (Item& item : items_) {
    if (hasScript(item)) last = item.script;
    item.neighbour = last;
  }
}

// One letter with its marks.
ShapedText::Item ShapedText::ReadItem(size_t start) {
  size_t end = start;
  std::u32string letter;
  UScriptCode script = USCRIPT_COMMON;
  while (end < text_.size()) {
    size_t next = end;
    const char32_t codePoint = NextCodePoint(text_, next);
    // The first character is taken even if it is a mark, so each call moves on by at least one
    // character.
    if (end > start && !IsMark(codePoint)) break;
    // Characters that are never drawn stay in the item but not in the letter, so that a face
    // without glyphs for them is not passed over.
    if (!IsNeverDrawn(codePoint)) letter += codePoint;
    // The first character with a script decides, so a mark can give its script to a sign that has
    // none.
    if (script == USCRIPT_COMMON) script = ScriptOf(codePoint);
    end = next;
  }
  return {start, end, Choose(letter), script, letter == U" "};
}

// The font's own face, another one where that lacks something, and where no face has all, one that
// has the letter itself.
const raster::Typeface* ShapedText::Choose(std::u32string_view letter) {
  const raster::Typeface* const own = typefaces_.front().get();
  const auto firstMissing = [&](const raster::Typeface& typeface) {
    return std::ranges::find_if(letter, [&](char32_t c) { return typeface.GlyphOf(c) == 0; });
  };
  const auto missing = firstMissing(*own);
  // An empty letter ends here too, so front() below has a character to return.
  if (missing == letter.end()) return own;
  // Looks for a face by the first missing character, then by the letter itself, and takes one only
  // if it has every character. If a mark is missing, the first try may find a face with the mark
  // but not the letter.
  for (const char32_t codePoint : {*missing, letter.front()}) {
    auto other = FontResolver::GetTypefaceWith(codePoint, font_);
    if (other && firstMissing(*other) == letter.end()) return Keep(std::move(other));
  }
  // No face has all. If the letter itself is missing, one that has it is better than none; if only
  // a mark is missing, the own face stays.
  auto other = missing == letter.begin() ? FontResolver::GetTypefaceWith(*missing, font_) : nullptr;
  return other ? Keep(std::move(other)) : own;
}

const raster::Typeface* ShapedText::Keep(std::shared_ptr<const raster::Typeface> typeface) {
  // Each face is kept once, compared by pointer. Without this entry the item's bare pointer could
  // outlive its face.
  if (std::ranges::find(typefaces_, typeface) == typefaces_.end()) typefaces_.push_back(typeface);
  return typeface.get();
}

PlacedLine ShapedText::Line(size_t first, size_t end) const {
  PlacedLine line;
  line.typefaces = typefaces_;
  if (first >= end) return line;
  // The line gets an object of its own, as the paragraph's order serves every call and must stay
  // as it is.
  const Order order = NewOrder();
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setLine(order_.get(), static_cast<int32_t>(first), static_cast<int32_t>(end), order.get(),
                &error);
  const int runs = ubidi_countRuns(order.get(), &error);
  CheckMemory(error);
  for (int run = 0; run < runs; ++run) {
    int32_t start = 0, length = 0;
    const bool isRightToLeft = ubidi_getVisualRun(order.get(), run, &start, &length) == UBIDI_RTL;
    // ICU counts a run from the start of the line: with first = 10, a run at 3 of length 4 covers
    // 13 to 17 of the text.
    PlaceRun(first + start, first + start + length, isRightToLeft, line);
  }
  line.ink = InkOf(line.glyphs);
  return line;
}

void ShapedText::PlaceRun(size_t start, size_t end, bool isRightToLeft, PlacedLine& line) const {
  std::vector<Item> items;
  // Finds the first item that ends behind start. With items ending at 4, 9 and 12 and start = 4,
  // that is the second one. The copies are then clipped, as a line or run may begin or end inside
  // an item.
  for (auto item = std::ranges::upper_bound(items_, start, {}, &Item::end);
       item != items_.end() && item->start < end; ++item) {
    items.push_back(*item);
    items.back().start = std::max(item->start, start);
    items.back().end = std::min(item->end, end);
  }
  // Glyphs are appended from the left, where a right-to-left run has its last item.
  if (isRightToLeft) std::ranges::reverse(items);
  for (const Item& item : items) {
    // In a right-to-left run, signs without a script are shaped as well, under their neighbour's
    // script. Spaces without one never need it.
    const bool isAsTyped = item.script == USCRIPT_COMMON && (item.isSpace || !isRightToLeft);
    if (!isAsTyped) {
      const raster::ShapingPart part{item.start, item.end - item.start,
                                     uscript_getShortName(item.neighbour), isRightToLeft};
      // Shape gets the whole text and the part's place in it, so the letters around the part are
      // at hand when a line breaks between joined ones.
      for (const raster::ShapedGlyph& glyph : item.typeface->Shape(text_, part)) {
        line.Append(*item.typeface, glyph, font_.Size(), item.isSpace);
      }
      continue;
    }
    // Walks forward even in a right-to-left run, where only spaces come here and their order makes
    // no difference to the eye.
    for (size_t at = item.start; at < item.end;) {
      const size_t position = at;
      const char32_t codePoint = NextCodePoint(text_, at);
      if (IsNeverDrawn(codePoint)) continue;
      const raster::CharacterGlyph glyph = item.typeface->GlyphsOf({&codePoint, 1})[0];
      line.Append(*item.typeface, {glyph, {}, position}, font_.Size(), item.isSpace);
    }
  }
}

}  // namespace korvo::text
