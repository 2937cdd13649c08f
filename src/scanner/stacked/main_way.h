#pragma once

#include <array>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

struct MainWay {
  PointD way;    // one pixel, within half a right angle of the right
  double share;  // of the edges that agree, from 0 to 1: those of leaves run in all directions
};

// The direction that most edges of a part of an image run along, or square to: that of the rows or
// bars of a symbol that fills it.
MainWay FindMainWay(const GrayImage& image, const Rectangle& place);

// The directions of the edges that run nearly along the main way, and of those nearly across: seen
// aslant, rows and bars don't stand at right angles.
std::array<PointD, 2> FindBothWays(const GrayImage& image, const Rectangle& place, PointD way);

// The parts of a place in which edges run alike, be those around them as they may: symbols that
// stand among leaves or stones. With a little of what is around them.
std::vector<Rectangle> FindEvenParts(const GrayImage& image, const Rectangle& place);

}  // namespace korvo::scanner
