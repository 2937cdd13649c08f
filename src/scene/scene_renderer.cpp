/*
 * Draws a scene by visiting its nodes and turning them into canvas calls. Shapes may wait in
 * `joinedFill_` to be filled together, so a change of canvas state, a text or a picture fills the
 * waiting ones first; otherwise they would land in the wrong order or place. Enter and Leave
 * bracket a node with a saved canvas state. Metafiles and symbol texts come back through the same
 * visitor as nodes of their own.
 */
#include "scene/scene_renderer.h"

#include <algorithm>

#include "common/errors.h"
#include "drawing/graphics.h"
#include "drawing/paints.h"
#include "scene/budget.h"
#include "scene/embedded_image.h"
#include "scene/image_effects.h"
#include "scene/text_renderer.h"

namespace korvo::scene {
namespace {

// Beyond this, paints are made anew rather than kept.
constexpr int64_t kMaxPaintPixels = 16'000'000;
constexpr size_t kMaxPaints = 10'000;

bool HasClip(const TransformAndClip& node) { return node.clip && !node.clip->figures.empty(); }

bool ChangesCanvas(const TransformAndClip& node) {
  return HasClip(node) || !node.transform.IsIdentity();
}

drawing::Bitmap DecodeOrThrow(std::span<const uint8_t> file) {
  drawing::Bitmap bitmap = DecodeEmbeddedImage(file);
  if (bitmap.IsFallback()) throw ArgumentException("An embedded image cannot be decoded.");
  return bitmap;
}

// A texture that cannot be decoded leaves its shapes empty.
raster::Paint MakePaint(const drawing::Brush& brush) {
  try {
    const auto* texture = std::get_if<drawing::TextureBrushData>(&brush);
    if (texture && texture->image) PayForEmbeddedImage(*texture->image);
    return drawing::BrushPaintFactory::CreatePaint(brush);
  } catch (const Exception&) {
    // The handler takes every Exception, so the budget is asked before this one passes for a mere
    // broken texture.
    Budget::Check();
  }
  raster::Paint nothing;
  nothing.argb = 0;
  return nothing;
}

}  // namespace

void SceneRenderer::Render(SceneNode& scene, raster::Canvas& canvas) {
  canvas_ = &canvas;
  scene.Accept(*this);
  FillWaiting();
}

void SceneRenderer::FillWaiting() {
  const auto fill = joinedFill_.Take();
  if (fill) canvas_->FillPath(fill->path, PaintOf(fill->brush, *fill->brush));
}

// Waiting fills were added under the old canvas state and go first. The transform precedes the
// clip, because the clip is given in the node's own units.
void SceneRenderer::Enter(const TransformAndClip& node) {
  if (!ChangesCanvas(node)) return;
  FillWaiting();
  canvas_->Save();
  canvas_->Concat(node.transform);
  if (HasClip(node)) canvas_->Clip(*node.clip);
}

void SceneRenderer::Leave(const TransformAndClip& node) {
  // The same test as in Enter keeps Save and Restore in pairs, so a node's transform and clip must
  // not change during its visit.
  if (!ChangesCanvas(node)) return;
  FillWaiting();
  canvas_->Restore();
}

void SceneRenderer::EnterContainer(ContainerNode& container) { Enter(container); }

void SceneRenderer::LeaveContainer(ContainerNode& container) { Leave(container); }

void SceneRenderer::VisitShape(ShapeNode& shape) {
  Enter(shape);
  if (shapeAntiAlias_) {
    // The shape first tries to join those waiting. If refused, they are filled and it tries again
    // on its own; if refused once more, it is drawn directly below. Leave fills at once when the
    // shape has a transform or clip, so only shapes without either wait on.
    if (joinedFill_.Add(shape)) return Leave(shape);
    FillWaiting();
    if (joinedFill_.Add(shape)) return Leave(shape);
  }
  const auto paintOf = [this](const auto& owner, const drawing::Brush& brush) {
    raster::Paint paint = PaintOf(owner, brush);
    paint.antiAlias = shapeAntiAlias_;
    return paint;
  };
  if (shape.brush) canvas_->FillPath(shape.path, paintOf(shape.brush, *shape.brush));
  if (shape.pen && shape.pen->brush) {
    canvas_->StrokePath(shape.path, paintOf(shape.pen, *shape.pen->brush),
                        drawing::PenPaintFactory::CreateStroke(*shape.pen));
  }
  Leave(shape);
}

raster::Paint SceneRenderer::PaintOf(const std::shared_ptr<const void>& owner,
                                     const drawing::Brush& brush) {
  if (std::holds_alternative<drawing::SolidBrushData>(brush)) {
    return drawing::BrushPaintFactory::CreatePaint(brush);
  }
  // The key keeps its owner alive, so no other brush can turn up at the same address and find this
  // paint.
  if (const auto found = paints_.find(owner); found != paints_.end()) return found->second;

  raster::Paint paint = MakePaint(brush);
  const int64_t pixels = paint.tile ? int64_t{paint.tile->Width()} * paint.tile->Height() : 0;
  // All paints go at once when a limit is passed: with 15 million pixels kept, a tile of 2 million
  // clears them and is then kept alone. Paints without a tile count no pixels, so only their
  // number limits them.
  if (paintPixels_ + pixels > kMaxPaintPixels || paints_.size() >= kMaxPaints) {
    paints_.clear();
    paintPixels_ = 0;
  }
  paintPixels_ += pixels;
  return paints_[owner] = std::move(paint);
}

void SceneRenderer::VisitText(TextNode& text) {
  const text::Font& font = *text.font;
  FillWaiting();
  Enter(text);
  canvas_->Save();
  canvas_->Concat(text.TextMatrix());
  // Text placed earlier has its glyphs already, so only unplaced text goes as shapes. These come
  // back to VisitShape and may wait, so they are filled before Restore takes the slant away.
  if (!text.placed && TextRenderer::DrawsAsShapes(font.Face())) {
    TextRenderer::DrawTextAsShapes(text, *this);
    FillWaiting();
  } else {
    const text::PlacedLine line = text.Place();
    raster::Paint paint;
    paint.argb = text.fillColor.argb;
    for (const text::GlyphRun& run : line.RunsFrom(text.origin)) {
      canvas_->DrawGlyphs(*run.typeface, font.Size(), font.HasSyntheticBold(), run.glyphs, paint);
    }
    if (text.strokeColor != drawing::colors::kEmpty) StrokeGlyphs(text, line);
  }
  canvas_->Restore();
  Leave(text);
}

void SceneRenderer::StrokeGlyphs(const TextNode& text, const text::PlacedLine& line) {
  const float size = text.font->Size();
  raster::Paint paint;
  paint.argb = text.strokeColor.argb;
  for (const text::PlacedGlyph& glyph : line.glyphs) {
    VectorPath outline = glyph.typeface->Outline(glyph.glyph, text.font->HasSyntheticBold());
    // At size 20, origin 100 and pen 30, an x of 0.5 lands at 140.
    outline.Transform({size, 0, 0, size, text.origin.x + glyph.pen.x, text.origin.y + glyph.pen.y});
    canvas_->StrokePath(outline, paint, {});
  }
}

void SceneRenderer::VisitImage(ImageNode& image) {
  FillWaiting();
  const size_t saved = canvas_->SavedStates();
  try {
    return DrawImage(image);
  } catch (const Exception&) {
    Budget::Check();
  }
  // A metafile may fail halfway, with a fill waiting and states still saved. The fill is dropped,
  // not drawn, and only states beyond those counted at the start are restored.
  joinedFill_.Take();
  while (canvas_->SavedStates() > saved) canvas_->Restore();
  if (fallbackOnImageError_) {
    DrawBitmap(drawing::Bitmap(drawing::BitmapOps::FallbackBitmap()), image);
  }
}

void SceneRenderer::DrawImage(const ImageNode& image) {
  const bool isMetafile =
      drawing::IsMetafile(drawing::ImageFormatSniffer::DetectFormat(*image.image));
  ImageEmbeddingVisitor embedding(image.effects);
  if (!isMetafile || !options_.AllowsVectorPlayback()) {
    if (image.effects.empty()) return DrawBitmap(DecodeOrThrow(*image.image), image);
    ImageNode changed = image;
    embedding.VisitImage(changed);
    return DrawBitmap(DecodeOrThrow(*changed.image), changed);
  }
  std::shared_ptr<SceneNode> scene = imageNodeCache_.GetScene(image);
  if (!scene) return;
  const Budget::Metafile nested;  // its own pictures are played as they are drawn
  if (!image.effects.empty()) {
    // The scene comes from the cache, so effects go into a clone and leave the cached one as it
    // was.
    scene = scene->Clone();
    scene->Accept(embedding);
  }
  scene->Accept(*this);
}

void SceneRenderer::DrawBitmap(const drawing::Bitmap& bitmap, const ImageNode& image) {
  const RectangleF whole{0, 0, static_cast<float>(bitmap.Width()),
                         static_cast<float>(bitmap.Height())};
  canvas_->DrawPixels(bitmap.Pixels(), whole,
                      {image.location.x, image.location.y, image.size.width, image.size.height},
                      imageAntiAlias_);
}

}  // namespace korvo::scene
