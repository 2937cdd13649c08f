#pragma once

#include <span>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/sightings.h"

namespace korvo::scanner::Code16KStacks {

// Adds what looks like a row of a Code 16K symbol.
void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains);

// Reads such symbols as the stacks that they are: a few lines that show a whole row tell where all
// rows run, and what is hard to see on a line of its own is read there. Blurred ones are left to
// the linear readers. None of them lies in a place that a result covers.
DecodeResultList ReadAll(const ScanContext& context, const std::vector<SightingChain>& chains,
                         std::span<const DecodeResult> results);

}  // namespace korvo::scanner::Code16KStacks
