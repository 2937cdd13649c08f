#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

namespace korvo::drawing {

enum class HashAlgorithm {
  Sha1 = 1,
  Sha224 = 2,
  Sha256 = 3,
  Sha384 = 4,
  Sha512 = 5,
  Md2 = 6,
  Md4 = 7,
  Md5 = 8
};

struct ContentHasher {
  // Throws InvalidOperationException for any other algorithm.
  static std::vector<uint8_t> ComputeHash(HashAlgorithm algorithm, std::span<const uint8_t> data);
  // The MD4 digest: a name for the data, no protection of it.
  static std::array<uint8_t, 16> ToGuid(std::span<const uint8_t> data);
};

// Gives image files ids by their content, and keeps what was made of them.
template <typename Picture>
class RenderImageCache {
 public:
  using ImageData = std::shared_ptr<const std::vector<uint8_t>>;

  // Each block of data is hashed once.
  int32_t GetId(const ImageData& data) {
    const auto [entry, isNew] = ids_.try_emplace(data, 0);
    if (isNew) entry->second = ComputeId(*data);
    return entry->second;
  }

  static int32_t ComputeId(std::span<const uint8_t> data) {
    uint32_t id = 0;
    const auto guid = ContentHasher::ToGuid(data);
    for (size_t i = 0; i < guid.size(); ++i) id ^= uint32_t{guid[i]} << (i % 4 * 8);
    return static_cast<int32_t>(id);
  }

  std::map<int32_t, Picture> images;

 private:
  std::unordered_map<ImageData, int32_t> ids_;
};

}  // namespace korvo::drawing
