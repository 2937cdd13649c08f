#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// Code 128 (ISO/IEC 15417). A text that begins with "]C1" is GS1 data, as readers tell it. What GS1
// and the posts build on it prepares a text of its own, in which symbology::kFnc1 is the function
// character, and hands it to Encode.
class Code128Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// The codewords of a text of characters up to U+00FF and FNC1, from the start character to the last
// before the check character. `setMode` 0, 1 or 2 starts in code set A, B or C; any other value
// starts in what suits the text, and so does a text that begins with FNC1.
Text EncodeCode128(TextView text, int setMode);

}  // namespace korvo::generator
