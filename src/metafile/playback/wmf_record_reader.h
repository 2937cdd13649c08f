#pragma once

#include "metafile/playback/metafile_reader.h"

namespace korvo::metafile {

// Reads the parameters of one WMF record, which come in the reverse order of the call that they
// record: y before x, but for the points of polygons. The rest is as with MetafileReader.
class WmfRecordReader : public RecordReader {
 public:
  using RecordReader::RecordReader;

  std::vector<int32_t> ReadInt16Array(int64_t count);

  PointF ReadPoint16();
  SizeF ReadSize16();
  // The sizes of all three may be negative.
  RectangleF ReadRect16();    // bottom, right, top, left
  RectangleF ReadRectLTRB();  // left, top, right, bottom
  RectangleF ReadBlitRect();  // height, width, y, x
  std::vector<PointF> ReadPoints16(int64_t count);
  std::vector<std::vector<PointF>> ReadPolyPolygon();

  drawing::ArgbColor ReadColorRef();  // always opaque
  ScaleFactors ReadScaleFactors();
};

}  // namespace korvo::metafile
