/*
 * Wears pictures as printing, cameras and files do: it scales, turns, bends, blurs, shades, covers
 * and compresses them. Geometric changes go backwards, asking for each target pixel where it comes
 * from and reading that place through Sample, so no holes appear. Scaling goes through weight
 * lists and Weigh, and blur by disc or movement through Average. Results pass to bytes mostly
 * through ToByte, and the source picture is left as it was; Paste is the one function that writes
 * into its argument. Random effects take a seed, so a test can repeat them.
 */
#include "tests/support/wear.h"

#include <cstdio>
#include <cstdlib>
// jpeglib.h needs the two above.
#include <jpeglib.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <random>

#include "common/vectorized.h"

namespace korvo::peers {
namespace {

// Rounds by adding a half and cutting off: 99.6 becomes 100. The clamp must come before the cast,
// because casting a double outside the byte's range is undefined.
uint8_t ToByte(double value) { return static_cast<uint8_t>(std::clamp(value + 0.5, 0.0, 255.0)); }

// How much of each source pixel lies below one target pixel, along one axis.
struct Span {
  // The source pixel that the first weight belongs to; the others follow without gaps.
  int first = 0;
  std::vector<double> weights;
};

// Target pixel i covers the source from i / factor to (i + 1) / factor, and each weight is the
// covered part of one source pixel. With factor 0.4 the first covers 0 to 2.5, with weights 0.4,
// 0.4 and 0.2. They add up to 1, so a plain area keeps its shade.
std::vector<Span> Spans(int sourceSize, int targetSize, double factor) {
  std::vector<Span> spans(targetSize);
  for (int i = 0; i < targetSize; ++i) {
    // Stays just inside the last source pixel, so that the length that divides the weights cannot
    // become zero.
    const double begin = std::min(i / factor, sourceSize - 1e-9);
    const double end = std::min((i + 1) / factor, static_cast<double>(sourceSize));
    spans[i].first = static_cast<int>(begin);
    for (int s = spans[i].first; s < end; ++s) {
      spans[i].weights.push_back((std::min(s + 1.0, end) - std::max<double>(s, begin)) /
                                 (end - begin));
    }
  }
  return spans;
}

// Each pixel becomes what these spans see of its surroundings.
GrayPicture Weigh(const GrayPicture& picture, const std::vector<Span>& columns,
                  const std::vector<Span>& rows) {
  const int width = static_cast<int>(columns.size()), height = static_cast<int>(rows.size());
  // Rows are weighed first, then columns, which costs far less than weighing a whole area for each
  // pixel. The values between stay doubles, so rounding happens once, at the end.
  std::vector<double> lines(static_cast<size_t>(width) * picture.height);
  for (int y = 0; y < picture.height; ++y) {
    const uint8_t* from = &picture.pixels[static_cast<size_t>(y) * picture.width];
    for (int x = 0; x < width; ++x) {
      const auto& [first, weights] = columns[x];
      double sum = 0;
      for (size_t k = 0; k < weights.size(); ++k) sum += weights[k] * from[first + k];
      lines[static_cast<size_t>(y) * width + x] = sum;
    }
  }
  GrayPicture result(width, height);
  std::vector<double> sums(width);
  for (int y = 0; y < height; ++y) {
    const auto& [first, weights] = rows[y];
    std::ranges::fill(sums, 0);
    for (size_t k = 0; k < weights.size(); ++k) {
      // Adds whole lines rather than going down each column, so memory is read in order.
      const double* line = &lines[(first + k) * width];
      for (int x = 0; x < width; ++x) sums[x] += weights[k] * line[x];
    }
    for (int x = 0; x < width; ++x) result.At(x, y) = ToByte(sums[x]);
  }
  return result;
}

// The weights of a cubic curve through the source pixels, as wide as a target pixel at least.
std::vector<Span> CubicSpans(int sourceSize, int targetSize) {
  // When shrinking, the curve is stretched to the step so that no source pixel is skipped; when
  // enlarging, it keeps the width of the source pixels.
  const double step = static_cast<double>(sourceSize) / targetSize, width = std::max(1.0, step);
  // Is 1 at 0, and 0 at 1 and from 2 on. Between 1 and 2 it is slightly negative, -0.0625 at 1.5,
  // which sharpens edges; sums may therefore leave 0 to 255 and rely on the clamp in ToByte.
  const auto curve = [](double way) {
    const double t = std::abs(way);
    if (t < 1) return (1.5 * t - 2.5) * t * t + 1;
    return t < 2 ? ((-0.5 * t + 2.5) * t - 4) * t + 2 : 0;
  };
  std::vector<Span> spans(targetSize);
  for (int i = 0; i < targetSize; ++i) {
    const double middle = (i + 0.5) * step;
    const int end = std::min(sourceSize, static_cast<int>(std::ceil(middle + 2 * width)));
    // At the borders the curve is cut off to what the source has.
    spans[i].first = std::max(0, static_cast<int>(middle - 2 * width));
    double total = 0;
    for (int s = spans[i].first; s < end; ++s) {
      total += spans[i].weights.emplace_back(curve((s + 0.5 - middle) / width));
    }
    // Brings the sum back to 1, which the cut at a border and the sampling of the curve would
    // otherwise change.
    for (double& weight : spans[i].weights) weight /= total;
  }
  return spans;
}

// Blends the four pixels around a place, where whole numbers are pixel centres: x = 2.25 takes
// 0.75 of column 2 and 0.25 of column 3. Outside the picture everything is white.
double Sample(const GrayPicture& picture, double x, double y) {
  const auto at = [&](int px, int py) -> double {
    const bool inside = px >= 0 && py >= 0 && px < picture.width && py < picture.height;
    return inside ? picture.At(px, py) : 255.0;
  };
  // Floor, not a plain cast, which would round -0.5 to 0. So ix is -1 there and half of the value
  // comes from the white outside.
  const double fx = std::floor(x), fy = std::floor(y);
  const int ix = static_cast<int>(fx), iy = static_cast<int>(fy);
  const double dx = x - fx, dy = y - fy;
  // The common case, with all four neighbours inside, needs no check for each of them.
  if (ix >= 0 && iy >= 0 && ix + 1 < picture.width && iy + 1 < picture.height) {
    const uint8_t* upper = &picture.pixels[static_cast<size_t>(iy) * picture.width + ix];
    const uint8_t* lower = upper + picture.width;
    return (upper[0] * (1 - dx) + upper[1] * dx) * (1 - dy) +
           (lower[0] * (1 - dx) + lower[1] * dx) * dy;
  }
  return (at(ix, iy) * (1 - dx) + at(ix + 1, iy) * dx) * (1 - dy) +
         (at(ix, iy + 1) * (1 - dx) + at(ix + 1, iy + 1) * dx) * dy;
}

// Rows and columns that a print head left out stand alone.
std::vector<bool> Choose(int count, double share, uint32_t seed) {
  std::mt19937 random(seed);
  std::bernoulli_distribution chosen(share);
  std::vector<bool> result(count);
  // The first is not chosen, nor one right after a chosen one. So fewer than `share` are chosen in
  // the end: 0.5 gives about a third.
  for (int i = 1; i < count; ++i) result[i] = !result[i - 1] && chosen(random);
  return result;
}

// Goes on at each side, for so many pixels, as its edge is.
GrayPicture Widen(const GrayPicture& picture, int by) {
  // Lets filters read past the border without checks, and keeps white or black from outside from
  // bleeding in.
  GrayPicture wide(picture.width + 2 * by, picture.height + 2 * by);
  for (int y = 0; y < wide.height; ++y) {
    const int row = std::clamp(y - by, 0, picture.height - 1);
    const uint8_t* from = &picture.pixels[static_cast<size_t>(row) * picture.width];
    uint8_t* to = &wide.At(0, y);
    std::fill_n(to, by, from[0]);
    std::copy_n(from, picture.width, to + by);
    std::fill_n(to + by + picture.width, by, from[picture.width - 1]);
  }
  return wide;
}

// The mean of each pixel's neighbours at these places.
KORVO_VECTORIZED GrayPicture Average(const GrayPicture& picture,
                                     const std::vector<std::pair<int, int>>& places) {
  // Places that occur several times are read once and multiplied. The key has dy first, so the map
  // goes through the picture row by row.
  std::map<std::pair<int, int>, int> counts;
  int reach = 0;
  for (const auto& [dx, dy] : places) {
    ++counts[{dy, dx}];
    reach = std::max({reach, std::abs(dx), std::abs(dy)});
  }
  GrayPicture wide = Widen(picture, reach);
  GrayPicture result(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    InBlocks(picture.width, [&](size_t first, auto count) {
      int sums[kVectorizedBlock] = {};
      for (const auto& [place, times] : counts) {
        // Column x of the picture is at x + reach in the widened one, and the same holds for rows,
        // so no place leads outside.
        const uint8_t* from = &wide.At(reach + place.second, y + reach + place.first) + first;
        for (size_t i = 0; i < count; ++i) sums[i] += times * from[i];
      }
      uint8_t* to = &result.At(0, y) + first;
      for (size_t i = 0; i < count; ++i) {
        // Divides by all places, repeated ones included, to match the multiplied sums.
        to[i] = ToByte(static_cast<double>(sums[i]) / static_cast<double>(places.size()));
      }
    });
  }
  return result;
}

// Writes into a copy while `picture` stays as it was, so a change may read other pixels of the
// source and still see their old values.
template <typename Change>
GrayPicture ChangeEach(const GrayPicture& picture, Change change) {
  GrayPicture result = picture;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      result.At(x, y) = ToByte(change(x, y, static_cast<double>(picture.At(x, y))));
    }
  }
  return result;
}

}  // namespace

// Each target pixel is the mean of the area it covers. A rest at the edge gets a pixel of its own:
// 10 pixels at 0.25 make 3, and the last one covers just two.
GrayPicture Resize(const GrayPicture& picture, double factor) {
  // The small deduction hides floating-point error: 100 * 1.1 comes out a trace above 110 and
  // would otherwise give 111.
  const int width = std::max(1, static_cast<int>(std::ceil(picture.width * factor - 1e-6)));
  const int height = std::max(1, static_cast<int>(std::ceil(picture.height * factor - 1e-6)));
  return Weigh(picture, Spans(picture.width, width, factor), Spans(picture.height, height, factor));
}

// Sizes are rounded here, so the true scale may differ a little from `factor` and between the
// axes; CubicSpans works from the sizes alone.
GrayPicture ResizeSmoothly(const GrayPicture& picture, double factor) {
  const auto scaled = [&](int size) {
    return std::max(1, static_cast<int>(std::lround(size * factor)));
  };
  return Weigh(picture, CubicSpans(picture.width, scaled(picture.width)),
               CubicSpans(picture.height, scaled(picture.height)));
}

GrayPicture ResizeRounded(const GrayPicture& picture, double factor) {
  const auto scaled = [&](int size) {
    return std::max(1, static_cast<int>(std::round(size * factor)));
  };
  const auto source = [&](int place, int size) {
    return std::min(static_cast<int>((place + 0.5) / factor), size - 1);
  };
  GrayPicture result(scaled(picture.width), scaled(picture.height));
  for (int y = 0; y < result.height; ++y) {
    const int row = source(y, picture.height);
    for (int x = 0; x < result.width; ++x) {
      result.At(x, y) = picture.At(source(x, picture.width), row);
    }
  }
  return result;
}

// Draws each module that is exactly 0 as a round dot of diameter `width` in its cell. With pitch 4
// and width 4 the corner pixels, 2.12 from the centre, stay white and the other twelve turn black.
GrayPicture DrawDots(const GrayPicture& modules, int pitch, double width) {
  GrayPicture picture(modules.width * pitch, modules.height * pitch);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const double radius =
          std::hypot(x % pitch + 0.5 - pitch / 2.0, y % pitch + 0.5 - pitch / 2.0);
      if (modules.At(x / pitch, y / pitch) == 0 && 2 * radius <= width) picture.At(x, y) = 0;
    }
  }
  return picture;
}

KORVO_VECTORIZED GrayPicture Turn(const GrayPicture& picture, double degrees) {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const double w = picture.width, h = picture.height;
  // The box that holds the turned picture. The deduction keeps a quarter turn, whose cosine is not
  // quite zero, from growing by a pixel.
  GrayPicture result(static_cast<int>(std::ceil(std::abs(w * c) + std::abs(h * s) - 1e-6)),
                     static_cast<int>(std::ceil(std::abs(w * s) + std::abs(h * c) - 1e-6)));
  for (int y = 0; y < result.height; ++y) {
    for (int x = 0; x < result.width; ++x) {
      const double dx = x + 0.5 - result.width / 2.0, dy = y + 0.5 - result.height / 2.0;
      // Turns the target place back around the centre, so positive degrees turn the picture
      // clockwise. The halves change between pixel edges and the centres that Sample counts from.
      result.At(x, y) =
          ToByte(Sample(picture, dx * c + dy * s + w / 2 - 0.5, -dx * s + dy * c + h / 2 - 0.5));
    }
  }
  return result;
}

KORVO_VECTORIZED GrayPicture Tilt(const GrayPicture& picture, int width, int height,
                                  const std::array<std::pair<double, double>, 4>& corners) {
  // The projective map from the unit square to the corners, then its inverse for every pixel
  // (Heckbert's square-to-quadrilateral form).
  const auto [x0, y0] = corners[0];
  // The corners go around the picture: upper left, upper right, lower right, lower left.
  const auto [x1, y1] = corners[1];
  const auto [x2, y2] = corners[2];
  const auto [x3, y3] = corners[3];
  // For a parallelogram sx and sy are zero; then g and h are too, and the map has no perspective.
  const double dx1 = x1 - x2, dx2 = x3 - x2, sx = x0 - x1 + x2 - x3;
  const double dy1 = y1 - y2, dy2 = y3 - y2, sy = y0 - y1 + y2 - y3;
  // Zero when the last three corners lie on one line, so they must not.
  const double det = dx1 * dy2 - dx2 * dy1;
  const double g = (sx * dy2 - dx2 * sy) / det, h = (dx1 * sy - sx * dy1) / det;
  const double a = x1 - x0 + g * x1, b = x3 - x0 + h * x3, c = x0;
  const double d = y1 - y0 + g * y1, e = y3 - y0 + h * y3, f = y0;
  GrayPicture result(width, height);
  for (int py = 0; py < height; ++py) {
    for (int px = 0; px < width; ++px) {
      const double x = px + 0.5, y = py + 0.5;
      // These are the cofactors of the map's matrix. Dividing by its determinant is not needed,
      // since that factor cancels in u / w and v / w.
      const double u = (e - f * h) * x + (c * h - b) * y + (b * f - c * e);
      const double v = (f * g - d) * x + (a - c * g) * y + (c * d - a * f);
      const double w = (d * h - e * g) * x + (b * g - a * h) * y + (a * e - b * d);
      result.At(px, py) =
          ToByte(Sample(picture, u / w * picture.width - 0.5, v / w * picture.height - 0.5));
    }
  }
  return result;
}

// `from` tells for a target pixel which source place it shows, both counted in pixel centres. The
// size stays, and places outside come out white.
GrayPicture Warp(const GrayPicture& picture,
                 const std::function<std::pair<double, double>(double, double)>& from) {
  return ChangeEach(picture, [&](int x, int y, double) {
    const auto [fromX, fromY] = from(x, y);
    return Sample(picture, fromX, fromY);
  });
}

// Looks at the picture as if wrapped around an upright cylinder, of which it covers `degrees`,
// above 0 and up to 180.
GrayPicture Bend(const GrayPicture& picture, double degrees) {
  const double half = degrees * std::numbers::pi / 360, middle = picture.width / 2.0;
  // Chosen so that the arc's ends meet the left and right edges.
  const double radius = middle / std::sin(half);
  return Warp(picture, [&](double x, double y) {
    const double sine = (x - middle) / radius;
    // From above, what is farther away stands higher.
    const double farther = radius * (1 - std::sqrt(1 - sine * sine));
    // Equal steps on paper are equal angles, so the sides look squeezed. At 120 degrees, a target
    // halfway from the middle to the edge shows the source at about 43 percent of that way.
    return std::pair(middle + std::asin(sine) / half * middle, y + 0.25 * farther);
  });
}

// Shifts each place by two slanted sine waves, by up to `height` pixels in each direction.
// `length` sets the wavelength and must not be zero; the seed sets where the waves start.
GrayPicture Crumple(const GrayPicture& picture, double height, double length, uint32_t seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> phase(0, 2 * std::numbers::pi);
  const double a = phase(random), b = phase(random), wave = 2 * std::numbers::pi / length;
  return Warp(picture, [&](double x, double y) {
    return std::pair(x + height * std::sin(wave * (x + 0.4 * y) + a),
                     y + height * std::sin(wave * (y - 0.6 * x) + b));
  });
}

// A Gaussian falls apart into a row and a column pass, so the work grows with the radius and not
// with its square. Sigma must be above zero, as it divides.
KORVO_VECTORIZED GrayPicture Blur(const GrayPicture& picture, double sigma) {
  // Three sigmas hold nearly the whole curve: 0.7 gives a radius of 3 and seven weights.
  const int radius = std::max(1, static_cast<int>(std::ceil(sigma * 3)));
  std::vector<double> kernel(2 * radius + 1);
  double total = 0;
  for (int i = -radius; i <= radius; ++i) {
    total += kernel[i + radius] = std::exp(-i * i / (2 * sigma * sigma));
  }
  // Along rows, then along columns. `step` leads from one neighbour to the next.
  const auto blur = [&](const uint8_t* from, size_t step, uint8_t* to, int width) {
    InBlocks(width, [&](size_t first, auto count) {
      double sums[kVectorizedBlock] = {};
      for (size_t k = 0; k < kernel.size(); ++k) {
        const double weight = kernel[k];
        // `from` already points one radius before the first pixel, because the widened picture
        // starts that much earlier.
        const uint8_t* next = from + k * step + first;
        for (size_t i = 0; i < count; ++i) sums[i] += weight * next[i];
      }
      for (size_t i = 0; i < count; ++i) to[first + i] = ToByte(sums[i] / total);
    });
  };
  GrayPicture wide = Widen(picture, radius);
  // `rows` keeps the extra lines above and below, since the column pass needs them as neighbours.
  GrayPicture rows(picture.width, wide.height), result(picture.width, picture.height);
  for (int y = 0; y < rows.height; ++y) blur(&wide.At(0, y), 1, &rows.At(0, y), rows.width);
  for (int y = 0; y < result.height; ++y) {
    blur(&rows.At(0, y), rows.width, &result.At(0, y), rows.width);
  }
  return result;
}

// Averages over a disc, as a lens out of focus does.
GrayPicture Defocus(const GrayPicture& picture, double radius) {
  // On a finer grid, so that small discs grow evenly.
  constexpr int kFiner = 3;
  std::vector<std::pair<int, int>> disc;
  const int reach = static_cast<int>(radius * kFiner);
  for (int y = -reach; y <= reach; ++y) {
    for (int x = -reach; x <= reach; ++x) {
      if (x * x + y * y > radius * radius * kFiner * kFiner) continue;
      // Several fine points round to one pixel, and their number is its weight. Radius 1 has 29
      // points: 9 fall on the centre, 4 on each direct neighbour and 1 on each diagonal one. At
      // 0.5 they all fall on the centre and nothing changes.
      disc.emplace_back(std::lround(static_cast<double>(x) / kFiner),
                        std::lround(static_cast<double>(y) / kFiner));
    }
  }
  return Average(picture, disc);
}

// Averages along a line centred on the pixel, as when the camera moves. Quarter steps make the
// weights: length 2 at 0 degrees gives nine places, three on each of three pixels. Length 0 leaves
// one place and the picture as it is.
GrayPicture Move(const GrayPicture& picture, double length, double degrees) {
  const double angle = degrees * std::numbers::pi / 180;
  std::vector<std::pair<int, int>> places;
  for (double way = -length / 2; way <= length / 2; way += 0.25) {
    places.emplace_back(std::lround(way * std::cos(angle)), std::lround(way * std::sin(angle)));
  }
  return Average(picture, places);
}

// Shrinks and enlarges again at the same size, so a factor of 2 keeps about the detail of half the
// resolution.
GrayPicture LoseDetail(const GrayPicture& picture, double factor) {
  const GrayPicture small = Resize(picture, 1 / factor);
  return ChangeEach(picture, [&](int x, int y, double) {
    // The limit keeps the right and bottom edges from blending with the white that Sample sees
    // outside.
    return Sample(small, std::min((x + 0.5) / factor - 0.5, small.width - 1.0),
                  std::min((y + 0.5) / factor - 0.5, small.height - 1.0));
  });
}

KORVO_VECTORIZED GrayPicture AddNoise(const GrayPicture& picture, double sigma, uint32_t seed) {
  if (sigma == 0) return picture;  // no distribution has that width
  // What is larger than a megapixel has the same noise again.
  constexpr size_t kMost = 1 << 20;
  std::mt19937 random(seed);
  std::normal_distribution<double> noise(0, sigma);
  std::vector<double> values(std::min(kMost, picture.pixels.size()));
  for (double& value : values) value = noise(random);
  GrayPicture result = picture;
  InBlocks(result.pixels.size(), [&](size_t first, auto count) {
    // The index wraps just at the start of a block, so a block must not cross a multiple of kMost.
    const double* added = &values[first % kMost];
    uint8_t* pixels = &result.pixels[first];
    for (size_t i = 0; i < count; ++i) pixels[i] = ToByte(pixels[i] + added[i]);
  });
  return result;
}

// Darkens evenly from left to right: with `darkest` 0.6 the left edge keeps its value, and the
// middle has 0.8 of it, so 200 becomes 160.
GrayPicture Shade(const GrayPicture& picture, double darkest) {
  GrayPicture result = picture;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      result.At(x, y) = ToByte(picture.At(x, y) * (1 - (1 - darkest) * x / picture.width));
    }
  }
  return result;
}

// The shadow's edge runs through the middle of the picture, and `degrees` points to the dark side:
// 0 darkens the right half.
GrayPicture CastShadow(const GrayPicture& picture, double darkest, double degrees) {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  return ChangeEach(picture, [&](int x, int y, double value) {
    // Half shadow for the width of a few pixels, as behind any lamp.
    const double way = (x - picture.width / 2.0) * c + (y - picture.height / 2.0) * s;
    // The change takes four pixels, from 2 before the edge to 2 behind it.
    return value * (1 - (1 - darkest) * std::clamp(0.5 + way / 4, 0.0, 1.0));
  });
}

// Adds more than white at the centre, so even black is lost within about 0.36 of the radius; from
// there the light fades to nothing at the radius.
GrayPicture Glare(const GrayPicture& picture, double centerX, double centerY, double radius) {
  return ChangeEach(picture, [&](int x, int y, double value) {
    const double way = std::hypot(x - centerX, y - centerY) / radius;
    return value + 400 * std::max(0.0, 1 - way);
  });
}

// Maps 0 to `dark` and 255 to `light`, evenly in between, so `dark` above `light` inverts the
// picture. The table does the sum once for each of the 256 shades.
GrayPicture Recolor(const GrayPicture& picture, int dark, int light) {
  std::array<uint8_t, 256> shades;
  for (int i = 0; i < 256; ++i) shades[i] = ToByte(dark + i / 255.0 * (light - dark));
  GrayPicture result = picture;
  for (uint8_t& pixel : result.pixels) pixel = shades[pixel];
  return result;
}

// Whole rows turn white, as from a print head that skips; the first row stays, and no two dropped
// rows touch.
GrayPicture DropRows(const GrayPicture& picture, double share, uint32_t seed) {
  const std::vector<bool> dropped = Choose(picture.height, share, seed);
  return ChangeEach(picture, [&](int, int y, double value) { return dropped[y] ? 255 : value; });
}

GrayPicture DropColumns(const GrayPicture& picture, double share, uint32_t seed) {
  const std::vector<bool> dropped = Choose(picture.width, share, seed);
  return ChangeEach(picture, [&](int x, int, double value) { return dropped[x] ? 255 : value; });
}

// The finger comes from the top, in the middle, and reaches down by `depth` of the height.
GrayPicture CoverWithFinger(const GrayPicture& picture, double width, double depth) {
  const double middle = picture.width / 2.0, radius = width / 2, tip = depth * picture.height;
  return ChangeEach(picture, [&](int x, int y, double value) {
    // The last radius before the tip is round: width 40 and depth 0.5 on 200 rows put the tip at
    // 100 and start the rounding at 80.
    const double side = std::abs(x - middle) / radius, below = (y - tip + radius) / radius;
    const double way = below > 0 ? std::hypot(side, below) : side;
    // The skin is 150 along its middle and darkens to 90 at the edge, whatever lay below.
    return way > 1 ? value : 150 - 60 * way * way;
  });
}

// Writes a grey JPEG into memory and reads it back, which leaves the block marks and ringing of
// the given quality.
GrayPicture Compress(const GrayPicture& picture, int quality) {
  jpeg_error_mgr errors;
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  jpeg_compress_struct writer;
  writer.err = jpeg_std_error(&errors);
  jpeg_create_compress(&writer);
  // With a null buffer the library allocates one itself and stores its address and size, which are
  // final after jpeg_finish_compress. It belongs to the caller, so it is freed below, once the
  // reader is done.
  jpeg_mem_dest(&writer, &bytes, &size);
  writer.image_width = picture.width;
  writer.image_height = picture.height;
  writer.input_components = 1;
  writer.in_color_space = JCS_GRAYSCALE;
  jpeg_set_defaults(&writer);
  jpeg_set_quality(&writer, quality, TRUE);
  jpeg_start_compress(&writer, TRUE);
  // The library takes rows that are not const, so it gets a copy; decoding then overwrites the
  // same copy.
  GrayPicture result = picture;
  for (int y = 0; y < picture.height; ++y) {
    JSAMPROW row = &result.At(0, y);
    jpeg_write_scanlines(&writer, &row, 1);
  }
  jpeg_finish_compress(&writer);
  jpeg_destroy_compress(&writer);

  jpeg_decompress_struct reader;
  reader.err = &errors;
  jpeg_create_decompress(&reader);
  jpeg_mem_src(&reader, bytes, size);
  jpeg_read_header(&reader, TRUE);
  jpeg_start_decompress(&reader);
  for (int y = 0; y < picture.height; ++y) {
    JSAMPROW row = &result.At(0, y);
    jpeg_read_scanlines(&reader, &row, 1);
  }
  jpeg_finish_decompress(&reader);
  jpeg_destroy_decompress(&reader);
  std::free(bytes);
  return result;
}

// Reduces to black and white by Floyd-Steinberg: what rounding a pixel takes or adds is handed on
// to neighbours not yet visited. It works on its own copy, since later pixels must see those
// changes.
GrayPicture Scatter(GrayPicture picture) {
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const int before = picture.At(x, y), after = before < 128 ? 0 : 255;
      picture.At(x, y) = static_cast<uint8_t>(after);
      const auto hand = [&](int toX, int toY, int sixteenths) {
        // Rows above need no check, as errors go to this row or the next. What would leave the
        // picture is dropped.
        if (toX < 0 || toX >= picture.width || toY >= picture.height) return;
        uint8_t& pixel = picture.At(toX, toY);
        // A pixel of 100 turns black and hands on 43 to the right, then 18, 31 and 6 below; the
        // division cuts off the rest.
        pixel =
            static_cast<uint8_t>(std::clamp(pixel + (before - after) * sixteenths / 16, 0, 255));
      };
      hand(x + 1, y, 7);
      hand(x - 1, y + 1, 3);
      hand(x, y + 1, 5);
      hand(x + 1, y + 1, 1);
    }
  }
  return picture;
}

// Writes the part that falls on the page and drops the others, so x and y may be negative: x = -3
// starts with the fourth column of the picture.
void Paste(GrayPicture& page, const GrayPicture& picture, int x, int y) {
  for (int row = std::max(0, -y); row < std::min(picture.height, page.height - y); ++row) {
    for (int column = std::max(0, -x); column < std::min(picture.width, page.width - x); ++column) {
      page.At(x + column, y + row) = picture.At(column, row);
    }
  }
}

}  // namespace korvo::peers
