/*
 * Fills lines with the items of a text, one after another, and measures what stands on them.
 * BreakLines calls TakeLine until the items run out; that gathers whole items, or hands a word
 * that is too wide to CutWord. Both move next_ forward or shorten the word it points at, so the
 * items are used up on the way and a second call would find none. MakeLine then trims each line
 * and sums up its width and height.
 */
#include "text/text_lines.h"

#include <algorithm>

namespace korvo::text {
namespace {

constexpr double kTolerance = 0.02;  // for sums of rounded widths

bool IsDrawn(const TextRun& run) {
  return run.characterClass != CharacterClass::kWhiteSpace &&
         run.characterClass != CharacterClass::kLineBreak;
}

TextLine MakeLine(std::vector<TextRun> runs) {
  TextLine line;
  for (const TextRun& run : runs) {
    if (run.characterClass != CharacterClass::kLineBreak) {
      // Fonts count before the trimming below, so a line of blanks keeps its height although its
      // width is 0.
      line.metrics.Merge(run.font->GetMeasurer());
    }
  }
  // Where nothing is drawn, base() is the beginning and all runs go.
  runs.erase(std::find_if(runs.rbegin(), runs.rend(), IsDrawn).base(), runs.end());
  runs.erase(runs.begin(), std::find_if(runs.begin(), runs.end(), IsDrawn));
  for (const TextRun& run : runs) line.width += run.width;
  line.runs = std::move(runs);
  return line;
}

}  // namespace

void VerticalMetrics::Merge(const FontMeasurer& font) {
  ascent = std::max<double>(ascent, font.Ascent());
  descent = std::max<double>(descent, font.Descent());
  lineSpacing = std::max<double>(lineSpacing, font.LineSpacing());
}

void VerticalMetrics::Merge(const PlacedLine& line, float size) {
  for (const PlacedGlyph& glyph : line.glyphs) {
    // The caller has already merged the main font through its measurer.
    if (glyph.typeface == line.typefaces.front().get()) continue;
    ascent = std::max<double>(ascent, glyph.typeface->Ascent() * size);
    descent = std::max<double>(descent, glyph.typeface->Descent() * size);
    lineSpacing = std::max<double>(lineSpacing, glyph.typeface->LineSpacing() * size);
  }
}

std::vector<TextLine> WrappingLineBreaker::BreakLines(double width) {
  std::vector<TextLine> lines;
  while (next_ < items_.size()) lines.push_back(MakeLine(TakeLine(width)));
  return lines;
}

std::vector<TextRun> WrappingLineBreaker::TakeLine(double width) {
  const LayoutItem& first = items_[next_];
  if (first.kind == LayoutItem::kWord && first.width > width + kTolerance) return CutWord(width);
  std::vector<TextRun> line;
  double used = 0;
  for (bool isEnded = false; !isEnded && next_ < items_.size(); ++next_) {
    const LayoutItem& item = items_[next_];
    // Blanks that start within the width join the line however wide they are. At a width of 100, a
    // word of 60 and a blank of 5 make 65; a next word of 40 would reach 105 and starts a new
    // line.
    const bool hangs = item.kind != LayoutItem::kWord && used <= width;
    if (!line.empty() && !hangs && used + item.width > width + kTolerance) break;
    line.insert(line.end(), runs_.begin() + static_cast<ptrdiff_t>(item.firstRun),
                runs_.begin() + static_cast<ptrdiff_t>(item.endRun));
    used += item.width;
    isEnded = item.kind == LayoutItem::kBreak;
  }
  return line;
}

// The rest of the word stays for the next lines.
std::vector<TextRun> WrappingLineBreaker::CutWord(double width) {
  LayoutItem& word = items_[next_];
  std::vector<TextRun> line;
  double used = 0;
  while (word.firstRun < word.endRun) {
    TextRun& run = runs_[word.firstRun];
    // The first character of a line is taken even if it is too wide; otherwise BreakLines would
    // never end.
    TextRun front = measurer_.CutFront(run, width - used, line.empty());
    if (front.text.empty()) break;
    used += front.width;
    line.push_back(std::move(front));
    if (!run.text.empty()) break;
    ++word.firstRun;
  }
  // TakeLine decides by this width whether the rest must be cut again. At a width of 35, a word of
  // eight characters of 10 gives up 30 and leaves 50, then 30 and leaves 20, which fits.
  word.width -= used;
  if (word.firstRun == word.endRun) ++next_;
  return line;
}

}  // namespace korvo::text
