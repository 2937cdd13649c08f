#pragma once

#include <cstddef>
#include <type_traits>

// Marks a function with loops over many pixels: it is compiled twice, once for processors with
// AVX2, and the loader picks one. What it calls is compiled into it.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__) || defined(__clang__)
#define KORVO_VECTORIZED
#else
#define KORVO_VECTORIZED __attribute__((target_clones("avx2", "default"), flatten))
#endif

namespace korvo {

inline constexpr size_t kVectorizedBlock = 64;

// Calls work(first, count) until it was done for all. The compiler works on many values at once
// only where it knows how many there are, which the type of `count` tells it of all calls but the
// last, and where they surely overlap with nothing: results go to an array of the block first.
template <typename Work>
void InBlocks(size_t all, Work work) {
  size_t first = 0;
  for (; first + kVectorizedBlock <= all; first += kVectorizedBlock) {
    work(first, std::integral_constant<size_t, kVectorizedBlock>());
  }
  if (first < all) work(first, all - first);
}

}  // namespace korvo
