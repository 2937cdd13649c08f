/*
 * Plays the records that draw lines, curves and closed shapes, and those that build and use paths.
 * Both Play methods return false for types of other families before they read anything. Lines and
 * curves that go on from the current position move it to their last point, for the next record to
 * start from; Polyline, PolyBezier and the closed shapes leave it alone here. The 16-bit and
 * 32-bit types differ just in how their points are read.
 */
#include <utility>

#include "metafile/emf/emf_player.h"

namespace korvo::metafile {
namespace {

using Type = EmfRecordType;
using Points = PlaybackDevice::Points;

// Bounds, a count, and as many points.
Points ReadPoints(MetafileReader& record, bool is16Bit) {
  record.Skip(16);
  const uint32_t count = record.ReadUInt32();
  return is16Bit ? record.ReadPointSArray(count) : record.ReadPointLArray(count);
}

// The reader's own functions take the counts of the figures as well, so only the bounds are
// skipped here.
std::vector<Points> ReadPolyPoints(MetafileReader& record, bool is16Bit) {
  record.Skip(16);
  return is16Bit ? record.ReadPolyPointSArrays() : record.ReadPolyPointLArrays();
}

}  // namespace

// Each point comes with a type that says what leads to it.
void EmfPlayer::PolyDraw(MetafileReader& record, bool is16Bit) {
  // The lowest bit closes the figure and comes on top of a kind. The kind kMove has both other
  // bits set, so it also serves as the mask: 3 is a line, as 3 & 6 = 2, that closes.
  constexpr int kClose = 1, kLine = 2, kBezier = 4, kMove = 6;
  const Points points = ReadPoints(record, is16Bit);
  // The types lie behind all the points, one for each, so the points must be read first.
  const std::vector<uint8_t> types = record.ReadPointTypes(std::ssize(points));
  for (size_t i = 0; i < points.size(); ++i) {
    const int type = types[i] & kMove;
    if (type == kLine) {
      device_.LineTo(points[i]);
    } else if (type == kBezier) {
      // A curve takes three points, two controls and its end. With 10 points and i at 8 just two
      // are left, and points[i + 2] would lie past the end.
      if (points.size() - i < 3) throw IOException("A curve ends before its last point.");
      device_.DrawPolyBezier({state_.currentPosition, points[i], points[i + 1], points[i + 2]});
      // Now i stands at the end of the curve. That point becomes the current position, and its
      // type says whether the figure closes.
      i += 2;
    } else if (type != kMove) {
      // The kind is 0 here: the point draws nothing and leaves the position as it was.
      continue;
    }
    state_.currentPosition = points[i];
    // A move closes nothing, even if its close bit is set.
    if (type != kMove && (types[i] & kClose) != 0) state_.pathBracket.CloseFigure();
  }
}

bool EmfPlayer::PlayDrawingRecord(Type type, MetafileReader& record) {
  // Lines from the current position to the points, which moves to the last one.
  const auto fromCurrentPosition = [&](Points points) {
    // An empty list has no last point to move to, so the position stays.
    if (points.empty()) return points;
    // The exchange puts the old position in front: from (0, 0), the points (5, 0) and (5, 5)
    // become (0, 0), (5, 0), (5, 5), and the position ends at (5, 5).
    points.insert(points.begin(), std::exchange(state_.currentPosition, points.back()));
    return points;
  };
  switch (type) {
    case Type::kPolyline:
    case Type::kPolyline16:
      device_.DrawPolyline(ReadPoints(record, type == Type::kPolyline16));
      return true;
    case Type::kPolylineTo:
    case Type::kPolylineTo16:
      device_.DrawPolyline(fromCurrentPosition(ReadPoints(record, type == Type::kPolylineTo16)));
      return true;
    case Type::kPolyBezier:
    case Type::kPolyBezier16:
      device_.DrawPolyBezier(ReadPoints(record, type == Type::kPolyBezier16));
      return true;
    case Type::kPolyBezierTo:
    case Type::kPolyBezierTo16:
      device_.DrawPolyBezier(
          fromCurrentPosition(ReadPoints(record, type == Type::kPolyBezierTo16)));
      return true;
    case Type::kPolyDraw:
    case Type::kPolyDraw16:
      PolyDraw(record, type == Type::kPolyDraw16);
      return true;
    case Type::kPolygon:
    case Type::kPolygon16:
      device_.DrawPolygon(ReadPoints(record, type == Type::kPolygon16));
      return true;
    case Type::kPolyPolyline:
    case Type::kPolyPolyline16:
      device_.DrawPolyPolyline(ReadPolyPoints(record, type == Type::kPolyPolyline16));
      return true;
    case Type::kPolyPolygon:
    case Type::kPolyPolygon16:
      device_.DrawPolyPolygon(ReadPolyPoints(record, type == Type::kPolyPolygon16));
      return true;

    case Type::kRectangle:
      device_.DrawRectangle(record.ReadRectL());
      return true;
    case Type::kEllipse:
      device_.DrawEllipse(record.ReadRectL());
      return true;
    case Type::kRoundRect: {
      // The box gets a statement of its own because C++ does not fix the order in which arguments
      // are evaluated, and the corner size lies behind it.
      const RectangleF box = record.ReadRectL();
      device_.DrawRoundRect(box, record.ReadSizeL());
      return true;
    }
    case Type::kArc:
    case Type::kArcTo:
    case Type::kChord:
    case Type::kPie: {
      const RectangleF box = record.ReadRectL();
      // The variables of one declaration are initialized from left to right, so the start is read
      // before the end, as the record has them.
      const PointF start = record.ReadPointL(), end = record.ReadPointL();
      if (type == Type::kArc) device_.DrawArc(box, start, end);
      if (type == Type::kArcTo) device_.ArcTo(box, start, end);
      if (type == Type::kChord) device_.DrawChord(box, start, end);
      if (type == Type::kPie) device_.DrawPie(box, start, end);
      return true;
    }
    case Type::kLineTo: {
      const PointF end = record.ReadPointL();
      // Drawn before the position moves, since the line starts at the old one.
      device_.LineTo(end);
      state_.currentPosition = end;
      return true;
    }
    case Type::kSetPixelV: {
      // The point comes before the colour in the record, but after it in the call.
      const PointF point = record.ReadPointL();
      device_.SetPixel(record.ReadRgbColor(), point);
      return true;
    }
    default:
      return false;
  }
}

// The bracket is changed directly in the shared state, while filling, stroking and clipping are
// left to the device. Of these records only SelectClipPath has a field that is read, the mode by
// which the path joins the clip.
bool EmfPlayer::PlayPathRecord(Type type, MetafileReader& record) {
  PathBracketBuilder& path = state_.pathBracket;
  switch (type) {
    case Type::kBeginPath:
      path.BeginPath();
      return true;
    case Type::kEndPath:
      path.EndPath();
      return true;
    case Type::kAbortPath:
      path.AbortPath();
      return true;
    case Type::kCloseFigure:
      path.CloseFigure();
      return true;
    case Type::kFillPath:
      device_.FillPath();
      return true;
    case Type::kStrokePath:
      device_.StrokePath();
      return true;
    case Type::kStrokeAndFillPath:
      device_.StrokeAndFillPath();
      return true;
    case Type::kSelectClipPath:
      device_.SelectClipPath(static_cast<RegionMode>(record.ReadInt32()));
      return true;
    default:
      return false;
  }
}

}  // namespace korvo::metafile
