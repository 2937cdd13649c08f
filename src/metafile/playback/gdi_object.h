#pragma once

#include <cstdint>

#include "scene/nodes.h"

namespace korvo::metafile {

class DeviceContextState;

enum class GdiObjectKind {
  kBrush = 1,
  kPen = 2,
  kRegion = 4,
  kFont = 6,
  kPalette = 10,
  kDcColor = 11
};

// What a metafile creates, selects into its device context and deletes, by handle.
class GdiObject {
 public:
  virtual ~GdiObject() = default;
  virtual GdiObjectKind Kind() const = 0;

  uint32_t handleIndex = 0;
};

class LogBrushObject : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kBrush; }
  // The brush for the colours and the transform of this moment; null where nothing is filled.
  virtual scene::SharedBrush CreateBrush(const DeviceContextState& state) const = 0;
};

}  // namespace korvo::metafile
