#include <png.h>

#include <algorithm>
#include <cstring>

#include "common/limits.h"
#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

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

  bool ReadHeader() {
    if (!info_ || setjmp(png_jmpbuf(png_))) return false;
    png_set_read_fn(png_, this, OnRead);
    png_set_user_limits(png_, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
    // Profiles and texts are packed data that nobody here asks for.
    static const png_byte kIgnored[] = "iCCP\0iTXt\0zTXt\0tEXt\0sPLT\0eXIf";
    png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, kIgnored, sizeof kIgnored / 5);
    png_read_info(png_, info_);
    return true;
  }

  int64_t Width() const { return png_get_image_width(png_, info_); }
  int64_t Height() const { return png_get_image_height(png_, info_); }

  void ReadRows(Pixels& pixels) {
    const bool hasAlpha = (png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA) ||
                          png_get_valid(png_, info_, PNG_INFO_tRNS);
    if (!setjmp(png_jmpbuf(png_))) ReadAllPasses(pixels);
    if (!hasAlpha) return;
    for (int y = 0; y < pixels.Height(); ++y) Premultiply(pixels.Row(y), pixels.Width());
  }

 private:
  void ReadAllPasses(Pixels& pixels) {
    png_set_expand(png_);
    png_set_scale_16(png_);
    png_set_gray_to_rgb(png_);
    png_set_add_alpha(png_, 0xFF, PNG_FILLER_AFTER);
    const int passes = png_set_interlace_handling(png_);
    png_read_update_info(png_, info_);
    for (int pass = 0; pass < passes; ++pass) {
      for (int y = 0; y < pixels.Height(); ++y) png_read_row(png_, pixels.Row(y), nullptr);
    }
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
  CheckImageSize(reader.Width(), reader.Height());
  Pixels pixels(static_cast<int>(reader.Width()), static_cast<int>(reader.Height()));
  reader.ReadRows(pixels);
  return pixels;
}

}  // namespace korvo::raster
