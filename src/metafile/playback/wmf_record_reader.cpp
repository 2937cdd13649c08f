/*
 * Puts points, sizes, boxes and colours together from the 16-bit values and bytes of a record.
 * Each method moves the one read position on, so the order of the statements is the order of the
 * data and can't be changed freely.
 */
#include "metafile/playback/wmf_record_reader.h"

namespace korvo::metafile {

std::vector<int32_t> WmfRecordReader::ReadInt16Array(int64_t count) {
  // Comes before the allocation, so that the count is held against the data before memory is taken
  // for it.
  Require(count, 2);
  std::vector<int32_t> values(static_cast<size_t>(count));
  for (int32_t& value : values) value = ReadInt16();
  return values;
}

PointF WmfRecordReader::ReadPoint16() {
  // Needs a statement of its own: a braced list is evaluated from left to right and would take the
  // first value, which is y, for x.
  const float y = ReadInt16();
  return {static_cast<float>(ReadInt16()), y};
}

SizeF WmfRecordReader::ReadSize16() {
  const PointF size = ReadPoint16();
  return {size.x, size.y};
}

RectangleF WmfRecordReader::ReadRect16() {
  const PointF corner = ReadPoint16();
  const PointF origin = ReadPoint16();
  return FromEdges(origin.x, origin.y, corner.x, corner.y);
}

RectangleF WmfRecordReader::ReadRectLTRB() {
  const auto corners = ReadPoints16(2);
  return FromEdges(corners[0].x, corners[0].y, corners[1].x, corners[1].y);
}

RectangleF WmfRecordReader::ReadBlitRect() {
  // The values 20, 50, 7, 5 give a box at x = 5, y = 7 that is 50 wide and 20 high.
  const SizeF size = ReadSize16();
  const PointF origin = ReadPoint16();
  return {origin.x, origin.y, size.width, size.height};
}

std::vector<PointF> WmfRecordReader::ReadPoints16(int64_t count) {
  Require(count, 4);
  std::vector<PointF> points(static_cast<size_t>(count));
  for (PointF& point : points) {
    point.x = ReadInt16();
    point.y = ReadInt16();
  }
  return points;
}

std::vector<std::vector<PointF>> WmfRecordReader::ReadPolyPolygon() {
  const uint16_t polygons = ReadUInt16();
  std::vector<std::vector<PointF>> points;
  // The counts of all polygons come before the first point, so they are read as a whole before the
  // loop takes any points.
  for (const int32_t count : ReadInt16Array(polygons)) points.push_back(ReadPoints16(count));
  return points;
}

drawing::ArgbColor WmfRecordReader::ReadColorRef() {
  // Red, green and blue in this order; the fourth byte is read only to get past it.
  const auto b = ReadBytes(4);
  return {255, b[0], b[1], b[2]};
}

ScaleFactors WmfRecordReader::ReadScaleFactors() {
  const auto values = ReadInt16Array(4);
  return {values[0], values[1], values[2], values[3]};
}

}  // namespace korvo::metafile
