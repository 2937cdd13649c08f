/*
 * Puts grey pictures through scaling, turning, perspective, blur, noise and shading, and pastes
 * one onto another. Paste writes into the page it is given; the other public functions leave their
 * argument alone and return a new picture. Sums are kept in double and become bytes through
 * ToByte. Turn and Tilt go over the target pixels, work out where each comes from and let Sample
 * read there.
 */
#include "tests/peers/wear.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace korvo::peers {
namespace {

// The cast cuts off the fraction, so adding a half rounds to the nearest: 99.6 becomes 100.
// Clamping comes before the cast to keep it within a byte.
uint8_t ToByte(double value) { return static_cast<uint8_t>(std::clamp(value + 0.5, 0.0, 255.0)); }

// How much of each source pixel lies below one target pixel, along one axis.
struct Span {
  int first = 0;
  std::vector<double> weights;
};

std::vector<Span> Spans(int sourceSize, int targetSize, double factor) {
  std::vector<Span> spans(targetSize);
  for (int i = 0; i < targetSize; ++i) {
    const double begin = std::min(i / factor, sourceSize - 1e-9);
    const double end = std::min((i + 1) / factor, static_cast<double>(sourceSize));
    spans[i].first = static_cast<int>(begin);
    for (int s = spans[i].first; s < end; ++s) {
      // Dividing by the length after clipping, not by 1 / factor, makes the weights of a cut last
      // span add up to 1 too.
      spans[i].weights.push_back((std::min(s + 1.0, end) - std::max<double>(s, begin)) /
                                 (end - begin));
    }
  }
  return spans;
}

// Bilinear, with pixel centres at whole coordinates and white outside. floor also rounds down
// below zero: x = -0.3 lies between columns -1 and 0 with dx = 0.7, so white makes up 0.3 of the
// blend.
double Sample(const GrayPicture& picture, double x, double y) {
  const auto at = [&](int px, int py) -> double {
    const bool inside = px >= 0 && py >= 0 && px < picture.width && py < picture.height;
    return inside ? picture.At(px, py) : 255.0;
  };
  const double fx = std::floor(x), fy = std::floor(y);
  const int ix = static_cast<int>(fx), iy = static_cast<int>(fy);
  const double dx = x - fx, dy = y - fy;
  return (at(ix, iy) * (1 - dx) + at(ix + 1, iy) * dx) * (1 - dy) +
         (at(ix, iy + 1) * (1 - dx) + at(ix + 1, iy + 1) * dx) * dy;
}

}  // namespace

GrayPicture Resize(const GrayPicture& picture, double factor) {
  // Without the 1e-6, rounding errors could add a column: 100 * 1.1 comes out a hair above 110,
  // which ceil would make 111.
  const int width = std::max(1, static_cast<int>(std::ceil(picture.width * factor - 1e-6)));
  const int height = std::max(1, static_cast<int>(std::ceil(picture.height * factor - 1e-6)));
  const auto columns = Spans(picture.width, width, factor);
  const auto rows = Spans(picture.height, height, factor);
  // Holds the picture scaled across but not yet down, unrounded so that rounding happens once.
  std::vector<double> line(static_cast<size_t>(width) * picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < width; ++x) {
      double sum = 0;
      for (size_t k = 0; k < columns[x].weights.size(); ++k) {
        sum += columns[x].weights[k] * picture.At(columns[x].first + static_cast<int>(k), y);
      }
      line[static_cast<size_t>(y) * width + x] = sum;
    }
  }
  GrayPicture result(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      double sum = 0;
      for (size_t k = 0; k < rows[y].weights.size(); ++k) {
        sum += rows[y].weights[k] * line[(rows[y].first + k) * width + x];
      }
      result.At(x, y) = ToByte(sum);
    }
  }
  return result;
}

GrayPicture Turn(const GrayPicture& picture, double degrees) {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const double w = picture.width, h = picture.height;
  GrayPicture result(static_cast<int>(std::ceil(std::abs(w * c) + std::abs(h * s) - 1e-6)),
                     static_cast<int>(std::ceil(std::abs(w * s) + std::abs(h * c) - 1e-6)));
  for (int y = 0; y < result.height; ++y) {
    for (int x = 0; x < result.width; ++x) {
      const double dx = x + 0.5 - result.width / 2.0, dy = y + 0.5 - result.height / 2.0;
      // Turns the offset from the centre back by the angle. At 90 degrees a pixel to the right of
      // the centre reads the source above it, which is clockwise as y grows downwards.
      result.At(x, y) =
          ToByte(Sample(picture, dx * c + dy * s + w / 2 - 0.5, -dx * s + dy * c + h / 2 - 0.5));
    }
  }
  return result;
}

GrayPicture Tilt(const GrayPicture& picture, int width, int height,
                 const std::array<std::pair<double, double>, 4>& corners) {
  // The projective map from the unit square to the corners, then its inverse for every pixel
  // (Heckbert's square-to-quadrilateral form).
  const auto [x0, y0] = corners[0];
  const auto [x1, y1] = corners[1];
  const auto [x2, y2] = corners[2];
  const auto [x3, y3] = corners[3];
  // Corners 1, 2 and 3 must not lie on one line, or det is 0. For a parallelogram sx and sy are 0,
  // so g and h vanish and the map is affine.
  const double dx1 = x1 - x2, dx2 = x3 - x2, sx = x0 - x1 + x2 - x3;
  const double dy1 = y1 - y2, dy2 = y3 - y2, sy = y0 - y1 + y2 - y3;
  const double det = dx1 * dy2 - dx2 * dy1;
  const double g = (sx * dy2 - dx2 * sy) / det, h = (dx1 * sy - sx * dy1) / det;
  const double a = x1 - x0 + g * x1, b = x3 - x0 + h * x3, c = x0;
  const double d = y1 - y0 + g * y1, e = y3 - y0 + h * y3, f = y0;
  GrayPicture result(width, height);
  for (int py = 0; py < height; ++py) {
    for (int px = 0; px < width; ++px) {
      const double x = px + 0.5, y = py + 0.5;
      // This is the adjugate matrix, not the full inverse; the factor between them cancels in u /
      // w and v / w.
      const double u = (e - f * h) * x + (c * h - b) * y + (b * f - c * e);
      const double v = (f * g - d) * x + (a - c * g) * y + (c * d - a * f);
      const double w = (d * h - e * g) * x + (b * g - a * h) * y + (a * e - b * d);
      result.At(px, py) =
          ToByte(Sample(picture, u / w * picture.width - 0.5, v / w * picture.height - 0.5));
    }
  }
  return result;
}

// Blurs along rows, then along columns, which equals one pass with a square kernel but for the
// rounding between. Edge pixels are repeated outwards, so borders do not fade to white. sigma must
// not be 0, as the exponent divides by it.
GrayPicture Blur(const GrayPicture& picture, double sigma) {
  const int radius = std::max(1, static_cast<int>(std::ceil(sigma * 3)));
  std::vector<double> kernel(2 * radius + 1);
  double total = 0;
  for (int i = -radius; i <= radius; ++i) {
    total += kernel[i + radius] = std::exp(-i * i / (2 * sigma * sigma));
  }
  const auto pass = [&](const GrayPicture& from, int stepX, int stepY) {
    GrayPicture to(from.width, from.height);
    for (int y = 0; y < from.height; ++y) {
      for (int x = 0; x < from.width; ++x) {
        double sum = 0;
        for (int i = -radius; i <= radius; ++i) {
          sum += kernel[i + radius] * from.At(std::clamp(x + i * stepX, 0, from.width - 1),
                                              std::clamp(y + i * stepY, 0, from.height - 1));
        }
        to.At(x, y) = ToByte(sum / total);
      }
    }
    return to;
  };
  return pass(pass(picture, 1, 0), 0, 1);
}

GrayPicture AddNoise(const GrayPicture& picture, double sigma, uint32_t seed) {
  std::mt19937 random(seed);
  std::normal_distribution<double> noise(0, sigma);
  GrayPicture result = picture;
  // Clamping cuts the noise off at both ends, so pure white can only get darker.
  for (uint8_t& pixel : result.pixels) pixel = ToByte(pixel + noise(random));
  return result;
}

GrayPicture Shade(const GrayPicture& picture, double darkest) {
  GrayPicture result = picture;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      // With darkest 0.4 and width 100, column 0 keeps its value and column 50 is multiplied by
      // 0.7.
      result.At(x, y) = ToByte(picture.At(x, y) * (1 - (1 - darkest) * x / picture.width));
    }
  }
  return result;
}

void Paste(GrayPicture& page, const GrayPicture& picture, int x, int y) {
  // The bounds are in the picture's own rows: y = -3 starts at row 3, and a picture wholly off the
  // page gives an empty loop.
  for (int row = std::max(0, -y); row < std::min(picture.height, page.height - y); ++row) {
    for (int column = std::max(0, -x); column < std::min(picture.width, page.width - x); ++column) {
      page.At(x + column, y + row) = picture.At(column, row);
    }
  }
}

}  // namespace korvo::peers
