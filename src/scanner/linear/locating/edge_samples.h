#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/shapes/oriented_box.h"

// The edges of a part of an image, some of them for all, and which way they run.
namespace korvo::scanner {

// A place where the grey changes: how much along both axes.
struct EdgeSample {
  float x, y, dx, dy;

  // How far along an axis the place lies.
  double PlaceAlong(PointD axis) const { return x * axis.x + y * axis.y; }
  // Of the change, squared: all of it, and what an axis has of that.
  float Strength() const { return dx * dx + dy * dy; }
  double StrengthAlong(PointD axis) const {
    const double change = dx * axis.x + dy * axis.y;
    return change * change;
  }
  // Whether the edge runs along an axis, within ten degrees: nothing changes that way then.
  bool RunsAlong(PointD axis) const {
    constexpr double kMostChange = 0.1745;  // by photographs
    return StrengthAlong(axis) <= kMostChange * kMostChange * Strength();
  }
};

// Those in a box and so many pixels around it, found at about so many places.
constexpr int kFewPlaces = 700, kManyPlaces = 4000;
std::vector<EdgeSample> SampleEdges(const GrayImage& image, const OrientedBox& box, int margin,
                                    int places = kManyPlaces);

// A label's own edge on a dark table may be many times as strong as its bars: it counts no more.
void WeakenStrongest(std::vector<EdgeSample>& edges);

// The directions that most edges have, -pi/2 to pi/2: up to three, the main one first.
std::vector<double> MainAngles(const std::vector<EdgeSample>& edges);

}  // namespace korvo::scanner
