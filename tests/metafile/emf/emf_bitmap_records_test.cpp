/*
 * Plays records that copy, combine and blend bitmaps, and checks pixels of the result. BitmapEmf
 * builds the records around one bitmap of two pixels, so a stretched copy shows by its red and
 * green halves whether it was placed, mirrored or combined rightly. Records play in the order of
 * the calls, which matters where an operation mixes with what is already drawn.
 */
#include "tests/metafile/emf/emf_files.h"

namespace korvo::metafile {
namespace {

using namespace support;
using Type = EmfRecordType;

constexpr int64_t kSrcCopy = 0x00CC0020, kSrcAnd = 0x008800C6, kSrcPaint = 0x00EE0086,
                  kPatCopy = 0x00F00021, kBlackness = 0x00000042, kWhiteness = 0x00FF0062;
constexpr int64_t kWithWindows = 0x40000000;  // of a screen
constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00;

// Draws a bitmap of two pixels, red on the left and green on the right.
class BitmapEmf : public Emf {
 public:
  // Hides the method of the base, which returns an Emf& and would end a chain that goes on with
  // bitmaps.
  BitmapEmf& Fill(int left, int top, int right, int bottom) {
    Emf::Fill(left, top, right, bottom);
    return *this;
  }
  BitmapEmf& StretchDibits(const Rectangle& to, int64_t operation) {
    // The offsets count from the start of the record: 8 bytes of type and size and 18 fields of 4
    // bytes put the bitmap header at 80, and its 40 bytes put the two pixels at 120. A field added
    // before them would shift both.
    Play(Type::kStretchDibits,
         {0,        0,         0,  0, to.x, to.y,    0, 0, 2, 1, 80, 40, 120,  8,     0, operation,
          to.width, to.height, 40, 2, 1,    kPlanes, 0, 0, 0, 0, 0,  0,  kRed, kGreen});
    return *this;
  }
  // A blend function stands where other records have their operation.
  BitmapEmf& StretchBlt(const Rectangle& to, int64_t operation, Type type = Type::kStretchBlt,
                        int64_t left = kRed) {
    constexpr int64_t kOne = 0x3F800000;  // 1.0f
    // Here 25 fields come first, so the header is at 8 + 100 = 108 and the pixels are at 148. The
    // two ones belong to a transform that changes nothing.
    Play(type, {0,       0, 0, 0, to.x, to.y, to.width, to.height, operation, 0, 0, kOne, 0, 0,
                kOne,    0, 0, 0, 0,    108,  40,       148,       8,         2, 1, 40,   2, 1,
                kPlanes, 0, 0, 0, 0,    0,    0,        left,      kGreen});
    return *this;
  }
  BitmapEmf& FillBlt(const Rectangle& to, int64_t operation) {
    // The last fields, offsets and sizes of the bitmap, are zero, which says that there is none.
    Play(Type::kBitBlt, {0, 0, 0, 0, to.x, to.y, to.width, to.height, operation, 0, 0, 0,
                         0, 0, 0, 0, 0,    0,    0,        0,         0,         0, 0});
    return *this;
  }

 private:
  // The planes are in the lower half of the field and the 32 bits in the upper.
  static constexpr int64_t kPlanes = 1 | 32 << 16;  // and bits for each pixel
};

TEST(EmfBitmapRecords, CopiesBitmaps) {
  // With the width -20 the mirrored copy reaches from 90 back to 70, so green is on its left. A
  // width of 0 draws nothing, and neither does a copy that has no bitmap. The pixels looked at
  // keep away from the middle, where the two colors meet.
  BitmapEmf()
      .StretchDibits({10, 10, 20, 20}, kSrcCopy)
      .StretchBlt({40, 10, 20, 20}, kSrcCopy | kWithWindows)
      .StretchBlt({90, 10, -20, 20}, kSrcCopy)  // mirrored
      .StretchBlt({40, 50, 0, 20}, kSrcCopy)
      .FillBlt({10, 50, 20, 20}, kSrcCopy)  // without a bitmap
      .Expect({{13, 20, kRed},
               {27, 20, kGreen},
               {43, 20, kRed},
               {57, 20, kGreen},
               {73, 20, kGreen},
               {87, 20, kRed},
               {40, 60, kNothing},
               {15, 60, kNothing}});
}

TEST(EmfBitmapRecords, CombinesBitmapsWithThePicture) {
  // White above and black below tell the operations apart: "and" keeps the bitmap on white and
  // gives black on black, while "or" stays white on white and keeps the bitmap on black.
  BitmapEmf()
      .FillBlt({0, 0, 100, 50}, kWhiteness)
      .Fill(0, 50, 100, 100)
      .StretchDibits({10, 10, 20, 20}, kSrcAnd)
      .StretchDibits({10, 60, 20, 20}, kSrcAnd)
      .StretchDibits({50, 10, 20, 20}, kSrcPaint)
      .StretchBlt({50, 60, 20, 20}, kSrcPaint)
      .Expect({{13, 20, kRed},
               {27, 20, kGreen},
               {13, 70, kBlack},
               {53, 20, kWhite},
               {53, 70, kRed},
               {67, 70, kGreen}});
}

TEST(EmfBitmapRecords, FillsWithoutBitmaps) {
  // The pattern is the selected brush, black from the constructor of Emf.
  BitmapEmf()
      .FillBlt({10, 10, 20, 20}, kPatCopy)
      .FillBlt({40, 10, 20, 20}, kWhiteness)
      .FillBlt({70, 10, 20, 20}, kBlackness)
      .FillBlt({10, 50, 20, 20}, 0x00AA0029)  // leaves everything as it is
      .Expect({{20, 20, kBlack}, {50, 20, kWhite}, {80, 20, kBlack}, {20, 60, kNothing}});
}

TEST(EmfBitmapRecords, BlendsBitmaps) {
  // The blend function has the alpha for the whole bitmap in bits 16 to 23, and a flag above them
  // that makes the alpha of the pixels count. Without that flag the half red is drawn as full red;
  // with 128 for the whole, full red arrives as 0x80FF0000.
  constexpr int64_t kWholly = 255 << 16, kHalf = 128 << 16, kByPixel = 1 << 24;
  constexpr int64_t kHalfRed = 0x80FF0000;
  BitmapEmf()
      .StretchBlt({10, 10, 20, 20}, kWholly, Type::kAlphaBlend, kHalfRed)
      .StretchBlt({40, 10, 20, 20}, kHalf, Type::kAlphaBlend)
      .StretchBlt({70, 10, 20, 20}, kWholly | kByPixel, Type::kAlphaBlend, kHalfRed)
      .Expect({{13, 20, kRed},
               {27, 20, kGreen},
               {43, 20, 0x80FF0000},
               {57, 20, 0x8000FF00},
               {73, 20, 0x80FF0000},
               {87, 20, kGreen}});
}

}  // namespace
}  // namespace korvo::metafile
