/*
 * Decodes a TIFF held in memory, through libtiff, into colour pixels or into greys. Both decoders
 * open the bytes as a MemoryFile, read the header, fetch the pixels in the order in which they are
 * stored, and let SetUpright turn them where the orientation asks for it. Errors on the way do not
 * stop the reading by themselves: NoteError marks the MemoryFile, and the mark ends up on the
 * result as a picture that is cut. An empty result means that nothing could be read.
 */
#include <tiffio.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

// A header that asks libtiff for a larger single block gets an error instead of the memory.
constexpr tmsize_t kMaxAllocation = 600'000'000;

// The file that libtiff sees: bytes in memory, which it may read where they lie.
struct MemoryFile {
  std::span<const uint8_t> bytes;
  uint64_t position = 0;
  // Set by NoteError and not cleared again, so one error anywhere marks the picture.
  bool hasFailed = false;

  static MemoryFile& Of(thandle_t handle) { return *static_cast<MemoryFile*>(handle); }

  static tmsize_t Read(thandle_t handle, void* target, tmsize_t size) {
    MemoryFile& file = Of(handle);
    // Seek() may have gone beyond the end, so this test must precede the subtraction below. With
    // 10 bytes and position 8, a request for 4 yields 2.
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
    // The offset is unsigned, so a step back arrives as a huge number; the sum wraps round to the
    // right place.
    return file.position = base + offset;
  }
  static int Close(thandle_t) { return 0; }
  static toff_t Size(thandle_t handle) { return Of(handle).bytes.size(); }
  static int Map(thandle_t handle, void** base, toff_t* size) {
    *base = const_cast<uint8_t*>(Of(handle).bytes.data());
    *size = Of(handle).bytes.size();
    // Tells libtiff that the mapping worked. The bytes stay the caller's, so Unmap() has nothing
    // to release, and they must outlast the TIFF.
    return 1;
  }
  static void Unmap(thandle_t, void*, toff_t) {}
};

struct CloseTiff {
  void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};

// Returning 1 says that the message is dealt with, which keeps libtiff from passing it on to its
// global handler.
int IgnoreMessage(TIFF*, void*, const char*, const char*, va_list) { return 1; }
int NoteError(TIFF*, void* file, const char*, const char*, va_list) {
  MemoryFile::Of(file).hasFailed = true;
  return 1;
}

// Gives null where libtiff cannot open the bytes. The result keeps a pointer to `file`, which must
// therefore live longer and stay in place.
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

// libtiff mirrors pictures, but never exchanges rows and columns. Asked for the orientation that
// the file has, it leaves the pixels as they are. From 5 on they lie on their side: the first row
// is one side of the picture, the first column its top or its bottom.
bool LiesOnItsSide(int orientation) {
  return orientation >= ORIENTATION_LEFTTOP && orientation <= ORIENTATION_LEFTBOT;
}

// Pixels of so many bytes, into `upright` with rows from the top.
template <size_t kBytes>
void SetUpright(const uint8_t* stored, int orientation, Size size, uint8_t* upright) {
  // `size` is that of the upright picture, so a stored row has `height` pixels where the picture
  // lies on its side. Both buffers must hold their rows without gaps.
  const auto [width, height] = size;
  const auto isOneOf = [&](auto... some) { return ((orientation == some) || ...); };
  const bool fromRight = isOneOf(ORIENTATION_TOPRIGHT, ORIENTATION_BOTRIGHT, ORIENTATION_RIGHTTOP,
                                 ORIENTATION_RIGHTBOT);
  const bool fromBottom =
      isOneOf(ORIENTATION_BOTRIGHT, ORIENTATION_BOTLEFT, ORIENTATION_RIGHTBOT, ORIENTATION_LEFTBOT);
  for (int y = 0; y < height; ++y) {
    // 64 bits wide, so that the product of row and row length below does not overflow an int.
    const int64_t down = fromBottom ? height - 1 - y : y;
    for (int x = 0; x < width; ++x, upright += kBytes) {
      const int64_t across = fromRight ? width - 1 - x : x;
      // With ORIENTATION_RIGHTTOP and 3 by 2 stored pixels, the upright picture is 2 by 3. Its
      // first pixel has across 1 and down 0, hence place 3: the start of the second stored row.
      const int64_t place =
          LiesOnItsSide(orientation) ? across * height + down : down * width + across;
      std::memcpy(upright, stored + kBytes * place, kBytes);
    }
  }
}

// What the file says of the pixels that it stores.
struct Header {
  int width = 0, height = 0;  // 0 where it does not
  int orientation = ORIENTATION_TOPLEFT;

  Size UprightSize() const {
    return LiesOnItsSide(orientation) ? Size{height, width} : Size{width, height};
  }
};

Header ReadHeader(TIFF* tiff) {
  uint32_t width = 0, height = 0;
  // Also takes the null of a failed Open(). The width of 0 then tells the decoders to give up.
  if (!tiff || !TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width) ||
      !TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height)) {
    return {};
  }
  // Comes before the casts to int and before memory is taken for the pixels.
  CheckImageSize(width, height);
  uint16_t orientation = ORIENTATION_TOPLEFT;
  // A file without the tag counts as stored from the top left.
  TIFFGetFieldDefaulted(tiff, TIFFTAG_ORIENTATION, &orientation);
  return {static_cast<int>(width), static_cast<int>(height), orientation};
}

constexpr int kGoOnAfterErrors = 0;

// libtiff's pixels hold red in the lowest byte and come premultiplied: ours.
uint32_t* RasterOf(Pixels& pixels) { return reinterpret_cast<uint32_t*>(pixels.Row(0)); }

// How many rows to read at once: as they are packed together. Where all are, those before them are
// unpacked again each time.
int RowsAtOnce(TIFF* tiff, int height) {
  constexpr int kRows = 32;
  const auto roundUp = [](int64_t rows, int64_t step) { return (rows + step - 1) / step * step; };
  uint32_t packed = 0;
  TIFFGetFieldDefaulted(tiff, TIFFIsTiled(tiff) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP,
                        &packed);
  // Strips of 8 rows are read 32 at once, strips of 50 by 50. If one strip holds all of 1000 rows,
  // the second bound gives 256, so it is unpacked four times at most. The max() avoids a division
  // by zero.
  return static_cast<int>(
      std::min(roundUp(kRows, std::max(packed, uint32_t{1})), roundUp(height / 4 + 1, kRows)));
}

struct EndReading {
  void operator()(TIFFRGBAImage* image) const { TIFFRGBAImageEnd(image); }
};

// As they are stored. Empty where libtiff cannot read them.
Raster<uint8_t> ReadGrays(TIFF* tiff, const Header& header) {
  TIFFRGBAImage image;
  char message[1024];
  if (!TIFFRGBAImageOK(tiff, message) ||
      !TIFFRGBAImageBegin(&image, tiff, kGoOnAfterErrors, message)) {
    return {};
  }
  // Made only after TIFFRGBAImageBegin has succeeded. It releases what the image holds, not the
  // image itself, which is on the stack.
  const std::unique_ptr<TIFFRGBAImage, EndReading> end(&image);
  // Asking for the file's own orientation keeps libtiff from mirroring, which SetUpright would
  // otherwise do a second time.
  image.req_orientation = static_cast<uint16_t>(header.orientation);
  Raster<uint8_t> grays(header.width, header.height, kUnwritten);
  const int step = RowsAtOnce(tiff, header.height);
  for (int first = 0; first < header.height; first += step) {
    // Colour takes four bytes a pixel, so only one batch of it exists at a time. The last batch is
    // cut to the rows left.
    Pixels rows(header.width, std::min(step, header.height - first));
    image.row_offset = first;
    if (!TIFFRGBAImageGet(&image, RasterOf(rows), rows.Width(), rows.Height())) return {};
    for (int y = 0; y < rows.Height(); ++y) {
      ToGray(rows.Row(y), grays.Row(first + y), rows.Width());
    }
  }
  return grays;
}

}  // namespace

Pixels DecodeTiff(std::span<const uint8_t> bytes) {
  // Declared before `tiff` and so destroyed after it: closing still calls back with this handle.
  MemoryFile file{bytes};
  const auto tiff = Open(file);
  const Header header = ReadHeader(tiff.get());
  if (header.width == 0) return {};
  Pixels pixels(header.width, header.height);
  if (!TIFFReadRGBAImageOriented(tiff.get(), header.width, header.height, RasterOf(pixels),
                                 header.orientation, kGoOnAfterErrors)) {
    return {};
  }
  // Pixels stored from the top left skip the second buffer and the copy.
  if (header.orientation != ORIENTATION_TOPLEFT) {
    const Size size = header.UprightSize();
    Pixels upright(size.width, size.height);
    SetUpright<4>(pixels.Row(0), header.orientation, size, upright.Row(0));
    pixels = std::move(upright);
  }
  // Read last, since errors may come up to the final row.
  pixels.SetCut(file.hasFailed);
  return pixels;
}

GrayPixels DecodeGrayTiff(std::span<const uint8_t> bytes) {
  MemoryFile file{bytes};
  const auto tiff = Open(file);
  const Header header = ReadHeader(tiff.get());
  if (header.width == 0) return {};
  GrayPixels gray{ReadGrays(tiff.get(), header)};
  // SetUpright goes by the header's size, so it must not see the empty raster of a failed reading.
  if (!gray.values.IsEmpty() && header.orientation != ORIENTATION_TOPLEFT) {
    const Size size = header.UprightSize();
    Raster<uint8_t> upright(size.width, size.height, kUnwritten);
    SetUpright<1>(gray.values.Row(0), header.orientation, size, upright.Row(0));
    gray.values = std::move(upright);
  }
  gray.isCut = file.hasFailed;
  return gray;
}

}  // namespace korvo::raster
