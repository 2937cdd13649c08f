/*
 * Turns the stored points and paths of EMF+ data into float points and into figures of lines and
 * curves. The flags choose between three ways of storing points. A path gives its count and flags,
 * then its points, then their types, and BuildFigures walks points and types side by side. The
 * methods move one shared reader, so they have to be called in the order of the data.
 */
#include "metafile/emfplus/emf_plus_path_reader.h"

#include <string>

#include "common/errors.h"

namespace korvo::metafile {
namespace {

constexpr uint32_t kRunLengthTypes = 0x1000, kWinding = 0x2000;
constexpr uint8_t kStart = 0, kLine = 1, kBezier = 3, kTypeMask = 0x0F, kClosesFigure = 0x80;

// Lines in a row grow one polyline, which already ends at `from`, so only `to` is added.
void AddLine(PathFigure& figure, PointF from, PointF to) {
  if (!figure.segments.empty()) {
    if (auto* line = std::get_if<PolylineSegment>(&figure.segments.back())) {
      line->points.push_back(to);
      return;
    }
  }
  figure.AddLine(from, to);
}

}  // namespace

std::vector<PointF> EmfPlusPathReader::ReadPoints(int64_t count, uint32_t flags) {
  if ((flags & kRelative) != 0) return ReadRelativePoints(count);
  return (flags & kCompressed) != 0 ? reader_.ReadPointSArray(count)
                                    : reader_.ReadPointFArray(count);
}

// Each point is stored as its distance from the one before.
std::vector<PointF> EmfPlusPathReader::ReadRelativePoints(int64_t count) {
  // A point takes at least two bytes, one for each coordinate, so the count is tested before it
  // sizes the vector.
  reader_.Require(count, 2);
  std::vector<PointF> points(static_cast<size_t>(count));
  PointF last;
  for (PointF& point : points) {
    last.x += static_cast<float>(ReadInteger());
    last.y += static_cast<float>(ReadInteger());
    point = last;
  }
  return points;
}

// 7 bits in one byte, or 15 in two; signed.
int EmfPlusPathReader::ReadInteger() {
  // In one byte, 0x3F is 63 and 0x7F is -1. In two, the top bit of the first marks the length:
  // 0x81 0x00 is 256, and 0xFF 0xFF is -1.
  const int first = reader_.ReadByte();
  if (first < 0x80) return first < 0x40 ? first : first - 0x80;
  const int value = (first & 0x7F) << 8 | reader_.ReadByte();
  return value < 0x4000 ? value : value - 0x8000;
}

VectorPath EmfPlusPathReader::ReadPath() {
  reader_.Skip(4);  // version
  const int32_t count = reader_.ReadInt32();
  // Negative counts end here too. The flags and points stay unread, which ReadSizedPath makes up
  // for by setting the position.
  if (count <= 1) return {};
  const uint32_t flags = reader_.ReadUInt32();
  if ((flags & kRunLengthTypes) != 0) {
    throw NotSupportedException("Paths with run-length encoded point types are not supported.");
  }
  const std::vector<PointF> points = ReadPoints(count, flags);
  VectorPath path = BuildFigures(points, reader_.ReadPointTypes(count));
  if ((flags & kWinding) != 0) path.fillMode = FillMode::kWinding;
  return path;
}

VectorPath EmfPlusPathReader::ReadSizedPath(int64_t size) {
  const int64_t start = reader_.Position();
  VectorPath path = ReadPath();
  reader_.SetPosition(start + size);
  return path;
}

VectorPath EmfPlusPathReader::ReadBoundaryPoints() {
  PathFigure figure;
  figure.segments.push_back(PolylineSegment{reader_.ReadPointFArray(reader_.ReadInt32())});
  figure.isClosed = true;
  return {{figure}};
}

// The first point only serves as the start of what follows, so its type is not looked at. A curve
// is stored once three points have come after its start: the types 0, 3, 3, 3 give one segment of
// all four points.
VectorPath EmfPlusPathReader::BuildFigures(const std::vector<PointF>& points,
                                           const std::vector<uint8_t>& types) {
  VectorPath path;
  path.figures.emplace_back();
  CubicBezierSegment curve;
  int curvePoints = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    switch (types[i] & kTypeMask) {
      case kStart:
        path.figures.emplace_back();
        break;
      case kLine:
        AddLine(path.figures.back(), points[i - 1], points[i]);
        break;
      case kBezier:
        if (curvePoints == 0) curve.points[0] = points[i - 1];
        curve.points[++curvePoints] = points[i];
        if (curvePoints < 3) break;
        path.figures.back().segments.push_back(curve);
        curvePoints = 0;
        break;
      default:
        throw ArgumentOutOfRangeException("A path holds a point of the type " +
                                          std::to_string(types[i]) + ".");
    }
    path.figures.back().isClosed = (types[i] & kClosesFigure) != 0;  // the last point counts
  }
  return path;
}

}  // namespace korvo::metafile
