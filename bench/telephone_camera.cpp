/*
 * Shows flat pictures as a telephone camera sees them. TakePhotograph looks up for each pixel of
 * the photograph where it lies in the scene, then blurs, lights, adds noise and compresses. Lay
 * uses the same Sampler to put a thing onto a page without such wear. Place makes corners for
 * either, and Seen follows a rectangle of the flat picture to its place in the result. All of them
 * rely on the corner order that CornersOf sets.
 */
#include "bench/telephone_camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>
#include <vector>

#include "common/vectorized.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;
using scanner::PointQuad;

// The pixels of a picture as they are seen where its corners lie at `corners`.
class Sampler {
 public:
  // The mapping leads from the result back into the picture, so that each place gets one value and
  // no holes remain. The picture is held by reference and must outlive the sampler.
  Sampler(const GrayPicture& picture, const PointQuad& corners)
      : picture_(picture),
        m_(scanner::Homography::FromQuads(corners, CornersOf({0, 0, picture.width, picture.height}))
               .Matrix()) {}

  // One row of places; those outside of the picture stay as they are.
  void Read(int y, int left, std::span<float> row) const {
    // Between places so near to each other the way is straight.
    constexpr size_t kStep = 32;
    PointF from = Find(left, y);
    for (size_t first = 0; first < row.size(); first += kStep) {
      const PointF to = Find(left + static_cast<int>(first + kStep), y);
      // `to` lies a full step away even when the row ends sooner, so the slope is right for a
      // short last block, too.
      const float du = (to.x - from.x) / kStep, dv = (to.y - from.y) / kStep;
      const size_t count = std::min(kStep, row.size() - first);
      // A straight line between two points of a rectangle cannot leave it, so one test serves the
      // whole block.
      const bool isInside = IsInside(from) && IsInside(to);
      for (size_t i = 0; i < count; ++i) {
        const auto way = static_cast<float>(i);
        const PointF place{from.x + way * du, from.y + way * dv};
        if (isInside || IsInside(place)) row[first + i] = At(place);
      }
      from = to;
    }
  }

 private:
  // Where the middle of a pixel was.
  PointF Find(int left, int top) const {
    // The middle of pixel 3 lies at 3.5; At takes the half off again. Dividing by w makes the
    // perspective.
    const double x = left + 0.5, y = top + 0.5, w = m_[6] * x + m_[7] * y + m_[8];
    return {static_cast<float>((m_[0] * x + m_[1] * y + m_[2]) / w),
            static_cast<float>((m_[3] * x + m_[4] * y + m_[5]) / w)};
  }

  bool IsInside(PointF place) const {
    return place.x >= 0 && place.y >= 0 && place.x < static_cast<float>(picture_.width) &&
           place.y < static_cast<float>(picture_.height);
  }

  // Mixes the four nearest pixels. At x = 3.7, u is 3.2: four fifths of pixel 3 and one fifth of
  // pixel 4.
  float At(PointF place) const {
    const float u = std::max(place.x - 0.5f, 0.0f), v = std::max(place.y - 0.5f, 0.0f);
    // Stops one before the last pixel, since its right and lower neighbours are read as well. In a
    // width of 10, x = 9.9 gives pixel 8 with fx capped at 1, which is pixel 9. The picture must
    // be at least two pixels wide and high.
    const int x = std::min(static_cast<int>(u), picture_.width - 2);
    const int y = std::min(static_cast<int>(v), picture_.height - 2);
    const float fx = std::min(u - static_cast<float>(x), 1.0f);
    const float fy = std::min(v - static_cast<float>(y), 1.0f);
    const uint8_t* upper = &picture_.pixels[static_cast<size_t>(y) * picture_.width + x];
    const uint8_t* lower = upper + picture_.width;
    const float above = upper[0] + fx * static_cast<float>(upper[1] - upper[0]);
    const float below = lower[0] + fx * static_cast<float>(lower[1] - lower[0]);
    return above + fy * (below - above);
  }

  const GrayPicture& picture_;
  std::array<double, 9> m_;
};

// What the lens blurs and the telephone sharpens again.
std::vector<float> LensOf(double softness, double sharpening) {
  // Sharpening takes away a share of a bell twice as wide. The lens reaches three widths of the
  // widest bell in use: softness 1 gives 7 weights, with sharpening 13. Softness must be above 0,
  // since bell divides by it.
  const double wide = 2 * softness;
  const int radius =
      std::max(1, static_cast<int>(std::ceil(3 * (sharpening > 0 ? wide : softness))));
  const auto bell = [](double way, double width) {
    return std::exp(-way * way / (2 * width * width)) / width;
  };
  std::vector<float> lens;
  double total = 0;
  for (int i = -radius; i <= radius; ++i) {
    const double weight = (1 + sharpening) * bell(i, softness) - sharpening * bell(i, wide);
    total += lens.emplace_back(static_cast<float>(weight));
  }
  // A sum of 1 keeps even areas at their shade, and makes up for the constant that bell leaves
  // out.
  for (float& weight : lens) weight /= static_cast<float>(total);
  return lens;
}

// The sums of what all rows hold at a place, each weighted as the lens does.
KORVO_VECTORIZED void Blur(std::span<const float* const> rows, const std::vector<float>& lens,
                           std::vector<float>& to) {
  InBlocks(to.size(), [&](size_t first, auto count) {
    // Works through all rows for one block of places before the next. `rows` and `lens` must be
    // equally long, and each row must hold at least to.size() values.
    float sums[kVectorizedBlock] = {};
    for (size_t row = 0; row < rows.size(); ++row) {
      const float* from = rows[row] + first;
      const float weight = lens[row];
      for (size_t i = 0; i < count; ++i) sums[i] += weight * from[i];
    }
    std::copy_n(sums, +count, &to[first]);
  });
}

// `range` is multiplied by shades from 0 to 255: from dark 20 to white 220 it is 200 / 255.
struct Film {
  float dark, range, grain;  // the darkest shade, how much lighter white is, and the noise
};

KORVO_VECTORIZED void Expose(const std::vector<float>& seen, const std::vector<float>& light,
                             const float* noise, Film film, uint8_t* to) {
  InBlocks(seen.size(), [&](size_t first, auto count) {
    uint8_t shades[kVectorizedBlock];
    for (size_t i = 0; i < count; ++i) {
      // Light acts on what is seen, not on the darkest shade. The half rounds, and the limits must
      // come before the cast, which is undefined for floats that do not fit.
      const float value = film.dark + film.range * seen[first + i] * light[first + i] +
                          film.grain * noise[first + i] + 0.5f;
      shades[i] = static_cast<uint8_t>(std::min(std::max(value, 0.0f), 255.0f));
    }
    std::copy_n(shades, +count, to + first);
  });
}

// Throws of a bell curve, to begin anywhere in the first half.
const std::vector<float>& Noise() {
  // Made once from a fixed seed, so it is the same in each run. A start in the first half leaves
  // at least 65536 values, which limits the width of a photograph.
  static const std::vector<float> throws = [] {
    constexpr size_t kCount = 1 << 17;
    std::mt19937 random(1);
    std::normal_distribution<float> bell;
    std::vector<float> all(kCount);
    for (float& one : all) one = bell(random);
    return all;
  }();
  return throws;
}

}  // namespace

// Clockwise from the top left, as y grows downwards.
PointQuad CornersOf(const Rectangle& place) {
  const RectangleF p = ToFloat(place);
  return {{{p.x, p.y}, {p.Right(), p.y}, {p.Right(), p.Bottom()}, {p.x, p.Bottom()}}};
}

GrayPicture TakePhotograph(const GrayPicture& scene, const Shot& shot, Dice& dice) {
  const auto [width, height] = shot.size;
  // The order of the throws is part of the result: moving one changes the pictures that a given
  // seed makes.
  const double sharpening = dice.Once(2) ? dice.Next(0, 0.6) : 0;
  const std::vector<float> lens = LensOf(shot.softness, sharpening);
  const int taps = static_cast<int>(lens.size()), radius = taps / 2;
  const auto dark = static_cast<float>(dice.Next(5, 50));
  const auto white = static_cast<float>(dice.Next(150, 240));
  const Film film{dark, (white - dark) / 255, static_cast<float>(dice.Next(0.5, 10))};
  const double across = dice.Next(-0.35, 0.35), down = dice.Next(-0.35, 0.35);
  const int quality = static_cast<int>(dice.Next(60, 96));

  const Sampler sampler(scene, shot.corners);
  // Wider by the radius on both sides, so that the blur finds neighbours at the edges.
  std::vector<float> around(width + 2 * radius), seen(width), light(width);
  // The last rows that were blurred along themselves, as many as the lens is wide.
  std::vector<std::vector<float>> rows(taps, std::vector<float>(width));
  std::vector<const float*> beside(taps), above(taps);
  // Each pointer begins one pixel further right, so Blur, which adds up rows, blurs along the row
  // here. `around` must not be resized after this.
  for (int i = 0; i < taps; ++i) beside[i] = &around[i];
  GrayPicture picture(width, height);
  // Begins and ends a radius outside of the picture. With radius 3, row 0 is finished at y = 3,
  // when rows -3 to 3 are there.
  for (int y = -radius; y < height + radius; ++y) {
    // Needed for each row, because Read leaves places outside of the scene untouched.
    std::ranges::fill(around, shot.around);
    sampler.Read(y, -radius, around);
    Blur(beside, lens, rows[(y + radius) % taps]);
    const int middle = y - radius;
    if (middle < 0) continue;
    // Row y was stored at (y + radius) % taps, so these are the rows from middle - radius to
    // middle + radius, from top to bottom.
    for (int i = 0; i < taps; ++i) above[i] = rows[(middle + i) % taps].data();
    Blur(above, lens, seen);
    const double v = 2.0 * middle / height - 1;
    for (int x = 0; x < width; ++x) {
      const double u = 2.0 * x / width - 1;
      // With both slopes at 0.35, one corner gets 1.35 * 1.35 = 1.82 times the light and the
      // opposite one 0.42.
      light[x] = static_cast<float>((1 + across * u) * (1 + down * v));
    }
    const float* noise = &Noise()[dice.Seed() % (Noise().size() / 2)];
    Expose(seen, light, noise, film, &picture.At(0, middle));
  }
  return peers::Compress(picture, quality);
}

void Lay(GrayPicture& page, const GrayPicture& thing, const PointQuad& corners) {
  const auto [left, right] = std::ranges::minmax(corners, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &PointF::y);
  const int first = std::max(0, static_cast<int>(left.x));
  const int end = std::min(page.width, static_cast<int>(right.x) + 1);
  // Nothing of it is on the page; a negative width would also become a huge size for the row.
  if (first >= end) return;
  const Sampler sampler(thing, corners);
  std::vector<float> row(end - first);
  for (int y = std::max(0, static_cast<int>(top.y));
       y < std::min(page.height, static_cast<int>(bottom.y) + 1); ++y) {
    uint8_t* to = &page.At(first, y);
    // Starts from what the page shows, so that it stays as it is around the thing.
    std::copy_n(to, row.size(), row.begin());
    sampler.Read(y, first, row);
    std::ranges::transform(row, to, [](float value) { return static_cast<uint8_t>(value + 0.5f); });
  }
}

// Moves each corner by up to `most` pixels both ways before turning, which gives the slant of a
// camera held askew. Positive degrees turn clockwise.
PointQuad Place(PointF middle, SizeF size, double degrees, double most, Dice& dice) {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  PointQuad corners;
  for (int i = 0; i < 4; ++i) {
    const double x = (i == 1 || i == 2 ? 0.5 : -0.5) * size.width + dice.Next(-most, most);
    const double y = (i >= 2 ? 0.5 : -0.5) * size.height + dice.Next(-most, most);
    corners[i] = {middle.x + static_cast<float>(x * c - y * s),
                  middle.y + static_cast<float>(x * s + y * c)};
  }
  return corners;
}

// Maps forwards, the opposite way to Sampler. With the corners given to TakePhotograph it tells
// where a label of the scene lies in the photograph. The order is kept: the first corner is the
// label's own top left, even if turned.
PointQuad Seen(const Rectangle& place, Size picture, const PointQuad& corners) {
  const auto m =
      scanner::Homography::FromQuads(CornersOf({0, 0, picture.width, picture.height}), corners)
          .Matrix();
  PointQuad seen = CornersOf(place);
  for (PointF& p : seen) {
    const double w = m[6] * p.x + m[7] * p.y + m[8];
    p = {static_cast<float>((m[0] * p.x + m[1] * p.y + m[2]) / w),
         static_cast<float>((m[3] * p.x + m[4] * p.y + m[5]) / w)};
  }
  return seen;
}

}  // namespace korvo::bench
