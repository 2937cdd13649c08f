#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/stacked/symbol_frame.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {

// A whole symbol, and where its rows lie on both edges.
struct RowFrame {
  SymbolFrame frame;
  RowPlaces left, right;
};

// Finds the other edge of a PDF417 symbol of which `frame` has only one, with `rows` on it: goes
// there codeword by codeword, as those that were read tell where the next ones lie. The far edge of
// `frame` only tells more or less where rows run to. None where there is no such symbol. Throws
// ArgumentException where its corners are none.
std::optional<RowFrame> FindFarEdge(const GrayImage& image, const SymbolFrame& frame,
                                    const RowPlaces& rows, int blur,
                                    const symbology::Pdf417RowIndicators& size);

}  // namespace korvo::scanner
