/*
 * Hands out C heap memory and records each block in one set for the whole process, guarded by a
 * mutex, so that blocks can be freed singly or all together. Text and byte copies take their
 * memory from NewBlock and so belong to the same set.
 */
#include "interface/blocks.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <unordered_set>

namespace korvo::interface {
namespace {

struct BlockList {
  std::mutex mutex;
  std::unordered_set<void*> blocks;
};

// Never destroyed: threads may still call while the process ends.
BlockList& Blocks() {
  static auto& list = *new BlockList;
  return list;
}

struct Free {
  void operator()(void* block) const { std::free(block); }
};

}  // namespace

void* NewBlock(size_t size) {
  // malloc(0) may return null, which would pass for exhausted memory. The unique_ptr frees the
  // block if the insert throws.
  std::unique_ptr<void, Free> block(std::malloc(std::max<size_t>(size, 1)));
  if (!block) throw std::bad_alloc();
  BlockList& list = Blocks();
  const std::lock_guard lock(list.mutex);
  list.blocks.insert(block.get());
  return block.release();
}

char* Utf8ToPtr(std::string_view text) {
  auto* copy = static_cast<char*>(NewBlock(text.size() + 1));
  std::copy(text.begin(), text.end(), copy);
  copy[text.size()] = '\0';
  return copy;
}

char* StringToPtr(TextView text) { return Utf8ToPtr(ToUtf8(text)); }

void* ByteArrayToPtr(std::span<const uint8_t> bytes) {
  if (bytes.empty()) return nullptr;
  return std::memcpy(NewBlock(bytes.size()), bytes.data(), bytes.size());
}

void FreeBlock(void* block) {
  BlockList& list = Blocks();
  {
    const std::lock_guard lock(list.mutex);
    // Null and unrecorded pointers end here. The entry must go before the free: afterwards another
    // thread could be given the same address, and its new entry would be erased.
    if (list.blocks.erase(block) == 0) return;
  }
  std::free(block);
}

void FreeAllBlocks() {
  BlockList& list = Blocks();
  std::unordered_set<void*> blocks;
  {
    const std::lock_guard lock(list.mutex);
    // Blocks recorded after the swap go into the emptied list and survive.
    blocks.swap(list.blocks);
  }
  for (void* block : blocks) std::free(block);
}

}  // namespace korvo::interface
