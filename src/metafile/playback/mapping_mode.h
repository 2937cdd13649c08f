#pragma once

#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "metafile/playback/metafile_reader.h"

namespace korvo::metafile {

// Hears of every change of the clip and the transform with which a playback draws.
class PlaybackStateListener {
 public:
  virtual ~PlaybackStateListener() = default;
  virtual void OnClipChanged() {}
  virtual void OnTransformChanged() {}
};

// Whether anything that is drawn under the matrix can be seen.
bool IsInvertible(const AffineMatrix& matrix);

class TransformSource {
 public:
  virtual ~TransformSource() = default;
  // From the coordinates of the records to device units.
  virtual AffineMatrix GetTransform() const = 0;

  // The listener must live as long as the source is changed.
  void AddListener(PlaybackStateListener& listener) { listeners_.push_back(&listener); }
  void NotifyChanged() {
    for (PlaybackStateListener* listener : listeners_) listener->OnTransformChanged();
  }

 private:
  std::vector<PlaybackStateListener*> listeners_;
};

// As [MS-EMF] and [MS-WMF] number them.
enum class MapMode {
  kText = 1,
  kLoMetric = 2,
  kHiMetric = 3,
  kLoEnglish = 4,
  kHiEnglish = 5,
  kTwips = 6,
  kIsotropic = 7,
  kAnisotropic = 8
};
enum class WorldTransformMode { kIdentity = 1, kLeftMultiply = 2, kRightMultiply = 3, kSet = 4 };

// All that a saved state keeps of a mapping.
struct MappingSnapshot {
  AffineMatrix worldTransform;
  MapMode mapMode = MapMode::kText;
  PointF windowOrg, viewportOrg;
  SizeF windowExt = {1, 1}, viewportExt = {1, 1};
};

// How a GDI device context places what is drawn: first the world transform, then the window, in
// logical units, is laid on the viewport, in device units. An operation whose outcome would not be
// finite changes nothing and throws IOException, which skips its record.
class MappingMode : public TransformSource, protected MappingSnapshot {
 public:
  AffineMatrix GetTransform() const override;  // InvalidOperationException as GetPageTransform
  // InvalidOperationException for a viewport without width or height.
  AffineMatrix GetPageTransform() const;
  // Ignores the matrix for kIdentity; any other value than the four throws
  // InvalidOperationException.
  void ModifyWorldTransform(const AffineMatrix& matrix, WorldTransformMode mode);

  // Sets both extents for modes 1 to 7; unknown modes are ignored.
  void SetMapMode(int mode);
  // The extents count in isotropic and anisotropic mode only.
  void SetWindowExt(SizeF extent);
  virtual void SetViewportExt(SizeF extent) = 0;
  void SetWindowOrg(PointF origin);
  virtual void SetViewportOrg(PointF origin) = 0;
  void OffsetWindowOrg(SizeF offset) { SetWindowOrg(windowOrg + offset); }
  void OffsetViewportOrg(SizeF offset) { SetViewportOrg(viewportOrg + offset); }
  void ScaleWindowExt(const ScaleFactors& factors) { SetWindowExt(factors.Apply(windowExt)); }
  virtual void ScaleViewportExt(const ScaleFactors& factors) = 0;

  MappingSnapshot Save() const { return *this; }
  void Restore(const MappingSnapshot& snapshot);

 protected:
  struct Extents {
    SizeF window, viewport;
  };

  explicit MappingMode(const MappingSnapshot& start) : MappingSnapshot(start) {}

  // Those of one of the modes 1 to 7.
  virtual Extents GetExtentsOf(MapMode mode) const = 0;
  // Those of the isotropic mode for a new window or viewport.
  virtual Extents Fit(SizeF window, SizeF viewport) const = 0;

  void SetExtents(const Extents& extents);
  bool HasFixedUnits() const { return mapMode < MapMode::kIsotropic; }
};

// That of EMF files, whose units are those of a reference device.
class DeviceMappingMode : public MappingMode {
 public:
  DeviceMappingMode(Size pixels, Size millimetres, Size micrometres);

  void SetViewportExt(SizeF extent) override;
  void SetViewportOrg(PointF origin) override;
  void ScaleViewportExt(const ScaleFactors& factors) override;

 protected:
  Extents GetExtentsOf(MapMode mode) const override;
  Extents Fit(SizeF window, SizeF viewport) const override;

 private:
  Size pixels_, millimetres_, micrometres_;
};

// That of WMF files. The viewport is the picture, whatever the records say of a device.
class WmfMappingMode : public MappingMode {
 public:
  // Begins in anisotropic mode with the window on the picture. The reference extent is in points.
  WmfMappingMode(const RectangleF& picture, SizeF referenceExtent, SizeF deviceScale);

  void SetViewportExt(SizeF) override {}
  void SetViewportOrg(PointF) override {}
  void ScaleViewportExt(const ScaleFactors& factors) override;

 protected:
  Extents GetExtentsOf(MapMode mode) const override;
  Extents Fit(SizeF window, SizeF viewport) const override;

 private:
  SizeF referenceExtent_, deviceScale_;
};

}  // namespace korvo::metafile
