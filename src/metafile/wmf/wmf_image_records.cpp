#include "drawing/image_format.h"
#include "metafile/wmf/wmf_player.h"

// The records that draw images, or fill the place of one.
namespace korvo::metafile {
namespace {

using drawing::ArgbColor;
using drawing::ImageFormatSniffer;

// The raster operations that need no image, but for the last.
constexpr uint32_t kBlackness = 0x00000042, kWhiteness = 0x00FF0062, kPatCopy = 0x00F00021,
                   kPatInvert = 0x005A0049, kPatAnd = 0x00A000C9, kLeaveAsIs = 0x00AA0029,
                   kSrcCopy = 0x00CC0020;

int Brightness(ArgbColor color) { return color.Red() + color.Green() + color.Blue(); }

// False for operations that fill with no colour of their own.
bool FillBlackOrWhite(PlaybackDevice& device, uint32_t operation, const RectangleF& target) {
  if (operation != kBlackness && operation != kWhiteness) return false;
  device.FillRectangle(target,
                       operation == kBlackness ? drawing::colors::kBlack : drawing::colors::kWhite);
  return true;
}

}  // namespace

using Type = WmfRecordType;

bool WmfPlayer::PlayImageRecord(Type type, WmfRecordReader& record) {
  if (type == Type::kPatBlt) {
    const uint32_t operation = record.ReadUInt32();
    const RectangleF target = record.ReadBlitRect();
    if (!FillBlackOrWhite(*device_, operation, target)) device_->FillRectangle(target);
    return true;
  }
  if (type != Type::kDibBitBlt && type != Type::kDibStretchBlt && type != Type::kStretchDib) {
    return false;
  }
  // A record without an image has one word more in front of it, and ends there.
  const bool hasImage = record.Length() != 2 * (static_cast<int>(type) >> 8);
  const uint32_t operation = record.ReadUInt32();
  if (type == Type::kStretchDib) record.Skip(2);  // what the colour table means
  RectangleF source;
  if (type == Type::kDibBitBlt) {
    const PointF origin = record.ReadPoint16();
    source = {origin.x, origin.y, 0, 0};
  } else {
    source = record.ReadBlitRect();
  }
  if (!hasImage) record.Skip(2);
  const RectangleF target = record.ReadBlitRect();
  if (type == Type::kDibBitBlt) source = {source.x, source.y, target.width, target.height};
  DrawDib(operation, hasImage ? &record : nullptr, source, target);
  return true;
}

void WmfPlayer::DrawDib(uint32_t operation, WmfRecordReader* dib, const RectangleF& source,
                        const RectangleF& target) {
  if (operation == kLeaveAsIs || FillBlackOrWhite(*device_, operation, target)) return;
  if (operation == kPatCopy || operation == kPatInvert || operation == kPatAnd) {
    device_->FillRectangle(target);
    context_.failed |= operation != kPatCopy;
    return;
  }
  const bool combines = IsCombining(operation);
  if (!dib || (operation != kSrcCopy && !combines)) {
    context_.failed = true;
  } else if (combines && emulateRasterOps_) {
    device_->DrawImageRop(ReadDib(*dib), static_cast<RasterOperation>(operation), source, target);
  } else {
    device_->DrawImage(ReadDib(*dib), source, target);
    context_.failed |= combines;
  }
}

// Of two colours, the darker one stands for the text colour and the other for the background.
scene::SharedBytes WmfPlayer::ReadDib(WmfRecordReader& record) {
  const int64_t start = record.Position();
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(record);
  std::vector<uint8_t> file;
  if (header.bitCount == 1 && header.PaletteSize() == 8) {
    const int first = Brightness(record.ReadColorRef());
    uint32_t colors[] = {State().textColour.argb, State().backgroundColour.argb};
    if (first >= Brightness(record.ReadColorRef())) std::swap(colors[0], colors[1]);
    file = ImageFormatSniffer::WriteBmpFile(header, ImageFormatSniffer::BuildPalette(colors),
                                            record, record.Remaining());
  } else {
    record.SetPosition(start);
    file = ImageFormatSniffer::ReadDibPacked(record, record.Remaining());
  }
  return std::make_shared<std::vector<uint8_t>>(std::move(file));
}

}  // namespace korvo::metafile
