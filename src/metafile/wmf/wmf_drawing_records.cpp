/*
 * Turns the records of shapes and regions into calls of the device. The parameters are read in the
 * order in which they are stored, which is often not the order in which the device takes them.
 * Regions are looked up among the objects that earlier records made, and brushes come from the
 * state or from a handle in the record.
 */
#include "metafile/wmf/wmf_player.h"

// The records that draw shapes and regions.
namespace korvo::metafile {

using Type = WmfRecordType;

bool WmfPlayer::PlayDrawingRecord(Type type, WmfRecordReader& record) {
  switch (type) {
    case Type::kLineTo: {
      const PointF end = record.ReadPoint16();
      device_->LineTo(end);
      // Moves only after the drawing, since the device takes the start of the line from the old
      // position.
      State().currentPosition = end;
      return true;
    }
    case Type::kPolyline:
      // The count stands in front of the points; as the inner argument it is read first.
      device_->DrawPolyline(record.ReadPoints16(record.ReadUInt16()));
      return true;
    case Type::kPolygon:
      device_->DrawPolygon(record.ReadPoints16(record.ReadUInt16()));
      return true;
    case Type::kPolyPolygon:
      device_->DrawPolyPolygon(record.ReadPolyPolygon());
      return true;
    case Type::kRectangle:
      device_->DrawRectangle(record.ReadRect16());
      return true;
    case Type::kRoundRect: {
      // Stored in front of the box. It is read in a statement of its own, because the order in
      // which the arguments of a call are evaluated is not fixed.
      const SizeF corner = record.ReadSize16();
      device_->DrawRoundRect(record.ReadRect16(), corner);
      return true;
    }
    // Fills with the brush, whichever operation should combine it with the picture.
    case Type::kPatBlt: {
      auto operation = ToRasterOperation(record.ReadUInt32());
      // These two give plain black or white without the brush, so they can be kept as they are.
      if (operation != RasterOperation::kBlackness && operation != RasterOperation::kWhiteness) {
        operation = RasterOperation::kPatCopy;
      }
      device_->FillByOperation(operation, record.ReadBlitRect());
      return true;
    }
    case Type::kEllipse:
      device_->DrawEllipse(record.ReadRect16());
      return true;
    case Type::kArc:
    case Type::kChord:
    case Type::kPie: {
      // The end is stored before the start. The declarators of one statement are evaluated in
      // turn, so the two can share a line but not swap places.
      const PointF end = record.ReadPoint16(), start = record.ReadPoint16();
      const RectangleF box = record.ReadRect16();
      if (type == Type::kArc) device_->DrawArc(box, start, end);
      if (type == Type::kChord) device_->DrawChord(box, start, end);
      if (type == Type::kPie) device_->DrawPie(box, start, end);
      return true;
    }
    case Type::kSetPixel: {
      // The colour comes first in the record, then the point.
      const drawing::ArgbColor color = record.ReadColorRef();
      device_->SetPixel(color, record.ReadPoint16());
      return true;
    }
    default:
      return false;
  }
}

bool WmfPlayer::PlayRegionRecord(Type type, WmfRecordReader& record) {
  if (type != Type::kFillRegion && type != Type::kFrameRegion && type != Type::kInvertRegion &&
      type != Type::kPaintRegion) {
    return false;
  }
  const uint32_t handle = record.ReadUInt16();
  const auto region =
      std::dynamic_pointer_cast<MetafileRegionReader>(device_->context.objects.Find(handle));
  if (!region) {
    throw InvalidOperationException("The object " + std::to_string(handle) + " is no region.");
  }
  scene::SharedPen pen;
  scene::SharedBrush brush;
  if (type == Type::kFillRegion) {
    // A second handle follows that of the region here and names the brush. Painting has no such
    // handle and takes the selected brush.
    brush = State().GetBrushData(record.ReadUInt16());
  } else if (type == Type::kPaintRegion) {
    brush = State().GetBrush();
  } else if (type == Type::kFrameRegion) {
    brush = State().GetBrushData(record.ReadUInt16());
    // The size of the frame follows the brush's handle, so the brush has to be read before this
    // call. Frames leave here, since they need a size that DrawRegion doesn't take.
    device_->FrameRegion(region->rectangles, record.ReadSize16(), std::move(brush));
    return true;
  } else {
    // The region is outlined, not inverted.
    pen = std::make_shared<drawing::Pen>(drawing::SolidBrushData{drawing::colors::kBlack}, 1.0f);
  }
  // No branch sets both: filling and painting come without a pen, the outline without a brush.
  device_->DrawRegion(region->rectangles, std::move(pen), std::move(brush));
  return true;
}

}  // namespace korvo::metafile
