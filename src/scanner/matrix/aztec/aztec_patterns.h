#pragma once

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/aztec/aztec_symbol_candidate.h"

// What stands in the same place in every Aztec symbol, as ModuleGrid::Fit takes it, and squares of
// modules around the middle one.
namespace korvo::scanner::AztecPatterns {

// The rings around the centre, so many of them; each kind of core has this many in each symbol.
GrayImage Rings(int count);
inline constexpr int kCompactRings = AztecSymbolCandidate::kCompactCore / 2 - 1;
inline constexpr int kFullRings = AztecSymbolCandidate::kFullCore / 2 - 1;

// The modules that all symbols of a kind and size share.
GrayImage FixedModules(const symbology::AztecLayout& layout);

// How far a module lies from the middle one of a square with an odd side.
int RingOf(int x, int y, int side);
GrayImage CutMiddle(const GrayImage& modules, int side);

// Keeps the modules up to a radius, and puts those right that are known. False where too many of
// these are wrong.
bool Complete(GrayImage& modules, const GrayImage& fixed, float radius);

}  // namespace korvo::scanner::AztecPatterns
