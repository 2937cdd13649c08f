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

// Keeps what was made of image files, by their content.
template <typename Picture>
class RenderImageCache {
 public:
  using ImageData = std::shared_ptr<const std::vector<uint8_t>>;
  using Id = std::array<uint8_t, 16>;

  // Each block of data is hashed once.
  const Id& GetId(const ImageData& data) {
    const auto [entry, isNew] = ids_.try_emplace(data);
    if (isNew) entry->second = ContentHasher::ToGuid(*data);
    return entry->second;
  }

  std::map<Id, Picture> images;

 private:
  std::unordered_map<ImageData, Id> ids_;
};

}  // namespace korvo::drawing
