/*
 * Draws linear symbols as PNG files at four resolutions and compares what the reader finds with
 * the text that a scanner should report, added check digits and prefixes included. One counter
 * chooses the turn, the border, the texts and the background of each picture, so 20 symbologies
 * need 80 PNG files and not one for each combination. At 96 dots an inch the same settings go
 * through GenerateRawPixels as well.
 */
#include <gtest/gtest.h>

#include "generator/generate.h"
#include "tests/support/caller_settings.h"
#include "tests/support/rendered_picture.h"
#include "tests/support/zxing_peer.h"

// The whole road for every linear symbology: settings in, a picture out, and a scanner reads it.
namespace korvo::generator {
namespace {

using S = SymbologyType;

TEST(LinearPictures, AreReadAtEveryResolutionAndTurn) {
  const struct {
    S symbology;
    TextView data;
    std::string_view reading;
  } cases[] = {
      {S::Codabar, u"123-45", "A123-45A"},
      {S::Code39Standard, u"KORVO 39", "KORVO 39"},
      {S::Code93Standard, u"KORVO 93", "KORVO 93"},
      {S::Code93Extended, u"Korvo 93", "Korvo 93"},
      {S::Code128, u"Korvo 128", "Korvo 128"},
      {S::GS1Code128, u"(01)04012345123456", "0104012345123456"},
      {S::EAN128, u"(10)Korvo", "10Korvo"},
      {S::EAN8, u"1234567", "12345670"},
      {S::EAN13, u"590123412345", "5901234123457"},
      {S::EAN14, u"0401234512345", "0104012345123456"},
      {S::SSCC18, u"34012345000000000", "00340123450000000000"},
      {S::UPCA, u"03600029145", "036000291452"},
      {S::UPCE, u"123456", "01234565"},
      {S::ISBN, u"9783161484100", "9783161484100"},
      {S::Interleaved2of5, u"12345678", "12345678"},
      {S::ITF14, u"0401234512345", "04012345123456"},
      {S::OPC, u"123456789", "1234567897"},
      {S::PZN, u"27580899", "-27580899"},
      {S::VIN, u"1M8GDM9AXKP042788", "I1M8GDM9AXKP042788"},
      {S::SwissPostParcel, u"991234567890123456", "991234567890123456"},
  };
  int round = 0;
  for (const auto& c : cases) {
    for (const float dpi : {96, 203, 300, 600}) {
      // Every symbology meets every resolution; the other settings take turns.
      GeneratorSettings settings = CallerSettings();
      settings.symbology = c.symbology;
      settings.SetData(Text(c.data));
      settings.SetResolution({dpi, dpi});
      // Four rounds make one symbology, so round % 4 alone would tie each resolution to one turn.
      // Adding round / 4 shifts the turns by one for each symbology: 96 dots an inch come with 0
      // degrees in round 0 and with 90 in round 4.
      settings.SetRotate(90 * static_cast<float>((round + round / 4) % 4));
      // The border, the bearer bars and the text position all follow round % 3 and so change
      // together: a border is only ever drawn with bearer bars and text position 0.
      settings.hasBorder = round % 3 == 0;
      settings.itf14BearerBars = round % 3;
      settings.textPosition = static_cast<TextPosition>(round % 3);
      settings.topTextBlock.visible = settings.bottomTextBlock.visible = round % 5 < 2;
      settings.topTextBlock.text = settings.bottomTextBlock.text = u"Korvo";
      settings.backColor = round % 7 == 0 ? 0 : 0xFFFFFFFF;
      ++round;

      const std::string what = std::string(c.reading) + " at " + std::to_string(dpi) + " dpi, " +
                               std::to_string(settings.rotate) + " degrees";
      EXPECT_EQ(peers::ReadTexts(DecodePng(GeneratePng(settings))), c.reading) << what;

      // The raw picture has a fixed size of its own, so one resolution is enough for it. Turn,
      // border, texts and background stay as this round chose them; only the unit, the module
      // width and the margins are replaced.
      if (dpi != 96) continue;
      settings.unit = GraphicsUnit::Pixel;
      settings.x = 2;
      settings.margins = {20, 20, 5, 5};
      constexpr Size kSize{900, 900};
      const auto pixels = GenerateRawPixels(settings, kSize);
      EXPECT_EQ(peers::ReadTexts(ToGray(pixels.data(), kSize.width, kSize.height)), c.reading)
          << what;
    }
  }
}

}  // namespace
}  // namespace korvo::generator
