#include "scanner/shapes/outline_tracer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr uint8_t kDark = 1, kWalked = 2;  // kWalked: along the top of the pixel

}  // namespace

void OutlineDirections::Add(int dx, int dy) {
  struct Piece {
    uint8_t bin;
    float length;
  };
  constexpr int kSide = 2 * kLongest + 1;
  static const auto pieces = [] {
    std::array<Piece, kSide * kSide> table{};
    for (int y = -kLongest; y <= kLongest; ++y) {
      for (int x = -kLongest; x <= kLongest; ++x) {
        const double turn = std::atan2(y, x) / kPi + 1;  // the same for opposite directions
        table[(y + kLongest) * kSide + x + kLongest] = {
            static_cast<uint8_t>(static_cast<int>(turn * kBins + 0.5) % kBins),
            static_cast<float>(std::hypot(x, y))};
      }
    }
    return table;
  }();
  const Piece& piece = pieces[(dy + kLongest) * kSide + dx + kLongest];
  Bin& bin = bins_[piece.bin];
  // Opposite directions are one: bin 0 lies around the horizontal, the others point down.
  const int sign = (piece.bin == 0 ? dx : dy) < 0 ? -1 : 1;
  bin.x += sign * dx;
  bin.y += sign * dy;
  bin.length += piece.length;
}

OutlineDirections::Orientation OutlineDirections::Best() const {
  const auto around = [&](int centre, int reach) {
    Bin sum;
    for (int i = centre - reach; i <= centre + reach; ++i) {
      const Bin& bin = bins_[(i + kBins) % kBins];
      const int sign = i < 0 || i >= kBins ? -1 : 1;
      sum.x += sign * bin.x;
      sum.y += sign * bin.y;
      sum.length += bin.length;
    }
    return sum;
  };
  double total = 0, most = 0;
  int best = 0;
  for (int i = 0; i < kBins; ++i) {
    total += bins_[i].length;
    const double length = around(i, 2).length + bins_[i].length;  // leans to the middle
    if (length <= most) continue;
    most = length;
    best = i;
  }
  if (total == 0) return {};
  const Bin peak = around(best, 2);
  return {std::remainder(std::atan2(peak.y, peak.x), kPi), around(best, kBins / 6).length / total};
}

OutlineTracer::OutlineTracer(const GrayImage& image)
    : marks_(image.Width() + 2, image.Height() + 2) {
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* source = image.Row(y);
    uint8_t* target = marks_.Row(y + 1) + 1;
    for (int x = 0; x < image.Width(); ++x) target[x] = source[x] == 0 ? kDark : 0;
  }
}

void OutlineTracer::Trace(int y, int first, int last, OutlineDirections& directions) {
  const uint8_t* above = marks_.Row(y) + 1;
  uint8_t* row = marks_.Row(y + 1) + 1;
  for (int x = first; x <= last; ++x) {
    if (!(above[x] & kDark) && !(row[x] & kWalked)) Follow(row + x, directions);
  }
}

// Keeps the dark pixels on the right hand. Every outline passes along the top of some pixel.
void OutlineTracer::Follow(uint8_t* start, OutlineDirections& directions) {
  const std::ptrdiff_t stride = marks_.Width();
  path_.clear();
  uint8_t* pixel = start;
  int x = 0, y = 0, dx = 1, dy = 0;  // the pixel and the way along its side
  do {
    if (dx == 1) *pixel |= kWalked;
    path_.push_back({2 * x + dy, 2 * y - dx});  // the middle of the side
    uint8_t* const ahead = pixel + dx + dy * stride;
    uint8_t* const outside = ahead + dy - dx * stride;
    if (*outside & kDark) {
      pixel = outside;
      x += dx + dy;
      y += dy - dx;
      const int turned = -dx;
      dx = dy;
      dy = turned;
    } else if (*ahead & kDark) {
      pixel = ahead;
      x += dx;
      y += dy;
    } else {
      const int turned = dx;
      dx = -dy;
      dy = turned;
    }
  } while (pixel != start || dx != 1);

  // Pieces long enough to tell an angle, short enough to stay on one side of a small bar.
  const size_t count = path_.size();
  const size_t reach = std::clamp<size_t>(count / 6, 1, OutlineDirections::kLongest / 2);
  for (size_t i = 0; i < count; ++i) {
    const Point from = path_[i], to = path_[i + reach < count ? i + reach : i + reach - count];
    directions.Add(to.x - from.x, to.y - from.y);
  }
}

}  // namespace korvo::scanner
