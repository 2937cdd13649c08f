#include "scanner/matrix/data_matrix/data_matrix_sharp_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "common/numbers.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/pixel_shares.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::scanner::DataMatrixSharpReader {
namespace {

constexpr double kLeastModule = 0.98, kMostModule = 2.2;  // pixels
constexpr float kLeastDark = 0.02f;                       // of a pixel that isn't paper

// Along a row or column, or none.
std::optional<Point> UprightWay(PointF way) {
  const float x = std::abs(way.x), y = std::abs(way.y);
  if (std::min(x, y) > 1.5f) return std::nullopt;
  return x > y ? Point{way.x > 0 ? 1 : -1, 0} : Point{0, way.y > 0 ? 1 : -1};
}

// What lies between the solid edges and a little around it, turned so that they are on the left and
// below.
class Patch {
 public:
  static constexpr int kMargin = 3;

  static std::optional<Patch> At(const GrayImage& image, const DataMatrixFinderL& finder) {
    const auto right = UprightWay(finder.right - finder.corner);
    const auto down = UprightWay(finder.corner - finder.upper);
    if (!right || !down || Dot(*right, *down) != 0) return std::nullopt;
    const Size size{Pixels(finder.right - finder.corner), Pixels(finder.upper - finder.corner)};
    const Patch patch(image, finder.upper, *right, *down, size);
    return patch.HasEvenEdges() && patch.MayAlternate() ? std::optional(patch) : std::nullopt;
  }

  int Width() const { return size_.width + 2 * kMargin; }
  int Height() const { return size_.height + 2 * kMargin; }
  PointF ToImage(double x, double y) const {
    return {static_cast<float>(origin_.x + x * right_.x + y * down_.x),
            static_cast<float>(origin_.y + x * right_.y + y * down_.y)};
  }
  // From 0 for paper to 1 for ink; nothing where both look alike.
  FloatImage Darkness() const {
    constexpr float kLeastContrast = 40;
    FloatImage dark(Width(), Height());
    for (int y = 0; y < Height(); ++y) {
      for (int x = 0; x < Width(); ++x) dark.Row(y)[x] = static_cast<float>(Gray(x, y));
    }
    const auto [darkest, lightest] = std::ranges::minmax(dark.Data());
    const float paper = lightest, contrast = lightest - darkest;
    if (contrast < kLeastContrast) return {};
    for (float& pixel : dark.Data()) pixel = (paper - pixel) / contrast;
    return dark;
  }

 private:
  Patch(const GrayImage& image, PointF upper, Point right, Point down, Size size)
      : image_(&image), right_(right), down_(down), size_(size) {
    origin_ = {std::round(upper.x), std::round(upper.y)};
    origin_ = ToImage(-kMargin, -kMargin);
  }
  static int Pixels(PointF way) { return ToInt(std::round(Length(way))); }

  int Gray(int x, int y) const { return image_->GetPixel(ToImage(x + 0.5, y + 0.5)); }

  // Only what a computer drew is as dark all along: nearly everything else ends here.
  bool HasEvenEdges() const {
    const int below = Height() - kMargin;
    return IsEven(size_.height, [&](int i, int out) { return Gray(kMargin - out, kMargin + i); }) &&
           IsEven(size_.width, [&](int i, int out) { return Gray(kMargin + i, below - 1 + out); });
  }
  // grayAt(i, out) is so many pixels outside of the dark ones. The first pixel outside may be
  // partly dark, and the next one then shows data, too.
  template <typename GrayAt>
  static bool IsEven(int length, GrayAt grayAt) {
    constexpr int kSamples = 10, kMostUneven = 4;
    const auto isLike = [](int a, int b) { return std::abs(a - b) <= kMostUneven; };
    const int middle = length / 2;
    const int out = isLike(grayAt(middle, 1), grayAt(middle, 2)) ? 0 : 1;
    for (int i = 1; i < kSamples; ++i) {
      if (!isLike(grayAt(i * length / kSamples, out), grayAt(middle, out))) return false;
    }
    return true;
  }

  // Whether there are modules where the solid edges end, not paper or the lines of a table.
  bool MayAlternate() const {
    constexpr int kLeastChange = 20;
    const auto varies = [](auto grayAt) {
      int least = 255, most = 0;
      for (int i = 2; i < 10; ++i) {
        least = std::min(least, grayAt(i));
        most = std::max(most, grayAt(i));
      }
      return most - least >= kLeastChange;
    };
    return varies([&](int i) { return Gray(kMargin + i, kMargin); }) &&
           varies([&](int i) { return Gray(Width() - kMargin - 1, Height() - kMargin - 1 - i); });
  }

  const GrayImage* image_;
  Point right_, down_;
  Size size_;
  PointF origin_;
};

// Where the symbol's edges lie, in pixels.
struct Sides {
  double left, top, right, bottom;
};

// The outermost pixel that shows something, near where the finder saw an edge.
template <typename DarkAt>
int Outermost(int place, int outwards, DarkAt darkAt) {
  for (int i = 0; i < 2 && darkAt(place) < kLeastDark; ++i) place -= outwards;
  for (int i = 0; i < 2 && darkAt(place + outwards) >= kLeastDark; ++i) place += outwards;
  return place;
}

// The solid edges tell all of them: they are dark from one end to the other.
Sides Measure(const FloatImage& dark) {
  const int lastX = dark.Width() - 1 - Patch::kMargin, lastY = dark.Height() - 1 - Patch::kMargin;
  const auto inColumn = [&](int x) { return dark.Row(dark.Height() / 2)[x]; };
  const auto inRow = [&](int y) { return dark.Row(y)[dark.Width() / 2]; };
  const int column = Outermost(Patch::kMargin, -1, inColumn), row = Outermost(lastY, 1, inRow);
  const float left = inColumn(column), bottom = inRow(row);
  const int top = Outermost(Patch::kMargin, -1, [&](int y) { return dark.Row(y)[column]; });
  const int right = Outermost(lastX, 1, [&](int x) { return dark.Row(row)[x]; });
  return {column + 1.0 - left, top + 1.0 - std::min(dark.Row(top)[column] / left, 1.0f),
          right + double{std::min(dark.Row(row)[right] / bottom, 1.0f)}, row + double{bottom}};
}

// How modules of one size lie between two ends. Where they don't fill the last pixel, software
// mostly does, at either end. Some moves all edges to the next pixel.
struct Division {
  double side = 0;
  bool isFromEnd = false, isRounded = false;

  std::vector<double> Edges(double from, double to, int modules) const {
    std::vector<double> edges(modules + 1);
    for (int i = 0; i <= modules; ++i) {
      edges[i] = isFromEnd ? to - (modules - i) * side : from + i * side;
      if (isRounded) edges[i] = std::round(edges[i]);
    }
    edges.front() = from;
    edges.back() = to;
    return edges;
  }
};

// Pixels that show modules in turns, as dark as a pixel of ink where they are.
struct Timing {
  std::vector<float> dark;
  double from, to;
  int firstDark;  // module

  // Whether half of it is dark.
  bool MayAlternate() const {
    double sum = 0;
    for (const float pixel : dark) sum += pixel;
    return std::abs(sum / (to - from) - 0.5) < 0.1;
  }

  // How it is divided into so many modules, if it is.
  std::optional<Division> Divide(int modules) const {
    constexpr double kMostError = 0.1;  // of a pixel; others have five times as much
    constexpr int kSteps = 20;          // for a pixel
    double least = kMostError * kMostError * modules;
    std::optional<Division> best;
    for (const bool isRounded : {false, true}) {
      for (const bool isFromEnd : {false, true}) {
        for (int i = 0; i <= kSteps; ++i) {
          const double missing = static_cast<double>(i) / kSteps;
          const Division division{(to - from - missing) / modules, isFromEnd, isRounded};
          const double error = Error(division.Edges(from, to, modules));
          if (error >= least) continue;
          least = error;
          best = division;
        }
      }
    }
    return best;
  }

 private:
  double Error(const std::vector<double>& edges) const {
    std::vector<double> rest(dark.begin(), dark.end());
    for (size_t i = firstDark; i + 1 < edges.size(); i += 2) {
      PixelShares::ForEachPixel(edges[i], edges[i + 1],
                                [&](int pixel, double share) { rest[pixel] -= share; });
    }
    double error = 0;
    for (const double pixel : rest) error += pixel * pixel;
    return error;
  }
};

// `darkAt` tells of a line of pixels. The outermost one shows nothing but these modules; where it
// shows little, the next one shows little else.
template <typename DarkAt>
Timing MakeTiming(double from, double to, int firstDark, int outermost, int inwards, double share,
                  DarkAt darkAt) {
  constexpr double kEnough = 0.1;
  if (share < kEnough) outermost += inwards, share = 1;
  Timing timing{{}, from, to, firstDark};
  timing.dark.resize(static_cast<size_t>(std::ceil(to)));
  for (int i = static_cast<int>(from); i < to; ++i) {
    timing.dark[i] = static_cast<float>(darkAt(i, outermost) / share);
  }
  return timing;
}

GrayImage ToGray(const FloatImage& dark) {
  GrayImage gray(dark.Width(), dark.Height());
  std::ranges::transform(dark.Data(), gray.Data().begin(), [](float value) {
    return static_cast<uint8_t>(std::clamp(255.5f * (1 - value), 0.0f, 255.0f));
  });
  return gray;
}

}  // namespace

std::vector<Symbol> FindAll(const GrayImage& image, const DataMatrixFinderL& finder) {
  constexpr double kMostStretch = 1.08;  // of short sides, by less than a pixel
  if (finder.module > 2 * kMostModule) return {};
  const auto patch = Patch::At(image, finder);
  if (!patch) return {};
  const FloatImage dark = patch->Darkness();
  if (dark.IsEmpty()) return {};
  const auto [left, top, right, bottom] = Measure(dark);
  const double width = right - left, height = bottom - top;
  const int row = static_cast<int>(top), column = static_cast<int>(std::ceil(right)) - 1;
  const Timing across = MakeTiming(left, right, 0, row, 1, row + 1 - top,
                                   [&](int x, int y) { return dark.Row(y)[x]; });
  const Timing down = MakeTiming(top, bottom, 1, column, -1, right - column,
                                 [&](int y, int x) { return dark.Row(y)[x]; });
  if (!across.MayAlternate() || !down.MayAlternate()) return {};
  std::vector<Symbol> symbols;
  for (const auto& size : symbology::DataMatrixSizeTable::kSizes) {
    const auto [least, most] = std::minmax({width / size.columns, height / size.rows});
    if (least < kLeastModule || most > kMostModule || most > kMostStretch * least) continue;
    const auto columns = across.Divide(size.columns);
    const auto rows = columns ? down.Divide(size.rows) : std::nullopt;
    if (!rows) continue;
    const FloatImage modules =
        PixelShares::FindModules(dark, PixelShares(columns->Edges(left, right, size.columns)),
                                 PixelShares(rows->Edges(top, bottom, size.rows)));
    symbols.push_back({ToGray(modules),
                       {patch->ToImage(left, top), patch->ToImage(right, top),
                        patch->ToImage(right, bottom), patch->ToImage(left, bottom)}});
  }
  return symbols;
}

}  // namespace korvo::scanner::DataMatrixSharpReader
