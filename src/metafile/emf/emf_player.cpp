/*
 * Hands each record to the family of handlers that knows its type, and plays the families that
 * draw nothing: modes, colours, mapping, clip, and the table of GDI objects. The state is the
 * device's own, held by reference, so what a record changes here counts for whatever is drawn
 * after it. The order of the records therefore matters. A type that no family takes is either
 * noted as a gap in the picture or ignored.
 */
#include "metafile/emf/emf_player.h"

#include "metafile/playback/metafile_regions.h"

namespace korvo::metafile {

using Type = EmfRecordType;

void EmfPlayer::PlayRecord(Type type, MetafileReader& record) {
  // The first family that returns true ends the search. The others return false before they read a
  // field, so the record still stands at its beginning for the next one.
  if (PlayDrawingRecord(type, record) || PlayPathRecord(type, record) ||
      PlayStateRecord(type, record) || PlayObjectRecord(type, record) ||
      PlayTextRecord(type, record) || PlayBitmapRecord(type, record) ||
      PlayAreaRecord(type, record)) {
    return;
  }
  switch (type) {
    // These would draw something but are not played. The picture goes on without them, and the
    // caller learns of it from IsIncomplete.
    case Type::kAngleArc:
    case Type::kExtFloodFill:
    case Type::kMaskBlt:
    case Type::kPlgBlt:
    case Type::kSetDibitsToDevice:
    case Type::kTransparentBlt:
      incomplete_ = true;
      break;
    default:
      break;  // changes nothing that is drawn here
  }
}

bool EmfPlayer::PlayStateRecord(Type type, MetafileReader& record) {
  MappingMode& mapping = *state_.mapping;
  switch (type) {
    case Type::kSetBkMode:
      // The modes are kept as the numbers in the record.
      state_.backgroundMode = record.ReadInt32();
      return true;
    case Type::kSetPolyFillMode:
      state_.polyFillMode = record.ReadInt32();
      return true;
    case Type::kSetRop2:
      state_.SetRop2(record.ReadInt32());
      return true;
    case Type::kSetTextAlign:
      state_.textAlign = record.ReadInt32();
      return true;
    case Type::kSetTextColor:
      state_.textColour = record.ReadRgbColor();
      return true;
    case Type::kSetBkColor:
      state_.backgroundColour = record.ReadRgbColor();
      return true;
    case Type::kSetArcDirection:
      state_.arcDirection = record.ReadInt32();
      return true;
    case Type::kMoveToEx:
      state_.currentPosition = record.ReadPointL();
      return true;

    case Type::kSetMapMode:
      mapping.SetMapMode(record.ReadInt32());
      return true;
    case Type::kSetWindowExtEx:
      mapping.SetWindowExt(record.ReadSizeL());
      return true;
    case Type::kSetWindowOrgEx:
      mapping.SetWindowOrg(record.ReadPointL());
      return true;
    case Type::kSetViewportExtEx:
      mapping.SetViewportExt(record.ReadSizeL());
      return true;
    case Type::kSetViewportOrgEx:
      mapping.SetViewportOrg(record.ReadPointL());
      return true;
    case Type::kScaleWindowExtEx:
      // The factors are fractions with a numerator and a denominator for each axis: 3 and 2 turn
      // an extent of 100 into 150.
      mapping.ScaleWindowExt(record.ReadScaleFactors());
      return true;
    case Type::kScaleViewportExtEx:
      mapping.ScaleViewportExt(record.ReadScaleFactors());
      return true;
    case Type::kSetWorldTransform:
      mapping.ModifyWorldTransform(record.ReadXForm(), WorldTransformMode::kSet);
      return true;
    case Type::kModifyWorldTransform: {
      // Read ahead of the call, since the mode lies behind the matrix and the order of evaluating
      // arguments is not fixed.
      const AffineMatrix matrix = record.ReadXForm();
      mapping.ModifyWorldTransform(matrix, static_cast<WorldTransformMode>(record.ReadInt32()));
      return true;
    }

    case Type::kRestoreDc:
      // The number is signed: in GDI a negative one counts back from the newest saved state, so -1
      // means the last one saved. The reference state_ is bound once, at construction, so this
      // class sees restored values only if they are written into that same object.
      device_.context.RestoreState(record.ReadInt32());
      return true;
    case Type::kSaveDc:
      device_.context.SaveState();
      return true;

    case Type::kIntersectClipRect:
      // GDI gives these rectangles and offsets in logical units, so they go through the state,
      // which has the mapping, and not straight to the clip. The regions of ExtSelectClipRgn are
      // in device units.
      state_.IntersectClipRect(record.ReadRectL());
      return true;
    case Type::kExcludeClipRect:
      state_.ExcludeClipRect(record.ReadRectL());
      return true;
    case Type::kOffsetClipRgn:
      // The offset is a pair of 32-bit numbers, just like a size.
      state_.OffsetClip(record.ReadSizeL());
      return true;
    case Type::kSetMetaRgn:
      state_.clip.SetMetaRegion();
      return true;
    case Type::kExtSelectClipRgn:
      ExtSelectClipRegion(record);
      return true;
    default:
      return false;
  }
}

// A size of 0 means that no region follows. In copy mode that removes the clip; in the other modes
// it changes nothing.
void EmfPlayer::ExtSelectClipRegion(MetafileReader& record) {
  const uint32_t size = record.ReadUInt32();
  const auto mode = static_cast<RegionMode>(record.ReadInt32());
  if (size != 0) {
    state_.clip.Combine(MetafilePolygonReader::ReadClipRegion(record), mode);
  } else if (mode == RegionMode::kCopy) {
    state_.clip.ClearClip();
  }
}

// The Create records fill the table in the device context; Select and Delete then name an entry by
// its number. A Create must therefore be played before the Select that names its object.
bool EmfPlayer::PlayObjectRecord(Type type, MetafileReader& record) {
  GdiObjectTable& objects = device_.context.objects;
  const FontProvider fonts = device_.context.Fonts();
  switch (type) {
    case Type::kSelectObject:
      state_.SelectObject(record.ReadUInt32());
      return true;
    case Type::kDeleteObject:
      objects.Delete(record.ReadUInt32());
      return true;
    case Type::kCreatePen:
      objects.Add(LogPenObject::ReadEmf(record));
      return true;
    case Type::kExtCreatePen:
      objects.Add(LogPenObject::ReadEmfExt(record));
      return true;
    case Type::kCreateBrushIndirect:
      objects.Add(GdiObjectRecordReader::ReadEmfBrush(record));
      return true;
    case Type::kCreateMonoBrush:
      objects.Add(GdiObjectRecordReader::ReadEmfMonoBrush(record));
      return true;
    case Type::kCreateDibPatternBrushPt:
      objects.Add(GdiObjectRecordReader::ReadEmfDibPatternBrush(record));
      return true;
    case Type::kExtCreateFontIndirectW:
      objects.Add(LogFontObject::ReadEmf(record, fonts));
      return true;
    case Type::kCreatePalette:
      objects.Add(PaletteObject::Read(record));
      return true;
    default:
      return false;
  }
}

}  // namespace korvo::metafile
