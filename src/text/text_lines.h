#pragma once

#include <vector>

#include "text/placed_line.h"
#include "text/text_runs.h"

namespace korvo::text {

// The room that a line takes above and below its baseline, and up to the next one.
struct VerticalMetrics {
  double ascent = 0, descent = 0, lineSpacing = 0;

  double Height() const { return ascent + descent; }
  // Makes room for a font.
  void Merge(const FontMeasurer& font);
  // Makes room for the other faces that a line takes glyphs from.
  void Merge(const PlacedLine& line, float size);
};

// What stands on one line, without the white space at its ends; nothing, and no height, where only
// a line break does.
struct TextLine {
  std::vector<TextRun> runs;
  double width = 0;
  VerticalMetrics metrics;
  // Instead of the runs, where the text needs shaping.
  std::shared_ptr<const PlacedLine> shaped;
  TextView text;
};

// Breaks a text between words, and words that are wider than a line between characters. White space
// may hang over the end.
class WrappingLineBreaker {
 public:
  WrappingLineBreaker(std::vector<TextRun> runs, const RunMeasurer& measurer)
      : runs_(std::move(runs)), items_(ItemBuilder::Build(runs_)), measurer_(measurer) {}

  // Once.
  std::vector<TextLine> BreakLines(double width);

 private:
  std::vector<TextRun> TakeLine(double width);
  std::vector<TextRun> CutWord(double width);

  std::vector<TextRun> runs_;
  std::vector<LayoutItem> items_;
  RunMeasurer measurer_;
  size_t next_ = 0;  // of the items
};

}  // namespace korvo::text
