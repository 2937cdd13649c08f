#include "generator/linear/code93_renderers.h"

#include "generator/pattern.h"
#include "symbology/element_patterns.h"
#include "symbology/full_ascii.h"
#include "symbology/text_filter.h"

namespace korvo::generator {

using symbology::kCode93;
using symbology::kCode93Guard;

Text Code93Renderer::ValidateData(const Text& text) const {
  return symbology::KeepChars(text, symbology::kCode39Alphabet);
}

std::string Code93Renderer::Encode(const Text& text) {
  RequireCheckSum();
  std::string pattern;
  AppendModules(pattern, kCode93[kCode93Guard]);
  for (const int value : symbology::Code93Values(text + ComputeCheckText(text))) {
    AppendModules(pattern, kCode93[value]);
  }
  AppendModules(pattern, kCode93[kCode93Guard]);
  return pattern + '1';
}

Text Code93ExtendedRenderer::ValidateData(const Text& text) const {
  Text ascii = text;
  std::erase_if(ascii, [](char16_t c) { return c > 0x7F; });
  return symbology::ExpandFullAscii93(ascii);
}

}  // namespace korvo::generator
