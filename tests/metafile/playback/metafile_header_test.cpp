/*
 * Checks what MetafileHeaderReader tells of a file before a record is played: its bounds, its
 * resolution and where the records begin. Sound files are made by the support helpers and then
 * spoiled field by field, to show which faults are made good and which are refused.
 */
#include "metafile/playback/metafile_header.h"

#include <gtest/gtest.h>

#include "tests/metafile/metafile_files.h"

namespace korvo::metafile {
namespace {

std::vector<uint8_t> EmfWith(std::initializer_list<std::pair<size_t, uint32_t>> fields) {
  std::vector<uint8_t> bytes = support::EmfFile({97, 97}).GetBytes();
  BinaryWriter writer(bytes);
  for (const auto& [offset, value] : fields) writer.OverwriteUInt32(offset, value);
  return bytes;
}

TEST(MetafileHeader, TellsAnEmfsFrameInPixelsOfItsDevice) {
  // Byte offsets in the EMF header. The frame is in hundredths of a millimetre, so a right edge of
  // 2540 is one inch.
  constexpr size_t kLeft = 24, kRight = 32, kDeviceWidth = 72, kMillimetresWide = 80;
  // In the second case 100 pixels span 100 mm, hence 25.4 pixels an inch. A frame whose sides are
  // swapped is put in order, and a device size that is zero or out of range gives 96 dpi.
  struct Case {
    std::vector<uint8_t> file;
    Rectangle bounds;
    float dpi;
  } cases[] = {
      {EmfWith({{kRight, 2540}}), {0, 0, 97, 97}, 96},
      {EmfWith({{kLeft, 250}, {kRight, 350}, {kDeviceWidth, 100}, {kMillimetresWide, 100}}),
       {2, 0, 3, 97},
       25.4f},
      {EmfWith({{kLeft, 2540}, {kRight, 0}}), {0, 0, 97, 97}, 96},
      {EmfWith({{kRight, 0}}), {0, 0, 1, 97}, 96},
      {EmfWith({{kRight, 2540}, {kMillimetresWide, 0}}), {0, 0, 97, 97}, 96},
      {EmfWith({{kRight, 2540}, {kDeviceWidth, 0x80000000}}), {0, 0, 97, 97}, 96}};
  for (const auto& [file, bounds, dpi] : cases) {
    const MetafileHeaderReader header(file);
    EXPECT_EQ(header.Bounds(), bounds);
    EXPECT_FLOAT_EQ(header.GetDpiX(), dpi);
    EXPECT_EQ(header.RecordsOffset(), 108);
  }
}

TEST(MetafileHeader, TellsAPlaceableWmfsBoxAndUnits) {
  auto file = support::PlaceableWmf(-10, 0, 990, 500, 1440);
  const MetafileHeaderReader header(file);
  EXPECT_EQ(header.Bounds(), (Rectangle{-10, 0, 1000, 500}));
  EXPECT_EQ(header.GetDpiX(), 1440);
  EXPECT_EQ(header.RecordsOffset(), 40);
  // A box without width falls back to 1280 x 1024, and below, 0 units an inch fall back to 96.
  EXPECT_EQ(MetafileHeaderReader(support::PlaceableWmf(5, 0, 5, 500)).Bounds(),
            (Rectangle{0, 0, 1280, 1024}));
  EXPECT_EQ(MetafileHeaderReader(support::PlaceableWmf(0, 0, 5, 5, 0)).GetDpiX(), 96);
  // Bytes 20 and 21 hold the checksum: a wrong one is refused, while zero is let pass.
  file[20] ^= 1;
  EXPECT_THROW(MetafileHeaderReader{file}, InvalidOperationException);
  file[20] = file[21] = 0;  // left out
  EXPECT_EQ(MetafileHeaderReader(file).GetDpiX(), 1440);
}

TEST(MetafileHeader, RefusesHeadersThatAreCutShort) {
  const auto emf = support::EmfFile({10, 10}).GetBytes();
  const auto wmf = support::PlaceableWmf(0, 0, 10, 10);
  for (const auto& file : {emf, wmf}) {
    // 40 bytes are the two headers of a placeable WMF, and an EMF header is longer still.
    for (size_t length = 0; length < 40; ++length) {
      EXPECT_ANY_THROW(MetafileHeaderReader(std::span(file).first(length))) << length;
    }
  }
}

}  // namespace
}  // namespace korvo::metafile
