#include "text/text_layouter.h"

#include <unicode/uchar.h>

#include <limits>
#include <string>

#include "common/errors.h"
#include "common/limits.h"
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
    const bool isControl = u_charType(static_cast<UChar32>(codePoint)) == U_CONTROL_CHAR;
    const bool isKept = codePoint == '\t' || codePoint == '\n' || codePoint == '\r';
    AppendCodePoint(prepared, isControl && !isKept ? U' ' : codePoint);
  }
  return prepared;
}

// What stands before something that is aligned in free room.
double Indent(int alignment, double room) {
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

}  // namespace

TextLayoutBox TextLayoutBox::In(const RectangleF& area, const StringFormat& format) {
  constexpr float kEndless = std::numeric_limits<float>::max();
  const auto limit = [&](float side) { return format.IsNoWrap() || side == 0 ? kEndless : side; };
  TextLayoutBox box{{limit(area.width), limit(area.height)}, area.Location(), area.Size()};
  if (format.IsVertical()) {
    std::swap(box.wrapSize.width, box.wrapSize.height);
    std::swap(box.alignmentSize.width, box.alignmentSize.height);
  }
  return box;
}

std::vector<PlacedRun> TextLayouter::Layout(const TextLayoutRequest& request,
                                            const TextLayoutBox& box, FontFamilySource& fonts) {
  const StringFormat& format = request.format;
  const Text text = PrepareText(request.text);
  const RunMeasurer measurer(format.tracking);
  FontFallbackRunSplitter splitter(request.font, fonts);
  WrappingLineBreaker breaker(splitter.Split(text, measurer), measurer);
  const double leading = format.leadingMargin * request.font->Size();
  const double margins = leading + format.trailingMargin * request.font->Size();
  std::vector<TextLine> lines = breaker.BreakLines(box.wrapSize.width - margins);
  lines.resize(CountVisible(lines, format, box.wrapSize.height));

  double height = 0;
  for (const TextLine& line : lines) height += line.metrics.lineSpacing;
  double top = box.origin.y + Indent(LineAlignment(format), box.alignmentSize.height - height);
  std::vector<PlacedRun> placed;
  for (const TextLine& line : lines) {
    const double room = box.alignmentSize.width - margins - line.width;
    double x = box.origin.x + leading + Indent(format.alignment, room);
    const double baseline = top + line.metrics.ascent;
    for (const TextRun& run : line.runs) {
      placed.push_back({Text(run.text),
                        run.font,
                        {static_cast<float>(x), static_cast<float>(baseline)},
                        static_cast<float>(run.width),
                        static_cast<float>(measurer.ExtraSpacing(run))});
      x += run.width;
    }
    top += line.metrics.lineSpacing;
  }
  return placed;
}

}  // namespace korvo::text
