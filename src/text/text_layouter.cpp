#include "text/text_layouter.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <limits>
#include <string>

#include "common/errors.h"
#include "common/limits.h"
#include "text/code_points.h"
#include "text/seen_line.h"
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

bool HasRightToLeft(TextView line) {
  for (CodePointEnumerator points(line); points.MoveNext();) {
    const auto direction = u_charDirection(static_cast<UChar32>(points.Current()));
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

// A line's runs from left to right, not placed yet.
std::vector<PlacedRun> InSeenOrder(const std::vector<TextRun>& runs) {
  std::vector<PlacedRun> seen;
  if (runs.empty()) return seen;
  const TextView last = runs.back().text;
  const TextView line(runs.front().text.data(), last.data() + last.size());
  if (!HasRightToLeft(line)) {
    for (const TextRun& run : runs) seen.push_back({.text = Text(run.text), .font = run.font});
    return seen;
  }
  const auto isAsJoined = [](char32_t, char32_t) { return false; };
  const TextRun* current = nullptr;
  for (const LineCharacter& character : text::InSeenOrder(line, JoinLetters(line, isAsJoined))) {
    const char16_t* const position = line.data() + character.position;
    const auto next = std::ranges::upper_bound(runs, position, {},
                                               [](const TextRun& run) { return run.text.data(); });
    if (current != &next[-1]) {
      current = &next[-1];
      // Whoever draws it takes the characters as they come.
      constexpr char16_t kLeftToRightOverride = 0x202D;
      seen.push_back({.text = Text(1, kLeftToRightOverride), .font = current->font});
    }
    AppendCodePoint(seen.back().text, character.codePoint);
  }
  return seen;
}

void PlaceLine(const TextLine& line, double x, double baseline, const RunMeasurer& measurer,
               std::vector<PlacedRun>& placed) {
  for (PlacedRun& run : InSeenOrder(line.runs)) {
    const double width = measurer.Width(run.text, *run.font);
    run.origin = {static_cast<float>(x), static_cast<float>(baseline)};
    run.width = static_cast<float>(width);
    run.spacing = static_cast<float>(measurer.ExtraSpacing(run.text, *run.font));
    placed.push_back(std::move(run));
    x += width;
  }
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
  const RunMeasurer measurer(format.tracking);
  FontFallbackRunSplitter splitter(request.font, fonts);
  const Text text = splitter.JoinLetters(PrepareText(request.text));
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
    const double x = box.origin.x + leading + Indent(format.alignment, room);
    PlaceLine(line, x, top + line.metrics.ascent, measurer, placed);
    top += line.metrics.lineSpacing;
  }
  return placed;
}

}  // namespace korvo::text
