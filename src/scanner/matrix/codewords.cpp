/*
 * Corrects a block of codewords by its check words, either as read or with the least certain ones
 * given up as unread. Both ways go through Decode, which counts the work before each attempt, and
 * both replace the values only on success, so a block that fails one way can still be tried the
 * other.
 */
#include "scanner/matrix/codewords.h"

#include <numeric>
#include <span>

#include "scanner/context/work_limit.h"

namespace korvo::scanner {

std::optional<std::vector<int>> CodewordBlock::Decode(const ReedSolomonDecoder& decoder,
                                                      int checkWords,
                                                      std::span<const int> unread) const {
  // Large blocks take longer than all else that is done for a symbol.
  WorkLimit::Count(2 * int64_t{checkWords} * std::ssize(values));
  return decoder.Decode(values, checkWords, unread);
}

std::optional<int> CodewordBlock::Correct(const ReedSolomonDecoder& decoder, int checkWords) {
  auto corrected = Decode(decoder, checkWords);
  if (!corrected) return std::nullopt;
  int errors = 0;
  for (size_t i = 0; i < corrected->size(); ++i) errors += values[i] != (*corrected)[i];
  values = std::move(*corrected);
  return errors;
}

bool CodewordBlock::CorrectDoubtful(const ReedSolomonDecoder& decoder, int checkWords) {
  constexpr int kProof = 4;  // check words that are left to show that the result is right
  std::vector<int> order(values.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](int i) { return certainties[i]; });
  // Large blocks take long.
  const int step = std::max(4, std::min(checkWords / 4, checkWords * checkWords / 1024));
  // With 10 check words the step is 4, so 6 codewords are left out, then 2; with 4 or fewer
  // nothing is tried.
  for (int left = checkWords - kProof; left > 0; left -= step) {
    auto corrected = Decode(decoder, checkWords, std::span(order).first(left));
    if (!corrected) continue;
    int spent = left;
    for (const int i : std::span(order).subspan(left)) {
      if (values[i] != (*corrected)[i]) spent += 2;
    }
    // With 10 check words the limit is 6: 2 left out and two errors elsewhere just pass, a third
    // makes 8.
    if (spent > checkWords - kProof) continue;
    values = std::move(*corrected);
    return true;
  }
  return false;
}

}  // namespace korvo::scanner
