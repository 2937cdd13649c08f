#pragma once

#include <array>
#include <functional>
#include <vector>

#include "scanner/postal/bar_row_walker.h"

namespace korvo::scanner {

// A row of thin, evenly spaced bars of different heights, which is what all postal codes look like:
// its bars from first to last, as somebody sees them for whom they stand upright. Whether that is
// the right way up only the code can tell.
struct BarRow {
  // One end of the bars, where some reach farther than others.
  struct End {
    std::vector<float> ink;  // how black each bar is where the long ones are: about 0 or 1
    bool varies = false;     // whether there are long and short ones
    // From the middle, in distances from bar to bar: where only long ones are left, and how far
    // these reach.
    double begin = 0, reach = 0;
  };
  struct Ends {
    End up, down;
  };
  Ends MeasureEnds() const;
  // The same where the edge of a shadow may run along the row: shorter bars nearby tell how light
  // the paper is at each height.
  Ends MeasureShadedEnds() const;

  std::vector<BarColumn> grey;  // of each bar, across its middle part
  double common = 0;            // how far all of them reach up and down
  // So far do bars reach from the middle of the row, where it is read as a code: what lies beside
  // it may look like longer bars.
  struct Reach {
    double up, down;
  };
  // What stands where the row begins and ends.
  struct Surroundings {
    bool isWhole = true;   // so are the first bar and the last, with paper beside them
    bool mayGoOn = false;  // but one of them lacks a pixel, or stands at the picture's edge
    // So many bars before the first and behind the last one there is another that ends the row,
    // with a gap between; 0 where there is none. It may be another row's.
    int before = 0, behind = 0;
  };
  // Measures them, as long as the picture lives. It takes longer than all the rest.
  std::function<Surroundings(Reach)> lookAround;
  double regularity = 0;  // 100 where all stand at equal distances
  double angle = 0;       // of the row, clockwise in degrees
  // Round the bars: above the first, above the last, below the last, below the first.
  std::function<std::array<Point, 4>(Reach)> corners;

  size_t Size() const { return grey.size(); }
};

// Measures the walked bars in the grey picture: blur makes bars run into each other, but only in
// the middle of the row, where all of them are black anyway.
BarRow MeasureBarRow(const GreyPlane& plane, const std::vector<WalkedBar>& bars);

}  // namespace korvo::scanner
