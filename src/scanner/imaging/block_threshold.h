#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner::GrayFilters {

// Knows the darkest and the lightest pixels around each place of an image, looking as far as it
// takes to find a contrast. The image must outlive it.
class BlockContrast {
 public:
  explicit BlockContrast(const GrayImage& image);

  // Dark (0) and light (255) by the middle between those two. Follows shadows, keeps large dark
  // areas whole, and costs about as much as copying the image: for readers that look at every row.
  // With a higher `level` than 0.5 pale ink counts as dark beside black; with a lower one paper in
  // a shadow counts as light beside bright paper.
  GrayImage Threshold(float level = 0.5f) const;
  // Dark (0) below one level, light (255) above the other, and grey between: as clearly where paper
  // and ink hardly differ as where they are white and black.
  GrayImage Stretched(float black, float white) const;

  // Whether paper and ink are about as light everywhere as nearby: all levels show the same then.
  bool IsEven() const;
  // The same for paper alone: no shadow has an edge here.
  bool IsPaperEven() const;

  static constexpr int kBlock = 8;  // pixels a side
  struct Range {
    GrayImage darkest, lightest;  // one pixel for each block
  };
  // Of each block alone.
  const Range& Blocks() const { return blocks_; }
  // The same for who wants to know no more.
  static Range BlocksOf(const GrayImage& image);

 private:
  class RowThreshold;

  bool AreEven(const GrayImage& values) const;

  const GrayImage& image_;
  Range blocks_, range_;
};

}  // namespace korvo::scanner::GrayFilters
