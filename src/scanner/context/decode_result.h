#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/geometry.h"
#include "common/text.h"
#include "symbology/types.h"

namespace korvo::scanner {

class ScanException : public Exception {
 public:
  using Exception::Exception;
};

class BarcodeNotFoundException : public ScanException {
 public:
  BarcodeNotFoundException() : ScanException("No barcode was found.") {}
};

// Counts what several scan lines read for one symbol.
class TextVotes {
 public:
  bool IsEmpty() const { return counts_.empty(); }
  void Add(const Text& text);
  // The text with the most votes, the first one added among equals; throws
  // BarcodeNotFoundException without votes.
  const Text& Winner() const { return Best().first; }
  int WinnerCount() const { return Best().second; }

 private:
  const std::pair<Text, int>& Best() const;

  std::vector<std::pair<Text, int>> counts_;
};

// What a reader reports for one symbol.
class DecodeResult {
 public:
  DecodeResult() = default;
  DecodeResult(korvo::Text text, BarCodeReadType type);
  DecodeResult(korvo::Text text, int firstRun, int lastRun, uint16_t startCode, uint16_t stopCode,
               BarCodeReadType type);

  const korvo::Text& Text() const { return storedText; }
  // What another line read for this symbol: the text that most of them read is the stored one.
  void AddVote(const korvo::Text& text);
  // How many lines read the text. One where it was set since, which makes their votes void.
  int VoteCount() const { return HasVotes() ? votes_.WinnerCount() : 1; }
  // For messages and tests: type, text and votes.
  std::string ToString() const;

  // The smallest box around the points, both ends included.
  Rectangle BoundingBox() const;

  korvo::Text storedText;
  korvo::Text checkText;         // check characters or a second text; mostly empty
  std::vector<Point> points;     // corners in the image, four for a symbol with an area
  std::vector<int32_t> rawData;  // codewords or bytes of a two-dimensional symbol
  BarCodeReadType readType{};    // one flag
  float angle = 0;               // degrees
  float confidence = 0;          // 0 to 100
  // Pixels of a module or a narrow element. 0 where the reader knows exact corners without it.
  float module = 0;

  // The symbol's runs on its scan line, and the codes of its start and stop patterns.
  int startRun = 0, endRun = 0;
  uint16_t startCharacter = 0, stopCharacter = 0;

  int lineNumber = -1;  // of the place whose bars its line crossed, in the order of the scan

  int rowNumber = -1;                               // of a Code 16K row
  std::array<int32_t, 3> macroFields{-1, -1, -1};   // Macro PDF417
  std::array<int32_t, 3> appendFields{-1, -1, -1};  // QR Code structured append

 private:
  bool HasVotes() const { return !votes_.IsEmpty() && votes_.Winner() == storedText; }

  TextVotes votes_;
};

using DecodeResultList = std::vector<DecodeResult>;

namespace PolygonMath {

// Corners count as inside.
bool PointInPolygon(Point point, std::span<const Point> polygon);

}  // namespace PolygonMath
}  // namespace korvo::scanner
