/*
 * Decodes the first picture of a GIF held in memory, in colour or in grey, through giflib.
 * DecodeFirst opens the file, finds the picture, checks the sizes and builds the palette, then
 * hands over to the caller's lambda, which allocates the result and lets ReadRows fill it. The
 * library pulls its bytes from a span that shrinks as it reads, so the steps have to follow the
 * order of the file.
 */
#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <vector>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

struct CloseGif {
  void operator()(GifFileType* gif) const { DGifCloseFile(gif, nullptr); }
};

// Called by giflib for more bytes. UserData points to the span of what is left, which is moved on
// here; at the end fewer bytes than asked for, or 0, are returned.
int ReadBytes(GifFileType* gif, GifByteType* target, int size) {
  auto& rest = *static_cast<std::span<const uint8_t>*>(gif->UserData);
  const size_t count = std::min(static_cast<size_t>(std::max(size, 0)), rest.size());
  std::copy_n(rest.begin(), count, target);
  rest = rest.subspan(count);
  return static_cast<int>(count);
}

// Moves to the first picture and tells its transparent colour, -1 for none.
bool FindPicture(GifFileType* gif, int& transparent) {
  transparent = NO_TRANSPARENT_COLOR;
  GifRecordType record;
  while (DGifGetRecordType(gif, &record) == GIF_OK && record != TERMINATE_RECORD_TYPE) {
    if (record == IMAGE_DESC_RECORD_TYPE) return DGifGetImageDesc(gif) == GIF_OK;
    if (record != EXTENSION_RECORD_TYPE) continue;
    int code = 0;
    GifByteType* data = nullptr;
    if (DGifGetExtension(gif, &code, &data) != GIF_OK) return false;
    // The blocks of an extension have to be read up to the null that ends them before the next
    // record can be asked for. The first byte of a block is its length.
    while (data) {
      GraphicsControlBlock control;
      if (code == GRAPHICS_EXT_FUNC_CODE &&
          DGifExtensionToGCB(data[0], data + 1, &control) == GIF_OK) {
        // A later control block replaces an earlier one, so the last before the picture counts.
        transparent = control.TransparentColor;
      }
      if (DGifGetExtensionNext(gif, &data) != GIF_OK) return false;
    }
  }
  return false;
}

using Palette = std::array<std::array<uint8_t, 4>, 256>;

Palette MakePalette(const GifFileType* gif, int transparent) {
  Palette palette;
  palette.fill({0, 0, 0, 255});
  // The picture's own colours go before those of the screen. With neither, or for numbers beyond
  // the map, opaque black remains.
  const ColorMapObject* map = gif->Image.ColorMap ? gif->Image.ColorMap : gif->SColorMap;
  for (int i = 0; map && i < std::min(map->ColorCount, 256); ++i) {
    palette[i] = {map->Colors[i].Red, map->Colors[i].Green, map->Colors[i].Blue, 255};
  }
  // Set last, so that it wins over the colour in the map. All four bytes are 0, as premultiplied
  // pixels need it.
  if (transparent >= 0 && transparent < 256) palette[transparent] = {0, 0, 0, 0};
  return palette;
}

// Puts what `looks` says of each number into `rows`, which are `width` pixels wide. False where the
// file is cut.
template <typename Look>
bool ReadRows(GifFileType* gif, const std::array<Look, 256>& looks, uint8_t* rows, int width) {
  const GifImageDesc& image = gif->Image;
  std::vector<GifPixelType> indices(static_cast<size_t>(image.Width));
  const auto readRow = [&](int y) {
    if (DGifGetLine(gif, indices.data(), image.Width) != GIF_OK) return false;
    // Rows follow each other without padding, `width` looks apart. With a width of 10, Top 2 and
    // Left 3, the first row starts at look 23, which is byte 92 for colours of 4 bytes. The caller
    // has made `rows` large enough for the whole picture.
    uint8_t* target = rows + sizeof(Look) * (int64_t{width} * (image.Top + y) + image.Left);
    for (const GifPixelType index : indices) {
      std::memcpy(target, &looks[index], sizeof(Look));
      target += sizeof(Look);
    }
    return true;
  };
  struct Pass {
    int first, step;
  };
  static constexpr Pass kPlain[] = {{0, 1}};
  // Interlaced rows come in four passes. With a height of 10 these are 0 and 8, then 4, then 2 and
  // 6, then the odd ones.
  static constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  for (const Pass pass : image.Interlace ? std::span<const Pass>(kInterlaced) : kPlain) {
    for (int y = pass.first; y < image.Height; y += pass.step) {
      if (!readRow(y)) return false;
    }
  }
  return true;
}

// A code of three bits and more stands for 4096 pixels at most.
constexpr int kMostPixelsOfAByte = 8 * 4096 / 3;

// Calls decode(gif, colours, width, height) for the first picture, if there is one.
template <typename Picture, typename Decode>
Picture DecodeFirst(std::span<const uint8_t> file, Decode&& decode) {
  const size_t fileSize = file.size();  // reading moves the start
  // The library keeps the address of `file`, a parameter, which outlives `gif` and so is still
  // there when it is closed.
  const std::unique_ptr<GifFileType, CloseGif> gif(DGifOpen(&file, ReadBytes, nullptr));
  int transparent = 0;
  if (!gif || !FindPicture(gif.get(), transparent)) return {};
  const GifImageDesc& image = gif->Image;
  if (image.Left < 0 || image.Top < 0 || image.Width < 1 || image.Height < 1) return {};

  // Some files declare a screen that is smaller than its picture.
  const int width = std::max(gif->SWidth, image.Left + image.Width);
  const int height = std::max(gif->SHeight, image.Top + image.Height);
  CheckImageSize(width, height);
  // Both checks run before any pixels are allocated. The limit comes to 10922 pixels for each
  // byte.
  CheckFileSize(fileSize, width, height, kMostPixelsOfAByte);
  return decode(gif.get(), MakePalette(gif.get(), transparent), width, height);
}

}  // namespace

Pixels DecodeGif(std::span<const uint8_t> file) {
  const auto decode = [](GifFileType* gif, const Palette& palette, int width, int height) {
    Pixels pixels(width, height);
    // Rows read before the cut stay in the picture.
    pixels.SetCut(!ReadRows(gif, palette, pixels.Row(0), width));
    return pixels;
  };
  return DecodeFirst<Pixels>(file, decode);
}

GrayPixels DecodeGrayGif(std::span<const uint8_t> file) {
  const auto decode = [](GifFileType* gif, const Palette& palette, int width, int height) {
    std::array<uint8_t, 256> grays;
    // The palette turns grey once, so that ReadRows copies one byte for each pixel.
    ToGray(palette[0].data(), grays.data(), 256);
    GrayPixels gray{{width, height, 255}};
    gray.isCut = !ReadRows(gif, grays, gray.values.Row(0), width);
    return gray;
  };
  return DecodeFirst<GrayPixels>(file, decode);
}

}  // namespace korvo::raster
