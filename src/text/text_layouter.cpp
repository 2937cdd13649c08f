/*
 * Turns a text into runs, each with a pen position. Layout prepares the text, breaks it into
 * lines, drops those that do not fit, and walks down the rest, adding up their spacings to find
 * the baselines. Lines are made in one of two ways: a text that needs shaping goes through
 * LineBreaker and gives one run per line, another goes through WrappingLineBreaker and gives a run
 * for each stretch of one font and class. Both hold views into the prepared text, which has to
 * live until the placed runs have copied their parts.
 */
#include "text/text_layouter.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "common/errors.h"
#include "common/limits.h"
#include "text/code_points.h"
#include "text/line_breaker.h"
#include "text/paragraph.h"
#include "text/shaped_text.h"
#include "text/text_lines.h"

namespace korvo::text {
namespace {

// The text with a blank for every control character but tabs and line breaks.
Text PrepareText(TextView text) {
  Text prepared;
  int count = 0;
  for (size_t i = 0; i < text.size();) {
    const char32_t codePoint = NextCodePoint(text, i);
    if (++count > limits::kMaxLayoutCharacters) {
      throw ArgumentException("A text that is laid out has more than " +
                              std::to_string(limits::kMaxLayoutCharacters) + " characters.");
    }
    // Only the category of control characters counts, so format characters such as the zero-width
    // joiner stay in the text.
    const bool isControl = u_charType(static_cast<UChar32>(codePoint)) == U_CONTROL_CHAR;
    const bool isKept = codePoint == '\t' || codePoint == '\n' || codePoint == '\r';
    AppendCodePoint(prepared, isControl && !isKept ? U' ' : codePoint);
  }
  return prepared;
}

// What stands before something that is aligned in free room.
double Indent(int alignment, double room) {
  // Room may be negative: a centred line that is 10 too wide starts 5 before the edge and hangs
  // over both sides alike.
  return alignment == 1 ? room / 2 : alignment == 2 ? room : 0;
}

// The lines of a vertical text run from right to left.
int LineAlignment(const StringFormat& format) {
  const bool isSwapped =
      format.IsVertical() && (format.lineAlignment == 0 || format.lineAlignment == 2);
  return isSwapped ? 2 - format.lineAlignment : format.lineAlignment;
}

// How many lines are drawn: the first one, and those behind it that fit.
size_t CountVisible(const std::vector<TextLine>& lines, const StringFormat& format, double height) {
  if (!format.IsLineLimit() && format.trimming == 0) return lines.size();
  double used = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (i > 0 && used + lines[i].metrics.Height() > height) return i;
    used += lines[i].metrics.lineSpacing;
  }
  return lines.size();
}

// Letters of these scripts hang together.
bool IsJoined(TextView text) {
  return std::ranges::any_of(text, [](char16_t c) {
    UErrorCode error = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(c, &error);
    return u_getIntPropertyValue(c, UCHAR_JOINING_TYPE) == U_JT_DUAL_JOINING ||
           script == USCRIPT_DEVANAGARI || script == USCRIPT_BENGALI || script == USCRIPT_GURMUKHI;
  });
}

// Any number of line breaks ends one line.
std::vector<TextLine> BreakShapedLines(TextView text, const Font& font, float tracking,
                                       double width) {
  constexpr TextView kBreaks = u"\r\n";
  // Tracking would tear the strokes between joined letters, so one such letter turns it off for
  // the whole text.
  const float spread = IsJoined(text) ? 1 : tracking;
  std::vector<TextLine> lines;
  for (size_t start = text.find_first_not_of(kBreaks); start != TextView::npos;) {
    const size_t end = std::min(text.find_first_of(kBreaks, start), text.size());
    const TextView words = text.substr(start, end - start);
    const Paragraph paragraph(words, font);
    // The breaker knows nothing of tracking, so it gets the width without it: at 1.03, a width of
    // 103 becomes 100, and a line with an advance of 100 is 103 wide again below.
    LineBreaker breaker(words, paragraph, static_cast<float>(width) / spread, font.Size());
    for (LineBreaker::Line& part : breaker.Break()) {
      TextLine& line = lines.emplace_back();
      line.width = part.placed.advance * spread;
      line.metrics.Merge(font.GetMeasurer());
      // This reads the placed glyphs, so it has to come before they are moved into the line.
      line.metrics.Merge(part.placed, font.Size());
      line.shaped = std::make_shared<const PlacedLine>(std::move(part.placed));
      line.text = words.substr(part.first, part.end - part.first);
    }
    start = text.find_first_not_of(kBreaks, end);
  }
  return lines;
}

std::vector<TextLine> BreakLines(TextView text, const TextLayoutRequest& request, double width) {
  const float tracking = request.format.tracking;
  if (ShapedText::IsNeededFor(text)) return BreakShapedLines(text, *request.font, tracking, width);
  const RunMeasurer measurer(tracking);
  return WrappingLineBreaker(FontFallbackRunSplitter(request.font).Split(text, measurer), measurer)
      .BreakLines(width);
}

PlacedRun PlaceShapedLine(const TextLine& line, std::shared_ptr<const Font> font, PointF pen) {
  const auto width = static_cast<float>(line.width);
  // The stretch that tracking added is shared out among the letters: an advance of 100 made 103
  // wide puts 0.3 behind each of 10 letters. At least 1 keeps a line without letters from dividing
  // by zero.
  const auto letters = static_cast<float>(std::max(line.shaped->CountLetters(), 1));
  return {.text = Text(line.text),
          .font = std::move(font),
          .origin = pen,
          .width = width,
          .spacing = (width - line.shaped->advance) / letters,
          .shaped = line.shaped};
}

void PlaceRuns(const std::vector<TextRun>& runs, double x, double baseline,
               const RunMeasurer& measurer, std::vector<PlacedRun>& placed) {
  for (const TextRun& run : runs) {
    const double width = measurer.Width(run.text, *run.font);
    placed.push_back({.text = Text(run.text),
                      .font = run.font,
                      .origin = {static_cast<float>(x), static_cast<float>(baseline)},
                      .width = static_cast<float>(width),
                      .spacing = static_cast<float>(measurer.ExtraSpacing(run.text, *run.font))});
    // The pen is summed as a double and rounded only for each origin, so rounding does not add up
    // along the line.
    x += width;
  }
}

}  // namespace

TextLayoutBox TextLayoutBox::In(const RectangleF& area, const StringFormat& format) {
  constexpr float kEndless = std::numeric_limits<float>::max();
  // Without wrapping the height is endless too, so CountVisible then drops no lines. The alignment
  // size keeps the true sides: at a width of 0, with equal margins, a centred line has its middle
  // at the origin.
  const auto limit = [&](float side) { return format.IsNoWrap() || side == 0 ? kEndless : side; };
  TextLayoutBox box{{limit(area.width), limit(area.height)}, area.Location(), area.Size()};
  if (format.IsVertical()) {
    // An area 100 wide and 300 high gives lines up to 300 long, stacked across 100. The origin
    // stays as it is.
    std::swap(box.wrapSize.width, box.wrapSize.height);
    std::swap(box.alignmentSize.width, box.alignmentSize.height);
  }
  return box;
}

std::vector<PlacedRun> TextLayouter::Layout(const TextLayoutRequest& request,
                                            const TextLayoutBox& box) {
  const StringFormat& format = request.format;
  // The lines below point into this copy, so it must outlive them.
  const Text text = PrepareText(request.text);
  const double leading = format.leadingMargin * request.font->Size();
  const double margins = leading + format.trailingMargin * request.font->Size();
  std::vector<TextLine> lines = BreakLines(text, request, box.wrapSize.width - margins);
  // Lines are dropped before the heights are summed, so that the block is aligned by what is
  // drawn.
  lines.resize(CountVisible(lines, format, box.wrapSize.height));

  double height = 0;
  for (const TextLine& line : lines) height += line.metrics.lineSpacing;
  double top = box.origin.y + Indent(LineAlignment(format), box.alignmentSize.height - height);
  const RunMeasurer measurer(format.tracking);
  std::vector<PlacedRun> placed;
  for (const TextLine& line : lines) {
    const double room = box.alignmentSize.width - margins - line.width;
    const double x = box.origin.x + leading + Indent(format.alignment, room);
    const double baseline = top + line.metrics.ascent;
    if (line.shaped) {
      const PointF pen = {static_cast<float>(x), static_cast<float>(baseline)};
      placed.push_back(PlaceShapedLine(line, request.font, pen));
    } else {
      PlaceRuns(line.runs, x, baseline, measurer, placed);
    }
    // A line that holds only a line break has no spacing, so blank lines leave no gap.
    top += line.metrics.lineSpacing;
  }
  return placed;
}

}  // namespace korvo::text
