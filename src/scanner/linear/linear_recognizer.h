#pragma once

#include <set>
#include <utility>

#include "scanner/decode_result.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

class ScanContext;

// The symbols that the lines of a scan read. Several readings of one symbol count as votes.
class ReadTypeResultGroups {
 public:
  explicit ReadTypeResultGroups(const GrayImage& image) : image_(image) {}

  // Whether the symbol has so few bars that it is found in others.
  bool MayBePart(size_t symbol) const;
  // The corners of `result` are those of its line. A symbol gets those of its bars.
  void Add(DecodeResult result);
  // Which symbols were added to since the last call.
  std::set<size_t> TakeLatest() { return std::exchange(latest_, {}); }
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
