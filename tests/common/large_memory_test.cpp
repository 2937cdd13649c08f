/*
 * Fills large blocks from two threads at once and checks that none was written over by another,
 * then that impossible sizes throw.
 */
#include "common/large_memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <new>
#include <thread>

namespace korvo {
namespace {

TEST(LargeMemory, BlocksNeverOverlapWhileTheyAreUsed) {
  const auto work = [](int seed) {
    for (int round = 0; round < 200; ++round) {
      std::vector<LargeVector<uint8_t>> images;
      for (int i = 0; i < 6; ++i) {
        // Sizes run from 1 to 500001 bytes. The threads fill with 1 to 6 and 100 to 105, so a
        // foreign byte shows.
        images.emplace_back((seed + round * 7 + i) % 11 * 50'000 + 1,
                            static_cast<uint8_t>(seed + i));
      }
      for (int i = 0; i < 6; ++i) {
        const auto& image = images[i];
        ASSERT_EQ(image.front(), seed + i);
        // Comparing the block with itself one byte on proves all bytes equal.
        ASSERT_EQ(std::memcmp(image.data(), image.data() + 1, image.size() - 1), 0);
      }
    }
  };
  std::thread other(work, 100);
  work(1);
  other.join();
}

TEST(LargeMemory, FailsWithoutMemory) {
  EXPECT_THROW(AllocateLarge(static_cast<size_t>(-1)), std::bad_alloc);
  EXPECT_THROW(AllocateLarge(size_t{1} << 60), std::bad_alloc);
}

}  // namespace
}  // namespace korvo
