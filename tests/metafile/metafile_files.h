/*
 * Writes small EMF and WMF files into byte vectors for tests and checks the pixels they give. A
 * builder starts with fixed headers, appends records in the order of the calls, and adds the
 * closing record to a copy when the bytes are taken, so it can go on being used. The headers are
 * not updated afterwards: their fields for file length and record counts stay zero.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <initializer_list>
#include <utility>
#include <vector>

#include "common/binary_writer.h"
#include "common/geometry.h"
#include "drawing/image.h"

// Metafiles made record by record.
namespace korvo::support {

// An EMF of a device with 96 dots per inch.
class EmfFile {
 public:
  // The picture reaches from pixel 0 to the size.
  explicit EmfFile(Size picture) {
    // An inch has 2540 hundredths of a millimetre, the unit of the frame.
    constexpr double kHundredthsPerPixel = 2540.0 / 96;
    BinaryWriter writer(bytes_);
    for (const uint32_t field : {1u, 108u, 0u, 0u, 0u, 0u, 0u, 0u}) writer.WriteUInt32(field);
    for (const int side : {picture.width, picture.height}) {
      // The frame includes its last pixel, hence side - 1: 100 pixels give 99 * 26.458, cut to
      // 2619.
      writer.WriteUInt32(static_cast<uint32_t>((side - 1) * kHundredthsPerPixel));
    }
    writer.WriteUInt32(0x464D4520);  // " EMF"
    for (int i = 0; i < 7; ++i) writer.WriteUInt32(0);
    // The device has 960 pixels on 254 millimetres, which is 10 inches and so 96 dots per inch.
    // The last two fields repeat that in micrometres. They complete the 108 bytes announced at the
    // start.
    for (const uint32_t field : {960u, 960u, 254u, 254u, 0u, 0u, 0u, 254'000u, 254'000u}) {
      writer.WriteUInt32(field);
    }
  }

  // The fields take 32 bits each.
  EmfFile& Add(uint32_t type, const std::vector<int64_t>& fields = {}) {
    std::vector<uint8_t> body;
    BinaryWriter writer(body);
    // Keeps the low 32 bits, so negative coordinates and handles such as 0x80000004 both fit in
    // one list.
    for (const int64_t field : fields) writer.WriteUInt32(static_cast<uint32_t>(field));
    return AddBytes(type, body);
  }
  EmfFile& AddBytes(uint32_t type, const std::vector<uint8_t>& body) {
    BinaryWriter writer(bytes_);
    writer.WriteUInt32(type);
    // The size includes the 8 bytes of type and size. The body is not padded.
    writer.WriteUInt32(static_cast<uint32_t>(8 + body.size()));
    writer.WriteBytes(body);
    return *this;
  }

  // With the record that ends it.
  std::vector<uint8_t> GetBytes() const {
    EmfFile whole = *this;
    // The end record has three fields, and the last repeats its size: 8 + 12 = 20.
    return std::move(whole.Add(14, {0, 0, 20}).bytes_);
  }

 private:
  std::vector<uint8_t> bytes_;
};

// The headers of a placeable WMF.
inline std::vector<uint8_t> PlaceableWmf(int left, int top, int right, int bottom,
                                         int unitsPerInch = 96, int objects = 4) {
  std::vector<uint8_t> bytes;
  BinaryWriter writer(bytes);
  uint16_t checksum = 0;
  // The checksum is the exclusive "or" of these ten words, so it has to be formed before it is
  // written itself.
  for (const int word : {0xCDD7, 0x9AC6, 0, left, top, right, bottom, unitsPerInch, 0, 0}) {
    writer.WriteUInt16(static_cast<uint32_t>(word));
    checksum ^= static_cast<uint16_t>(word);
  }
  writer.WriteUInt16(checksum);
  for (const int word : {1, 9, 0x300, 0, 0, objects, 0, 0, 0}) {
    writer.WriteUInt16(static_cast<uint32_t>(word));
  }
  return bytes;
}

class WmfFile {
 public:
  static WmfFile Placeable(Size picture) {
    return WmfFile(PlaceableWmf(0, 0, picture.width, picture.height));
  }
  // Without the header that tells its size.
  static WmfFile Plain() {
    const std::vector<uint8_t> headers = PlaceableWmf(0, 0, 1, 1);
    // Cuts off the ten words and the checksum, 22 bytes, which leaves the plain header of 18.
    return WmfFile({headers.begin() + 22, headers.end()});
  }

  // The fields take 16 bits each.
  WmfFile& Add(int function, std::initializer_list<int64_t> fields = {}) {
    std::vector<uint8_t> body;
    BinaryWriter writer(body);
    for (const int64_t field : fields) writer.WriteUInt16(static_cast<uint32_t>(field));
    return AddBytes(function, body);
  }
  WmfFile& AddBytes(int function, const std::vector<uint8_t>& body) {
    BinaryWriter writer(bytes_);
    // WMF counts in 16-bit words, including three for size and function: two fields give (6 + 4) /
    // 2 = 5. The body needs an even number of bytes.
    writer.WriteUInt32(static_cast<uint32_t>(6 + body.size()) / 2);
    writer.WriteUInt16(static_cast<uint32_t>(function));
    writer.WriteBytes(body);
    return *this;
  }

  // With the record that ends it.
  std::vector<uint8_t> GetBytes() const {
    WmfFile whole = *this;
    return std::move(whole.Add(0).bytes_);
  }

 private:
  explicit WmfFile(std::vector<uint8_t> headers) : bytes_(std::move(headers)) {}

  std::vector<uint8_t> bytes_;
};

constexpr uint32_t kNothing = 0, kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

struct Pixel {
  int x, y;
  uint32_t argb;
};

// Of a picture of 100 x 100 pixels.
inline void ExpectPixels(const std::vector<uint8_t>& file, std::initializer_list<Pixel> pixels) {
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file);
  // A wrong size ends this helper before any pixel is read, but the calling test goes on.
  ASSERT_EQ(picture.GetSize(), (Size{100, 100}));
  for (const auto& [x, y, argb] : pixels) {
    EXPECT_EQ(picture.GetPixel(x, y), argb) << x << ", " << y;
  }
}

}  // namespace korvo::support
