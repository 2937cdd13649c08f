/*
 * Parses the headers in front of a metafile's records and derives the picture's bounds,
 * resolution, pixel size and starting mapping from them. The constructor detects the kind, reads
 * the matching header and then computes the bounds. An EMF fills emf_, a placeable WMF fills
 * placeable_, and a plain WMF leaves both empty; later queries branch on which one is set. A plain
 * WMF states no bounds, so MeasureWmf supplies them while the constructor is still running.
 */
#include "metafile/playback/metafile_header.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"

namespace korvo::metafile {
namespace {

using drawing::MetafileKind;

constexpr double kMillimetresPerInch = 25.4;

double Round(double value) { return std::nearbyint(value); }

// One axis of the reference device.
void MendAxis(int32_t& pixels, int32_t& millimetres, int32_t& micrometres) {
  // One bad value replaces the pair, which keeps later divisions by millimetres away from 0: 960
  // pixels over 254 mm (10 inches) make 96 dots per inch. Clearing the micrometres makes the last
  // step derive 254000.
  if (pixels <= 0 || millimetres <= 0) {
    pixels = 960;
    millimetres = 254;
    micrometres = 0;
  }
  if (micrometres <= 0) micrometres = ToInt(millimetres * 1000.0);
}

// The pixels that one side of the frame begins and ends with, which both belong to it.
std::pair<int32_t, int32_t> FrameSide(double pixelsPerMillimetre, int32_t from, int32_t to) {
  // Frame edges are hundredths of a millimetre. At 96 dots per inch, edges 0 and 2540 fall on
  // pixels 0 and 96, so the side is 97 pixels long; equal edges still give 1.
  const double a = Round(pixelsPerMillimetre * from / 100);
  const double b = Round(to / 100.0 * pixelsPerMillimetre);
  return {ToInt(std::min(a, b)), ToInt(std::abs(b - a) + 1)};
}

Size ReadSize(MetafileReader& reader) {
  const int32_t width = reader.ReadInt32();
  return {width, reader.ReadInt32()};
}

struct Edges {
  // Members are initialised in the order of this declaration, so it must match the order in the
  // record.
  int32_t left, top, right, bottom;

  explicit Edges(MetafileReader& reader)
      : left(reader.ReadInt32()),
        top(reader.ReadInt32()),
        right(reader.ReadInt32()),
        bottom(reader.ReadInt32()) {}
};

}  // namespace

EmfHeader EmfHeader::Read(MetafileReader& reader) {
  constexpr int kWithMicrometres = 108;
  EmfHeader header;
  reader.Skip(4);
  header.size = reader.ReadUInt32();
  reader.Skip(16);
  const Edges frame(reader);
  reader.Skip(32);  // from the signature to the number of palette entries
  header.devicePixels = ReadSize(reader);
  header.millimetres = ReadSize(reader);
  // The fields read so far end at byte 88; the 12 skipped and the 8 of this size reach 108, so a
  // shorter header does not hold it.
  if (header.size >= kWithMicrometres) {
    reader.Skip(12);
    header.micrometres = ReadSize(reader);
  }
  MendAxis(header.devicePixels.width, header.millimetres.width, header.micrometres.width);
  MendAxis(header.devicePixels.height, header.millimetres.height, header.micrometres.height);

  const auto [x, width] = FrameSide(1.0 * header.devicePixels.width / header.millimetres.width,
                                    frame.left, frame.right);
  const auto [y, height] = FrameSide(1.0 * header.devicePixels.height / header.millimetres.height,
                                     frame.top, frame.bottom);
  header.frameInPixels = {x, y, width, height};
  return header;
}

float EmfHeader::GetDpiX() const {
  return static_cast<float>(kMillimetresPerInch * devicePixels.width / millimetres.width);
}
float EmfHeader::GetDpiY() const {
  return static_cast<float>(kMillimetresPerInch * devicePixels.height / millimetres.height);
}

std::unique_ptr<MappingMode> EmfHeader::CreateMapping() const {
  return std::make_unique<DeviceMappingMode>(devicePixels, millimetres, micrometres);
}

PlaceableWmfHeader PlaceableWmfHeader::Read(BinaryReaderHelper& reader) {
  const std::vector<uint16_t> words = reader.ReadUInt16Array(10);
  uint16_t checksum = 0;
  for (const uint16_t word : words) checksum ^= word;
  const uint16_t stored = reader.ReadUInt16();
  if (stored != checksum && stored != 0) {  // many programs leave it out
    throw InvalidOperationException("The checksum of the WMF's header is wrong.");
  }
  // Coordinates are signed, so 0xFFFF is -1. The units per inch take the same cast: 0 and anything
  // from 0x8000 up are not positive and become 96.
  const auto at = [&](size_t index) { return static_cast<int16_t>(words[index]); };
  return {at(3), at(4), at(5), at(6), at(7) > 0 ? at(7) : 96};
}

MetafileHeaderReader::MetafileHeaderReader(std::span<const uint8_t> file, Size defaultSize)
    : file_(file),
      defaultSize_(defaultSize),
      kind_(drawing::ImageFormatSniffer::DetectMetafileKind(file)) {
  if (kind_ == MetafileKind::None) throw InvalidOperationException("The file is no WMF or EMF.");
  ReadHeaders();
  // Has to precede ComputeBounds: MeasureWmf is handed this object, and these bounds also remain
  // where the header or the measuring yields no usable rectangle.
  bounds_ = {0, 0, defaultSize.width, defaultSize.height};
  bounds_ = ComputeBounds();
}

void MetafileHeaderReader::ReadHeaders() {
  MetafileReader reader(file_);
  if (kind_ != MetafileKind::Wmf && kind_ != MetafileKind::PlaceableWmf) {
    emf_ = EmfHeader::Read(reader);
    recordsOffset_ = std::min(emf_->size, reader.Length());
    return;
  }
  if (kind_ == MetafileKind::PlaceableWmf) placeable_ = PlaceableWmfHeader::Read(reader);
  reader.Skip(10);  // type, header size, version and file size
  wmfObjects_ = reader.ReadUInt16();
  reader.Skip(6);
  recordsOffset_ = reader.Position();
}

Rectangle MetafileHeaderReader::ComputeBounds() const {
  if (emf_) return emf_->frameInPixels;
  if (placeable_) {
    const auto [left, top, right, bottom, inch] = *placeable_;
    return right > left && bottom > top ? FromEdges(left, top, right, bottom) : bounds_;
  }
  const std::optional<RectangleF> measured = MeasureWmf(*this);
  if (!measured) return bounds_;
  const Rectangle rounded = {ToInt(Round(measured->x)), ToInt(Round(measured->y)),
                             ToInt(Round(measured->width)), ToInt(Round(measured->height))};
  return rounded.width > 0 && rounded.height > 0 ? rounded : bounds_;
}

RectangleF MetafileHeaderReader::BoundsF() const {
  return {static_cast<float>(bounds_.x), static_cast<float>(bounds_.y),
          static_cast<float>(bounds_.width), static_cast<float>(bounds_.height)};
}

Size MetafileHeaderReader::PixelSize() const {
  constexpr double kWidest = 2048, kHighest = 16384;
  // One factor for both axes keeps the proportions: 4096 by 1000 becomes 2048 by 500. The 1.0
  // rules out enlarging, and the minimum of 1 keeps a very thin picture from vanishing.
  const double scale = std::min({1.0, kWidest / bounds_.width, kHighest / bounds_.height});
  return {std::max(ToInt(bounds_.width * scale), 1), std::max(ToInt(bounds_.height * scale), 1)};
}

float MetafileHeaderReader::GetDpiX() const {
  if (emf_) return emf_->GetDpiX();
  return placeable_ ? static_cast<float>(placeable_->unitsPerInch) : 96;
}
float MetafileHeaderReader::GetDpiY() const { return emf_ ? emf_->GetDpiY() : GetDpiX(); }

std::unique_ptr<MappingMode> MetafileHeaderReader::GetFrameTransform() const {
  if (emf_) return emf_->CreateMapping();
  RectangleF picture = BoundsF();
  // Without a placeable header the mapping starts at 0, 0, whatever origin was measured; bounds_
  // itself keeps that origin.
  if (!placeable_) picture.x = picture.y = 0;
  const SizeF reference = {static_cast<float>(defaultSize_.width),
                           static_cast<float>(defaultSize_.height)};
  // 1440 units per inch give a scale of 15; a plain WMF gives 1.
  return std::make_unique<WmfMappingMode>(picture, reference,
                                          SizeF{GetDpiX() / 96, GetDpiY() / 96});
}

}  // namespace korvo::metafile
