/*
 * Turns text into Code 93 modules: ValidateData cleans what was typed, and Encode adds the check
 * characters and sets all between two guards. The extended form changes only the cleaning and
 * inherits the encoding.
 */
#include "generator/linear/code93_renderers.h"

#include "generator/pattern.h"
#include "generator/typed_text.h"
#include "symbology/element_patterns.h"
#include "symbology/full_ascii.h"
#include "symbology/text_filter.h"

namespace korvo::generator {

using symbology::kCode93;
using symbology::kCode93Guard;

Text Code93Renderer::ValidateData(const Text& text) const {
  return KeepCharacters(WithoutAsterisks(text));
}

std::string Code93Renderer::Encode(const Text& text) {
  std::string pattern;
  AppendModules(pattern, kCode93[kCode93Guard]);
  for (const int value : symbology::Code93Values(text + ComputeCheckText(text))) {
    AppendModules(pattern, kCode93[value]);
  }
  AppendModules(pattern, kCode93[kCode93Guard]);
  // The guard ends in a space, which needs a bar to close it.
  return pattern + '1';
}

Text Code93ExtendedRenderer::ValidateData(const Text& text) const {
  return symbology::ExpandFullAscii93(KeepCharacters(text));
}

}  // namespace korvo::generator
