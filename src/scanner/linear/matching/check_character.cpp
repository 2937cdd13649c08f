#include "scanner/linear/matching/check_character.h"

#include "symbology/check_characters.h"

namespace korvo::scanner {

bool VerifyCheckCharacter(DecodeResult& candidate) {
  const TextView text = candidate.storedText;
  if (text.size() < 2) return false;
  const TextView data = text.substr(0, text.size() - 1);
  const Text check = symbology::CheckSumFactory::ComputeCheckText(candidate.readType, data);
  if (check != text.substr(data.size())) return false;
  candidate.checkText = check;
  candidate.storedText.resize(data.size());
  return true;
}

bool IsChecked(const ScanLine& line, DecodeResult& candidate, CheckCharacter check) {
  const CheckMode mode = line.Context().Settings().checkMode;
  const bool verify =
      check == CheckCharacter::Required ? mode != CheckMode::None : mode == CheckMode::Optional;
  return !verify || VerifyCheckCharacter(candidate);
}

DecodeResultList KeepChecked(const ScanLine& line, DecodeResultList candidates,
                             CheckCharacter check) {
  std::erase_if(candidates,
                [&](DecodeResult& candidate) { return !IsChecked(line, candidate, check); });
  return candidates;
}

}  // namespace korvo::scanner
