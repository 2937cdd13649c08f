#pragma once

#include <vector>

#include "common/geometry.h"
#include "drawing/region.h"
#include "metafile/playback/gdi_object.h"
#include "metafile/playback/wmf_record_reader.h"

namespace korvo::metafile {

// A region as records give it: a list of rectangles.
class MetafileRegionReader : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kRegion; }

  // The object of META_CREATEREGION.
  void ReadWmfRegion(WmfRecordReader& reader);
  // The RegionData of EMF records.
  void ReadRgnData(MetafileReader& reader);

  std::vector<RectangleF> rectangles;
};

struct MetafilePolygonReader {
  // The RegionData of a record that clips.
  static drawing::PolygonRegion ReadClipRegion(MetafileReader& reader);
};

}  // namespace korvo::metafile
