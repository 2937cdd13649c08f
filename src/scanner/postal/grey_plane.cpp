/*
 * Gives grey levels between pixels, and beyond the picture too: the constructor keeps a lightened
 * copy of each of its four edges, and PixelAt reads these for places outside, so that a narrow bar
 * cut off by the edge doesn't seem to go on.
 */
#include "scanner/postal/grey_plane.h"

#include "common/numbers.h"
#include "scanner/imaging/min_max_filter.h"

namespace korvo::scanner {
namespace {

// Of pixels in a row, each as light as the lightest one of 24 to each side.
GrayImage Lighten(const GrayImage& edge) { return MinMaxFilter(edge, 2 * 24 + 1).maximum; }

GrayImage RowOf(const GrayImage& image, int y) {
  GrayImage row(image.Width(), 1);
  std::copy_n(image.Row(y), image.Width(), row.Row(0));
  return row;
}

GrayImage ColumnOf(const GrayImage& image, int x) {
  // Lies on its side, so that PixelAt finds row y of the picture at index y.
  GrayImage column(image.Height(), 1);
  for (int y = 0; y < image.Height(); ++y) column.Row(0)[y] = image.Row(y)[x];
  return column;
}

}  // namespace

GreyPlane::GreyPlane(const GrayImage& image) : image_(image) {
  if (image.IsEmpty()) return;
  paper_ = {Lighten(RowOf(image, 0)), Lighten(RowOf(image, image.Height() - 1)),
            Lighten(ColumnOf(image, 0)), Lighten(ColumnOf(image, image.Width() - 1))};
}

float GreyPlane::AtEdge(PointD p) const {
  // Rounds down below zero too, which keeps the shares within 0 to 1: -0.25 gives pixel -1 and a
  // share of 0.75.
  const double x = std::floor(ToMiddles(p.x)), y = std::floor(ToMiddles(p.y));
  const float right = static_cast<float>(ToMiddles(p.x) - x);
  const float below = static_cast<float>(ToMiddles(p.y) - y);
  const auto row = [&](int at) {
    return std::lerp(PixelAt(ToInt(x), at), PixelAt(ToInt(x) + 1, at), right);
  };
  return std::lerp(row(ToInt(y)), row(ToInt(y) + 1), below);
}

float GreyPlane::PixelAt(int x, int y) const {
  if (image_.Contains({x, y})) return image_.Row(y)[x];
  const int column = std::clamp(x, 0, image_.Width() - 1);
  const int row = std::clamp(y, 0, image_.Height() - 1);
  // Comes before left and right, so corners belong to the top or bottom: (-5, -2) reads the first
  // pixel of the top.
  if (y < 0) return paper_.top.Row(0)[column];
  if (y > row) return paper_.bottom.Row(0)[column];
  return (x < 0 ? paper_.left : paper_.right).Row(0)[row];
}

}  // namespace korvo::scanner
