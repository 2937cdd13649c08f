#pragma once

#include <array>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Where linear symbols may be. Angles are those of the bars: 0 where they lie, pi/2 where they
// stand.
struct RegionRecord {
  float angle = 0;
  int scale = 1;         // 2 where the image was halved for the search
  bool isStrip = false;  // much longer along its bars than across them
  Rectangle rectangle;   // in the image searched
};

// One value for each of four directions of bars: 0, pi/4, pi/2 and -pi/4. Entries 0 and 2, and 1
// and 3, are perpendicular.
using Directions = std::array<float, 4>;

// How strongly the grey changes across bars of each direction, summed over cells of kCellSize by
// kCellSize pixels.
struct DirectionMapSet {
  static constexpr int kCellSize = 5;

  std::array<FloatImage, 4> maps;
  FloatImage strength;  // whatever the direction
  GrayImage mask;       // by whoever uses the maps; a 0 marks a cell worth looking at

  int Width() const { return strength.Width(); }
  int Height() const { return strength.Height(); }
};

namespace DirectionMaps {

// Outside the image all is white.
DirectionMapSet Compute(const GrayImage& image);

// The angle between the directions, from sums over an area; not a number where no direction stands
// out.
float DominantAngle(Directions sums);

}  // namespace DirectionMaps

// Connected patches of bars, for images that mostly show a symbol.
namespace BlobFinder {

// Marks cells dark in the mask the more one direction outweighs the others around them.
void DirectionStrengthImage(DirectionMapSet& set, int radius);

// A record for each connected patch of cells that are 0 in the mask, in an image of this size.
// Uses up the mask.
std::vector<RegionRecord> FindBlobs(DirectionMapSet& set, Size image);

}  // namespace BlobFinder
}  // namespace korvo::scanner
