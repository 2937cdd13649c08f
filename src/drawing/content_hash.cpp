/*
 * Hashes a block of bytes in one go with Nettle. FindAlgorithm turns the enum into Nettle's
 * description of an algorithm, whose sizes and functions drive ComputeHash, so that one routine
 * serves them all.
 */
#include "drawing/content_hash.h"

#include <nettle/nettle-meta.h>

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::drawing {
namespace {

const nettle_hash& FindAlgorithm(HashAlgorithm algorithm) {
  switch (algorithm) {
    case HashAlgorithm::Sha1:
      return nettle_sha1;
    case HashAlgorithm::Sha224:
      return nettle_sha224;
    case HashAlgorithm::Sha256:
      return nettle_sha256;
    case HashAlgorithm::Sha384:
      return nettle_sha384;
    case HashAlgorithm::Sha512:
      return nettle_sha512;
    case HashAlgorithm::Md2:
      return nettle_md2;
    case HashAlgorithm::Md4:
      return nettle_md4;
    case HashAlgorithm::Md5:
      return nettle_md5;
  }
  throw InvalidOperationException("There is no hash algorithm " +
                                  std::to_string(static_cast<int>(algorithm)) + ".");
}

}  // namespace

std::vector<uint8_t> ContentHasher::ComputeHash(HashAlgorithm algorithm,
                                                std::span<const uint8_t> data) {
  const nettle_hash& hash = FindAlgorithm(algorithm);
  // The context's size is known only at run time. Elements of max_align_t align it for any
  // algorithm, and the + 1 makes up for the division rounding down: 100 bytes in elements of 16
  // take 7.
  std::vector<std::max_align_t> context(hash.context_size / sizeof(std::max_align_t) + 1);
  std::vector<uint8_t> digest(hash.digest_size);
  hash.init(context.data());
  hash.update(context.data(), data.size(), data.data());
  hash.digest(context.data(), digest.size(), digest.data());
  return digest;
}

std::array<uint8_t, 16> ContentHasher::ToGuid(std::span<const uint8_t> data) {
  std::array<uint8_t, 16> guid{};
  // An MD4 digest has 16 bytes and fills the array exactly.
  std::ranges::copy(ComputeHash(HashAlgorithm::Md4, data), guid.begin());
  return guid;
}

}  // namespace korvo::drawing
