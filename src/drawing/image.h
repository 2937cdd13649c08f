#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "common/stream.h"
#include "drawing/image_format.h"
#include "raster/pixels.h"

namespace korvo::drawing {

// A picture: its pixels, and what its file said of size and resolution.
class Image {
 public:
  virtual ~Image() = default;

  // Throws ArgumentException where the file holds no image that is read here, and IOException where
  // it ends before its size is told. An image that is recognised but cannot be decoded becomes the
  // fallback picture: see IsFallback(). A regular file of at most 1 GB is read.
  static std::unique_ptr<Image> FromFile(const std::string& path);
  // Reads the whole stream, from its start, and leaves it open.
  static std::unique_ptr<Image> FromStream(Stream& stream);

  virtual std::unique_ptr<Image> Clone() const = 0;
  virtual void Save(Stream& stream, ImageFormat format) const = 0;

  Size GetSize() const { return pixels_.Size(); }
  int Width() const { return pixels_.Width(); }
  int Height() const { return pixels_.Height(); }
  // In dots per inch; 96 where the file does not tell.
  float GetHorizontalResolution() const { return static_cast<float>(info_.horizontalResolution); }
  float GetVerticalResolution() const { return static_cast<float>(info_.verticalResolution); }

  raster::Pixels& Pixels() { return pixels_; }
  const raster::Pixels& Pixels() const { return pixels_; }
  const ImageInfo& Info() const { return info_; }
  ImageFormat Format() const { return format_; }
  // The pixels are the built-in picture of a broken image, because the file could not be decoded.
  bool IsFallback() const { return isFallback_; }

 protected:
  Image() = default;
  Image(const Image& other);
  Image& operator=(const Image&) = delete;
  Image(Image&&) = default;
  Image& operator=(Image&&) = default;

  // Pixels smaller than `info` says are centred in a transparent picture of that size.
  void Initialize(raster::Pixels pixels, ImageFormat format, const ImageInfo& info);

  raster::Pixels pixels_;
  ImageInfo info_;
  ImageFormat format_ = ImageFormat::Bmp;
  bool isFallback_ = false;
};

class Bitmap : public Image {
 public:
  // Transparent. A resolution of 0 counts as 96.
  Bitmap(int width, int height, double horizontalDpi = 96, double verticalDpi = 96);
  explicit Bitmap(raster::Pixels pixels, double horizontalDpi = 96, double verticalDpi = 96);
  Bitmap(const Bitmap&) = default;
  Bitmap(Bitmap&&) = default;
  Bitmap& operator=(Bitmap&&) = default;

  // As Image::FromStream(), metafiles drawn into pixels.
  static Bitmap FromStream(Stream& stream);
  static Bitmap FromBytes(std::span<const uint8_t> file);
  // Rows from the top, `stride` bytes from one to the next, in a pixel format of [MS-EMFPLUS]
  // 2.1.1.25. The palette has 4 bytes a colour: blue, green, red, alpha. Throws
  // NotSupportedException for pixels of 48 and more bits, and ArgumentException for missing data.
  static Bitmap FromPixelData(int width, int height, int stride, int32_t pixelFormat,
                              std::span<const uint8_t> palette, std::span<const uint8_t> data);

  std::unique_ptr<Image> Clone() const override { return std::make_unique<Bitmap>(*this); }
  // Writes a JPEG for Jpeg, and a PNG for Png, Bmp and Tiff. Other formats throw
  // InvalidOperationException. Where the pixels were taken away, the fallback picture is written.
  void Save(Stream& stream, ImageFormat format) const override;

  // The colour without its alpha multiplied in, as 0xAARRGGBB.
  uint32_t GetPixel(int x, int y) const;

 private:
  Bitmap() = default;
};

// A WMF or EMF file, drawn into pixels. One that cannot be played throws, and has no fallback
// picture.
class MetafileImage : public Image {
 public:
  explicit MetafileImage(std::vector<uint8_t> file);

  std::unique_ptr<Image> Clone() const override { return std::make_unique<MetafileImage>(*this); }
  Bitmap ToBitmap() const { return Bitmap(pixels_.Clone()); }
  // Writes the file itself for Emf and Wmf, whichever of the two it is; for other formats its
  // pixels, as Bitmap does.
  void Save(Stream& stream, ImageFormat format) const override;

 private:
  std::shared_ptr<const std::vector<uint8_t>> file_;
};

enum class EncodedFormat { Jpeg = 3, Png = 4 };

struct BitmapEncoder {
  // Writes where the stream stands. Throws where the picture cannot be encoded. Only JPEG heeds the
  // quality, 0 to 100.
  static void Encode(const raster::Pixels& pixels, Stream& stream, EncodedFormat format,
                     int quality);
};

namespace BitmapOps {

raster::Pixels FallbackBitmap();
void DrawScaled(const raster::Pixels& source, const Rectangle& sourcePart, raster::Pixels& target,
                const Rectangle& targetPart);

}  // namespace BitmapOps

// Any image that Bitmap::FromStream() reads.
struct ImageLoader {
  static std::vector<uint8_t> ToPngBytes(Stream& stream);
  // The mean of red, green and blue on white paper, but of a JPEG its own grey plane. Throws
  // ArgumentException where the image cannot be decoded.
  static raster::GrayPixels ToGray(Stream& stream);
};

}  // namespace korvo::drawing
