/*
 * Converts the lists and dictionaries of a CFF table between bytes and objects. A CffIndex keeps
 * its items in one block, with offsets that count from 0 in memory and from 1 in the file. Parse()
 * gathers operands until an operator claims them, and Encode() writes them back in front of their
 * operator. Encoded lengths can be relied on before offsets are known, which lets a caller encode
 * with placeholders, measure, and fill in the values later.
 */
#include "extras/text/cff_dict.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <string>

#include "common/binary_writer.h"
#include "common/errors.h"

namespace korvo::text {
namespace {

[[noreturn]] void Fail(const std::string& what) {
  throw InvalidOperationException("The font's CFF table " + what + ".");
}

}  // namespace

CffIndex::CffIndex(const std::vector<std::vector<uint8_t>>& items) {
  // Without items offsets_ stays empty, without even the leading 0; Count() and Write() go by
  // that.
  if (items.empty()) return;
  offsets_.push_back(0);
  for (const auto& item : items) {
    data_.insert(data_.end(), item.begin(), item.end());
    offsets_.push_back(static_cast<uint32_t>(data_.size()));
  }
}

CffIndex CffIndex::Read(BigEndianBinaryReader& reader) {
  CffIndex index;
  const size_t count = reader.ReadUInt16();
  // An empty index consists of its count alone, so no offset size may be read here.
  if (count == 0) return index;
  const int offsetSize = reader.ReadByte();
  if (offsetSize < 1 || offsetSize > 4) {
    Fail("has an index with offsets of " + std::to_string(offsetSize) + " bytes");
  }
  // One offset more than there are items: the last one marks the end of the data.
  const auto bytes = reader.ReadBytes((count + 1) * offsetSize);
  index.offsets_.reserve(count + 1);
  for (size_t i = 0; i < bytes.size(); i += offsetSize) {
    uint32_t offset = 0;
    for (int k = 0; k < offsetSize; ++k) offset = offset << 8 | bytes[i + k];
    // They count from 1 and never fall.
    const uint32_t least = index.offsets_.empty() ? 0 : index.offsets_.back();
    // Zero is tested first because offset - 1 would wrap around. Since offsets cannot fall, the
    // subtraction in GetItem() cannot wrap either.
    if (offset == 0 || offset - 1 < least || (index.offsets_.empty() && offset != 1)) {
      Fail("has an index with the offset " + std::to_string(offset) + " in the wrong place");
    }
    index.offsets_.push_back(offset - 1);
  }
  const auto data = reader.ReadBytes(index.offsets_.back());
  index.data_.assign(data.begin(), data.end());
  return index;
}

std::span<const uint8_t> CffIndex::GetItem(int index) const {
  if (index < 0 || index >= Count()) {
    throw ArgumentOutOfRangeException("The index " + std::to_string(index) + " is outside 0 to " +
                                      std::to_string(Count() - 1) + ".");
  }
  // With the offsets 0, 3, 5 item 1 begins at 3 and has 5 - 3 = 2 bytes.
  return std::span(data_).subspan(offsets_[index], offsets_[index + 1] - offsets_[index]);
}

int CffIndex::OffsetSize() const {
  // The largest number to be written is the end offset, counted from 1: 254 bytes of data give
  // 255, which fits one byte, while 255 bytes give 256 and need two.
  const size_t end = data_.size() + 1;
  return end <= 0xFF ? 1 : end <= 0xFFFF ? 2 : end <= 0xFFFFFF ? 3 : 4;
}

size_t CffIndex::Size() const {
  // Two bytes of count and one of offset size make the 3. A single item of 10 bytes takes 3 + 2 *
  // 1 + 10 = 15. This must agree with Write(), since offsets of what follows are computed from it.
  return Count() == 0 ? 2 : 3 + offsets_.size() * OffsetSize() + data_.size();
}

void CffIndex::Write(std::vector<uint8_t>& out) const {
  BinaryWriter writer(out, ByteOrder::BigEndian);
  writer.WriteUInt16(Count());
  if (Count() == 0) return;
  const int offsetSize = OffsetSize();
  writer.WriteByte(offsetSize);
  for (const uint32_t offset : offsets_) writer.WriteInteger(offset + 1, offsetSize);
  writer.WriteBytes(data_);
}

int32_t CffDict::GetInteger(int op, size_t operand) const {
  const auto found = operators_.find(op);
  // A caller cannot tell an absent operator from one that holds 0.
  if (found == operators_.end()) return 0;
  if (operand >= found->second.size()) {
    Fail("has too few operands for the operator " + std::to_string(op));
  }
  const int32_t* value = std::get_if<int32_t>(&found->second[operand]);
  if (!value) Fail("has a fraction for the operator " + std::to_string(op));
  return *value;
}

namespace {

// Digits and signs, four bits each, up to the mark 15.
double ReadReal(BigEndianBinaryReader& reader) {
  // Indexed by nibble - 10; 13 fails before it gets here. The bytes 1A 5F are the nibbles 1, 10,
  // 5, 15 and read "1.5".
  constexpr const char* kSigns[] = {".", "E", "E-", "", "-"};
  std::string text;
  for (;;) {
    const int byte = reader.ReadByte();
    for (const int nibble : {byte >> 4, byte & 15}) {
      if (nibble == 15) {
        double value = 0;
        // Independent of the locale. Text that cannot be converted leaves the value at 0.
        std::from_chars(text.data(), text.data() + text.size(), value);
        return value;
      }
      if (nibble == 13) Fail("has a number that is none");
      if (nibble < 10) {
        text += static_cast<char>('0' + nibble);
      } else {
        text += kSigns[nibble - 10];
      }
    }
  }
}

CffOperand ReadOperand(BigEndianBinaryReader& reader, int first) {
  if (first == 28) return int32_t{reader.ReadInt16()};
  if (first == 29) return reader.ReadInt32();
  if (first == 30) return ReadReal(reader);
  if (first <= 246) return first - 139;
  // The bytes 248 and 10 give 256 + 10 + 108 = 374; the line below turns 252 and 10 into -374.
  // Parse() has already taken out operators and reserved bytes, so 251 to 254 are what is left
  // there.
  if (first <= 250) return (first - 247) * 256 + reader.ReadByte() + 108;
  return -(first - 251) * 256 - reader.ReadByte() - 108;
}

bool IsReserved(int byte) { return (byte >= 22 && byte <= 27) || byte == 31 || byte == 255; }

}  // namespace

CffDict CffDictCodec::Parse(std::span<const uint8_t> data) {
  BigEndianBinaryReader reader(data);
  CffDict dict;
  std::vector<CffOperand> operands;
  try {
    while (reader.Remaining() > 0) {
      const int byte = reader.ReadByte();
      if (IsReserved(byte)) continue;
      if (byte > 21) {
        operands.push_back(ReadOperand(reader, byte));
        continue;
      }
      // The bytes 12 7 become 1207, which cannot collide with an operator of one byte.
      const int op = byte == 12 ? 1200 + reader.ReadByte() : byte;
      if (dict.Has(op)) Fail("has the operator " + std::to_string(op) + " twice");
      dict.Set(op, std::move(operands));
      // A moved-from vector has no specified content, so it is emptied before it takes the next
      // operands.
      operands.clear();
    }
  } catch (const IOException&) {
    Fail("has a dictionary that ends within a number");
  }
  return dict;
}

namespace {

// The order of Adobe Technical Note #5176, tables 9, 10 and 23; what is not in it comes first.
constexpr int kOrder[] = {1220, 1230, 0,    1,    1200, 2,    3,    4,    1201, 1202, 1203,
                          1204, 1205, 1206, 1207, 13,   5,    1208, 14,   15,   16,   17,
                          1221, 1222, 1223, 1231, 1232, 1233, 1234, 1235, 1237, 1236, 1238,
                          18,   6,    7,    8,    9,    1209, 1210, 1211, 10,   11,   1212,
                          1213, 1214, 1217, 1218, 1219, 20,   21,   19};

int PlaceOf(int op) {
  const auto* found = std::ranges::find(kOrder, op);
  return found == std::end(kOrder) ? -1 : static_cast<int>(found - kOrder);
}

bool IsOffset(int op) {
  // The mark holds for all operands of an operator, so the size in front of the private
  // dictionary's offset gets the fixed length as well.
  constexpr int kOffsets[] = {kCffCharset, kCffEncoding, kCffCharStrings, kCffPrivate,
                              kCffSubrs,   kCffFdArray,  kCffFdSelect};
  return std::ranges::find(kOffsets, op) != std::end(kOffsets);
}

void WriteInteger(std::vector<uint8_t>& out, int32_t value, bool isOffset) {
  BinaryWriter writer(out, ByteOrder::BigEndian);
  if (isOffset || value < -32768 || value > 32767) {
    writer.WriteByte(29);
    writer.WriteUInt32(value);
  } else if (value >= -107 && value <= 107) {
    writer.WriteByte(value + 139);
  } else if (value >= 108 && value <= 1131) {
    // Both bytes at once: 374 gives 247 * 256 + 266 = 63498, the bytes 248 and 10. For -374 the
    // branch below gives 252 and 10. These mirror ReadOperand().
    writer.WriteUInt16(247 * 256 + value - 108);
  } else if (value <= -108 && value >= -1131) {
    writer.WriteUInt16(251 * 256 - value - 108);
  } else {
    writer.WriteByte(28);
    writer.WriteUInt16(value);
  }
}

void WriteReal(std::vector<uint8_t>& out, double value) {
  char text[40];
  // Without a precision to_chars gives the shortest text that reads back as the same value.
  const char* const end = std::to_chars(text, std::end(text), value).ptr;
  std::vector<int> nibbles;
  for (const char* c = text; c < end; ++c) {
    if (*c >= '0' && *c <= '9') {
      nibbles.push_back(*c - '0');
    } else if (*c == '.') {
      nibbles.push_back(10);
    } else if (*c == '-') {
      nibbles.push_back(14);
    } else if (*c == 'e') {
      ++c;  // the exponent always has a sign
      nibbles.push_back(*c == '-' ? 12 : 11);
    } else {
      // Infinity and NaN end up here, as they are spelled with letters.
      throw ArgumentException("A font cannot hold the number " +
                              std::string(text, static_cast<size_t>(end - text)) + ".");
    }
  }
  nibbles.push_back(15);
  // Nibbles go out in pairs, so a second mark may be needed: 15 becomes 1, 5, 15, 15, the bytes 15
  // FF.
  if (nibbles.size() % 2 == 1) nibbles.push_back(15);
  out.push_back(30);
  for (size_t i = 0; i < nibbles.size(); i += 2) {
    out.push_back(static_cast<uint8_t>(nibbles[i] << 4 | nibbles[i + 1]));
  }
}

}  // namespace

std::vector<uint8_t> CffDictCodec::Encode(const CffDict& dict) {
  std::vector<int> operators;
  for (const auto& [op, operands] : dict.Operators()) operators.push_back(op);
  // The map hands the operators over by number, and a stable sort leaves those that share the
  // place -1 in that order.
  std::ranges::stable_sort(operators, {}, PlaceOf);
  std::vector<uint8_t> out;
  for (const int op : operators) {
    for (const CffOperand& operand : dict.Operators().at(op)) {
      if (const int32_t* value = std::get_if<int32_t>(&operand)) {
        WriteInteger(out, *value, IsOffset(op));
      } else {
        WriteReal(out, std::get<double>(operand));
      }
    }
    if (op >= 1200) out.push_back(12);
    out.push_back(static_cast<uint8_t>(op >= 1200 ? op - 1200 : op));
  }
  return out;
}

}  // namespace korvo::text
