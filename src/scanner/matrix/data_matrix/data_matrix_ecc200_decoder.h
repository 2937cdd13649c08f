#pragma once

#include <optional>
#include <string>

#include "scanner/coding/eci_bytes.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/codewords.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::scanner {

// Reads Data Matrix ECC 200 symbols from their modules: one pixel for each, without the quiet zone,
// the solid edges on the left and below. Dark is below 128, light from there on, and the further
// from it, the plainer the module is.
namespace DataMatrixEcc200Decoder {

// None where the modules hold no text that can be relied on: where they could be corrected, `why`
// then tells what is wrong with their data.
std::optional<EciBytes> Decode(const GrayImage& modules, std::string* why = nullptr);

// Whether the outermost modules are, by and large, the solid and the alternating edges: also those
// of a symbol with odd sides.
bool Validate(const GrayImage& modules);

Codewords ReadCodewords(const GrayImage& modules, const symbology::DataMatrixSize& size);
// The data codewords; none where a block holds more errors than can be corrected.
std::optional<std::vector<uint8_t>> ReadCorrectedData(const Codewords& codewords,
                                                      const symbology::DataMatrixSize& size);

}  // namespace DataMatrixEcc200Decoder
}  // namespace korvo::scanner
