#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/text.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::generator {

// A symbol keeps to one from its first codeword to its last.
enum class DataMatrixEncodation { Ascii = 1, Base256 = 6 };

// The steps from a text to a Data Matrix ECC 200 symbol (ISO/IEC 16022). Every character stands for
// a byte, but for kFnc1, which goes with ASCII characters only.
struct DataMatrixEcc200Encoder {
  // The symbol as rows of '1' (dark) and '0', each ended by a line feed: the smallest square one
  // that holds the text, or the one that is asked for. Throws InvalidCodeException for a text that
  // does not fit.
  static std::string Encode(TextView text, const symbology::DataMatrixSize* asked = nullptr);

  static DataMatrixEncodation ChooseEncodation(TextView text);

  // Data codewords without padding.
  static std::vector<uint16_t> EncodeAscii(TextView text);
  static std::vector<uint16_t> EncodeBase256(TextView text);

  static const symbology::DataMatrixSize& ChooseSize(size_t codewords);
  static void Pad(std::vector<uint16_t>& codewords, size_t capacity);
  // Appends the check codewords to the data codewords.
  static void AppendEcc(std::vector<uint16_t>& codewords, const symbology::DataMatrixSize& size);
  static std::string BuildSymbol(const std::vector<uint16_t>& codewords,
                                 const symbology::DataMatrixSize& size);
};

}  // namespace korvo::generator
