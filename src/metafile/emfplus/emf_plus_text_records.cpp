/*
 * Draws the two kinds of text records as scene nodes. PlayTextRecord finds the font and the brush,
 * then DrawString lays a text out in a rectangle, while DrawDriverString places characters one by
 * one. Both take their font from MakeFont and their characters through ReadText, which treat
 * symbol fonts alike: a substitute face goes with text converted to Unicode.
 */
#include <utility>

#include "metafile/emfplus/emf_plus_player.h"
#include "metafile/playback/text_decoder.h"
#include "scene/text_nodes.h"
#include "text/font_system.h"
#include "text/symbol_font.h"

// The EMF+ records that draw texts.
namespace korvo::metafile {
namespace {

constexpr uint32_t kRightToLeft = 0x1;

// Texts have one colour, whatever their brush.
drawing::ArgbColor ColorOf(const drawing::Brush& brush) {
  if (const auto* solid = std::get_if<drawing::SolidBrushData>(&brush)) return solid->color;
  if (const auto* hatch = std::get_if<drawing::HatchBrushData>(&brush)) return hatch->foreColor;
  if (const auto* gradient = std::get_if<drawing::LinearGradientBrushData>(&brush)) {
    return gradient->startColor;
  }
  return drawing::colors::kBlack;
}

Text ReadText(MetafileReader& data, int64_t length, const EmfPlusFontObject& font) {
  Text text = data.ReadUnicodeString(length);
  return text::SymbolFont::IsNamed(font.familyName) ? text::SymbolFont::ToUnicode(std::move(text))
                                                    : text;
}

}  // namespace

// Sizes in world and pixel units are drawn as they are; the page makes all others larger.
scene::SharedFont EmfPlusPlayer::MakeFont(const EmfPlusFontObject& font) const {
  constexpr int kWorld = 0, kPixel = 2;
  float size = units_.ToPixels(font.unit, font.emSize);
  // ToPixels gives the final size, but the page scale will be applied again when drawing. With a
  // page scale of 4, 48 pixels are stored as 12.
  if (font.unit != kWorld && font.unit != kPixel) size /= state_.transform.PageScale();
  const TextView family = text::SymbolFont::IsNamed(font.familyName) ? text::SymbolFont::kSubstitute
                                                                     : TextView(font.familyName);
  return std::make_shared<const text::Font>(
      font.style, text::FontSystem::Instance().GetFace(family, font.style), size);
}

bool EmfPlusPlayer::PlayTextRecord(const Record& record) {
  const bool isString = record.type == EmfPlusRecordType::kDrawString;
  if (!isString && record.type != EmfPlusRecordType::kDrawDriverString) return false;
  const auto* font = objects_.Find<EmfPlusFontObject>(record.ObjectId());
  const scene::SharedBrush brush = ReadBrush(record);
  // Without a font or a brush nothing is drawn, yet the record is of this family and counts as
  // played.
  if (!font || !brush) return true;
  if (isString) {
    DrawString(record.data, *font, ColorOf(*brush));
  } else {
    DrawDriverString(record.data, *font, ColorOf(*brush));
  }
  return true;
}

void EmfPlusPlayer::DrawString(MetafileReader& data, const EmfPlusFontObject& font,
                               drawing::ArgbColor color) {
  // The number is a full 32 bits; one beyond the table finds nothing, which gives the default
  // format.
  const auto* stored = objects_.Find<EmfPlusStringFormat>(data.ReadUInt32());
  const EmfPlusStringFormat format = stored ? *stored : EmfPlusStringFormat();
  // The text is still drawn, but the playback is marked as incomplete, which ends Play after this
  // record if it was told to stop.
  if ((format.flags & kRightToLeft) != 0) context_.failed = true;
  const int32_t length = data.ReadInt32();
  const RectangleF area = data.ReadRectF();
  const text::TextLayoutRequest request{ReadText(data, length, font), format, color.argb,
                                        MakeFont(font), font.isUnderlined};
  const auto runs = text::TextLayouter::Layout(request, text::TextLayoutBox::In(area, format));
  auto node = scene::BuildResult(request, runs);
  if (format.IsVertical()) {
    // The turn about the corner leaves the text to the left of the area, and the width brings it
    // back. In an area at (10, 20) that is 100 wide, the point (10, 50) goes to (-20, 20) and then
    // to (80, 20), so lines run from right to left.
    node->transform.RotateAtPrepend(90, area.Location());
    node->transform.Translate(area.width, 0, MatrixOrder::kAppend);
  }
  // An area without width or height sets no bounds, and clipping to it would hide the text. The
  // clip sits on a container around the node, so that it does not turn with vertical text.
  if (!format.IsNoClip() && area.width > 0 && area.height > 0) {
    auto clipped = std::make_shared<scene::ContainerNode>();
    clipped->clip = std::make_shared<const VectorPath>(VectorPath::FromRectangle(area));
    clipped->children.push_back(std::move(node));
    node = std::move(clipped);
  }
  layers_.AddNode(std::move(node));
}

void EmfPlusPlayer::DrawDriverString(MetafileReader& data, const EmfPlusFontObject& object,
                                     drawing::ArgbColor color) {
  const scene::SharedFont font = MakeFont(object);
  constexpr uint32_t kIsText = 1, kVertical = 2, kOnlyFirstPosition = 4;
  const uint32_t options = data.ReadUInt32();
  // Only tells whether there is a matrix; the matrix itself stands after the positions.
  const bool hasMatrix = data.ReadInt32() > 0;
  const int32_t count = data.ReadInt32();
  // Each character takes a code of 2 bytes and a position of 8, which is tested before the arrays
  // are read.
  data.Require(count, 2 + 8);
  const Text text = (options & kIsText) != 0
                        ? ReadText(data, count, object)
                        : GlyphsToText(font->Face(), data.ReadInt16Array(count));
  std::vector<PointF> positions = data.ReadPointFArray(count);
  auto node = std::make_shared<scene::ContainerNode>();
  if (hasMatrix) node->transform = data.ReadXForm();
  if ((options & kVertical) != 0) {
    node->transform.RotatePrepend(90);
    for (PointF& position : positions) position.x -= font->GetMeasurer().Descent();
  }
  // Positions go through the inverse because the node applies its transform to them again: under a
  // doubling matrix, 10 is stored as 5 and drawn at 10. Without an inverse the text is left out.
  if (!IsInvertible(node->transform)) return;
  // The matrix turns the characters, not their places.
  node->transform.Invert().TransformPoints(positions);

  PointF pen;
  for (size_t i = 0; i < text.size();) {
    // Positions are counted by units of the text, not by characters: one that takes units 3 and 4
    // stands at position 3, and position 4 is passed over.
    const size_t start = i;
    const char32_t codePoint = NextCodePoint(text, i);
    if (start == 0 || (options & kOnlyFirstPosition) == 0) {
      if (start < positions.size()) pen = positions[start];
    }
    node->Add<scene::TextNode>(font, color, drawing::colors::kEmpty, text.substr(start, i - start),
                               pen);
    // Used where only the first position counts, or where the text is longer than the positions.
    pen.x += font->GetMeasurer().MeasureChar(codePoint, font->Size());
  }
  layers_.AddNode(std::move(node));
}

}  // namespace korvo::metafile
