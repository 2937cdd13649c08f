#include "scanner/matrix/data_matrix/data_matrix_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "scanner/context/failures.h"
#include "scanner/context/read_places.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"
#include "scanner/matrix/data_matrix/data_matrix_ecc200_decoder.h"
#include "scanner/matrix/data_matrix/data_matrix_finder.h"
#include "scanner/matrix/data_matrix/data_matrix_frame.h"
#include "scanner/matrix/data_matrix/data_matrix_timing_reader.h"
#include "scanner/matrix/data_matrix/lone_prints.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/module_drawing.h"

namespace korvo::scanner::DataMatrixReader {
namespace {

// Reads from the scanned image what stands out in its views.
class Pass {
 public:
  explicit Pass(const ScanContext& context)
      : plain_(context.Plain()),
        image_(plain_.Image()),
        context_(context),
        read_(image_.Width(), image_.Height()) {}

  // Looks for what stands out in a view.
  void Read(const ImageView& view) {
    const bool isPlain = view.Scale() == 1;
    const auto finders = FindIn(view.Dark(), view.Scale(), {.read = isPlain ? &read_ : nullptr});
    if (isPlain) ReadAllPlain(view.Threshold(), finders);
    ReadDrawn(Unread(finders));
  }
  // Looks for pale symbols in bright or dark surroundings. Where one symbol was read, more may be.
  void ReadPale() {
    std::vector<Rectangle> areas = LonePrints::FindAreas(plain_, HasRead());
    std::erase_if(areas, [&](const Rectangle& area) { return IsFilled(area); });
    // The words of a page are many, too, but low.
    constexpr size_t kMostAtFirst = 12;
    if (!HasRead() && areas.size() > kMostAtFirst) {
      const auto height = [](const Rectangle& area) { return std::min(area.width, area.height); };
      std::ranges::stable_sort(areas, std::greater(), height);
      ReadPale(std::span(areas).first(kMostAtFirst));
      if (!HasRead()) return;
      areas.erase(areas.begin(), areas.begin() + kMostAtFirst);
    }
    ReadPale(areas);
  }
  // Looks for symbols across the edges of shadows.
  void ReadShaded(const ImageView& view) {
    constexpr float kLevel = 0.2f, kLeastLikeness = 0.4f;  // by crowds
    const GrayImage& binary = view.Threshold(kLevel);
    const auto finders = Unread(FindIn(BitImage(binary), view.Scale()));
    for (const DataMatrixFinderL& finder : finders) {
      const auto guesses = DataMatrixFrame::GuessAll(image_, finder);
      if (guesses.empty() || guesses[0].likeness < kLeastLikeness) continue;
      if (view.Scale() < 1 && !HasGrid(view.Image(), binary, finder.Scaled(view.Scale()))) continue;
      if (!IsRead(finder.upper, finder.right)) ReadPlain(plain_.Threshold(kLevel), finder);
    }
    ReadDrawn(finders);
  }

  // Looks for symbols of dots that touch each other, whose edges are nearly straight in a smaller
  // picture. How small, depends on the dots.
  void ReadDotted() {
    for (const int side : {3, 4}) ReadDotted(side);
  }

  bool HasRead() const { return !symbols_.empty(); }
  std::vector<DataMatrixSymbol> TakeSymbols() { return std::move(symbols_); }
  // Whether something has the edges of a symbol, but could not be read.
  bool SawUnread() const { return sawUnread_; }

 private:
  void ReadPale(std::span<const Rectangle> areas) {
    if (areas.empty()) return;
    // The edges of a lone symbol are the longest; other things are full of shorter ones.
    constexpr size_t kMostOfLone = 5;
    GrayImage binary(image_.Width(), image_.Height(), 255);
    for (const int reach : {4, 12}) {  // for small modules and for large ones
      std::vector<DataMatrixFinderL> finders;
      for (const Rectangle& area : areas) {
        const GrayImage part = LonePrints::Threshold(image_, area, reach);
        for (int y = 0; y < part.Height(); ++y) {
          std::copy_n(part.Row(y), part.Width(), binary.Row(area.y + y) + area.x);
        }
        const PointF place{static_cast<float>(area.x), static_cast<float>(area.y)};
        const BitImage read = read_.Crop(area);
        auto found = FindIn(BitImage(part), 1, {.read = &read});
        if (!HasRead() && found.size() > kMostOfLone) found.resize(kMostOfLone);
        for (const DataMatrixFinderL& finder : found) {
          finders.push_back(finder.Moved(place));
        }
      }
      ReadAllPlain(binary, finders);
      ReadDrawn(Unread(finders));
    }
  }

  void ReadDotted(int side) {
    constexpr int kLeastDot = 6, kLeastModules = 8;  // pixels of a dot, dots of a solid edge
    const int leastLength = kLeastModules * kLeastDot / side - 2;
    const BitImage small = plain_.Dark().Shrink(side);
    const auto finders = FindIn(small, 1.0f / static_cast<float>(side), {leastLength, true});
    for (const DataMatrixFinderL& finder : Unread(finders)) {
      if (context_.IsTimedOut()) return;
      if (!IsRead(finder.upper, finder.right)) failures_.Guard([&] { ReadFramed(finder); });
    }
  }

  // In a black and white picture that is `scale` times as large as the scanned one.
  std::vector<DataMatrixFinderL> FindIn(const BitImage& dark, float scale,
                                        const DataMatrixFinder::Edges& edges = {}) const {
    const auto stop = [&] { return context_.IsTimedOut(); };
    auto finders = DataMatrixFinder::Find(dark, stop, edges);
    if (finders.empty()) Note("no two solid edges that meet", {});
    for (DataMatrixFinderL& finder : finders) finder = finder.Scaled(1 / scale);
    return finders;
  }

  // Whether to look at the whole picture because of a corner found in a smaller one.
  static bool HasGrid(const GrayImage& image, const GrayImage& binary,
                      const DataMatrixFinderL& finder) {
    return !DataMatrixTimingReader::FindGrids(image, binary, finder).empty();
  }

  bool IsRead(PointF upper, PointF right) const {
    return places_.Contains(Geometry::RoundPoint((upper + right) * 0.5f));
  }

  // Whether a symbol that was read leaves no room for another one.
  bool IsFilled(const Rectangle& area) const {
    constexpr float kLeastShare = 0.25f;  // turned, with what lies around it
    const Point middle{area.x + area.width / 2, area.y + area.height / 2};
    if (!places_.Contains(middle)) return false;
    const float least = kLeastShare * static_cast<float>(area.width) * area.height;
    return std::ranges::any_of(symbols_, [&](const DataMatrixSymbol& symbol) {
      const auto& [a, b, c, d] = symbol.corners;
      return std::abs(Cross(c - a, d - b)) / 2 > least;
    });
  }

  // Those outside of all that was read.
  std::vector<DataMatrixFinderL> Unread(const std::vector<DataMatrixFinderL>& finders) const {
    std::vector<DataMatrixFinderL> unread;
    for (const DataMatrixFinderL& finder : finders) {
      if (!IsRead(finder.upper, finder.right)) unread.push_back(finder);
    }
    return unread;
  }

  void ReadAllPlain(const GrayImage& binary, const std::vector<DataMatrixFinderL>& finders) {
    for (const DataMatrixFinderL& finder : finders) {
      if (!IsRead(finder.upper, finder.right)) ReadPlain(binary, finder);
    }
  }

  void ReadPlain(const GrayImage& binary, const DataMatrixFinderL& finder) {
    if (!context_.IsTimedOut()) failures_.Guard([&] { ReadGrids(binary, finder); });
  }

  // Modules are looked at in their middles alone: they have no edges in line with others.
  void ReadFramed(const DataMatrixFinderL& finder) {
    constexpr float kLeastLikeness = 0.7f, kLeastAlternation = 0.3f;  // by crowds
    auto guesses = DataMatrixFrame::GuessAll(image_, finder);
    if (guesses.empty() || guesses[0].likeness < kLeastLikeness) return;
    // Dots are large enough to tell at once how many there may be.
    std::erase_if(guesses, [&](const DataMatrixFrame& frame) {
      const ModuleGrid grid(frame.modules, frame.corners);
      return DataMatrixTimingReader::Alternation(grid, image_) < kLeastAlternation;
    });
    if (guesses.empty()) return;
    for (const DataMatrixFrame& frame : FitAll(std::move(guesses))) {
      ModuleGrid grid(frame.modules, frame.corners);
      if (Decode(grid, DataMatrixFrame::FixedModules(frame.modules))) return;
      Note("dots that cannot be read", frame.corners);
    }
  }

  void Note(const std::string& why, std::span<const PointF> corners) const {
    context_.Note([&] { return ScanNote("Data Matrix", why, corners); });
  }

  void ReadGrids(const GrayImage& binary, const DataMatrixFinderL& finder) {
    constexpr float kHopeless = 0.5f, kLeastShare = 0.7f, kPlainShare = 0.75f;  // by photographs
    constexpr float kLeastAlternation = 0.58f, kPlainAlternation = 0.7f;        // by photographs
    if (DataMatrixFrame::IsSquareOutline(image_, finder)) return;
    auto grids = DataMatrixTimingReader::FindGrids(image_, binary, finder);
    if (grids.empty()) {
      Note("two solid edges, and none of dark and light modules that face them",
           std::array{finder.upper, finder.corner, finder.right});
    }
    for (ModuleGrid& grid : grids) {
      const GrayImage fixed = DataMatrixFrame::FixedModules(grid.Modules());
      float share, alternation;
      int round = 0;
      do {
        share = grid.Fit(image_, fixed);
        alternation = DataMatrixTimingReader::Alternation(grid, image_);
      } while (++round < 4 && share < 0.97f && std::min(share, alternation) > kHopeless);
      if (share < kLeastShare || alternation < kLeastAlternation) {
        Note("few modules are where its four edges should have them", grid.Corners());
        continue;
      }
      const Place place{grid.Modules(), grid.Corners()};
      if (IsVain(place)) continue;
      if (Decode(grid, fixed)) return;
      vainPlaces_.push_back(place);
      Note(whySilent_.empty() ? "modules that cannot be read" : whySilent_, grid.Corners());
      if (share > kPlainShare && alternation > kPlainAlternation) sawUnread_ = true;
    }
  }

  bool Decode(ModuleGrid& grid, const GrayImage& fixed) {
    whySilent_.clear();
    const auto decode = [&](const GrayImage& modules) {
      return modules.Width() % 2 ? DataMatrixEcc000140Decoder::Decode(modules)
                                 : DataMatrixEcc200Decoder::Decode(modules, &whySilent_);
    };
    auto text = GridSampler::Read(grid, image_, fixed, DataMatrixEcc200Decoder::Validate, decode);
    return Add(std::move(text), grid.Corners());
  }

  // Modules may be too small, blurred or noisy for that. Begins with what looks most like a symbol.
  void ReadDrawn(std::span<const DataMatrixFinderL> finders) {
    constexpr float kLeastLikeness = 0.6f;  // by crowds
    constexpr int kMostVain = 5;            // one after the other
    using Guesses = std::vector<DataMatrixFrame>;
    std::vector<Guesses> all;
    for (const DataMatrixFinderL& finder : finders) {
      if (context_.IsTimedOut()) return;
      if (IsRead(finder.upper, finder.right) || IsKnown(finder)) continue;
      known_.push_back(finder);
      Guesses guesses = DataMatrixFrame::GuessAll(image_, finder);
      if (guesses.empty() || guesses[0].likeness < kLeastLikeness) continue;
      all.push_back(std::move(guesses));
    }
    const auto likeness = [](const Guesses& guesses) { return guesses[0].likeness; };
    std::ranges::stable_sort(all, std::greater(), likeness);
    for (Guesses& guesses : all) {
      if (vain_ == kMostVain || context_.IsTimedOut()) return;
      if (IsRead(guesses[0].corners[0], guesses[0].corners[2])) continue;
      const size_t before = symbols_.size();
      failures_.Guard([&] { ReadDrawn(std::move(guesses)); });
      vain_ = symbols_.size() > before ? 0 : vain_ + 1;
    }
  }

  void ReadDrawn(std::vector<DataMatrixFrame> guesses) {
    for (const DataMatrixFrame& frame : FitAll(std::move(guesses))) {
      ModuleDrawing drawing(image_, frame.corners, DataMatrixFrame::FixedModules(frame.modules));
      for (int round = 0; round < 4; ++round) {
        drawing.Improve();
        if (Add(DataMatrixEcc200Decoder::Decode(drawing.Modules()), drawing.Corners())) return;
      }
      Note("a drawing of it that cannot be read", drawing.Corners());
    }
  }

  // None where they lie as others that were no frames.
  std::vector<DataMatrixFrame> FitAll(std::vector<DataMatrixFrame> guesses) {
    const Place place{{}, guesses[0].corners};
    if (IsVain(place)) return {};
    auto frames = DataMatrixFrame::FitAll(image_, std::move(guesses));
    if (frames.empty()) vainPlaces_.push_back(place);
    return frames;
  }

  struct Place {
    Size modules;  // none where no size fits
    PointQuad corners;
  };
  // Several views show the same edges.
  bool IsVain(const Place& place) const {
    constexpr float kMostAside = 0.003f;  // of a side
    const float most = kMostAside * Length(place.corners[2] - place.corners[0]);
    return std::ranges::any_of(vainPlaces_, [&](const Place& other) {
      return place.modules == other.modules &&
             std::ranges::equal(place.corners, other.corners,
                                [&](PointF a, PointF b) { return Length(a - b) < most; });
    });
  }

  bool IsKnown(const DataMatrixFinderL& finder) const {
    WorkLimit::Count(std::ssize(known_));
    const float most = finder.module / 2;
    return std::ranges::any_of(known_, [&](const DataMatrixFinderL& other) {
      const auto isNear = [&](PointF a, PointF b) { return Dot(a - b, a - b) < most * most; };
      return isNear(finder.corner, other.corner) && isNear(finder.upper, other.upper) &&
             isNear(finder.right, other.right);
    });
  }

  bool Add(std::optional<EciBytes> text, const PointQuad& corners) {
    if (!text) return false;
    const auto [topLeft, topRight, bottomRight, bottomLeft] = corners;
    symbols_.push_back({std::move(*text), {topRight, topLeft, bottomLeft, bottomRight}});
    const auto outline = RoundCorners(symbols_.back().corners);
    places_.Add(outline);
    const auto [top, bottom] = std::ranges::minmax(outline, {}, &Point::y);
    for (int y = std::max(top.y, 0); y <= std::min(bottom.y, image_.Height() - 1); ++y) {
      const auto [left, right] = Geometry::CrossArea(outline, y);
      read_.Blacken(y, std::max(ToInt(left), 0), std::min(ToInt(right) + 1, image_.Width()));
    }
    WorkLimit::Forgive();
    return true;
  }

  const ImageView& plain_;
  const GrayImage& image_;
  const ScanContext& context_;
  std::vector<DataMatrixSymbol> symbols_;
  ReadPlaces places_;
  BitImage read_;  // the same places, dark
  bool sawUnread_ = false;
  std::string whySilent_;          // what is wrong with the data of the last one, if that is known
  std::vector<Place> vainPlaces_;  // what looked like a symbol at first
  std::vector<DataMatrixFinderL> known_;  // those that ReadDrawn saw
  int vain_ = 0;                          // of its last tries
  Failures failures_;                     // one candidate's, kept from the others
};

// Those that show what is noisy, tiny or blurred, until one shows a symbol.
void ReadOtherViews(ScanContext& context, Pass& pass) {
  if (!pass.HasRead()) pass.Read(context.Filled());
  if (!pass.HasRead() && context.Enlarged()) pass.Read(*context.Enlarged());
  if (!pass.HasRead()) pass.Read(context.Sharpened());
}

}  // namespace

std::vector<DataMatrixSymbol> ReadAll(ScanContext& context) {
  Pass pass(context);
  pass.Read(context.Plain());
  if (!pass.HasRead() && !context.Plain().Contrast().IsPaperEven()) {
    const ImageView& filled = context.Filled();
    pass.ReadShaded(filled.Scale() < 1 ? filled : context.Plain());
  }
  if (pass.HasRead()) pass.ReadPale();
  if (pass.SawUnread()) ReadOtherViews(context, pass);
  pass.ReadDotted();
  return pass.TakeSymbols();
}

std::vector<DataMatrixSymbol> ReadHard(ScanContext& context) {
  Pass pass(context);
  pass.ReadPale();
  if (context.IsCutOut()) ReadOtherViews(context, pass);
  return pass.TakeSymbols();
}

}  // namespace korvo::scanner::DataMatrixReader
