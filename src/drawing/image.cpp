#include "drawing/image.h"

#include <algorithm>
#include <cstring>

#include "common/errors.h"
#include "raster/image_file.h"

namespace korvo::drawing {

Image::Image(const Image& other)
    : pixels_(other.pixels_.Clone()),
      info_(other.info_),
      format_(other.format_),
      nominalResolution_(other.nominalResolution_),
      isFallback_(other.isFallback_) {}

float Image::GetHorizontalResolution() const {
  return nominalResolution_ ? 96.0f : static_cast<float>(info_.horizontalResolution);
}

float Image::GetVerticalResolution() const {
  return nominalResolution_ ? 96.0f : static_cast<float>(info_.verticalResolution);
}

void Image::Initialize(raster::Pixels pixels, ImageFormat format, const ImageInfo& info) {
  const bool isSmaller = pixels.Width() < info.width || pixels.Height() < info.height;
  pixels_ = isSmaller ? ExpandToSize(pixels, info) : std::move(pixels);
  format_ = format;
  info_ = info;
}

raster::Pixels Image::ExpandToSize(const raster::Pixels& source, const ImageInfo& info) {
  raster::Pixels target(std::max(info.width, source.Width()),
                        std::max(info.height, source.Height()));
  const int left = (target.Width() - source.Width()) / 2;
  const int top = (target.Height() - source.Height()) / 2;
  for (int y = 0; y < source.Height(); ++y) {
    std::memcpy(target.Row(top + y) + 4 * left, source.Row(y), source.Stride());
  }
  return target;
}

Bitmap::Bitmap(int width, int height, double horizontalDpi, double verticalDpi)
    : Bitmap(raster::Pixels(width, height), horizontalDpi, verticalDpi) {}

Bitmap::Bitmap(raster::Pixels pixels, double horizontalDpi, double verticalDpi) {
  info_ = ImageInfo::FromBounds(0, 0, pixels.Width(), pixels.Height(), horizontalDpi, verticalDpi);
  pixels_ = std::move(pixels);
}

Bitmap Bitmap::FromStream(Stream& stream) {
  stream.SetPosition(0);
  std::vector<uint8_t> bytes(static_cast<size_t>(stream.Length()));
  bytes.resize(stream.ReadFully(bytes));
  raster::Pixels pixels = raster::DecodeImage(bytes);
  if (pixels.IsEmpty()) throw ArgumentException("The data holds no image that is read here.");
  return Bitmap(std::move(pixels));
}

std::unique_ptr<Image> Image::FromStream(Stream& stream) {
  return std::make_unique<Bitmap>(Bitmap::FromStream(stream));
}

std::unique_ptr<Image> Image::FromFile(const std::string& path) {
  FileStream stream(path);
  return FromStream(stream);
}

void Bitmap::Save(Stream& stream, ImageFormat format) const {
  const float dpiX = GetHorizontalResolution(), dpiY = GetVerticalResolution();
  switch (format) {
    case ImageFormat::Jpeg:
      return stream.Write(raster::EncodeJpeg(pixels_, 100, dpiX, dpiY));
    case ImageFormat::Png:
    case ImageFormat::Bmp:
    case ImageFormat::Tiff:
      return stream.Write(raster::EncodePng(pixels_, dpiX, dpiY));
    default:
      throw InvalidOperationException("A bitmap cannot be saved in the format " +
                                      std::to_string(static_cast<int>(format)) + ".");
  }
}

uint32_t Bitmap::GetPixel(int x, int y) const {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) {
    throw ArgumentOutOfRangeException("The pixel " + std::to_string(x) + ", " + std::to_string(y) +
                                      " lies outside the picture.");
  }
  const uint8_t* pixel = pixels_.Row(y) + 4 * x;
  const uint32_t alpha = pixel[3];
  if (alpha == 0) return 0;
  uint32_t color = alpha;
  for (int c = 0; c < 3; ++c) {
    color = color << 8 | std::min((pixel[c] * 255 + alpha / 2) / alpha, uint32_t{255});
  }
  return color;
}

}  // namespace korvo::drawing
