#pragma once

#include <cstdint>

// What the library refuses, so that no file or caller can make it run for ever or eat all memory.
namespace korvo::limits {

inline constexpr int kMaxImageSide = 32767;
inline constexpr int64_t kMaxImagePixels = 150'000'000;
inline constexpr int64_t kMaxFileBytes = 1'000'000'000;
inline constexpr int64_t kMaxMemoryStreamBytes = 2'147'483'647;

}  // namespace korvo::limits
