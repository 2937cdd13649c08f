/*
 * Turns the text into bytes, then has AztecSymbolEncoder draw them with the error correction and
 * layers from the settings.
 */
#include "generator/matrix/aztec_renderer.h"

#include "generator/byte_text.h"
#include "generator/matrix/aztec_symbol_encoder.h"

namespace korvo::generator {

std::string AztecRenderer::Encode(const Text& text) {
  return AztecSymbolEncoder::Encode(ToLatin1OrUtf8(text), settings_.aztecErrorCorrection,
                                    settings_.aztecLayers);
}

}  // namespace korvo::generator
