/*
 * Encodes a picture as a PNG in memory. A picture that fits a palette is written as packed indices
 * or greys; others go through EncodeTrueColor, with Paeth-filtered rows. Both paths drive PngFile
 * in one order, which PNG needs: header, resolution, palette, BeginRows, one AddRow for each row
 * from the top, then Finish. Rows gather in a buffer and pass in batches through a zlib stream
 * that belongs to the thread, so two files must not be between BeginRows and Finish on one thread
 * at once.
 */
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <new>
#include <optional>

#include "common/errors.h"
#include "common/large_memory.h"
#include "common/numbers.h"
#include "raster/image_file.h"

namespace korvo::raster {
namespace {

constexpr uint8_t kNoFilter = 0, kUp = 2, kPaeth = 4;

enum class ColorType : uint8_t { Gray = 0, Rgb = 2, Palette = 3, Rgba = 6 };

// How indices become samples: as they are with a palette beside them, or as the greys themselves.
struct SampleForm {
  ColorType type = ColorType::Palette;
  int bits = 8;
  std::array<uint8_t, 256> samplesOf{};  // for a byte of as many indices as it has samples
};

// The bits of a sample where all colours are greys of so few.
std::optional<int> CountGreyBits(const std::vector<uint32_t>& colors) {
  int bits = 1;
  for (const uint32_t color : colors) {
    // Alpha must be 255 and the three other bytes equal, so the order of the channels does not
    // matter here.
    const uint32_t level = color & 0xFF;
    if (color != (0xFF000000 | level * 0x010101)) return std::nullopt;
    // Greys of n bits are the multiples of 255 / (2^n - 1).
    while (level % (255 / ((1 << bits) - 1)) != 0) bits *= 2;
  }
  // Level 85 gives 2 bits and level 17 gives 4; at 8 bits the divisor is 1, so the loop ends for
  // any level.
  return bits;
}

SampleForm ChooseForm(const std::vector<uint32_t>& colors) {
  SampleForm form;
  const size_t count = colors.size();
  form.bits = count <= 2 ? 1 : count <= 4 ? 2 : count <= 16 ? 4 : 8;
  // Black and white alone need 1 bit and become greys. Black and 85 need 2 bits where an index
  // takes 1, so they keep the palette.
  if (CountGreyBits(colors) == form.bits) form.type = ColorType::Gray;
  const auto sampleOf = [&](size_t index) {
    const bool isGrey = form.type == ColorType::Gray && index < count;
    // The upper bits of such a grey are its sample: at 2 bits, 170 >> 6 is 2. Indices beyond the
    // colours stand for themselves, which keeps the read inside the list.
    return isGrey ? (colors[index] & 0xFF) >> (8 - form.bits) : index;
  };
  const unsigned last = (1 << form.bits) - 1;
  // Entry 0 is filled by hand, since the loop builds on it. The factor repeats a sample across the
  // byte: at 2 bits it is 85, or 01010101.
  form.samplesOf[0] = static_cast<uint8_t>(sampleOf(0) * (255 / last));
  for (unsigned byte = 1; byte < 256; ++byte) {
    // The entry for the byte without its last index is smaller, hence already filled. At 8 bits
    // that is entry 0, and the cast drops what it adds.
    form.samplesOf[byte] = static_cast<uint8_t>(form.samplesOf[byte >> form.bits] << form.bits |
                                                sampleOf(byte & last));
  }
  return form;
}

// Brings the indices of a byte together: `kShifts` times them has their bits at its upper end.
template <int kBits, uint64_t kShifts>
void PackRow(const uint8_t* indices, size_t bytes, const SampleForm& form, uint8_t* target) {
  constexpr size_t kTogether = 8 / kBits;
  for (size_t i = 0; i < bytes; ++i) {
    uint64_t group = 0;
    // Reads whole groups: 9 pixels of 1 bit make 2 bytes and read 16 indices, so a row needs that
    // much room. The first index must land in the lowest byte, as on little-endian machines.
    std::memcpy(&group, indices + kTogether * i, kTogether);
    // With 2 bits, the indices 1, 2, 3, 0 come out as 01101100, the leftmost pixel highest, as PNG
    // wants it. Each index must be below 2^kBits, or it spills into its neighbours.
    target[i] = form.samplesOf[group * kShifts >> 56];
  }
}

void PackRow(const uint8_t* indices, size_t bytes, const SampleForm& form, uint8_t* target) {
  const auto pack = form.bits == 1   ? PackRow<1, 0x8040201008040201>
                    : form.bits == 2 ? PackRow<2, 0x4010040100000000>
                    : form.bits == 4 ? PackRow<4, 0x1001000000000000>
                                     : PackRow<8, 0x0100000000000000>;
  pack(indices, bytes, form, target);
}

// Getting its memory takes longer than packing a symbol, so each thread keeps one.
class Deflater {
 public:
  static z_stream& Start(int level, int strategy) {
    thread_local Deflater deflater;
    // The reset drops what an abandoned picture left behind but keeps the memory. Level and
    // strategy survive it, so they are set anew each time.
    deflateReset(&deflater.stream_);
    deflateParams(&deflater.stream_, level, strategy);
    return deflater.stream_;
  }

  ~Deflater() { deflateEnd(&stream_); }
  Deflater(const Deflater&) = delete;
  Deflater& operator=(const Deflater&) = delete;

 private:
  Deflater() {
    // A symbol is packed sooner than the hash table of the usual 8 is cleared.
    constexpr int kWindowBits = 15, kMemoryLevel = 6;
    // After a throw the thread's object does not count as made, so the next Start() tries again.
    if (deflateInit2(&stream_, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kWindowBits, kMemoryLevel,
                     Z_DEFAULT_STRATEGY) != Z_OK) {
      throw std::bad_alloc();
    }
  }

  // Zeroed, so that zlib takes its own allocator.
  z_stream stream_{};
};

class PngFile {
 public:
  PngFile(int width, int height, int bits, ColorType type) {
    static constexpr uint8_t kSignature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    constexpr size_t kFewBytes = 1000;  // most symbols take no more
    bytes_.reserve(kFewBytes);
    bytes_.assign(std::begin(kSignature), std::end(kSignature));
    BeginChunk("IHDR");
    Add32(width);
    Add32(height);
    // The zeros stand for deflate, a filter chosen by row, and no interlacing.
    for (const int byte : {bits, static_cast<int>(type), 0, 0, 0}) Add8(byte);
    EndChunk();
  }

  void AddResolution(double dpiX, double dpiY) {
    // Written with a negation so that NaN is turned away as well.
    if (!(dpiX > 0) || !(dpiY > 0)) return;
    constexpr double kInchesPerMetre = 39.37007874015748;
    BeginChunk("pHYs");
    // 96 dpi become 3780 pixels per metre; the 1 below names the metre as the unit.
    Add32(ToInt(dpiX * kInchesPerMetre + 0.5));
    Add32(ToInt(dpiY * kInchesPerMetre + 0.5));
    Add8(1);
    EndChunk();
  }

  void AddPalette(const std::vector<uint32_t>& colors) {
    BeginChunk("PLTE");
    for (const uint32_t color : colors) {
      const uint32_t argb = ToArgb(reinterpret_cast<const uint8_t*>(&color));
      for (const int shift : {16, 8, 0}) Add8(argb >> shift);
    }
    EndChunk();
    const auto isOpaque = [](uint32_t color) { return color >> 24 == 255; };
    // Without a tRNS chunk a reader takes all entries as opaque. Where it is written, it must
    // follow PLTE and precede IDAT.
    if (std::all_of(colors.begin(), colors.end(), isOpaque)) return;
    BeginChunk("tRNS");
    for (const uint32_t color : colors) Add8(color >> 24);
    EndChunk();
  }

  // A row is the number of its filter and what that leaves. Finish() closes the file.
  void BeginRows(int height, size_t rowBytes, int level, int strategy) {
    // A call of zlib takes longer than a row of a symbol: it gets many at once.
    constexpr size_t kMostTogether = 1 << 16;
    rowBytes_ = rowBytes + 1;
    // Room for at least one row and at most the whole picture: rows of 3001 bytes go 21 at a time.
    rows_.reserve(std::clamp(kMostTogether, rowBytes_, height * rowBytes_));
    deflate_ = &Deflater::Start(level, strategy);
    BeginChunk("IDAT");
  }
  // The room for its bytes, all zeros.
  uint8_t* AddRow(uint8_t filter) {
    // Emptying the buffer first keeps resize() within the capacity. The pointer returned holds
    // until the next AddRow() or Finish().
    if (rows_.size() + rowBytes_ > rows_.capacity()) Deflate(Z_NO_FLUSH);
    const size_t row = rows_.size();
    rows_.resize(row + rowBytes_);
    rows_[row] = filter;
    return rows_.data() + row + 1;
  }

  std::vector<uint8_t> Finish() {
    Deflate(Z_FINISH);
    EndChunk();
    BeginChunk("IEND");
    EndChunk();
    return std::move(bytes_);
  }

 private:
  void Add8(unsigned value) { bytes_.push_back(static_cast<uint8_t>(value)); }
  void Add32(uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) Add8(value >> shift);
  }
  void BeginChunk(const char* name) {
    // Remembers where the length goes, which EndChunk() fills in. There is one such place, so
    // chunks cannot nest.
    chunk_ = bytes_.size();
    Add32(0);
    bytes_.insert(bytes_.end(), name, name + 4);
  }
  void EndChunk() {
    // The 8 bytes are the length and the name, which PNG does not count. The checksum below covers
    // the name and the data, but not the length.
    const size_t size = bytes_.size() - chunk_ - 8;
    if (size > 0x7FFFFFFF) throw InvalidOperationException("The picture is too large for a PNG.");
    for (int i = 0; i < 4; ++i) bytes_[chunk_ + i] = static_cast<uint8_t>(size >> (24 - 8 * i));
    Add32(static_cast<uint32_t>(crc32_z(0, bytes_.data() + chunk_ + 4, size + 4)));
  }

  void Deflate(int flush) {
    deflate_->next_in = rows_.data();
    deflate_->avail_in = static_cast<uInt>(rows_.size());
    std::array<uint8_t, 16384> buffer;
    // A full buffer may mean that zlib holds more, so it is called until it leaves room.
    do {
      deflate_->next_out = buffer.data();
      deflate_->avail_out = buffer.size();
      deflate(deflate_, flush);
      bytes_.insert(bytes_.end(), buffer.data(), deflate_->next_out);
    } while (deflate_->avail_out == 0);
    rows_.clear();
  }

  std::vector<uint8_t> bytes_, rows_;
  size_t chunk_ = 0, rowBytes_ = 0;
  z_stream* deflate_ = nullptr;
};

// Foretells a byte from the neighbour nearest to left + up - upLeft. For 100, 110 and 105 that is
// 105, so upLeft wins. Ties go to left, then up, as readers of PNG decide them too.
uint8_t PaethPredictor(int left, int up, int upLeft) {
  const int toLeft = std::abs(up - upLeft), toUp = std::abs(left - upLeft),
            toUpLeft = std::abs(left + up - 2 * upLeft);
  if (toLeft <= toUp && toLeft <= toUpLeft) return static_cast<uint8_t>(left);
  return static_cast<uint8_t>(toUp <= toUpLeft ? up : upLeft);
}

std::vector<uint8_t> EncodeTrueColor(const Pixels& pixels, double dpiX, double dpiY) {
  const int width = pixels.Width();
  bool opaque = true;
  for (int y = 0; y < pixels.Height() && opaque; ++y) {
    const uint8_t* row = pixels.Row(y);
    for (int x = 0; x < width && opaque; ++x) opaque = row[4 * x + 3] == 255;
  }
  const int channels = opaque ? 3 : 4;
  PngFile file(width, pixels.Height(), 8, opaque ? ColorType::Rgb : ColorType::Rgba);
  file.AddResolution(dpiX, dpiY);

  // One pixel of zeros stands to the left of each row.
  const size_t rowBytes = static_cast<size_t>(width) * channels;
  std::vector<uint8_t> above(rowBytes + channels), current(rowBytes + channels);
  file.BeginRows(pixels.Height(), rowBytes, 6, Z_FILTERED);
  for (int y = 0; y < pixels.Height(); ++y) {
    for (int x = 0; x < width; ++x) {
      const uint32_t argb = ToArgb(pixels.Row(y) + 4 * x);
      uint8_t* target = current.data() + (x + 1) * static_cast<size_t>(channels);
      for (int c = 0; c < 3; ++c) target[c] = static_cast<uint8_t>(argb >> (16 - 8 * c));
      if (!opaque) target[3] = static_cast<uint8_t>(argb >> 24);
    }
    uint8_t* filtered = file.AddRow(kPaeth);
    for (size_t i = 0; i < rowBytes; ++i) {
      // The extra pixel in front makes current[i] the byte one pixel to the left, even at x = 0.
      // Differences wrap: 5 - 250 is stored as 11, and 250 + 11 gives 5 again.
      filtered[i] = static_cast<uint8_t>(current[i + channels] -
                                         PaethPredictor(current[i], above[i + channels], above[i]));
    }
    // The finished row becomes the one above. Its leading pixel is zero in both buffers and is not
    // written.
    current.swap(above);
  }
  return file.Finish();
}

}  // namespace

std::vector<uint8_t> EncodePng(const Pixels& pixels, double dpiX, double dpiY) {
  if (pixels.IsEmpty()) throw InvalidOperationException("There is no picture to encode.");
  const auto indexed = IndexedPicture::FromPixels(pixels);
  return indexed ? EncodePng(*indexed, dpiX, dpiY) : EncodeTrueColor(pixels, dpiX, dpiY);
}

std::vector<uint8_t> EncodePng(const IndexedPicture& picture, double dpiX, double dpiY) {
  const SampleForm form = ChooseForm(picture.Colors());
  PngFile file(picture.Width(), picture.Height(), form.bits, form.type);
  file.AddResolution(dpiX, dpiY);
  if (form.type == ColorType::Palette) file.AddPalette(picture.Colors());

  // Rounded up to whole bytes: 25 pixels of 1 bit take 4.
  const size_t rowBytes = (static_cast<size_t>(picture.Width()) * form.bits + 7) / 8;
  // Half the time of zlib's usual level, for some hundred bytes more.
  constexpr int kLevel = 3;
  file.BeginRows(picture.Height(), rowBytes, kLevel, Z_DEFAULT_STRATEGY);
  for (int y = 0; y < picture.Height(); ++y) {
    if (picture.IsRepeated(y)) {
      file.AddRow(kUp);  // its zeros are the row above once more
    } else {
      PackRow(picture.Row(y), rowBytes, form, file.AddRow(kNoFilter));
    }
  }
  return file.Finish();
}

}  // namespace korvo::raster
