#include <cstddef>
#include <cstdio>
// jpeglib.h needs the two above.
#include <jerror.h>
#include <jpeglib.h>

#include <algorithm>
#include <csetjmp>
#include <cstdlib>

#include "common/errors.h"
#include "common/numbers.h"
#include "raster/image_codecs.h"
#include "raster/image_file.h"

namespace korvo::raster {
namespace {

// A few megabytes of further scans would keep the decoder busy for half an hour.
constexpr int kMaxScans = 100;
// Each block of 8 by 8 pixels takes a bit at least.
constexpr int kMostPixelsOfAByte = 8 * 64;

// libjpeg reports errors by a long jump, which ends in the function that made the call, whose own
// variables need no destructor.
struct ErrorHandler {
  jpeg_error_mgr manager{};
  std::jmp_buf jump;
  bool hasMetEnd = false;  // of the file, before that of the picture

  jpeg_error_mgr* Install() {
    jpeg_std_error(&manager);
    manager.error_exit = [](j_common_ptr codec) {
      std::longjmp(reinterpret_cast<ErrorHandler*>(codec->err)->jump, 1);
    };
    manager.emit_message = [](j_common_ptr codec, int) {
      auto* handler = reinterpret_cast<ErrorHandler*>(codec->err);
      if (handler->manager.msg_code == JWRN_JPEG_EOF) handler->hasMetEnd = true;
    };
    manager.output_message = [](j_common_ptr) {};
    return &manager;
  }
};

class JpegReader {
 public:
  explicit JpegReader(std::span<const uint8_t> file) : file_(file) {
    codec_.err = errors_.Install();
  }
  ~JpegReader() { jpeg_destroy_decompress(&codec_); }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;

  // False where not even the size is known.
  bool ReadHeader() {
    if (!StartReading()) return false;
    CheckImageSize(codec_.image_width, codec_.image_height);
    CheckFileSize(file_.size(), codec_.image_width, codec_.image_height, kMostPixelsOfAByte);
    return true;
  }

  int Width() const { return static_cast<int>(codec_.image_width); }
  int Height() const { return static_cast<int>(codec_.image_height); }
  bool HasInks() const { return codec_.num_components == 4; }

  // Returns how many rows the file still holds, into `rows` that lie `stride` bytes apart. Calls
  // take(y) for each, which may be in the place of the next one then.
  template <typename Take>
  int ReadRows(J_COLOR_SPACE colors, uint8_t* rows, int stride, const Take& take) {
    DecodeRows(colors, rows, stride, take);
    if (codec_.input_scan_number > kMaxScans) {
      throw ArgumentException("A JPEG of more than " + std::to_string(kMaxScans) +
                              " scans is not read.");
    }
    return static_cast<int>(codec_.output_scanline);
  }
  bool IsCut() const { return isCut_; }

 private:
  bool StartReading() {
    if (setjmp(errors_.jump)) return false;
    jpeg_create_decompress(&codec_);
    jpeg_mem_src(&codec_, file_.data(), file_.size());
    jpeg_read_header(&codec_, TRUE);
    return true;
  }

  template <typename Take>
  void DecodeRows(J_COLOR_SPACE colors, uint8_t* rows, int stride, const Take& take) {
    isCut_ = true;
    if (setjmp(errors_.jump)) return;
    progress_.progress_monitor = [](j_common_ptr codec) {
      if (reinterpret_cast<j_decompress_ptr>(codec)->input_scan_number > kMaxScans) {
        codec->err->error_exit(codec);
      }
    };
    codec_.progress = &progress_;
    codec_.out_color_space = colors;
    if (colors == JCS_GRAYSCALE && codec_.jpeg_color_space == JCS_YCbCr) SaveMemory();
    jpeg_start_decompress(&codec_);
    while (codec_.output_scanline < codec_.output_height) {
      const auto y = static_cast<int>(codec_.output_scanline);
      JSAMPROW row = rows + int64_t{y} * stride;
      jpeg_read_scanlines(&codec_, &row, 1);
      take(y);
    }
    isCut_ = errors_.hasMetEnd;
  }

  // A file of several scans is read whole before its first row is known, and takes two bytes for
  // each value. The brightness comes first; the colours, which nobody asks for, all go to the same
  // few rows.
  void SaveMemory() {
    codec_.client_data = this;
    memory_ = *codec_.mem;
    codec_.mem->request_virt_barray = [](j_common_ptr codec, int pool, boolean clear,
                                         JDIMENSION width, JDIMENSION height, JDIMENSION atOnce) {
      auto& reader = *static_cast<JpegReader*>(codec->client_data);
      const bool isFirst = reader.brightness_ == nullptr;
      const auto rows = reader.memory_.request_virt_barray(codec, pool, clear, width,
                                                           isFirst ? height : atOnce, atOnce);
      if (isFirst) reader.brightness_ = rows;
      return rows;
    };
    codec_.mem->access_virt_barray = [](j_common_ptr codec, jvirt_barray_ptr rows, JDIMENSION first,
                                        JDIMENSION count, boolean writable) {
      const auto& reader = *static_cast<JpegReader*>(codec->client_data);
      return reader.memory_.access_virt_barray(codec, rows, rows == reader.brightness_ ? first : 0,
                                               count, writable);
    };
  }

  std::span<const uint8_t> file_;
  ErrorHandler errors_;
  jpeg_decompress_struct codec_{};
  jpeg_memory_mgr memory_{};  // as libjpeg made it
  jvirt_barray_ptr brightness_ = nullptr;
  jpeg_progress_mgr progress_{};
  bool isCut_ = false;
};

// Files hold the four inks inverted, as the first program that wrote them did.
void InksToColors(uint8_t* pixel, int count) {
  for (int i = 0; i < count; ++i, pixel += 4) {
    const int black = pixel[3];
    for (int c = 0; c < 3; ++c) pixel[c] = static_cast<uint8_t>((pixel[c] * black + 127) / 255);
    pixel[3] = 255;
  }
}

class JpegWriter {
 public:
  JpegWriter() { codec_.err = errors_.Install(); }
  ~JpegWriter() {
    jpeg_destroy_compress(&codec_);
    std::free(bytes_);
  }
  JpegWriter(const JpegWriter&) = delete;
  JpegWriter& operator=(const JpegWriter&) = delete;

  // `row` has room for one row.
  bool Write(const Pixels& pixels, int quality, double dpiX, double dpiY, uint8_t* row) {
    if (setjmp(errors_.jump)) {
      // Where the library was growing the buffer, this pointer is stale.
      bytes_ = nullptr;
      return false;
    }
    jpeg_create_compress(&codec_);
    jpeg_mem_dest(&codec_, &bytes_, &size_);
    codec_.image_width = static_cast<JDIMENSION>(pixels.Width());
    codec_.image_height = static_cast<JDIMENSION>(pixels.Height());
    codec_.input_components = 4;
    codec_.in_color_space = JCS_EXT_RGBX;
    jpeg_set_defaults(&codec_);
    jpeg_set_quality(&codec_, quality, TRUE);
    if (dpiX > 0 && dpiY > 0) {
      codec_.density_unit = 1;
      codec_.X_density = static_cast<UINT16>(std::min(ToInt(dpiX + 0.5), 65535));
      codec_.Y_density = static_cast<UINT16>(std::min(ToInt(dpiY + 0.5), 65535));
    }
    jpeg_start_compress(&codec_, TRUE);
    for (int y = 0; y < pixels.Height(); ++y) {
      LayOnWhite(pixels.Row(y), pixels.Width(), row);
      jpeg_write_scanlines(&codec_, &row, 1);
    }
    jpeg_finish_compress(&codec_);
    return true;
  }

  std::span<const uint8_t> Bytes() const { return {bytes_, size_}; }

 private:
  static void LayOnWhite(const uint8_t* pixel, int count, uint8_t* target) {
    for (int i = 0; i < 4 * count; i += 4) {
      const int white = 255 - pixel[i + 3];
      for (int c = 0; c < 4; ++c) target[i + c] = static_cast<uint8_t>(pixel[i + c] + white);
    }
  }

  ErrorHandler errors_;
  jpeg_compress_struct codec_{};
  unsigned char* bytes_ = nullptr;
  unsigned long size_ = 0;
};

}  // namespace

Pixels DecodeJpeg(std::span<const uint8_t> file) {
  JpegReader reader(file);
  if (!reader.ReadHeader()) return {};
  Pixels pixels(reader.Width(), reader.Height());
  const bool hasInks = reader.HasInks();
  reader.ReadRows(hasInks ? JCS_CMYK : JCS_EXT_RGBA, pixels.Row(0), pixels.Stride(), [&](int y) {
    if (hasInks) InksToColors(pixels.Row(y), pixels.Width());
  });
  pixels.SetCut(reader.IsCut());
  return pixels;
}

GrayPixels DecodeGrayJpeg(std::span<const uint8_t> file) {
  JpegReader reader(file);
  if (!reader.ReadHeader()) return {};
  const int width = reader.Width();
  GrayPixels gray{{width, reader.Height(), kUnwritten}};
  int rows = 0;
  if (reader.HasInks()) {
    std::vector<uint8_t> row(4 * static_cast<size_t>(width));
    rows = reader.ReadRows(JCS_CMYK, row.data(), 0, [&](int y) {
      InksToColors(row.data(), width);
      ToGray(row.data(), gray.values.Row(y), width);
    });
  } else {
    rows = reader.ReadRows(JCS_GRAYSCALE, gray.values.Row(0), width, [](int) {});
  }
  std::fill(gray.values.Row(rows), std::to_address(gray.values.Data().end()), uint8_t{255});
  gray.isCut = reader.IsCut();
  return gray;
}

std::vector<uint8_t> EncodeJpeg(const Pixels& pixels, int quality, double dpiX, double dpiY) {
  if (pixels.IsEmpty()) throw InvalidOperationException("There is no picture to encode.");
  JpegWriter writer;
  std::vector<uint8_t> row(static_cast<size_t>(pixels.Stride()));
  if (!writer.Write(pixels, quality, dpiX, dpiY, row.data())) {
    throw InvalidOperationException("The picture cannot be encoded as JPEG.");
  }
  return {writer.Bytes().begin(), writer.Bytes().end()};
}

}  // namespace korvo::raster
