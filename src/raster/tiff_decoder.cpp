#include <tiffio.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

constexpr tmsize_t kMaxAllocation = 600'000'000;

// The file that libtiff sees: bytes in memory, which it may read where they lie.
struct MemoryFile {
  std::span<const uint8_t> bytes;
  uint64_t position = 0;
  bool hasFailed = false;

  static MemoryFile& Of(thandle_t handle) { return *static_cast<MemoryFile*>(handle); }

  static tmsize_t Read(thandle_t handle, void* target, tmsize_t size) {
    MemoryFile& file = Of(handle);
    if (size <= 0 || file.position >= file.bytes.size()) return 0;
    const size_t count =
        std::min(static_cast<size_t>(size), file.bytes.size() - static_cast<size_t>(file.position));
    std::memcpy(target, file.bytes.data() + file.position, count);
    file.position += count;
    return static_cast<tmsize_t>(count);
  }
  static tmsize_t Write(thandle_t, void*, tmsize_t) { return 0; }
  static toff_t Seek(thandle_t handle, toff_t offset, int origin) {
    MemoryFile& file = Of(handle);
    const uint64_t base = origin == SEEK_SET   ? 0
                          : origin == SEEK_CUR ? file.position
                                               : file.bytes.size();
    return file.position = base + offset;
  }
  static int Close(thandle_t) { return 0; }
  static toff_t Size(thandle_t handle) { return Of(handle).bytes.size(); }
  static int Map(thandle_t handle, void** base, toff_t* size) {
    *base = const_cast<uint8_t*>(Of(handle).bytes.data());
    *size = Of(handle).bytes.size();
    return 1;
  }
  static void Unmap(thandle_t, void*, toff_t) {}
};

struct CloseTiff {
  void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};

int IgnoreMessage(TIFF*, void*, const char*, const char*, va_list) { return 1; }
int NoteError(TIFF*, void* file, const char*, const char*, va_list) {
  MemoryFile::Of(file).hasFailed = true;
  return 1;
}

std::unique_ptr<TIFF, CloseTiff> Open(MemoryFile& file) {
  const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
      TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kMaxAllocation);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), NoteError, &file);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), IgnoreMessage, nullptr);
  return std::unique_ptr<TIFF, CloseTiff>(TIFFClientOpenExt(
      "image", "r", &file, MemoryFile::Read, MemoryFile::Write, MemoryFile::Seek, MemoryFile::Close,
      MemoryFile::Size, MemoryFile::Map, MemoryFile::Unmap, options.get()));
}

// Of pixels as they are stored. The orientations from 5 on lie on their side: the first row is one
// side of the picture, the first column its top or its bottom.
Pixels Raise(const Pixels& stored, int orientation) {
  const int width = stored.Height(), height = stored.Width();
  const bool fromRight = orientation == ORIENTATION_RIGHTTOP || orientation == ORIENTATION_RIGHTBOT;
  const bool fromBottom = orientation == ORIENTATION_RIGHTBOT || orientation == ORIENTATION_LEFTBOT;
  Pixels raised(width, height);
  for (int y = 0; y < height; ++y) {
    const int column = fromBottom ? height - 1 - y : y;
    for (int x = 0; x < width; ++x) {
      const int row = fromRight ? width - 1 - x : x;
      std::memcpy(raised.Row(y) + 4 * x, stored.Row(row) + 4 * column, 4);
    }
  }
  return raised;
}

}  // namespace

Pixels DecodeTiff(std::span<const uint8_t> bytes) {
  MemoryFile file{bytes};
  const auto tiff = Open(file);
  uint32_t width = 0, height = 0;
  if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
      !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height)) {
    return {};
  }
  CheckImageSize(width, height);
  Pixels pixels(static_cast<int>(width), static_cast<int>(height));
  // libtiff's pixels hold red in the lowest byte and come premultiplied: ours.
  auto* raster = reinterpret_cast<uint32_t*>(pixels.Row(0));
  constexpr int kGoOnAfterErrors = 0;
  uint16_t orientation = ORIENTATION_TOPLEFT;
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
  // libtiff mirrors pictures, but never exchanges rows and columns. Asked for the orientation that
  // the file has, it leaves the pixels as they are.
  const bool liesOnItsSide =
      orientation >= ORIENTATION_LEFTTOP && orientation <= ORIENTATION_LEFTBOT;
  if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, raster,
                                 liesOnItsSide ? orientation : ORIENTATION_TOPLEFT,
                                 kGoOnAfterErrors)) {
    return {};
  }
  if (liesOnItsSide) pixels = Raise(pixels, orientation);
  pixels.SetCut(file.hasFailed);
  return pixels;
}

}  // namespace korvo::raster
