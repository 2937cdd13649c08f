#include "scanner/context/image_view.h"

#include <utility>

namespace korvo::scanner {

GrayImage ImageView::TakeImage() {
  contrast_.reset();
  middle_.reset();
  other_.reset();
  return std::exchange(image_, {});
}

const GrayFilters::BlockContrast& ImageView::Contrast() const {
  if (!contrast_) contrast_.emplace(image_);
  return *contrast_;
}

const GrayImage& ImageView::Threshold(float level) const {
  std::optional<Thresholded>& place = level == kMiddle ? middle_ : other_;
  if (!place || place->level != level) {
    place.reset();  // its memory is the next one's
    place = Thresholded{level, Contrast().Threshold(level)};
  }
  return place->image;
}

}  // namespace korvo::scanner
