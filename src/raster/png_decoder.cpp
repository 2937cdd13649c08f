#include <png.h>

#include <array>
#include <cstring>
#include <vector>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

// Deflate packs 1032 bytes into one at best.
constexpr int kMostPixelsOfAByte = 8 * 1032;

// libpng reports errors by a long jump. Every jump ends in the function that made the call, whose
// own variables need no destructor.
class PngReader {
 public:
  explicit PngReader(std::span<const uint8_t> file) : rest_(file) {
    png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, OnError, OnWarning);
    if (png_) info_ = png_create_info_struct(png_);
  }
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  // False where not even the size is known.
  bool ReadHeader() {
    const size_t fileSize = rest_.size();
    if (!StartReading()) return false;
    const int64_t width = png_get_image_width(png_, info_);
    const int64_t height = png_get_image_height(png_, info_);
    CheckImageSize(width, height);
    CheckFileSize(fileSize, width, height, kMostPixelsOfAByte);
    return true;
  }

  int Width() const { return static_cast<int>(png_get_image_width(png_, info_)); }
  int Height() const { return static_cast<int>(png_get_image_height(png_, info_)); }

  // Whether its pixels are numbers of at most 256 colours, row after row.
  bool HasSamples() const {
    const int type = png_get_color_type(png_, info_);
    return (type == PNG_COLOR_TYPE_GRAY || type == PNG_COLOR_TYPE_PALETTE) &&
           png_get_bit_depth(png_, info_) <= 8 && !IsInterlaced();
  }

  using Color = std::array<uint8_t, 4>;
  std::array<Color, 256> ColorsOfSamples() const {
    std::array<Color, 256> colors;
    colors.fill({0, 0, 0, 255});
    png_bytep alphas = nullptr;
    png_color_16p clear = nullptr;
    int count = 0;
    png_get_tRNS(png_, info_, &alphas, &count, &clear);
    if (png_get_color_type(png_, info_) == PNG_COLOR_TYPE_GRAY) {
      const int highest = (1 << png_get_bit_depth(png_, info_)) - 1;
      for (int i = 0; i <= highest; ++i) {
        const auto level = static_cast<uint8_t>(i * 255 / highest);
        colors[i] = {level, level, level, 255};
      }
      if (clear && clear->gray <= highest) colors[clear->gray] = {0, 0, 0, 0};
      return colors;
    }
    png_colorp palette = nullptr;
    int size = 0;
    png_get_PLTE(png_, info_, &palette, &size);
    for (int i = 0; i < size; ++i) {
      const uint8_t alpha = alphas && i < count ? alphas[i] : 255;
      colors[i] = {palette[i].red, palette[i].green, palette[i].blue, alpha};
    }
    Premultiply(colors[0].data(), static_cast<int>(colors.size()));
    return colors;
  }

  // Puts what `looks` says of each number into `rows`, which are as wide as the picture: several
  // times as fast as letting libpng expand them. False where the file is cut.
  template <typename Look>
  bool ReadSamples(const std::array<Look, 256>& looks, uint8_t* rows) {
    std::vector<uint8_t> samples(static_cast<size_t>(Width()));
    return ReadSamples(looks, samples, rows);
  }

  bool IsInterlaced() const { return png_get_interlace_type(png_, info_) != PNG_INTERLACE_NONE; }

  // Turns each row of colours to grey as it comes. False where the file is cut.
  bool ReadGrays(uint8_t* grays) {
    std::vector<uint8_t> row(static_cast<size_t>(Width()) * 4), part(row.size());
    return ReadGrays(HasAlpha(), row.data(), part.data(), grays);
  }

  // False where the file is cut.
  bool ReadColors(Pixels& pixels) {
    const bool hasAlpha = HasAlpha();
    const bool isWhole = ReadAllPasses(pixels);
    for (int y = 0; y < pixels.Height() && hasAlpha; ++y) {
      Premultiply(pixels.Row(y), pixels.Width());
    }
    return isWhole;
  }

 private:
  bool HasAlpha() const {
    return (png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA) ||
           png_get_valid(png_, info_, PNG_INFO_tRNS);
  }

  // The last chunk is empty: its name and a checksum.
  bool IsCut() const {
    return rest_.size() < 8 || std::memcmp(rest_.data() + rest_.size() - 8, "IEND", 4) != 0;
  }

  bool StartReading() {
    if (!info_ || setjmp(png_jmpbuf(png_))) return false;
    png_set_read_fn(png_, this, OnRead);
    png_set_user_limits(png_, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
    // Of a cut file libpng drops the last block, unless blocks are as small as can be.
    if (IsCut()) png_set_compression_buffer_size(png_, 1);
    // Profiles and texts are packed data that nobody here asks for.
    static const png_byte kIgnored[] = "iCCP\0iTXt\0zTXt\0tEXt\0sPLT\0eXIf";
    png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, kIgnored, sizeof kIgnored / 5);
    png_read_info(png_, info_);
    return true;
  }

  template <typename Look>
  bool ReadSamples(const std::array<Look, 256>& looks, std::span<uint8_t> samples, uint8_t* rows) {
    if (setjmp(png_jmpbuf(png_))) return false;
    png_set_packing(png_);
    png_read_update_info(png_, info_);
    for (int y = 0; y < Height(); ++y) {
      png_read_row(png_, samples.data(), nullptr);
      uint8_t* row = rows + y * samples.size() * sizeof(Look);
      for (size_t x = 0; x < samples.size(); ++x) {
        std::memcpy(row + x * sizeof(Look), &looks[samples[x]], sizeof(Look));
      }
    }
    png_read_end(png_, nullptr);
    return true;
  }

  void AskForColors() {
    png_set_expand(png_);
    png_set_scale_16(png_);
    png_set_gray_to_rgb(png_);
  }

  void ReadGrayRow(bool hasAlpha, uint8_t* row, uint8_t* grays, int count) {
    png_read_row(png_, row, nullptr);
    if (!hasAlpha) return OpaqueToGray(row, grays, count);
    Premultiply(row, count);
    ToGray(row, grays, count);
  }

  bool ReadGrays(bool hasAlpha, uint8_t* row, uint8_t* part, uint8_t* grays) {
    if (setjmp(png_jmpbuf(png_))) return false;
    AskForColors();
    png_read_update_info(png_, info_);
    const int width = Width(), height = Height();
    for (int y = 0; y < height && !IsInterlaced(); ++y) {
      ReadGrayRow(hasAlpha, row, grays + int64_t{y} * width, width);
    }
    // Each pass holds some columns of some rows.
    for (int pass = 0; pass < PNG_INTERLACE_ADAM7_PASSES && IsInterlaced(); ++pass) {
      const int columns = PNG_PASS_COLS(width, pass);
      for (int i = 0; columns > 0 && i < PNG_PASS_ROWS(height, pass); ++i) {
        ReadGrayRow(hasAlpha, row, part, columns);
        uint8_t* target = grays + int64_t{PNG_ROW_FROM_PASS_ROW(i, pass)} * width;
        for (int x = 0; x < columns; ++x) target[PNG_COL_FROM_PASS_COL(x, pass)] = part[x];
      }
    }
    png_read_end(png_, nullptr);
    return true;
  }

  bool ReadAllPasses(Pixels& pixels) {
    if (setjmp(png_jmpbuf(png_))) return false;
    AskForColors();
    png_set_add_alpha(png_, 0xFF, PNG_FILLER_AFTER);
    const int passes = png_set_interlace_handling(png_);
    png_read_update_info(png_, info_);
    for (int pass = 0; pass < passes; ++pass) {
      for (int y = 0; y < pixels.Height(); ++y) png_read_row(png_, pixels.Row(y), nullptr);
    }
    png_read_end(png_, nullptr);
    return true;
  }

  static void OnRead(png_structp png, png_bytep target, size_t size) {
    auto& rest = static_cast<PngReader*>(png_get_io_ptr(png))->rest_;
    if (size > rest.size()) png_error(png, "end of data");
    std::memcpy(target, rest.data(), size);
    rest = rest.subspan(size);
  }
  [[noreturn]] static void OnError(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void OnWarning(png_structp, png_const_charp) {}

  std::span<const uint8_t> rest_;
  png_structp png_ = nullptr;
  png_infop info_ = nullptr;
};

}  // namespace

Pixels DecodePng(std::span<const uint8_t> file) {
  PngReader reader(file);
  if (!reader.ReadHeader()) return {};
  Pixels pixels(reader.Width(), reader.Height());
  const bool isWhole = reader.HasSamples()
                           ? reader.ReadSamples(reader.ColorsOfSamples(), pixels.Row(0))
                           : reader.ReadColors(pixels);
  pixels.SetCut(!isWhole);
  return pixels;
}

GrayPixels DecodeGrayPng(std::span<const uint8_t> file) {
  PngReader reader(file);
  if (!reader.ReadHeader()) return {};
  GrayPixels gray{{reader.Width(), reader.Height(), 255}};
  if (!reader.HasSamples()) {
    gray.isCut = !reader.ReadGrays(gray.values.Row(0));
    return gray;
  }
  const auto colors = reader.ColorsOfSamples();
  std::array<uint8_t, 256> grays;
  ToGray(colors[0].data(), grays.data(), 256);
  gray.isCut = !reader.ReadSamples(grays, gray.values.Row(0));
  return gray;
}

}  // namespace korvo::raster
