/*
 * Draws symbols with zint, puts them on a page, encodes that as PNG and hands it to the scanner as
 * a stream or a file. Page, Code128 and Stream prepare the input, and Texts copies the results out
 * of the returned array. The tests cover the ways to ask for results, by function and by name, and
 * the difference between a page with nothing on it and a picture that cannot be read.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "raster/image_file.h"
#include "tests/interface/caller.h"
#include "tests/support/zint_peer.h"

// From a picture that somebody else drew to the texts that a caller gets.
namespace korvo {
namespace {

using testing::ElementsAre;

// Zint's own number, to be used for drawing only: the scanner takes the KORVO_ constants.
constexpr int kZintQrCode = 58;

// Symbols below each other on a white page, as a PNG file.
std::vector<uint8_t> Page(const std::vector<peers::GrayPicture>& symbols) {
  // Starting at 1 keeps the page valid without symbols and leaves one white row at the bottom:
  // heights of 60 and 80 give 141.
  int width = 1, height = 1;
  for (const auto& symbol : symbols) {
    width = std::max(width, symbol.width);
    height += symbol.height;
  }
  raster::Pixels page(width, height);
  // Sets the alpha bytes to 255 as well, so the page is opaque. The loop below writes only the
  // three colour bytes and leaves alpha as it is.
  std::fill_n(page.Row(0), static_cast<size_t>(page.Stride()) * height, 255);
  int top = 0;
  for (const auto& symbol : symbols) {
    for (int y = 0; y < symbol.height; ++y) {
      for (int x = 0; x < symbol.width; ++x) {
        std::fill_n(page.Row(top + y) + 4 * x, 3, symbol.At(x, y));
      }
    }
    top += symbol.height;
  }
  return raster::EncodePng(page, 96, 96);
}

peers::GrayPicture Code128(std::string_view text) {
  return peers::DrawZint({.height = 30}, text, 2);
}

KorvoHandle Stream(const std::vector<uint8_t>& bytes) {
  return Korvo_CreateStream(bytes.data(), static_cast<int32_t>(bytes.size()));
}

std::vector<std::string> Texts(const IntPtrArray& array) {
  // The first entry is the address of a list of string pointers, not a string itself.
  const auto* texts = reinterpret_cast<const char* const*>(array.data[0]);
  return {texts, texts + array.count};
}

TEST(Reading, GivesTextsOfStreamsAndFiles) {
  const auto png = Page({peers::DrawZint({.symbology = kZintQrCode},
                                         "Gr\xC3\xBC\xC3\x9F"
                                         "e",
                                         4),
                         Code128("PARCEL-0042")});
  Error error;
  EXPECT_THAT(Texts(BarcodeScanner_ScanS(Stream(png), error)),
              testing::UnorderedElementsAre("Gr\xC3\xBC\xC3\x9F"
                                            "e",
                                            "PARCEL-0042"));
  EXPECT_THAT(Texts(BarcodeScanner_ScanSBI(Stream(png), KORVO_CODE128, 0, error)),
              ElementsAre("PARCEL-0042"));
  EXPECT_EQ(Taken(BarcodeScanner_ScanOneSBI(Stream(png), KORVO_QR_CODE, 0, error)),
            "Gr\xC3\xBC\xC3\x9F"
            "e");

  const std::string path = std::filesystem::temp_directory_path() / "korvo_reading_test.png";
  // The stream is a temporary that closes at the end of this statement, so the file is complete
  // before it is scanned.
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(png.data()), png.size());
  EXPECT_THAT(Texts(BarcodeScanner_Scan(path.c_str(), KORVO_CODE128, error)),
              ElementsAre("PARCEL-0042"));
  const IntPtrArray infos = BarcodeScanner_ScanInfoFB(path.c_str(), KORVO_CODE128, error);
  ASSERT_EQ(infos.count, 1);
  EXPECT_EQ(BarcodeInfo_get_BarCodeReadType(infos.data[0], error), 64);
  EXPECT_EQ(Taken(BarcodeInfo_get_DataString(infos.data[0], error)), "PARCEL-0042");
  EXPECT_EQ(BarcodeInfo_get_Vertexes(infos.data[0], error).count, 4);
  EXPECT_EQ(error.Text(), "none");
  std::filesystem::remove(path);
}

TEST(Reading, FindsNothingOnAnEmptyPageWithoutFailing) {
  const auto png = Page({peers::GrayPicture(300, 200)});
  Error error;
  // Nothing found is an empty text and no error, whereas a failed scan gives a null pointer.
  EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(Stream(png), error)), "");
  const IntPtrArray texts = BarcodeScanner_ScanS(Stream(png), error);
  EXPECT_EQ(texts.count, 0);
  // The first entry is not 0 even with a count of 0.
  EXPECT_NE(Entry(texts, 0), 0U);
  EXPECT_EQ(error.Text(), "none");
}

TEST(Reading, AddsCheckCharactersThatAreNotInTheText) {
  const auto read = [](int zint, std::string_view text) {
    Error error;
    const auto png = Page({peers::DrawZint({.symbology = zint, .height = 30}, text, 2)});
    // The 1 asks for the check digit to be kept. For 400638133393 the weighted sum is 20 + 3 * 23
    // = 89, so the digit is 1 and all 13 digits come back.
    return Taken(BarcodeScanner_ScanOneSI(Stream(png), 1, error));
  };
  constexpr int kZintCode39 = 8, kZintEan = 13;
  EXPECT_EQ(read(kZintEan, "4006381333931"), "4006381333931");
  // Code 39 may go without a check character, so this text has to come back whole, with nothing
  // added or dropped.
  EXPECT_EQ(read(kZintCode39, "1M8GDM9AXKP042788"), "1M8GDM9AXKP042788");
}

TEST(Reading, TellsOfMissingPartsOnlyWhereTheRestShowsNothing) {
  const auto cut = [](std::vector<uint8_t> png) {
    // Takes off the 12 bytes of the closing IEND chunk and the 8 before them, so the chunk in
    // front of it is cut short too.
    png.resize(png.size() - 20);
    return Stream(png);
  };
  Error error;
  EXPECT_EQ(BarcodeScanner_ScanOneS(cut(Page({peers::GrayPicture(300, 200)})), error), nullptr);
  EXPECT_THAT(error.Text(), testing::HasSubstr("damaged"));
  EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(cut(Page({Code128("PARCEL-0042")})), error)),
            "PARCEL-0042");
  // The error of the failed scan above is gone: a successful call on the same object resets it.
  EXPECT_EQ(error.Text(), "none");
}

TEST(Reading, GivesItsResultsByName) {
  const std::string path = std::filesystem::temp_directory_path() / "korvo_by_name_test.png";
  const auto png = Page({peers::DrawZint({.symbology = kZintQrCode}, "12345", 4)});
  Stream_SaveToFile(Stream(png), path.c_str(), nullptr);
  const KorvoHandle info = Entry(BarcodeScanner_ScanInfo(path.c_str(), nullptr), 0);
  const KorvoHandle type = Korvo_GetIntPtr(info, "BarCodeReadType", "");
  // This is 2 to the power of 32, one more than 32 bits can hold, so it is asked for as text and
  // not as an int.
  EXPECT_EQ(Taken(Korvo_GetStringValue(type, "ToString", "")), "4294967296");
  const KorvoHandle corners = Korvo_GetIntPtr(info, "Vertexes", "");
  EXPECT_EQ(Korvo_GetIntValue(corners, "Length", ""), 4);
  const auto xOf = [corners](const char* corner) {
    return Korvo_GetIntValue(Korvo_GetIntPtr(corners, "Get", corner), "X", "");
  };
  // The smallest QR code is 21 modules wide, drawn here at 4 pixels each: corners 0 and 1 are 84
  // pixels apart.
  EXPECT_EQ(xOf("int : 1") - xOf("int : 0"), 21 * 4);
  std::filesystem::remove(path);
}

TEST(Reading, FindsEverySymbolOfAPage) {
  std::vector<peers::GrayPicture> symbols;
  std::vector<std::string> expected;
  for (int i = 0; i < 11; ++i) {
    expected.push_back("LINE " + std::to_string(i));
    symbols.push_back(Code128(expected.back()));
  }
  Error error;
  // Every symbol must be found once, but the order of the results is left open.
  EXPECT_THAT(Texts(BarcodeScanner_ScanS(Stream(Page(symbols)), error)),
              testing::UnorderedElementsAreArray(expected));
  EXPECT_EQ(error.Text(), "none");
}

}  // namespace
}  // namespace korvo
