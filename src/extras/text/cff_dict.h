#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <variant>
#include <vector>

#include "common/binary_reader.h"

// The two building blocks of the Compact Font Format (Adobe Technical Note #5176): lists of data,
// and dictionaries.
namespace korvo::text {

// A list of byte strings.
class CffIndex {
 public:
  CffIndex() = default;
  explicit CffIndex(const std::vector<std::vector<uint8_t>>& items);
  static CffIndex Read(BigEndianBinaryReader& reader);

  int Count() const { return offsets_.empty() ? 0 : static_cast<int>(offsets_.size()) - 1; }
  // Throws ArgumentOutOfRangeException from Count() on.
  std::span<const uint8_t> GetItem(int index) const;
  // What Write() appends.
  size_t Size() const;
  void Write(std::vector<uint8_t>& out) const;

 private:
  int OffsetSize() const;

  std::vector<uint32_t> offsets_;  // into data_, one more than there are items
  std::vector<uint8_t> data_;
};

// Operators by their number; those of two bytes, 12 x, are 1200 + x.
enum CffOperator : int {
  kCffCharset = 15,
  kCffEncoding = 16,
  kCffCharStrings = 17,
  kCffPrivate = 18,
  kCffSubrs = 19,
  kCffRos = 1230,
  kCffFdArray = 1236,
  kCffFdSelect = 1237
};

using CffOperand = std::variant<int32_t, double>;

class CffDict {
 public:
  bool Has(int op) const { return operators_.contains(op); }
  // An offset or a size; 0 where the operator is absent. Throws for a fraction and for an operand
  // that is missing.
  int32_t GetInteger(int op, size_t operand = 0) const;
  void Set(int op, std::vector<CffOperand> operands) { operators_[op] = std::move(operands); }
  void Remove(int op) { operators_.erase(op); }
  const std::map<int, std::vector<CffOperand>>& Operators() const { return operators_; }

 private:
  std::map<int, std::vector<CffOperand>> operators_;
};

struct CffDictCodec {
  // InvalidOperationException for an operator that stands twice and for data that ends early.
  static CffDict Parse(std::span<const uint8_t> data);
  // In the order that the format recommends. Offsets always take five bytes, so that their values
  // do not change the length.
  static std::vector<uint8_t> Encode(const CffDict& dict);
};

}  // namespace korvo::text
