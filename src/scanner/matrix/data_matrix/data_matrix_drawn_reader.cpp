#include "scanner/matrix/data_matrix/data_matrix_drawn_reader.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <utility>

#include "common/numbers.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/pixel_shares.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::scanner::DataMatrixDrawnReader {
namespace {

constexpr int kLeastEdge = 7;  // pixels; those at its ends may look like paper
constexpr double kLeastModule = 0.98, kMostModule = 2.2;  // pixels; by sharp
constexpr float kLeastDark = 0.02f;                       // of a pixel that isn't paper

// Where two straight edges round something dark meet.
struct Corner {
  Point place;        // between pixels
  Point right, down;  // along the edges of an upright symbol, whose corner is below on the left
};

// What lies between the solid edges and a little around it, turned so that they are on the left and
// below.
class Patch {
 public:
  static constexpr int kMargin = 3;

  static std::optional<Patch> At(const GrayImage& image, const Corner& corner) {
    Patch patch(image, corner);
    if (!patch.HasModules()) return std::nullopt;
    const int width = patch.EvenLength([&](int i, int out) { return patch.Gray(i, out - 1); });
    if (width < kLeastEdge) return std::nullopt;
    const int height = patch.EvenLength([&](int i, int out) { return patch.Gray(-out, -1 - i); });
    // The smallest ones have 10 by 10 modules, or 8 by 18.
    if (height < kLeastEdge || std::max(width, height) < 9) return std::nullopt;
    patch.size_ = {width, height};
    patch.origin_ = patch.ToImage(Point{-kMargin, -height - kMargin});
    return patch.MayAlternate() ? std::optional(patch) : std::nullopt;
  }

  int Width() const { return size_.width + 2 * kMargin; }
  int Height() const { return size_.height + 2 * kMargin; }
  template <typename T>
  BasicPoint<T> ToImage(BasicPoint<T> p) const {
    return {origin_.x + p.x * right_.x + p.y * down_.x, origin_.y + p.x * right_.y + p.y * down_.y};
  }
  // From 0 for paper to 1 for ink; nothing where both look alike.
  FloatImage Darkness() const {
    FloatImage dark(Width(), Height());
    for (int y = 0; y < Height(); ++y) {
      for (int x = 0; x < Width(); ++x) dark.Row(y)[x] = static_cast<float>(Gray(x, y));
    }
    const auto [darkest, lightest] = std::ranges::minmax(dark.Data());
    const float paper = lightest, contrast = lightest - darkest;
    if (contrast < 40) return {};
    for (float& pixel : dark.Data()) pixel = (paper - pixel) / contrast;
    return dark;
  }

 private:
  // Coordinates count from the corner at first.
  Patch(const GrayImage& image, const Corner& corner)
      : image_(&image), right_(corner.right), down_(corner.down), origin_(corner.place) {}

  int Gray(int x, int y) const {
    const Point p = ToImage(Point{x, y});
    return image_->GetPixel(p.x - (right_.x + down_.x < 0), p.y - (right_.y + down_.y < 0));
  }

  // Whether anything changes inside of the corner: wide bars and boxes are dark throughout.
  bool HasModules() const {
    int least = 255, most = 0;
    for (int y = 3; y < 12; y += 2) {
      for (int x = 3; x < 12; x += 2) {
        const int gray = Gray(x, -1 - y);
        least = std::min(least, gray);
        most = std::max(most, gray);
      }
      if (most - least >= 20) return true;
    }
    return false;
  }

  // How long an edge is equally dark, as only those are that a computer drew. grayAt(i, out) is so
  // many pixels from the corner and outside of the edge. The first one outside may be partly dark,
  // and the next one then shows data, too.
  template <typename GrayAt>
  static int EvenLength(GrayAt grayAt) {
    constexpr int kMostUneven = 4, kPlace = 4;
    const int out = grayAt(kPlace, 1) < grayAt(kPlace, 2) - kMostUneven;
    const int gray = grayAt(kPlace, out);
    int length = kPlace;
    while (length < 320 && std::abs(grayAt(length, out) - gray) <= kMostUneven) ++length;
    return length;
  }

  // Whether there are modules where the solid edges end, not paper or the lines of a table.
  bool MayAlternate() const {
    const auto varies = [](auto grayAt) {
      int least = 255, most = 0;
      for (int i = 2; i < 10; ++i) {
        least = std::min(least, grayAt(i));
        most = std::max(most, grayAt(i));
      }
      return most - least >= 20;
    };
    return varies([&](int i) { return Gray(kMargin + i, kMargin); }) &&
           varies([&](int i) { return Gray(Width() - kMargin - 1, Height() - kMargin - 1 - i); });
  }

  const GrayImage* image_;
  Point right_, down_;
  Point origin_;
  Size size_;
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
std::optional<Sides> Measure(const FloatImage& dark) {
  const int lastX = dark.Width() - 1 - Patch::kMargin, lastY = dark.Height() - 1 - Patch::kMargin;
  const auto inColumn = [&](int x) { return dark.Row(dark.Height() / 2)[x]; };
  const auto inRow = [&](int y) { return dark.Row(y)[dark.Width() / 2]; };
  const int column = Outermost(Patch::kMargin, -1, inColumn), row = Outermost(lastY, 1, inRow);
  const float left = inColumn(column), bottom = inRow(row);
  if (std::min(left, bottom) < kLeastDark) return std::nullopt;
  const int top = Outermost(Patch::kMargin, -1, [&](int y) { return dark.Row(y)[column]; });
  const int right = Outermost(lastX, 1, [&](int x) { return dark.Row(row)[x]; });
  return Sides{column + 1.0 - left, top + 1.0 - std::min(dark.Row(top)[column] / left, 1.0f),
               right + double{std::min(dark.Row(row)[right] / bottom, 1.0f)}, row + double{bottom}};
}

// How modules of one size lie between two ends. Where they don't fill the last pixel, software
// mostly does, at either end. Some moves all edges to the next pixel.
struct Division {
  double missing = 0;  // of that pixel
  bool isFromEnd = false, isRounded = false;
};

// Where each module of a division begins, and the last one ends.
class ModuleEdges {
 public:
  ModuleEdges(const Division& division, double from, double to, int modules)
      : from_(from),
        to_(to),
        side_((to - from - division.missing) / modules),
        first_(division.isFromEnd ? from + division.missing : from),
        modules_(modules),
        isRounded_(division.isRounded) {}

  double operator[](int i) const {
    if (i == 0) return from_;
    if (i == modules_) return to_;
    const double edge = first_ + i * side_;
    return isRounded_ ? std::round(edge) : edge;
  }
  int Modules() const { return modules_; }
  std::vector<double> All() const {
    std::vector<double> edges(modules_ + 1);
    for (int i = 0; i <= modules_; ++i) edges[i] = (*this)[i];
    return edges;
  }

 private:
  const double from_, to_, side_, first_;
  const int modules_;
  const bool isRounded_;
};

// Pixels that show modules in turns, as dark as a pixel of ink where they are.
struct Timing {
  std::vector<float> dark;  // and one of paper
  double from, to;
  int firstDark;  // module

  // Whether half of it is dark, and nowhere more pixels alike than a module has.
  bool MayAlternate() const {
    double sum = 0;
    float last = -1;
    int alike = 0;
    for (int i = static_cast<int>(from); i < to; ++i) {
      sum += dark[i];
      const bool isWhole = std::abs(dark[i] - 0.5f) > 0.4f;
      alike = isWhole && std::abs(dark[i] - last) < 0.1f ? alike + 1 : 1;
      if (alike > 3) return false;
      last = dark[i];
    }
    return std::abs(sum / (to - from) - 0.5) < 0.1;
  }

  // How it is divided into so many modules, if it is.
  std::optional<Division> Divide(int modules) const {
    constexpr double kMostError = 0.05;    // of a pixel; other sizes have ten times as much
    constexpr double kMostAtFirst = 0.25;  // where a quarter of a pixel may be missing
    constexpr double kFirstStep = 0.25, kStep = 0.05;
    constexpr double kNone = 0.01;  // as the greys of a picture have it
    Division best;
    const double most = kMostAtFirst * kMostAtFirst * modules;
    double least = std::min(Error({best, from, to, modules}, most), most);
    if (least < kNone * kNone * modules) return best;
    const auto look = [&](const Division& division) {
      const double error = Error({division, from, to, modules}, least);
      if (error >= least) return;
      least = error;
      best = division;
    };
    for (const bool isRounded : {false, true}) {
      for (const bool isFromEnd : {false, true}) {
        for (double missing = 0; missing <= 1; missing += kFirstStep) {
          look({missing, isFromEnd, isRounded});
        }
      }
    }
    if (least == most) return std::nullopt;
    const Division about = best;
    for (double more = kStep - kFirstStep; more < kFirstStep; more += kStep) {
      look({about.missing + more, about.isFromEnd, about.isRounded});
    }
    return least > kMostError * kMostError * modules ? std::nullopt : std::optional(best);
  }

 private:
  // What such modules leave of the pixels, in squares. Of what is no less than `most` it only tells
  // that.
  double Error(const ModuleEdges& edges, double most) const {
    double error = 0, rest = dark[0];
    int here = 0;
    const auto goTo = [&](int pixel) {
      for (; here < pixel; rest = dark[++here]) error += rest * rest;
    };
    for (int i = firstDark; i < edges.Modules() && error < most; i += 2) {
      PixelShares::ForEachPixel(edges[i], edges[i + 1], [&](int pixel, double share) {
        goTo(pixel);
        rest -= share;
      });
    }
    goTo(static_cast<int>(dark.size()) - 1);
    return error;
  }
};

// `darkAt` tells of a line of pixels. The outermost one shows nothing but these modules; where it
// shows little, the next one shows little else.
template <typename DarkAt>
Timing MakeTiming(double from, double to, int firstDark, int outermost, int inwards, double share,
                  DarkAt darkAt) {
  if (share < 0.1) outermost += inwards, share = 1;
  Timing timing{{}, from, to, firstDark};
  timing.dark.resize(static_cast<size_t>(std::ceil(to)) + 1);
  for (int i = static_cast<int>(from); i < to; ++i) {
    timing.dark[i] = static_cast<float>(darkAt(i, outermost) / share);
  }
  return timing;
}

// Calls see(from, to) for each stretch of so many pixels at least that are dark inside an edge and
// light outside of it.
template <typename See>
void ForEachRun(const uint64_t* inside, const uint64_t* outside, int words, See see) {
  constexpr int kWord = 64;
  int before = 0;  // pixels of a run that goes on
  for (int i = 0; i < words; ++i) {
    const uint64_t edge = inside[i] & ~outside[i];
    if (edge == 0 && before == 0) continue;
    const int more = before > 0 ? std::countr_one(edge) : 0;
    if (more == kWord) {
      before += kWord;
      continue;
    }
    if (before + more >= kLeastEdge) see(kWord * i - before, kWord * i + more);
    before = std::countl_one(edge);
    // Those inside of a word, where there are any.
    uint64_t starts = edge & edge >> 1;
    starts &= starts >> 2;
    starts &= starts >> (kLeastEdge - 4);
    while (starts != 0) {
      const int from = std::countr_zero(starts), length = std::countr_one(edge >> from);
      const int to = from + length;
      if (to == kWord) break;
      if (from >= more) see(kWord * i + from, kWord * i + to);
      starts = starts >> to << to;
    }
  }
}

GrayImage ToGray(const FloatImage& dark) {
  GrayImage gray(dark.Width(), dark.Height());
  std::ranges::transform(dark.Data(), gray.Data().begin(), [](float value) {
    return static_cast<uint8_t>(std::clamp(255.5f * (1 - value), 0.0f, 255.0f));
  });
  return gray;
}

// Calls see(corner) for those whose edges are long enough.
template <typename See>
void ForEachCorner(const BitImage& dark, See see) {
  // So many pixels above or below the edge are dark, and those beside them light.
  const auto isUpright = [&](int inside, int outside, int y, int way) {
    for (int i = 0; i < kLeastEdge; ++i) {
      if (!dark.IsDark(inside, y + i * way) || dark.IsDark(outside, y + i * way)) return false;
    }
    return true;
  };
  const std::vector<uint64_t> paper(dark.Words());
  for (int y = 0; y <= dark.Height(); ++y) {
    const uint64_t* above = y > 0 ? dark.Row(y - 1) : paper.data();
    const uint64_t* below = y < dark.Height() ? dark.Row(y) : paper.data();
    for (const bool isDarkAbove : {true, false}) {
      const uint64_t *inside = isDarkAbove ? above : below, *outside = isDarkAbove ? below : above;
      const int first = isDarkAbove ? y - 1 : y, way = isDarkAbove ? -1 : 1;
      ForEachRun(inside, outside, dark.Words(), [&](int from, int to) {
        const Point right{1, 0}, left{-1, 0}, in{0, way}, out{0, -way};
        // The pixel in the corner may be too light.
        for (const int aside : {0, 1}) {
          const int x = from - aside;
          if (!isUpright(x, x - 1, first + aside * way, way)) continue;
          see(isDarkAbove ? Corner{{x, y}, right, out} : Corner{{x, y}, in, left});
          break;
        }
        for (const int aside : {0, 1}) {
          const int x = to + aside;
          if (!isUpright(x - 1, x, first + aside * way, way)) continue;
          see(isDarkAbove ? Corner{{x, y}, in, right} : Corner{{x, y}, left, out});
          break;
        }
      });
    }
  }
}

// Mostly none or one: of all sizes whose edges alternate just as the picture does.
std::vector<Symbol> FindAt(const GrayImage& image, const Corner& corner) {
  constexpr double kMostStretch = 1.08;  // of short sides, by less than a pixel; by sharp
  const auto patch = Patch::At(image, corner);
  if (!patch) return {};
  const FloatImage dark = patch->Darkness();
  if (dark.IsEmpty()) return {};
  WorkLimit::Count(10 * std::ssize(dark.Data()));
  const auto sides = Measure(dark);
  if (!sides) return {};
  const auto [left, top, right, bottom] = *sides;
  const double width = right - left, height = bottom - top;
  const int row = static_cast<int>(top), column = static_cast<int>(std::ceil(right)) - 1;
  const Timing across = MakeTiming(left, right, 0, row, 1, row + 1 - top,
                                   [&](int x, int y) { return dark.Row(y)[x]; });
  const Timing down = MakeTiming(top, bottom, 1, column, -1, right - column,
                                 [&](int y, int x) { return dark.Row(y)[x]; });
  if (!across.MayAlternate() || !down.MayAlternate()) return {};
  const auto toImage = [&](double x, double y) {
    return Geometry::ToPointF(patch->ToImage(PointD{x, y}));
  };
  std::vector<Symbol> symbols;
  for (const auto& size : symbology::DataMatrixSizeTable::kSizes) {
    const auto [least, most] = std::minmax({width / size.columns, height / size.rows});
    if (least < kLeastModule || most > kMostModule || most > kMostStretch * least) continue;
    const auto columns = across.Divide(size.columns);
    const auto rows = columns ? down.Divide(size.rows) : std::nullopt;
    if (!rows) continue;
    const FloatImage modules = PixelShares::FindModules(
        dark, PixelShares(ModuleEdges(*columns, left, right, size.columns).All()),
        PixelShares(ModuleEdges(*rows, top, bottom, size.rows).All()));
    symbols.push_back(
        {ToGray(modules),
         {toImage(left, top), toImage(right, top), toImage(right, bottom), toImage(left, bottom)}});
  }
  return symbols;
}

}  // namespace

void FindAll(const GrayImage& image, const BitImage& dark,
             const std::function<bool(const Symbol&)>& see) {
  bool goesOn = true;
  ForEachCorner(dark, [&](const Corner& corner) {
    if (!goesOn) return;
    for (const Symbol& symbol : FindAt(image, corner)) goesOn = goesOn && see(symbol);
  });
}

}  // namespace korvo::scanner::DataMatrixDrawnReader
