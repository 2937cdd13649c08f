#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// The runs of a line as a computer drew it, smooth edges and all: it makes each pixel as dark as it
// has ink, so that the one edge in it lies where that ink ends. However small the modules, down to
// one pixel, they are exactly as wide as they were drawn. What is narrower than a pixel is no bar:
// dust, which a scanner draws into every line, is left out.
//
// `bars` are the samples that tell how light the paper is and how dark the ink. None where a camera
// saw the line, whose edges are wider than a pixel.
std::optional<RunLengthList> MeasureDrawnRuns(std::span<const uint8_t> samples,
                                              std::span<const uint8_t> bars);

}  // namespace korvo::scanner
