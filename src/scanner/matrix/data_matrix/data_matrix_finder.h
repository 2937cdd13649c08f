#pragma once

#include <functional>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// The solid edges of what may be a Data Matrix: an L, whatever way it is turned.
struct DataMatrixFinderL {
  PointF corner;        // where both edges meet: below on the left of an upright symbol
  PointF upper, right;  // their other ends
  float module;         // about the side of a module, in pixels
  // How far the middle of both edges lies inwards of a straight line, in pixels: round a bottle.
  float upperBend = 0, rightBend = 0;

  // The same in a picture of which this one is a part.
  DataMatrixFinderL Moved(PointF by) const {
    return {corner + by, upper + by, right + by, module, upperBend, rightBend};
  }
  // The same in a picture that is so many times as large.
  DataMatrixFinderL Scaled(float by) const {
    const auto scaled = [&](PointF p) { return PointF{p.x * by, p.y * by}; };
    return {scaled(corner), scaled(upper),  scaled(right),
            module * by,    upperBend * by, rightBend * by};
  }
};

namespace DataMatrixFinder {

inline constexpr int kLeastLength = 8;  // of any edge, in pixels

// What the solid edges of symbols are like.
struct Edges {
  int leastLength = kLeastLength;
  bool isJagged = false;
  // Dark where symbols were read: they are full of smaller corners. As large as the image.
  const BitImage* read = nullptr;
};

// The largest of a black and white image, the largest first. Ends early, with what it has, once
// `stop` says so.
std::vector<DataMatrixFinderL> Find(const BitImage& dark, const std::function<bool()>& stop,
                                    const Edges& edges = {});

}  // namespace DataMatrixFinder
}  // namespace korvo::scanner
