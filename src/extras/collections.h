#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/geometry.h"
#include "common/guard.h"
#include "common/string_compare.h"
#include "common/text.h"

namespace korvo {

// What maps answer for an absent key: the lowest 32-bit integer, the lowest double, else an empty
// value.
template <typename Value>
Value MissingValue() {
  if constexpr (std::is_same_v<Value, int32_t> || std::is_same_v<Value, double>) {
    return std::numeric_limits<Value>::lowest();
  } else {
    return Value{};
  }
}

// A hash map that is walked in the order of its entries: keys come in the order in which they were
// added, but for one that takes the place of a removed key. A change ends every walk: its next step
// throws InvalidOperationException.
template <typename Key, typename Value>
class SlotMap {
 public:
  struct Entry {
    Key key;
    Value value;
  };
  enum class Letters { Exact, IgnoreCase };  // for keys that are texts

  explicit SlotMap(Letters letters = Letters::Exact)
      : ignoreCase_(letters == Letters::IgnoreCase) {}

  size_t Count() const { return index_.size(); }
  bool Contains(const Key& key) const { return FindEntry(key) >= 0; }
  // -1 for an absent key.
  int32_t FindEntry(const Key& key) const {
    const auto found = index_.find(Normalize(key));
    return found == index_.end() ? -1 : found->second;
  }
  Value GetValueOrDefault(const Key& key) const {
    const int32_t slot = FindEntry(key);
    return slot < 0 ? MissingValue<Value>() : slots_[slot]->value;
  }
  std::vector<Key> GetKeys() const {
    std::vector<Key> keys;
    for (const auto& slot : slots_) {
      if (slot) keys.push_back(slot->key);
    }
    return keys;
  }

  // Throws InvalidOperationException where the key is present.
  void Add(Key key, Value value) {
    if (Contains(key)) throw InvalidOperationException("The map holds this key already.");
    Set(std::move(key), std::move(value));
  }
  // A present key keeps its place and spelling.
  void Set(Key key, Value value) {
    ++version_;
    const int32_t present = FindEntry(key);
    if (present >= 0) {
      slots_[present]->value = std::move(value);
      return;
    }
    if (free_.empty()) {
      free_.push_back(static_cast<int32_t>(slots_.size()));
      slots_.emplace_back();
    }
    const int32_t slot = free_.back();
    index_.emplace(Normalize(key), slot);
    free_.pop_back();
    slots_[slot] = Entry{std::move(key), std::move(value)};
  }
  bool Remove(const Key& key) {
    const int32_t slot = FindEntry(key);
    if (slot < 0) return false;
    ++version_;
    index_.erase(Normalize(key));
    slots_[slot].reset();
    free_.push_back(slot);
    return true;
  }
  void Clear() {
    if (slots_.empty()) return;
    ++version_;
    index_.clear();
    slots_.clear();
    free_.clear();
  }

  class Iterator {
   public:
    Iterator(const SlotMap& map, size_t slot) : map_(map), version_(map.version_), slot_(slot) {
      SkipFree();
    }
    const Entry& operator*() const { return *map_.slots_[slot_]; }
    Iterator& operator++() {
      if (version_ != map_.version_) {
        throw InvalidOperationException("The map was changed while it was walked through.");
      }
      ++slot_;
      SkipFree();
      return *this;
    }
    bool operator==(const Iterator& other) const { return slot_ == other.slot_; }

   private:
    void SkipFree() {
      while (slot_ < map_.slots_.size() && !map_.slots_[slot_]) ++slot_;
    }

    const SlotMap& map_;
    int64_t version_;
    size_t slot_;
  };
  Iterator begin() const { return Iterator(*this, 0); }
  Iterator end() const { return Iterator(*this, slots_.size()); }

 private:
  Key Normalize(const Key& key) const {
    if constexpr (std::is_same_v<Key, Text>) {
      if (ignoreCase_) return StringCompare::FoldCase(key);
    }
    return key;
  }

  std::unordered_map<Key, int32_t> index_;
  std::vector<std::optional<Entry>> slots_;
  std::vector<int32_t> free_;
  int64_t version_ = 0;
  bool ignoreCase_;
};

template <typename Value>
using IntObjectMap = SlotMap<int32_t, Value>;
template <typename Value>
using CharObjectMap = SlotMap<char16_t, Value>;
template <typename Value>
using StringObjectMap = SlotMap<Text, Value>;
template <typename Key>
using ObjectIntMap = SlotMap<Key, int32_t>;
using IntIntMap = SlotMap<int32_t, int32_t>;
using IntCharMap = SlotMap<int32_t, char16_t>;
using ByteUIntMap = SlotMap<uint8_t, uint32_t>;
using UIntByteMap = SlotMap<uint32_t, uint8_t>;
using StringValueMap = SlotMap<Text, char16_t>;
using StringDoubleMap = SlotMap<Text, double>;
using StringSet = SlotMap<Text, int32_t>;

// Integer keys in ascending order, reached by key or by position.
template <typename Value>
class SortedIntMap {
 public:
  struct Entry {
    int32_t key;
    Value value;
  };

  int32_t Count() const { return static_cast<int32_t>(entries_.size()); }
  bool Contains(int32_t key) const { return FindEntry(key) >= 0; }
  // The position of the key, or the complement of where it belongs.
  int32_t FindEntry(int32_t key) const {
    const auto at = std::ranges::lower_bound(entries_, key, {}, &Entry::key);
    const auto position = static_cast<int32_t>(at - entries_.begin());
    return at != entries_.end() && at->key == key ? position : ~position;
  }
  int32_t GetKeyAt(int32_t position) const { return At(position).key; }
  const Value& GetValueAt(int32_t position) const { return At(position).value; }

  // Throws ArgumentException where the key is present.
  void Add(int32_t key, Value value) {
    if (Contains(key)) {
      throw ArgumentException("The map holds the key " + std::to_string(key) + " already.");
    }
    Set(key, std::move(value));
  }
  void Set(int32_t key, Value value) {
    const int32_t position = FindEntry(key);
    if (position >= 0) {
      entries_[position].value = std::move(value);
    } else {
      entries_.insert(entries_.begin() + ~position, Entry{key, std::move(value)});
    }
  }

  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  const Entry& At(int32_t position) const {
    Guard::InRange(position, 0, Count() - 1, "position");
    return entries_[position];
  }

  std::vector<Entry> entries_;
};

template <typename T>
using ObjectSet = std::unordered_set<T>;
using IntList = std::vector<int32_t>;
using PointFList = std::vector<PointF>;
using RectangleFList = std::vector<RectangleF>;

}  // namespace korvo
