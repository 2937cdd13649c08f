#pragma once

// Marks a function with loops over many pixels: it is compiled twice, once for processors with
// AVX2, and the loader picks one. What it calls is compiled into it.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__) || defined(__clang__)
#define KORVO_VECTORIZED
#else
#define KORVO_VECTORIZED __attribute__((target_clones("avx2", "default"), flatten))
#endif
