#pragma once

#include "scene/nodes.h"

namespace korvo::scene {

// Draws texts as the outlines of their characters, by which symbol fonts are found whatever codes
// they use.
struct TextRenderer {
  static bool DrawsAsShapes(const text::FontFace& face);
  // Hands the visitor a container with one shape for each character that has an outline.
  static void DrawTextAsShapes(const TextNode& node, SceneVisitor& visitor);
};

}  // namespace korvo::scene
