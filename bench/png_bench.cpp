/*
 * Times two ways from the same drawn symbol to the bytes of a PNG: raster::EncodePng on four-byte
 * pixels, and plain libpng calls on packed grey rows. Both benchmarks pick their symbol from
 * kSymbols by the range argument and prepare the pixels before the timed loop. Each reports the
 * size of its last file as "bytes", so that speed can be weighed against compression.
 */
#include <benchmark/benchmark.h>
#include <png.h>

#include <string>
#include <vector>

#include "raster/image_file.h"
#include "tests/support/zint_peer.h"

// Writing a symbol's PNG, beside libpng alone on the same pixels, packed beforehand in the smallest
// form that holds them.
namespace korvo {
namespace {

struct Symbol {
  const char* name;
  int symbology;
  double moduleSize;  // a fraction gives grey edges
  // Grey depth of the libpng rows alone; it must divide 8, as samples may not straddle bytes.
  int bits;
};
// The benchmarks address these rows by index, so a new row needs a wider DenseRange in both. The
// grey edges of the last one would be lost at one bit.
constexpr Symbol kSymbols[] = {
    {"Code 128", 20, 3, 1}, {"QR Code", 58, 8, 1}, {"QR Code with grey edges", 58, 7.3, 8}};

peers::GrayPicture Draw(const Symbol& symbol) {
  return peers::DrawZint({.symbology = symbol.symbology}, "KORVO-0123456789-KORVO",
                         symbol.moduleSize);
}

void PngOurs(benchmark::State& state) {
  const Symbol& symbol = kSymbols[state.range(0)];
  const peers::GrayPicture picture = Draw(symbol);
  raster::Pixels pixels(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      // Opaque grey: a value of 0x80 becomes 0xFF808080.
      raster::SetArgb(pixels.Row(y) + 4 * x, 0xFF000000 | picture.At(x, y) * 0x010101u);
    }
  }
  size_t size = 0;
  for (auto _ : state) size = raster::EncodePng(pixels).size();
  state.counters["bytes"] = static_cast<double>(size);
  state.SetLabel(symbol.name);
}
BENCHMARK(PngOurs)->DenseRange(0, 2);

void PngLibpngAlone(benchmark::State& state) {
  const Symbol& symbol = kSymbols[state.range(0)];
  const peers::GrayPicture picture = Draw(symbol);
  // Rows are rounded up to whole bytes: at one bit, 29 pixels take (29 + 7) / 8 = 4.
  const int perByte = 8 / symbol.bits, rowBytes = (picture.width + perByte - 1) / perByte;
  std::vector<uint8_t> packed(static_cast<size_t>(rowBytes) * picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const int sample = picture.At(x, y) >> (8 - symbol.bits);
      // The leftmost pixel goes into the highest bit, as PNG demands: at one bit, x = 0 shifts by
      // 7 and x = 7 by 0. The bytes must start as zeros, since samples are only or-ed in.
      packed[y * rowBytes + x / perByte] |= sample << (8 - symbol.bits * (x % perByte + 1));
    }
  }
  std::vector<uint8_t> file;
  for (auto _ : state) {
    // Clearing keeps the capacity, so later rounds hardly pay for growing the vector.
    file.clear();
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng takes a plain function pointer, so the lambda captures nothing and gets the vector
    // through the io pointer.
    const auto write = [](png_structp target, png_bytep data, size_t size) {
      auto& bytes = *static_cast<std::vector<uint8_t>*>(png_get_io_ptr(target));
      bytes.insert(bytes.end(), data, data + size);
    };
    png_set_write_fn(png, &file, write, nullptr);
    png_set_IHDR(png, info, picture.width, picture.height, symbol.bits, PNG_COLOR_TYPE_GRAY,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    for (int y = 0; y < picture.height; ++y) png_write_row(png, packed.data() + y * rowBytes);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
  }
  state.counters["bytes"] = static_cast<double>(file.size());
  state.SetLabel(symbol.name);
}
BENCHMARK(PngLibpngAlone)->DenseRange(0, 2);

}  // namespace
}  // namespace korvo
