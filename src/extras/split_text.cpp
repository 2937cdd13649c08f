/*
 * Cuts a text at its separators, from front to back.
 */
#include "extras/split_text.h"

namespace korvo {

std::vector<Text> SplitToList(TextView text, TextView separator) {
  std::vector<Text> pieces;
  while (!text.empty()) {
    const size_t end = separator.empty() ? TextView::npos : text.find(separator);
    // In "a,,b" the second comma is found at 0 and adds nothing.
    if (end != 0) pieces.emplace_back(text.substr(0, end));
    if (end == TextView::npos) break;
    text.remove_prefix(end + separator.size());
  }
  return pieces;
}

}  // namespace korvo
