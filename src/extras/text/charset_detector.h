#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/stream.h"
#include "text/encoding.h"

namespace korvo::text {

// An encoding in which some bytes may be written.
struct CharsetMatch {
  std::string name;
  std::string language;  // as in "de"; empty where the encoding does not tell
  int confidence;        // 1 to 100
};

// Guesses how a text is encoded that does not say it.
struct CharsetDetector {
  // By the start of the stream, which is left where it stood. Nothing where the stream cannot be
  // read or the encoding not be converted.
  static std::optional<Encoding> Detect(Stream& stream);

  // The likeliest first.
  static std::vector<CharsetMatch> RankMatches(std::span<const uint8_t> bytes);
};

}  // namespace korvo::text
