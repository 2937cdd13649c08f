#include "scanner/context/image_view.h"

#include <algorithm>

#include "common/numbers.h"
#include "scanner/imaging/drawn_image.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {

const GrayFilters::BlockContrast& ImageView::Contrast() const {
  if (!contrast_) contrast_.emplace(image_);
  return *contrast_;
}

const GrayImage& ImageView::Threshold(float level) const {
  if (!thresholded_ || thresholded_->level != level) {
    thresholded_.reset();  // its memory is the next one's
    thresholded_ = Thresholded{level, Contrast().Threshold(level)};
  }
  return thresholded_->image;
}

const BitImage& ImageView::Dark() const {
  if (!dark_) dark_.emplace(Threshold());
  return *dark_;
}

const std::vector<BarPlace>& ImageView::BarPlaces() const {
  if (!barPlaces_) barPlaces_ = RegionFinder(image_).Records();
  return *barPlaces_;
}

bool ImageView::MayBeDrawn() const {
  if (!mayBeDrawn_) mayBeDrawn_ = scanner::MayBeDrawn(image_);
  return *mayBeDrawn_;
}

void ImageView::Cover(std::span<const Point> corners) {
  barPlaces_.reset();
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &Point::y);
  for (int y = std::max(top.y, 0); y <= std::min(bottom.y, image_.Height() - 1); ++y) {
    const auto [left, right] = Geometry::CrossArea(corners, y);
    // The symbol's edge is as dark as the symbol.
    constexpr int kEdge = 2;
    const int first = std::clamp(ToInt(left) - kEdge, 0, image_.Width());
    const int last = std::clamp(ToInt(right) + kEdge + 1, first, image_.Width());
    std::fill(image_.Row(y) + first, image_.Row(y) + last, uint8_t{255});
    if (thresholded_) {
      std::fill(thresholded_->image.Row(y) + first, thresholded_->image.Row(y) + last, 255);
    }
    if (dark_) dark_->Whiten(y, first, last);
  }
}

}  // namespace korvo::scanner
