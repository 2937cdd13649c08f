/*
 * Reads the size and resolution an image file declares, without decoding its pixels. Each format's
 * function walks the headers with a BinaryReaderHelper and hands the result to an ImageInfo
 * factory. TiffInfoReader serves twice: for TIFF files, and for the EXIF block that the JPEG
 * reader meets on its way to the frame header. TextEncodingSniffer stands apart and searches the
 * start of a possible text file for markers.
 */
#include "drawing/image_info_readers.h"

#include <algorithm>

#include "common/errors.h"

namespace korvo::drawing {
namespace {

using Bytes = std::span<const uint8_t>;

constexpr double kInchesPerMetre = 39.37007874015748;

struct Resolution {
  float x = 0, y = 0;
};

// What cameras write there is often damaged, and no reason to refuse the picture.
void ReadExif(Bytes segment, Resolution& resolution) try {
  const TiffInfoReader exif(segment);
  // The resolution is replaced only once the block has been read and both values are positive, so
  // a damaged or incomplete block leaves what an earlier segment gave.
  if (!(exif.horizontalResolution > 0) || !(exif.verticalResolution > 0)) return;
  // Dots per centimetre become dots per inch: 118 gives 118 * 2.54 = 299.72.
  const double scale = exif.resolutionUnit == 3 ? 2.54 : 1;
  resolution = {static_cast<float>(exif.horizontalResolution * scale),
                static_cast<float>(exif.verticalResolution * scale)};
} catch (const IOException&) {
}

void ReadJfif(BinaryReaderHelper reader, Resolution& resolution) {
  // Passes the zero-terminated name (5 bytes) and the version (2).
  reader.Skip(7);
  const int unit = reader.ReadByte();
  const float x = reader.ReadUInt16(), y = reader.ReadUInt16();
  // Unit 0 gives only the shape of a pixel, so the resolution then stays as it was.
  if (unit == 1) resolution = {x, y};
  if (unit == 2) resolution = {x * 2.54f, y * 2.54f};
}

// Returns the byte after an FF and passes over whatever comes before it. FF 00 is a data byte and
// a run of FF is padding, so FF FF E0 yields E0.
int NextMarker(BinaryReaderHelper& reader) {
  int previous = 0;
  for (;;) {
    const int byte = reader.ReadByte();
    if (previous == 0xFF && byte != 0 && byte != 0xFF) return byte;
    previous = byte;
  }
}

}  // namespace

ImageInfo ReadPictInfo(Bytes file) {
  // The sides are 16-bit, so the largest difference, 65535, gives 832,294,500, which still fits an
  // int.
  constexpr int kExtentPerPoint = 12700;
  BinaryReaderHelper reader(file, ByteOrder::BigEndian);
  reader.Skip(2);
  const int top = reader.ReadInt16(), left = reader.ReadInt16();
  const int bottom = reader.ReadInt16(), right = reader.ReadInt16();
  return ImageInfo::FromExtent(left, top, right, bottom, (right - left) * kExtentPerPoint,
                               (bottom - top) * kExtentPerPoint);
}

// Goes from segment to segment until a frame header gives the size. Of several resolutions on the
// way the last usable one wins; segments behind the frame header are not looked at.
ImageInfo ReadJpegInfo(Bytes file) {
  BinaryReaderHelper reader(file, ByteOrder::BigEndian);
  reader.Skip(2);
  Resolution resolution;
  for (;;) {
    const int marker = NextMarker(reader);
    const int64_t segment = reader.Position(), length = reader.ReadUInt16();
    // C4 and CC lie in the range of frame headers but hold coding tables, not a size.
    const bool isFrame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xCC;
    if (isFrame) {
      reader.Skip(1);
      const int height = reader.ReadUInt16(), width = reader.ReadUInt16();
      return ImageInfo::FromBounds(0, 0, width, height, resolution.x, resolution.y);
    }
    if (marker == 0xE0) {
      ReadJfif(reader, resolution);
    } else if (marker == 0xE1 && length >= 8 && reader.ReadChars(6).starts_with("Exif")) {
      // The six bytes of the name are read by now, so the subspan begins at the TIFF header, from
      // which the offsets count.
      ReadExif(file.subspan(static_cast<size_t>(reader.Position())), resolution);
    }
    // The length counts its own two bytes, hence the start at the length field. The jump is
    // absolute, so it does not matter how far a branch has read.
    reader.SetPosition(segment + length);
  }
}

ImageInfo ReadPngInfo(Bytes file) {
  constexpr uint32_t kMaxChunk = 0x7FFFFFFF;
  BinaryReaderHelper reader(file, ByteOrder::BigEndian);
  reader.SetPosition(8);
  int32_t width = 0, height = 0;
  double dpiX = 0, dpiY = 0;
  while (reader.Remaining() > 0) {
    const uint32_t length = reader.ReadUInt32();
    if (length > kMaxChunk)
      throw ArgumentException("A PNG chunk is longer than the format allows.");
    const std::string name = reader.ReadChars(4);
    const int64_t data = reader.Position();
    // pHYs must come before the pixel data, so nothing needed here follows.
    if (name == "IDAT") break;
    if (name == "IHDR") {
      width = reader.ReadInt32();
      height = reader.ReadInt32();
    } else if (name == "pHYs") {
      const uint32_t x = reader.ReadUInt32(), y = reader.ReadUInt32();
      // Unit 1 means per metre: 2835 / 39.37 is about 72 dpi. With another unit both values stay
      // 0.
      if (reader.ReadByte() == 1) {
        dpiX = x / kInchesPerMetre;
        dpiY = y / kInchesPerMetre;
      }
      break;
    }
    // Passes the data and its 4 checksum bytes. The limit makes a cut-off last chunk end the loop
    // instead of seeking past the end.
    reader.SetPosition(std::min(data + length + 4, reader.Length()));
  }
  return ImageInfo::FromBounds(0, 0, width, height, dpiX, dpiY);
}

ImageInfo ReadBmpInfo(Bytes file) {
  BinaryReaderHelper reader(file);
  reader.SetPosition(14);
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  // A negative height marks rows stored from the top down. It is widened first because abs of the
  // smallest 32-bit number does not fit 32 bits.
  const int64_t height = std::abs(int64_t{header.height});
  return ImageInfo::FromBounds(0, 0, header.width, static_cast<int32_t>(height),
                               header.horizontalPixelsPerMetre / kInchesPerMetre,
                               header.verticalPixelsPerMetre / kInchesPerMetre);
}

ImageInfo ReadTiffInfo(Bytes file) {
  TiffInfoReader tiff(file);
  // The size is given as the picture is seen: 4000 x 3000 with orientation 6 becomes 3000 x 4000.
  // The resolutions change places too, so each stays with its side.
  if (tiff.orientation >= 5 && tiff.orientation <= 8) {
    std::swap(tiff.width, tiff.height);
    std::swap(tiff.horizontalResolution, tiff.verticalResolution);
  }
  return ImageInfo::FromBounds(0, 0, tiff.width == 0 ? 100 : tiff.width,
                               tiff.height == 0 ? 100 : tiff.height, tiff.horizontalResolution,
                               tiff.verticalResolution);
}

ImageInfo ReadGifInfo(Bytes file) {
  BinaryReaderHelper reader(file);
  reader.SetPosition(6);
  const int width = reader.ReadUInt16(), height = reader.ReadUInt16();
  return ImageInfo::FromBounds(0, 0, width, height, 0, 0);
}

// A side of 256 pixels reads as 0.
ImageInfo ReadIconInfo(Bytes file) {
  BinaryReaderHelper reader(file);
  reader.SetPosition(6);
  const int width = reader.ReadByte(), height = reader.ReadByte();
  return ImageInfo::FromBounds(0, 0, width, height, 96, 96);
}

TiffInfoReader::TiffInfoReader(Bytes file) {
  BinaryReaderHelper reader(file);
  // 4D4D reads the same in either byte order, so it can be tested before the order is known.
  if (reader.ReadUInt16() == 0x4D4D) reader.SetByteOrder(ByteOrder::BigEndian);
  if (reader.ReadUInt16() != 42) return;
  reader.SetPosition(reader.ReadUInt32());
  const int count = reader.ReadUInt16();
  const int64_t entries = reader.Position();
  for (int i = 0; i < count; ++i) {
    // ReadEntry may jump to a value elsewhere in the file, so each 12-byte entry is found from the
    // start of the table, not from where the last one ended.
    reader.SetPosition(entries + 12 * i);
    ReadEntry(reader);
  }
}

// Expects the reader at the start of an entry. Tags not listed are ignored, and a repeated tag
// overwrites the earlier value.
void TiffInfoReader::ReadEntry(BinaryReaderHelper& reader) {
  enum Type { kByte = 1, kAscii = 2, kShort = 3, kLong = 4, kRational = 5 };
  constexpr uint32_t kMaxSamples = 64;
  const int tag = reader.ReadUInt16(), type = reader.ReadUInt16();
  const uint32_t count = reader.ReadUInt32();
  // An entry has four bytes for its value; what does not fit is stored elsewhere, with its offset
  // in those bytes. Three shorts take 6 bytes and lie elsewhere, two still fit.
  const bool isElsewhere = ((type == kByte || type == kAscii) && count > 4) ||
                           (type == kShort && count > 2) || (type == kLong && count > 1) ||
                           type == kRational;
  const auto toValue = [&] {
    if (isElsewhere) reader.SetPosition(reader.ReadUInt32());
  };
  // A short fills the first two bytes of the field. Read as 32 bits in a big-endian file, 640
  // would become 640 * 65536.
  const auto readSize = [&] { return type == kShort ? reader.ReadUInt16() : reader.ReadInt32(); };
  const auto readRatio = [&] {
    const uint32_t numerator = reader.ReadUInt32(), denominator = reader.ReadUInt32();
    return denominator == 0 ? 0 : numerator / denominator;
  };
  switch (tag) {
    case 256:
      toValue();
      width = readSize();
      break;
    case 257:
      toValue();
      height = readSize();
      break;
    case 258:
      toValue();
      // The count comes from the file, so it is limited before memory is taken for it.
      bitsPerSample.resize(std::min(count, kMaxSamples));
      for (uint16_t& bits : bitsPerSample) bits = reader.ReadUInt16();
      break;
    case 259:
      compression = reader.ReadUInt16();
      break;
    case 262:
      photometricInterpretation = reader.ReadUInt16();
      break;
    case 274:
      orientation = reader.ReadUInt16();
      break;
    case 277:
      samplesPerPixel = reader.ReadInt16();
      break;
    case 282:
      toValue();
      horizontalResolution = readRatio();
      break;
    case 283:
      toValue();
      verticalResolution = readRatio();
      break;
    case 284:
      planarConfiguration = reader.ReadUInt16();
      break;
    case 296:
      resolutionUnit = reader.ReadUInt16();
      break;
    case 332:
      inkSet = reader.ReadUInt16();
      break;
    case 334:
      numberOfInks = reader.ReadInt16();
      break;
  }
}

TextEncodingSniffer::TextEncodingSniffer(Bytes file)
    : text_(reinterpret_cast<const char*>(file.data()), file.size()) {
  using namespace std::string_view_literals;
  // The first match wins, so FF FE 00 00 has to stand before FF FE. The sv suffix keeps the zero
  // bytes, at which a plain literal would end.
  static constexpr std::string_view kMarks[] = {"\xEF\xBB\xBF"sv, "+/v8-"sv,    "\xFF\xFE\0\0"sv,
                                                "\0\0\xFE\xFF"sv, "\xFF\xFE"sv, "\xFE\xFF"sv};
  if (file.size() < 5) return;
  for (const std::string_view mark : kMarks) {
    if (!text_.starts_with(mark)) continue;
    text_.remove_prefix(mark.size());
    return;
  }
}

// Sees only the first size_ characters, so a marker that crosses this limit is found only after
// ReadMore. The text is a view: the file's bytes must outlive the sniffer.
bool TextEncodingSniffer::Contains(std::string_view marker) const {
  return text_.substr(0, size_).find(marker) != std::string_view::npos;
}

}  // namespace korvo::drawing
