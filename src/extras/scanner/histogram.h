#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace korvo::scanner {

using GrayHistogram = std::array<int32_t, 256>;

// Adds the counts of `pixels` to `histogram`.
void CountGrays(std::span<const uint8_t> pixels, GrayHistogram& histogram);

// Otsu's method: the last bin of the darker class where the variance between the two classes is
// largest, the first of equal ones. None when fewer than two bins are filled.
std::optional<int> OtsuBin(std::span<const int32_t> histogram);

}  // namespace korvo::scanner
