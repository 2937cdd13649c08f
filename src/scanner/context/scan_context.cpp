/*
 * Holds the image of a scan with its views and results, and ties the coordinates of parts and
 * halved copies to the whole image. Views are made on demand from the plain one and dropped when
 * its pixels change. Parts that are cut out share the work limit and the notes, while a halved
 * copy shares only the notes. Remember(), Cover() and Uncover() belong in that order.
 */
#include "scanner/context/scan_context.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/vectors.h"
#include "scanner/shapes/patterned_areas.h"

namespace korvo::scanner {

ScanContext::ScanContext(GrayImage gray, BarCodeReadType types)
    : types_(types),
      work_(std::make_shared<WorkLimit>(WorkLimit::OfPicture(std::ssize(gray.Data())))) {
  // Moved only now, since the work limit was measured on its pixels.
  SetGray(std::move(gray));
}

ScanContext ScanContext::CutOut(const Rectangle& area) const {
  const Rectangle inside = GrayImageOps::ClampRect(Gray(), area);
  ScanContext part(GrayImageOps::Crop(Gray(), inside), types_);
  // Replaces the limit that the constructor made for the part's own size, so that all parts draw
  // on one.
  part.work_ = work_;
  part.notes_ = notes_;
  // `inside` counts this image's pixels, the origin those of the whole: at scale 2 and origin 100,
  // a part from 30 begins at 160.
  part.origin_ = origin_ + Point{scale_ * inside.x, scale_ * inside.y};
  part.scale_ = scale_;
  return part;
}

ScanContext ScanContext::Halve() const {
  ScanContext half(GrayImageOps::BlockMean(Gray(), 2), types_);
  half.notes_ = notes_;
  half.origin_ = origin_;
  half.scale_ = 2 * scale_;
  return half;
}

void ScanContext::LimitToQuarterOf(const ScanContext& other) {
  // This is a new limit, so parts that were cut out before keep the old one.
  work_ = std::make_shared<WorkLimit>(other.work_->Quarter());
  isSecondLook_ = true;
}

DecodeResultList ScanContext::ResultsIn(const ScanContext& other) const {
  DecodeResultList results = results_;
  const auto convert = [&](int place, int origin, int otherOrigin) {
    // Goes by way of the whole image: place 10 at scale 2 and origin 100 is 120 there, which is
    // 100 in an image with origin 20 and scale 1.
    return (origin + scale_ * place - otherOrigin) / other.scale_;
  };
  for (DecodeResult& result : results) {
    result.module *= static_cast<float>(scale_) / static_cast<float>(other.scale_);
    for (Point& corner : result.points) {
      corner = {convert(corner.x, origin_.x, other.origin_.x),
                convert(corner.y, origin_.y, other.origin_.y)};
    }
  }
  return results;
}

// Only for Note(), which has made sure that `notes_` is set.
void ScanContext::Keep(ScanNote note) const {
  const PointF origin{static_cast<float>(origin_.x), static_cast<float>(origin_.y)};
  const auto scale = static_cast<float>(scale_);
  for (PointF& corner : note.corners) corner = corner * scale + origin;
  notes_->push_back(std::move(note));
}

void ScanContext::SetGray(GrayImage gray) {
  views_ = {};
  views_.plain = std::make_unique<ImageView>(std::move(gray));
}

const ImageView& ScanContext::Halved() {
  if (!views_.halved) {
    views_.halved = std::make_unique<ImageView>(GrayImageOps::BlockMean(Gray(), 2), 0.5f, "halved");
  }
  return *views_.halved;
}

const ImageView& ScanContext::Filled() {
  constexpr int kLarge = 300;  // pixels a side
  if (!views_.filled) {
    // A reference to the plain view's threshold doesn't outlive this.
    if (IsLarge()) views_.plain->DropThreshold();  // who looks here has looked there
    // The shorter side decides, so 600 by 200 pixels keep their size. The scale below must follow
    // the same choice, for ToScanned() divides by it.
    const bool isLarge = std::min(Width(), Height()) >= kLarge;
    views_.filled = std::make_unique<ImageView>(
        isLarge ? GrayImageOps::FillAndHalve(Gray()) : GrayImageOps::FillGaps(Gray()),
        isLarge ? 0.5f : 1, "filled");
  }
  return *views_.filled;
}

const ImageView& ScanContext::Sharpened() {
  if (!views_.sharpened) {
    const ImageView& filled = Filled();
    views_.sharpened = std::make_unique<ImageView>(GrayImageOps::Sharpen(filled.Image()),
                                                   filled.Scale(), "sharpened");
  }
  return *views_.sharpened;
}

// Multiplied in 64 bits, as 50,000 by 50,000 pixels would overflow an int.
bool ScanContext::IsLarge() const { return int64_t{Width()} * Height() > 1'000'000; }

const ImageView* ScanContext::Enlarged() {
  if (IsLarge()) return nullptr;
  if (!views_.enlarged) {
    views_.enlarged = std::make_unique<ImageView>(GrayImageOps::Enlarge(Gray()), 2, "enlarged");
  }
  return views_.enlarged.get();
}

const ImageView* ScanContext::Smoothed() {
  // Null for a large image, and then so is the result, which callers must check.
  const ImageView* enlarged = Enlarged();
  if (enlarged && !views_.smoothed) {
    const GrayImage smooth = GrayImageOps::BoxMean(enlarged->Image(), 1);
    views_.smoothed =
        std::make_unique<ImageView>(GrayImageOps::Sharpen(smooth), enlarged->Scale(), "smoothed");
  }
  return views_.smoothed.get();
}

void ScanContext::VisitPatterned(
    const std::function<void(ScanContext& part, PointF place)>& visit) {
  if (!views_.patterned) {
    constexpr double kMostOfIt = 0.75;  // then the whole costs hardly more
    views_.patterned = std::make_shared<std::vector<ScanContext>>();
    const auto areas = FindPatternedAreas(Plain().Contrast(), Gray().Size());
    double pixels = 0;
    for (const Rectangle& area : areas) pixels += static_cast<double>(area.width) * area.height;
    // Of 1000 by 1000 pixels, areas of more than 750,000 in sum make it the whole image. Where no
    // area is found, nothing is visited.
    views_.isPatterned = pixels > kMostOfIt * Width() * Height();
    if (!views_.isPatterned) {
      // Parts are kept between calls, so the next visitor meets the views and results that the
      // last one left in them.
      for (const Rectangle& area : areas) views_.patterned->push_back(CutOut(area));
    }
  }
  if (views_.isPatterned) return visit(*this, {});
  for (ScanContext& part : *views_.patterned) {
    // Undoes the step in CutOut(): (160 - 100) / 2 is 30 again.
    const Point place{(part.origin_.x - origin_.x) / scale_, (part.origin_.y - origin_.y) / scale_};
    visit(part, {static_cast<float>(place.x), static_cast<float>(place.y)});
  }
}

void ScanContext::Cover(std::span<const Point> corners) {
  if (corners.empty()) return;
  // Copied before the first area is painted; later calls must not replace it with an image that is
  // partly covered.
  if (remembers_ && uncovered_.IsEmpty()) uncovered_ = Gray();
  // The other views would still show the symbol, while the plain one patches its own caches.
  DropOtherViews();
  views_.plain->Cover(corners);
}

void ScanContext::CoverResults(size_t first) {
  // The corners must be in pixels of this image; results of another one go through ResultsIn()
  // first.
  for (size_t i = first; i < results_.size(); ++i) Cover(results_[i].points);
}

void ScanContext::Remember() {
  remembers_ = true;
  uncovered_ = {};
}

const GrayImage& ScanContext::Uncovered() const {
  return uncovered_.IsEmpty() ? Gray() : uncovered_;
}

void ScanContext::Uncover() {
  // Where nothing was covered the image is unchanged, and its views stay.
  if (!uncovered_.IsEmpty()) SetGray(std::move(uncovered_));
  remembers_ = false;
  // A moved image need not be empty, yet Cover() and Uncovered() go by that.
  uncovered_ = {};
}

void ScanContext::SaveMemory() {
  if (!IsLarge()) return;
  DropOtherViews();
  views_.plain->DropThreshold();
}

void ScanContext::DropOtherViews() {
  // The plain view itself stays where it is, so references to it live on; those to other views and
  // to patterned parts don't.
  Views views;
  views.plain = std::move(views_.plain);
  views_ = std::move(views);
}

}  // namespace korvo::scanner
