#include "interface/handles.h"

#include <array>
#include <atomic>
#include <mutex>
#include <unordered_map>

namespace korvo::interface {
namespace {

// Neighbouring handles lie in different shards, so threads seldom wait for each other.
struct alignas(64) Shard {
  std::mutex mutex;
  std::unordered_map<Handle, Object> objects;
};

constexpr size_t kShards = 16;

// Never destroyed: threads may still call while the process ends.
std::array<Shard, kShards>& Shards() {
  static auto& shards = *new std::array<Shard, kShards>;
  return shards;
}

Shard& ShardOf(Handle handle) { return Shards()[handle % kShards]; }

}  // namespace

Handle ObjectToPtr(Object object) {
  if (!object) return 0;
  static std::atomic<Handle> last{0};
  const Handle handle = ++last;
  Shard& shard = ShardOf(handle);
  const std::lock_guard lock(shard.mutex);
  shard.objects.emplace(handle, std::move(object));
  return handle;
}

Object GetIntPtrObject(Handle handle) {
  Shard& shard = ShardOf(handle);
  const std::lock_guard lock(shard.mutex);
  const auto entry = shard.objects.find(handle);
  return entry == shard.objects.end() ? Object{} : entry->second;
}

// Objects go after the lock is released: a large one takes its time.
void FreeHandle(Handle handle) {
  Shard& shard = ShardOf(handle);
  std::unordered_map<Handle, Object>::node_type entry;
  const std::lock_guard lock(shard.mutex);
  entry = shard.objects.extract(handle);
}

void FreeAllHandles() {
  for (Shard& shard : Shards()) {
    std::unordered_map<Handle, Object> objects;
    const std::lock_guard lock(shard.mutex);
    if (!shard.objects.empty()) objects.swap(shard.objects);
  }
}

}  // namespace korvo::interface
