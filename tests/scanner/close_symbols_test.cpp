#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <string>

#include "common/text.h"
#include "scanner/scan_pipeline.h"
#include "scanner/stacked/stacked_recognizer.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// As close together as their quiet zones allow, and more than a page of one kind usually has.
TEST(CloseSymbols, AreAllRead) {
  const struct {
    const char* name;
    int zint, gap, module, count;  // gap: modules between two of them
    double degrees = 0;
  } kCases[] = {
      {"QR Code", 58, 2, 2, 300},
      {"Micro QR Code", 97, 2, 2, 100},
      {"PDF417", 55, 2, 2, 100},
      {"MicroPDF417", 84, 1, 2, 200},
      {"turned MicroPDF417", 84, 1, 3, 100, 30},
      {"Data Matrix", 71, 1, 2, 600},
  };
  for (const auto& c : kCases) {
    constexpr int kColumns = 20;
    std::set<std::string> texts, read;
    GrayPicture page;
    for (int i = 0; i < c.count; ++i) {
      const std::string text = std::to_string(1000000 + 7919 * i);
      texts.insert(text);
      const GrayPicture symbol = peers::DrawZint({.symbology = c.zint}, text, c.module, 0);
      const int gap = c.gap * c.module, width = symbol.width + gap, height = symbol.height + gap;
      if (i == 0) {
        page = GrayPicture(kColumns * width + 20, c.count / kColumns * height + 20);
      }
      peers::Paste(page, symbol, i % kColumns * width + 10, i / kColumns * height + 10);
    }
    if (c.degrees != 0) page = peers::Turn(page, c.degrees);
    ScanContext context(GrayImage(page.pixels, page.width),
                        BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR);
    ScanPipeline(context.ReadTypeMask()).Process(context);
    for (const DecodeResult& result : context.Results()) read.insert(ToUtf8(result.Text()));
    EXPECT_EQ(read, texts) << c.name;
  }
}

// A part of the high one's size would reach beyond the low one.
TEST(CloseSymbols, AreReadRightBelowMuchHigherOnes) {
  const GrayPicture high =
      peers::DrawZint({.symbology = 55, .option2 = 2}, std::string(150, 'x'), 2, 0);
  const GrayPicture low = peers::DrawZint({.symbology = 18, .height = 6}, "A06505B", 1, 0);
  GrayPicture page(high.width + 20, high.height + low.height + 30);
  peers::Paste(page, high, 10, 10);
  peers::Paste(page, low, 30, 20 + high.height);
  ScanContext context(GrayImage(page.pixels, page.width));
  ScanPipeline(context.ReadTypeMask()).Process(context);
  EXPECT_EQ(context.Results().size(), 2);
}

// A page of `count` times `count` symbols, of each of which one module in so many is wrong.
GrayPicture PaveWithPdf417(int count, int wrongOneIn) {
  constexpr int kModule = 2;
  const GrayPicture symbol = peers::DrawZint({.symbology = 55, .height = 16}, "Korvo", kModule, 0);
  const int width = symbol.width + 20, height = symbol.height + 4;
  GrayPicture page(count * width, count * height);
  std::mt19937 random(1);
  for (int i = 0; i < count * count; ++i) {
    GrayPicture damaged = symbol;
    for (int y = 0; y < symbol.height; y += kModule) {
      for (int x = 0; x < symbol.width; x += kModule) {
        if (wrongOneIn == 0 || random() % wrongOneIn != 0) continue;
        const uint8_t other = 255 - symbol.At(x, y);
        peers::Paste(damaged, GrayPicture(kModule, kModule, other), x, y);
      }
    }
    peers::Paste(page, damaged, i % count * width, i / count * height);
  }
  return page;
}

// What was read is covered before others look beside it: no lighter than the paper, which would
// seem to be ink.
TEST(CloseSymbols, AreReadOnGreyPaper) {
  for (const int grey : {255, 200, 140}) {
    const GrayPicture matrix = peers::DrawZint({.symbology = 71}, "A Data Matrix symbol", 6, 1);
    const GrayPicture bars = peers::DrawZint({.symbology = 40}, "12345678901", 4, 3);
    GrayPicture page(bars.width + matrix.width, bars.height + matrix.height + 60);
    peers::Paste(page, bars, matrix.width / 2, 30);
    peers::Paste(page, matrix, 10, 10 + bars.height);
    ScanContext context(GrayImage(peers::Recolor(page, 0, grey).pixels, page.width));
    ScanPipeline(context.ReadTypeMask()).Process(context);
    EXPECT_EQ(context.Results().size(), 2) << grey;
  }
}

// No time-out is set: whether they cost enough does not depend on the machine.
TEST(CloseSymbols, CostNoMoreThanTheirPageIsWorth) {
  const auto costsTooMuch = [](const GrayPicture& page) {
    ScanContext context(GrayImage(page.pixels, page.width), BarCodeReadType::Pdf417);
    const auto turn = context.BeginTurn();
    StackedRecognizer::Process(context);
    return context.IsTimedOut();
  };
  EXPECT_FALSE(costsTooMuch(PaveWithPdf417(16, 0)));
  EXPECT_TRUE(costsTooMuch(PaveWithPdf417(16, 12)));
}

}  // namespace
}  // namespace korvo::scanner
