#include "scanner/scan_pipeline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <new>
#include <random>
#include <thread>

#include "scanner/context/failures.h"
#include "scanner/context/read_types.h"
#include "scanner/preprocessing_stages.h"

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

std::string Scan(std::initializer_list<Recognizer> recognizers, const ScanSettings& settings = {}) {
  ScanContext context(GrayImage(8, 8, 255), settings);
  ScanPipeline(settings, recognizers).Process(context);
  std::string found;
  for (const DecodeResult& result : context.Results()) found += ToUtf8(result.Text()) + " ";
  return found;
}

TEST(ScanPipeline, RunsWhatWasAskedFor) {
  const std::initializer_list<Recognizer> all = {{ReadTypeMask::kLinear, Report<Code128>, true},
                                                 {ReadTypeMask::kDataMatrix, Report<DataMatrix>},
                                                 {QR, Report<QR>}};
  EXPECT_EQ(Scan(all), "Code128 DataMatrix QR ");
  EXPECT_EQ(Scan(all, {.readTypes = PZN | QR}), "Code128 QR ");
  EXPECT_EQ(Scan(all, {.pipelineKind = PipelineKind::Fast}), "DataMatrix QR ");
  EXPECT_THROW(Scan(all, {.readTypes = Aztec}), NotSupportedException);
}

// In whatever order they were found.
TEST(ScanPipeline, TellsResultsInTheOrderThatCallersKnow) {
  const std::initializer_list<Recognizer> found = {
      {QR, Report<QR>},           {Aztec, Report<Aztec>},
      {OneCode, Report<OneCode>}, {DataMatrix, Report<DataMatrix>},
      {EAN13, Report<Code128>},   {EAN13, Report<EAN13>}};
  EXPECT_EQ(Scan(found), "Code128 EAN13 DataMatrix OneCode QR Aztec ");
  EXPECT_EQ(Scan(found, {.readTypes = QR | Aztec | OneCode | DataMatrix | EAN13}),
            "Code128 EAN13 OneCode DataMatrix QR Aztec ");
}

TEST(ScanPipeline, FailureOfOneRecognizerCostsOnlyItsOwnResults) {
  EXPECT_EQ(Scan({{QR, Fail}, {QR, Report<QR>}}), "QR ");
  EXPECT_THROW(Scan({{QR, Fail}, {QR, [](ScanContext&) {}}}), ScanException);
  EXPECT_THROW(Scan({{QR, Report<QR>}, {QR, RunOutOfMemory}}), std::bad_alloc);
}

TEST(ScanPipeline, KeepsWhatWasReadBeforeTheTimeWasUp) {
  const ScanStage slow = [](ScanContext& context) {
    Report<QR>(context);
    while (!context.IsTimedOut()) std::this_thread::yield();
  };
  EXPECT_EQ(Scan({{QR, slow}, {QR, Report<QR>}}, {.timeoutMs = 5}), "QR ");
}

TEST(ScanPipeline, CoversWhatOthersShallNotLookAt) {
  GrayImage image(80, 40, 255);
  for (int y = 0; y < 40; ++y) std::fill_n(image.Row(y), 40, uint8_t{0});
  const auto look = [](ScanContext& context) {
    return std::array<int, 3>{context.PixelAt(20, 20), context.Halved().Image().GetPixel(10, 10),
                              context.Plain().Threshold().GetPixel(20, 20)};
  };
  const ScanStage read = [](ScanContext& context) {
    Report<QR>(context);
    context.Results().back().points = {{10, 10}, {30, 10}, {30, 30}, {10, 30}};
  };
  for (const int light : {0, 255}) {
    ScanContext context(image);
    EXPECT_THAT(look(context), testing::Each(0));
    const Recognizer recognizer{.types = QR, .process = read, .covers = light != 0};
    ScanPipeline({}, {&recognizer, 1}).Process(context);
    EXPECT_THAT(look(context), testing::Each(light));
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
  for (const int add : {1, 0, 2}) plugins.Add({add});
  int sum = 0;
  plugins.DecodeAll(sum);
  EXPECT_EQ(sum, 3);
}

TEST(ScanContext, ThresholdsAndInterpolatesWithWhiteOutside) {
  const ScanContext context(GrayImage({0, 100, 200, 50}, 2));
  EXPECT_EQ(context.PixelAt(-1, 0), 255);
  EXPECT_FLOAT_EQ(context.Bilinear(1, 0.75f), (0 + 100) / 2.f * 0.75f + (200 + 50) / 2.f * 0.25f);
  EXPECT_EQ(context.Bilinear(1.5f, 1.5f), 50);
  EXPECT_EQ(context.RegionThreshold({0, 0, 2, 2}), 101);
  EXPECT_EQ(context.RegionThreshold({-9, 0, 2000000000, 2000000000}), 101);
  EXPECT_EQ(context.RegionThreshold({1, 1, 1, 1}), 2);
  EXPECT_EQ(ScanContext::SampleThreshold(std::vector<uint8_t>{9, 9, 80}), 10);
}

raster::Pixels Picture(int width, std::initializer_list<std::array<uint8_t, 4>> colors) {
  raster::Pixels pixels(width, static_cast<int>(colors.size()) / width);
  int i = 0;
  for (const auto& color : colors) {
    std::memcpy(pixels.Row(i / width) + i % width * 4, color.data(), 4);
    ++i;
  }
  return pixels;
}

TEST(PixelReaderStage, SeesPremultipliedColoursOnWhitePaper) {
  const raster::Pixels pixels = Picture(
      5, {{10, 20, 30, 255}, {0, 0, 0, 0}, {0, 0, 0, 128}, {255, 255, 255, 255}, {64, 64, 64, 64}});
  EXPECT_EQ(PixelReaderStage::Read(pixels), GrayImage({20, 255, 127, 255, 255}, 5));
  EXPECT_EQ(PixelReaderStage::Read(pixels, true), GrayImage({235, 0, 128, 0, 0}, 5));
}

TEST(ScanImage, TurnsClockwise) {
  const auto gray = [](uint8_t value) { return std::array<uint8_t, 4>{value, value, value, 255}; };
  const struct {
    int degrees, width;
    std::vector<uint8_t> pixels;
  } cases[] = {{0, 3, {1, 2, 3, 4, 5, 6}},
               {90, 2, {4, 1, 5, 2, 6, 3}},
               {180, 3, {6, 5, 4, 3, 2, 1}},
               {270, 2, {3, 6, 2, 5, 1, 4}}};
  for (const auto& c : cases) {
    ScanImage image{Picture(3, {gray(1), gray(2), gray(3), gray(4), gray(5), gray(6)}), 100, 200};
    image.Rotate(c.degrees);
    EXPECT_EQ(PixelReaderStage::Read(image.pixels), GrayImage(c.pixels, c.width)) << c.degrees;
    EXPECT_EQ(image.horizontalResolution, c.width == 3 ? 100 : 200);
  }
  EXPECT_THROW(ScanImage().Rotate(360), ArgumentException);
}

TEST(MedianFilterStage, AgreesWithSorting) {
  std::mt19937 random(5);
  GrayImage image(23, 11);
  for (uint8_t& pixel : image.Data()) pixel = static_cast<uint8_t>(random());
  for (const int window : {1, 3, 5, 31}) {
    const GrayImage filtered = MedianFilterStage::Filter(image, window);
    for (int y = 0; y < image.Height(); ++y) {
      for (int x = 0; x < image.Width(); ++x) {
        std::vector<uint8_t> values;
        for (int i = 0; i < window * window; ++i) {
          values.push_back(image.Row(std::clamp(
              y + i / window - window / 2, 0, 10))[std::clamp(x + i % window - window / 2, 0, 22)]);
        }
        std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
        ASSERT_EQ(filtered.Row(y)[x], values[values.size() / 2]) << window << ": " << x << "," << y;
      }
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
