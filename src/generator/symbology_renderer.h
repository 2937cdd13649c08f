#pragma once

#include <string>

#include "common/text.h"
#include "generator/settings.h"

namespace korvo::generator {

// Turns the settings into a picture of one symbol. A symbology derives from it and overrides
// Encode, and where needed how data is cleaned, sizes are chosen and texts are drawn. An object
// draws one symbol and owns a copy of the settings that it may change.
class SymbologyRenderer {
 public:
  explicit SymbologyRenderer(const GeneratorSettings& settings) : settings_(settings) {}
  virtual ~SymbologyRenderer() = default;
  SymbologyRenderer(const SymbologyRenderer&) = delete;
  SymbologyRenderer& operator=(const SymbologyRenderer&) = delete;

  // Encodes the data, once: fills pattern and texts. Throws BarcodeException where the symbology
  // cannot hold the data or nothing of it is left to encode.
  void PrepareEncoding();

  const std::string& GetPattern() const { return pattern_; }
  // What people read beside the bars; with the check characters where the settings ask for them.
  Text GetDisplayText() const;
  const Text& GetCheckText() const { return checkText_; }
  const std::string& GetSupplementPattern() const { return supplementPattern_; }
  const Text& GetSupplementText() const { return supplementText_; }

 protected:
  // The data without what the symbology cannot hold, cut and filled to its length; what comes out
  // empty is refused. PrepareEncoding calls it before Encode.
  virtual Text ValidateData(const Text& text) const { return text; }

  // The pattern of `text`, as pattern.h describes it. The display text is the caller's data and the
  // check text is empty unless it sets them.
  virtual std::string Encode(const Text& text) = 0;

  // Whether a supplement of two or five digits may stand to the right of the symbol.
  virtual bool IsSplitTextType() const;

  void SetDisplayText(Text text) { displayText_ = std::move(text); }
  void SetCheckText(Text text) { checkText_ = std::move(text); }

  // Whether check characters that the symbology leaves to the caller are wanted: always, or with
  // `bySymbology` also when the caller leaves it to the symbology.
  bool WantsCheckSum(bool bySymbology) const;
  // For symbologies without a choice: "Never" is refused.
  void RequireCheckSum() const;
  // The check characters that the symbology gives `data`, kept as the check text.
  Text ComputeCheckText(TextView data);

  [[noreturn]] void ThrowInvalidData() const;

  GeneratorSettings settings_;

 private:
  Text GetText() const;

  std::string pattern_, supplementPattern_;
  Text displayText_, checkText_, supplementText_;
};

}  // namespace korvo::generator
