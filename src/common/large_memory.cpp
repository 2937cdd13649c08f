#include "common/large_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <new>

namespace korvo {

#ifdef __SANITIZE_ADDRESS__

// Blocks in use again, or larger than asked for, would hide errors.
void* AllocateLarge(size_t bytes) {
  if (void* memory = std::malloc(bytes)) return memory;
  throw std::bad_alloc();
}

void FreeLarge(void* memory, size_t) { std::free(memory); }

#else

namespace {

constexpr size_t kSmall = 64 << 10;
constexpr size_t kHugePage = 2 << 20;
// Freed blocks are kept as long as they take no more than this together with those in use: all
// images of eight usual scans. A large picture would take half as much again with them.
constexpr size_t kMost = 64 << 20;

struct Block {
  void* memory;
  size_t size;
};

// At first malloc gives back to the system whatever more than 128 KB is free at its heap's end, and
// asks for it again the next moment: a tenth of a scan's time. It learns to keep twice as much as
// the largest block of its own that was ever freed, but ours are kept and never teach it.
void LetMallocKeep(size_t half) {
  void* volatile block = std::malloc(half);  // volatile: or the compiler leaves out both calls
  std::free(block);
}

struct Kept {
  // Room for all there can be, because freeing must not fail.
  Kept() {
    blocks.reserve(kMost / kSmall);
    LetMallocKeep(8 << 20);
  }

  std::mutex mutex;
  std::vector<Block> blocks;  // the last freed at the end
  size_t mapped = 0;          // these and those in use
};

// Never destroyed, because images may outlive other static objects.
Kept& KeptBlocks() {
  static Kept& kept = *new Kept;
  return kept;
}

// Blocks of nearly the same size share one, so that they can take each other's place.
size_t SharedSize(size_t bytes) {
  const size_t step =
      std::max(std::bit_floor(bytes) / 8, bytes < kHugePage ? size_t{4096} : kHugePage);
  return (bytes + step - 1) / step * step;
}

// Straight from the system: a block of malloc's that is kept would hold on to all that was freed
// around it, in the heap of each thread.
void* Map(size_t size) {
  const bool huge = size >= kHugePage;
  const size_t more = huge ? kHugePage : 0;  // to begin at a huge page
  void* mapped =
      mmap(nullptr, size + more, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapped == MAP_FAILED) throw std::bad_alloc();
  if (!huge) return mapped;
  const auto first = reinterpret_cast<uintptr_t>(mapped);
  const uintptr_t begin = (first + kHugePage - 1) / kHugePage * kHugePage;
  if (begin > first) munmap(mapped, begin - first);
  if (begin < first + more) munmap(reinterpret_cast<void*>(begin + size), first + more - begin);
  void* memory = reinterpret_cast<void*>(begin);
  madvise(memory, size, MADV_HUGEPAGE);
  return memory;
}

void GiveBack(const Block& block, Kept& kept) {
  munmap(block.memory, block.size);
  kept.mapped -= block.size;
}

}  // namespace

void* AllocateLarge(size_t bytes) {
  if (bytes > static_cast<size_t>(-1) / 2) throw std::bad_alloc();
  if (bytes < kSmall) return ::operator new(bytes);
  const size_t size = SharedSize(bytes);
  Kept& kept = KeptBlocks();
  const std::lock_guard lock(kept.mutex);
  const auto match =
      std::ranges::find(kept.blocks.rbegin(), kept.blocks.rend(), size, &Block::size);
  if (match != kept.blocks.rend()) {
    void* memory = match->memory;
    kept.blocks.erase(std::next(match).base());
    return memory;
  }
  while (!kept.blocks.empty() && kept.mapped + size > kMost) {
    GiveBack(kept.blocks.front(), kept);
    kept.blocks.erase(kept.blocks.begin());
  }
  void* memory = Map(size);
  kept.mapped += size;
  return memory;
}

void FreeLarge(void* memory, size_t bytes) {
  if (bytes < kSmall) return ::operator delete(memory);
  const Block block{memory, SharedSize(bytes)};
  Kept& kept = KeptBlocks();
  const std::lock_guard lock(kept.mutex);
  if (kept.mapped > kMost) return GiveBack(block, kept);
  kept.blocks.push_back(block);
}

#endif

}  // namespace korvo
