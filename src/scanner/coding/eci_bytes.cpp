/*
 * Collects bytes in pieces by character set and decodes them in order once the text is asked for.
 * Function characters are pieces of their own, which GetBytes passes over since they hold no
 * bytes.
 */
#include "scanner/coding/eci_bytes.h"

#include "scanner/coding/eci_text_decoder.h"

namespace korvo::scanner {

void EciBytes::Add(int eci, std::string_view bytes) {
  // Joining neighbours of one set keeps a character whole whose bytes come in two calls.
  if (pieces_.empty() || pieces_.back().function || pieces_.back().eci != eci) {
    pieces_.push_back({eci, ""});
  }
  pieces_.back().bytes += bytes;
}

void EciBytes::AddFunction(char16_t character) { pieces_.push_back({kNoEci, "", character}); }

Text EciBytes::GetText() const {
  std::string unnamed;
  bool hasKanji = false;
  for (const Piece& piece : pieces_) {
    // Unnamed bytes are judged together, so one guess serves them all.
    if (piece.eci == kNoEci) unnamed += piece.bytes;
    if (piece.eci == EciTextDecoder::kShiftJis) hasKanji = true;
  }
  // Writers that name Shift JIS for a part mostly leave the rest in the same encoding.
  const int guessed = EciTextDecoder::Guess(unnamed, hasKanji);
  Text text;
  for (const Piece& piece : pieces_) {
    if (piece.function) text += piece.function;
    text += EciTextDecoder::Decode(piece.eci == kNoEci ? guessed : piece.eci, piece.bytes);
  }
  return text;
}

std::vector<uint8_t> EciBytes::GetBytes() const {
  std::vector<uint8_t> bytes;
  for (const Piece& piece : pieces_) {
    bytes.insert(bytes.end(), piece.bytes.begin(), piece.bytes.end());
  }
  return bytes;
}

}  // namespace korvo::scanner
