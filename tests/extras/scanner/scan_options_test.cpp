/*
 * Tests the options a caller can put around a scan: a reduced set of recognizers, a time limit,
 * and two ways of cleaning up the text afterwards. Symbols are drawn by Zint and read back through
 * the pipeline, so the expected text is known from what was drawn.
 */
#include "extras/scanner/scan_options.h"

#include <gtest/gtest.h>

#include <thread>

#include "scanner/scan_pipeline.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr int kCode128 = 20, kAustraliaPost = 63, kDataMatrix = 71;
constexpr int kGs1Mode = 2;

TEST(QuickRecognizers, ReadNoLinearSymbols) {
  peers::GrayPicture page(400, 300);
  peers::Paste(page, peers::DrawZint({.symbology = kCode128}, "linear", 2), 20, 20);
  peers::Paste(page, peers::DrawZint({.symbology = kDataMatrix}, "matrix", 4), 20, 180);
  // A full scan must read both symbols first, or the missing linear one below would prove nothing.
  EXPECT_EQ(ScanPicture(page).size(), 2);
  ScanContext context(GrayImage(page.pixels, page.width));
  ScanPipeline(context.ReadTypeMask(), QuickRecognizers()).Process(context);
  EXPECT_EQ(Describe(context.Results()), "DataMatrix matrix|\n");
}

TEST(StopAfter, KeepsWhatWasReadBeforeTheTimeWasUp) {
  using std::chrono::milliseconds;
  // Static, so the lambda can use it without capturing it.
  static constexpr milliseconds kTime(20);
  const Recognizer slow{QR, [](ScanContext& context) {
                          context.Results().emplace_back(u"slow", QR);
                          // The result is added before the sleep of 40 ms, twice the limit. The
                          // recognizer is allowed to finish and its result stays, but the next one
                          // is no longer started.
                          std::this_thread::sleep_for(2 * kTime);
                        }};
  const Recognizer late{QR,
                        [](ScanContext& context) { context.Results().emplace_back(u"late", QR); }};
  ScanContext context(GrayImage(8, 8, 255));
  ScanPipeline(context.ReadTypeMask(), StopAfter(kTime, std::array{slow, late})).Process(context);
  EXPECT_EQ(Describe(context.Results()), "QR slow|\n");
}

TEST(DropFunctionCharacters, LeavesTheDataAlone) {
  // Field 10 has a variable length, so a separator must follow ABC in the symbol; the brackets are
  // only input notation and are not encoded.
  constexpr const char* kText = "[01]04012345123456[10]ABC[21]7";
  const std::pair<int, BarCodeReadType> symbologies[] = {{16, Code128}, {kDataMatrix, DataMatrix}};
  for (const auto& [zint, type] : symbologies) {
    const auto picture = peers::DrawZint({.symbology = zint, .inputMode = kGs1Mode}, kText, 3);
    DecodeResultList results = ScanPicture(picture, type);
    DropFunctionCharacters(results);
    // Stops here when nothing was read, since the next line takes the first element.
    ASSERT_EQ(results.size(), 1);
    EXPECT_EQ(results[0].Text(), u"010401234512345610ABC217");
  }
}

TEST(CustomerInformation, IsWhatZintDrew) {
  const struct {
    const char* drawn;
    CustomerInformation kind;
    const char* told;
  } cases[] = {
      {"39549554", CustomerInformation::Characters, "1139549554"},
      {"39549554Ab #9", CustomerInformation::Characters, "5939549554Ab #9"},
      {"39549554AAA BBB CC", CustomerInformation::Characters, "6239549554AAA BBB CC"},
      {"3954955412345678", CustomerInformation::Digits, "593954955412345678"},
      {"39549554123456789012345", CustomerInformation::Digits, "6239549554123456789012345"},
  };
  for (const auto& [drawn, kind, told] : cases) {
    const auto picture = peers::DrawZint({.symbology = kAustraliaPost}, drawn, 3);
    const DecodeResultList results = ScanPicture(picture, AustraliaPost);
    ASSERT_EQ(results.size(), 1) << drawn;
    const auto text = DecodeCustomerInformation(results[0].Text(), kind);
    // The word "nothing" stands in for an empty optional, so a failed decoding shows up in the
    // message instead of being dereferenced.
    EXPECT_EQ(text ? ToUtf8(*text) : "nothing", told);
  }
  // The remaining 31313 does not decode as digits, and the whole call returns nothing rather than
  // a partial text.
  EXPECT_FALSE(DecodeCustomerInformation(u"593954955431313", CustomerInformation::Digits));
}

}  // namespace
}  // namespace korvo::scanner
