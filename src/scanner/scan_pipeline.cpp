#include "scanner/scan_pipeline.h"

#include <algorithm>
#include <string>
#include <utility>

#include "common/errors.h"
#include "scanner/context/failures.h"
#include "scanner/context/read_types.h"
#include "scanner/context/result_places.h"
#include "scanner/context/work_limit.h"
#include "scanner/exact_corners.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/display_grid.h"
#include "scanner/imaging/dots.h"
#include "scanner/imaging/plain_noise.h"
#include "scanner/imaging/streaks.h"
#include "scanner/linear_result_refiner.h"
#include "scanner/shapes/fine_areas.h"
#include "scanner/shapes/islands.h"

namespace korvo::scanner {
namespace {

// On a page with so many of them the rest is worth a closer look.
constexpr size_t kPageOfSymbols = 5;  // by sheets
// What stands by itself: in pixels; and how many may say nothing, one after the other. Pages of
// words take a tenth longer without that.
constexpr int kLeastSide = 24, kMostVain = 20;
// No reader looks harder at larger pictures than at the page itself.
constexpr int64_t kMostPixels = 1'000'000;

// What a scan does on any page is not counted, but it is where it looks a second time.
void CountSecondLook(const Rectangle& part) {
  constexpr int64_t kStepsForPixel = 20;  // by worst_pictures
  WorkLimit::Count(kStepsForPixel * part.width * part.height);
}

// Covers symbols that were read so clearly in a copy of the image that the image itself would add
// nothing.
void CoverClear(const DecodeResultList& results, ScanContext& image) {
  constexpr float kLeastModule = 5;
  for (const DecodeResult& result : results) {
    const bool isLinear = Contains(ReadTypeMask::kLinear, result.readType);
    if (!isLinear || result.module >= kLeastModule) image.Cover(result.points);
  }
}

int64_t PixelsOf(const ScanContext& context) { return std::ssize(context.Gray().Data()); }

int CountLines(const DecodeResultList& results) {
  int lines = 0;
  for (const DecodeResult& result : results) lines = std::max(lines, result.lineNumber + 1);
  return lines;
}

// Whether `known` tells the same, but of only a part of these bars: a piece of the image showed no
// more.
bool IsPieceOf(const DecodeResult& known, const DecodeResult& whole) {
  constexpr double kMostOff = 0.1;  // of their height
  return ReadTypeMask::IsOneDimensional(whole.readType) && known.readType == whole.readType &&
         known.Text() == whole.Text() && HeightOf(known) < (1 - kMostOff) * HeightOf(whole);
}

// Adds what is nowhere here.
void AddNew(DecodeResultList found, DecodeResultList& results) {
  const ResultMap map(results);
  const int lines = CountLines(results);
  for (DecodeResult& result : found) {
    bool isHere = false;
    for (const size_t i : map.Near(result, 0)) {
      if (!AreInOnePlace(results[i], result)) continue;
      isHere = true;
      if (IsPieceOf(results[i], result)) results[i].points = result.points;
    }
    if (isHere) continue;
    if (result.lineNumber >= 0) result.lineNumber += lines;
    results.push_back(std::move(result));
  }
}

}  // namespace

ScanPipeline::ScanPipeline(BarCodeReadType types, std::span<const Recognizer> recognizers) {
  for (const Recognizer& recognizer : recognizers) {
    if (Contains(recognizer.types, types)) recognition_.push_back(recognizer);
  }
  if (recognition_.empty()) {
    throw NotSupportedException("Reading " + std::string(NameOf(types)) + " is not supported.");
  }
}

void ScanPipeline::Process(ScanContext& context) const {
  Failures failures;
  if (auto clean = WithoutDisplayGrid(context.Gray())) context.SetGray(std::move(*clean));
  if (auto clean = WithoutStreaks(context.Gray())) context.SetGray(std::move(*clean));
  if (HasDots(context.Gray())) {
    RecognizeDots(context, failures);
  } else {
    RecognizeSizes(context, failures);
  }
  for (DecodeResult& result : context.Results()) MoveCornersToEdges(context.Gray(), result);
  if (context.Results().empty()) failures.Rethrow();
  LinearResultRefiner::OrientPatchCodes(context);
  LinearResultRefiner::Arrange(context);
}

void ScanPipeline::RecognizeSizes(ScanContext& page, Failures& failures) const {
  // Where more is fine, as on scanned pages, a copy would tell little.
  constexpr double kMostFine = 0.12;  // by photographs of offices
  const FineAreas fine = page.IsLarge() ? FindFineAreas(page.Gray()) : FineAreas{{}, 1};
  if (fine.share > kMostFine) {
    RecognizePage(page, failures);
    return RecognizeCopies(page, failures);
  }
  ScanContext half = page.Halve();
  RecognizeSizes(half, failures);
  for (const Rectangle& area : fine.areas) {
    ScanContext part = page.CutOut(area);
    CoverClear(half.ResultsIn(part), part);
    RecognizePage(part, failures);
    AddNew(part.ResultsIn(page), page.Results());
  }
  AddNew(half.ResultsIn(page), page.Results());
  LinearResultRefiner::Process(page, page.Gray());
}

void ScanPipeline::RecognizeCopies(ScanContext& page, Failures& failures) const {
  const int64_t pixels = PixelsOf(page) / 4;
  const auto isTooSmall = [&](const Recognizer& reader) { return pixels < reader.leastCopy; };
  if (std::ranges::all_of(recognition_, isTooSmall)) return;
  ScanContext half = page.Halve();
  half.LimitToQuarterOf(page);
  for (const DecodeResult& result : page.ResultsIn(half)) half.Cover(result.points);
  RecognizePage(half, failures, Readers::OfCopies);
  RecognizeCopies(half, failures);
  if (half.Results().empty()) return;
  AddNew(half.ResultsIn(page), page.Results());
  LinearResultRefiner::Process(page, page.Gray());
}

void ScanPipeline::RecognizePage(ScanContext& page, Failures& failures, Readers readers) const {
  if (IsPlainNoise(page.Gray(), readers == Readers::OfCopies)) return;
  page.Remember();
  Recognize(page, failures, readers);
  LinearResultRefiner::Process(page, page.Uncovered());
  if (readers == Readers::All && page.Results().size() >= kPageOfSymbols) {
    RecognizeApart(page, failures);
    LinearResultRefiner::Process(page, page.Uncovered());
  }
  page.Uncover();
}

void ScanPipeline::RecognizeDots(ScanContext& page, Failures& failures) const {
  // Pure black and white takes an eighth as bits.
  const auto isPure = [](uint8_t pixel) { return pixel == 0 || pixel == 255; };
  const bool arePure = std::ranges::all_of(page.Gray().Data(), isPure);
  const BitImage bits = arePure ? BitImage(page.Gray()) : BitImage();
  GrayImage mixedLittle = arePure ? GrayImage() : MixDots(page.Gray(), Mix::kLittle);
  page.SetGray(MixDots(page.Gray(), Mix::kWell));
  RecognizeSizes(page, failures);
  DecodeResultList known = std::exchange(page.Results(), {});
  page.SetGray(arePure ? MixDots(bits.ToGray(), Mix::kLittle) : std::move(mixedLittle));
  CoverClear(known, page);
  RecognizePage(page, failures);
  AddNew(std::move(known), page.Results());
}

void ScanPipeline::Recognize(ScanContext& context, Failures& failures, Readers readers) const {
  for (const Recognizer& recognizer : recognition_) {
    if (readers == Readers::OfCopies && PixelsOf(context) < recognizer.leastCopy) continue;
    const WorkLimit::Turn turn = context.BeginTurn();
    if (context.IsTimedOut()) break;
    const size_t known = context.Results().size();
    failures.Guard([&] { recognizer.process(context); });
    context.SaveMemory();
    if (recognizer.covers) context.CoverResults(known);
  }
}

void ScanPipeline::RecognizeApart(ScanContext& page, Failures& failures) const {
  const WorkLimit::Turn turn = page.BeginTurn();
  DecodeResultList& results = page.Results();
  const ResultMap map(results);
  const auto isRead = [&](const Rectangle& island) {
    return std::ranges::any_of(map.Near(island), [&](size_t i) {
      const PointD middle = MiddleOf(results[i]);
      return middle.x >= island.x && middle.x < island.Right() && middle.y >= island.y &&
             middle.y < island.Bottom();
    });
  };
  int vain = 0, places = CountLines(results);
  for (const Rectangle& island : FindIslands(page.Plain().Contrast())) {
    if (page.IsTimedOut() || vain == kMostVain) break;
    if (std::min(island.width, island.height) < kLeastSide) continue;
    if (int64_t{island.width} * island.height > kMostPixels || isRead(island)) continue;
    CountSecondLook(island);
    ScanContext part = page.CutOut(island);
    part.Remember();
    Recognize(part, failures);
    LinearResultRefiner::Process(part, part.Uncovered());
    vain = part.Results().empty() ? vain + 1 : 0;
    for (DecodeResult& result : part.ResultsIn(page)) {
      result.lineNumber = places;
      results.push_back(std::move(result));
    }
    ++places;
  }
}

}  // namespace korvo::scanner
