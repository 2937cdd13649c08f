/*
 * Renders whole pictures from settings and judges them by decoding them again, by measuring them
 * or by looking at single pixels. Cases start from Settings, change what matters to them and call
 * GenerateImage, whose picture sizes itself unless autoResize is off, or GenerateRawPixels, which
 * has to fill an asked size. ToGray turns the result into input for an outside reader, so a wrong
 * layout shows as text that does not come back. Requests that cannot give a readable or drawable
 * picture have to end in an exception.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "common/errors.h"
#include "generator/generate.h"
#include "generator/renderer_factory.h"
#include "tests/support/caller_settings.h"
#include "tests/support/rendered_picture.h"
#include "tests/support/zbar_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

using S = SymbologyType;

// The reader is limited to Code 128 here. Exactly one symbol has to be found: none and several
// both give "nothing", which no test uses as data, so a stray second reading fails a comparison as
// well.
std::string Read(const raster::Pixels& pixels) {
  const auto readings = peers::ReadZxing(ToGray(pixels), "Code128");
  return readings.size() == 1 ? readings[0].text : "nothing";
}

// Like Read, but the reader has to find out the symbology by itself, which suits the tests that go
// through several.
std::string ReadAny(const raster::Pixels& pixels) {
  const auto readings = peers::ReadZxing(ToGray(pixels));
  return readings.size() == 1 ? readings[0].text : "nothing";
}

// A test that sets no symbology gets the one from CallerSettings, and the readings expected below
// rely on that being Code 128.
GeneratorSettings Settings(Text data) {
  GeneratorSettings settings = CallerSettings();
  settings.SetData(std::move(data));
  return settings;
}

// Everything around the bars at once.
GeneratorSettings Decorated(float dpi) {
  GeneratorSettings settings = Settings(u"Korvo 128");
  settings.SetResolution({dpi, dpi});
  settings.hasBorder = true;
  settings.topTextBlock.text = u"Fragile";
  settings.bottomTextBlock.text = u"Keep dry, handle with care, this side up";
  settings.topTextBlock.visible = settings.bottomTextBlock.visible = true;
  return settings;
}

// Four resolutions, five turns and three text positions make 60 pictures. The turn by 7 degrees is
// the one that puts bars across the pixel grid; the others only swap or mirror the axes.
TEST(Drawing, IsReadAtAnyResolutionTurnAndTextPosition) {
  for (float dpi : {96.0f, 203.0f, 300.0f, 600.0f}) {
    for (float degrees : {0.0f, 90.0f, 180.0f, -90.0f, 7.0f}) {
      for (TextPosition position : {TextPosition::Above, TextPosition::Below, TextPosition::None}) {
        GeneratorSettings settings = Decorated(dpi);
        settings.SetRotate(degrees);
        settings.textPosition = position;
        EXPECT_EQ(Read(GenerateImage(settings).Pixels()), "Korvo 128") << dpi << " " << degrees;
      }
    }
  }
}

// A bar that ended between two pixels would leave a grey column. Resolutions such as 203 and
// 350.5, at which a module is hardly a whole number of pixels by itself, provoke that.
TEST(Drawing, PutsWholePixelsOfPureColour) {
  for (float dpi : {96.0f, 203.0f, 300.0f, 350.5f}) {
    GeneratorSettings settings = Settings(u"Korvo");
    settings.SetResolution({dpi, dpi});
    // Letters may have grey edges, so the text has to go before each pixel can be held to pure
    // black or white.
    settings.textPosition = TextPosition::None;
    const drawing::Bitmap image = GenerateImage(settings);
    for (int y = 0; y < image.Height(); ++y) {
      for (int x = 0; x < image.Width(); ++x) {
        const uint32_t pixel = image.GetPixel(x, y);
        // ASSERT stops at the first wrong pixel; EXPECT would report one bad column once for each
        // row.
        ASSERT_TRUE(pixel == 0xFF000000 || pixel == 0xFFFFFFFF) << x << " " << y;
      }
    }
  }
}

// Compares two ways through the same pattern: DrawPattern paints it row by row into an indexed
// picture, LayOutBars gives it as rectangles. A pixel has to be dark exactly where some rectangle
// covers it, so a change to one of the two has to be made in the other.
TEST(Drawing, PaintsEveryKindOfBarInItsPlace) {
  constexpr std::string_view kPattern = "1020*A0D0T0.0\n0110201.0A1T*";
  constexpr ElementSizes kSizes{3, 9, 20, 8, 6};
  constexpr Point kCorner{5, 4};
  for (const Size size : {Size{80, 50}, Size{41, 33}}) {  // the second cuts the symbol off
    // The picture is made with a width only; its height is checked after DrawPattern has filled
    // it. Index 0 of the palette is white and index 1 black, which lets a pixel be compared with a
    // bool below.
    raster::IndexedPicture picture(size.width, {0xFFFFFFFF, 0xFF000000});
    DrawPattern(kPattern, kSizes, kCorner, size.height, picture);
    ASSERT_EQ(picture.Height(), size.height);
    const std::vector<Rectangle> bars = LayOutBars(kPattern, kSizes);
    for (int y = 0; y < size.height; ++y) {
      for (int x = 0; x < size.width; ++x) {
        const bool isBar = std::ranges::any_of(bars, [&](const Rectangle& bar) {
          // Rectangles count from the corner of the symbol, pixels from that of the picture. Pixel
          // (5, 4) is therefore point (0, 0), and whatever lies left of it or above gets a
          // negative coordinate.
          const Point point{x - kCorner.x, y - kCorner.y};
          // Left and top edges belong to a bar, right and bottom ones do not, so bars that touch
          // share no pixel.
          return point.x >= bar.x && point.x < bar.Right() && point.y >= bar.y &&
                 point.y < bar.Bottom();
        });
        ASSERT_EQ(picture.Row(y)[x], isBar) << x << " " << y;
      }
    }
  }
}

TEST(Drawing, SizesThePictureToTheSymbol) {
  GeneratorSettings settings = Settings(u"12");
  settings.unit = GraphicsUnit::Pixel;
  settings.SetX(2);
  settings.SetBarHeight(40);
  settings.SetMargins({20, 21, 5, 6});
  settings.textPosition = TextPosition::None;
  // Code 128 packs "12" into one codeword. Start, data and check take 11 modules each and the stop
  // 13, together 46, at 2 pixels each. The margins add 20 + 21 to the width and 5 + 6 to the bar
  // height of 40, which gives 51.
  EXPECT_EQ(GenerateImage(settings).GetSize(), (Size{46 * 2 + 41, 51}));
  settings.hasBorder = true;
  settings.SetBorderWidth(3);
  // The border lies outside the margins and counts on both sides: 2 * 3 pixels more each way.
  EXPECT_EQ(GenerateImage(settings).GetSize(), (Size{46 * 2 + 41 + 6, 57}));
  settings.SetBorderWidth(0.2f);  // the thinnest one can see
  // A width of 0.2 pixels is raised to one whole pixel, so both directions grow by 2 and not by 0.
  EXPECT_EQ(GenerateImage(settings).GetSize(), (Size{46 * 2 + 41 + 2, 53}));
  settings.SetRotate(90);
  EXPECT_EQ(GenerateImage(settings).GetSize(), (Size{53, 46 * 2 + 41 + 2}));
  // Ten modules stay clear beside a border.
  settings.SetBorderWidth(3);
  settings.SetMargins({0, 0, 5, 6});
  // The picture is still turned by 90 degrees, so its height is the length of the symbol: 92
  // pixels of modules, 2 * 10 modules of 2 pixels for the clear space, and 2 * 3 for the border.
  // The margins of 0 at the ends of the bars give way.
  EXPECT_EQ(GenerateImage(settings).Height(), 46 * 2 + 40 + 6);
}

// 46 modules, without margins.
TEST(Drawing, GivesWholePixelsToWhatIsAHairsbreadthShort) {
  // At 203 dots an inch 0.25 mm are 1.998 pixels and 0.5 mm are 3.996; both count as the next
  // whole number. 0.33 mm are 2.64 and fall to 2, and 2.98 pixels fall to 2 as well, so only a
  // tiny shortfall is forgiven. A module never falls to 0: 0.3 pixels become 1.
  const struct {
    GraphicsUnit unit;
    float dpi, x;
    int pixels;
  } cases[] = {
      {GraphicsUnit::Millimeter, 203, 0.25f, 2}, {GraphicsUnit::Millimeter, 203, 0.5f, 4},
      {GraphicsUnit::Millimeter, 203, 0.33f, 2}, {GraphicsUnit::Millimeter, 96, 2 * 25.4f / 96, 2},
      {GraphicsUnit::Inch, 300, 0.01f, 3},       {GraphicsUnit::Pixel, 96, 2.98f, 2},
      {GraphicsUnit::Pixel, 96, 0.3f, 1}};
  for (const auto& c : cases) {
    GeneratorSettings settings = Settings(u"12");
    settings.SetResolution({c.dpi, c.dpi});
    settings.unit = c.unit;
    settings.SetX(c.x);
    // The bars are ten modules high in the same unit, so the height follows X in each case.
    settings.SetBarHeight(10 * c.x);
    settings.SetMargins({0, 0, 0, 0});
    settings.textPosition = TextPosition::None;
    EXPECT_EQ(GenerateImage(settings).Width(), 46 * c.pixels) << c.x << " at " << c.dpi;
  }
}

// As a printer puts it on paper, 600 dots an inch.
peers::GrayPicture Print(const drawing::Bitmap& image) {
  // Pixels of the image for each dot of the paper. At 300 dots an inch this is 0.5, so each pixel
  // is printed twice; at 96 it is 0.16.
  const float stepX = image.GetHorizontalResolution() / 600;
  const float stepY = image.GetVerticalResolution() / 600;
  const peers::GrayPicture picture = ToGray(image.Pixels());
  // Cutting off the fraction keeps the last dot inside the picture: x is less than width / stepX,
  // so x * stepX stays below width.
  peers::GrayPicture paper(static_cast<int>(picture.width / stepX),
                           static_cast<int>(picture.height / stepY));
  for (int y = 0; y < paper.height; ++y) {
    for (int x = 0; x < paper.width; ++x) {
      paper.At(x, y) = picture.At(static_cast<int>(x * stepX), static_cast<int>(y * stepY));
    }
  }
  return paper;
}

// With 300 by 600 dots an inch a square module needs twice as many pixels down as across. The
// picture looks distorted as pixels, so it is judged only after Print has given both directions
// the same scale.
TEST(Drawing, KeepsModulesSquareWhereDotsAreNot) {
  constexpr Resolution kResolutions[] = {{300, 600}, {600, 300}, {300, 96}, {203, 600}};
  for (const S symbology : {S::QR, S::DataMatrix, S::Aztec}) {
    for (const Resolution& resolution : kResolutions) {
      for (const float degrees : {0.0f, 90.0f, 180.0f, 30.0f}) {
        if (symbology != S::QR && degrees == 30) continue;  // the judge needs them upright
        GeneratorSettings settings = Settings(u"KORVO 128");
        settings.symbology = symbology;
        settings.SetResolution(resolution);
        settings.SetRotate(degrees);
        settings.textPosition = TextPosition::None;
        const drawing::Bitmap image = GenerateImage(settings);
        EXPECT_EQ(image.GetVerticalResolution(), resolution.dpiY);
        const peers::GrayPicture paper = Print(image);
        const auto readings = peers::ReadZxing(paper);
        ASSERT_EQ(readings.size(), 1u)
            << static_cast<int64_t>(symbology) << " at " << resolution.dpiX << " x "
            << resolution.dpiY << ", " << degrees;
        // Corner 0 is where both measured sides meet: its distances to corners 1 and 3 are the two
        // sides of the symbol, whatever its turn, and their ratio is 1 for a square. The tolerance
        // of 0.1 leaves room for corners that the reader places a little off.
        const auto [left, top] = readings[0].corners[0];
        const auto length = [&](int i) {
          const auto [x, y] = readings[0].corners[i];
          return std::hypot(x - left, y - top);
        };
        EXPECT_NEAR(length(1) / length(3), 1, 0.1);
      }
    }
  }
}

TEST(Drawing, DashesTheBorder) {
  GeneratorSettings settings = Settings(u"12");
  settings.hasBorder = true;
  // Row 0 lies within the top border, so the share of black pixels in it is the share of the line
  // that is drawn.
  const auto countDark = [&](int dashStyle) {
    settings.borderDashStyle = static_cast<drawing::DashStyle>(dashStyle);
    const drawing::Bitmap image = GenerateImage(settings);
    int dark = 0;
    for (int x = 0; x < image.Width(); ++x) dark += image.GetPixel(x, 0) == 0xFF000000;
    // Multiplying comes first, because the integer division would otherwise give 0 for any row
    // that is not wholly dark.
    return dark * 100 / image.Width();
  };
  EXPECT_EQ(countDark(0), 100);
  // A dash three times as long as its gap gives 75 percent, dots as long as their gaps give 50.
  // The tolerance covers a pattern that is cut off at the corner.
  EXPECT_NEAR(countDark(1), 75, 5);
  EXPECT_NEAR(countDark(2), 50, 5);
  // The number comes from a cast and names no style, so it has to be refused instead of being
  // drawn as some default.
  EXPECT_THROW(countDark(77), Exception);
}

TEST(Drawing, OfAGivenSizeFitsOrIsRefused) {
  GeneratorSettings settings = Settings(u"Korvo 128");
  settings.autoResize = false;
  const drawing::Bitmap image = GenerateImage(settings);  // 100 x 60 mm
  // At 96 dots an inch 100 mm are 377.95 pixels and 60 mm are 226.77; both are rounded to the
  // nearest pixel.
  EXPECT_EQ(image.GetSize(), (Size{378, 227}));
  EXPECT_EQ(Read(image.Pixels()), "Korvo 128");
  settings.SetImageHeight(12);  // lower than the bars: they are cut, the text stays
  EXPECT_EQ(Read(GenerateImage(settings).Pixels()), "Korvo 128");
}

// In the unit of the settings, and enough.
TEST(Drawing, NamesTheSizeThatASymbolNeeds) {
  // Takes the number behind "ImageWidth of " or "ImageHeight of " out of the refusal. It gives 0
  // when the picture is drawn or the message names the other side, and the expectations below fail
  // on 0. The wording of the message is thus part of what is tested.
  const auto needed = [](const GeneratorSettings& settings, const std::string& side) {
    try {
      GenerateImage(settings);
    } catch (const BarcodeException& refusal) {
      const std::string text = refusal.what(), before = side + " of ";
      const size_t place = text.find(before);
      if (place != std::string::npos) return std::stof(text.substr(place + before.size()));
    }
    return 0.0f;
  };
  GeneratorSettings settings = Settings(u"Korvo 128");
  settings.autoResize = false;
  // Different resolutions show whether the width is converted with the horizontal one and the
  // height with the vertical one.
  settings.SetResolution({203, 300});
  settings.SetImageWidth(60);
  const float width = needed(settings, "ImageWidth");
  // 134 * 4 are 536 pixels, or 67.1 mm at 203 dots an inch, which leaves about 8 mm for the
  // margins.
  EXPECT_NEAR(width, 75, 0.2);  // 134 modules of 4 pixels and the margins
  // The number goes back in just as the message wrote it. If it were rounded down there, the next
  // call would refuse it again.
  settings.SetImageWidth(width);
  EXPECT_EQ(Read(GenerateImage(settings).Pixels()), "Korvo 128");

  settings.symbology = S::Aztec;
  settings.SetImageHeight(5);
  const float height = needed(settings, "ImageHeight");
  EXPECT_GT(height, 5);
  settings.SetImageHeight(height);
  EXPECT_EQ(ReadAny(GenerateImage(settings).Pixels()), "Korvo 128");
}

// A border too near makes a symbol unreadable, so the picture grows or is refused.
TEST(Drawing, KeepsTheBorderAwayFromTheSymbol) {
  const struct {
    SymbologyType symbology;
    TextView data;
  } cases[] = {
      {SymbologyType::Code128, u"KORVO 128"},    {SymbologyType::Interleaved2of5, u"12345678"},
      {SymbologyType::DataMatrix, u"KORVO 128"}, {SymbologyType::QR, u"KORVO 128"},
      {SymbologyType::Pdf417, u"KORVO 128"},     {SymbologyType::Aztec, u"KORVO 128"}};
  for (const auto& [symbology, data] : cases) {
    GeneratorSettings settings = Settings(Text(data));
    settings.symbology = symbology;
    settings.unit = GraphicsUnit::Pixel;
    settings.SetX(4);
    settings.SetY(12);
    settings.SetBarHeight(60);
    settings.SetMargins({0, 0, 0, 0});
    settings.textPosition = TextPosition::None;
    settings.hasBorder = true;
    settings.SetBorderWidth(10);
    // With margins of 0 and a border of 10 pixels, only space that the generator adds by itself
    // can keep the symbol readable.
    const drawing::Bitmap grown = GenerateImage(settings);
    EXPECT_EQ(ReadAny(grown.Pixels()), ToUtf8(data));

    settings.autoResize = false;
    // The size that came out by itself has to be accepted as a fixed size, too, and two pixels
    // less in width have to be refused. Both ways of sizing therefore have to ask for the same
    // clear space.
    settings.SetImageWidth(grown.Width());
    settings.SetImageHeight(grown.Height());
    EXPECT_EQ(ReadAny(GenerateImage(settings).Pixels()), ToUtf8(data));
    settings.SetImageWidth(grown.Width() - 2);
    EXPECT_THROW(GenerateImage(settings), BarcodeException) << ToUtf8(data);
  }
}

TEST(Drawing, KeepsTheSupplementAwayFromTheSymbol) {
  GeneratorSettings settings = Settings(u"590123412345");
  settings.symbology = SymbologyType::EAN13;
  settings.supData = u"52495";
  settings.SetX(1);
  settings.textPosition = TextPosition::None;  // the supplement is as high as the symbol
  // The reading ends in 7, the check digit computed for the twelve digits given. Supplement bars
  // too near to the last guard bars would spoil it.
  EXPECT_EQ(ReadAny(GenerateImage(settings).Pixels()), "5901234123457");
}

// Nothing dark touches the edge of a picture that has no border.
TEST(Drawing, CutsOffNeitherAccentsNorDigits) {
  GeneratorSettings accents = Settings(u"12345");
  // The margins above and below are 0, so nothing but the room reserved for the text itself keeps
  // the accents inside the picture.
  accents.SetMargins({4, 4, 0, 0});
  accents.topTextBlock.text = u"\u00C9\u00C5 \u1EAE";
  accents.topTextBlock.visible = true;
  accents.topTextBlock.font = text::Font::FromFamily(u"DejaVu Sans", 0, 14);

  GeneratorSettings digits = Settings(u"400638133393");
  digits.symbology = SymbologyType::EAN13;
  digits.supData = u"52495";
  digits.unit = GraphicsUnit::Pixel;
  digits.SetX(1);
  digits.SetBarHeight(60);
  digits.SetMargins({10, 4, 1, 1});
  digits.textFont = text::Font::FromFamily(u"DejaVu Sans", 0, 14);

  const drawing::Bitmap caption = GenerateImage(accents), supplement = GenerateImage(digits);
  // Comparing with pure white also catches the faint grey rim of a letter that is cut off.
  for (int x = 0; x < caption.Width(); ++x) EXPECT_EQ(caption.GetPixel(x, 0), 0xFFFFFFFF) << x;
  for (int y = 0; y < supplement.Height(); ++y) {
    EXPECT_EQ(supplement.GetPixel(supplement.Width() - 1, y), 0xFFFFFFFF) << y;
  }
}

// The first row of a Data Matrix symbol and the one behind it: no letter has a stroke as long as
// its left edge.
std::pair<int, int> RowsOfModules(const drawing::Bitmap& image) {
  constexpr int kLongerThanLetters = 30;
  for (int x = 0; x < image.Width(); ++x) {
    for (int y = 0, top = 0; y < image.Height(); ++y) {
      // A light pixel moves the start of the run behind itself. With rows 10 to 45 dark, row 9
      // leaves top at 10, row 45 ends the run, and its 36 rows exceed 30, so the result is {10,
      // 46}.
      if (image.GetPixel(x, y) != 0xFF000000) top = y + 1;
      const bool isEnd = y + 1 == image.Height() || image.GetPixel(x, y + 1) != 0xFF000000;
      if (isEnd && y + 1 - top > kLongerThanLetters) return {top, y + 1};
    }
  }
  // Both numbers are 0 when no column has such a run, and the caller's check that bottom lies
  // behind top fails then.
  return {};
}

// Without any margin, letters with descenders above and accents below leave a module clear.
TEST(Drawing, KeepsTextsAwayFromModules) {
  GeneratorSettings settings = Settings(u"gjpqy 0123");
  settings.symbology = SymbologyType::DataMatrix;
  settings.unit = GraphicsUnit::Pixel;
  settings.SetX(3);
  settings.SetMargins({9, 9, 0, 0});
  settings.SetTextMargin(0);
  settings.topTextBlock.text = settings.bottomTextBlock.text = u"\u00C5gjpqy";
  // The number is used as two bits: 1 shows the caption above, 2 the one below, so 0 to 3 are all
  // four combinations.
  for (const int captions : {0, 1, 2, 3}) {
    settings.topTextBlock.visible = (captions & 1) != 0;
    settings.bottomTextBlock.visible = (captions & 2) != 0;
    for (const TextPosition position :
         {TextPosition::Above, TextPosition::Below, TextPosition::None}) {
      settings.textPosition = position;
      const drawing::Bitmap image = GenerateImage(settings);
      const auto [top, bottom] = RowsOfModules(image);
      ASSERT_GT(bottom, top);
      // Looks at the lowest byte only, which is enough for black, white and grey; the light rim of
      // a letter does not count as dark.
      const auto isDark = [&](int x, int y) { return (image.GetPixel(x, y) & 0xFF) < 128; };
      for (const auto& [edge, step] : {std::pair{top, -1}, {bottom - 1, 1}}) {
        // Three pixels are one module at X = 3. The walk goes outwards from the first and the last
        // row of the symbol and stops at the edge of the picture, where there is nothing left to
        // touch.
        for (int i = 1, y = edge + step; i <= 3 && y >= 0 && y < image.Height(); ++i, y += step) {
          for (int x = 0; x < image.Width(); ++x) {
            EXPECT_FALSE(isDark(x, edge) && isDark(x, y)) << captions << " " << x << " " << y;
          }
        }
      }
    }
  }
}

// Letters may be higher and deeper than the lines of the font that was asked for.
TEST(Drawing, LeavesRoomForTheLettersOfAllFonts) {
  const struct {
    TextView family, text;
  } cases[] = {{u"Nimbus Sans", u"Hxg"},
               {u"URW Gothic", u"\u00C5gj"},
               {u"Liberation Sans", u"\u0637\u0651\u064E \u062C\u0650"},
               {u"DejaVu Sans", u"\u0E1B\u0E49\u0E33\u0E0D\u0E39 \u1789\u17D2\u1787\u17D2\u179A"}};
  for (const auto& [family, text] : cases) {
    for (const float size : {8.0f, 13.0f, 24.0f}) {
      SCOPED_TRACE(ToUtf8(family) + " " + std::to_string(size) + " " + ToUtf8(text));
      GeneratorSettings settings = Settings(u"12345");
      settings.textPosition = TextPosition::None;
      settings.topTextBlock.visible = true;
      settings.topTextBlock.text = Text(text);
      settings.topTextBlock.font = text::Font::FromFamily(family, 0, size);
      // Red has 0 in its lowest byte, as black has, but is a different pixel. Letters and bars can
      // so be counted apart below.
      settings.topTextBlock.color = 0xFFFF0000;
      // Draws the caption with this margin and counts its dark pixels. If letters were cut off
      // without a margin, that picture would hold less ink than the one with room to spare, so
      // equal counts mean that nothing is lost.
      const auto countInk = [&](float margin) {
        settings.SetMargins({4, 4, margin, margin});
        settings.topTextBlock.margin = margin;
        const drawing::Bitmap image = GenerateImage(settings);
        int ink = 0;
        for (int y = 0; y < image.Height(); ++y) {
          int inRow = 0, bars = 0;
          for (int x = 0; x < image.Width(); ++x) {
            const uint32_t pixel = image.GetPixel(x, y);
            bars += pixel == 0xFF000000;
            inRow += pixel != 0xFF000000 && (pixel & 0xFF) < 128;
          }
          // A row may hold ink or bars but not both, otherwise letters reach into the symbol.
          EXPECT_TRUE(inRow == 0 || bars == 0) << y;
          ink += inRow;
        }
        return ink;
      };
      EXPECT_EQ(countInk(0), countInk(5));
    }
  }
}

TEST(Drawing, DrawsNoSupplementDigitsOverTheNumber) {
  GeneratorSettings settings = Settings(u"590123412345");
  settings.symbology = SymbologyType::EAN13;
  settings.SetResolution({300, 300});
  settings.unit = GraphicsUnit::Pixel;
  settings.SetX(1);  // so narrow that the number stands above the supplement, too
  settings.textPosition = TextPosition::Above;
  const auto textBand = [&](TextView supplement) {
    settings.supData = Text(supplement);
    const drawing::Bitmap image = GenerateImage(settings);
    const uint8_t* top = image.Pixels().Row(0);
    // Takes the bytes from the start of row 0 to the start of row 30, which relies on rows that
    // follow each other without a gap.
    return std::vector<uint8_t>(top, image.Pixels().Row(30));
  };
  // Both supplements are two digits long, so the pictures differ only in those digits and their
  // bars. Equal bands mean that neither got into the first 30 rows; a layout that begins the bars
  // higher up would break the comparison, too.
  EXPECT_EQ(textBand(u"11"), textBand(u"38"));
}

TEST(Drawing, GrowsUntilWordsStayWhole) {
  GeneratorSettings settings = Settings(u"12");
  settings.symbology = SymbologyType::DataMatrix;
  settings.topTextBlock.visible = true;
  settings.topTextBlock.text = u"x x";
  const drawing::Bitmap oneLine = GenerateImage(settings);
  // A single word has no place to break, so the picture has to become wider while the text stays
  // one line high.
  settings.topTextBlock.text = u"Undeliverable";
  const drawing::Bitmap grown = GenerateImage(settings);
  EXPECT_EQ(grown.Height(), oneLine.Height());
  EXPECT_GT(grown.Width(), oneLine.Width());
  // A web address is broken rather than drawn at any length.
  settings.topTextBlock.text = Text(200, u'x');
  EXPECT_EQ(GenerateImage(settings).Width(), oneLine.Width());
}

TEST(Drawing, RefusesWhatNobodyCanRead) {
  GeneratorSettings settings = Settings(u"12345678");
  // These backgrounds are too dark for black bars. Grey 0x0A is refused and grey 0x20 accepted
  // below, so the limit lies between them.
  for (const uint32_t color : {0xFF000000, 0xFF0A0A0A, 0xFF00008B}) {
    settings.backColor = color;
    EXPECT_THROW(GenerateImage(settings), BarcodeException) << color;
  }
  // The first two are black by their colour bytes and pass because of their alpha. The suffix u
  // gives the whole list one type; a plain 0x00000000 would be an int among unsigned numbers and
  // the list would not compile.
  for (const uint32_t color : {0x00000000u, 0x80000000u, 0xFF202020u, 0xFF008000u}) {
    settings.backColor = color;
    EXPECT_EQ(Read(GenerateImage(settings).Pixels()), "12345678") << color;
  }
  settings.backColor = 0xFFFFFFFF;
  settings.SetWideNarrowRatio(9);
  EXPECT_NO_THROW(GenerateImage(settings));  // no element of this symbology is just wide
  settings.symbology = S::Interleaved2of5;
  EXPECT_THROW(GenerateImage(settings), BarcodeException);
  // 5.5 is refused and 5.49 still read, so the bound itself is already outside the range.
  settings.SetWideNarrowRatio(5.5f);
  EXPECT_THROW(GenerateImage(settings), BarcodeException);
  settings.SetWideNarrowRatio(5.49f);
  EXPECT_EQ(ReadAny(GenerateImage(settings).Pixels()), "12345678");
}

TEST(Drawing, RefusesPicturesBeyondTheLimits) {
  // 30000 characters need more than 330000 modules. The encoder takes up to 32767 characters, so
  // it is the size of the picture that is refused here.
  GeneratorSettings settings = Settings(Text(30000, u'x'));
  EXPECT_THROW(GenerateImage(settings), BarcodeException);
  settings = Settings(u"12");
  // The number is finite, but a size in pixels computed from it fits into no int and has to be
  // refused before it is converted.
  settings.SetResolution({1e30f, 1e30f});
  EXPECT_THROW(GenerateImage(settings), BarcodeException);
}

// How wide the QR Code is in a picture of the asked size, below this caption.
int SymbolWidthBelow(TextView caption, float degrees) {
  GeneratorSettings settings = Settings(u"https://example.com/a");
  settings.symbology = SymbologyType::QR;
  settings.topTextBlock.visible = true;
  settings.topTextBlock.text = Text(caption);
  settings.SetRotate(degrees);
  settings.unit = GraphicsUnit::Pixel;
  // The sides are swapped for a quarter turn, so the caption has 400 pixels to run along in both
  // cases.
  const Size size = degrees == 0 ? Size{400, 180} : Size{180, 400};
  const auto pixels = GenerateRawPixels(settings, size);
  const auto readings = peers::ReadZxing(ToGray(pixels.data(), size.width, size.height));
  if (readings.size() != 1) return 0;
  // Corners 0 and 2 lie opposite each other, so their horizontal distance is the width of the
  // symbol even after a quarter turn.
  return std::abs(readings[0].corners[0].first - readings[0].corners[2].first);
}

TEST(Drawing, GivesTextsTheWholeWidthOfAnAskedSize) {
  for (const float degrees : {0.0f, 90.0f}) {
    const int width = SymbolWidthBelow(u"x", degrees);
    // A symbol that is not read has width 0. Without this bound two unreadable pictures would
    // count as equally wide.
    EXPECT_GE(width, 100);
    EXPECT_EQ(SymbolWidthBelow(u"Fragile, please handle with great care", degrees), width);
  }
}

// Nobody knows before how wide a module will be, so that no margin can be chosen for it.
TEST(Drawing, KeepsTheQuietZoneInAnAskedSize) {
  GeneratorSettings settings = Settings(u"Korvo 128");
  settings.unit = GraphicsUnit::Pixel;
  settings.textPosition = TextPosition::None;
  settings.SetMargins({0, 0, 0, 0});
  for (const int width : {200, 500, 1200}) {
    const auto pixels = GenerateRawPixels(settings, {width, 60});
    const peers::GrayPicture picture = ToGray(pixels.data(), width, 60);
    // Row 30 is the middle of the 60, away from the ends of the bars.
    const uint8_t* row = &picture.pixels[static_cast<size_t>(30) * width];
    const uint8_t* bar = std::find(row, row + width, 0);
    const auto module = (std::find(bar, row + width, 255) - bar) / 2;  // the first bar has two
    EXPECT_GE(bar - row, 10 * module) << width;
    // Ten clear modules on both sides make 154. The widths 200, 500 and 1200 give modules of 1, 3
    // and 7 pixels; the rest of the division goes into the space beside the symbol.
    EXPECT_EQ(module, width / 154);  // 134 and the quiet zones
  }
}

TEST(Drawing, FillsAnAskedSize) {
  // The fixed seed gives the same sizes and turns in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 60; ++i) {
    GeneratorSettings settings = Decorated(96);
    settings.unit = GraphicsUnit::Pixel;
    settings.SetBarHeight(30);
    settings.SetMargins({10, 10, 2, 2});
    settings.SetRotate(static_cast<float>(random() % 4 * 90));
    // Sides run from 300 to 1199. Braces evaluate from left to right, so the width always takes
    // the earlier random number.
    const Size size{static_cast<int>(300 + random() % 900), static_cast<int>(300 + random() % 900)};
    const std::vector<uint8_t> bytes = GenerateRawPixels(settings, size);
    ASSERT_EQ(bytes.size(), size_t{4} * size.width * size.height);
    raster::Pixels pixels(size.width, size.height);
    std::copy(bytes.begin(), bytes.end(), pixels.Row(0));
    EXPECT_EQ(Read(pixels), "Korvo 128") << size.width << " x " << size.height;
  }
  // 20 pixels cannot hold 134 modules, a picture of 0 by 0 holds nothing, and 100000 pixels are
  // refused for their number although the symbol would fit.
  EXPECT_THROW(GenerateRawPixels(Settings(u"Korvo 128"), {20, 20}), BarcodeException);
  EXPECT_THROW(GenerateRawPixels(Settings(u"Korvo 128"), {0, 0}), BarcodeException);
  EXPECT_THROW(GenerateRawPixels(Settings(u"Korvo 128"), {100000, 100}), BarcodeException);
}

}  // namespace
}  // namespace korvo::generator
