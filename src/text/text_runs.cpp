/*
 * Splits a text into runs of one font and class, measures them, and groups them into the items
 * between which lines may end. Split walks the text once, so its runs follow each other without
 * gaps, and measures them when they are complete. Build then refers to the runs by index, so their
 * vector has to keep its order. RunMeasurer puts the tracking into all widths, and later cuts
 * words that are too wide for a line.
 */
#include "text/text_runs.h"

#include <algorithm>

#include "text/code_points.h"

namespace korvo::text {
namespace {

CharacterClass ClassOf(char32_t codePoint) {
  // Other blanks, such as the no-break space, count as parts of words and are not trimmed from the
  // ends of lines.
  if (codePoint == ' ' || codePoint == '\t') return CharacterClass::kWhiteSpace;
  if (codePoint == '\n' || codePoint == '\r') return CharacterClass::kLineBreak;
  return UnicodeScripts::IsWideCjk(codePoint) ? CharacterClass::kWide : CharacterClass::kOrdinary;
}

// Whether a run goes on with the word or white space before it.
bool Continues(LayoutItem::Kind item, CharacterClass run) {
  switch (item) {
    case LayoutItem::kWord:
      return run == CharacterClass::kOrdinary;
    case LayoutItem::kSpace:
      return run == CharacterClass::kWhiteSpace;
    default:
      return false;
  }
}

LayoutItem::Kind KindOf(CharacterClass run) {
  switch (run) {
    case CharacterClass::kWhiteSpace:
      return LayoutItem::kSpace;
    case CharacterClass::kLineBreak:
      return LayoutItem::kBreak;
    default:
      return LayoutItem::kWord;
  }
}

}  // namespace

void RunMeasurer::Measure(TextRun& run) const { run.width = Width(run.text, *run.font); }

double RunMeasurer::Width(TextView text, const Font& font) const {
  return font.Face().MeasureString(text, font.Size()) * tracking_;
}

double RunMeasurer::ExtraSpacing(TextView text, const Font& font) const {
  const int count = CodePoints::Count(text);
  const float width = font.Face().MeasureString(text, font.Size());
  // Ten characters that measure 50 get 1.5 more at a tracking of 1.03, which is 0.15 behind each.
  return count == 0 ? 0 : width * (tracking_ - 1) / count;
}

TextRun RunMeasurer::CutFront(TextRun& run, double width, bool takesAny) const {
  const FontFace& face = run.font->Face();
  const double scale = tracking_ * run.font->Size() / face.unitsPerEm;
  // Advances are summed in whole font units and scaled only to compare, so no rounding builds up.
  // At size 12 with 1000 units per em and no tracking, advances of 500 are 6 wide, and a width of
  // 20 takes three of them.
  int64_t units = 0;
  size_t end = 0;
  for (size_t next = 0; next < run.text.size(); end = next) {
    const int advance = face.GetAdvanceWidth(NextCodePoint(run.text, next));
    const bool isFirst = takesAny && end == 0;
    // A mark without a width of its own stays with its letter.
    if (!isFirst && advance != 0 && static_cast<double>(units + advance) * scale > width) break;
    units += advance;
  }
  TextRun front = run;
  front.text = run.text.substr(0, end);
  front.width = static_cast<double>(units) * scale;
  // The front has its view by now. If nothing fitted, it is empty and the run stays as it was.
  run.text.remove_prefix(end);
  run.width -= front.width;
  return front;
}

std::vector<TextRun> FontFallbackRunSplitter::Split(TextView text, const RunMeasurer& measurer) {
  std::vector<TextRun> runs;
  for (size_t next = 0; next < text.size();) {
    const size_t start = next;
    const char32_t codePoint = NextCodePoint(text, next);
    const CharacterClass characterClass = ClassOf(codePoint);
    const bool isBreak = characterClass == CharacterClass::kLineBreak;
    const std::shared_ptr<const Font>& font = isBreak ? font_ : fonts_.FontOf(codePoint);
    // Lines may end between wide characters that come from another font.
    const bool standsAlone = characterClass == CharacterClass::kWide && font != font_;
    // Line breaks in a row share class and font, so they become one run and end just one line.
    if (runs.empty() || standsAlone || runs.back().characterClass != characterClass ||
        runs.back().font != font) {
      runs.push_back({text.substr(start, 0), font, characterClass});
    }
    TextRun& run = runs.back();
    // The run ends where this character starts, so a longer view over the same text takes it in.
    run.text = {run.text.data(), run.text.size() + next - start};
  }
  for (TextRun& run : runs) {
    // Line breaks keep a width of 0.
    if (run.characterClass != CharacterClass::kLineBreak) measurer.Measure(run);
  }
  return runs;
}

std::vector<LayoutItem> ItemBuilder::Build(const std::vector<TextRun>& runs) {
  std::vector<LayoutItem> items;
  for (size_t i = 0; i < runs.size(); ++i) {
    const CharacterClass characterClass = runs[i].characterClass;
    // A change of font alone does not end a word. The runs "ab", a wide character and "c" make two
    // items: "ab", and the wide character together with "c".
    if (items.empty() || !Continues(items.back().kind, characterClass)) {
      items.push_back({KindOf(characterClass), i, i});
    }
    items.back().endRun = i + 1;
    items.back().width += runs[i].width;
  }
  return items;
}

}  // namespace korvo::text
