#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "symbology/galois_field.h"

namespace korvo::scanner {

// Corrects damaged blocks of codewords.
class ReedSolomonDecoder {
 public:
  // The generator polynomial has the roots a^firstRoot, a^(firstRoot + 1), ...: 0 for QR Code, 1
  // for Data Matrix, Aztec and PDF417.
  ReedSolomonDecoder(const symbology::GaloisField& field, int firstRoot)
      : field_(field), firstRoot_(firstRoot) {}

  // `received` is the whole block, the first codeword first, its last `twoS` being the check words.
  // `erasures` are the indexes of codewords known to be unread, each given once: they cost one
  // check word, an unknown error two. A block with `twoS` erasures has nothing left that could
  // prove the result. What comes back is always a true codeword of the code; nothing does where the
  // block is damaged beyond that.
  std::optional<std::vector<int>> Decode(std::span<const int> received, int twoS,
                                         std::span<const int> erasures = {}) const;

 private:
  symbology::GfPoly ComputeSyndromes(std::span<const int> received, int twoS) const;
  // The locator of the errors that are no erasures, and the evaluator of all; none where too much
  // is wrong.
  std::optional<std::pair<symbology::GfPoly, symbology::GfPoly>> RunEuclidean(symbology::GfPoly a,
                                                                              symbology::GfPoly b,
                                                                              int stopDegree) const;
  // As many as the locator has roots; fewer where too much is wrong.
  std::vector<int> FindErrorLocations(const symbology::GfPoly& sigma, int codewords) const;
  std::vector<int> FindErrorMagnitudes(const symbology::GfPoly& omega,
                                       std::span<const int> locations) const;

  const symbology::GaloisField& field_;
  int firstRoot_;
};

// For PDF417 and MicroPDF417.
class PrimeReedSolomonDecoder : public ReedSolomonDecoder {
 public:
  PrimeReedSolomonDecoder() : ReedSolomonDecoder(symbology::Pdf417Field(), 1) {}
};

}  // namespace korvo::scanner
