#pragma once

#include <algorithm>
#include <array>
#include <set>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/context/result_places.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The symbols that the lines of a scan read. Several readings of one symbol count as votes.
class ReadTypeResultGroups {
 public:
  explicit ReadTypeResultGroups(const GrayImage& image) : image_(image) {}

  // Which of the symbols, by their places in the list.
  using Symbols = std::set<size_t>;

  // The corners of `result` are those of its line. A symbol gets those of its bars. `read` are the
  // symbols that the line has voted for, one vote each.
  void Add(DecodeResult result, Symbols& read);
  const DecodeResult& At(size_t symbol) const { return results_[symbol]; }
  // Whether a check character or enough lines prove the symbol, as far as they can.
  bool IsClear(size_t symbol) const;
  bool AreClear(const Symbols& symbols) const {
    return std::ranges::all_of(symbols, [this](size_t i) { return IsClear(i); });
  }
  // Whether one of these symbols is sure to be one: its check character was right, or several lines
  // read the same. Symbols of few bars are found in others, too, and prove nothing.
  bool IsProved(const Symbols& symbols) const;
  // Whether there is nothing but symbols of few bars, if anything.
  bool AreOfFewBars(const Symbols& symbols) const;
  // The same for whatever symbol lies on this point.
  bool IsProvedAt(Point point) const;
  // Whether an add-on covers this point that several lines read, beside the symbol that it adds to.
  bool IsAddOnAt(Point point) const;
  // Whether either may be true somewhere in this box.
  bool MayBeProvedIn(const Rectangle& box) const;
  // Type by type, in the order in which they were first read.
  DecodeResultList Take();

 private:
  // One more vote for a symbol.
  static void MergeInto(DecodeResult& symbol, const DecodeResult& result);

  const GrayImage& image_;
  DecodeResultList results_;
  ResultMap map_;
  std::vector<Point> tracedStrip_;
  std::array<Point, 4> tracedCorners_{};
};

}  // namespace korvo::scanner
