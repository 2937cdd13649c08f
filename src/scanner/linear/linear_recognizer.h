#pragma once

#include <array>
#include <set>
#include <utility>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/linear/result_places.h"

namespace korvo::scanner {

class ScanContext;

// The symbols that the lines of a scan read. Several readings of one symbol count as votes.
class ReadTypeResultGroups {
 public:
  explicit ReadTypeResultGroups(const GrayImage& image) : image_(image) {}

  // The corners of `result` are those of its line. A symbol gets those of its bars.
  void Add(DecodeResult result);
  // Which symbols were added to since the last call.
  const std::set<size_t>& Latest() const { return latest_; }
  std::set<size_t> TakeLatest() { return std::exchange(latest_, {}); }
  // Whether one of these symbols is sure to be one: its check character was right, or several lines
  // read the same. Symbols of few bars are found in others, too, and prove nothing.
  bool IsProved(const std::set<size_t>& symbols) const;
  // The same for whatever symbol lies on this point.
  bool IsProvedAt(Point point) const;
  // Type by type, in the order in which they were first read.
  DecodeResultList Take();

 private:
  // One more vote for a symbol.
  static void MergeInto(DecodeResult& symbol, const DecodeResult& result);

  const GrayImage& image_;
  DecodeResultList results_;
  std::set<size_t> latest_;
  std::vector<Point> tracedStrip_;
  std::array<Point, 4> tracedCorners_{};
};

// Reads the linear symbols of an image.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  static DecodeResultList Recognize(ScanContext& context);

  // These make one right result for each symbol of all that the lines read, in this order.

  // Puts Code 16K symbols in the place of their rows, which those of one place in the image make
  // together. Rows without a symbol disappear.
  static void AssembleCode16K(DecodeResultList& results);
  // Noise now and then looks like Code 128 with several control characters.
  static void DropNoisyCode128(DecodeResultList& results);
  // A line across a damaged symbol may take some of its bars for a whole one.
  static void ResolveHalfLengthDuplicates(DecodeResultList& results);
  // Removes what looks poor and was read on one line only.
  static void SelectPerLine(DecodeResultList& results);
  // Any few bars make a Pharmacode.
  static void DropPharmacodeAmongOthers(DecodeResultList& results);
  // Of two texts of one type in one place that stays which more lines read.
  static void ResolveStripOverlaps(DecodeResultList& results);
  static Stays BestOfReadType(const DecodeResult& a, const DecodeResult& b);
  // Bars are of one symbology only, unless its types are related: those the refiner knows.
  static void ResolveOverlaps(DecodeResultList& results);
};

}  // namespace korvo::scanner
