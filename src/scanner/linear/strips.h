#pragma once

#include <array>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"
#include "scanner/shapes/region_finder.h"

// Strips across the bars of a place. They are places themselves, as wide and less high.
namespace korvo::scanner {

// From where the line begins and round, the line itself running to the right. Places are counted
// from pixel to pixel, corners like all points.
std::array<PointD, 4> CornersOf(const BarPlace& strip);

// The strip of this height that begins so far from one end of the bars.
BarPlace Part(BarPlace place, double from, double height);

// Shortens a strip whose middle leaves the image: nobody knows what is out there.
BarPlace CutToImage(BarPlace strip, Size image);

// How much strips of this height look alike, 1 being the same, whose middles lie at `along` from
// one end of the bars and so much farther.
inline constexpr double kComparedHeight = 8;
float LikenessAlongBars(const GrayImage& image, const BarPlace& place, double along,
                        double distance);

// Whether two places show the same bars: what leans a little or was cut out of a place differs from
// it in no more than that.
bool ShowSameBars(const BarPlace& a, const BarPlace& b);

}  // namespace korvo::scanner
