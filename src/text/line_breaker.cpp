#include "text/line_breaker.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>

#include "text/code_points.h"

namespace korvo::text {
namespace {

constexpr float kTolerance = 0.01f;  // for sums of rounded widths

// Letters of scripts that put no blanks between words, or none that count.
bool EndsLinesAnywhere(UChar32 codePoint) {
  switch (u_getIntPropertyValue(codePoint, UCHAR_LINE_BREAK)) {
    case U_LB_COMPLEX_CONTEXT:
    case U_LB_IDEOGRAPHIC:
    case U_LB_CONDITIONAL_JAPANESE_STARTER:
      return true;
    default:
      return false;
  }
}

}  // namespace

std::vector<LineBreaker::Line> LineBreaker::Break() {
  std::vector<Line> lines;
  for (size_t first = 0; !TakeRest(first, lines);) {
    const size_t next = FindEnd(first), end = TrimEnd(first, next);
    const bool cutsWord = next < text_.size() && !IsSpace(text_[next]);
    lines.push_back({first, end, paragraph_.Line(first, end), cutsWord});
    first = next;
    while (first < text_.size() && IsSpace(text_[first])) ++first;
    if (first == text_.size()) break;
  }
  return lines;
}

// Where it fits into one line.
bool LineBreaker::TakeRest(size_t first, std::vector<Line>& lines) const {
  if (!pens_.empty() && pens_.back() - pens_[first] > width_ + em_) return false;
  const size_t end = TrimEnd(first, text_.size());
  PlacedLine rest = paragraph_.Line(first, end);
  if (rest.ink.width > width_ + kTolerance) return false;
  lines.push_back({first, end, std::move(rest), false});
  return true;
}

size_t LineBreaker::TrimEnd(size_t first, size_t end) const {
  while (end > first && IsSpace(text_[end - 1])) --end;
  return end;
}

// Exactly as wide as it will be drawn: what runs from right to left, or joins, has other edges than
// the sum of its letters.
bool LineBreaker::Fits(size_t first, size_t end) const {
  return paragraph_.Line(first, TrimEnd(first, end)).ink.width <= width_ + kTolerance;
}

size_t LineBreaker::FindEnd(size_t first) {
  if (pens_.empty()) Measure();
  if (const size_t end = LastThatFits(wordEnds_, first)) return end;
  if (scriptEnds_.empty()) scriptEnds_ = FindScriptEnds();
  if (const size_t end = LastThatFits(scriptEnds_, first)) return end;
  if (const size_t end = LastThatFits(letterEnds_, first)) return end;
  const auto next = std::ranges::upper_bound(letterEnds_, first);  // too wide, but drawn
  return next == letterEnds_.end() ? text_.size() : *next;
}

// 0 where there is none.
size_t LineBreaker::LastThatFits(const Places& places, size_t first) const {
  const float reach = pens_[first] + width_ + em_;
  auto place = std::ranges::upper_bound(places, reach, {}, [&](size_t p) { return pens_[p]; });
  while (place != places.begin() && *--place > first) {
    if (Fits(first, *place)) return *place;
  }
  return 0;
}

void LineBreaker::Measure() {
  std::vector<float> advances(text_.size());
  for (const PlacedGlyph& glyph : paragraph_.Line(0, text_.size()).glyphs) {
    advances[glyph.position] += std::max(glyph.advance, 0.0f);
  }
  pens_.push_back(0);
  for (size_t i = 0; i < text_.size(); ++i) {
    if (i > 0 && IsSpace(text_[i]) && !IsSpace(text_[i - 1])) wordEnds_.push_back(i);
    if (i > 0 && advances[i] > 0) letterEnds_.push_back(i);  // marks stay with their letter
    pens_.push_back(pens_.back() + advances[i]);
  }
}

// Between words of Thai and its neighbours, and between most signs of Chinese and Japanese.
LineBreaker::Places LineBreaker::FindScriptEnds() const {
  Places ends = {0};
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBreakIterator, decltype(&ubrk_close)> breaks(
      ubrk_open(UBRK_LINE, "", text_.data(), static_cast<int32_t>(text_.size()), &error),
      ubrk_close);
  if (U_FAILURE(error)) return ends;
  for (int32_t at = ubrk_next(breaks.get()); at != UBRK_DONE; at = ubrk_next(breaks.get())) {
    UChar32 before = 0, after = 0;
    U16_GET(text_.data(), 0, at - 1, static_cast<int32_t>(text_.size()), before);
    if (at < static_cast<int32_t>(text_.size())) {
      U16_GET(text_.data(), 0, at, static_cast<int32_t>(text_.size()), after);
    }
    if (EndsLinesAnywhere(before) || EndsLinesAnywhere(after)) {
      ends.push_back(static_cast<size_t>(at));
    }
  }
  return ends;
}

}  // namespace korvo::text
