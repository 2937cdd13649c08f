#include "scanner/matrix/pixel_shares.h"

#include <numeric>
#include <utility>

namespace korvo::scanner {

PixelShares::PixelShares(std::vector<double> edges)
    : edges_(std::move(edges)), diagonal_(edges_.size() - 1), beside_(edges_.size() - 1) {
  int lastPixel = -1;
  double lastShare = 0;
  for (int i = 0; i < Modules(); ++i) {
    ForEachPixel(edges_[i], edges_[i + 1], [&](int pixel, double share) {
      diagonal_[i] += share * share;
      if (pixel == lastPixel) beside_[i - 1] += share * lastShare;
      lastPixel = pixel;
      lastShare = share;
    });
  }
  for (int i = 1; i < Modules(); ++i) {
    const double common = beside_[i - 1];
    beside_[i - 1] /= diagonal_[i - 1];
    diagonal_[i] -= common * beside_[i - 1];
  }
}

void PixelShares::Solve(const float* pixels, ptrdiff_t pixelStep, float* modules,
                        ptrdiff_t moduleStep) const {
  std::vector<double> values(diagonal_.size());
  for (int i = 0; i < Modules(); ++i) {
    ForEachPixel(edges_[i], edges_[i + 1],
                 [&](int pixel, double share) { values[i] += share * pixels[pixel * pixelStep]; });
    if (i > 0) values[i] -= beside_[i - 1] * values[i - 1];
  }
  for (int i = Modules() - 1; i >= 0; --i) {
    values[i] /= diagonal_[i];
    if (i + 1 < Modules()) values[i] -= beside_[i] * values[i + 1];
    modules[i * moduleStep] = static_cast<float>(values[i]);
  }
}

float PixelShares::Unexplained(std::span<const float> pixels) const {
  std::vector<float> modules(diagonal_.size()), rest(pixels.begin(), pixels.end());
  Solve(pixels.data(), 1, modules.data(), 1);
  for (int i = 0; i < Modules(); ++i) {
    const float module = std::clamp(modules[i], 0.0f, 1.0f);
    ForEachPixel(edges_[i], edges_[i + 1], [&](int pixel, double share) {
      rest[pixel] -= static_cast<float>(share) * module;
    });
  }
  return std::inner_product(rest.begin(), rest.end(), rest.begin(), 0.0f);
}

FloatImage PixelShares::FindModules(const FloatImage& pixels, const PixelShares& across,
                                    const PixelShares& down) {
  FloatImage rows(across.Modules(), pixels.Height());
  for (int y = 0; y < pixels.Height(); ++y) across.Solve(pixels.Row(y), 1, rows.Row(y), 1);
  FloatImage modules(across.Modules(), down.Modules());
  for (int x = 0; x < modules.Width(); ++x) {
    down.Solve(rows.Row(0) + x, rows.Width(), modules.Row(0) + x, modules.Width());
  }
  return modules;
}

}  // namespace korvo::scanner
