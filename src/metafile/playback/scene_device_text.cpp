#include <algorithm>

#include "metafile/playback/scene_device.h"
#include "text/code_points.h"

namespace korvo::metafile {
namespace {

using text::CodePoints;

bool IsControl(char32_t c) { return c < 0x20 || (c >= 0x80 && c < 0xA0); }

std::vector<char32_t> ToCleanCodePoints(TextView text) {
  std::vector<char32_t> codePoints;
  for (size_t at = 0; at < text.size();) {
    const char32_t codePoint = NextCodePoint(text, at);
    codePoints.push_back(IsControl(codePoint) ? U' ' : codePoint);
  }
  return codePoints;
}

// Finds the font for characters that the selected one lacks.
class FallbackFonts {
 public:
  FallbackFonts(FontProvider fonts, scene::SharedFont selected)
      : fonts_(fonts), selected_(std::move(selected)) {}

  const scene::SharedFont& FontOf(char32_t codePoint) {
    constexpr char32_t kAlwaysSelected = 256;
    if (codePoint <= kAlwaysSelected || selected_->Face().HasGlyph(codePoint)) return selected_;
    const scene::SharedFont& first = Get(0, u"DejaVu Sans");
    if (first && first->Face().HasGlyph(codePoint)) return first;
    const scene::SharedFont& second = Get(1, u"Noto Sans CJK JP");
    return second ? second : selected_;
  }

 private:
  const scene::SharedFont& Get(size_t index, TextView family) {
    Fallback& fallback = fallbacks_[index];
    if (!fallback.wasLookedFor) {
      fallback.wasLookedFor = true;
      if (auto face = fonts_(family, selected_->Style())) {
        fallback.font =
            std::make_shared<text::Font>(selected_->Style(), std::move(face), selected_->Size());
      }
    }
    return fallback.font;
  }

  struct Fallback {
    scene::SharedFont font;
    bool wasLookedFor = false;
  };

  FontProvider fonts_;
  scene::SharedFont selected_;
  Fallback fallbacks_[2];
};

}  // namespace

void SceneDevice::DrawText(const TextRun& run) {
  const std::vector<char32_t> codePoints = ToCleanCodePoints(run.text);
  const scene::SharedFont font = State().GetFont();
  FallbackFonts fonts(context.Fonts(), font);
  std::vector<PointF> advances = run.advances.value_or(std::vector<PointF>());
  if (!run.advances) {
    for (const char32_t codePoint : codePoints) {
      const Text character = CodePoints::ToString(codePoint);
      advances.push_back({State().MeasureText(character, *fonts.FontOf(codePoint)).width, 0});
    }
  }
  if (advances.size() < codePoints.size()) {
    throw ArgumentException("A text of " + std::to_string(codePoints.size()) + " characters has " +
                            std::to_string(advances.size()) + " advances.");
  }
  SizeF total;
  for (const PointF& advance : advances) total = total + SizeF{advance.x, advance.y};

  const PointF reference = State().PlaceText(run.reference, total);
  const SizeF scale = {run.scale.width == 0 ? 1 : run.scale.width,
                       run.scale.height == 0 ? 1 : run.scale.height};
  const auto outer = std::make_shared<scene::ContainerNode>();
  if (run.clip) {
    VectorPath clip = VectorPath::FromRectangle(*run.clip);
    clip.Transform(State().GetTransform());
    outer->clip = std::make_shared<VectorPath>(std::move(clip));
  }
  const auto inner = outer->Add<scene::ContainerNode>();
  inner->transform = State().TextMatrix(run.graphicsMode, reference, total.width, scale);
  if (!IsInvertible(inner->transform)) return;

  const text::FontMeasurer& line = font->GetMeasurer();
  if (const drawing::ArgbColor color = State().GetEffectiveBackground(); color.Alpha() != 0) {
    inner->Add<scene::ShapeNode>(
        VectorPath::FromRectangle(
            {0, -line.Ascent(), total.width, total.height + line.Ascent() + line.Descent()}),
        nullptr, SolidBrushObject::MakeBrush(color));
  }
  const auto isSpace = [](char32_t c) { return c == U' ' || c == U'\u00A0'; };
  if (!std::ranges::all_of(codePoints, isSpace)) {
    PointF offset;
    for (size_t i = 0; i < codePoints.size(); ++i) {
      const auto glyph = inner->Add<scene::TextNode>(fonts.FontOf(codePoints[i]),
                                                     State().textColour, drawing::colors::kEmpty,
                                                     CodePoints::ToString(codePoints[i]), PointF());
      glyph->transform = State().GlyphMatrix(run.graphicsMode, offset, scale);
      offset = GeometryMath::AddPoints(offset, advances[i]);
    }
  }
  context.AddTransformedNode(outer);
}

}  // namespace korvo::metafile
