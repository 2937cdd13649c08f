#include "scanner/matrix/qr_reader.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <optional>

#include "scanner/context/failures.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/micro_qr_detector.h"
#include "scanner/matrix/qr_edge_refiner.h"
#include "scanner/matrix/qr_finder_clusterer.h"
#include "scanner/matrix/qr_finder_pattern_finder.h"

namespace korvo::scanner::QrReader {
namespace {

// How often a pass may fail to see a symbol between finder patterns, and to read one that it saw.
constexpr int kMostUnseen = 2000, kMostUnread = 60;

constexpr float kBeyondDoubt = 0.85f;
constexpr size_t kMostPaired = 12;  // finder patterns that a third one is imagined for

// Levels of GrayFilters::BlockThreshold: the second one is for coloured designs.
constexpr float kMiddle = 0.5f, kPaleInk = 0.65f;

constexpr int kLarge = 300;  // pixels a side
constexpr int64_t kMostEnlargedPixels = 4'000'000;

// What the grid shows. Where that cannot be read, its own edges may still move the grid to where it
// can: paper bends, and the corner without a finder pattern is only guessed.
std::optional<QrSymbol> DecodeSymbol(ModuleGrid grid, const GrayImage& image) {
  const GrayImage samples = grid.Sample(image);
  GrayImage modules = DecideModules(samples);
  auto content = QrDecoder::Decode(modules);
  for (const float shared : {0.12f, 0.2f}) {
    if (!content) content = QrDecoder::Decode(DecideModules(Sharpen(samples, shared)));
  }
  for (int round = 0; round < 5 && !content; ++round) {
    const float share = round < 2 ? grid.Fit(image, modules) : grid.Bend(image, modules);
    if (share < 0.6f) return std::nullopt;
    modules = DecideModules(grid.Sample(image));
    content = QrDecoder::Decode(modules);
  }
  if (!content) return std::nullopt;
  return QrSymbol{std::move(*content), grid.Corners()};
}

// One pass over an image.
class Pass {
 public:
  Pass(const GrayImage& image, float level, const std::function<bool()>& stop)
      : image_(image), stop_(stop), finders_(QrFinderClusterer::FindCandidates(image, level)) {}

  bool SawFinders() const { return !finders_.empty(); }
  std::vector<QrSymbol> TakeSymbols() { return std::move(symbols_); }

  void ReadQr() {
    DecodeCandidates(QrFinderPatternFinder::FindTriples(finders_));
    std::vector<FinderCandidate> left;
    std::ranges::copy_if(finders_, std::back_inserter(left),
                         [&](const auto& f) { return !IsUsed(f); });
    if (left.size() < 2) return;
    left.resize(std::min(left.size(), kMostPaired));
    DecodeCandidates(QrFinderPatternFinder::FindPairs(left));
  }

  void ReadMicroQr() {
    for (const FinderCandidate& finder : finders_) {
      if (stop_()) return;
      if (IsUsed(finder) || finder.round) continue;
      failures_.Guard([&] { DecodeMicroCandidate(finder); });
    }
  }

 private:
  void DecodeCandidates(std::vector<QrDetectorState> states) {
    int unseen = 0, unread = 0;
    for (QrDetectorState& state : states) {
      if (stop_() || unseen == kMostUnseen || unread == kMostUnread) return;
      if (IsUsed(state.a) || IsUsed(state.b) || IsUsed(state.c)) continue;
      Outcome outcome = Outcome::kUnread;
      failures_.Guard([&] { outcome = DecodeCandidate(state); });
      unseen += outcome == Outcome::kUnseen;
      unread += outcome == Outcome::kUnread;
    }
  }

  enum class Outcome { kUnseen, kUnread, kRead };

  Outcome DecodeCandidate(QrDetectorState& state) {
    const GrayImage& image = DarkOnLight(state.a);
    if (!QrFinderPatternFinder::EstimateCorners(state, image)) return Outcome::kUnseen;
    const auto fitted = QrEdgeRefiner::RefineState(state, image);
    if (!fitted) return Outcome::kUnseen;
    auto symbol = DecodeSymbol(fitted->grid, image);
    // What is a symbol beyond doubt but cannot be read will not be read as another one.
    if (symbol || fitted->share > kBeyondDoubt) {
      for (const auto* finder : {&state.a, &state.b, &state.c}) used_.push_back(finder->centre);
    }
    if (!symbol) return Outcome::kUnread;
    symbols_.push_back(std::move(*symbol));
    return Outcome::kRead;
  }

  void DecodeMicroCandidate(const FinderCandidate& finder) {
    const GrayImage& image = DarkOnLight(finder);
    for (const ModuleGrid& grid : MicroQrDetector::Detect(finder, image)) {
      auto symbol = DecodeSymbol(grid, image);
      if (!symbol) continue;
      symbols_.push_back(std::move(*symbol));
      return;
    }
  }

  bool IsUsed(const FinderCandidate& finder) const {
    return std::ranges::any_of(used_, [&](PointF p) {
      return std::hypot(p.x - finder.centre.x, p.y - finder.centre.y) <= 3;
    });
  }

  const GrayImage& DarkOnLight(const FinderCandidate& finder) {
    if (!finder.lightOnDark) return image_;
    if (inverted_.IsEmpty()) {
      inverted_ = image_;
      for (uint8_t& pixel : inverted_.Data()) pixel = 255 - pixel;
    }
    return inverted_;
  }

  const GrayImage& image_;
  GrayImage inverted_;
  const std::function<bool()>& stop_;
  std::vector<FinderCandidate> finders_;
  std::vector<PointF> used_;  // finder patterns whose symbol is known
  std::vector<QrSymbol> symbols_;
  Failures failures_;  // one candidate's, kept from the others
};

}  // namespace

std::vector<QrSymbol> ReadAll(const GrayImage& image, bool qr, bool micro,
                              const std::function<bool()>& stop) {
  bool sawFinders = false;
  // `scale` is that of the picture against the image.
  const auto read = [&](const GrayImage& picture, float scale, float level) {
    Pass pass(picture, level, stop);
    sawFinders |= pass.SawFinders();
    if (qr) pass.ReadQr();
    if (micro) pass.ReadMicroQr();
    auto symbols = pass.TakeSymbols();
    for (QrSymbol& symbol : symbols) {
      for (PointF& corner : symbol.corners) corner = {corner.x / scale, corner.y / scale};
    }
    return symbols;
  };
  auto symbols = read(image, 1, kMiddle);
  if (!symbols.empty()) return symbols;

  if (std::min(image.Width(), image.Height()) < kLarge) {
    symbols = read(image, 1, kPaleInk);
  } else {
    // Half as large, noise is half as strong, and fine texture gone.
    const GrayImage half = GrayImageOps::BlockMean(image, 2);
    symbols = read(half, 0.5f, kMiddle);
    if (symbols.empty()) symbols = read(half, 0.5f, kPaleInk);
  }
  const int64_t pixels = int64_t{4} * image.Width() * image.Height();
  if (symbols.empty() && sawFinders && pixels <= kMostEnlargedPixels) {
    symbols = read(GrayImageOps::ResizeBilinear(image, 2 * image.Width(), 2 * image.Height()), 2,
                   kMiddle);
  }
  return symbols;
}

double SymbolAngle(PointF from, PointF to) {
  const double dx = to.x - from.x, dy = to.y - from.y;
  const double angle = std::abs(std::atan2(dy, dx)) * 180 / std::numbers::pi;
  return angle > 5 && dy >= 0 ? 360 - angle : angle;
}

}  // namespace korvo::scanner::QrReader
