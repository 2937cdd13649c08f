/*
 * Recovers the shades of modules from pixels that mix them, by least squares. The constructor
 * turns module edges into shares of pixels and factors the equations once; Solve then runs through
 * these factors forwards and backwards, for eight lines together. FindModules solves rows, then
 * columns, while Unexplained draws the solved modules again and measures what is left.
 */
#include "scanner/matrix/pixel_shares.h"

#include <cstring>

#include "common/vectorized.h"
#include "scanner/imaging/four_places.h"

namespace korvo::scanner {
namespace {

constexpr int kLines = PixelShares::kLines;

// What lines have at one place, worked on at once: of loops over them the compiler makes something
// slower. Of doubles the processor takes half as many.
using Floats = float __attribute__((vector_size(kLines * sizeof(float))));

template <typename Vector, typename T>
void Load(const T* from, Vector& to) {
  std::memcpy(&to, from, sizeof(to));
}
template <typename Vector, typename T>
void Store(const Vector& from, T* to) {
  std::memcpy(to, &from, sizeof(from));
}

}  // namespace

PixelShares::PixelShares(const std::vector<double>& edges)
    : diagonal_(edges.size() - 1), beside_(edges.size() - 1) {
  shares_.reserve(3 * edges.size());
  for (int i = 0; i < Modules(); ++i) {
    ForEachPixel(edges[i], edges[i + 1], [&](int pixel, double size) {
      diagonal_[i] += size * size;
      // Only the first pixel of a module can be the previous module's too. Edges at 0, 1.5 and 3
      // halve pixel 1: the diagonal gets 1.25 twice, with 0.25 beside it.
      if (!shares_.empty() && shares_.back().pixel == pixel) {
        beside_[i - 1] += size * shares_.back().size;
      }
      shares_.push_back({i, pixel, size});
    });
  }
  for (int i = 1; i < Modules(); ++i) {
    // Kept before the division, as the diagonal needs the undivided value: 0.25 / 1.25 = 0.2, then
    // 1.25 - 0.25 * 0.2 = 1.2.
    const double common = beside_[i - 1];
    beside_[i - 1] /= diagonal_[i - 1];
    diagonal_[i] -= common * beside_[i - 1];
  }
}

KORVO_VECTORIZED void PixelShares::Solve(const Lines& pixels, Lines& modules) const {
  modules.resize(diagonal_.size());
  std::vector<std::array<double, 4>> values(diagonal_.size());
  for (int first = 0; first < kLines; first += 4) {
    FourDoubles here, last{};
    auto share = shares_.begin();
    for (int module = 0; module < Modules(); ++module) {
      here = FourDoubles{};
      for (; share != shares_.end() && share->module == module; ++share) {
        const FourFloats pixel = LoadFour(&pixels[share->pixel][first]);
        here += share->size * __builtin_convertvector(pixel, FourDoubles);
      }
      if (module > 0) here -= beside_[module - 1] * last;
      Store(here, values[module].data());
      last = here;
    }
    last = FourDoubles{};
    // Each module now needs the one after it. Behind the last one there is nothing, so `last`
    // starts at zero.
    for (int module = Modules() - 1; module >= 0; --module) {
      Load(values[module].data(), here);
      last = here * (1 / diagonal_[module]) - beside_[module] * last;
      StoreFour(__builtin_convertvector(last, FourFloats), &modules[module][first]);
    }
  }
}

KORVO_VECTORIZED float PixelShares::Unexplained(const Lines& pixels) const {
  Lines modules, rest = pixels;
  Solve(pixels, modules);
  Floats module, pixel, squares{};
  for (const Share& share : shares_) {
    Load(modules[share.module].data(), module);
    // Loaded anew for each share: where two modules meet in a pixel, both are taken off in turn.
    Load(rest[share.pixel].data(), pixel);
    // A module solved as 1.3 counts as 1, and so leaves 0.3 in a pixel that it fills.
    module = module < 0 ? Floats{} : module;
    module = module > 1 ? Floats{} + 1 : module;
    Store(pixel - static_cast<float>(share.size) * module, rest[share.pixel].data());
  }
  for (const auto& lines : rest) {
    Load(lines.data(), pixel);
    squares += pixel * pixel;
  }
  float sum = 0;
  for (int i = 0; i < kLines; ++i) sum += squares[i];
  return sum;
}

PixelShares::Lines PixelShares::TakeRows(const FloatImage& image, int first, int step) {
  Lines lines(image.Width());
  for (int i = 0; i < kLines && first + i * step < image.Height(); ++i) {
    const float* row = image.Row(first + i * step);
    for (int x = 0; x < image.Width(); ++x) lines[x][i] = row[x];
  }
  return lines;
}

FloatImage PixelShares::SolveRows(const FloatImage& pixels) const {
  FloatImage solved(Modules(), pixels.Height());
  Lines modules;
  for (int first = 0; first < pixels.Height(); first += kLines) {
    Solve(TakeRows(pixels, first), modules);
    // The last batch may reach below the image: of 20 rows the third batch keeps 4.
    for (int i = 0; i < std::min(kLines, pixels.Height() - first); ++i) {
      float* row = solved.Row(first + i);
      for (int x = 0; x < Modules(); ++x) row[x] = modules[x][i];
    }
  }
  return solved;
}

FloatImage PixelShares::FindModules(const FloatImage& pixels, const PixelShares& across,
                                    const PixelShares& down) {
  // A module's share of a pixel is its share across times that down, so one direction can be
  // solved after the other.
  return ExchangeRowsAndColumns(down.SolveRows(ExchangeRowsAndColumns(across.SolveRows(pixels))));
}

FloatImage ExchangeRowsAndColumns(const FloatImage& image) {
  FloatImage exchanged(image.Height(), image.Width());
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) exchanged.Row(x)[y] = image.Row(y)[x];
  }
  return exchanged;
}

}  // namespace korvo::scanner
