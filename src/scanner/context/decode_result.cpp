/*
 * Keeps what a reader found for one symbol, lets scan lines vote on its text, and answers
 * questions about its place in the image. The stored text follows the votes: AddVote counts a
 * reading and then stores the winner.
 */
#include "scanner/context/decode_result.h"

#include <algorithm>

namespace korvo::scanner {

void TextVotes::Add(const Text& text) {
  for (auto& [known, count] : counts_) {
    if (known == text) {
      ++count;
      return;
    }
  }
  counts_.emplace_back(text, 1);
}

const std::pair<Text, int>& TextVotes::Best() const {
  if (counts_.empty()) throw BarcodeNotFoundException();
  return *std::max_element(counts_.begin(), counts_.end(),
                           [](const auto& a, const auto& b) { return a.second < b.second; });
}

DecodeResult::DecodeResult(korvo::Text text, BarCodeReadType type)
    : storedText(std::move(text)), readType(type) {}

DecodeResult::DecodeResult(korvo::Text text, int firstRun, int lastRun, uint16_t startCode,
                           uint16_t stopCode, BarCodeReadType type)
    : storedText(std::move(text)),
      readType(type),
      startRun(firstRun),
      endRun(lastRun),
      startCharacter(startCode),
      stopCharacter(stopCode) {}

void DecodeResult::AddVote(const korvo::Text& text) {
  if (!HasVotes()) {
    // Without valid votes the stored text counts as the first. From "A", one "B" makes a tie that
    // "A" keeps, and a second "B" wins.
    votes_ = {};
    votes_.Add(storedText);
  }
  votes_.Add(text);
  storedText = votes_.Winner();
}

std::string DecodeResult::ToString() const {
  return std::string(NameOf(readType)) + " \"" + ToUtf8(Text()) + "\" x" +
         std::to_string(VoteCount());
}

Rectangle DecodeResult::BoundingBox() const {
  if (points.empty()) return {};
  const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
  // Points at x 3 and 7 give a width of 5.
  return {left.x, top.y, right.x - left.x + 1, bottom.y - top.y + 1};
}

namespace PolygonMath {

bool PointInPolygon(Point point, std::span<const Point> polygon) {
  bool inside = false;
  for (size_t i = 0; i < polygon.size(); ++i) {
    const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
    if (point == a || point == b) return true;
    // Counts one end of an edge but not the other, so a ray through a corner isn't counted twice.
    // Level edges drop out, too, which keeps the divisor below from zero.
    if ((a.y <= point.y) == (b.y <= point.y)) continue;
    const int64_t rise = static_cast<int64_t>(point.y) - a.y, run = static_cast<int64_t>(b.x) - a.x;
    // Each edge crossed to the right of the point flips the answer; an odd number means inside.
    if (point.x < a.x + rise * run / (static_cast<int64_t>(b.y) - a.y)) inside = !inside;
  }
  return inside;
}

}  // namespace PolygonMath
}  // namespace korvo::scanner
