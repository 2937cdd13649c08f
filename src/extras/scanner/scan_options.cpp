#include "extras/scanner/scan_options.h"

#include "scanner/linear/matching/check_character.h"

namespace korvo::scanner {

void VerifyOptionalChecks(DecodeResultList& results) {
  using enum BarCodeReadType;
  constexpr BarCodeReadType kOptional = Code39Standard | Code39Extended | Interleaved2of5 |
                                        ItalianPost25 | Standard2of5 | Matrix2of5 | MSI;
  std::erase_if(results, [](DecodeResult& result) {
    if (result.readType == Codabar) return true;
    return Contains(kOptional, result.readType) && !VerifyCheckCharacter(result);
  });
}

}  // namespace korvo::scanner
