#pragma once

#include <set>
#include <utility>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

class ScanContext;

// The symbols that the lines of a scan read. Several readings of one symbol count as votes.
class ReadTypeResultGroups {
 public:
  explicit ReadTypeResultGroups(const GrayImage& image) : image_(image) {}

  // The corners of `result` are those of its line. A symbol gets those of its bars.
  void Add(DecodeResult result);
  // Which symbols were added to since the last call.
  std::set<size_t> TakeLatest() { return std::exchange(latest_, {}); }
  // Whether one of these symbols is sure to be one: its check character was right, or several lines
  // read the same. Symbols of few bars are found in others, too, and prove nothing.
  bool IsProved(const std::set<size_t>& symbols) const;
  // Type by type, in the order in which they were first read.
  DecodeResultList Take();

 private:
  const GrayImage& image_;
  DecodeResultList results_;
  std::set<size_t> latest_;
};

// Reads the linear symbols of an image.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  static DecodeResultList Recognize(ScanContext& context);
};

}  // namespace korvo::scanner
