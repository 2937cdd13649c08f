#include "scanner/matrix/ray_outline.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <numbers>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

int* FindEdges(const BitImage& dark, int y, int* edge) {
  *edge++ = 0;
  uint64_t before = dark.Row(y)[0] & 1;
  for (int i = 0; i < dark.Words(); ++i) {
    const uint64_t pixels = dark.Row(y)[i];
    ForEachBit(pixels ^ (pixels << 1 | before), 64 * i, [&](int x) { *edge++ = x; });
    before = pixels >> 63;
  }
  // Light pixels follow the last one.
  if (edge[-1] == dark.Width()) --edge;
  *edge = dark.Width();
  return edge;
}

namespace {

// Goes from `from` in steps of this way and notes how many it takes to leave the first colour, the
// next, and those after it. False when one of them goes on for more than `limit` steps.
bool FindRunEnds(const GrayImage& binary, PointF from, PointF way, float limit,
                 std::span<float> ends) {
  const int width = binary.Width(), height = binary.Height(), most = static_cast<int>(limit);
  const uint8_t* pixels = binary.Row(0);
  // Fixed point with 16 bits behind the point: no conversions in the loop.
  constexpr float kOne = 65536;
  // A quarter of a step ahead, as places between two pixels would belong to the left one.
  constexpr float kStart = 0.25f;
  int64_t x = static_cast<int64_t>((from.x + kStart * way.x) * kOne);
  int64_t y = static_cast<int64_t>((from.y + kStart * way.y) * kOne);
  const int64_t stepX = static_cast<int64_t>(way.x * kOne),
                stepY = static_cast<int64_t>(way.y * kOne);
  const auto contains = [&](int64_t column, int64_t row) {
    return static_cast<uint64_t>(column) < static_cast<uint64_t>(width) &&
           static_cast<uint64_t>(row) < static_cast<uint64_t>(height);
  };
  if (!contains(x >> 16, y >> 16)) return false;
  constexpr int kSome = 8;
  const int64_t farthest = std::ssize(ends) * (most + int64_t{1}) + kSome;
  const bool isInside = contains((x + farthest * stepX) >> 16, (y + farthest * stepY) >> 16);
  // Some pixels at once: the processor could not guess where each run ends. Behind the image
  // everything has another colour.
  uint32_t before = pixels[(y >> 16) * width + (x >> 16)] & 1;
  int last = 0;
  size_t found = 0;
  for (int first = 0; first - last <= most; first += kSome) {
    uint32_t seen = 0;
    int count = kSome;
    for (int i = 0; i < kSome; ++i, x += stepX, y += stepY) {
      if (!isInside && !contains(x >> 16, y >> 16)) {
        count = i;
        break;
      }
      seen |= (pixels[(y >> 16) * width + (x >> 16)] & 1u) << i;
    }
    uint32_t changes = (seen ^ (seen << 1 | before)) & ((1u << count) - 1);
    if (count < kSome) changes |= 1u << count;
    for (; changes != 0; changes &= changes - 1) {
      const int end = first + std::countr_zero(changes);
      if (end - last > most) return false;
      last = end;
      ends[found] = end + kStart - 0.5f;
      if (++found == ends.size()) return true;
    }
    // The picture's edge ends the last ring, but nothing before it.
    if (count < kSome) return false;
    before = seen >> (kSome - 1);
  }
  return false;
}

}  // namespace

bool IsOnBar(const GrayImage& binary, PointF place, float across, float down) {
  constexpr int kSteps = 8;  // to the outer edge of upright rings: none of them skips one
  const uint8_t colour = binary.GetPixel(place);
  const auto stays = [&](float x, float y) {
    for (int i = 1; i < kSteps; ++i) {
      const float dx = i * x / kSteps, dy = i * y / kSteps;
      if (binary.GetPixel(PointF{place.x + dx, place.y + dy}) != colour ||
          binary.GetPixel(PointF{place.x - dx, place.y - dy}) != colour) {
        return false;
      }
    }
    return true;
  };
  return stays(across / 2, down / 2) || stays(across / 2, -down / 2);
}

const std::array<PointF, RayOutline::kRays>& RayOutline::Directions() {
  static const auto kDirections = [] {
    std::array<PointF, kRays> directions;
    for (int i = 0; i < kRays; ++i) {
      const double angle = 2 * std::numbers::pi * i / kRays;
      directions[i] = {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))};
    }
    return directions;
  }();
  return kDirections;
}

RayOutline RayOutline::TraceOnce(const GrayImage& binary, PointF centre, float limit,
                                 bool mayHaveDot) {
  const bool hasDot =
      mayHaveDot && binary.GetPixel(static_cast<int>(centre.x), static_cast<int>(centre.y)) == 0;
  RayOutline outline;
  const auto look = [&](int ray) {
    // Of the dot, the middle and the two rings around it.
    std::array<float, 4> ends;
    if (!FindRunEnds(binary, centre, Directions()[ray], limit, std::span(ends).subspan(!hasDot))) {
      return;
    }
    const float stone = ends[1], light = ends[2], dark = ends[3];
    // The middles between two edges lie 2 and 3 modules out, however wide the print is.
    const float inner = (stone + light) / 4, outer = (light + dark) / 6;
    if (std::abs(inner - outer) > 0.25f * outer + 0.35f) return;
    outline.module[ray] = (inner + outer) / 2;
    outline.edge[ray] = (stone + light + dark) / 3;
    ++outline.seen;
  };
  // A row and a column have shown rings before: what has none is known by the ways between, soonest
  // by those in the middle.
  int looks = 0;
  for (const int aside : {0, 1, -1, 2, -2, 3, -3, 4}) {
    for (int quarter = 0; quarter < 4; ++quarter) {
      look((kRays / 8 + aside + quarter * kRays / 4) % kRays);
      if (++looks - outline.seen > kRays - kLeastSeen) return outline;
    }
  }
  return outline;
}

std::optional<RayOutline> RayOutline::Trace(const GrayImage& binary, PointF& centre, float limit,
                                            bool mayHaveDot) {
  WorkLimit::Count(1500);
  constexpr int kMostMoves = 3;       // of the centre
  constexpr float kMostStray = 0.2f;  // by photographs
  for (int moves = 0;; ++moves) {
    RayOutline outline = TraceOnce(binary, centre, limit, mayHaveDot);
    if (outline.seen < kLeastSeen) return std::nullopt;
    const auto sides = outline.FindSides();
    if (!sides) return std::nullopt;
    outline.sides = *sides;
    outline.stray = outline.StrayFrom(*sides);
    // Moving the centre would be in vain: letters and textures are full of such places.
    if (std::min(outline.stray.square, outline.stray.round) >= kMostStray) return outline;
    const PointF offset = outline.CentreOffset();
    if (moves == kMostMoves || std::hypot(offset.x, offset.y) < 0.1f) return outline;
    centre = centre + offset;
  }
}

PointF RayOutline::CentreOffset() const {
  PointF offset;
  int pairs = 0;
  for (int i = 0; i < kRays / 2; ++i) {
    const float ahead = edge[i], back = edge[i + kRays / 2];
    if (ahead == 0 || back == 0) continue;
    offset.x += (ahead - back) * Directions()[i].x;
    offset.y += (ahead - back) * Directions()[i].y;
    ++pairs;
  }
  if (pairs == 0) return {};
  return {offset.x / pairs, offset.y / pairs};
}

// Takes the outline for a parallelogram and gives its modules' two sides: first the ellipse with
// the same moments, which leaves open how the sides are turned; then, where that ellipse is a
// circle, the corners are where the outline reaches farthest.
std::optional<std::array<PointF, 2>> RayOutline::FindSides() const {
  double area = 0, xx = 0, xy = 0, yy = 0;
  for (int i = 0; i < kRays; ++i) {
    const double r = Module(i), square = r * r;
    const PointF d = Directions()[i];
    area += square / 2;
    xx += square * square / 4 * d.x * d.x;
    xy += square * square / 4 * d.x * d.y;
    yy += square * square / 4 * d.y * d.y;
  }
  if (area == 0) return std::nullopt;
  // The square from -1 to 1 has moments of 1/3. The root of a symmetric matrix, in closed form.
  xx *= 3 / area, xy *= 3 / area, yy *= 3 / area;
  const double root = std::sqrt(std::max(xx * yy - xy * xy, 0.0));
  const double scale = std::sqrt(xx + yy + 2 * root);
  const double a = (xx + root) / scale, b = xy / scale, c = (yy + root) / scale;
  const double determinant = a * c - b * b;
  if (!(determinant > 0)) return std::nullopt;

  std::complex<double> corners = 0;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const std::complex<double> p(c * d.x - b * d.y, a * d.y - b * d.x);
    const double length = std::sqrt(std::norm(p));
    const std::complex<double> turn = p * p / (length * length);
    // On a circle all of these are equal.
    const double reach = Module(i) * length / determinant;
    corners += (reach - 1.12) * turn * turn;
  }
  const double turn = std::arg(-corners) / 4, u = std::cos(turn), v = std::sin(turn);
  return std::array{PointF{static_cast<float>(a * u + b * v), static_cast<float>(b * u + c * v)},
                    PointF{static_cast<float>(b * u - a * v), static_cast<float>(c * u - b * v)}};
}

RayOutline::Stray RayOutline::StrayFrom(const std::array<PointF, 2>& sides) const {
  const auto [u, v] = sides;
  const float determinant = std::abs(Cross(u, v));
  Stray stray;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const float along = std::abs(Cross(d, v)) / determinant;
    const float across = std::abs(Cross(d, u)) / determinant;
    const float module = Module(i);
    stray.square += std::abs(module * std::max(along, across) - 1) / kRays;
    const float away = static_cast<float>(Length(PointD{along, across}));
    stray.round += std::abs(module * away / kRoundWidth - 1) / kRays;
  }
  return stray;
}

}  // namespace korvo::scanner
