/*
 * Plays the records of a WMF file, either into a scene or into a box that measures them. Both ways
 * set a device and run the same loop, which cuts the file into records and offers each to one
 * group of methods after another until one takes it. The state, the mapping and the objects live
 * in the device's context, so each record works on what the earlier ones left there.
 */
#include "metafile/wmf/wmf_player.h"

#include <cmath>

#include "metafile/playback/scene_device.h"
#include "metafile/wmf/bounds_device.h"

namespace korvo::metafile {

using Type = WmfRecordType;

std::shared_ptr<scene::ContainerNode> WmfPlayer::Run() {
  SceneDevice device(header_, context_.fonts);
  // The device lives only as long as this call, so device_ must not be used after it.
  device_ = &device;
  PlayRecords();
  return device.GetScene();
}

std::optional<RectangleF> WmfPlayer::MeasureBounds() {
  BoundsDevice device(header_, context_.fonts);
  device_ = &device;
  PlayRecords();
  // A window extent set by the file goes before what was measured. An extent of -200 x 100 gives a
  // box of 200 x 100 at the origin, as the sign only tells the direction of an axis.
  if (firstWindowExtent_ == SizeF()) return device.Bounds();
  return RectangleF{0, 0, std::abs(firstWindowExtent_.width), std::abs(firstWindowExtent_.height)};
}

std::optional<RectangleF> MeasureWmf(const MetafileHeaderReader& header) {
  MetafileRenderContext context;
  context.fonts = DefaultFontFamily;
  return WmfPlayer(header, context).MeasureBounds();
}

void WmfPlayer::PlayRecords() {
  // In bytes: 4 for the size and 2 for the type.
  constexpr int kRecordHeader = 6;
  WmfRecordReader file(header_.File());
  file.SetPosition(header_.RecordsOffset());
  bool goesOn = true;
  while (goesOn && file.Remaining() >= kRecordHeader && !MustStop()) {
    // The size counts words of 2 bytes and includes the header: 5 words leave 4 bytes of
    // parameters. It is widened to 64 bits first, as doubling could overflow 32.
    const int64_t size = int64_t{file.ReadUInt32()} * 2 - kRecordHeader;
    const auto type = static_cast<Type>(file.ReadUInt16());
    // Below 3 words the size can't even hold the header, and beyond the end there is no such
    // record. Either way the start of the next one is unknown, so playback ends with what has been
    // drawn.
    if (size < 0 || size > file.Remaining()) break;
    // The record gets a reader of its own, and the file already stands behind it. Parameters left
    // unread, or an error among them, can't shift the records that follow.
    WmfRecordReader record(file.ReadBytes(size));
    // If PlayRecord throws, nothing is assigned and goesOn stays true.
    SkipDamaged(true, [&] { goesOn = PlayRecord(type, record); });
  }
}

bool WmfPlayer::PlayRecord(Type type, WmfRecordReader& record) {
  // Only this record ends the loop. For the others the groups are asked in turn, and all share one
  // reader, so a group must not read anything before it knows that the type is its own.
  if (type == Type::kEof) return false;
  // Records of other types change nothing that is drawn here.
  PlayDrawingRecord(type, record) || PlayTextRecord(type, record) ||
      PlayImageRecord(type, record) || PlayStateRecord(type, record) ||
      PlayMappingRecord(type, record) || PlayClipRecord(type, record) ||
      PlayObjectRecord(type, record) || PlayRegionRecord(type, record);
  return true;
}

bool WmfPlayer::PlayStateRecord(Type type, WmfRecordReader& record) {
  // Saving and restoring may change which state is current, so those two cases don't use this
  // reference.
  DeviceContextState& state = State();
  switch (type) {
    case Type::kSaveDc:
      device_->context.SaveState();
      return true;
    case Type::kRestoreDc:
      // Read as signed: a negative number counts back from the latest saved state.
      device_->context.RestoreState(record.ReadInt16());
      return true;
    case Type::kSetBkMode:
      state.backgroundMode = record.ReadInt16();
      return true;
    case Type::kSetRop2:
      state.SetRop2(record.ReadUInt16());
      return true;
    case Type::kSetPolyFillMode:
      state.polyFillMode = record.ReadUInt16();
      return true;
    case Type::kSetTextCharExtra:
      state.charExtra = record.ReadInt16();
      return true;
    case Type::kSetTextAlign:
      state.textAlign = record.ReadUInt16();
      return true;
    case Type::kSetBkColor:
      state.backgroundColour = record.ReadColorRef();
      return true;
    case Type::kSetTextColor:
      state.textColour = record.ReadColorRef();
      return true;
    case Type::kMoveTo:
      // Draws nothing, but sets where the next line starts.
      state.currentPosition = record.ReadPoint16();
      return true;
    default:
      return false;
  }
}

bool WmfPlayer::PlayMappingRecord(Type type, WmfRecordReader& record) {
  MappingMode& mapping = *State().mapping;
  switch (type) {
    case Type::kSetMapMode:
      mapping.SetMapMode(record.ReadInt16());
      return true;
    case Type::kSetWindowOrg:
      mapping.SetWindowOrg(record.ReadPoint16());
      return true;
    case Type::kSetWindowExt: {
      // The first extent that is neither 0 x 0 nor 1 x 1 is kept as the size of the picture for
      // MeasureBounds. Later ones change only the mapping.
      const SizeF extent = record.ReadSize16();
      // One unit is what a window in text mode always has, and no size of a picture.
      if (firstWindowExtent_ == SizeF() && extent != SizeF{1, 1}) firstWindowExtent_ = extent;
      mapping.SetWindowExt(extent);
      return true;
    }
    case Type::kSetViewportOrg:
      mapping.SetViewportOrg(record.ReadPoint16());
      return true;
    case Type::kSetViewportExt:
      mapping.SetViewportExt(record.ReadSize16());
      return true;
    case Type::kOffsetWindowOrg:
      // Offsets are stored like sizes, y before x.
      mapping.OffsetWindowOrg(record.ReadSize16());
      return true;
    case Type::kOffsetViewportOrg:
      mapping.OffsetViewportOrg(record.ReadSize16());
      return true;
    case Type::kScaleWindowExt:
      mapping.ScaleWindowExt(record.ReadScaleFactors());
      return true;
    case Type::kScaleViewportExt:
      mapping.ScaleViewportExt(record.ReadScaleFactors());
      return true;
    default:
      return false;
  }
}

bool WmfPlayer::PlayClipRecord(Type type, WmfRecordReader& record) {
  switch (type) {
    case Type::kOffsetClipRegion:
      State().OffsetClip(record.ReadSize16());
      return true;
    case Type::kExcludeClipRect:
      State().ExcludeClipRect(record.ReadRect16());
      return true;
    case Type::kIntersectClipRect:
      State().IntersectClipRect(record.ReadRect16());
      return true;
    case Type::kSelectClipRegion:
      SelectClipRegion(record.ReadUInt16());
      return true;
    default:
      return false;
  }
}

// Handle 0 takes the clip away, unless it is a region itself.
void WmfPlayer::SelectClipRegion(uint32_t handle) {
  const auto object = device_->context.objects.Find(handle);
  // The region is looked for first because 0 can also be the handle of an object. A handle other
  // than 0 that leads to no region leaves the clip as it is.
  if (const auto region = std::dynamic_pointer_cast<MetafileRegionReader>(object)) {
    // Replaces the former clip instead of narrowing it, unlike the records that intersect or
    // exclude a rectangle.
    State().clip.Combine(drawing::PolygonRegion(region->rectangles), RegionMode::kCopy);
  } else if (handle == 0) {
    State().clip.ClearClip();
  }
}

bool WmfPlayer::PlayObjectRecord(Type type, WmfRecordReader& record) {
  GdiObjectTable& objects = device_->context.objects;
  switch (type) {
    case Type::kSelectObject:
      State().SelectObject(record.ReadUInt16());
      return true;
    case Type::kDeleteObject:
      objects.Delete(record.ReadUInt16());
      return true;
    case Type::kCreatePalette:
    case Type::kCreatePenIndirect:
    case Type::kCreateFontIndirect:
    case Type::kCreateBrushIndirect:
    case Type::kCreatePatternBrush:
    case Type::kDibCreatePatternBrush:
    case Type::kCreateRegion:
      // The table is given no handle and chooses it itself, so each of these records has to add
      // exactly one object, in the order of the file.
      objects.Add(ReadObject(type, record));
      return true;
    default:
      return false;
  }
}

// Palettes, of which nothing is read, and damaged objects take a handle too: the records count on
// it for those that follow.
std::shared_ptr<GdiObject> WmfPlayer::ReadObject(Type type, WmfRecordReader& record) {
  // If the second of three objects can't be read, a palette takes its place and the third still
  // gets the handle that later records use for it. Only IOException is caught; any other exception
  // leaves this method, and then no object is added.
  try {
    switch (type) {
      case Type::kCreatePenIndirect:
        return LogPenObject::ReadWmf(record);
      case Type::kCreateFontIndirect:
        return LogFontObject::ReadWmf(record, device_->context.Fonts());
      case Type::kCreateBrushIndirect:
        return GdiObjectRecordReader::ReadWmfBrush(record);
      case Type::kCreatePatternBrush:
        return GdiObjectRecordReader::ReadWmfPatternBrush(record);
      case Type::kDibCreatePatternBrush:
        return GdiObjectRecordReader::ReadWmfDibPatternBrush(record);
      case Type::kCreateRegion: {
        const auto region = std::make_shared<MetafileRegionReader>();
        // If this throws, the half-read region is dropped with its pointer and never reaches the
        // table.
        region->ReadWmfRegion(record);
        return region;
      }
      // Palettes come here and get the same empty object as damaged records.
      default:
        break;
    }
  } catch (const IOException&) {
  }
  return std::make_shared<PaletteObject>();
}

}  // namespace korvo::metafile
