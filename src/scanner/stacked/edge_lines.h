#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// Where a straight line across a black and white image changes colour.
struct EdgeLine {
  int number;                  // of the line: neighbours are one apart
  PointD from, way;            // edge e lies at from + way * e
  std::span<const int> edges;  // the first one leads into the dark, the last one out of it

  PointD At(double edge) const { return from + way * edge; }
};

// Goes through parallel lines.
class EdgeLines {
 public:
  // `dark` is the part of an image that begins at `corner`. Lines run along `way` or against it,
  // `step` pixels apart on the axis that they cross.
  EdgeLines(BitImage dark, Point corner, PointD way, int step);

  // The next line; null after the last one.
  const EdgeLine* Next();

 private:
  void FollowRow(int y);
  void FollowColumns(const BitImage& dark, double slope, bool isUp);

  const int step_;
  BitImage rows_;               // that straight lines follow one by one; empty for others
  std::vector<int> edges_;      // of that line, or of all that run aslant
  std::vector<uint32_t> ends_;  // of each one's edges, by the pixel that it begins at
  size_t next_ = 0;
  PointD first_, aside_;  // where lines begin, and from there one pixel on
  EdgeLine line_;
};

}  // namespace korvo::scanner
