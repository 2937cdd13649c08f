#include <gtest/gtest.h>

#include "drawing/graphics.h"
#include "generator/generate.h"
#include "tests/support/caller_settings.h"
#include "tests/support/rendered_picture.h"
#include "tests/support/zxing_peer.h"

// The whole road for two-dimensional symbologies: settings in, a picture out, and a scanner reads
// it.
namespace korvo::generator {
namespace {

std::shared_ptr<const drawing::Image> Logo(int width, int height) {
  auto logo = std::make_shared<drawing::Bitmap>(width, height);
  drawing::Graphics(*logo).Clear(0xFFFFFFFF);
  return logo;
}

TEST(MatrixPictures, AreReadAtEveryResolutionAndTurn) {
  const struct {
    SymbologyType symbology;
    TextView data;
    std::string_view reading;
  } cases[] = {
      {SymbologyType::QR, u"Korvo \u0416 2005", "Korvo \u0416 2005"},
      {SymbologyType::DataMatrix, u"Korvo 16022", "Korvo 16022"},
      {SymbologyType::GS1DataMatrix, u"(01)04012345123456", "0104012345123456"},
      {SymbologyType::Aztec, u"Korvo \u0416 24778", "Korvo \u0416 24778"},
      {SymbologyType::Pdf417, u"Korvo 15438", "Korvo 15438"},
      {SymbologyType::MacroPdf417, u"Korvo 15438", "Korvo 15438"},
  };
  int round = 0;
  for (const auto& c : cases) {
    for (const float dpi : {96, 203, 300, 600}) {
      GeneratorSettings settings = CallerSettings();
      settings.symbology = c.symbology;
      settings.SetData(Text(c.data));
      settings.SetResolution({dpi, dpi});
      settings.SetRotate(90 * static_cast<float>(round % 4));
      settings.hasBorder = round % 3 == 0;
      // The judge looks for a Data Matrix in the middle of the picture only.
      const bool isQr = c.symbology == SymbologyType::QR;
      settings.textPosition = isQr ? static_cast<TextPosition>(round % 3) : TextPosition::None;
      ++round;
      EXPECT_EQ(peers::ReadTexts(DecodePng(GeneratePng(settings))), c.reading)
          << c.reading << " " << dpi;
      settings.unit = GraphicsUnit::Pixel;
      const auto pixels = GenerateRawPixels(settings, {300, 300});
      EXPECT_EQ(peers::ReadTexts(ToGray(pixels.data(), 300, 300)), c.reading)
          << c.reading << " " << dpi;
    }
  }
}

// The lowest level does not correct the modules under a logo in small symbols. The longest text has
// room at that level only, in a symbol so large that it does.
TEST(MatrixPictures, QrCodesAreReadUnderALogo) {
  for (const size_t length : {1, 14, 15, 40, 300, 1300, 2331, 2953}) {
    for (const auto& logo : {Logo(50, 50), Logo(90, 60), Logo(30, 200)}) {
      GeneratorSettings settings = CallerSettings();
      settings.symbology = SymbologyType::QR;
      settings.x = 1;
      settings.SetData(Text(length, u'k'));
      settings.qrCodeLogoImage = logo;
      EXPECT_EQ(peers::ReadTexts(ToGray(GenerateImage(settings).Pixels())),
                std::string(length, 'k'));
    }
  }
}

}  // namespace
}  // namespace korvo::generator
