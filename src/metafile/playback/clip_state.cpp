/*
 * Keeps the clip of a playback and derives from it the outline that drawing uses. A ClipState
 * holds a clip region and a meta region, and its clip is their intersection, where null sets no
 * limit. Changes that can alter this intersection pass through SetClipRegion, which drops the
 * outline and tells the listeners; GetClipShape builds it again on the next request.
 */
#include "metafile/playback/clip_state.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "metafile/playback/path_bracket.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

using drawing::CombineMode;
using drawing::PolygonRegion;

// Regions end a little farther out, so this is one that no record has narrowed.
bool IsUnbounded(const VectorPath& path) {
  const RectangleF box = PathBoundsVisitor::Measure(path);
  const float farthest =
      std::max({std::abs(box.x), std::abs(box.y), std::abs(box.Right()), std::abs(box.Bottom())});
  return farthest > 4'000'000;
}

SharedRegion Intersect(const SharedRegion& a, const SharedRegion& b) {
  if (!a || !b) return a ? a : b;
  PolygonRegion both = *a;
  both.Intersect(*b);
  return std::make_shared<PolygonRegion>(std::move(both));
}

}  // namespace

void ClipSource::NotifyChanged() {
  for (PlaybackStateListener* listener : listeners_) listener->OnClipChanged();
}

scene::SharedPath ClipSource::GetClipShape() {
  if (clipShape_) return clipShape_;
  const SharedRegion region = GetRegion();
  if (!region) return nullptr;
  VectorPath shape = region->ToPath();
  // Cut to the picture, so that the scene gets no coordinates in the millions.
  if (IsUnbounded(shape)) {
    PolygonRegion picture(bounds_);
    picture.Intersect(*region);
    shape = picture.ToPath();
  }
  scene::Budget::Spend(scene::Cost::kClipVertices, CountPoints(shape));
  clipShape_ = std::make_shared<VectorPath>(std::move(shape));
  return clipShape_;
}

// No shape means no clip, while a shape without figures lets nothing through.
bool ClipSource::IsEmpty() {
  const scene::SharedPath shape = GetClipShape();
  return shape && shape->figures.empty();
}

SharedRegion ClipState::GetRegion() const { return Intersect(metaRegion_, clipRegion_); }

void ClipState::SetClipRegion(SharedRegion region) {
  clipRegion_ = std::move(region);
  clipShape_ = nullptr;
  NotifyChanged();
}

void ClipState::Combine(const PolygonRegion& region, RegionMode mode) {
  // The mode becomes an index below: kDiff, which is 4, takes entry 3, kExclude.
  if (mode < RegionMode::kAnd || mode > RegionMode::kCopy) return;
  constexpr CombineMode kModes[] = {CombineMode::kIntersect, CombineMode::kUnion, CombineMode::kXor,
                                    CombineMode::kExclude, CombineMode::kReplace};
  PolygonRegion clip = clipRegion_                ? *clipRegion_
                       : mode == RegionMode::kAnd ? PolygonRegion()
                                                  : PolygonRegion(bounds_);
  clip.Combine(region, kModes[static_cast<int>(mode) - 1]);
  SetClipRegion(std::make_shared<PolygonRegion>(std::move(clip)));
}

void ClipState::ClearClip() { SetClipRegion(nullptr); }

void ClipState::Offset(SizeF offset) {
  if (offset == SizeF() || !clipRegion_) return;
  // Works on a copy, since saved states may share the old region.
  PolygonRegion clip = *clipRegion_;
  clip.Transform({1, 0, 0, 1, offset.width, offset.height});
  SetClipRegion(std::make_shared<PolygonRegion>(std::move(clip)));
}

// The intersection is the same before and after, so the outline stays valid and no listener is
// called.
void ClipState::SetMetaRegion() {
  metaRegion_ = GetRegion();
  clipRegion_ = nullptr;
}

void ClipState::Restore(const ClipSnapshot& snapshot) {
  // Set before SetClipRegion, whose listeners may ask for the whole region. The outline follows
  // after it, because SetClipRegion clears that.
  metaRegion_ = snapshot.metaRegion;
  SetClipRegion(snapshot.clipRegion);
  clipShape_ = snapshot.clipShape;
}

}  // namespace korvo::metafile
