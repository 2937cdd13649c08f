#include "scanner/postal/postal_recognizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <numbers>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/postal/bar_row.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// Rows that turned out to be no code, until the image counts as a texture.
constexpr int kMostAttempts = 20000;
constexpr int kSidePerSpacing = 3500;

// Whether each bar is a long one at this end. Nothing where the bars are of all lengths, as those
// of textures are.
std::optional<std::vector<bool>> HeightClasses(const BarRow::End& end) {
  constexpr float kLeastGap = 0.35f;  // of the whole range
  std::vector<float> inks = end.ink;
  std::ranges::sort(inks);
  float gap = 0, middle = 0;
  for (size_t i = 1; i < inks.size(); ++i) {
    if (inks[i] - inks[i - 1] <= gap) continue;
    gap = inks[i] - inks[i - 1];
    middle = (inks[i] + inks[i - 1]) / 2;
  }
  if (gap < kLeastGap * (inks.back() - inks.front())) return std::nullopt;
  std::vector<bool> isLong;
  for (const float ink : end.ink) isLong.push_back(ink > middle);
  return isLong;
}

// What one row says, if it is a code that the scan asks for.
class RowReader {
 public:
  RowReader(const ScanSettings& settings, const BarRow& row) : settings_(settings), row_(row) {}

  std::optional<DecodeResult> Read() const {
    if (row_.up.varies && row_.down.varies) return ReadFourStates();
    if (row_.up.varies || row_.down.varies) return ReadTwoHeights();
    return std::nullopt;
  }

 private:
  std::optional<DecodeResult> ReadFourStates() const {
    const auto rises = HeightClasses(row_.up), descends = HeightClasses(row_.down);
    if (!rises || !descends) return std::nullopt;
    std::string bars;
    for (size_t i = 0; i < row_.Size(); ++i) {
      bars += (*rises)[i] ? ((*descends)[i] ? 'F' : 'A') : ((*descends)[i] ? 'D' : 'T');
    }
    if (auto result = ReadOneCode(bars)) return result;
    if (auto result = ReadAustraliaPost(bars)) return result;
    return ReadRm4scc(bars);
  }

  std::optional<DecodeResult> ReadTwoHeights() const {
    const auto isTall = HeightClasses(row_.up.varies ? row_.up : row_.down);
    if (!isTall) return std::nullopt;
    std::string bars;
    for (const bool tall : *isTall) bars += tall ? 'H' : 'L';
    // The right way up, all bars stand on one line.
    if (row_.down.varies) std::ranges::reverse(bars);
    if (auto result = ReadPostnet(bars)) return result;
    return ReadPlanet(bars);
  }

  std::optional<DecodeResult> ReadOneCode(std::string_view bars) const {
    if (!Wants(BarCodeReadType::OneCode)) return std::nullopt;
    return Report(IntelligentMailDecoder::DecodeOriented(bars), BarCodeReadType::OneCode);
  }

  std::optional<DecodeResult> ReadAustraliaPost(std::string_view bars) const {
    if (!Wants(BarCodeReadType::AustraliaPost)) return std::nullopt;
    return Report(FourStateCustomerDecoder::DecodeOriented(bars, settings_.postalCustomerMode),
                  BarCodeReadType::AustraliaPost);
  }

  std::optional<DecodeResult> ReadRm4scc(std::string_view bars) const {
    if (!Wants(BarCodeReadType::RM4SCC)) return std::nullopt;
    return Report(FourStateGroups::DecodeOriented(bars, settings_.checkMode),
                  BarCodeReadType::RM4SCC);
  }

  std::optional<DecodeResult> ReadPostnet(std::string_view bars) const {
    if (!Wants(BarCodeReadType::Postnet)) return std::nullopt;
    return Report(PostnetDigitTables::Decode(bars, false, settings_.checkMode),
                  BarCodeReadType::Postnet);
  }

  std::optional<DecodeResult> ReadPlanet(std::string_view bars) const {
    if (!Wants(BarCodeReadType::Planet)) return std::nullopt;
    return Report(PostnetDigitTables::Decode(bars, true, settings_.checkMode),
                  BarCodeReadType::Planet);
  }

  bool Wants(BarCodeReadType type) const { return Contains(settings_.readTypes, type); }

  std::optional<DecodeResult> Report(const std::optional<PostalText>& text,
                                     BarCodeReadType type) const {
    if (!text) return std::nullopt;
    DecodeResult result(text->text, type);
    result.checkText = text->checkText;
    result.points.assign(row_.corners.begin(), row_.corners.end());
    double angle = row_.angle;
    // Bars of two heights tell it themselves.
    const bool isUpsideDown = row_.up.varies ? text->isUpsideDown : true;
    if (isUpsideDown) {
      std::rotate(result.points.begin(), result.points.begin() + 2, result.points.end());
      angle += 180;
    }
    result.angle = static_cast<float>(angle < 0 ? angle + 360 : angle);
    result.confidence = static_cast<float>(row_.regularity);
    return result;
  }

  const ScanSettings& settings_;
  const BarRow& row_;
};

// All rows of bars of one image that are codes.
class PostalScanEngine {
 public:
  explicit PostalScanEngine(ScanContext& context) : context_(context) {}

  DecodeResultList Read() {
    // Large bars are found and read more easily in a small picture: it has less noise and blur.
    const View views[] = {{context_.Plain(), 1, 2}, {context_.Halved(), 2, 4}};
    // Upright letters first. Other angles are rare and cost more: all of them only where nothing
    // was read yet, else those of the codes that were.
    constexpr double kUpright[] = {0, 90}, kOthers[] = {45, 135, 22.5, 67.5, 112.5, 157.5};
    for (const double degrees : kUpright) {
      for (const View& view : views) ReadLines(view, degrees, 0);
    }
    std::vector<double> angles = AnglesOfResults();
    if (results_.empty() && context_.Results().empty()) {
      angles.assign(std::begin(kOthers), std::end(kOthers));
    }
    for (const double degrees : angles) {
      for (const View& view : views) ReadLines(view, degrees, 2);
    }
    return std::move(results_);
  }

 private:
  struct View {
    View(const ImageView& view, int pixelSize, int pitch)
        : image(view.Image()), finder(view, pitch), scale(pixelSize), leastPitch(pitch) {}

    const GrayImage& image;
    const BarRowFinder finder;
    const int scale;       // the context's image is so many times as large
    const int leastPitch;  // from bar to bar
  };

  // How the other codes of the image stand, unless upright, and what is at right angles to them.
  std::vector<double> AnglesOfResults() const {
    constexpr double kNear = 8;
    std::vector<double> angles;
    for (const DecodeResult& result : context_.Results()) {
      if (result.points.size() < 2) continue;
      const Point a = result.points[0], b = result.points[1];
      const double angle = std::atan2(b.y - a.y, b.x - a.x) * 180 / std::numbers::pi;
      const double turned = std::fmod(angle + 360, 90);
      const auto isNear = [&](double known) {
        return std::abs(std::remainder(turned - known, 90)) < kNear;
      };
      if (isNear(0) || std::ranges::any_of(angles, isNear)) continue;
      angles.insert(angles.end(), {turned, turned + 90});
    }
    return angles;
  }

  // On lines that lie so many pixels farther apart than bars do at least: what all bars of a row
  // share is as high as the next one is away.
  void ReadLines(const View& view, double degrees, int farther) {
    // The more pixels a page has, the more of them are a bar's.
    const int longer = std::max(view.image.Width(), view.image.Height());
    const int spacing = view.leastPitch + farther + longer / kSidePerSpacing;
    for (const BarRowSeed& seed : view.finder.FindSeeds(degrees, spacing)) {
      if (attempts_ > kMostAttempts || context_.IsTimedOut()) return;
      if (!IsKnown(view, seed)) ReadAtRun(view, seed);
    }
  }

  // Inside a symbol that was read, or at a place that was tried in vain often enough.
  bool IsKnown(const View& view, const BarRowSeed& seed) {
    constexpr int kCell = 16, kTries = 5;
    const int x = static_cast<int>((seed.first.x + seed.last.x) / 2);
    const int y = static_cast<int>((seed.first.y + seed.last.y) / 2);
    if (++tries_[{view.scale, x / kCell, y / kCell}] > kTries) return true;
    // Other codes that were read are full of even bars, too.
    const Point place{x * view.scale, y * view.scale};
    return IsInside(place, results_) || IsInside(place, context_.Results());
  }

  static bool IsInside(Point point, const DecodeResultList& results) {
    return std::ranges::any_of(results, [point](const DecodeResult& result) {
      return PolygonMath::PointInPolygon(point, result.points);
    });
  }

  void ReadAtRun(const View& view, const BarRowSeed& seed) {
    ++attempts_;
    const BarRow row = TraceSymbol(view.image, seed, view.finder.LeastContrast());
    if (row.Size() == 0) return;
    auto result = RowReader(context_.Settings(), row).Read();
    if (!result) return;
    for (Point& point : result->points) point = {point.x * view.scale, point.y * view.scale};
    AddUnique(std::move(*result));
  }

  void AddUnique(DecodeResult result) {
    const auto isSame = [&](const DecodeResult& known) { return known.Text() == result.Text(); };
    if (std::ranges::none_of(results_, isSame)) results_.push_back(std::move(result));
  }

  ScanContext& context_;
  DecodeResultList results_;
  std::map<std::array<int, 3>, int> tries_;
  int attempts_ = 0;
};

}  // namespace

void PostalRecognizer::Process(ScanContext& context) {
  std::ranges::move(Run(context), std::back_inserter(context.Results()));
}

DecodeResultList PostalRecognizer::Run(ScanContext& context) {
  return PostalScanEngine(context).Read();
}

}  // namespace korvo::scanner
