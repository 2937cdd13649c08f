#pragma once

#include <cstdint>
#include <vector>

#include "drawing/region.h"
#include "metafile/emfplus/emf_plus_units.h"
#include "metafile/playback/clip_state.h"
#include "metafile/playback/mapping_mode.h"

namespace korvo::metafile {

// From the world, in which records draw, over the page to pixels of the device.
class EmfPlusTransformState : public TransformSource {
 public:
  struct Snapshot {
    AffineMatrix world, page;
  };

  AffineMatrix GetTransform() const override;
  // Ignores the matrix for kIdentity.
  void ApplyWorld(const AffineMatrix& matrix, WorldTransformMode mode);
  // How many pixels a unit of the page is long.
  void SetPageScale(float scale);
  float PageScale() const { return now_.page.m11; }
  // The length of a pixel in the world; 1 where the transform flattens everything.
  float PixelLength() const;

  const Snapshot& Save() const { return now_; }
  void Restore(const Snapshot& snapshot);

 private:
  Snapshot now_;
};

class EmfPlusClipState : public ClipSource {
 public:
  using ClipSource::ClipSource;

  SharedRegion GetRegion() const override { return region_; }

  // Without a clip, it begins with everything.
  void Combine(const drawing::PolygonRegion& region, drawing::CombineMode mode);
  void Offset(PointF offset);
  void Reset() { Set(nullptr); }

  struct Snapshot {
    SharedRegion region;
    scene::SharedPath shape;
  };
  Snapshot Save() const { return {region_, clipShape_}; }
  void Restore(const Snapshot& snapshot);

 private:
  void Set(SharedRegion region);

  SharedRegion region_;
};

// All of the state that records save and restore. What they draw is clipped in pixels, so shapes
// are transformed before they clip.
class EmfPlusPlaybackState {
 public:
  explicit EmfPlusPlaybackState(const RectangleF& bounds) : clip(bounds) {}
  ~EmfPlusPlaybackState();

  void ClipPath(VectorPath path, drawing::CombineMode mode);
  void OffsetClip(PointF offset);

  // `index` is the name under which the records find the state again.
  void Save(uint32_t index);
  // Forgets what was saved later; all of it where nothing has this name.
  void Restore(uint32_t index);

  EmfPlusTransformState transform;
  EmfPlusClipState clip;

 private:
  struct Saved {
    uint32_t index;
    EmfPlusTransformState::Snapshot transform;
    EmfPlusClipState::Snapshot clip;
  };
  std::vector<Saved> saved_;
};

}  // namespace korvo::metafile
