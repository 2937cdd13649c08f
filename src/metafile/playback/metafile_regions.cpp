#include "metafile/playback/metafile_regions.h"

namespace korvo::metafile {

void MetafileRegionReader::ReadWmfRegion(WmfRecordReader& reader) {
  rectangles.clear();
  reader.Skip(10);  // links and sizes
  const int scans = reader.ReadInt16();
  reader.Skip(10);  // the longest scan and the bounds
  for (int i = 0; i < scans; ++i) {
    const int count = reader.ReadUInt16();
    const float top = reader.ReadUInt16(), bottom = reader.ReadUInt16();
    for (int pair = 0; pair < count / 2; ++pair) {
      const float left = reader.ReadUInt16(), right = reader.ReadUInt16();
      rectangles.push_back(FromEdges(left, top, right, bottom));
    }
    reader.Skip(2);  // the count again
  }
}

void MetafileRegionReader::ReadRgnData(MetafileReader& reader) {
  rectangles.clear();
  reader.Skip(8);  // size and type of the header
  const uint32_t count = reader.ReadUInt32();
  reader.Skip(20);  // size and bounds of the region
  reader.Require(count, 16);
  for (uint32_t i = 0; i < count; ++i) rectangles.push_back(reader.ReadRectL());
}

drawing::PolygonRegion MetafilePolygonReader::ReadClipRegion(MetafileReader& reader) {
  MetafileRegionReader region;
  region.ReadRgnData(reader);
  return drawing::PolygonRegion(region.rectangles);
}

}  // namespace korvo::metafile
