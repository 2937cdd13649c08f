#pragma once

#include <optional>
#include <span>
#include <utility>

#include "common/geometry.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/block_threshold.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

// A picture made of the scanned image, and what readers want to know of it: worked out when
// somebody first asks, then kept.
class ImageView {
 public:
  // The picture is `scale` times as large as the scanned image.
  explicit ImageView(GrayImage image, float scale = 1, const char* name = "plain")
      : image_(std::move(image)), scale_(scale), name_(name) {}
  ImageView(const ImageView&) = delete;

  const GrayImage& Image() const { return image_; }
  float Scale() const { return scale_; }
  const char* Name() const { return name_; }
  // The place in the scanned image.
  PointF ToScanned(PointF p) const { return {p.x / scale_, p.y / scale_}; }

  const GrayFilters::BlockContrast& Contrast() const;
  // What Contrast().Threshold(level) makes. It stays until another level is asked for.
  const GrayImage& Threshold(float level = kMiddle) const;
  void DropThreshold() { thresholded_.reset(); }
  // The same as bits, for the middle level.
  const BitImage& Dark() const;
  // Where there are parallel bars.
  const std::vector<BarPlace>& BarPlaces() const;
  // Whether a computer may have drawn it.
  bool MayBeDrawn() const;

  // Whites out the area between some corners. What is known of the rest stays: beside so much white
  // it would look darker than it is.
  void Cover(std::span<const Point> corners);

 private:
  GrayImage image_;
  float scale_;
  const char* name_;
  mutable std::optional<GrayFilters::BlockContrast> contrast_;
  static constexpr float kMiddle = 0.5f;  // between ink and paper
  struct Thresholded {
    float level;
    GrayImage image;
  };
  mutable std::optional<Thresholded> thresholded_;
  mutable std::optional<BitImage> dark_;
  mutable std::optional<std::vector<BarPlace>> barPlaces_;
  mutable std::optional<bool> mayBeDrawn_;
};

}  // namespace korvo::scanner
