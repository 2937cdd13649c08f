/*
 * Draws the records that carry a device-independent bitmap. The fields in front of the bitmap are
 * read first, which leaves the record standing at its header. The device then gets the chance to
 * do the operation without an image, and only if that is not enough is the rest of the record
 * turned into a BMP file and passed on.
 */
#include "drawing/image_format.h"
#include "metafile/wmf/wmf_player.h"

// The records that draw images.
namespace korvo::metafile {
namespace {

using drawing::ImageFormatSniffer;

// From 0 to 765; an unweighted sum is enough to tell which of two colours is darker.
int Brightness(drawing::ArgbColor color) { return color.Red() + color.Green() + color.Blue(); }

scene::SharedBytes Share(std::vector<uint8_t> file) {
  return std::make_shared<const std::vector<uint8_t>>(std::move(file));
}

}  // namespace

using Type = WmfRecordType;

bool WmfPlayer::PlayImageRecord(Type type, WmfRecordReader& record) {
  if (type != Type::kDibBitBlt && type != Type::kDibStretchBlt && type != Type::kStretchDib) {
    return false;
  }
  // A record without an image has one word more in front of it, and ends there.
  const bool hasImage = record.Length() != 2 * (static_cast<int>(type) >> 8);
  const auto operation = ToRasterOperation(record.ReadUInt32());
  if (type == Type::kStretchDib) record.Skip(2);  // what the colour table means
  RectangleF source;
  if (type == Type::kDibBitBlt) {
    const PointF origin = record.ReadPoint16();
    // This record has no source size. It is filled in from the target further down, as the image
    // is not scaled.
    source = {origin.x, origin.y, 0, 0};
  } else {
    source = record.ReadBlitRect();
  }
  // With a type whose high byte is 9, such a record has 18 bytes: 4 for the operation, 4 for the
  // source point, these 2 and 8 for the target.
  if (!hasImage) record.Skip(2);
  const RectangleF target = record.ReadBlitRect();
  if (type == Type::kDibBitBlt) source = {source.x, source.y, target.width, target.height};
  DrawDib(operation, hasImage ? &record : nullptr, source, target);
  return true;
}

void WmfPlayer::DrawDib(RasterOperation operation, WmfRecordReader* dib, const RectangleF& source,
                        const RectangleF& target) {
  using Rest = PlaybackDevice::Blit;
  const Rest rest = device_->FillByOperation(operation, target);
  if (rest == Rest::kDone) return;
  // Without an image there is nothing left to draw with, so the failure is only noted and playback
  // goes on.
  if (rest == Rest::kIncomplete || !dib) {
    context_.failed = true;
  } else if (rest == Rest::kCombineImage && emulateRasterOps_) {
    device_->DrawImageRop(Share(ReadDib(*dib)), operation, source, target);
  } else {
    device_->DrawImage(Share(ImageFormatSniffer::DeclareAlpha(ReadDib(*dib))), source, target);
    // The image was drawn plainly although the operation should have combined it with the picture.
    // An earlier failure stays set.
    context_.failed |= rest == Rest::kCombineImage;
  }
}

// Of two colours, the darker one stands for the text colour and the other for the background.
std::vector<uint8_t> WmfPlayer::ReadDib(WmfRecordReader& record) {
  // Reading the header moves the position, and the second path below needs the bitmap from its
  // very start.
  const int64_t start = record.Position();
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(record);
  std::vector<uint8_t> file;
  // 8 bytes are two palette entries of 4 bytes each.
  if (header.bitCount == 1 && header.PaletteSize() == 8) {
    const int first = Brightness(record.ReadColorRef());
    uint32_t colors[] = {State().textColour.argb, State().backgroundColour.argb};
    // White before black gives 765 >= 0, so the entries are swapped and index 0 gets the
    // background. Black before white leaves the text colour at index 0. Two equally bright colours
    // are swapped as well.
    if (first >= Brightness(record.ReadColorRef())) std::swap(colors[0], colors[1]);
    // Both palette entries have been read by now, so what remains of the record is the pixels.
    file = ImageFormatSniffer::WriteBmpFile(header, ImageFormatSniffer::BuildPalette(colors),
                                            record, record.Remaining());
  } else {
    record.SetPosition(start);
    file = ImageFormatSniffer::ReadDibPacked(record, record.Remaining());
  }
  return file;
}

}  // namespace korvo::metafile
