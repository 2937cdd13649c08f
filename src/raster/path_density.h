#pragma once

#include <cstdint>
#include <vector>

#include "common/matrix.h"
#include "common/path.h"

namespace korvo::raster {

// What cairo needs for a path grows with the lines that cross each row of pixels, and where these
// cross each other, with their square: a small file can hold a path that takes hours.
struct PathDensity {
  int64_t crossings = 0;  // of lines and rows, all together
  int64_t mostInRow = 0;

  // On a picture of so many rows. Few points are not worth counting: they give 0.
  static PathDensity Of(const VectorPath& path, const AffineMatrix& toPixels, int rows);

  // Whether smooth edges can still be seen, and do not take long.
  bool CanFillSmoothly() const { return crossings <= kMostSmooth; }
  bool CanStrokeSmoothly() const { return crossings <= kMostSmooth / 4; }
  // Throw InvalidOperationException for what would take seconds.
  void CheckFill() const;
  void CheckStroke() const;

 private:
  static constexpr int64_t kMostSmooth = 3'000'000;
};

// The path in parts that can be stroked one after another in the time that their lengths take. The
// joins between them are lost.
std::vector<VectorPath> SplitLines(const VectorPath& path);

}  // namespace korvo::raster
