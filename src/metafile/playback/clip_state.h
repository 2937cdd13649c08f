#pragma once

#include <memory>
#include <vector>

#include "common/geometry.h"
#include "drawing/region.h"
#include "metafile/playback/mapping_mode.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Regions are never changed once they are shared: saved states keep them without copying.
using SharedRegion = std::shared_ptr<const drawing::PolygonRegion>;

// The clip of a playback, in device units.
class ClipSource {
 public:
  // `bounds` are those of the picture: where there is no clip yet, they are what is cut from.
  explicit ClipSource(const RectangleF& bounds) : bounds_(bounds) {}
  virtual ~ClipSource() = default;

  // Null where nothing clips.
  virtual SharedRegion GetRegion() const = 0;

  // The outline of the region, made once for each change.
  scene::SharedPath GetClipShape();
  // Whether everything is clipped away.
  bool IsEmpty();

  // The listener must live as long as the clip is changed.
  void AddListener(PlaybackStateListener& listener) { listeners_.push_back(&listener); }
  void NotifyChanged();

 protected:
  RectangleF bounds_;
  scene::SharedPath clipShape_;  // null until it is asked for

 private:
  std::vector<PlaybackStateListener*> listeners_;
};

// How records combine a region with the clip, as [MS-EMF] numbers it.
enum class RegionMode { kAnd = 1, kOr = 2, kXor = 3, kDiff = 4, kCopy = 5 };

struct ClipSnapshot {
  SharedRegion clipRegion, metaRegion;
  scene::SharedPath clipShape;
};

// That of a GDI device context: what the clip region and the meta region have in common.
class ClipState : public ClipSource {
 public:
  using ClipSource::ClipSource;

  SharedRegion GetRegion() const override;

  // Without a clip region, kAnd begins with everything and the next three with the picture. Other
  // modes than the five change nothing.
  void Combine(const drawing::PolygonRegion& region, RegionMode mode);
  void ClearClip();
  // Moves the clip region alone.
  void Offset(SizeF offset);
  // The clip region goes into the meta region, which no later record can widen.
  void SetMetaRegion();

  ClipSnapshot Save() const { return {clipRegion_, metaRegion_, clipShape_}; }
  void Restore(const ClipSnapshot& snapshot);

 private:
  void SetClipRegion(SharedRegion region);

  SharedRegion clipRegion_, metaRegion_;
};

}  // namespace korvo::metafile
