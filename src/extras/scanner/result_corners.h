#pragma once

#include <span>

#include "scanner/context/decode_result.h"

// Compares and joins the places of results that may be one symbol.
namespace korvo::scanner {

namespace ResultCorners {

// Whether both boxes share columns, or rows where `other` does not lie on one row.
bool OverlapsAlongAxis(const DecodeResult& result, const DecodeResult& other);
// Takes an upright `other` into the result's box, unless one of the two was located.
void UniteAlignedBox(DecodeResult& result, const DecodeResult& other);
// A result read on a single row takes the corners of one that has a height.
void AdoptCornersIfDegenerate(DecodeResult& result, const DecodeResult& other);
void SetCornersFromRect(DecodeResult& result, Point origin, float width, float height);

}  // namespace ResultCorners

namespace PolygonMath {

double Area(std::span<const Point> polygon);
// Whether a corner of `b` lies inside `a`.
bool AnyVertexInside(const DecodeResult& a, const DecodeResult& b);
// Measures between the first and third points; exact where `a` begins above and left of `b`, an
// estimate elsewhere.
double BoxOverlapArea(const DecodeResult& a, const DecodeResult& b);

}  // namespace PolygonMath
}  // namespace korvo::scanner
