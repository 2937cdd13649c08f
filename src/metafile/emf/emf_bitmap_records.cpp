/*
 * Plays the records that copy, stretch or blend a bitmap into the picture, or fill an area by a
 * raster operation alone. Blit reads the fixed fields and leaves the reader at the bitmap;
 * DrawBlit or AlphaBlend then goes on from there with the same reader, so nothing else may be read
 * in between. The bitmap becomes a complete image file in memory before the device gets it.
 */
#include <utility>

#include "drawing/image.h"
#include "drawing/image_attributes.h"
#include "metafile/emf/emf_player.h"
#include "raster/image_file.h"
#include "scene/embedded_image.h"

// The EMF records that draw bitmaps, or fill with raster operations.
namespace korvo::metafile {
namespace {

using Type = EmfRecordType;
using drawing::ImageFormatSniffer;

RectangleF ReadArea(MetafileReader& record) {
  const PointF corner = record.ReadPointL();
  const SizeF size = record.ReadSizeL();
  return {corner.x, corner.y, size.width, size.height};
}

scene::SharedBytes Share(std::vector<uint8_t> file) {
  return std::make_shared<const std::vector<uint8_t>>(std::move(file));
}

// Turns the opacity into a factor from 0 to 1, so 128 gives about 0.5. The result is encoded as
// PNG, which can hold the alpha.
std::vector<uint8_t> Fade(std::span<const uint8_t> file, uint8_t opacity) {
  drawing::Bitmap bitmap = scene::DecodeEmbeddedImage(file);
  drawing::ImageAttributesApplier::ApplyOpacity(bitmap.Pixels(), static_cast<float>(opacity) / 255);
  return raster::EncodePng(bitmap.Pixels());
}

}  // namespace

// The bitmap lies behind the fields, its header first.
struct EmfPlayer::Blit {
  uint32_t operation = 0;  // or how it is blended
  AffineMatrix transform;
  RectangleF source, target;
  int64_t headerBytes = 0, pixelBytes = 0;

  // Steps over the two offsets and keeps the two sizes: the bitmap is read from where the fields
  // end, not from a recorded offset.
  void ReadBitmapSizes(MetafileReader& record) {
    record.Skip(4);
    headerBytes = record.ReadUInt32();
    record.Skip(4);
    pixelBytes = record.ReadUInt32();
  }

  static Blit Read(MetafileReader& record, bool isStretched) {
    Blit blit;
    record.Skip(16);
    blit.target = ReadArea(record);
    blit.operation = record.ReadUInt32();
    const PointF corner = record.ReadPointL();
    blit.transform = record.ReadXForm();
    // The background colour and the colour usage of the source.
    record.Skip(8);
    blit.ReadBitmapSizes(record);
    // BitBlt does not scale and has no source size in its record, so the target's size serves for
    // both. Reading one would take 8 bytes off the bitmap.
    const SizeF size = isStretched ? record.ReadSizeL() : blit.target.Size();
    blit.source = {corner.x, corner.y, size.width, size.height};
    return blit;
  }

  // Here the target's corner comes before the source and its size comes last, so the target can be
  // put together only at the end. The record has no transform, and the default stays.
  static Blit ReadDibits(MetafileReader& record) {
    Blit blit;
    record.Skip(16);
    const PointF corner = record.ReadPointL();
    blit.source = ReadArea(record);
    blit.ReadBitmapSizes(record);
    record.Skip(4);
    blit.operation = record.ReadUInt32();
    const SizeF size = record.ReadSizeL();
    blit.target = {corner.x, corner.y, size.width, size.height};
    return blit;
  }
};

bool EmfPlayer::PlayBitmapRecord(Type type, MetafileReader& record) {
  switch (type) {
    case Type::kBitBlt:
    case Type::kStretchBlt:
      DrawBlit(Blit::Read(record, type == Type::kStretchBlt), record);
      return true;
    case Type::kStretchDibits:
      DrawBlit(Blit::ReadDibits(record), record);
      return true;
    case Type::kAlphaBlend:
      AlphaBlend(record);
      return true;
    default:
      return false;
  }
}

void EmfPlayer::DrawBlit(const Blit& blit, MetafileReader& record) {
  using Rest = PlaybackDevice::Blit;
  const auto operation = ToRasterOperation(blit.operation);
  const Rest rest = device_.FillByOperation(operation, blit.target);
  incomplete_ |= rest == Rest::kIncomplete;
  // The operation may have settled the area by itself. A record without pixels also ends here,
  // with whatever the fill has done.
  if (rest == Rest::kDone || rest == Rest::kIncomplete || blit.pixelBytes == 0) return;
  std::vector<uint8_t> file =
      ImageFormatSniffer::ReadDibAsBmp(record, blit.headerBytes, blit.pixelBytes);
  // The image should be combined with what lies below it. Without emulation it is drawn plainly
  // instead, and the picture then counts as incomplete.
  if (rest == Rest::kCombineImage && emulateRasterOps_) {
    return device_.DrawImageRop(Share(std::move(file)), operation, blit.source, blit.target);
  }
  device_.DrawImageTransformed(blit.transform,
                               Share(ImageFormatSniffer::DeclareAlpha(std::move(file))),
                               blit.source, blit.target);
  incomplete_ |= rest == Rest::kCombineImage;
}

void EmfPlayer::AlphaBlend(MetafileReader& record) {
  constexpr uint32_t kWithAlpha = 1;
  // A blend record has a source size of its own, so it is read like a stretched one. Its operation
  // field holds the blend function, not a raster operation.
  const Blit blit = Blit::Read(record, true);
  if (blit.pixelBytes == 0) return;
  // Bits 16 to 23 are the opacity and the top byte is the alpha format: 0x01800000 means opacity
  // 128 and a bitmap with its own alpha.
  const auto opacity = static_cast<uint8_t>(blit.operation >> 16);
  const auto read = blit.operation >> 24 == kWithAlpha ? &ImageFormatSniffer::ReadDibWithHeader
                                                       : &ImageFormatSniffer::ReadDibAsBmp;
  std::vector<uint8_t> file = read(record, blit.headerBytes, blit.pixelBytes);
  // Full opacity would change nothing, so decoding and encoding are saved.
  if (opacity != 255) file = Fade(file, opacity);
  device_.DrawImageTransformed(blit.transform, Share(std::move(file)), blit.source, blit.target);
}

}  // namespace korvo::metafile
