/*
 * Loads pictures from files, streams and raw rows into pixels, and writes them out again. Loading
 * checks the length and the first bytes before the whole stream is read, then sends metafiles to
 * be played and other data to the decoder. What the file declares of its size is read apart from
 * the pixels, and Initialize brings the two together. Pictures that cannot be decoded mostly
 * become a fallback picture with a flag, which callers that need the real content must test.
 */
#include "drawing/image.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "common/errors.h"
#include "common/large_memory.h"
#include "common/limits.h"
#include "common/stream_bytes.h"
#include "drawing/metafile_door.h"
#include "raster/canvas.h"
#include "raster/image_file.h"

namespace korvo::drawing {
namespace {

raster::Pixels ExpandToSize(const raster::Pixels& source, int width, int height) {
  // The target is at least as large as the source both ways, so the margins are never negative. A
  // source 10 wide in a width of 15 gets left = 2, and the odd column falls to the right.
  raster::Pixels target(std::max(width, source.Width()), std::max(height, source.Height()));
  const int left = (target.Width() - source.Width()) / 2;
  const int top = (target.Height() - source.Height()) / 2;
  for (int y = 0; y < source.Height(); ++y) {
    std::memcpy(target.Row(top + y) + 4 * left, source.Row(y), source.Stride());
  }
  target.SetCut(source.IsCut());
  return target;
}

[[noreturn]] void RefuseFormat(std::span<const uint8_t> start) {
  if (start.empty()) throw ArgumentException("This is no image: it is empty.");
  throw ArgumentException(std::string("This is no image that can be read; its format is ") +
                          ImageFormatSniffer::FormatName(start) + ".");
}

// By the first bytes: a large file that is no image must not be read whole to know it.
void CheckFormat(Stream& stream) {
  const int64_t length = stream.Length();
  // A length of 0 passes this test, because RefuseFormat has a message of its own for empty data.
  if (length > 0 && length < 4)
    throw ArgumentException("This is no image: it has less than 4 bytes.");
  stream.SetPosition(0);
  const ImageFormat format = ImageFormatSniffer::DetectFormat(stream);
  if (ImageFormatSniffer::IsLoadableFormat(format)) return;
  constexpr int kEnoughForAName = 16;
  // DetectFormat put the stream back where it was, so this reads from the start again.
  const auto start = StreamBytes::ReadBytes(stream, kEnoughForAName);
  // A bitmap without its file header is detected as None, yet Bitmap::FromBytes can read it.
  if (format == ImageFormat::None && ImageFormatSniffer::StartsWithDibHeader(start)) return;
  RefuseFormat(start);
}

UnwrittenVector<uint8_t> ReadFile(Stream& stream) {
  // The length is tested before memory of that size is taken.
  if (stream.Length() > limits::kMaxFileBytes) {
    throw ArgumentException("An image file of " + std::to_string(stream.Length()) +
                            " bytes is above the limit of " +
                            std::to_string(limits::kMaxFileBytes) + ".");
  }
  CheckFormat(stream);
  UnwrittenVector<uint8_t> file(static_cast<size_t>(std::max<int64_t>(stream.Length(), 0)));
  stream.SetPosition(0);
  // If the stream delivers fewer bytes than its length promised, the rest is cut off, so that no
  // byte that was not read is taken for file data.
  file.resize(stream.ReadFully(file));
  return file;
}

// What metafiles say of their resolution only decides how many pixels they take.
ImageInfo InfoOfMetafile(const raster::Pixels& pixels) {
  // The two zeros make FromBounds put in 96 x 96 and mark the resolution as a default.
  return ImageInfo::FromBounds(0, 0, pixels.Width(), pixels.Height(), 0, 0);
}

// The index of the last row of kLayouts, whose alpha mask is 0 so that SetAlpha can supply the
// alpha afterwards.
constexpr int kPremultiplied = 11;

// The header of a bitmap whose rows hold pixels of this format.
raster::BmpInfoHeader HeaderFor(int width, int height, int32_t pixelFormat) {
  struct Layout {
    uint16_t bits;
    std::array<uint32_t, 4> masks;
  };
  static constexpr Layout kLayouts[] = {
      {},
      {1, {}},
      {4, {}},
      {8, {}},
      {},  // 16 bits of grey
      {16, {0x7C00, 0x03E0, 0x001F, 0}},
      {16, {0xF800, 0x07E0, 0x001F, 0}},
      {16, {0x7C00, 0x03E0, 0x001F, 0x8000}},
      {24, {}},
      {32, {0xFF0000, 0xFF00, 0xFF, 0}},
      {32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
      {32, {0xFF0000, 0xFF00, 0xFF, 0}},
  };
  // The low byte of the format picks the row and the higher bits are ignored. A low byte of 6
  // gives 16 bits with 5, 6 and 5 bits for red, green and blue. Rows with 0 bits mark formats that
  // are refused.
  const int index = pixelFormat & 0xFF;
  if (index >= std::ssize(kLayouts) || kLayouts[index].bits == 0) {
    throw NotSupportedException("Pixels of the format " + std::to_string(pixelFormat) +
                                " are not supported.");
  }
  raster::BmpInfoHeader header;
  header.sourceSize = raster::BmpInfoHeader::kV4Size;
  header.width = width;
  // A negative height says that the rows run from the top down.
  header.height = -height;
  header.bitCount = kLayouts[index].bits;
  header.masks = kLayouts[index].masks;
  // Masks count only with this compression; palette and 24-bit layouts have none and keep the
  // header's default.
  if (header.masks[0] != 0) header.compression = raster::BmpInfoHeader::kBitFields;
  return header;
}

// Takes the fourth bytes for the alpha of colours that were multiplied by it before.
void SetAlpha(raster::Pixels& pixels, std::span<const uint8_t> rows) {
  for (int y = 0; y < pixels.Height(); ++y) {
    uint8_t* pixel = pixels.Row(y);
    // The stride of the pixels steps through `rows` too, so both must be laid out alike.
    const uint8_t* source = rows.data() + int64_t{y} * pixels.Stride();
    for (int x = 0; x < pixels.Width(); ++x, pixel += 4, source += 4) {
      pixel[3] = source[3];
      // A colour multiplied by its alpha cannot exceed it, so larger values are cut: 200 with an
      // alpha of 128 becomes 128.
      for (int c = 0; c < 3; ++c) pixel[c] = std::min(pixel[c], pixel[3]);
    }
  }
}

}  // namespace

Image::Image(const Image& other)
    : pixels_(other.pixels_.Clone()),
      info_(other.info_),
      format_(other.format_),
      isFallback_(other.isFallback_) {}

std::unique_ptr<Image> Image::FromFile(const std::string& path) {
  FileStream stream(path, FileAccess::Read);
  return FromStream(stream);
}

std::unique_ptr<Image> Image::FromStream(Stream& stream) {
  const auto file = ReadFile(stream);
  // A metafile keeps a copy of its bytes, because Save can write them back unchanged; of other
  // files only the pixels and the declared values remain.
  if (IsMetafile(ImageFormatSniffer::DetectFormat(file))) {
    return std::make_unique<MetafileImage>(std::vector<uint8_t>(file.begin(), file.end()));
  }
  return std::make_unique<Bitmap>(Bitmap::FromBytes(file));
}

void Image::Initialize(raster::Pixels pixels, ImageFormat format, const ImageInfo& info) {
  // Being too small in one direction is enough. The other direction keeps the pixels' own size if
  // that is larger, so Width() can exceed info_.width.
  const bool isSmaller = pixels.Width() < info.width || pixels.Height() < info.height;
  pixels_ = isSmaller ? ExpandToSize(pixels, info.width, info.height) : std::move(pixels);
  format_ = format;
  info_ = info;
}

Bitmap::Bitmap(int width, int height, double horizontalDpi, double verticalDpi)
    : Bitmap(raster::Pixels(width, height), horizontalDpi, verticalDpi) {}

Bitmap::Bitmap(raster::Pixels pixels, double horizontalDpi, double verticalDpi) {
  // The size must be read before the next line moves the pixels away.
  info_ = ImageInfo::FromBounds(0, 0, pixels.Width(), pixels.Height(), horizontalDpi, verticalDpi);
  pixels_ = std::move(pixels);
}

Bitmap Bitmap::FromStream(Stream& stream) { return FromBytes(ReadFile(stream)); }

Bitmap Bitmap::FromBytes(std::span<const uint8_t> file) {
  const ImageFormat format = ImageFormatSniffer::DetectFormat(file);
  if (format == ImageFormat::None && ImageFormatSniffer::StartsWithDibHeader(file)) {
    BinaryReaderHelper reader(file);
    // ReadDibPacked puts a file header in front, and the result runs through this method again as
    // a BMP file.
    return FromBytes(ImageFormatSniffer::ReadDibPacked(reader, reader.Length()));
  }
  if (!ImageFormatSniffer::IsLoadableFormat(format)) RefuseFormat(file);
  Bitmap bitmap;
  if (IsMetafile(format)) {
    raster::Pixels played = RenderMetafile(file);
    // This reads the size of `played`, so it has to come before the move.
    const ImageInfo info = InfoOfMetafile(played);
    bitmap.Initialize(std::move(played), format, info);
    return bitmap;
  }
  const ImageInfo info = ImageFormatSniffer::ReadImageInfo(file, format);
  raster::Pixels pixels = raster::DecodeImage(file);
  // The decoder reports failure by empty pixels. The declared size was read separately, so
  // Initialize can still centre the fallback picture in a picture of that size. TIFF is the
  // exception and throws.
  bitmap.isFallback_ = pixels.IsEmpty();
  if (bitmap.isFallback_) {
    if (format == ImageFormat::Tiff) throw ArgumentException("The TIFF image cannot be decoded.");
    pixels = BitmapOps::FallbackBitmap();
  }
  bitmap.Initialize(std::move(pixels), format, info);
  return bitmap;
}

Bitmap Bitmap::FromPixelData(int width, int height, int stride, int32_t pixelFormat,
                             std::span<const uint8_t> palette, std::span<const uint8_t> data) {
  // The sizes are checked first, since the sums below multiply by them.
  raster::CheckImageSize(width, height);
  const raster::BmpInfoHeader header = HeaderFor(width, height, pixelFormat);
  // Bits are rounded up to whole bytes: 10 pixels of 1 bit take 17 / 8 = 2 bytes.
  const int64_t rowBytes = (int64_t{width} * header.bitCount + 7) / 8;
  // The last row need not be filled up to the stride: 3 rows of 5 bytes with a stride of 8 need 2
  // * 8 + 5 = 21 bytes, not 24.
  const int64_t needed = int64_t{height - 1} * stride + rowBytes;
  if (stride < rowBytes || needed > std::ssize(data)) {
    throw ArgumentException("The data of " + std::to_string(data.size()) +
                            " bytes is too short for its rows.");
  }
  // Rows of a device-independent bitmap are padded to multiples of 4 bytes, so 5 bytes become 8.
  // The caller's stride may differ, hence the copy row by row.
  const int64_t dibStride = (rowBytes + 3) / 4 * 4;
  std::vector<uint8_t> rows(static_cast<size_t>(dibStride * height));
  for (int y = 0; y < height; ++y) {
    std::memcpy(rows.data() + dibStride * y, data.data() + int64_t{stride} * y,
                static_cast<size_t>(rowBytes));
  }
  const bool isPremultiplied = (pixelFormat & 0xFF) == kPremultiplied;
  // Colours that already contain their alpha must not be multiplied by it again, so the decoder is
  // told to ignore the fourth byte and SetAlpha fetches it from `rows`.
  raster::Pixels pixels = raster::DecodeDib(
      header, palette, rows,
      isPremultiplied ? raster::FourthByte::Unused : raster::FourthByte::StoredAlpha);
  if (isPremultiplied) SetAlpha(pixels, rows);
  return Bitmap(std::move(pixels));
}

void Bitmap::Save(Stream& stream, ImageFormat format) const {
  const bool isJpeg = format == ImageFormat::Jpeg;
  if (!isJpeg && format != ImageFormat::Png && format != ImageFormat::Bmp &&
      format != ImageFormat::Tiff) {
    throw InvalidOperationException(std::string("A bitmap cannot be saved as ") +
                                    ImageFormatSniffer::FormatName(format) + ".");
  }
  if (pixels_.IsEmpty()) return stream.Write(ImageFormatSniffer::GetFallbackImageBytes());
  // A resolution that was only assumed is passed on as 0, so that 96 is not presented as something
  // the file said.
  const double dpiX = info_.defaultResolution ? 0 : info_.horizontalResolution;
  const double dpiY = info_.defaultResolution ? 0 : info_.verticalResolution;
  stream.Write(isJpeg ? raster::EncodeJpeg(pixels_, 100, dpiX, dpiY)
                      : raster::EncodePng(pixels_, dpiX, dpiY));
}

uint32_t Bitmap::GetPixel(int x, int y) const {
  // The address below is computed without any check of its own, so x and y have to be tested here.
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) {
    throw ArgumentOutOfRangeException("The pixel " + std::to_string(x) + ", " + std::to_string(y) +
                                      " lies outside the picture.");
  }
  return raster::ToArgb(pixels_.Row(y) + 4 * x);
}

MetafileImage::MetafileImage(std::vector<uint8_t> file)
    : file_(std::make_shared<const std::vector<uint8_t>>(std::move(file))) {
  raster::Pixels pixels = RenderMetafile(*file_);
  const ImageInfo info = InfoOfMetafile(pixels);
  Initialize(std::move(pixels), ImageFormatSniffer::DetectFormat(*file_), info);
}

void MetafileImage::Save(Stream& stream, ImageFormat format) const {
  if (IsMetafile(format)) return stream.Write(*file_);
  // ToBitmap makes a picture with the stated resolution of 96, so the encoder gets 96 here and not
  // 0.
  ToBitmap().Save(stream, format);
}

void BitmapEncoder::Encode(const raster::Pixels& pixels, Stream& stream, EncodedFormat format,
                           int quality) {
  stream.Write(format == EncodedFormat::Jpeg ? raster::EncodeJpeg(pixels, quality)
                                             : raster::EncodePng(pixels));
}

raster::Pixels BitmapOps::FallbackBitmap() {
  return raster::DecodeImage(ImageFormatSniffer::GetFallbackImageBytes());
}

void BitmapOps::DrawScaled(const raster::Pixels& source, const Rectangle& sourcePart,
                           raster::Pixels& target, const Rectangle& targetPart) {
  raster::Canvas(target).DrawPixels(source, ToFloat(sourcePart), ToFloat(targetPart), true);
}

std::vector<uint8_t> ImageLoader::ToPngBytes(Stream& stream) {
  return raster::EncodePng(Bitmap::FromStream(stream).Pixels());
}

raster::GrayPixels ImageLoader::ToGray(Stream& stream) {
  const auto file = ReadFile(stream);
  raster::GrayPixels gray = raster::DecodeGray(file);
  // Empty values mean that no grey plane could be had directly; the file then takes the ordinary
  // way through Bitmap.
  if (!gray.values.IsEmpty()) return gray;
  const Bitmap bitmap = Bitmap::FromBytes(file);
  // This test stands before the one for the fallback, so that such a file is refused by the name
  // of its format and not as damaged.
  if (bitmap.Format() == ImageFormat::TextImage) RefuseFormat(file);
  if (bitmap.IsFallback()) throw ArgumentException("The image is damaged and cannot be read.");
  return raster::MakeGray(bitmap.Pixels());
}

}  // namespace korvo::drawing
