/*
 * Decides from the line's check mode whether a candidate must prove its last character before it
 * is reported, and drops one that fails.
 */
#include "scanner/linear/matching/checked_report.h"

#include "symbology/check_characters.h"

namespace korvo::scanner {

bool VerifyCheckCharacter(DecodeResult& candidate) {
  const TextView text = candidate.storedText;
  if (text.size() < 2) return false;
  const TextView data = text.substr(0, text.size() - 1);
  const auto calculator =
      symbology::CheckSumFactory::CreateForReadTypeIfApplicable(candidate.readType, data);
  // Without a calculator for the read type nothing can be proved, so this counts as a failure.
  if (!calculator) return false;
  const auto check = calculator->ComputeCheckText();
  if (check != text.substr(data.size())) return false;
  candidate.checkText = *check;
  candidate.storedText.resize(data.size());
  return true;
}

void ReportChecked(ScanLine& line, DecodeResult candidate, CheckCharacter check) {
  const CheckMode mode = line.Context().Settings().checkMode;
  // CheckMode::None spares even a required check; any other check is made under
  // CheckMode::Optional alone.
  const bool verify =
      check == CheckCharacter::Required ? mode != CheckMode::None : mode == CheckMode::Optional;
  if (!verify || VerifyCheckCharacter(candidate)) line.Report(std::move(candidate));
}

}  // namespace korvo::scanner
