/*
 * Repairs a symbol's codewords by Reed-Solomon, drops the check codewords and hands the rest to
 * Pdf417HighLevelDecoder; each step that fails or leaves nothing ends in nullopt.
 */
#include "scanner/stacked/pdf417_data_decoder.h"

#include <vector>

#include "scanner/coding/reed_solomon_decoder.h"

namespace korvo::scanner::Pdf417DataDecoder {
namespace {

// An unread codeword takes one check codeword, a wrong one two, and these stay as a proof.
constexpr int kProof = 2;

// The data codewords.
std::optional<std::vector<int>> Correct(std::span<const int> codewords, int checkCodewords) {
  std::vector<int> received(codewords.begin(), codewords.end()), unread;
  for (size_t i = 0; i < received.size(); ++i) {
    if (received[i] != kUnread) continue;
    unread.push_back(static_cast<int>(i));
    // The 0 only fills the gap: `unread` tells the decoder which places not to believe.
    received[i] = 0;
  }
  int spent = static_cast<int>(unread.size());
  if (spent > checkCodewords - kProof) return std::nullopt;
  auto corrected = PrimeReedSolomonDecoder().Decode(received, checkCodewords, unread);
  if (!corrected) return std::nullopt;
  // Unread places were counted above, so only codewords that were read and then changed cost two
  // here. With 8 check codewords 6 may be spent: 2 unread and 2 wrong pass, 1 unread and 3 wrong
  // make 7 and fail.
  for (size_t i = 0; i < corrected->size(); ++i) {
    if (codewords[i] != kUnread && codewords[i] != (*corrected)[i]) spent += 2;
  }
  if (spent > checkCodewords - kProof) return std::nullopt;
  corrected->resize(corrected->size() - checkCodewords);
  return corrected;
}

std::optional<Pdf417Text> ToText(std::span<const int> data) {
  // The bits of a composite symbol are no text.
  if (data.empty() || data[0] == symbology::Pdf417Codeword::kComposite) return std::nullopt;
  Pdf417Text text = Pdf417HighLevelDecoder::Decode(data);
  // Macro fields without any text are dropped too.
  if (text.text.GetBytes().empty()) return std::nullopt;
  return text;
}

}  // namespace

std::optional<Pdf417Text> Decode(std::span<const int> codewords, int checkCodewords) {
  const auto data = Correct(codewords, checkCodewords);
  if (!data || data->empty()) return std::nullopt;
  // The length counts itself: 5 means four codewords of data behind it, and 1 leaves none, which
  // ToText() refuses.
  const size_t length = (*data)[0];
  if (length == 0 || length > data->size()) return std::nullopt;
  return ToText(std::span(*data).first(length).subspan(1));
}

std::optional<Pdf417Text> DecodeMicro(std::span<const int> codewords, int checkCodewords) {
  const auto data = Correct(codewords, checkCodewords);
  return data ? ToText(*data) : std::nullopt;
}

}  // namespace korvo::scanner::Pdf417DataDecoder
