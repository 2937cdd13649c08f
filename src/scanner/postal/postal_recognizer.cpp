#include "scanner/postal/postal_recognizer.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <utility>

#include "scanner/context/scan_context.h"
#include "scanner/postal/bar_row.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// Rows that turned out to be no code, until the image counts as a texture.
constexpr int kMostAttempts = 3000;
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
  explicit PostalScanEngine(ScanContext& context) : context_(context) {}

  DecodeResultList Run() {
    const GrayImage& gray = context_.Gray();
    BarRowFinder finder(gray);
    // The more pixels a page has, the more of them are a bar's.
    const int spacing = 2 + std::max(gray.Width(), gray.Height()) / kSidePerSpacing;
    // Upright letters first. Other angles are rare and cost more: only where nothing was read yet.
    for (const double degrees : {0.0, 90.0, 45.0, 135.0, 22.5, 67.5, 112.5, 157.5}) {
      const bool isUpright = degrees == 0 || degrees == 90;
      if (!isUpright && !(results_.empty() && context_.Results().empty())) break;
      for (const BarRowSeed& seed : finder.FindSeeds(degrees, isUpright ? spacing : spacing + 1)) {
        if (attempts_ > kMostAttempts || context_.IsTimedOut()) return std::move(results_);
        if (!IsKnown(seed)) Try(TraceBarRow(gray, seed));
      }
    }
    return std::move(results_);
  }

 private:
  // Inside a symbol that was read, or at a place that was tried in vain often enough.
  bool IsKnown(const BarRowSeed& seed) {
    constexpr int kCell = 16, kTries = 8;
    const Point middle{static_cast<int>((seed.first.x + seed.last.x) / 2),
                       static_cast<int>((seed.first.y + seed.last.y) / 2)};
    if (++tries_[{middle.x / kCell, middle.y / kCell}] > kTries) return true;
    // Other codes that were read are full of even bars, too.
    return IsInside(middle, results_) || IsInside(middle, context_.Results());
  }

  static bool IsInside(Point point, const DecodeResultList& results) {
    return std::ranges::any_of(results, [point](const DecodeResult& result) {
      return PolygonMath::PointInPolygon(point, result.points);
    });
  }

  void Try(const BarRow& row) {
    ++attempts_;
    if (row.Size() == 0) return;
    if (auto result = RowReader(context_.Settings(), row).Read()) AddUnique(std::move(*result));
  }

  void AddUnique(DecodeResult result) {
    const auto isSame = [&](const DecodeResult& known) { return known.Text() == result.Text(); };
    if (std::ranges::none_of(results_, isSame)) results_.push_back(std::move(result));
  }

  ScanContext& context_;
  DecodeResultList results_;
  std::map<std::pair<int, int>, int> tries_;
  int attempts_ = 0;
};

}  // namespace

void PostalRecognizer::Process(ScanContext& context) {
  std::ranges::move(Run(context), std::back_inserter(context.Results()));
}

DecodeResultList PostalRecognizer::Run(ScanContext& context) {
  return PostalScanEngine(context).Run();
}

}  // namespace korvo::scanner
