/*
 * Plays the records that draw text, given as bytes, UTF-16 units or glyph numbers. PlayTextRecord
 * reads what the texts of a record share and then steps from one text object to the next;
 * PlayTextObject works on a copy of the reader, so it can jump to characters and advances without
 * moving its caller. The form of a text decides both how it is read and how many advances a
 * character takes. SmallTextOut has its characters right behind its fields and gets no advances.
 */
#include <algorithm>
#include <cmath>

#include "metafile/emf/emf_player.h"
#include "text/code_points.h"

// The EMF records that draw texts.
namespace korvo::metafile {
namespace {

using Type = EmfRecordType;
using Points = PlaybackDevice::Points;

// The bits combine: 0x12 is an opaque rectangle with a text of glyph numbers.
enum TextOptions : uint32_t {
  kOpaque = 0x2,
  kClipped = 0x4,
  kGlyphIndices = 0x10,
  kRightToLeft = 0x80,
  kNoRectangle = 0x100,
  kSmallCharacters = 0x200,
  kVerticalAdvances = 0x2000
};

enum class TextForm { kGlyphs, kCharset, kLatin1, kUtf16 };

// Glyph numbers win over everything else, even in the A types, and small characters are looked at
// last. So 0x210 gives glyphs, while 0x200 gives Latin-1 in a W record and changes nothing in an A
// record.
TextForm FormOf(Type type, uint32_t options) {
  if ((options & kGlyphIndices) != 0) return TextForm::kGlyphs;
  if (type == Type::kExtTextOutA || type == Type::kPolyTextOutA) return TextForm::kCharset;
  return (options & kSmallCharacters) != 0 ? TextForm::kLatin1 : TextForm::kUtf16;
}

// Texts may end early where their record does.
Text ReadText(MetafileReader& record, uint32_t count, TextForm form, DeviceContextState& state) {
  switch (form) {
    case TextForm::kGlyphs: {
      // A glyph takes 2 bytes, so the count is limited to what is left: a count of 10 with 12
      // bytes left reads 6.
      const auto glyphs = record.ReadInt16Array(std::min<int64_t>(count, record.Remaining() / 2));
      return GlyphsToText(state.GetFont()->Face(), glyphs);
    }
    case TextForm::kCharset:
      // The count is in bytes here, and the selected font says how they decode.
      return state.GetLogFont().Decoder().Decode(record.ReadUpTo(count));
    case TextForm::kLatin1:
      return record.ReadAnsiString(count);
    case TextForm::kUtf16:
      break;
  }
  return record.ReadUnicodeString(count);
}

// A record has an advance for each unit of its text: a byte, a UTF-16 unit or a glyph.
int CountUnits(char32_t codePoint, TextForm form, const DeviceContextState& state) {
  // A code point above U+FFFF takes two UTF-16 units and so has two advances in the record.
  if (form == TextForm::kUtf16) return text::CodePoints::CharCount(codePoint);
  return form == TextForm::kCharset ? state.GetLogFont().Decoder().ByteCount(codePoint) : 1;
}

// None where the record does not hold them all.
std::optional<Points> ReadAdvances(MetafileReader& record, TextView text, TextForm form,
                                   bool withVertical, const DeviceContextState& state) {
  // One or two numbers of 4 bytes each.
  const int size = withVertical ? 8 : 4;
  Points advances;
  for (size_t at = 0; at < text.size();) {
    PointF advance;
    // The advances of all units of a code point add up to one: a surrogate pair with 7 and 0 moves
    // on by 7. NextCodePoint moves `at` forward, which the outer loop relies on to end.
    for (int left = CountUnits(NextCodePoint(text, at), form, state); left > 0; --left) {
      if (record.Remaining() < size) return std::nullopt;
      advance.x += static_cast<float>(record.ReadInt32());
      // Subtracted because the record counts the other way: 5 there becomes -5 here.
      if (withVertical) advance.y -= static_cast<float>(record.ReadInt32());
    }
    advances.push_back(advance);
  }
  return advances;
}

}  // namespace

bool EmfPlayer::PlayTextRecord(Type type, MetafileReader& record) {
  // Reference point 8, count 4, text offset 4, options 4, rectangle 16 and advances offset 4.
  constexpr int kTextObjectSize = 40;
  switch (type) {
    case Type::kExtTextOutA:
    case Type::kExtTextOutW:
    case Type::kPolyTextOutA:
    case Type::kPolyTextOutW: {
      record.Skip(16);
      const TextRun run = ReadTextMode(record);
      const bool isPoly = type == Type::kPolyTextOutA || type == Type::kPolyTextOutW;
      // Only the Poly types have a count. The others hold exactly one text object, and reading a
      // count would shift its fields.
      for (uint32_t left = isPoly ? record.ReadUInt32() : 1; left > 0; --left) {
        PlayTextObject(type, record, run);
        record.Skip(kTextObjectSize);
      }
      return true;
    }
    case Type::kSmallTextOut:
      SmallTextOut(record);
      return true;
    default:
      return false;
  }
}

// The scale counts in graphics mode 1 alone. There a text stands upright, whatever the record says.
TextRun EmfPlayer::ReadTextMode(MetafileReader& record) const {
  TextRun run;
  run.graphicsMode = record.ReadInt32();
  if (run.graphicsMode != 1) {
    // Past both scales, so the reader ends at the same place in either mode.
    record.Skip(8);
    return run;
  }
  const auto readScale = [&](float sign) {
    // The size comes from the record and the sign from the axis: -2.5 becomes 2.5 on a positive
    // axis and stays -2.5 on a negative one. A scale of 0 counts as 1, since it would make the
    // text vanish.
    const float scale = std::abs(record.ReadSingle());
    return (sign < 0 ? -1.0f : 1.0f) * (scale == 0 ? 1 : scale);
  };
  run.scale.width = readScale(state_.GetXSign());
  run.scale.height = readScale(state_.GetYSign());
  return run;
}

void EmfPlayer::PlayTextObject(Type type, MetafileReader record, TextRun run) {
  constexpr int kRecordHeader = 8;  // offsets count from there
  run.reference = record.ReadPointL();
  const uint32_t count = record.ReadUInt32();
  // The reader begins behind the header, so an offset of 76 is position 68 here.
  const int64_t textOffset = int64_t{record.ReadUInt32()} - kRecordHeader;
  const uint32_t options = record.ReadUInt32();
  const RectangleF rectangle = record.ReadRectL();
  const int64_t advancesOffset = int64_t{record.ReadUInt32()} - kRecordHeader;

  // Done before the count is looked at, since a text without characters may still fill its
  // rectangle.
  if ((options & kOpaque) != 0) device_.FillOpaqueRectangle(rectangle);
  if ((options & kClipped) != 0) run.clip = rectangle;
  if (count == 0) return;
  const TextForm form = FormOf(type, options);
  record.SetPosition(textOffset);
  run.text = ReadText(record, count, form, state_);
  // An offset of 0 means no advances and comes out as -8. The run then goes to the device without
  // any.
  if (advancesOffset > 0 && advancesOffset < record.Length()) {
    record.SetPosition(advancesOffset);
    // The text must have been read by now: how many advances to take follows from its characters,
    // not from the count in the record.
    run.advances = ReadAdvances(record, run.text, form, (options & kVerticalAdvances) != 0, state_);
  }
  run.isGlyphs = form == TextForm::kGlyphs;
  run.isRightToLeft = (options & kRightToLeft) != 0;
  device_.DrawText(run);
}

void EmfPlayer::SmallTextOut(MetafileReader& record) {
  const PointF reference = record.ReadPointL();
  const uint32_t count = record.ReadUInt32();
  const uint32_t options = record.ReadUInt32();
  TextRun run = ReadTextMode(record);
  run.reference = reference;
  // With this bit set the record has no rectangle, and reading one would take 16 bytes off the
  // text.
  if ((options & kNoRectangle) == 0) {
    const RectangleF rectangle = record.ReadRectL();
    if ((options & kOpaque) != 0) device_.FillOpaqueRectangle(rectangle);
    if ((options & kClipped) != 0) run.clip = rectangle;
  }
  if (count == 0) return;
  const TextForm form = FormOf(Type::kSmallTextOut, options);
  run.text = ReadText(record, count, form, state_);
  run.isGlyphs = form == TextForm::kGlyphs;
  run.isRightToLeft = (options & kRightToLeft) != 0;
  device_.DrawText(run);
}

}  // namespace korvo::metafile
