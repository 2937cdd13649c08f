#include "scanner/postal/postal_recognizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "scanner/context/read_places.h"
#include "scanner/context/scan_context.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/postal/bar_row.h"
#include "scanner/postal/bar_row_reader.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// Every place of an image is worth a few tries only.
class PlacesTried {
 public:
  explicit PlacesTried(const GrayImage& image)
      : columns_(image.Width() / kCell + 1),
        rows_(image.Height() / kCell + 1),
        tries_(static_cast<size_t>(columns_) * rows_) {}

  // Whether this may be one of them.
  bool Add(PointD place) {
    uint8_t& tries = TriesAt(place);
    if (tries >= kMost) return false;
    ++tries;
    return true;
  }

  // Lines at another angle may see what others did not: where rows stand beside each other, those
  // across them meet bars at equal distances, too.
  void AllowMore() {
    for (uint8_t& tries : tries_) {
      if (tries != kClosed) tries = std::min<uint8_t>(tries, kMost - kMore);
    }
  }

  // A long row that says nothing would be followed from each of its places.
  void AddAlong(const std::vector<WalkedBar>& bars) {
    const uint8_t* before = nullptr;
    for (const WalkedBar& bar : bars) {
      uint8_t& tries = TriesAt(bar.middle);
      if (&tries != before && tries < kMost) ++tries;
      before = &tries;
    }
  }

  // No line that meets any of these bars needs to be followed again. Where they end there may be
  // something else nearby.
  void Close(const std::vector<WalkedBar>& bars) {
    for (const WalkedBar& bar : bars) {
      for (const double end : {bar.top, 0.0, bar.foot}) {
        TriesAt(bar.middle + bar.down * (end * 0.7)) = kClosed;
      }
    }
  }

 private:
  static constexpr int kCell = 16;            // pixels a side
  static constexpr int kMost = 8, kMore = 2;  // tries in each, and more by AllowMore()
  static constexpr int kClosed = 255;

  uint8_t& TriesAt(PointD place) {
    const int column = std::clamp(static_cast<int>(place.x) / kCell, 0, columns_ - 1);
    const int row = std::clamp(static_cast<int>(place.y) / kCell, 0, rows_ - 1);
    return tries_[static_cast<size_t>(row) * columns_ + column];
  }

  const int columns_, rows_;
  std::vector<uint8_t> tries_;
};

// In so few pixels a code may have the finest bars, which lines meet that lie close, at about the
// angle of their row. It takes little time there.
constexpr int64_t kSmallPicture = 60'000;

// All rows of bars of one image that are codes.
class PostalScanEngine {
 public:
  explicit PostalScanEngine(ScanContext& context)
      : context_(context),
        plane_(context.Gray()),
        finder_(context.Plain()),
        tries_(context.Gray()),
        leastContrast_(LeastContrast(context.Gray())),
        isSmall_(!context.IsCopy() && context.Width() * int64_t{context.Height()} < kSmallPicture) {
    // The upper ends of a code's bars may read as a linear text that no check character proves.
    for (const DecodeResult& result : context.Results()) {
      if (ReaderRegistry::TraitsOf(result.readType).isProved) places_.Add(result.points);
    }
  }

  DecodeResultList Read() {
    // Upright letters first. Other angles are rare and cost more: all of them only where nothing
    // was read yet, else those of the codes that were.
    for (const double degrees : {0, 90}) ReadLines(degrees, 3500);
    std::vector<double> angles = AnglesOfResults();
    // Few bars are found anywhere and may still turn out to be none.
    const auto isOfFewBars = [](const DecodeResult& result) {
      return ReaderRegistry::TraitsOf(result.readType).isOfFewBars;
    };
    if (results_.empty() && std::ranges::all_of(context_.Results(), isOfFewBars)) {
      angles = OtherAngles();
    }
    for (const double degrees : angles) ReadLines(degrees, 2000);
    // From the top of the page down.
    std::ranges::stable_sort(results_, {}, [](const DecodeResult& result) {
      const Rectangle box = result.BoundingBox();
      return std::pair(box.y, box.x);
    });
    return std::move(results_);
  }

 private:
  std::vector<double> OtherAngles() const {
    const double step = isSmall_ ? 11.25 : 22.5;
    std::vector<double> angles;
    for (double angle = step; angle < 180; angle += step) {
      if (angle != 90) angles.push_back(angle);
    }
    return angles;
  }

  // How the other codes of the image stand, unless upright, and what is at right angles to them.
  std::vector<double> AnglesOfResults() const {
    std::vector<double> angles;
    const auto add = [&](const DecodeResult& result) {
      if (result.points.size() < 2) return;
      const Point a = result.points[0], b = result.points[1];
      const double angle = std::atan2(b.y - a.y, b.x - a.x) * 180 / std::numbers::pi;
      const double turned = std::fmod(angle + 360, 90);
      const auto isNear = [&](double known) {
        return std::abs(std::remainder(turned - known, 90)) < 8.0;
      };
      if (isNear(0) || std::ranges::any_of(angles, isNear)) return;
      angles.insert(angles.end(), {turned, turned + 90});
    };
    std::ranges::for_each(context_.Results(), add);
    std::ranges::for_each(results_, add);
    return angles;
  }

  // On lines that lie so many pixels farther apart than bars do at least: what all bars of a row
  // share is as high as the next one is away. One more for so many pixels of the longer side: the
  // more a page has, the more of them are a bar's.
  void ReadLines(double degrees, int sidePerPixel) {
    const int longer = std::max(context_.Width(), context_.Height());
    const int spacing =
        isSmall_ && std::fmod(degrees, 90) != 0 ? 1 : kLeastBarPitch + longer / sidePerPixel;
    tries_.AllowMore();
    ReadSeeds(finder_.FindSeeds(degrees, spacing));
  }

  void ReadSeeds(const std::vector<BarRowSeed>& seeds) {
    for (const BarRowSeed& seed : seeds) {
      if (IsKnown(seed)) continue;
      if (context_.IsTimedOut()) return;
      ReadFrom(seed);
    }
  }

  // In a symbol that was read or at its edge, or at a place that was tried in vain often enough.
  bool IsKnown(const BarRowSeed& seed) {
    const PointD middle = (seed.first + seed.last) * 0.5;
    if (!tries_.Add(middle)) return true;
    // Other codes that were read are full of even bars, too, and so are their edges.
    const PointD aside = Across(seed.last - seed.first) * (1.0 / (BarRowSeed::kBars - 1));
    return std::ranges::any_of(std::array{middle, middle - aside, middle + aside}, [&](PointD p) {
      return places_.Contains({ToInt(p.x), ToInt(p.y)});
    });
  }

  static ScanNote NoteOf(const std::vector<WalkedBar>& bars) {
    std::vector<Point> ends;
    for (const WalkedBar* bar : {&bars.front(), &bars.back()}) {
      ends.push_back({ToInt(bar->middle.x), ToInt(bar->middle.y)});
    }
    return {"postal code", "bars that say nothing in any post's code", ends};
  }

  void ReadFrom(const BarRowSeed& seed) {
    const std::vector<WalkedBar> bars = WalkBarRow(plane_, seed, leastContrast_);
    const bool isMeasured = IsPostalLength(bars.size());
    RowReading reading;
    if (isMeasured) reading = ReadBarRow(MeasureBarRow(plane_, bars), context_.ReadTypeMask());
    if (reading.result) return AddUnique(std::move(*reading.result));
    if (isMeasured) {
      tries_.AddAlong(bars);
      context_.Note([&] { return NoteOf(bars); });
    }
    // A shorter one may be a code that only a better line reads.
    if (reading.isPart || bars.size() >= kMostWalkedBars) tries_.Close(bars);
  }

  // Lines that meet only the ends of its bars may read a row again. The same code elsewhere stands
  // on another letter.
  void AddUnique(DecodeResult result) {
    const Point first = result.points[0], opposite = result.points[2];
    const Point middle{(first.x + opposite.x) / 2, (first.y + opposite.y) / 2};
    const auto isSame = [&](const DecodeResult& known) {
      return known.Text() == result.Text() && PolygonMath::PointInPolygon(middle, known.points);
    };
    if (std::ranges::any_of(results_, isSame)) return;
    places_.Add(result.points);
    results_.push_back(std::move(result));
  }

  ScanContext& context_;
  const GreyPlane plane_;
  const BarRowFinder finder_;
  PlacesTried tries_;
  const float leastContrast_;
  const bool isSmall_;
  DecodeResultList results_;
  ReadPlaces places_;  // of these, and of what others have read
};

}  // namespace

void PostalRecognizer::Process(ScanContext& context) {
  std::ranges::move(PostalScanEngine(context).Read(), std::back_inserter(context.Results()));
}

}  // namespace korvo::scanner
