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
      record.Skip(16);
      device_.AddNode(GradientFill::Read(record));
      return true;
    default:
      return false;
  }
}

void EmfPlayer::DrawRegion(Type type, MetafileReader& record) {
  const auto makePen = [](const scene::SharedBrush& brush, float width) -> scene::SharedPen {
    return brush ? std::make_shared<drawing::Pen>(*brush, width) : nullptr;
  };
  record.Skip(20);
  scene::SharedPen pen;
  scene::SharedBrush brush;
  if (type == Type::kFillRgn) {
    brush = state_.GetBrushData(record.ReadUInt32());
  } else if (type == Type::kPaintRgn) {
    brush = state_.GetBrush();
  } else if (type == Type::kInvertRgn) {  // only outlined
    pen = makePen(SolidBrushObject::MakeBrush(drawing::colors::kBlack), 1);
  } else {
    const scene::SharedBrush fill = state_.GetBrushData(record.ReadUInt32());
    pen = makePen(fill, static_cast<float>(record.ReadInt32()));
    record.Skip(4);
  }
  MetafileRegionReader region;
  region.ReadRgnData(record);
  device_.DrawRegion(region.rectangles, std::move(pen), std::move(brush));
}

}  // namespace korvo::metafile
