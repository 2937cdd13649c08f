#include "scanner/context/image_view.h"

#include <utility>

namespace korvo::scanner {

GrayImage ImageView::TakeImage() {
  contrast_.reset();
  thresholds_.clear();
  return std::exchange(image_, {});
}

const GrayFilters::BlockContrast& ImageView::Contrast() const {
  if (!contrast_) contrast_.emplace(image_);
  return *contrast_;
}

const GrayImage& ImageView::Threshold(float level) const {
  const auto known = thresholds_.find(level);
  if (known != thresholds_.end()) return known->second;
  return thresholds_.emplace(level, Contrast().Threshold(level)).first->second;
}

}  // namespace korvo::scanner
