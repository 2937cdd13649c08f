/*
 * Works out what readers ask of one picture, keeps the answers, and whites out areas in it. The
 * thresholded image is made from the block contrast and the bits from the thresholded image, so a
 * first call of Dark() can fill three caches. Cover() paints the grey pixels and patches the
 * caches that copy them, but leaves the contrast and MayBeDrawn() as they were.
 */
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
  // Asking for another level ends the references handed out for the last one.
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
  // Bar places can't be patched like pixels, so the next caller searches the covered image.
  barPlaces_.reset();
  // There must be at least one corner, since minmax has no answer for an empty range.
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &Point::y);
  const auto forEachRow = [&](auto work) {
    for (int y = std::max(top.y, 0); y <= std::min(bottom.y, image_.Height() - 1); ++y) {
      const auto [left, right] = Geometry::CrossArea(corners, y);
      // The symbol's edge is as dark as the symbol.
      constexpr int kEdge = 2;
      // The end is exclusive: edges at 10 and 20 whiten pixels 8 to 22. Clamping the end to no
      // less than `first` keeps the span from turning round outside the image.
      const int first = std::clamp(ToInt(left) - kEdge, 0, image_.Width());
      work(y, first, std::clamp(ToInt(right) + kEdge + 1, first, image_.Width()));
    }
  };
  // As light as the paper beside it, which would seem dark beside white where it lies in a shadow.
  uint8_t paper = 0;
  forEachRow([&](int y, int first, int last) {
    const uint8_t* row = image_.Row(y);
    if (first > 0) paper = std::max(paper, row[first - 1]);
    if (last < image_.Width()) paper = std::max(paper, row[last]);
  });
  // Still 0 where the area spans the full width and has no neighbours.
  if (paper == 0) paper = 255;
  forEachRow([&](int y, int first, int last) {
    std::fill(image_.Row(y) + first, image_.Row(y) + last, paper);
    if (thresholded_) {
      std::fill(thresholded_->image.Row(y) + first, thresholded_->image.Row(y) + last, 255);
    }
    if (dark_) dark_->Whiten(y, first, last);
  });
}

}  // namespace korvo::scanner
