/*
 * Drives ScanPipeline with stub recognizers that add a fixed result, throw or spin, so selection
 * by type, order of results, failures, time limits and covering are checked without a real symbol.
 * Scan runs the stubs over a small white image and joins the texts found, so one string comparison
 * checks both what was read and in which order. The last two tests go without Scan: one compares
 * the pixels that stages see before and after a covering stage, the other runs a PluginComposite
 * whose middle plugin throws.
 */
#include "scanner/scan_pipeline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <new>

#include "scanner/context/failures.h"
#include "scanner/context/read_types.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

template <BarCodeReadType kType>
void Report(ScanContext& context) {
  context.Results().emplace_back(FromUtf8(NameOf(kType)), kType);
  context.Results().back().confidence = 100;
}
void Fail(ScanContext&) { throw ScanException("broken"); }
void RunOutOfMemory(ScanContext&) { throw std::bad_alloc(); }

std::string Scan(std::initializer_list<Recognizer> recognizers,
                 BarCodeReadType types = BarCodeReadType::AllSupportedTypes) {
  ScanContext context(GrayImage(8, 8, 255), types);
  ScanPipeline(types, recognizers).Process(context);
  std::string found;
  for (const DecodeResult& result : context.Results()) found += ToUtf8(result.Text()) + " ";
  return found;
}

TEST(ScanPipeline, RunsWhatWasAskedFor) {
  const std::initializer_list<Recognizer> all = {{ReadTypeMask::kLinear, Report<Code128>},
                                                 {ReadTypeMask::kDataMatrix, Report<DataMatrix>},
                                                 {QR, Report<QR>}};
  EXPECT_EQ(Scan(all), "Code128 DataMatrix QR ");
  // One shared type is enough to run a stage: PZN brings in the one registered for kLinear, while
  // DataMatrix stays out.
  EXPECT_EQ(Scan(all, PZN | QR), "Code128 QR ");
  // A request that matches no stage throws instead of giving an empty list.
  EXPECT_THROW(Scan(all, Aztec), NotSupportedException);
}

// In whatever order they were found.
TEST(ScanPipeline, TellsResultsInTheOrderThatCallersKnow) {
  const std::initializer_list<Recognizer> found = {
      {QR, Report<QR>},           {Aztec, Report<Aztec>},
      {OneCode, Report<OneCode>}, {DataMatrix, Report<DataMatrix>},
      {EAN13, Report<Code128>},   {EAN13, Report<EAN13>}};
  EXPECT_EQ(Scan(found), "Code128 EAN13 DataMatrix OneCode QR Aztec ");
  // The order depends on the request: DataMatrix precedes OneCode for all supported types but
  // follows it here. Code128 was not asked for and is still told, because its stage is registered
  // under EAN13.
  EXPECT_EQ(Scan(found, QR | Aztec | OneCode | DataMatrix | EAN13),
            "Code128 EAN13 OneCode DataMatrix QR Aztec ");
}

TEST(ScanPipeline, FailureOfOneRecognizerCostsOnlyItsOwnResults) {
  EXPECT_EQ(Scan({{QR, Fail}, {QR, Report<QR>}}), "QR ");
  // With no result at all the ScanException reaches the caller, even if another stage ended
  // normally. Running out of memory gets through although a QR was found before it.
  EXPECT_THROW(Scan({{QR, Fail}, {QR, [](ScanContext&) {}}}), ScanException);
  EXPECT_THROW(Scan({{QR, Report<QR>}, {QR, RunOutOfMemory}}), std::bad_alloc);
}

// What is read may take more than what is sought in vain, but no picture takes for ever.
TEST(ScanPipeline, LeavesTimeToOthersWhereAReaderWouldNeverEnd) {
  constexpr int64_t kSteps = 1'000'000;
  constexpr int kMany = 30;
  // Never forgives its steps, so only the time limit ends it.
  const ScanStage endless = [](ScanContext& context) {
    while (!context.IsTimedOut()) WorkLimit::Count(kSteps);
    Report<QR>(context);
  };
  // Needs all 30 rounds before it reports. Aztec would be missing if forgiven steps still counted
  // in full or if the time used up by the endless stage were charged to this one.
  const ScanStage readsMany = [](ScanContext& context) {
    int read = 0;
    for (; read < kMany && !context.IsTimedOut(); ++read) {
      WorkLimit::Count(kSteps);
      WorkLimit::Forgive();
    }
    if (read == kMany) Report<Aztec>(context);
  };
  // Forgives each round and would spin for ever if forgiving put off the limit without end.
  const ScanStage readsOn = [](ScanContext& context) {
    while (!context.IsTimedOut()) {
      WorkLimit::Count(kSteps);
      WorkLimit::Forgive();
    }
    Report<DataMatrix>(context);
  };
  // Two stages report QR, yet it is expected once.
  EXPECT_EQ(Scan({{QR, endless}, {Aztec, readsMany}, {DataMatrix, readsOn}, {QR, Report<QR>}}),
            "DataMatrix QR Aztec ");
}

TEST(ScanPipeline, CoversWhatOthersShallNotLookAt) {
  GrayImage image(80, 40, 255);
  for (int y = 0; y < 40; ++y) std::fill_n(image.Row(y), 40, uint8_t{0});
  const ScanStage read = [](ScanContext& context) {
    Report<QR>(context);
    context.Results().back().points = {{10, 10}, {30, 10}, {30, 30}, {10, 30}};
  };
  std::array<int, 3> before, behind;
  const auto lookAt = [](std::array<int, 3>& seen) {
    return [&seen](ScanContext& context) {
      // The same spot in three images: (20, 20) is (10, 10) at half size. The first stage asks for
      // all three, so covering must also show in copies made before it.
      seen = {context.Gray().GetPixel(20, 20), context.Halved().Image().GetPixel(10, 10),
              context.Plain().Threshold().GetPixel(20, 20)};
    };
  };
  // The left half is black and the result's square lies inside it. Without covering the last stage
  // still sees 0, with covering it sees 255.
  for (const int light : {0, 255}) {
    const std::initializer_list<Recognizer> all = {
        {.types = QR, .process = lookAt(before)},
        {.types = QR, .process = read, .covers = light != 0},
        {.types = QR, .process = lookAt(behind)}};
    ScanContext context(image);
    ScanPipeline(AllSupportedTypes, all).Process(context);
    EXPECT_THAT(before, testing::Each(0));
    EXPECT_THAT(behind, testing::Each(light));
  }
}

TEST(PluginComposite, SkipsAReaderThatFailsOnALine) {
  struct Plugin {
    int add;
    void Decode(int& sum) const {
      if (add == 0) throw IndexOutOfRangeException("no such run");
      sum += add;
    }
  };
  PluginComposite<Plugin> plugins;
  // The plugin with 0 throws before it changes the sum. Stopping there would leave 1; going on
  // gives 1 + 2 = 3.
  for (const int add : {1, 0, 2}) plugins.Add({add});
  int sum = 0;
  plugins.DecodeAll(sum);
  EXPECT_EQ(sum, 3);
}

}  // namespace
}  // namespace korvo::scanner
