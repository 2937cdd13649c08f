/*
 * Turns the placed runs of a text into a flat container: one text node per run, each followed by a
 * line shape if the request asks for underlines.
 */
#include "scene/text_nodes.h"

namespace korvo::scene {
namespace {

// In ems: how far an underline lies below the baseline, and how thick it is.
constexpr float kUnderlineOffset = 0.108f, kUnderlineThickness = 0.067f;

VectorPath UnderlineOf(const text::PlacedRun& run) {
  // At size 20 the line's middle lies 2.16 below the baseline, and the pen chosen in BuildResult
  // makes it 1.34 thick.
  const float y = run.origin.y + kUnderlineOffset * run.font->Size();
  return VectorPath::FromLine({run.origin.x, y}, {run.origin.x + run.width, y});
}

}  // namespace

std::shared_ptr<ContainerNode> BuildResult(const text::TextLayoutRequest& request,
                                           std::span<const text::PlacedRun> runs) {
  auto root = std::make_shared<ContainerNode>();
  const drawing::ArgbColor color{request.argb};
  for (const text::PlacedRun& run : runs) {
    const auto node =
        root->Add<TextNode>(run.font, color, drawing::colors::kEmpty, run.text, run.origin);
    node->spacing = run.spacing;
    // When set, lets the node draw the glyphs found by the layout instead of placing its text
    // afresh.
    node->placed = run.shaped;
    if (!request.isUnderlined) continue;
    root->Add<ShapeNode>(UnderlineOf(run), std::make_shared<const drawing::Pen>(
                                               drawing::SolidBrushData{color},
                                               kUnderlineThickness * run.font->Size()));
  }
  return root;
}

}  // namespace korvo::scene
