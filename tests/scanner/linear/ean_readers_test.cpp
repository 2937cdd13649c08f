/*
 * Draws random EAN-8, UPC-A and UPC-E symbols, wears most of them a little and scans each twice:
 * for its own type alone and for all supported types. Both scans have to describe the same
 * results. One generator supplies digits, sizes and wear in turn, so an added or dropped draw
 * changes all symbols after it.
 */
#include <gtest/gtest.h>

#include <random>

#include "scanner/scan_pipeline.h"
#include "tests/peers/wear.h"
#include "tests/peers/zint_peer.h"
#include "tests/scanner/linear/read_picture.h"

// EAN, UPC, their add-ons and the numbers they carry, as zint draws them.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr int kZintEan = 13, kZintUpca = 34, kZintUpce = 37;

std::string Digits(std::mt19937& random, int count) {
  std::string digits(count, '0');
  for (char& digit : digits) digit = static_cast<char>('0' + random() % 10);
  return digits;
}

// Number system and six digits. Zeros before those that were left out have a shorter form.
std::string UpceNumber(std::mt19937& random) {
  std::string number = std::to_string(random() % 2) + Digits(random, 6);
  const int last = number[6] - '0';
  // A last digit of 3, 4 or 5 and above requires the digit at index 3, 4 or 5 to be large enough.
  // For 0123453 it is the one at index 3, which becomes 3 to 9.
  if (last > 2) number[std::min(last, 5)] = static_cast<char>('3' + random() % 7);
  return number;
}

// All that a whole scan finds.
std::string Scan(const peers::GrayPicture& picture, BarCodeReadType types,
                 CheckMode checkMode = CheckMode::Required) {
  ScanContext context(GrayImage(picture.pixels, picture.width),
                      {.readTypes = types, .checkMode = checkMode});
  // Process leaves its results in the context, so they are read from there afterwards.
  ScanPipeline(context.Settings()).Process(context);
  return Describe(context.Results());
}

peers::GrayPicture Wear(const peers::GrayPicture& picture, std::mt19937& random) {
  switch (random() % 5) {
    case 0:
      return peers::Turn(picture, random() % 360);
    case 1:
      return peers::Blur(picture, 0.8);
    case 2:
      return peers::AddNoise(picture, 20, random());
    case 3:
      return peers::Shade(picture, 0.4);
    default:
      return picture;
  }
}

TEST(EanReaders, ReadWornSymbolsAloneAndWithAllTypes) {
  std::mt19937 random(7);
  for (int i = 0; i < 150; ++i) {
    const int kind = i % 3;
    // The check digit is left out of these: 7 digits make an EAN-8 and 11 a UPC-A. A UPC-E has its
    // number system and six digits.
    const std::string digits = kind == 2 ? UpceNumber(random) : Digits(random, kind == 0 ? 7 : 11);
    const int zint = kind == 0 ? kZintEan : kind == 1 ? kZintUpca : kZintUpce;
    const BarCodeReadType type = kind == 0 ? EAN8 : kind == 1 ? UPCA : UPCE;
    const auto drawn = peers::DrawZint({.symbology = zint, .height = 40}, digits, 1.8 + random() % 40 / 10.0);
    const auto picture = Wear(drawn, random);
    const std::string alone = Scan(picture, type), all = Scan(picture, AllSupportedTypes);
    EXPECT_EQ(alone, all) << digits;
    // Only the start is compared, so what follows the bar is left open here. An extra result that
    // one scan alone finds fails the comparison above.
    EXPECT_TRUE(alone.starts_with(std::string(NameOf(type)) + " " + digits + "|")) << digits << alone;
  }
}

}  // namespace
}  // namespace korvo::scanner
