/*
 * Keeps the transform and the clip that records change, and a stack of their saved copies. Each
 * change ends in NotifyChanged, so that whoever listens learns of it. A clip region is replaced by
 * an altered copy and not changed in place, which lets snapshots share it.
 */
#include "metafile/emfplus/emf_plus_playback_state.h"

#include <cmath>
#include <memory>
#include <string>
#include <utility>

#include "common/errors.h"
#include "scene/budget.h"

namespace korvo::metafile {

using drawing::CombineMode;
using drawing::PolygonRegion;

AffineMatrix EmfPlusTransformState::GetTransform() const {
  // World first, then page: with a world that moves by 10 and a page scale of 2, x = 5 becomes 30.
  AffineMatrix transform = now_.world;
  transform.Multiply(now_.page, MatrixOrder::kAppend);
  return transform;
}

void EmfPlusTransformState::ApplyWorld(const AffineMatrix& matrix, WorldTransformMode mode) {
  switch (mode) {
    case WorldTransformMode::kIdentity:
      now_.world = {};
      break;
    // The matrix acts before the present world here, and after it for kRightMultiply. With a world
    // scale of 2 and a move by 10, x = 1 becomes 22 here and 12 there.
    case WorldTransformMode::kLeftMultiply:
      now_.world.MultiplyPrepend(matrix);
      break;
    case WorldTransformMode::kRightMultiply:
      now_.world.Multiply(matrix, MatrixOrder::kAppend);
      break;
    case WorldTransformMode::kSet:
      now_.world = matrix;
  }
  NotifyChanged();
}

void EmfPlusTransformState::SetPageScale(float scale) {
  now_.page = {scale, 0, 0, scale, 0, 0};
  NotifyChanged();
}

float EmfPlusTransformState::PixelLength() const {
  // The determinant is the area in pixels of a unit square: a scale of 4 gives 16, and so a length
  // of 0.25.
  const double area = std::abs(GetTransform().GetDeterminant());
  return std::isnormal(area) ? static_cast<float>(1 / std::sqrt(area)) : 1;
}

void EmfPlusTransformState::Restore(const Snapshot& snapshot) {
  now_ = snapshot;
  NotifyChanged();
}

void EmfPlusClipState::Set(SharedRegion region) {
  region_ = std::move(region);
  clipShape_ = nullptr;
  NotifyChanged();
}

void EmfPlusClipState::Combine(const PolygonRegion& region, CombineMode mode) {
  // The mode may come straight from four bits of a record, so it can lie outside the enumeration.
  if (mode < CombineMode::kReplace || mode > CombineMode::kComplement) {
    throw ArgumentOutOfRangeException("Clips cannot be combined in the way " +
                                      std::to_string(static_cast<int>(mode)) + ".");
  }
  auto clip =
      region_ ? std::make_shared<PolygonRegion>(*region_) : std::make_shared<PolygonRegion>();
  clip->Combine(region, mode);
  Set(std::move(clip));
}

void EmfPlusClipState::Offset(PointF offset) {
  if (offset == PointF() || !region_) return;
  auto clip = std::make_shared<PolygonRegion>(*region_);
  clip->Transform({1, 0, 0, 1, offset.x, offset.y});
  Set(std::move(clip));
}

void EmfPlusClipState::Restore(const Snapshot& snapshot) {
  Set(snapshot.region);
  // Set drops the shape, so it is put back afterwards.
  clipShape_ = snapshot.shape;
}

EmfPlusPlaybackState::~EmfPlusPlaybackState() {
  // Gives back what Save spent on states that were not restored.
  scene::Budget::Spend(scene::Cost::kSavedStates, -std::ssize(saved_));
}

void EmfPlusPlaybackState::ClipPath(VectorPath path, CombineMode mode) {
  path.Transform(transform.GetTransform());
  clip.Combine(PolygonRegion(path), mode);
}

void EmfPlusPlaybackState::OffsetClip(PointF offset) {
  AffineMatrix matrix = transform.GetTransform();
  // An offset is a distance, so the translation must not count: under a scale of 2 and a move by
  // 100, 5 becomes 10 and not 210 or 110.
  matrix.dx = matrix.dy = 0;
  clip.Offset(matrix.TransformPoint(offset));
}

void EmfPlusPlaybackState::Save(uint32_t index) {
  scene::Budget::Spend(scene::Cost::kSavedStates);
  saved_.push_back({index, transform.Save(), clip.Save()});
}

void EmfPlusPlaybackState::Restore(uint32_t index) {
  // After saving 1, 2 and 3, restoring 1 drops 3 and 2, then applies and removes 1. Where no index
  // matches, transform and clip stay as they are.
  while (!saved_.empty()) {
    const Saved state = std::move(saved_.back());
    saved_.pop_back();
    scene::Budget::Spend(scene::Cost::kSavedStates, -1);
    if (state.index != index) continue;
    transform.Restore(state.transform);
    return clip.Restore(state.clip);
  }
}

}  // namespace korvo::metafile
