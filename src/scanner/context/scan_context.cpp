#include "scanner/context/scan_context.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

std::optional<std::chrono::steady_clock::time_point> DeadlineIn(int milliseconds) {
  if (milliseconds <= 0) return std::nullopt;
  return std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
}

}  // namespace

ScanContext::ScanContext(GrayImage gray, const ScanSettings& settings)
    : settings_(settings), deadline_(DeadlineIn(settings.timeoutMs)) {
  SetGray(std::move(gray));
}

ScanContext ScanContext::CutOut(const Rectangle& area) const {
  const Rectangle inside = GrayImageOps::ClampRect(Gray(), area);
  ScanContext part(GrayImageOps::Crop(Gray(), inside), settings_);
  part.deadline_ = deadline_;
  part.notes_ = notes_;
  part.origin_ = origin_ + inside.Location();
  return part;
}

void ScanContext::Keep(ScanNote note) const {
  const PointF origin{static_cast<float>(origin_.x), static_cast<float>(origin_.y)};
  for (PointF& corner : note.corners) corner = corner + origin;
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

const ImageView* ScanContext::Enlarged() {
  constexpr int64_t kMostPixels = 4'000'000;
  if (int64_t{4} * Width() * Height() > kMostPixels) return nullptr;
  if (!views_.enlarged) {
    views_.enlarged = std::make_unique<ImageView>(GrayImageOps::Enlarge(Gray()), 2, "enlarged");
  }
  return views_.enlarged.get();
}

const ImageView* ScanContext::Smoothed() {
  const ImageView* enlarged = Enlarged();
  if (enlarged && !views_.smoothed) {
    const GrayImage smooth = GrayImageOps::BoxMean(enlarged->Image(), 1);
    views_.smoothed =
        std::make_unique<ImageView>(GrayImageOps::Sharpen(smooth), enlarged->Scale(), "smoothed");
  }
  return views_.smoothed.get();
}

void ScanContext::Cover(std::span<const Point> corners) {
  if (corners.empty()) return;
  Views views;
  views.plain = std::move(views_.plain);
  views.plain->Cover(corners);
  views_ = std::move(views);
}

void ScanContext::CoverResults(size_t first) {
  for (size_t i = first; i < results_.size(); ++i) Cover(results_[i].points);
}

}  // namespace korvo::scanner
