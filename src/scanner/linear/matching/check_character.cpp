/*
 * Splits the last character off a candidate's text and keeps the candidate only if that character
 * equals the check text computed from the rest under its read type.
 */
#include "scanner/linear/matching/check_character.h"

#include "symbology/check_characters.h"

namespace korvo::scanner {

bool VerifyCheckCharacter(DecodeResult& candidate) {
  const TextView text = candidate.storedText;
  if (text.size() < 2) return false;
  const TextView data = text.substr(0, text.size() - 1);
  const Text check = symbology::CheckSumFactory::ComputeCheckText(candidate.readType, data);
  // An empty check text fails here, as exactly one character is left to compare.
  if (check != text.substr(data.size())) return false;
  candidate.checkText = check;
  candidate.storedText.resize(data.size());
  return true;
}

DecodeResultList KeepChecked(DecodeResultList candidates) {
  std::erase_if(candidates,
                [](DecodeResult& candidate) { return !VerifyCheckCharacter(candidate); });
  return candidates;
}

}  // namespace korvo::scanner
