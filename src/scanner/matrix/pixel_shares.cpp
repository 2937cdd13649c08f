#include "scanner/matrix/pixel_shares.h"

#include <numeric>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kLines = PixelShares::kLines;
using Values = std::array<double, kLines>;

}  // namespace

PixelShares::PixelShares(const std::vector<double>& edges)
    : diagonal_(edges.size() - 1), beside_(edges.size() - 1) {
  shares_.reserve(3 * edges.size());
  for (int i = 0; i < Modules(); ++i) {
    ForEachPixel(edges[i], edges[i + 1], [&](int pixel, double size) {
      diagonal_[i] += size * size;
      if (!shares_.empty() && shares_.back().pixel == pixel) {
        beside_[i - 1] += size * shares_.back().size;
      }
      shares_.push_back({i, pixel, size});
    });
  }
  for (int i = 1; i < Modules(); ++i) {
    const double common = beside_[i - 1];
    beside_[i - 1] /= diagonal_[i - 1];
    diagonal_[i] -= common * beside_[i - 1];
  }
}

KORVO_VECTORIZED void PixelShares::Solve(const Lines& pixels, Lines& modules) const {
  std::vector<Values> values(diagonal_.size());
  for (const auto& [module, pixel, size] : shares_) {
    for (int i = 0; i < kLines; ++i) values[module][i] += size * pixels[pixel][i];
  }
  for (size_t module = 1; module < values.size(); ++module) {
    for (int i = 0; i < kLines; ++i) {
      values[module][i] -= beside_[module - 1] * values[module - 1][i];
    }
  }
  modules.resize(values.size());
  Values next{};
  for (size_t module = values.size(); module-- > 0;) {
    const double scale = 1 / diagonal_[module];
    for (int i = 0; i < kLines; ++i) {
      next[i] = values[module][i] * scale - beside_[module] * next[i];
      modules[module][i] = static_cast<float>(next[i]);
    }
  }
}

KORVO_VECTORIZED float PixelShares::Unexplained(const Lines& pixels) const {
  Lines modules, rest = pixels;
  Solve(pixels, modules);
  for (const auto& [module, pixel, size] : shares_) {
    const auto share = static_cast<float>(size);
    for (int i = 0; i < kLines; ++i) {
      rest[pixel][i] -= share * std::clamp(modules[module][i], 0.0f, 1.0f);
    }
  }
  std::array<float, kLines> sums{};
  for (const auto& pixel : rest) {
    for (int i = 0; i < kLines; ++i) sums[i] += pixel[i] * pixel[i];
  }
  return std::accumulate(sums.begin(), sums.end(), 0.0f);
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
    for (int i = 0; i < std::min(kLines, pixels.Height() - first); ++i) {
      float* row = solved.Row(first + i);
      for (int x = 0; x < Modules(); ++x) row[x] = modules[x][i];
    }
  }
  return solved;
}

FloatImage PixelShares::FindModules(const FloatImage& pixels, const PixelShares& across,
                                    const PixelShares& down) {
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
