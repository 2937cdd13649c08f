#pragma once

#include <vector>

#include "scanner/shapes/direction_maps.h"

namespace korvo::scanner {

// Finds where linear symbols may lie on a busy page: patches in which the grey changes across one
// direction and hardly along the other. It works on cells of five by five pixels, of every second
// pixel only where the image is larger than 100 pixels each way.
class RegionFinder {
 public:
  explicit RegionFinder(const GrayImage& image);

  // The largest first.
  const std::vector<RegionRecord>& Records() const { return records_; }

 private:
  std::vector<RegionRecord> records_;
};

}  // namespace korvo::scanner
