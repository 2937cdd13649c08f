#include "scanner/postal/postal_recognizer.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <utility>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/block_threshold.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/postal/bar_row.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// Codes with three digits have this many bars; whatever is shorter is a pattern or a word.
constexpr size_t kFewestBars = 17;
// Rows that turned out to be no code, until the image counts as a texture.
constexpr int kMostAttempts = 3000;
constexpr int kMostEnlargedSide = 3000;
constexpr int kSidePerSpacing = 3500;

// Whether each bar is a long one at this end, going by the widest gap between them.
std::vector<bool> LongOnes(const BarRow::End& end) {
  const auto [least, most] = std::ranges::minmax(end.ink);
  std::vector<bool> longOnes;
  for (const float ink : end.ink) longOnes.push_back(ink > (least + most) / 2);
  return longOnes;
}

std::string FourStateLetters(const BarRow& row) {
  const std::vector<bool> rises = LongOnes(row.up), descends = LongOnes(row.down);
  std::string letters;
  for (size_t i = 0; i < row.Size(); ++i) {
    letters += rises[i] ? (descends[i] ? 'F' : 'A') : (descends[i] ? 'D' : 'T');
  }
  return letters;
}

// Seen the right way up: all bars stand on one line.
std::string TallShortLetters(const BarRow& row) {
  std::string letters;
  for (const bool isTall : LongOnes(row.up.varies ? row.up : row.down)) {
    letters += isTall ? 'H' : 'L';
  }
  if (row.down.varies) std::ranges::reverse(letters);
  return letters;
}

class RowReader {
 public:
  RowReader(const ScanSettings& settings, const BarRow& row) : settings_(settings), row_(row) {}

  std::optional<DecodeResult> Read() const {
    using enum BarCodeReadType;
    if (row_.up.varies && row_.down.varies) {
      const std::string bars = FourStateLetters(row_);
      if (Wants(OneCode)) {
        if (const auto text = IntelligentMailDecoder::DecodeOriented(bars)) {
          return Report(*text, OneCode);
        }
      }
      if (Wants(AustraliaPost)) {
        const auto text =
            FourStateCustomerDecoder::DecodeOriented(bars, settings_.postalCustomerMode);
        if (text) return Report(*text, AustraliaPost);
      }
      if (Wants(RM4SCC)) {
        if (const auto text = FourStateGroups::DecodeOriented(bars, settings_.checkMode)) {
          return Report(*text, RM4SCC);
        }
      }
    } else if (row_.up.varies || row_.down.varies) {
      const std::string bars = TallShortLetters(row_);
      for (const BarCodeReadType type : {Postnet, Planet}) {
        if (!Wants(type)) continue;
        auto text = PostnetDigitTables::Decode(bars, type == Planet, settings_.checkMode);
        if (!text) continue;
        text->isUpsideDown = row_.down.varies;
        return Report(*text, type);
      }
    }
    return std::nullopt;
  }

 private:
  bool Wants(BarCodeReadType type) const { return Contains(settings_.readTypes, type); }

  DecodeResult Report(const PostalText& text, BarCodeReadType type) const {
    DecodeResult result(text.text, type);
    result.checkText = text.checkText;
    result.points.assign(row_.corners.begin(), row_.corners.end());
    double angle = row_.angle;
    if (text.isUpsideDown) {
      std::ranges::rotate(result.points, result.points.begin() + 2);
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
  // The image is so many times as large as the context's.
  PostalScanEngine(ScanContext& context, int scale) : context_(context), scale_(scale) {}

  DecodeResultList Run(const GrayImage& gray, const GrayImage& binary) {
    // The more pixels a page has, the more of them are a bar's.
    const int spacing = 2 + std::max(binary.Width(), binary.Height()) / kSidePerSpacing;
    // Upright letters first. Other angles are rare and cost more: only where nothing was read yet.
    for (const double degrees : {0.0, 90.0, 45.0, 135.0, 22.5, 67.5, 112.5, 157.5}) {
      const bool isUpright = degrees == 0 || degrees == 90;
      if (!isUpright && !(results_.empty() && context_.Results().empty())) break;
      for (const BarRowSeed& seed :
           FindBarRowSeeds(binary, degrees, isUpright ? spacing : spacing + 1)) {
        if (attempts_ > kMostAttempts || context_.IsTimedOut()) return std::move(results_);
        if (!IsKnown(seed)) Try(TraceBarRow(gray, seed));
      }
    }
    return std::move(results_);
  }
  // Rows whose heights may have been lost between the pixels.
  bool SawTinyBars() const { return sawTinyBars_; }

 private:
  // Inside a symbol that was read, or at a place that was tried in vain often enough.
  bool IsKnown(const BarRowSeed& seed) {
    constexpr int kCell = 16, kTries = 8;
    const Point middle{static_cast<int>((seed.first.x + seed.last.x) / 2),
                       static_cast<int>((seed.first.y + seed.last.y) / 2)};
    if (++tries_[{middle.x / kCell, middle.y / kCell}] > kTries) return true;
    // Other codes that were read are full of even bars, too.
    const Point place{middle.x / scale_, middle.y / scale_};
    return IsInside(middle, results_) || IsInside(place, context_.Results());
  }

  static bool IsInside(Point point, const DecodeResultList& results) {
    return std::ranges::any_of(results, [point](const DecodeResult& result) {
      return PolygonMath::PointInPolygon(point, result.points);
    });
  }

  void Try(const BarRow& row) {
    constexpr double kTinyPitch = 5;
    constexpr size_t kTinyBars = 12;
    ++attempts_;
    sawTinyBars_ = sawTinyBars_ || (row.Size() >= kTinyBars && row.pitch < kTinyPitch);
    if (row.Size() < kFewestBars) return;
    if (auto result = RowReader(context_.Settings(), row).Read()) AddUnique(std::move(*result));
  }

  void AddUnique(DecodeResult result) {
    const auto isSame = [&](const DecodeResult& known) { return known.Text() == result.Text(); };
    if (std::ranges::none_of(results_, isSame)) results_.push_back(std::move(result));
  }

  ScanContext& context_;
  const int scale_;
  DecodeResultList results_;
  std::map<std::pair<int, int>, int> tries_;
  int attempts_ = 0;
  bool sawTinyBars_ = false;
};

// Dark where a pixel is darker than what surrounds it: blurred bars are, though the gaps between
// them are nearly as dark.
GrayImage Ridges(const GrayImage& gray) {
  constexpr int kRadius = 2;
  GrayImage ridges = GrayFilters::BlockThreshold(gray, 0.7f);
  const GrayImage means = GrayImageOps::BoxMean(gray, kRadius);
  for (size_t i = 0; i < ridges.Data().size(); ++i) {
    if (gray.Data()[i] >= means.Data()[i]) ridges.Data()[i] = 255;
  }
  return ridges;
}

}  // namespace

void PostalRecognizer::Process(ScanContext& context) {
  std::ranges::move(Run(context), std::back_inserter(context.Results()));
}

DecodeResultList PostalRecognizer::Run(ScanContext& context) {
  const GrayImage& gray = context.Gray();
  PostalScanEngine search(context, 1);
  DecodeResultList results = search.Run(gray, GrayFilters::BlockThreshold(gray));
  if (results.empty() && context.Results().empty()) {
    results = PostalScanEngine(context, 1).Run(gray, Ridges(gray));
    if (!results.empty()) return results;
  }
  const bool isSmall = std::max(gray.Width(), gray.Height()) <= kMostEnlargedSide;
  const bool isDone = !results.empty() || !context.Results().empty();
  if (isDone || !search.SawTinyBars() || !isSmall) return results;
  // Between the pixels there is more to see.
  constexpr int kScale = 2;
  const GrayImage enlarged =
      GrayImageOps::ResizeBilinear(gray, kScale * gray.Width(), kScale * gray.Height());
  results = PostalScanEngine(context, kScale).Run(enlarged, GrayFilters::BlockThreshold(enlarged));
  for (DecodeResult& result : results) {
    for (Point& point : result.points) point = {point.x / kScale, point.y / kScale};
  }
  return results;
}

}  // namespace korvo::scanner
