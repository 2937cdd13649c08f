/*
 * Recognises image files by their first bytes and reports the size and resolution they declare.
 * One table joins each format to its name, its test and its reader, and detection, naming and
 * reading all go through it. The tests run in table order and the first match wins, so a new row
 * must not claim files that belong to a later one. Metafiles are told apart further by a second
 * look at their records.
 */
#include "drawing/image_format.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <iterator>
#include <string_view>

#include "common/large_memory.h"
#include "drawing/image_info_readers.h"
#include "drawing/metafile_door.h"

namespace korvo::drawing {
namespace {

using Bytes = std::span<const uint8_t>;

constexpr uint32_t kEmfSignature = 0x464D4520;      // " EMF"
constexpr uint32_t kEmfPlusSignature = 0x2B464D45;  // "EMF+"

bool StartsWith(Bytes file, std::string_view text) {
  return file.size() >= text.size() && std::memcmp(file.data(), text.data(), text.size()) == 0;
}

bool IsWmf(Bytes file) {
  // The last field read stands at 16 and takes 2 bytes. The header size of 9 counts 16-bit words,
  // which makes the same 18 bytes.
  if (file.size() < 18) return false;
  BinaryReaderHelper reader(file);
  const int type = reader.ReadUInt16(), headerSize = reader.ReadUInt16();
  reader.SetPosition(16);
  return type <= 1 && headerSize == 9 && reader.ReadUInt16() == 0;
}

bool IsPlaceableWmf(Bytes file) {
  BinaryReaderHelper reader(file);
  return file.size() > 5 && reader.ReadUInt32() == 0x9AC6CDD7 && reader.ReadUInt16() == 0;
}

bool IsEmf(Bytes file) {
  BinaryReaderHelper reader(file);
  // The signature takes the bytes 40 to 43, so the file needs at least 44.
  if (file.size() <= 43 || reader.ReadUInt32() != 1) return false;
  reader.SetPosition(40);
  return reader.ReadUInt32() == kEmfSignature;
}

bool IsPng(Bytes file) {
  BinaryReaderHelper reader(file, ByteOrder::BigEndian);
  // The second number is read only if the first one matches, so 4 bytes are enough to tell that a
  // file is no PNG.
  return reader.ReadUInt32() == 0x89504E47 && reader.ReadUInt32() == 0x0D0A1A0A;
}

bool IsBmp(Bytes file) {
  // Two letters are weak evidence, as a text may begin with them too, so the header's fields must
  // also make sense.
  if (!StartsWith(file, "BM")) return false;
  BinaryReaderHelper reader(file);
  reader.SetPosition(2);
  const uint32_t fileSize = reader.ReadUInt32();
  reader.Skip(4);
  const uint32_t pixelOffset = reader.ReadUInt32();
  // A file size of 0 is taken as not filled in and does not rule the file out.
  if (fileSize != 0 && pixelOffset > fileSize) return false;
  const uint32_t headerSize = reader.ReadUInt32();
  if (headerSize != 12 && headerSize < 16) return false;
  // This skips width and height, which are 16-bit numbers in the 12-byte header and 32-bit numbers
  // in the longer ones. The number of planes follows, and it must be 1.
  reader.Skip(headerSize == 12 ? 4 : 8);
  if (reader.ReadUInt16() != 1) return false;
  const int bitCount = reader.ReadUInt16();
  return bitCount == 1 || bitCount == 4 || bitCount == 8 || bitCount == 16 || bitCount == 24 ||
         bitCount == 32;
}

// QuickDraw pictures, version 1 and 2, without the 512 bytes that stand before them in files.
bool IsPict(Bytes file) {
  if (file.size() <= 12) return false;
  BinaryReaderHelper reader(file, ByteOrder::BigEndian);
  reader.SetPosition(10);
  const int opcode = reader.ReadUInt16();
  if (opcode == 0x0011) return reader.ReadUInt16() == 0x02FF;
  if (opcode != 0x0111) return false;
  reader.SetPosition(22);
  return reader.ReadByte() == 11 && reader.ReadByte() == 1;
}

bool IsTextImage(Bytes file) {
  TextEncodingSniffer text(file);
  if (text.Contains("<svg")) return true;
  if (!text.Contains("<?xml")) return false;
  // An XML declaration does not tell what the document is, and the svg element may stand behind
  // long comments, so more text is read before deciding.
  text.ReadMore();
  return text.Contains("<svg");
}

bool IsBrandedContainer(Bytes file) {
  return file.size() >= 16 && StartsWith(file.subspan(4), "ftyphe");
}

bool IsIcon(Bytes file) {
  BinaryReaderHelper reader(file);
  if (reader.ReadUInt16() != 0 || reader.ReadUInt16() != 1) return false;
  const int count = reader.ReadUInt16();
  for (int i = 0; i < count; ++i) {
    // Each entry takes 3 + 1 + 2 + 10 = 16 bytes. The whole directory is checked because the
    // leading numbers 0 and 1 alone are too common to prove an icon.
    reader.Skip(3);
    if (reader.ReadByte() != 0 || reader.ReadUInt16() > 1) return false;
    reader.Skip(10);
  }
  return count != 0;
}

// A size for files whose own is not read. Its resolution counts as known, since 96 is passed and
// not 0.
ImageInfo UnknownSize(Bytes) { return ImageInfo::FromBounds(0, 0, 100, 100, 96, 96); }

struct FormatRow {
  ImageFormat format;
  const char* name;
  bool (*is)(Bytes file);
  // Null marks a format that is recognised, so that it can be named, but not loaded: here PDF and
  // HEIF.
  ImageInfo (*readInfo)(Bytes file) = nullptr;  // of those that are loaded
};

// All formats, in the order in which a file is asked whether it is one. raster/image_file.h decodes
// those with pixels.
constexpr FormatRow kFormats[] = {
    {ImageFormat::Wmf, "WMF", [](Bytes file) { return IsWmf(file) || IsPlaceableWmf(file); },
     ReadMetafileInfo},
    {ImageFormat::Emf, "EMF", IsEmf, ReadMetafileInfo},
    {ImageFormat::Jpeg, "JPEG", [](Bytes file) { return StartsWith(file, "\xFF\xD8"); },
     ReadJpegInfo},
    {ImageFormat::Png, "PNG", IsPng, ReadPngInfo},
    {ImageFormat::Bmp, "BMP", IsBmp, ReadBmpInfo},
    {ImageFormat::Pict, "PICT", IsPict, ReadPictInfo},
    {ImageFormat::Gif, "GIF", [](Bytes file) { return StartsWith(file, "GIF"); }, ReadGifInfo},
    {ImageFormat::Tiff, "TIFF",
     [](Bytes file) { return StartsWith(file, "II") || StartsWith(file, "MM"); }, ReadTiffInfo},
    {ImageFormat::Pdf, "PDF", [](Bytes file) { return StartsWith(file, "%PDF"); }},
    {ImageFormat::TextImage, "SVG", IsTextImage, UnknownSize},
    {ImageFormat::BrandedContainer, "HEIF", IsBrandedContainer},
    {ImageFormat::Icon, "ICO", IsIcon, ReadIconInfo},
};

const FormatRow* RowOf(ImageFormat format) {
  const auto* row = std::ranges::find(kFormats, format, &FormatRow::format);
  return row == std::end(kFormats) ? nullptr : row;
}

}  // namespace

ImageInfo ImageInfo::FromBounds(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                double horizontalDpi, double verticalDpi) {
  ImageInfo info;
  info.left = left;
  info.top = top;
  // Unsigned subtraction wraps around where signed numbers would overflow, which is undefined.
  // Ordinary bounds are unaffected: -10 to 90 gives 100.
  info.width = static_cast<int32_t>(static_cast<uint32_t>(right) - static_cast<uint32_t>(left));
  info.height = static_cast<int32_t>(static_cast<uint32_t>(bottom) - static_cast<uint32_t>(top));
  info.defaultResolution = horizontalDpi == 0 || verticalDpi == 0;
  if (info.defaultResolution) return info;
  info.horizontalResolution = horizontalDpi;
  info.verticalResolution = verticalDpi;
  return info;
}

ImageInfo ImageInfo::FromExtent(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                int64_t horizontalExtent, int64_t verticalExtent) {
  const auto resolution = [](double pixels, int64_t extent) {
    // 200 pixels over an extent of 1828800, which is 2 inches, give 100 dots per inch. An extent
    // of 0 gives 0, which FromBounds replaces by the default.
    return extent == 0 ? 0 : pixels / (static_cast<double>(extent) / 914400);
  };
  return FromBounds(left, top, right, bottom,
                    resolution(static_cast<double>(right) - left, horizontalExtent),
                    resolution(static_cast<double>(bottom) - top, verticalExtent));
}

ImageFormat ImageFormatSniffer::DetectFormat(Bytes file) {
  // Empty data is answered first, as some tests read without asking for the length.
  if (file.empty()) return ImageFormat::None;
  const auto* row = std::ranges::find_if(kFormats, [&](const auto& row) { return row.is(file); });
  return row == std::end(kFormats) ? ImageFormat::None : row->format;
}

ImageFormat ImageFormatSniffer::DetectFormat(Stream& stream) {
  // An icon's directory may hold 65535 entries of 16 bytes.
  constexpr int64_t kEnough = 6 + 65535 * 16;
  const int64_t position = stream.Position();
  UnwrittenVector<uint8_t> start(
      static_cast<size_t>(std::clamp(stream.Length() - position, int64_t{0}, kEnough)));
  start.resize(stream.ReadFully(start));
  stream.SetPosition(position);
  return DetectFormat(start);
}

bool ImageFormatSniffer::IsLoadableFormat(ImageFormat format) {
  const FormatRow* row = RowOf(format);
  return row && row->readInfo;
}

const char* ImageFormatSniffer::FormatName(ImageFormat format) {
  const FormatRow* row = RowOf(format);
  return row ? row->name : "unknown";
}

ImageInfo ImageFormatSniffer::ReadImageInfo(Bytes file, ImageFormat format) {
  return IsLoadableFormat(format) ? RowOf(format)->readInfo(file) : UnknownSize(file);
}

const char* ImageFormatSniffer::FormatName(Bytes start) {
  const auto standsAt = [start](size_t place, std::string_view text) {
    // The size is compared first because subspan() must not start behind the end.
    return start.size() > place && StartsWith(start.subspan(place), text);
  };
  // RIFF also holds sound and video, so the kind at offset 8 has to match as well.
  if (standsAt(0, "RIFF") && standsAt(8, "WEBP")) return "WebP";
  if (standsAt(4, "jP  ") || standsAt(0, "\xFF\x4F\xFF\x51")) return "JPEG 2000";
  // This accepts every brand, while IsBrandedContainer wants one that begins with "he".
  if (standsAt(4, "ftyp")) return "HEIF";
  const bool isPnm = start.size() > 2 && start[0] == 'P' && start[1] >= '1' && start[1] <= '7' &&
                     std::isspace(start[2]);
  return isPnm ? "PNM" : FormatName(DetectFormat(start));
}

MetafileKind ImageFormatSniffer::DetectMetafileKind(Bytes file) {
  if (IsWmf(file)) return MetafileKind::Wmf;
  if (IsPlaceableWmf(file)) return MetafileKind::PlaceableWmf;
  if (!IsEmf(file)) return MetafileKind::None;

  // An EMF+ file says so in a comment record right behind the header record.
  constexpr uint32_t kCommentRecord = 70, kEmfPlusHeader = 0x4001;
  BinaryReaderHelper reader(file);
  reader.SetPosition(4);
  // The header record gives its own length at offset 4, and that is where the second record
  // begins.
  reader.SetPosition(reader.ReadUInt32());
  if (reader.ReadUInt32() != kCommentRecord) return MetafileKind::Emf;
  // Skips the record's size and the size of its data, to reach the comment's signature.
  reader.Skip(8);
  if (reader.ReadUInt32() != kEmfPlusSignature) return MetafileKind::Emf;
  if (reader.ReadUInt16() != kEmfPlusHeader) return MetafileKind::Emf;
  // The lowest bit of the flags says that the file also holds plain EMF records that draw the same
  // picture.
  return reader.ReadUInt16() & 1 ? MetafileKind::EmfPlusDual : MetafileKind::EmfPlusOnly;
}

}  // namespace korvo::drawing
