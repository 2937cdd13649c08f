#pragma once

#include <cstddef>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

namespace korvo {

// Memory for images. Touching fresh pages for the first time can take longer than the work on
// them, so large blocks lie on huge pages, and some tens of megabytes are kept for the next image
// when they are freed. Contents are undefined. Throws std::bad_alloc.
void* AllocateLarge(size_t bytes);
void FreeLarge(void* memory, size_t bytes);  // as many as were asked for

template <typename T>
struct LargeAllocator {
  using value_type = T;

  LargeAllocator() = default;
  template <typename U>
  LargeAllocator(const LargeAllocator<U>&) {}

  T* allocate(size_t count) { return static_cast<T*>(AllocateLarge(count * sizeof(T))); }
  void deallocate(T* memory, size_t count) { FreeLarge(memory, count * sizeof(T)); }
  bool operator==(const LargeAllocator&) const = default;
};

template <typename T>
using LargeVector = std::vector<T, LargeAllocator<T>>;

// Leaves elements that get no value as the memory was. The sanitizers' build fills them with
// nonsense that tests notice.
template <typename T>
struct UnwrittenAllocator : LargeAllocator<T> {
  UnwrittenAllocator() = default;
  template <typename U>
  UnwrittenAllocator(const UnwrittenAllocator<U>&) {}

  void construct(T* element) {
#ifdef __SANITIZE_ADDRESS__
    std::memset(static_cast<void*>(element), 0xA5, sizeof(T));
#else
    ::new (element) T;
#endif
  }
  template <typename... Values>
  void construct(T* element, Values&&... values) {
    std::construct_at(element, std::forward<Values>(values)...);
  }
};

template <typename T>
using UnwrittenVector = std::vector<T, UnwrittenAllocator<T>>;

}  // namespace korvo
