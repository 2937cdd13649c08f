#pragma once

#include <array>
#include <span>

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// A strip of the image, from its grey values to its runs.
class RegionScanLine : public ScanLine {
 public:
  // A strip without height is a single line. Narrow elements have less contrast than wide ones
  // where the image is blurred; so have the seams that sharpening leaves beside an edge. Elements
  // with less than `leastContrast` of the one before are no runs. A strong one also sees through
  // dust. `margins` tell how far the line goes on before and behind all bars: what is lighter there
  // than the paper around them is none.
  RegionScanLine(ScanContext& context, const std::array<PointD, 4>& corners,
                 double leastContrast = kClear, bool isBlurred = false,
                 std::array<double, 2> margins = {});
  static constexpr double kStrong = 0.35, kClear = 0.2, kFaint = 0.1;  // by photographs

  // Finds the runs of a line that IsDrawn() as those of all others: a program may have put it
  // together of parts.
  void MeasureEdges();
  // A program may have moved bars to whole pixels before the picture was turned: where nearly all
  // runs of a turned line are about as wide, they become so again.
  void RoundToPixels();
  // Bars go on from one side of the strip to the other, letters don't. Whether all of these runs
  // do, and enough in a row for any symbol but those of few bars. True where nothing tells.
  bool AreBars(int firstRun, int lastRun) const;
  bool HasManyBars() const;
  // Whether elements are so narrow that few pixels show nothing else: their edges tell little.
  bool IsFine() const;

  // The runs of these grey values, as GetRuns() gives them. `noise` is the standard deviation of
  // theirs.
  static RunLengthList BuildRuns(std::span<const uint8_t> samples, double noise,
                                 double leastContrast);

 private:
  // Whether the edge at which this run begins does.
  bool GoesOn(int run) const;

  const double leastContrast_;
  const bool isAlongPixels_;  // or nearly so
  double noise_ = 0;
  std::vector<int> movedInk_;  // see StripLines; empty where noise or steps move edges
};

}  // namespace korvo::scanner
