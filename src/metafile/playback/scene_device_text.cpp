/*
 * Draws a text as letters that each have a node and an advance of their own. DrawText takes the
 * letters from SetLetters, one for each character, or from ShapeLetters, where the script or
 * direction needs shaping. It adds up their advances to place the text, and then builds a
 * container with the clip around another one with the text matrix, which holds the background and
 * the letters. Advances in the record take the place of those of the font.
 */
#include <algorithm>
#include <map>

#include "metafile/playback/scene_device.h"
#include "text/code_points.h"
#include "text/fallback_fonts.h"
#include "text/paragraph.h"
#include "text/shaped_text.h"
#include "text/symbol_font.h"

namespace korvo::metafile {
namespace {

// What is drawn in one place, and how far the pen moves then.
struct Letter {
  // Left empty by ShapeLetters, whose glyphs are in `placed`.
  Text text;
  scene::SharedFont font;
  PointF advance;
  std::shared_ptr<const text::PlacedLine> placed = nullptr;  // where others shape it
};

// Each character by itself, in the order in which it stands in the text.
std::vector<Letter> SetLetters(const TextRun& run, DeviceContextState& state) {
  text::FallbackFonts fonts(state.GetFont());
  std::vector<Letter> letters;
  for (size_t at = 0; at < run.text.size();) {
    const char32_t typed = NextCodePoint(run.text, at);
    // Other spaces are measured and drawn as a plain one; 0x3000 is kept, as it is wider.
    const char32_t drawn = text::IsSpace(typed) && typed != 0x3000 ? U' ' : typed;
    Letter letter{text::CodePoints::ToString(drawn), fonts.FontOf(drawn), {}};
    // The number of letters so far is the index of this character, as the letter is added only
    // afterwards.
    letter.advance = run.advances ? (*run.advances)[letters.size()]
                                  : PointF{state.MeasureText(letter.text, *letter.font).width, 0};
    letters.push_back(std::move(letter));
  }
  return letters;
}

// How far the pen moves for each letter, by its position. A letter takes what the record has for
// all characters that it is made of.
std::map<size_t, PointF> MeasureLetters(const text::PlacedLine& line, const TextRun& run,
                                        const DeviceContextState& state, float widthScale) {
  std::map<size_t, PointF> advances;
  for (const text::PlacedGlyph& glyph : line.glyphs) {
    // Makes an entry even where the record has advances, so that the loop below finds every
    // position that has glyphs.
    PointF& advance = advances[glyph.position];
    if (!run.advances) advance.x += glyph.advance * widthScale;
  }
  if (advances.empty()) return advances;
  if (!run.advances) {
    // Once for each letter, however many glyphs it has.
    for (auto& [position, advance] : advances) advance.x += static_cast<float>(state.charExtra);
    return advances;
  }
  for (size_t at = 0, i = 0; at < run.text.size(); ++i) {
    // Finds the last letter that starts at or before the character. If one glyph at 0 stands for
    // two characters with advances of 5 and 4, it gets 9. A character before the first position
    // goes to the first letter.
    auto letter = advances.upper_bound(at);
    if (letter != advances.begin()) --letter;
    letter->second = GeometryMath::AddPoints(letter->second, (*run.advances)[i]);
    NextCodePoint(run.text, at);
  }
  return advances;
}

// From left to right as the text is seen.
std::vector<Letter> ShapeLetters(const TextRun& run, DeviceContextState& state) {
  using Direction = text::Paragraph::Direction;
  const scene::SharedFont font = state.GetFont();
  const text::Paragraph paragraph(
      run.text, *font, run.isRightToLeft ? Direction::kRightToLeft : Direction::kLeftToRight);
  const text::PlacedLine line = paragraph.Line(0, run.text.size());
  const auto advances = MeasureLetters(line, run, state, state.GetLogFont().GetWidthScale(*font));
  std::vector<Letter> letters;
  // Neighbouring glyphs of one position, such as a letter and its mark, stay together, as the
  // advance belongs to the position and must count once.
  for (size_t first = 0, end = 0; first < line.glyphs.size(); first = end) {
    const size_t position = line.glyphs[first].position;
    while (end < line.glyphs.size() && line.glyphs[end].position == position) ++end;
    letters.push_back({{},
                       font,
                       advances.at(position),
                       std::make_shared<const text::PlacedLine>(line.Part(first, end))});
  }
  return letters;
}

}  // namespace

void SceneDevice::DrawText(const TextRun& recorded) {
  TextRun run = recorded;
  // Done before the characters are counted, since the letters are made from the changed text.
  if (State().GetLogFont().IsSymbol()) run.text = text::SymbolFont::ToUnicode(std::move(run.text));
  const auto characters = static_cast<size_t>(text::CodePoints::Count(run.text));
  // Both ways of making letters read one advance for each character without a check. Surplus ones
  // are ignored.
  if (run.advances && run.advances->size() < characters) {
    throw ArgumentException("A text of " + std::to_string(characters) + " characters has " +
                            std::to_string(run.advances->size()) + " advances.");
  }
  const scene::SharedFont font = State().GetFont();
  // Glyphs already stand in the order in which they are seen, so shaping would order them anew.
  const bool isShaped =
      !run.isGlyphs && (run.isRightToLeft || text::ShapedText::IsNeededFor(run.text));
  const std::vector<Letter> letters =
      isShaped ? ShapeLetters(run, State()) : SetLetters(run, State());
  SizeF total;
  for (const Letter& letter : letters) total = total + SizeF{letter.advance.x, letter.advance.y};

  const PointF reference = State().PlaceText(run.reference, total);
  // A scale of 0 counts as 1.
  const SizeF scale = {run.scale.width == 0 ? 1 : run.scale.width,
                       run.scale.height == 0 ? 1 : run.scale.height};
  const auto outer = std::make_shared<scene::ContainerNode>();
  if (run.clip) {
    VectorPath clip = VectorPath::FromRectangle(*run.clip);
    // The outer container has no transform of its own, so the clip is brought to device units
    // here.
    clip.Transform(State().GetTransform());
    outer->clip = std::make_shared<VectorPath>(std::move(clip));
  }
  const auto inner = outer->Add<scene::ContainerNode>();
  inner->transform = State().TextMatrix(run.graphicsMode, reference, total.width, scale);
  if (!IsInvertible(inner->transform)) return;

  const text::FontMeasurer& line = font->GetMeasurer();
  if (const drawing::ArgbColor color = State().GetEffectiveBackground(); color.Alpha() != 0) {
    // The baseline is at 0: with an ascent of 9, a descent of 3 and no vertical advance, the
    // rectangle runs from -9 to 3.
    inner->Add<scene::ShapeNode>(
        VectorPath::FromRectangle(
            {0, -line.Ascent(), total.width, total.height + line.Ascent() + line.Descent()}),
        nullptr, SolidBrushObject::MakeBrush(color));
  }
  const auto isSpace = [](const Letter& letter) {
    return letter.text == u" " || letter.text == u"\u00A0";
  };
  // A text of spaces alone gets no letters, but keeps its background.
  if (!std::ranges::all_of(letters, isSpace)) {
    PointF offset;
    for (const Letter& letter : letters) {
      const auto node = inner->Add<scene::TextNode>(letter.font, State().textColour,
                                                    drawing::colors::kEmpty, letter.text, PointF());
      node->placed = letter.placed;
      // The offset is the sum of the advances before this letter: 6, 4 and 5 give 0, 6 and 10.
      node->transform = State().GlyphMatrix(run.graphicsMode, offset, scale);
      offset = GeometryMath::AddPoints(offset, letter.advance);
    }
  }
  // The matrices already contain the state's transform, so it must not be applied again.
  context.AddTransformedNode(outer);
}

}  // namespace korvo::metafile
