/*
 * Reads the two kinds of text record and turns each into a TextRun, which DrawText completes with
 * the signs of the axes and hands to the device. The readers take their fields in the order in
 * which these lie in the record, so no read can be moved. Text is decoded with the log font of the
 * current state, and the same decoder's byte counts later match advances to characters.
 */
#include "metafile/wmf/wmf_player.h"

// The records that draw texts.
namespace korvo::metafile {
namespace {

constexpr int kOpaque = 0x2, kClipped = 0x4, kGlyphIndex = 0x10, kRightToLeft = 0x80,
              kWithVerticalAdvances = 0x2000;

}  // namespace

using Type = WmfRecordType;

bool WmfPlayer::PlayTextRecord(Type type, WmfRecordReader& record) {
  if (type == Type::kTextOut) {
    TextOut(record);
  } else if (type == Type::kExtTextOut) {
    ExtTextOut(record);
  } else {
    return false;
  }
  return true;
}

void WmfPlayer::TextOut(WmfRecordReader& record) {
  const int count = record.ReadUInt16();
  TextRun run;
  run.text = State().GetLogFont().Decoder().Decode(record.ReadUpTo(count));
  // A string of odd length has one more byte behind it: five bytes are read and one is skipped, or
  // the point would be read one byte off.
  record.Skip(count % 2);
  run.reference = record.ReadPoint16();
  DrawText(std::move(run));
}

void WmfPlayer::ExtTextOut(WmfRecordReader& record) {
  TextRun run;
  run.reference = record.ReadPoint16();
  const int count = record.ReadUInt16(), options = record.ReadUInt16();
  RectangleF box;
  if ((options & (kOpaque | kClipped)) != 0) box = record.ReadRectLTRB();
  // The box has to be filled before the text is drawn, or it would cover it.
  if ((options & kOpaque) != 0) device_->FillOpaqueRectangle(box);
  if ((options & kClipped) != 0) run.clip = box;
  if ((options & kGlyphIndex) != 0) {
    run.text = GlyphsToText(State().GetFont()->Face(), record.ReadInt16Array(count));
  } else {
    run.text = State().GetLogFont().Decoder().Decode(record.ReadUpTo(count));
    record.ReadUpTo(count % 2);
  }
  run.advances = ReadAdvances(record, run.text, count, options);
  run.isGlyphs = (options & kGlyphIndex) != 0;
  run.isRightToLeft = (options & kRightToLeft) != 0;
  DrawText(std::move(run));
}

// There is one for every byte or glyph of the text; a character takes as many as it has.
std::optional<std::vector<PointF>> WmfPlayer::ReadAdvances(WmfRecordReader& record, TextView text,
                                                           int count, int options) {
  const bool isVertical = (options & kWithVerticalAdvances) != 0;
  // Five entries take 10 bytes, or 20 with vertical parts; a record with fewer yields no advances
  // at all.
  if (record.Remaining() < count * (isVertical ? 4 : 2)) return std::nullopt;
  std::vector<PointF> advances;
  for (size_t at = 0; at < text.size();) {
    const char32_t codePoint = NextCodePoint(text, at);
    int entries = 1;
    if ((options & kGlyphIndex) == 0) {
      entries = State().GetLogFont().Decoder().ByteCount(codePoint);
    }
    PointF advance;
    // A character of two bytes adds up two entries. Once the count is used up, the remaining
    // characters get an advance of zero.
    for (; entries > 0 && count > 0; --entries, --count) {
      advance.x += record.ReadInt16();
      if (isVertical) advance.y -= record.ReadInt16();
    }
    advances.push_back(advance);
  }
  return advances;
}

void WmfPlayer::DrawText(TextRun run) {
  run.scale = {State().GetXSign(), State().GetYSign()};
  device_->DrawText(run);
}

}  // namespace korvo::metafile
