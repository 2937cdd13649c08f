/*
 * Checks how image files are recognised, described, decoded and saved. Small helpers build TIFF
 * directories and bitmaps without a file header byte by byte, or patch sample files, so that a
 * test controls exactly the field it is about. The results then go through the format sniffer and
 * through Bitmap or Image, and pixels, sizes, resolutions or exceptions are compared.
 */
#include "drawing/image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <utility>

#include "common/errors.h"
#include "common/stream_bytes.h"

namespace korvo::drawing {
namespace {

using File = std::vector<uint8_t>;

File ReadSample(const std::string& name) {
  // The path is relative, so the tests must run from the directory that holds "tests".
  FileStream stream("tests/raster/data/" + name, FileAccess::Read);
  return StreamBytes::ReadAll(stream);
}

File Bytes(std::string_view text) { return {text.begin(), text.end()}; }

// The file is taken by value, so the caller's copy stays as it was.
File Insert(File file, size_t position, const File& bytes) {
  file.insert(file.begin() + position, bytes.begin(), bytes.end());
  return file;
}

// Appends a number with its high byte first. The count is lowered before the shift is worked out,
// so two bytes are shifted by 8 and then by 0.
void Add(File& file, int bytes, uint32_t value) {
  while (bytes-- > 0) file.push_back(static_cast<uint8_t>(value >> (8 * bytes)));
}

struct Tag {
  int tag;
  uint32_t value;
};

// A TIFF directory, high bytes first. Resolutions are ratios, all others 16-bit numbers.
File Directory(const std::vector<Tag>& tags) {
  // The last four bytes say that the directory starts at offset 8, right behind this header.
  File file = {'M', 'M', 0, 42, 0, 0, 0, 8};
  Add(file, 2, static_cast<uint32_t>(tags.size()));
  File ratios;
  for (const auto [tag, value] : tags) {
    const bool isRatio = tag == 282 || tag == 283;
    Add(file, 2, tag);
    Add(file, 2, isRatio ? 5 : 3);
    Add(file, 4, 1);
    // A ratio needs eight bytes and does not fit the entry, which holds its offset instead: 10
    // bytes of header and count, 12 for each entry, then the ratios so far. With three tags the
    // first ratio is at 46 and the second at 54.
    Add(file, isRatio ? 4 : 2, isRatio ? 10 + 12 * tags.size() + ratios.size() : value);
    // A 16-bit value sits at the front of its four-byte field, and zeros fill the rest.
    if (!isRatio) Add(file, 2, 0);
    if (isRatio) Add(ratios, 4, value), Add(ratios, 4, 1);
  }
  file.insert(file.end(), ratios.begin(), ratios.end());
  return file;
}

TEST(ImageFormat, IsToldByTheFirstBytes) {
  using namespace std::string_literals;
  struct Case {
    const char* what;
    File file;
    ImageFormat format;
  };
  // The literals with zeros inside need the s suffix, since a plain literal would end at the first
  // one.
  const std::string zeros(60, '\0');
  // The markup cases bound the search for "<svg>": it is found 705 bytes in but not 1105 bytes in.
  // The EMF signature has to stand at offset 40, behind 4 and 36 bytes.
  const Case cases[] = {
      {"nothing", {}, ImageFormat::None},
      {"png", ReadSample("mono.png"), ImageFormat::Png},
      {"jpeg", ReadSample("photo.jpg"), ImageFormat::Jpeg},
      {"gif", ReadSample("colors.gif"), ImageFormat::Gif},
      {"bmp", ReadSample("colors24.bmp"), ImageFormat::Bmp},
      {"os/2 bmp", ReadSample("colors-os2.bmp"), ImageFormat::Bmp},
      {"icon", ReadSample("colors.ico"), ImageFormat::Icon},
      {"tiff", ReadSample("mono.tif"), ImageFormat::Tiff},
      {"wmf", Bytes("\1\0\11\0"s + zeros), ImageFormat::Wmf},
      {"placeable wmf", Bytes("\xD7\xCD\xC6\x9A"s + zeros), ImageFormat::Wmf},
      {"emf", Bytes("\1\0\0\0"s + zeros.substr(0, 36) + " EMF" + zeros), ImageFormat::Emf},
      {"pict", Bytes(zeros.substr(0, 10) + "\0\x11\x02\xFF"s + zeros), ImageFormat::Pict},
      {"pdf", Bytes("%PDF-1.4" + zeros), ImageFormat::Pdf},
      {"svg", Bytes("\xEF\xBB\xBF<svg>" + zeros), ImageFormat::TextImage},
      {"svg late", Bytes("<?xml" + std::string(700, ' ') + "<svg>"), ImageFormat::TextImage},
      {"xml", Bytes("<?xml" + std::string(1100, ' ') + "<svg>"), ImageFormat::None},
      {"heif", Bytes("\0\0\0\x18"s + "ftypheic" + zeros), ImageFormat::BrandedContainer},
      {"text", Bytes("just a few words of text"), ImageFormat::None},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(ImageFormatSniffer::DetectFormat(c.file), c.format);
    MemoryStream stream(c.file);
    EXPECT_EQ(ImageFormatSniffer::DetectFormat(stream), c.format);
    // Detection must put the position back, so that a decoder can start at the first byte.
    EXPECT_EQ(stream.Position(), 0);
  }
  const File odd = Bytes("\0\0"s);
  // Two zero bytes raise an exception, whereas an empty file and plain text simply have no format.
  EXPECT_THROW(ImageFormatSniffer::DetectFormat(odd), IOException);
}

TEST(ImageFormat, TellsMetafilesApart) {
  File emf(120);
  const auto put = [&](size_t at, std::initializer_list<int> bytes) {
    std::copy(bytes.begin(), bytes.end(), emf.begin() + at);
  };
  // The first record is 88 bytes long, so the next one, written below, starts at offset 88.
  put(0, {1, 0, 0, 0, 88});
  put(40, {' ', 'E', 'M', 'F'});
  EXPECT_EQ(ImageFormatSniffer::DetectMetafileKind(emf), MetafileKind::Emf);
  // "EMF+" lands at 88 + 12 = 100 and marks a comment record that holds EMF+ data.
  put(88, {70, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 'E', 'M', 'F', '+', 1, 0x40, 0, 0});
  EXPECT_EQ(ImageFormatSniffer::DetectMetafileKind(emf), MetafileKind::EmfPlusOnly);
  // Offset 106 is the flags field of the EMF+ header; its lowest bit says that plain EMF records
  // are there as well.
  put(106, {1});
  EXPECT_EQ(ImageFormatSniffer::DetectMetafileKind(emf), MetafileKind::EmfPlusDual);
  // The size of the first record becomes 0x80000000, far beyond the 120 bytes of the file.
  put(4, {0, 0, 0, 0x80});
  EXPECT_THROW(ImageFormatSniffer::DetectMetafileKind(emf), IOException);
  EXPECT_THROW(Bitmap::FromBytes(emf), IOException);
}

TEST(ImageInfo, ReadsTheResolutionOfEachFormat) {
  const File jpeg = ReadSample("photo.jpg"), png = ReadSample("mono.png");
  // Patches the JFIF header: byte 13 is the unit, 15 and 17 are the low bytes of the two
  // densities, so a density must stay below 256.
  const auto withJfif = [&](int unit, int density) {
    File file = jpeg;
    file[13] = static_cast<uint8_t>(unit);
    file[15] = file[17] = static_cast<uint8_t>(density);
    return file;
  };
  const auto withExif = [&](const File& directory) {
    // The length counts its own two bytes, the six of the Exif mark and the directory. It is
    // written into one byte, so a directory may have at most 247.
    File segment = {0xFF, 0xE1, 0, static_cast<uint8_t>(8 + directory.size()), 'E', 'x', 'i',
                    'f',  0,    0};
    segment.insert(segment.end(), directory.begin(), directory.end());
    // Offset 20 lies behind the start marker (2 bytes) and the JFIF segment (18). Unit 0 keeps
    // JFIF from giving a resolution of its own.
    return Insert(withJfif(0, 1), 20, segment);
  };
  const auto withPhys = [&](int unit) {
    // Offset 33 lies behind the signature (8 bytes) and the header chunk (25). 0x0EC4 is 3780
    // pixels per metre, or 96.012 per inch.
    return Insert(png, 33, {0,
                            0,
                            0,
                            9,
                            'p',
                            'H',
                            'Y',
                            's',
                            0,
                            0,
                            0x0E,
                            0xC4,
                            0,
                            0,
                            0x0E,
                            0xC4,
                            static_cast<uint8_t>(unit),
                            0,
                            0,
                            0,
                            0});
  };
  struct Case {
    const char* what;
    File file;
    double dpi;
    bool isDefault;
  };
  // 118 per centimetre times 2.54 is 299.72 per inch. The Exif data cut short points to a
  // directory at 0xFF00, outside the segment, and must lead to the default of 96 rather than to a
  // failure.
  const Case cases[] = {
      {"jpeg per inch", withJfif(1, 200), 200, false},
      {"jpeg per centimetre", withJfif(2, 118), 299.72, false},
      {"jpeg without", withJfif(0, 1), 96, true},
      {"exif per inch", withExif(Directory({{282, 72}, {283, 72}, {296, 2}})), 72, false},
      {"exif per centimetre", withExif(Directory({{282, 118}, {283, 118}, {296, 3}})), 299.72,
       false},
      {"exif cut short", withExif({'M', 'M', 0, 42, 0, 0, 0xFF, 0}), 96, true},
      {"png per metre", withPhys(1), 96.012, false},
      {"png ratio only", withPhys(0), 96, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const Bitmap bitmap = Bitmap::FromBytes(c.file);
    EXPECT_EQ(bitmap.GetSize(), (Size{19, 13}));
    EXPECT_NEAR(bitmap.GetHorizontalResolution(), c.dpi, 0.001);
    EXPECT_NEAR(bitmap.GetVerticalResolution(), c.dpi, 0.001);
    EXPECT_EQ(bitmap.Info().defaultResolution, c.isDefault);
  }
}

TEST(ImageInfo, ReadsWhatATiffDeclares) {
  const auto read = [](const File& file) {
    return ImageFormatSniffer::ReadImageInfo(file, ImageFormat::Tiff);
  };
  // The two resolutions differ, so mixed-up axes would show.
  const ImageInfo info = read(Directory({{256, 640}, {257, 480}, {282, 300}, {283, 200}}));
  EXPECT_EQ(info.width, 640);
  EXPECT_EQ(info.height, 480);
  EXPECT_EQ(info.horizontalResolution, 300);
  EXPECT_EQ(info.verticalResolution, 200);
  // A file that merely begins like a TIFF.
  EXPECT_EQ(read(Bytes("II, a text")).width, 100);
  EXPECT_TRUE(read(Bytes("II, a text")).defaultResolution);
  File endless = Directory({{256, 640}});
  // The number of entries becomes 0xFF01, or 65281, while the file holds one.
  endless[8] = 0xFF;
  EXPECT_THROW(read(endless), IOException);
}

TEST(Tiff, StandsUprightHoweverItIsStored) {
  // The stored rows are "abc" and "def". From the fifth orientation on, width and height change
  // places: the sixth is a quarter turn clockwise and reads "da eb fc".
  const char* const kPictures[] = {"abc def ",  "cba fed ",  "fed cba ",  "def abc ",
                                   "ad be cf ", "da eb fc ", "fc eb da ", "cf be ad "};
  for (uint32_t orientation = 1; orientation <= 8; ++orientation) {
    // Three by two pixels of eight bits, behind ten tags and the end of their list.
    File file = Directory({{256, 3},
                           {257, 2},
                           {258, 8},
                           {259, 1},
                           {262, 1},
                           {273, 134},
                           {274, orientation},
                           {277, 1},
                           {278, 2},
                           {279, 6}});
    // Four zeros end the list, so the pixels start at 8 + 2 + 10 * 12 + 4 = 134, the offset given
    // in tag 273.
    for (const char value : {'\0', '\0', '\0', '\0', 'a', 'b', 'c', 'd', 'e', 'f'}) {
      file.push_back(static_cast<uint8_t>(value));
    }
    const Bitmap picture = Bitmap::FromBytes(file);
    std::string text;
    for (int y = 0; y < picture.Height(); ++y) {
      // The cast keeps the blue channel, which in a gray picture is the stored letter.
      for (int x = 0; x < picture.Width(); ++x) text += static_cast<char>(picture.GetPixel(x, y));
      text += ' ';
    }
    EXPECT_EQ(text, kPictures[orientation - 1]);
    MemoryStream stream(file);
    // The gray loader must turn the picture the same way as the colour one.
    EXPECT_EQ(ImageLoader::ToGray(stream).values, raster::MakeGray(picture.Pixels()).values);
  }
}

// 3 x 2 pixels without a file header, as the clipboard and metafiles hold them.
File PackedDib(int headerSize, int bitCount, int compression, const File& rest) {
  File dib;
  const auto add = [&](int bytes, uint32_t value) {
    for (int i = 0; i < bytes; ++i) dib.push_back(static_cast<uint8_t>(value >> (8 * i)));
  };
  // The old header of 12 bytes stores width and height in 16 bits each.
  const int sideBytes = headerSize == 12 ? 2 : 4;
  add(4, headerSize);
  add(sideBytes, 3);
  add(sideBytes, 2);
  add(2, 1);
  add(2, bitCount);
  add(4, compression);
  // Fills a longer header with zeros, and cuts the compression field off the 12-byte one, which
  // has none.
  dib.resize(headerSize);
  dib.insert(dib.end(), rest.begin(), rest.end());
  return dib;
}

TEST(Dib, BecomesABmpFile) {
  const File masks = {0xFF, 0, 0, 0, 0, 0xFF, 0, 0, 0, 0, 0xFF, 0};  // red in the lowest byte
  const File row32 = {1, 2, 3, 0x80, 4, 5, 6, 0x80, 7, 8, 9, 0x80};
  const auto join = [](std::initializer_list<File> parts) {
    File all;
    for (const File& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
  };
  struct Case {
    const char* what;
    File dib;
    uint32_t lowerLeft;
  };
  // Rows are stored from the bottom up, so the first stored pixel is the lower left one. Bytes 1,
  // 2, 3 are blue, green, red and give 0xFF030201; with the masks the first byte is red. In the
  // palette cases the bit 0x80 picks the second colour, and the old header has palette entries of
  // three bytes instead of four.
  const Case cases[] = {
      {"32 bits, the fourth unused", PackedDib(40, 32, 0, join({row32, row32})), 0xFF030201},
      {"masks behind the header", PackedDib(40, 32, 3, join({masks, row32, row32})), 0xFF010203},
      {"masks inside the header",
       [&] {
         File dib = PackedDib(108, 32, 3, join({row32, row32}));
         std::copy(masks.begin(), masks.end(), dib.begin() + 40);
         return dib;
       }(),
       0xFF010203},
      {"palette", PackedDib(40, 1, 0, {9, 9, 9, 0, 3, 2, 1, 0, 0x80, 0, 0, 0, 0, 0, 0, 0}),
       0xFF010203},
      {"palette of an old header",
       PackedDib(12, 1, 0, {9, 9, 9, 3, 2, 1, 0x80, 0, 0, 0, 0, 0, 0, 0}), 0xFF010203},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    BinaryReaderHelper reader(c.dib);
    const File bmp = ImageFormatSniffer::ReadDibPacked(reader, reader.Length());
    // The reader must end exactly behind the bitmap, since other data may follow it in a stream.
    EXPECT_EQ(reader.Remaining(), 0);
    const Bitmap bitmap = Bitmap::FromBytes(bmp);
    ASSERT_EQ(bitmap.GetSize(), (Size{3, 2}));
    EXPECT_EQ(bitmap.GetPixel(0, 1), c.lowerLeft);
  }
  // Images may come that way too.
  EXPECT_EQ(Bitmap::FromBytes(cases[0].dib).GetPixel(2, 0), 0xFF090807);

  BinaryReaderHelper reader(cases[0].dib);
  // The header takes 40 bytes and the two rows of 12 bytes the other 24. Read this way, the fourth
  // byte counts as alpha.
  const Bitmap clear = Bitmap::FromBytes(ImageFormatSniffer::ReadDibWithHeader(reader, 40, 24));
  EXPECT_EQ(clear.GetPixel(0, 0) >> 24, 0x80u);
}

TEST(Dib, HasAlphaWhereThatHidesNoPicture) {
  // Three pixels in each of two rows, of which the last one is hidden wherever there is alpha.
  using Bytes = std::array<uint8_t, 6>;
  struct Case {
    const char* what;
    Bytes grays, fourthBytes;
    bool hasAlpha;
  } cases[] = {{"on nothing", {9, 0, 0, 0, 0, 0}, {200, 0, 0, 0, 0, 0}, true},
               {"on white", {9, 255, 255, 255, 250, 255}, {255, 0, 0, 0, 0, 0}, true},
               {"with a rim", {9, 99, 0, 99, 0, 0}, {1, 0, 0, 0, 0, 0}, true},
               {"on a picture", {9, 0, 0, 0, 0, 255}, {255, 0, 0, 0, 0, 0}, false},
               {"left out", {9, 9, 9, 9, 9, 9}, {0, 0, 0, 0, 0, 0}, false}};
  // Alpha is accepted while the hidden pixels are plain black or white, give or take a little, or
  // differ just next to the visible pixel, as the rim of 99 does. A lone 255 away from it counts
  // as a picture that alpha would hide, and fourth bytes that are all zero mean there is no alpha.
  for (const auto& [what, grays, fourthBytes, hasAlpha] : cases) {
    File rows;
    for (size_t i = 0; i < grays.size(); ++i) {
      // Equal blue, green and red make the gray, and the fourth byte follows.
      rows.insert(rows.end(), 3, grays[i]);
      rows.push_back(fourthBytes[i]);
    }
    const File dib = PackedDib(40, 32, 0, rows);
    BinaryReaderHelper reader(dib);
    const Bitmap bitmap = Bitmap::FromBytes(
        ImageFormatSniffer::DeclareAlpha(ImageFormatSniffer::ReadDibPacked(reader, dib.size())));
    // (0, 1) is the first stored pixel and (2, 0) the last, whose fourth byte is zero in all
    // cases.
    EXPECT_EQ(bitmap.GetPixel(0, 1) >> 24, hasAlpha ? fourthBytes[0] : 255) << what;
    EXPECT_EQ(bitmap.GetPixel(2, 0) >> 24, hasAlpha ? 0 : 255) << what;
  }
}

TEST(Dib, RefusesHeadersThatPromiseTooMuch) {
  File dib = PackedDib(40, 8, 0, {});
  dib[32] = dib[35] = 0xFF;  // colours used
  BinaryReaderHelper reader(dib);
  // The header claims 0xFF0000FF colours, but eight bits can address 256, so the palette is held
  // to 256 * 4 bytes.
  EXPECT_EQ(raster::DibHeaderReader::Read(reader).PaletteSize(), 1024);
  for (const int headerSize : {13, 39, 200}) {
    dib[0] = static_cast<uint8_t>(headerSize);
    BinaryReaderHelper again(dib);
    EXPECT_THROW(raster::DibHeaderReader::Read(again), Exception) << headerSize;
  }
}

TEST(Image, UndecodableFilesBecomeTheFallbackPicture) {
  const Bitmap svg = Bitmap::FromBytes(Bytes("<svg width='5'/> and so on"));
  EXPECT_TRUE(svg.IsFallback());
  // Centred in the size that is assumed where none is known.
  EXPECT_EQ(svg.GetSize(), (Size{100, 100}));
  // The picture is 32 pixels wide, so it covers 34 through 65 of the 100.
  EXPECT_EQ(svg.GetPixel(33, 34), 0u);
  EXPECT_EQ(svg.GetPixel(34, 34), 0xFFFFFFFF);
  EXPECT_EQ(svg.GetPixel(65, 65), 0xFFFFFFFF);
  EXPECT_EQ(svg.GetPixel(66, 65), 0u);
  EXPECT_FALSE(Bitmap::FromBytes(ReadSample("mono.png")).IsFallback());

  // The fallback is not for all unreadable data: a PDF, a broken TIFF and an empty file are
  // refused.
  EXPECT_THROW(Bitmap::FromBytes(Bytes("%PDF-1.4 and so on")), ArgumentException);
  EXPECT_THROW(Bitmap::FromBytes(Bytes("II but no TIFF at all")), ArgumentException);
  EXPECT_THROW(Bitmap::FromBytes({}), ArgumentException);
}

// Of a large file that is no image, only the start is read.
TEST(Image, KnowsOtherFilesByTheirFirstBytes) {
  class CountingStream : public MemoryStream {
   public:
    using MemoryStream::MemoryStream;
    // Counts the bytes really delivered, not the size of the buffer offered.
    size_t Read(std::span<uint8_t> buffer) override {
      const size_t count = MemoryStream::Read(buffer);
      total += count;
      return count;
    }
    size_t total = 0;
  };
  CountingStream film(std::vector<uint8_t>(5'000'000, 'x'));
  EXPECT_THROW(Image::FromStream(film), ArgumentException);
  EXPECT_LT(film.total, 2'000'000U);
}

TEST(Image, SavesWhatItHolds) {
  Bitmap bitmap(20, 10, 300, 300);
  // A pixel takes four bytes, so this is the pixel at (7, 4).
  raster::SetArgb(bitmap.Pixels().Row(4) + 4 * 7, 0xFF123456);
  for (const ImageFormat format : {ImageFormat::Png, ImageFormat::Bmp, ImageFormat::Tiff}) {
    MemoryStream stream;
    bitmap.Save(stream, format);
    const auto read = Image::FromStream(stream);
    // The three lossless formats all come back as PNG, whichever was written.
    EXPECT_EQ(read->Format(), ImageFormat::Png);
    EXPECT_EQ(read->GetSize(), bitmap.GetSize());
    EXPECT_NEAR(read->GetHorizontalResolution(), 300, 0.01);
    EXPECT_EQ(dynamic_cast<Bitmap&>(*read).GetPixel(7, 4), 0xFF123456);
    // Neither saving nor loading may close the caller's stream.
    EXPECT_TRUE(stream.IsOpen());
  }
  MemoryStream stream;
  bitmap.Save(stream, ImageFormat::Jpeg);
  EXPECT_EQ(Image::FromStream(stream)->Format(), ImageFormat::Jpeg);
  EXPECT_THROW(bitmap.Save(stream, ImageFormat::Gif), InvalidOperationException);

  // A copy owns its pixels, so clearing the original must not reach it.
  const Bitmap copy = bitmap;
  raster::SetArgb(bitmap.Pixels().Row(4) + 4 * 7, 0);
  EXPECT_EQ(copy.GetPixel(7, 4), 0xFF123456);

  // Moving the pixels out leaves the bitmap without a picture, and saving it then writes the
  // fallback image.
  const raster::Pixels taken = std::move(bitmap.Pixels());
  MemoryStream empty;
  bitmap.Save(empty, ImageFormat::Png);
  EXPECT_EQ(StreamBytes::ReadAll(empty), ImageFormatSniffer::GetFallbackImageBytes());
}

TEST(Image, TakesPixelRowsOfAllFormats) {
  constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
  // Entries are blue, green, red, alpha.
  const File palette = {0, 0, 255, 255, 0, 255, 0, 128};  // red, half green
  const struct {
    int32_t format;
    File data;  // of two pixels
    uint32_t first, second;
  } cases[] = {
      {0x30101, {0x40}, kRed, 0x8000FF00},
      {0x30402, {0x01}, kRed, 0x8000FF00},
      {0x30803, {1, 0}, 0x8000FF00, kRed},
      {0x21005, {0, 0x7C, 31, 0}, kRed, kBlue},
      {0x21006, {0, 0xF8, 31, 0}, kRed, kBlue},
      {0x61007, {0, 0xFC, 31, 0}, kRed, 0},
      {0x21808, {0, 0, 255, 255, 0, 0}, kRed, kBlue},
      {0x22009, {0, 0, 255, 0, 255}, kRed, kBlue},
      {0x26200A, {0, 0, 255, 0, 255, 0, 0, 128}, 0, 0x800000FF},
      {0xE200B, {0, 0, 128, 128, 64, 0, 0, 0}, 0x80FF0000, 0},
  };
  // In the indexed cases the leftmost pixel sits in the highest bits: 0x40 is index 0, then 1.
  // Where the expected colour is 0, the pixel's alpha is zero and its colour is dropped. In the
  // last case colours are stored multiplied by alpha, so red 128 at alpha 128 comes back as 255.
  for (const auto& c : cases) {
    File rows = c.data;
    // Rows start nine bytes apart, an odd stride that no pixel size here divides evenly into
    // pixels. The last row may end early: 9 + 8 = 17 bytes are enough.
    rows.resize(9);
    rows.insert(rows.end(), c.data.begin(), c.data.end());
    rows.resize(17);
    const Bitmap bitmap = Bitmap::FromPixelData(2, 2, 9, c.format, palette, rows);
    for (int y = 0; y < 2; ++y) {
      EXPECT_EQ(bitmap.GetPixel(0, y), c.first) << std::hex << c.format;
      EXPECT_EQ(bitmap.GetPixel(1, y), c.second) << std::hex << c.format;
    }
  }
  const File rows(16);
  // Three rows would need at least 8 + 8 + 6 = 22 bytes, and there are 16. In the next two calls
  // the stride is shorter than a row of six bytes, then negative.
  EXPECT_THROW(Bitmap::FromPixelData(2, 3, 8, 0x21808, {}, rows), ArgumentException);
  EXPECT_THROW(Bitmap::FromPixelData(2, 2, 2, 0x21808, {}, rows), ArgumentException);
  EXPECT_THROW(Bitmap::FromPixelData(2, 2, -8, 0x21808, {}, rows), ArgumentException);
  EXPECT_THROW(Bitmap::FromPixelData(1, 1, 8, 0x10300C, {}, rows), NotSupportedException);
}

TEST(Image, ReadsRegularFilesOnly) {
  EXPECT_EQ(Image::FromFile("tests/raster/data/photo.jpg")->GetSize(), (Size{19, 13}));
  EXPECT_THROW(Image::FromFile("tests/raster/data"), IOException);
  // A device such as this one never ends, so it must be refused before it is read.
  EXPECT_THROW(Image::FromFile("/dev/zero"), IOException);
  EXPECT_THROW(Image::FromFile("tests/raster/data/none.png"), IOException);
}

}  // namespace
}  // namespace korvo::drawing
