#include "scanner/matrix/qr/qr_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <numbers>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "common/numbers.h"
#include "scanner/context/failures.h"
#include "scanner/context/read_places.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/patterned_parts.h"
#include "scanner/matrix/qr/micro_qr_detector.h"
#include "scanner/matrix/qr/qr_drawn_reader.h"
#include "scanner/matrix/qr/qr_edge_refiner.h"
#include "scanner/matrix/qr/qr_finder_clusterer.h"
#include "scanner/matrix/qr/qr_finder_modules.h"
#include "scanner/matrix/qr/qr_finder_pattern_finder.h"
#include "scanner/matrix/qr/qr_grid_sampler.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "scanner/matrix/ray_outline.h"

namespace korvo::scanner::QrReader {
namespace {

using QrFinderPatternFinder::FinderGroup;

// How often a pass may fail to see a symbol between finder patterns, and to read one that it saw,
// before it reads the next. A page full of symbols has more finder patterns than one that only some
// views show. But the likeliest come first, so that each three count for more the less they stand
// like those of a symbol.
constexpr float kMostUnseen = 200, kForDoubt = 20;  // by crowds
constexpr int kMostUnseenPairs = 20, kMostUnread = 30;

constexpr float kBeyondDoubt = 0.85f;  // by photographs

// Of a threshold: the middle, one for glare and coloured designs, and one for the edges of shadows.
constexpr float kLevels[] = {0.5f, 0.7f, 0.2f};
constexpr std::span<const float> kAllLevels = kLevels, kMiddle = kAllLevels.first(1);

struct Attempt {
  std::optional<QrSymbol> symbol;
  // All modules lie where the grid has them and are clear to see: if they say nothing now, they
  // never will.
  bool isPlain = false;
  std::string why = {};  // its data says nothing, if that is known
};

// What the grid shows. Where that cannot be read, its own edges may still move the grid to where it
// can: paper bends, and the corner without a finder pattern is only guessed.
Attempt DecodeSymbol(ModuleGrid grid, const GrayImage& image) {
  std::string why;
  for (int round = 1;; ++round) {
    const GrayImage centres = GridSampler::SampleCentres(grid, image);
    GrayImage modules;
    for (const bool isBlurred : {false, true}) {
      modules = QrGridSampler::Threshold(centres, isBlurred);
      auto symbol = QrDecoder::Decode(modules, &why);
      if (!symbol) continue;
      symbol->PlaceAt(grid.Corners());
      return {std::move(symbol)};
    }
    if (round == 3) return {std::nullopt, false, why};
    const float share = grid.Bend(image, modules);
    if (share < 0.6f) return {std::nullopt, false, why};
    if (share > 0.99f && QrFinderModules::AreInPlain(modules)) return {std::nullopt, true, why};
  }
}

std::optional<QrSymbol> DecodeMicroSymbol(ModuleGrid grid, const GrayImage& image) {
  if (auto symbol = DecodeSymbol(grid, image).symbol) return symbol;
  // All that is fixed lies along two sides, where modules that a printer rounded to whole pixels
  // look like a tilt.
  PointQuad level = grid.Corners();
  level[2] = level[1] + level[3] - level[0];
  if (auto symbol = DecodeSymbol(ModuleGrid(grid.Modules(), level), image).symbol) return symbol;
  const GrayImage fixed = MicroQrDetector::FixedModules(grid.Modules().width);
  for (int round = 0; round < 2; ++round) grid.Bend(image, fixed);
  return DecodeSymbol(QrEdgeRefiner::FollowPaper(std::move(grid), image, fixed), image).symbol;
}

ReadPlaces PlacesOf(const std::vector<PointQuad>& areas) {
  ReadPlaces places;
  for (const PointQuad& corners : areas) places.Add(RoundCorners(corners));
  return places;
}

// What one pass over an image found.
struct Findings {
  std::vector<QrSymbol> symbols;
  // The corners of finder patterns that belong to none of the symbols, perhaps to one that is
  // harder to read.
  std::vector<PointQuad> others;
  bool isTexture = false;
  // The corners of symbols that are as plain as can be and say nothing: they will not at another
  // scale either, nor to any other reader.
  std::vector<PointQuad> unreadable;

  bool IsEmpty() const { return symbols.empty() && unreadable.empty(); }
  // The corners of all.
  std::vector<PointQuad> Areas() const {
    std::vector<PointQuad> areas = unreadable;
    for (const QrSymbol& symbol : symbols) areas.push_back(symbol.corners);
    return areas;
  }
};

class Pass {
 public:
  Pass(const ImageView& view, bool isForMicroAlone, const ScanContext& context,
       QrDrawnReader& drawn)
      : view_(view),
        image_(view.Image()),
        isForMicroAlone_(isForMicroAlone),
        context_(context),
        drawn_(drawn) {}

  bool HasFindings() const { return !findings_.IsEmpty(); }
  // Noise is full of rough finder patterns: they call for a closer look only where each may be all
  // that a symbol has of them.
  Findings TakeFindings(bool areRoughOnesWanted) {
    const ReadPlaces places = PlacesOf(findings_.Areas());
    for (const FinderCandidate& finder : finders_) {
      if (places.Contains(Geometry::RoundPoint(finder.centre))) continue;
      if (!finder.rough || areRoughOnesWanted) {
        findings_.others.push_back(MicroQrDetector::GridOn(finder).Corners());
      }
      Note("a finder pattern that goes together with no others", {&finder.centre, 1});
    }
    if (findings_.IsEmpty() && finders_.empty() && silent_.empty()) Note("no finder pattern", {});
    return std::move(findings_);
  }

  // Adds those that stand out at this level.
  void FindFinders(float level) {
    known_ = finders_.size();
    // Noise is full of runs of two and three pixels, which cost the others too much.
    const bool mayBeTiny = isForMicroAlone_ || (view_.Scale() == 1 && view_.MayBeDrawn());
    QrFinderClusterer::FindCandidates(
        view_.Threshold(level), finders_, view_.Scale() > 1,
        mayBeTiny ? QrFinderClusterer::kTiny : QrFinderClusterer::kUsual);
  }

  // The symbols of finder patterns that were found last.
  void ReadQr() {
    if (finders_.size() > 5000) {
      // Where none of a thousand belongs to a symbol, the others would take long in vain.
      ReadTriples(finders_.size() / 1000);
      if (findings_.IsEmpty()) return;
    }
    ReadTriples(1);
    RemoveNearCandidates();
  }

  void ReadDamagedQr() {
    // Without the finder patterns of each that was read, others stand plainer.
    for (bool hasRead = true; hasRead && !context_.IsTimedOut();) {
      const size_t known = findings_.symbols.size();
      DecodeCandidates(QrFinderPatternFinder::FindPairs(finders_), kMostUnseenPairs);
      RemoveNearCandidates();
      hasRead = findings_.symbols.size() > known;
    }
  }

  void ReadMicroQr() {
    for (const auto* finders : {&finders_, &silent_}) {
      for (const FinderCandidate& finder : *finders) {
        if (context_.IsTimedOut()) return;
        if (!finder.round) failures_.Guard([&] { DecodeMicroCandidate(finder); });
      }
    }
  }

  // Whatever may be one of those symbols that are hard to read, unless its finder patterns turned
  // out to belong to others.
  void DrawUnclearQr() {
    for (const auto& [state, corners] : unclear_) {
      if (context_.IsTimedOut()) break;
      if (IsUsed(state.a) || IsUsed(state.b) || IsUsed(state.c)) continue;
      failures_.Guard([&] {
        auto symbol = drawn_.Read(view_, state.size, corners);
        if (!symbol) return;
        Use(state);
        Add(std::move(*symbol));
      });
    }
    RemoveNearCandidates();
  }

  // Full of finder patterns that belong to nothing: no other view shows more.
  bool IsTexture() const {
    // A third of the smallest symbol belongs to each: more than fill the picture are none.
    constexpr float kModules = 21 * 21 / 3;
    constexpr size_t kLeast = 30, kMost = 1500;
    const size_t count = finders_.size() + silent_.size();
    if (!findings_.symbols.empty() || count < kLeast) return false;
    float room = 0;
    for (const auto* finders : {&finders_, &silent_}) {
      for (const FinderCandidate& finder : *finders) {
        const float module = QrModuleEstimate::OfFinder(finder);
        room += kModules * module * module;
      }
    }
    return count > kMost || room > static_cast<float>(image_.Data().size());
  }

 private:
  void Note(const std::string& why, std::span<const PointF> corners) const {
    context_.Note([&] { return ScanNote("QR Code", why, view_, corners); });
  }

  // One of so many finder patterns is taken for the corner between two others.
  void ReadTriples(size_t step) {
    if (context_.IsTimedOut()) return;
    DecodeCandidates(QrFinderPatternFinder::FindTriples(finders_, known_, step), kMostUnseen);
  }

  void DecodeCandidates(const std::vector<FinderGroup>& groups, float mostUnseen) {
    // On a page full of symbols, finder patterns of neighbours may stand nearer to each other than
    // those of one symbol, and all such triples come first. A glance at the timing patterns is
    // enough to drop them, so that there may be as many as finder patterns.
    const float forGlance = std::min(1.0f, kMostUnseen / static_cast<float>(finders_.size()));
    float unseen = 0;
    int unread = 0;
    for (const FinderGroup& group : groups) {
      const float effort = group.third ? std::max(kForDoubt * group.doubt, 1.0f) : 1;
      for (QrDetectorState& state : QrFinderPatternFinder::Arrange(group)) {
        if (context_.IsTimedOut() || unseen >= mostUnseen || unread == kMostUnread) return;
        if (IsUsed(state.a) || IsUsed(state.b) || IsUsed(state.c)) continue;
        Outcome outcome = Outcome::kUnread;
        failures_.Guard([&] { outcome = DecodeCandidate(state); });
        if (outcome == Outcome::kUnseen) unseen += state.size == 0 ? forGlance * effort : effort;
        if (outcome == Outcome::kRead) unseen = 0;
        unread = outcome == Outcome::kRead ? 0 : unread + (outcome == Outcome::kUnread);
      }
    }
  }

  enum class Outcome { kUnseen, kUnread, kRead };

  Outcome DecodeCandidate(QrDetectorState& state) {
    const GrayImage& image = DarkOnLight(state.a);
    const PointF centres[] = {state.a.centre, state.b.centre, state.c.centre};
    if (!QrFinderPatternFinder::EstimateCorners(state, image)) {
      Note("none of a symbol's patterns between three finder patterns", centres);
      return Outcome::kUnseen;
    }
    const auto fitted = QrEdgeRefiner::RefineState(state, image);
    if (!fitted) {
      Note("few edges of a symbol around three finder patterns", centres);
      return Outcome::kUnseen;
    }
    auto [symbol, isPlain, why] = DecodeSymbol(fitted->grid, image);
    constexpr float kLeastTiming = 0.3f;  // of what is worth a drawing
    const bool isLikely = state.timing > 0.5f;
    if (!symbol && !isPlain && isLikely && fitted->share > kBeyondDoubt) {
      symbol = DecodeSymbol(QrEdgeRefiner::FollowPaper(state, image), image).symbol;
    }
    if (!symbol && !isPlain && state.timing > kLeastTiming) {
      unclear_.push_back({state, fitted->grid.Corners()});
    }
    // The finder patterns of one that cannot be read may be those of its neighbours in a table.
    if (symbol || isPlain) Use(state);
    if (isPlain) findings_.unreadable.push_back(fitted->grid.Corners());
    if (!symbol) {
      if (why.empty())
        why = isPlain ? "plain modules that say nothing" : "modules that cannot be read";
      Note(why, fitted->grid.Corners());
      return Outcome::kUnread;
    }
    Add(std::move(*symbol));
    return Outcome::kRead;
  }

  void Add(QrSymbol symbol) {
    findings_.symbols.push_back(std::move(symbol));
    WorkLimit::Forgive();
  }

  void DecodeMicroCandidate(const FinderCandidate& finder) {
    const GrayImage& image = DarkOnLight(finder);
    for (const auto& candidate : MicroQrDetector::Detect(finder, image)) {
      auto symbol = DecodeMicroSymbol(candidate.grid, image);
      if (!symbol) continue;
      std::erase_if(findings_.unreadable,
                    [&](const PointQuad& corners) { return IsInside(finder.centre, corners); });
      used_.emplace(RowOf(finder.centre.y), finder.centre);
      Add(std::move(*symbol));
      return;
    }
  }

  void Use(const QrDetectorState& state) {
    for (const auto* finder : {&state.a, &state.b, &state.c}) {
      used_.emplace(RowOf(finder->centre.y), finder->centre);
    }
  }
  bool IsUsed(const FinderCandidate& finder) const {
    const int row = RowOf(finder.centre.y);
    const auto last = used_.upper_bound(row + 1);
    return std::any_of(used_.lower_bound(row - 1), last, [&](const auto& used) {
      const PointF p = used.second;
      return std::hypot(p.x - finder.centre.x, p.y - finder.centre.y) <= kNear;
    });
  }
  static int RowOf(float y) { return ToInt(y / kNear); }
  void RemoveNearCandidates() {
    ReadPlaces read;
    for (const QrSymbol& symbol : findings_.symbols) read.Add(RoundCorners(symbol.corners));
    std::erase_if(finders_, [&](const FinderCandidate& finder) {
      if (!IsUsed(finder)) return false;
      if (!read.Contains(Geometry::RoundPoint(finder.centre))) silent_.push_back(finder);
      return true;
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

  const ImageView& view_;
  const GrayImage& image_;
  GrayImage inverted_;
  const bool isForMicroAlone_;
  const ScanContext& context_;
  QrDrawnReader& drawn_;
  std::vector<FinderCandidate> finders_;
  // Those of symbols that say nothing: perhaps they are Micro QR Codes in rows and columns.
  std::vector<FinderCandidate> silent_;
  size_t known_ = 0;  // of them, before the last search
  struct Unclear {
    QrDetectorState state;
    PointQuad corners;
  };
  std::vector<Unclear> unclear_;     // symbols that cannot be read module by module
  static constexpr float kNear = 3;  // pixels between two finds of one pattern
  std::multimap<int, PointF> used_;  // finder patterns whose symbol is known, by RowOf()
  Findings findings_;
  Failures failures_;  // one candidate's, kept from the others
};

Findings ReadPass(const ImageView& view, std::span<const float> levels, bool qr, bool micro,
                  const ScanContext& context, QrDrawnReader& drawn) {
  Pass pass(view, micro && !qr, context, drawn);
  for (const float level : levels) {
    if (context.IsTimedOut()) break;
    pass.FindFinders(level);
    if (qr) pass.ReadQr();
    if (pass.HasFindings() || pass.IsTexture() || view.Contrast().IsEven()) break;
  }
  // On a page full of them the search for damaged QR Codes would take all the time.
  if (micro) pass.ReadMicroQr();
  pass.DrawUnclearQr();
  if (qr && !pass.IsTexture()) {
    pass.ReadDamagedQr();
    pass.DrawUnclearQr();
  }
  const bool isTexture = pass.IsTexture();
  Findings findings = pass.TakeFindings(micro);
  findings.isTexture = isTexture;
  const auto toScanned = [&](PointQuad& corners) {
    for (PointF& corner : corners) corner = view.ToScanned(corner);
  };
  for (QrSymbol& symbol : findings.symbols) toScanned(symbol.corners);
  for (PointQuad& corners : findings.unreadable) toScanned(corners);
  for (PointQuad& corners : findings.others) toScanned(corners);
  return findings;
}

// One look after the other, each at what is left.
class Search {
 public:
  Search(ScanContext& context, bool qr, bool micro) : context_(context), qr_(qr), micro_(micro) {}

  // Returns whether that was the last look worth its time.
  bool Look(const ImageView& view, std::span<const float> levels) {
    if (context_.IsTimedOut() || isTexture_) return true;
    Findings findings = ReadPass(view, levels, qr_, micro_, context_, drawn_);
    hasOthers_ = !findings.others.empty() || (findings.IsEmpty() && hasOthers_);
    hasFound_ |= !findings.IsEmpty();
    isTexture_ = findings.isTexture;
    for (const PointQuad& corners : findings.Areas()) context_.Cover(RoundCorners(corners));
    std::ranges::move(findings.symbols, std::back_inserter(symbols_));
    std::ranges::move(findings.others, std::back_inserter(others_));
    return !hasOthers_;
  }

  // For finder patterns that are too small, blurred or noisy to be seen in the image itself.
  void LookHarder() {
    Look(context_.Sharpened(), kMiddle);
    const auto isWorthIt = [&] {
      return (!hasFound_ || hasOthers_ || context_.IsCutOut()) && !context_.IsLarge();
    };
    if (isWorthIt()) Look(*context_.Smoothed(), kMiddle);
    // Of QR Codes on larger pages it hardly shows more.
    if (isWorthIt() && (micro_ || context_.IsCutOut())) Look(*context_.Enlarged(), kMiddle);
  }

  bool HasFound() const { return hasFound_; }
  std::vector<QrSymbol> TakeSymbols() {
    if (micro_ && !isTexture_) DrawMicroQr();
    return std::move(symbols_);
  }

 private:
  // Those that show no more than their finder pattern to any view.
  void DrawMicroQr() {
    for (const PointQuad& pattern : others_) {
      if (context_.IsTimedOut()) return;
      const PointF middle = (pattern[0] + pattern[2]) * 0.5f;
      const auto isIn = [&](const QrSymbol& symbol) { return IsInside(middle, symbol.corners); };
      if (std::ranges::any_of(symbols_, isIn)) continue;
      auto symbol = drawn_.ReadMicro(pattern);
      if (!symbol) continue;
      WorkLimit::Forgive();
      context_.Cover(RoundCorners(symbol->corners));
      symbols_.push_back(std::move(*symbol));
    }
  }

  ScanContext& context_;
  const bool qr_, micro_;
  bool hasOthers_ = false;  // finder patterns that belong to no symbol yet
  bool hasFound_ = false;
  bool isTexture_ = false;
  std::vector<QrSymbol> symbols_;
  std::vector<PointQuad> others_;  // finder patterns that belonged to none when they were seen
  QrDrawnReader drawn_{context_};
};

// How far apart dots next to each other are, in pixels, where a picture shows hardly anything else;
// 0 where it does.
float FindDotPitch(const GrayImage& binary) {
  constexpr size_t kLeast = 50, kEnough = 20'000;  // dots, as rows meet them
  constexpr int kLeastPitch = 3;
  constexpr float kLeastDark = 0.07f;  // noise has less
  const BitImage bits(binary);
  std::vector<int> edges(binary.Width() + 2), widths, distances;
  std::vector<Point> some;  // places in dots
  int dark = 0, all = 0;
  for (int y = 0; y < binary.Height() && widths.size() < kEnough; y += 2) {
    const int* last = FindEdges(bits, y, edges.data());
    for (const int* e = edges.data() + (bits.IsDark(0, y) ? 0 : 1); e + 2 < last; e += 2) {
      if (widths.size() % 16 == 0) some.push_back({(e[0] + e[1]) / 2, y});
      widths.push_back(e[1] - e[0]);
      distances.push_back(e[2] - e[0]);
      dark += widths.back();
      all += distances.back();
    }
  }
  if (widths.size() < kLeast || dark < kLeastDark * static_cast<float>(all)) return 0;
  const auto widest = widths.begin() + widths.size() * 49 / 50;
  const auto nearest = distances.begin() + distances.size() / 10;
  std::ranges::nth_element(widths, widest);
  std::ranges::nth_element(distances, nearest);
  if (*nearest < kLeastPitch || 2 * *widest > 3 * *nearest) return 0;
  // The strokes of letters are as narrow, but higher.
  const auto isHigh = [&, most = 3 * *nearest / 2](Point place) {
    const PixelLine column{binary.Row(0) + place.x, binary.Width(), binary.Height()};
    std::array<int, 1> top, bottom;
    return !column.FindRunEnds(place.y, -1, most, top) ||
           !column.FindRunEnds(place.y, 1, most, bottom) || bottom[0] - top[0] > most;
  };
  if (50 * std::ranges::count_if(some, isHigh) > std::ssize(some)) return 0;
  // Some are a pixel farther away. Across turned rows many are, but no dot is smaller than 0.6 of
  // the way to the next.
  const int near = *nearest;
  float sum = 0, count = 0;
  for (const int distance : distances) {
    if (distance < near || 2 * distance > 3 * near) continue;
    sum += static_cast<float>(distance);
    ++count;
  }
  return std::min(sum / count, static_cast<float>(*widest + 1) / 0.6f);
}

// Modules may be dots that stand apart. The mean over a module's width, or a little more, closes
// the gaps and leaves the middle of each module as dark as its dot.
std::vector<QrSymbol> ReadDotted(ScanContext& context) {
  const ImageView& view = context.Plain();
  const float pitch = FindDotPitch(view.Contrast().Threshold(0.2f));  // nobody else wants it
  if (pitch == 0) return {};
  // Large dots are as plain in a smaller picture.
  const int step = std::max(ToInt(pitch / 7), 1);
  const int radius = ToInt(0.53f * pitch / static_cast<float>(step));
  ScanContext mixed = context.CutOut({});
  mixed.SetGray(step == 1
                    ? GrayImageOps::BoxMean(view.Image(), radius)
                    : GrayImageOps::BoxMean(GrayImageOps::BlockMean(view.Image(), step), radius));
  Search search(mixed, true, false);
  search.Look(mixed.Plain(), kMiddle);
  auto symbols = search.TakeSymbols();
  for (QrSymbol& symbol : symbols) {
    for (PointF& corner : symbol.corners) corner = corner * static_cast<float>(step);
  }
  return symbols;
}

}  // namespace

std::vector<QrSymbol> ReadAll(ScanContext& context, bool qr, bool micro) {
  Search search(context, qr, micro);
  search.Look(context.Plain(), kMiddle);
  // Noise may hide the finder patterns of another one even where one was found.
  const bool areAllRead = search.Look(context.Filled(), kAllLevels);
  // A page's smallest copies are no symbols that were cut out, and of QR Codes they hide more than
  // they show.
  const bool isCutOut = context.IsCutOut() && (micro || !context.IsSecondLook());
  if (!areAllRead || search.HasFound() || isCutOut) search.LookHarder();
  return search.TakeSymbols();
}

std::vector<QrSymbol> ReadHard(ScanContext& context, bool qr, bool micro) {
  std::vector<QrSymbol> symbols;
  if (!context.IsLarge()) {
    symbols = ReadPatternedParts(context, [&](ScanContext& part) {
      Search search(part, qr, micro);
      search.LookHarder();
      return search.TakeSymbols();
    });
  }
  if (symbols.empty() && qr) symbols = ReadDotted(context);
  for (const QrSymbol& symbol : symbols) context.Cover(RoundCorners(symbol.corners));
  return symbols;
}

double SymbolAngle(PointF from, PointF to) {
  const double dx = to.x - from.x, dy = to.y - from.y;
  const double angle = std::abs(std::atan2(dy, dx)) * 180 / std::numbers::pi;
  return angle > 5 && dy >= 0 ? 360 - angle : angle;
}

}  // namespace korvo::scanner::QrReader
