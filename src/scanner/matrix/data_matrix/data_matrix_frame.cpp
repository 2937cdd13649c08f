/*
 * Works out which symbol sizes, and which four corners, suit an L of solid edges. GuessAll scores
 * sizes with plausible modules on the parallelogram that the L spans; FitAll takes that list, best
 * first, and nudges the corners to where the picture matches better. Both rank by Likeness, a
 * correlation of gray values along the border with the expected light and dark, and FitAll lets
 * the alternation of modules decide at the end.
 */
#include "scanner/matrix/data_matrix/data_matrix_frame.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <span>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/data_matrix/data_matrix_timing_reader.h"
#include "scanner/matrix/module_grid.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::scanner {
namespace {

constexpr float kHopeless = 0.78f;  // likeness: more fitting would not make it enough

// How much the picture looks like such edges between these corners: -1 to 1.
class Likeness {
 public:
  Likeness(const GrayImage& image, Size modules) : sampler_(image), modules_(modules) {}

  // Compares eight lines with the expected pattern: for each side one in the paper and one through
  // the middle of the border modules. As a correlation it ignores brightness and contrast, so a
  // faint print can score as high as a strong one. The sums are members that restart here, so one
  // object cannot serve two calls at once.
  float Of(const PointQuad& c) {
    constexpr float kPaper = 0.7f;  // modules beside the edges
    WorkLimit::Count(600);
    count_ = grays_ = squares_ = lights_ = products_ = 0;
    const auto lookAlong = [&](PointF a, PointF b, PointF inwards, int modules, bool isSolid) {
      Look(a - inwards * kPaper, b - inwards * kPaper, modules, [](int) { return true; });
      Look(a + inwards * 0.5f, b + inwards * 0.5f, modules,
           [&](int i) { return !isSolid && i % 2 != 0; });
    };
    const PointF down = (c[3] - c[0]) * (1.0f / modules_.height);
    const PointF right = (c[1] - c[0]) * (1.0f / modules_.width);
    // Both alternating sides are walked away from the solid edge they touch, because module 0 has
    // to be a dark one: the upper side from the left, the right one from below.
    lookAlong(c[0], c[1], down, modules_.width, false);
    lookAlong(c[3], c[2], down * -1, modules_.width, true);
    lookAlong(c[3], c[0], right, modules_.height, true);
    lookAlong(c[2], c[1], right * -1, modules_.height, false);
    // A light place counts 1 and a dark one 0, so the squares of the pattern add up to lights_
    // itself. For 10 by 10 modules there are 80 places, 50 of them light, and pattern is 50 - 2500
    // / 80 = 18.75.
    const float spread = squares_ - grays_ * grays_ / count_;
    const float common = products_ - grays_ * lights_ / count_;
    const float pattern = lights_ - lights_ * lights_ / count_;
    // An evenly gray picture has no spread to divide by and counts as no likeness.
    return spread > 0 ? common / std::sqrt(spread * pattern) : 0;
  }

 private:
  template <typename IsLight>
  void Look(PointF from, PointF to, int modules, IsLight isLight) {
    // An odd number apart, so that light and dark ones take turns.
    constexpr int kEnough = 16;
    // The division comes before the lowest bit is set: 144 modules give 9 and thus 16 places, 32
    // give 3 and 11. The most is 31 places, for 31 modules, which in groups of four just fills the
    // array.
    const int apart = modules / kEnough | 1;
    const PointF module = (to - from) * (1.0f / static_cast<float>(modules));
    const int count = (modules + apart - 1) / apart;
    const PointF step = module * static_cast<float>(apart);
    PointF p = from + module * 0.5f;
    // Of larger modules in pixels no more is seen by looking between these.
    constexpr float kLargeModule = 5;
    const bool isLarge = Dot(module, module) > kLargeModule * kLargeModule;
    std::array<float, 2 * kEnough> seen;
    for (int i = 0; i < count; i += 4) {
      FourFloats x, y;
      for (int k = 0; k < 4; ++k, p = p + step) x[k] = p.x, y[k] = p.y;
      StoreFour(isLarge ? sampler_.Nearest({x, y}) : sampler_.Bilinear({x, y}), &seen[i]);
    }
    float grays = 0, squares = 0, products = 0;
    int lights = 0;
    for (int i = 0; i < count; ++i) {
      const float gray = seen[i];
      const bool light = isLight(i * apart);
      lights += light;
      grays += gray;
      squares += gray * gray;
      products += light ? gray : 0;
    }
    count_ += static_cast<float>(count);
    lights_ += static_cast<float>(lights);
    grays_ += grays;
    squares_ += squares;
    products_ += products;
  }

  const FourSampler sampler_;
  const Size modules_;
  float count_, grays_, squares_, lights_, products_;  // sums over all places
};

// As if seen from above.
PointQuad CornersOf(const DataMatrixFinderL& finder) {
  // Completes a parallelogram: corner (10, 50), upper (10, 10) and right (50, 50) put the far one
  // at (50, 10). Likeness and the bits in Fit count on this order, clockwise from the upper left.
  const PointF far = finder.upper + finder.right - finder.corner;
  return {finder.upper, far, finder.right, finder.corner};
}

// Moves the corners, one and two at a time, to where the likeness is greatest: by so many modules,
// one after the other, until it is hopeless.
void Fit(const GrayImage& image, std::initializer_list<float> steps, int rounds,
         DataMatrixFrame& frame) {
  // One bit each: single corners, the two sides that are less plain, all.
  constexpr unsigned kMoved[] = {1, 2, 4, 8, 1 | 2, 2 | 4, 1 | 2 | 4 | 8};
  // A reference, so a move that helps is at once where the next one starts. On entry the likeness
  // in the frame must belong to these corners and this size, as moves are measured against it.
  const PointQuad& c = frame.corners;
  Likeness likenesses(image, frame.modules);
  for (const float step : steps) {
    for (int round = 0; round < rounds; ++round) {
      const PointF right = (c[1] - c[0]) * (step / static_cast<float>(frame.modules.width));
      const PointF down = (c[3] - c[0]) * (step / static_cast<float>(frame.modules.height));
      const float before = frame.likeness;
      for (const unsigned moved : kMoved) {
        for (const PointF way : {right, down, right * -1, down * -1}) {
          PointQuad corners = c;
          for (int i = 0; i < 4; ++i) {
            if (moved >> i & 1) corners[i] = corners[i] + way;
          }
          const float likeness = likenesses.Of(corners);
          if (likeness <= frame.likeness) continue;
          frame.corners = corners;
          frame.likeness = likeness;
        }
      }
      if (frame.likeness < kHopeless || frame.likeness == before) break;
    }
    if (frame.likeness < kHopeless) return;
  }
}

// Leaves those that look best, the best one first. False where there are no such edges at all.
bool FitRoughly(const GrayImage& image, std::vector<DataMatrixFrame>& frames) {
  constexpr float kStep = 0.75f;    // modules
  constexpr size_t kMostTried = 5;  // sizes
  if (frames.empty()) return false;
  // Paper and solid edges look alike for all sizes: the first one tells whether they are there, and
  // about where.
  Fit(image, {kStep}, 2, frames[0]);
  if (frames[0].likeness < kHopeless) return false;
  const Size fitted = frames[0].modules;
  const PointQuad corners = frames[0].corners;
  for (DataMatrixFrame& frame : std::span(frames).subspan(1)) {
    // The corners fitted for the first size are tried for the others, which keep their own guess
    // where that scores at least as well.
    const float likeness = Likeness(image, frame.modules).Of(corners);
    if (likeness <= frame.likeness) continue;
    frame.corners = corners;
    frame.likeness = likeness;
  }
  std::ranges::sort(frames, std::greater(), &DataMatrixFrame::likeness);
  if (frames.size() > kMostTried) frames.resize(kMostTried);
  for (DataMatrixFrame& frame : frames) {
    if (frame.modules != fitted) Fit(image, {kStep}, 1, frame);
  }
  // Fitting changed the scores, and KeepAlternating cuts from the end of this order.
  std::ranges::sort(frames, std::greater(), &DataMatrixFrame::likeness);
  return true;
}

// Measures alternation at the present corners, drops what is below the least, then keeps the first
// ones. The order stays as it came, so the caller decides which ones a cut spares.
void KeepAlternating(const GrayImage& image, float least, size_t most,
                     std::vector<DataMatrixFrame>& frames) {
  for (DataMatrixFrame& frame : frames) {
    const ModuleGrid grid(frame.modules, frame.corners);
    frame.alternation = DataMatrixTimingReader::Alternation(grid, image);
  }
  std::erase_if(frames, [&](const DataMatrixFrame& frame) { return frame.alternation < least; });
  if (frames.size() > most) frames.resize(most);
}

}  // namespace

// Draws one pixel per module and leaves the data unknown. Larger symbols have several regions,
// each with its own border: with regionColumns 14 the pattern repeats after 16, so columns 0 and
// 16 are both solid. A size that is not in the table is drawn as one region.
GrayImage DataMatrixFrame::FixedModules(Size modules) {
  const auto* size = symbology::DataMatrixSizeTable::Find(modules.height, modules.width);
  const int regionColumns = size ? size->regionColumns + 2 : modules.width;
  const int regionRows = size ? size->regionRows + 2 : modules.height;
  const auto colour = [](bool isDark) { return isDark ? ModuleGrid::kDark : ModuleGrid::kLight; };
  GrayImage fixed(modules.width, modules.height, ModuleGrid::kUnknown);
  for (int y = 0; y < modules.height; ++y) {
    const int row = regionRows - 1 - y % regionRows;  // from below
    for (int x = 0; x < modules.width; ++x) {
      const int column = x % regionColumns;
      uint8_t& module = fixed.Row(y)[x];
      if (row == regionRows - 1) module = colour(column % 2 == 0);
      if (column == regionColumns - 1) module = colour(row % 2 == 0);
      if (column == 0 || row == 0) module = ModuleGrid::kDark;
    }
  }
  return fixed;
}

bool DataMatrixFrame::IsSquareOutline(const GrayImage& image, const DataMatrixFinderL& finder) {
  constexpr int kSamples = 16, kLeastDark = 14;  // by photographs
  constexpr float kInk = 0.7f;                   // of the contrast of the solid edges, at least
  const PointQuad c = CornersOf(finder);
  const PointF right = (c[1] - c[0]) * (finder.module / Length(c[1] - c[0]));
  const PointF down = (c[3] - c[0]) * (finder.module / Length(c[3] - c[0]));
  const auto forEach = [&](PointF from, PointF to, PointF inwards, auto see) {
    for (int i = 0; i < kSamples; ++i) {
      // In step with no modules.
      const float aside = static_cast<float>(7 * i % kSamples) / kSamples;
      // The offsets take each sixteenth once: 0 for i = 0, 7/16 for 1, 14/16 for 2, 5/16 for 3.
      const PointF p = from + (to - from) * ((static_cast<float>(i) + aside) / kSamples) + inwards;
      see(image.Bilinear(p.x, p.y));
    }
  };
  const auto mean = [&](PointF from, PointF to, PointF inwards) {
    int sum = 0;
    forEach(from, to, inwards, [&](int gray) { sum += gray; });
    return static_cast<float>(sum) / kSamples;
  };
  // Two means of paper less two of ink make twice the contrast, hence the half below. Paper at 200
  // and ink at 40 give 320; a side whose own paper is 180 must then be darker than 180 - 0.7 * 160
  // = 68.
  const float contrast = mean(c[3], c[2], down * 0.7f) + mean(c[3], c[0], right * -0.7f) -
                         mean(c[3], c[2], down * -0.5f) - mean(c[3], c[0], right * 0.5f);
  // Light may fall off towards the others: they are compared with their own paper.
  const auto isSolid = [&](PointF from, PointF to, PointF inwards) {
    const float ink = mean(from, to, inwards * -0.7f) - kInk * contrast / 2;
    int dark = 0;
    forEach(from, to, inwards * 0.5f, [&](int gray) { dark += static_cast<float>(gray) < ink; });
    return dark >= kLeastDark;
  };
  // Without contrast the limit would not lie below the paper, and bare paper could pass for ink.
  return contrast > 0 && isSolid(c[0], c[1], down) && isSolid(c[2], c[1], right * -1);
}

std::vector<DataMatrixFrame> DataMatrixFrame::GuessAll(const GrayImage& image,
                                                       const DataMatrixFinderL& finder) {
  constexpr float kMostStretch = 1.35f;  // of modules; by crowds
  constexpr float kLeastModule = 0.7f;   // pixels
  constexpr float kMostMistaken = 3;     // the width of a blurred edge against its own
  const float width = Length(finder.right - finder.corner);
  const float height = Length(finder.upper - finder.corner);
  const auto isLike = [](float a, float b, float most) { return a < most * b && b < most * a; };
  const PointQuad corners = CornersOf(finder);
  std::vector<DataMatrixFrame> frames;
  if (IsSquareOutline(image, finder)) return frames;
  for (const auto& size : symbology::DataMatrixSizeTable::kSizes) {
    // Edges of 100 pixels each rule out 8 rows by 18 columns: 12.5 pixels down is more than 1.35
    // times the 5.6 across.
    const float across = width / size.columns, down = height / size.rows;
    if (std::min(across, down) < kLeastModule || !isLike(across, down, kMostStretch)) continue;
    // With the same edges and a finder module of 10 pixels, 26 columns (3.8 pixels) still pass and
    // 32 (3.1) do not.
    if (!isLike(across, finder.module, kMostMistaken)) continue;
    const Size modules{size.columns, size.rows};
    frames.push_back({modules, corners, Likeness(image, modules).Of(corners), 0});
  }
  std::ranges::sort(frames, std::greater(), &DataMatrixFrame::likeness);
  return frames;
}

std::vector<DataMatrixFrame> DataMatrixFrame::FitAll(const GrayImage& image,
                                                     std::vector<DataMatrixFrame> frames) {
  // By crowds.
  constexpr float kLeastLikeness = 0.84f, kLeastAlternation = 0.62f, kLeastAtFirst = 0.2f;
  constexpr float kMostBehind = 0.03f;          // the one that looks best
  constexpr size_t kMostFitted = 3, kMost = 2;  // sizes, and those that are left
  if (!FitRoughly(image, frames)) return {};
  KeepAlternating(image, kLeastAtFirst, kMostFitted, frames);
  for (DataMatrixFrame& frame : frames) Fit(image, {0.4f, 0.2f}, 2, frame);
  float least = kLeastLikeness;
  // The bar rises with the best one: a likeness of 0.95 asks 0.92 of the others, while 0.85 leaves
  // it at 0.84.
  for (const DataMatrixFrame& frame : frames) least = std::max(least, frame.likeness - kMostBehind);
  std::erase_if(frames, [&](const DataMatrixFrame& frame) { return frame.likeness < least; });
  // The corners have moved since the first call, so alternation is measured again, now against the
  // strict limit. At most three frames are left by now, so none is cut by number.
  KeepAlternating(image, kLeastAlternation, kMostFitted, frames);
  std::ranges::sort(frames, std::greater(), &DataMatrixFrame::alternation);
  if (frames.size() > kMost) frames.resize(kMost);
  return frames;
}

}  // namespace korvo::scanner
