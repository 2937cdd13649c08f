/*
 * Copies the outlines of chosen glyphs into new glyf, loca and hmtx tables. RewriteSubset works
 * through glyphs_ as a queue: WriteComposite puts the components it meets at its end and writes
 * their new numbers in place of the old. The position in glyphs_ is the new number, and numbers_
 * leads back from the old one.
 */
#include "extras/text/glyf_table_processor.h"

#include "common/binary_writer.h"
#include "common/errors.h"
#include "common/numbers.h"

namespace korvo::text {
namespace {

// Of a component.
enum Flags {
  kWordArguments = 0x0001,
  kOneScale = 0x0008,
  kMoreComponents = 0x0020,
  kTwoScales = 0x0040,
  kMatrix = 0x0080,
  kInstructions = 0x0100,
};

// Where the component goes, and how large.
int ComponentArgumentSize(int flags) {
  // Two words or two bytes, then one, two or four scale values of two bytes each. Flags 0x0041
  // give 4 + 4 = 8.
  const int place = flags & kWordArguments ? 4 : 2;
  return place + (flags & kOneScale ? 2 : flags & kTwoScales ? 4 : flags & kMatrix ? 8 : 0);
}

}  // namespace

std::span<const uint8_t> GlyfTableProcessor::DataOf(int glyph) const {
  // Widened before 1 is added, so the largest int cannot overflow. Equal offsets mean a glyph
  // without an outline and give an empty span.
  const uint32_t start = At(loca_.offsets, glyph), end = At(loca_.offsets, int64_t{glyph} + 1);
  if (start > end || end > glyf_.size()) {
    throw InvalidOperationException("The outline of glyph " + std::to_string(glyph) +
                                    " lies outside the font's glyph data.");
  }
  return glyf_.subspan(start, end - start);
}

int GlyfTableProcessor::NewNumberOf(int glyph) {
  // The emplace leaves a known glyph alone. Components that are shared, or refer to each other,
  // are therefore queued once, and the rewrite comes to an end.
  const auto [known, isNew] = numbers_.emplace(glyph, static_cast<int>(glyphs_.size()));
  if (isNew) glyphs_.push_back(glyph);
  return known->second;
}

void GlyfTableProcessor::WriteComposite(std::span<const uint8_t> data) {
  BigEndianBinaryReader reader(data);
  BinaryWriter writer(newGlyf_, ByteOrder::BigEndian);
  writer.WriteBytes(reader.ReadBytes(10));  // that it is a composite, and its box
  int flags;
  do {
    flags = reader.ReadUInt16();
    writer.WriteUInt16(flags);
    writer.WriteUInt16(NewNumberOf(reader.ReadUInt16()));
    writer.WriteBytes(reader.ReadBytes(ComponentArgumentSize(flags)));
  } while (flags & kMoreComponents);
  // Tells by the flags of the last component, behind which the instructions stand.
  if (!(flags & kInstructions)) return;
  const int length = reader.ReadUInt16();
  writer.WriteUInt16(length);
  writer.WriteBytes(reader.ReadBytes(length));
}

void GlyfTableProcessor::RewriteSubset(const std::vector<int>& glyphs) {
  glyphs_.clear();
  numbers_.clear();
  for (const int glyph : glyphs) NewNumberOf(glyph);
  newLoca_ = {0};
  newGlyf_.clear();
  newHmtx_.clear();
  BinaryWriter metrics(newHmtx_, ByteOrder::BigEndian);
  // Goes by index and asks for the size each time, because WriteComposite may lengthen glyphs_ and
  // move its storage.
  for (size_t i = 0; i < glyphs_.size(); ++i) {  // components join behind
    const int glyph = glyphs_[i];
    const std::span<const uint8_t> data = DataOf(glyph);
    const bool isComposite = !data.empty() && data[0] >= 0x80;  // a negative number of contours
    if (isComposite) {
      WriteComposite(data);
    } else {
      newGlyf_.insert(newGlyf_.end(), data.begin(), data.end());
    }
    // Pads to an even length, 7 bytes to 8, because short offsets are stored halved.
    newGlyf_.resize((newGlyf_.size() + 1) / 2 * 2);
    // The end of this glyph is the start of the next, so there is one offset more than glyphs.
    newLoca_.push_back(static_cast<uint32_t>(newGlyf_.size()));
    const GlyphMetric metric = hmtx_.GetMetric(glyph);
    metrics.WriteUInt16(metric.advance);
    metrics.WriteUInt16(metric.bearing);
  }
}

std::vector<uint8_t> GlyfTableProcessor::Loca(bool shortOffsets) const {
  // The largest offset is the whole length, and its half must fit 16 bits: 131070 / 2 = 65535.
  if (shortOffsets && newGlyf_.size() > 2 * 0xFFFF) {
    throw InvalidOperationException("The glyphs have " + std::to_string(newGlyf_.size()) +
                                    " bytes; the font's short offsets reach 131070.");
  }
  std::vector<uint8_t> loca;
  BinaryWriter writer(loca, ByteOrder::BigEndian);
  for (const uint32_t offset : newLoca_) {
    if (shortOffsets) {
      writer.WriteUInt16(offset / 2);
    } else {
      writer.WriteUInt32(offset);
    }
  }
  return loca;
}

}  // namespace korvo::text
