#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>

#include "common/geometry.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/gray_image.h"

// Squares around a common centre, as symbols have them to be found by, in black and white.
namespace korvo::scanner {

// Writes down where the colour changes along a row, from 0 to the width; returns the last one's
// place in the list, which has room for one more than there may be.
int* FindEdges(const BitImage& dark, int y, int* edge);

// A row or column of an image.
struct PixelLine {
  const uint8_t* first;
  ptrdiff_t stride;
  int length;

  bool IsDark(int i) const { return first[i * stride] == 0; }
  // Where a run and those after it end, going from a pixel in steps of 1 or -1. False when one of
  // them is longer than `most`, or the image ends before the last.
  bool FindRunEnds(int from, int step, int most, std::span<int> ends) const {
    int i = from;
    for (int& end : ends) {
      if (i < 0 || i >= length) return false;
      const uint8_t colour = first[i * stride];
      const int last = i + step * most;
      while (i >= 0 && i < length && first[i * stride] == colour) {
        if (i == last) return false;
        i += step;
      }
      end = step > 0 ? i : i + 1;
    }
    return true;
  }
};

// A column that may be a row of bits, too: 64 pixels mostly show all that is asked for.
struct PixelColumn : PixelLine {
  const uint64_t* bits;  // null where it is none

  bool FindRunEnds(int from, int step, int most, std::span<int> ends) const {
    if (!bits) return PixelLine::FindRunEnds(from, step, most, ends);
    const int word = from / 64, bit = from % 64;
    // Those from there on, the first one lowest or, going back, highest, and where they change.
    const uint64_t next = step > 0 ? (word < length / 64 ? bits[word + 1] << 1 << (63 - bit) : 0)
                                   : (word > 0 ? bits[word - 1] >> 1 >> bit : 0);
    const uint64_t pixels = (step > 0 ? bits[word] >> bit : bits[word] << (63 - bit)) | next;
    uint64_t changes =
        step > 0 ? (pixels ^ pixels << 1) >> 1 << 1 : (pixels ^ pixels >> 1) << 1 >> 1;
    bool areShort = true;
    int last = 0;
    for (int& end : ends) {
      if (changes == 0) return PixelLine::FindRunEnds(from, step, most, ends);
      const int off = step > 0 ? std::countr_zero(changes) : std::countl_zero(changes);
      changes ^= step > 0 ? uint64_t{1} << off : uint64_t{1} << 63 >> off;
      areShort &= off - last <= most;
      last = off;
      end = step > 0 ? from + off : from - off + 1;
    }
    return areShort;
  }
};

// The columns of a black and white image: as bits once so many were asked for that it takes less
// time to make them.
class PixelColumns {
 public:
  // The image must outlive it.
  PixelColumns(const GrayImage& binary, const BitImage& dark) : binary_(binary), dark_(dark) {}
  PixelColumn At(int x) {
    constexpr int64_t kPixelsForOne = 2000;
    if (bits_.Height() == 0 && kPixelsForOne * ++asked_ > std::ssize(binary_.Data())) {
      bits_ = dark_.Columns();
    }
    return {{binary_.Row(0) + x, binary_.Width(), binary_.Height()},
            bits_.Height() == 0 ? nullptr : std::as_const(bits_).Row(x)};
  }

 private:
  const GrayImage& binary_;
  const BitImage& dark_;
  BitImage bits_;
  int64_t asked_ = 0;
};

// A row and a column cross slanted bars as they cross rings. `across` and `down` are how long the
// ways across all rings are there: one of the ways in the middle between the two runs along the
// bars then, and the colour stays.
bool IsOnBar(const GrayImage& binary, PointF place, float across, float down);

// What rays from the centre to all sides meet: a middle three modules wide and two rings around it.
struct RayOutline {
  static constexpr int kRays = 32, kLeastSeen = 20;  // by photographs
  static const std::array<PointF, kRays>& Directions();

  std::array<float, kRays> module{};  // the width of a module in that direction; 0 where no rings
  std::array<float, kRays> edge{};    // how far the three edges lie out, on average
  int seen = 0;                       // rays that cross the rings

  // The two sides of a module, at right angles or nearly so.
  std::array<PointF, 2> sides;
  // How far the outline strays on average, as a share of a module: from the parallelogram with
  // these sides, and from the ellipse that some designers prefer.
  struct Stray {
    float square = 0, round = 0;
  } stray;
  // An ellipse with the moments of a square is wider than its sides.
  static constexpr float kRoundWidth = 1.1547f;

  // Moves the centre to where the rings are as far away on one side as on the other, unless they
  // look like neither squares nor circles. None where fewer than kLeastSeen rays cross them. No run
  // of one colour is longer than `limit`. The middle of light squares may have a dark module in its
  // own middle.
  static std::optional<RayOutline> Trace(const GrayImage& binary, PointF& centre, float limit,
                                         bool mayHaveDot);

 private:
  static RayOutline TraceOnce(const GrayImage& binary, PointF centre, float limit, bool mayHaveDot);
  // Opposite rays look alike, so that one may stand for the other.
  float Module(int ray) const {
    return module[ray] > 0 ? module[ray] : module[(ray + kRays / 2) % kRays];
  }
  std::optional<std::array<PointF, 2>> FindSides() const;
  Stray StrayFrom(const std::array<PointF, 2>& sides) const;
  PointF CentreOffset() const;
};

}  // namespace korvo::scanner
