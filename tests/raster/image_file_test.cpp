/*
 * Checks the writing of PNG and JPEG and the reading of several formats, in colour and as grey.
 * Encoders get pictures made up by Strewn, and what they write is decoded again. Decoders get
 * sample files, whose colours are compared with raw pixels stored beside them, while DecodeGray is
 * mostly held against MakeGray applied to the result of DecodeImage. The later tests cut,
 * overwrite or lengthen files byte by byte to see what is still read and what is refused.
 */
#include "raster/image_file.h"

#include <gtest/gtest.h>
#include <png.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>

#include "common/errors.h"
#include "common/stream_bytes.h"

namespace korvo::raster {
namespace {

// Read as one little-endian word, the bytes red, green, blue, alpha become 0xAABBGGRR, the reverse
// of the canvas's colour order.
uint32_t& At(Pixels& pixels, int x, int y) {
  return *reinterpret_cast<uint32_t*>(pixels.Row(y) + 4 * x);
}

// `count` colours, 0xAABBGGRR, strewn over a picture whose rows come in bands of three.
Pixels Strewn(int width, int height, const std::vector<uint32_t>& colors) {
  // The seed depends on the size alone, so pictures of equal size and colour count share one
  // pattern. colors must not be empty, as its size is a divisor.
  std::mt19937 random(static_cast<unsigned>(width + height));
  Pixels pixels(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // Rows 1 and 2 of a band copy the row above; row 0 is drawn afresh, so nothing is read above
      // the picture.
      At(pixels, x, y) = y % 3 ? At(pixels, x, y - 1) : colors[random() % colors.size()];
    }
  }
  return pixels;
}

// Steps of 85 and 17 end exactly on 255 and give 4 and 16 greys, the very levels that 2 and 4 bits
// can express. The factor 0x10101 repeats the value in all three channels.
std::vector<uint32_t> Grays(int step) {
  std::vector<uint32_t> colors;
  for (uint32_t gray = 0; gray < 256; gray += step) colors.push_back(0xFF000000 | gray * 0x10101);
  return colors;
}

// Multiplying by an odd number is one-to-one modulo 2 to the 24th, so these colours all differ.
// The case of 257 also needs Strewn to hit every one of them in its 20 * 101 draws; another size
// means another seed and may miss some.
std::vector<uint32_t> Many(int count, uint32_t alpha) {
  std::vector<uint32_t> colors;
  for (int i = 0; i < count; ++i) colors.push_back(alpha << 24 | (i * 2654435761u & 0xFFFFFF));
  return colors;
}

TEST(EncodePng, WritesTheSmallestExactForm) {
  struct Case {
    const char* what;
    std::vector<uint32_t> colors;
    int bits, type;
  };
  // One-bit grey can only say 0 or 255, so a single middle grey needs a palette, as does anything
  // transparent with few colours. From 257 colours on a palette's byte no longer suffices.
  const Case cases[] = {
      {"black and white", {0xFF000000, 0xFFFFFFFF}, 1, PNG_COLOR_TYPE_GRAY},
      {"one grey", {0xFF808080}, 1, PNG_COLOR_TYPE_PALETTE},
      {"two colours", {0xFF0000FF, 0xFFFFFFFF}, 1, PNG_COLOR_TYPE_PALETTE},
      {"black on nothing", {0xFF000000, 0}, 1, PNG_COLOR_TYPE_PALETTE},
      {"four greys", Grays(85), 2, PNG_COLOR_TYPE_GRAY},
      {"sixteen greys", Grays(17), 4, PNG_COLOR_TYPE_GRAY},
      {"all greys", Grays(1), 8, PNG_COLOR_TYPE_GRAY},
      {"256 colours", Many(256, 255), 8, PNG_COLOR_TYPE_PALETTE},
      {"257 colours", Many(257, 255), 8, PNG_COLOR_TYPE_RGB},
      {"many and clear",
       [] {
         auto colors = Many(300, 255);
         colors.push_back(0);
         return colors;
       }(),
       8, PNG_COLOR_TYPE_RGBA},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // A width of 101 is no multiple of 8, so with 1, 2 or 4 bits a pixel the last byte of a row is
    // only partly used.
    Pixels pixels = Strewn(101, 60, c.colors);
    const std::vector<uint8_t> file = EncodePng(pixels, 300, 150);
    // The signature and the IHDR chunk take 8 + 25 bytes. Bit depth stands at 24, after signature,
    // chunk length, chunk name, width and height, and colour type follows it.
    ASSERT_GT(file.size(), 33u);
    EXPECT_EQ(file[24], c.bits);
    EXPECT_EQ(file[25], c.type);

    // libpng reads the file independently, so that an error shared by encoder and decoder cannot
    // hide.
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_memory(&image, file.data(), file.size()));
    image.format = PNG_FORMAT_RGBA;
    std::vector<uint8_t> judged(PNG_IMAGE_SIZE(image));
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, judged.data(), 0, nullptr));
    ASSERT_EQ(judged.size(), 101u * 60 * 4);
    // libpng gives straight alpha. The bytes agree only because these colours are either opaque or
    // wholly zero, which premultiplying does not change.
    EXPECT_EQ(std::memcmp(judged.data(), pixels.Row(0), judged.size()), 0);

    const Pixels ours = DecodeImage(file);
    ASSERT_EQ(ours.Size(), pixels.Size());
    EXPECT_EQ(std::memcmp(ours.Row(0), pixels.Row(0), judged.size()), 0);
  }
}

std::vector<uint8_t> ReadFile(const std::string& name) {
  // The path is relative, so the tests must run from the directory that contains tests.
  FileStream stream("tests/raster/data/" + name, FileAccess::Read);
  return StreamBytes::ReadAll(stream);
}

// The files and the pixels beside them come from ImageMagick: see tests/raster/data/make.sh.
struct Sample {
  const char* file;
  const char* pixels;
  // The largest difference allowed in any single byte; 0 asks for the exact pixels.
  int tolerance = 0;
};

constexpr Sample kSamples[] = {
    {"mono.png", "mono.rgba"},
    {"mono.bmp", "mono.rgba"},
    {"mono.tif", "mono.rgba"},
    {"colors.png", "colors.rgba"},
    {"colors.gif", "colors.rgba"},
    {"colors.ico", "colors.rgba"},
    {"colors4.bmp", "colors.rgba"},
    {"colors8rle.bmp", "colors.rgba"},
    {"colors-os2.bmp", "colors.rgba"},
    {"colors24.bmp", "colors.rgba"},
    {"colors-tiled.tif", "colors.rgba"},
    {"colors-strips.tif", "colors.rgba"},
    {"clear.png", "clear.rgba"},
    {"clear.ico", "clear.rgba"},
    {"clear.tif", "clear.rgba"},
    {"clear32.bmp", "clear.rgba"},
    {"rgb565.bmp", "rgb565.rgba"},
    {"deep.png", "deep.rgba", 1},
    {"photo.jpg", "photo.rgba"},
    {"photo-progressive.jpg", "photo-progressive.rgba"},
    {"photo-gray.jpg", "photo-gray.rgba"},
    {"photo-cmyk.jpg", "photo-cmyk.rgba", 1},
};

TEST(DecodeImage, GivesThePixelsThatImageMagickReads) {
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.file);
    std::vector<uint8_t> expected = ReadFile(sample.pixels);
    // The raw files hold straight alpha, whereas DecodeImage gives premultiplied colours.
    Premultiply(expected.data(), static_cast<int>(expected.size() / 4));
    const Pixels pixels = DecodeImage(ReadFile(sample.file));
    // Has to stop the test on a mismatch, since the loop below indexes the pixels by the size of
    // the expected bytes.
    ASSERT_EQ(pixels.Size(), (Size{19, 13}));
    int worst = 0;
    for (size_t i = 0; i < expected.size(); ++i) {
      worst = std::max(worst, std::abs(expected[i] - pixels.Row(0)[i]));
    }
    EXPECT_LE(worst, sample.tolerance);
  }
}

TEST(DecodeGray, TellsHowBrightAJpegIs) {
  for (const char* name : {"photo.jpg", "photo-progressive.jpg", "photo-gray.jpg"}) {
    const std::vector<uint8_t> file = ReadFile(name);
    const GrayPixels gray = DecodeGray(file);
    const Pixels pixels = DecodeImage(file);
    ASSERT_EQ(gray.values.Size(), pixels.Size()) << name;
    for (int i = 0; i < 19 * 13; ++i) {
      const uint8_t* pixel = pixels.Row(0) + 4 * i;
      // These are the weights by which JPEG forms its own brightness channel.
      const double brightness = 0.299 * pixel[0] + 0.587 * pixel[1] + 0.114 * pixel[2];
      // Up to 3 apart where a colour was too strong to be shown.
      EXPECT_NEAR(gray.values.Data()[i], brightness, 3) << name << " " << i;
    }
  }
}

TEST(DecodeGray, LooksUpTheGreysOfAPalette) {
  const Pixels greys = Strewn(101, 60, Grays(17));
  // Colours are premultiplied, so no channel of the half clear one may exceed its alpha of 0x80.
  const Pixels colors = Strewn(101, 60, {0xFF0000FF, 0x80400020, 0, 0xFFFFFFFF});
  for (const Pixels* pixels : {&greys, &colors}) {
    const std::vector<uint8_t> file = EncodePng(*pixels);
    EXPECT_EQ(DecodeGray(file).values, MakeGray(*pixels).values);

    const GrayPixels half = DecodeGray(std::span(file).first(file.size() / 2));
    EXPECT_TRUE(half.isCut);
    // Rows that the cut file no longer reaches come out white; the last 101 values are the bottom
    // row.
    EXPECT_EQ(std::ranges::count(half.values.Data().last(101), 255), 101);
  }
}

TEST(DecodeGray, TurnsTheColoursOfAPngToGrey) {
  auto clear = Many(300, 255);
  // The half clear colour forces an alpha channel, so the loop covers both RGB and RGBA files.
  clear.push_back(0x80402010);
  for (const auto& file :
       {EncodePng(Strewn(101, 60, Many(300, 255))), EncodePng(Strewn(101, 60, clear))}) {
    EXPECT_EQ(DecodeGray(file).values, MakeGray(DecodeImage(file)).values);
    const auto half = std::span(file).first(file.size() / 2);
    EXPECT_EQ(DecodeGray(half).values, MakeGray(DecodeImage(half)).values);
    EXPECT_TRUE(DecodeGray(half).isCut);
  }
}

TEST(DecodeGray, ReadsTheSameInPiecesAsAtOnce) {
  for (const char* name :
       {"colors.png", "clear.png", "deep.png", "photo-cmyk.jpg", "colors.gif", "mono.bmp",
        "colors4.bmp", "colors-os2.bmp", "clear32.bmp", "rgb565.bmp", "tall.bmp", "mono.tif",
        "colors-tiled.tif", "colors-strips.tif", "clear.tif", "tall.tif"}) {
    SCOPED_TRACE(name);
    const std::vector<uint8_t> file = ReadFile(name);
    EXPECT_EQ(DecodeGray(file).values, MakeGray(DecodeImage(file)).values);
    if (std::string_view(name).ends_with("tif")) continue;  // their tags stand at the end
    // The cut pictures must match too, so both decoders have to keep the same rows and fill the
    // rest alike.
    const auto most = std::span(file).first(file.size() * 4 / 5);
    EXPECT_EQ(DecodeGray(most).values, MakeGray(DecodeImage(most)).values);
    EXPECT_TRUE(DecodeGray(most).isCut);
  }
}

TEST(DecodeGray, LeavesFilesAloneWhoseRowsAreNotInOrder) {
  // Empty values, not an exception, are the answer for a run-length coded BMP.
  EXPECT_TRUE(DecodeGray(ReadFile("colors8rle.bmp")).values.IsEmpty());
}

// Whatever is missing or wrong in a file, it gives a picture, nothing, or an exception.
TEST(DecodeImage, SurvivesDamagedFiles) {
  // One generator serves all samples in turn, so a sample added in between changes the damage done
  // to those after it.
  std::mt19937 random(7);
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.file);
    const std::vector<uint8_t> whole = ReadFile(sample.file);
    // Only the library's own exceptions count as an orderly refusal; any other type escapes and
    // fails the test.
    const auto decode = [](std::span<const uint8_t> file) {
      try {
        DecodeImage(file);
        DecodeGray(file);
      } catch (const Exception&) {
      }
    };
    // Tries every length up to 16 and then steps of about a sixteenth, which keeps long files
    // quick.
    for (size_t size = 0; size < whole.size(); size += 1 + size / 16) {
      // A copy of its own size, so that the sanitizers see a read behind its end.
      decode(std::vector<uint8_t>(whole.begin(), whole.begin() + size));
    }
    for (int i = 0; i < 100; ++i) {
      std::vector<uint8_t> damaged = whole;
      // Even rounds damage only the first 64 bytes, where headers stand; odd rounds strike
      // anywhere.
      const size_t reach = i % 2 ? damaged.size() : std::min<size_t>(damaged.size(), 64);
      for (int k = 0; k < 3; ++k) damaged[random() % reach] = static_cast<uint8_t>(random());
      decode(damaged);
    }
  }
}

TEST(DecodeImage, KeepsWhatACutFileStillHolds) {
  for (const char* file : {"photo.jpg", "colors24.bmp", "mono.png"}) {
    SCOPED_TRACE(file);
    const std::vector<uint8_t> whole = ReadFile(file);
    const Pixels expected = DecodeImage(whole);
    const size_t cut = whole.size() - whole.size() / 10;
    const Pixels pixels = DecodeImage(std::span(whole).first(cut));
    ASSERT_EQ(pixels.Size(), expected.Size());
    EXPECT_TRUE(pixels.IsCut());
    EXPECT_FALSE(expected.IsCut());
    // This BMP stores its bottom row first, so after a cut that is the row sure to survive.
    const bool isBottomUp = std::string(file).ends_with(".bmp");
    const int firstRow = isBottomUp ? expected.Height() - 1 : 0;
    EXPECT_EQ(std::memcmp(pixels.Row(firstRow), expected.Row(firstRow), expected.Stride()), 0);
  }
}

TEST(DecodeImage, RefusesPicturesThatAreTooLarge) {
  std::vector<uint8_t> file = ReadFile("colors24.bmp");
  // Sets the lower two bytes of each little-endian field, which makes both sides 0x7070 or 28,784
  // pixels.
  file[18] = file[19] = file[22] = file[23] = 0x70;  // width and height
  EXPECT_THROW(DecodeImage(file), ArgumentException);
}

TEST(DecodeImage, RefusesFilesThatAreTooShortForTheirSize) {
  // Where the upper bytes of width and height stand; 12,000 pixels each.
  const struct {
    const char* file;
    size_t upperBytes[2];
  } cases[] = {{"photo-progressive.jpg", {}}, {"colors.gif", {7, 9}}, {"mono.bmp", {19, 23}}};
  // The JPEG has no fixed offsets, which its zeros signal. Its sizes follow the frame marker FF
  // C2: two bytes of length and one of precision come first, so the upper bytes of height and
  // width are at 5 and 7.
  for (const auto& [name, upperBytes] : cases) {
    std::vector<uint8_t> file = ReadFile(name);
    constexpr uint8_t kFrame[] = {0xFF, 0xC2};
    const size_t frame = std::search(file.begin(), file.end(), kFrame, kFrame + 2) - file.begin();
    const bool isJpeg = upperBytes[0] == 0;
    for (int i = 0; i < 2; ++i) file[isJpeg ? frame + 5 + 2 * i : upperBytes[i]] = 0x2F;
    try {
      DecodeImage(file);
      ADD_FAILURE() << name;
    } catch (const ArgumentException& failure) {
      // Pictures that are too large throw the same type, so only the message proves which check
      // refused the file.
      EXPECT_NE(std::string(failure.what()).find("holds no picture"), std::string::npos) << name;
    }
  }
}

TEST(DecodeImage, RefusesAJpegOfEndlessScans) {
  const std::vector<uint8_t> file = ReadFile("photo-progressive.jpg");
  constexpr uint8_t kScan[] = {0xFF, 0xDA};
  const auto lastScan = std::find_end(file.begin(), file.end(), kScan, kScan + 2);
  // Leaves out the two bytes of the end marker, which must stay last while copies of the final
  // scan go in before it.
  const auto end = file.end() - 2;
  std::vector<uint8_t> longer(file.begin(), end);
  for (int i = 0; i < 50; ++i) longer.insert(longer.end(), lastScan, end);
  longer.insert(longer.end(), end, file.end());
  EXPECT_EQ(DecodeImage(longer).Size(), (Size{19, 13}));
  // Now 150 extra scans, where 50 were still accepted. The copied range belongs to file, so
  // growing longer does not invalidate it.
  for (int i = 0; i < 100; ++i) longer.insert(longer.end() - 2, lastScan, end);
  EXPECT_THROW(DecodeImage(longer), ArgumentException);
}

TEST(EncodeJpeg, LaysTransparencyOnWhite) {
  Pixels pixels(16, 16);
  // Blackens the upper half and leaves the rest transparent. The border at row 8 falls between
  // JPEG's 8 by 8 blocks, so neither half blurs into the other.
  for (int i = 0; i < 16 * 8; ++i) At(pixels, i % 16, i / 16) = 0xFF000000;
  const Pixels read = DecodeImage(EncodeJpeg(pixels, 100));
  ASSERT_EQ(read.Size(), pixels.Size());
  EXPECT_LT(read.Row(3)[20], 5);
  EXPECT_GT(read.Row(12)[20], 250);
}

// A default Pixels has no size, and that throws instead of giving an empty file.
TEST(EncodePng, RefusesNoPicture) { EXPECT_THROW(EncodePng({}), InvalidOperationException); }

}  // namespace
}  // namespace korvo::raster
