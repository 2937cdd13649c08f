/*
 * Plays the records that fill, frame, invert or paint a region, and the one that fills with
 * gradients. PlayAreaRecord picks by type and returns false for other families. DrawRegion reads
 * the brush fields first and the region last, in the order in which they lie in the record, and
 * then hands the rectangles to the device.
 */
#include <utility>

#include "metafile/emf/emf_player.h"
#include "metafile/emf/gradient_fill.h"
#include "metafile/playback/metafile_regions.h"

// The EMF records that fill or outline areas with brushes of their own.
namespace korvo::metafile {

using Type = EmfRecordType;

bool EmfPlayer::PlayAreaRecord(Type type, MetafileReader& record) {
  switch (type) {
    case Type::kFillRgn:
    case Type::kFrameRgn:
    case Type::kInvertRgn:
    case Type::kPaintRgn:
      DrawRegion(type, record);
      return true;
    case Type::kGradientFill:
      // Past the bounds, which are not needed.
      record.Skip(16);
      device_.AddNode(GradientFill::Read(record));
      return true;
    default:
      return false;
  }
}

void EmfPlayer::DrawRegion(Type type, MetafileReader& record) {
  // Past the bounds, 16 bytes, and the size of the region data, 4 bytes.
  record.Skip(20);
  scene::SharedPen pen;
  scene::SharedBrush brush;
  SizeF thickness;
  // This record names no brush, so the selected one is used. Reading a number here would eat into
  // the region data.
  if (type == Type::kPaintRgn) {
    brush = state_.GetBrush();
  } else if (type == Type::kInvertRgn) {  // only outlined
    pen = std::make_shared<drawing::Pen>(drawing::SolidBrushData{drawing::colors::kBlack}, 1.0f);
  } else {
    brush = state_.GetBrushData(record.ReadUInt32());
    if (type == Type::kFrameRgn) thickness = record.ReadSizeL();
  }
  MetafileRegionReader region;
  region.ReadRgnData(record);
  if (type == Type::kFrameRgn) {
    device_.FrameRegion(region.rectangles, thickness, std::move(brush));
  } else {
    device_.DrawRegion(region.rectangles, std::move(pen), std::move(brush));
  }
}

}  // namespace korvo::metafile
