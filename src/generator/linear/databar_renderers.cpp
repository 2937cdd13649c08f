/*
 * Draws DataBar symbols by cutting the data into numbers, looking up element widths for each and
 * appending them from left to right. Omni and Limited split a GTIN by division, Expanded cuts a
 * bit string into groups of twelve. A weighted sum over the data widths selects the finders or the
 * check pattern, so all widths are found before drawing starts. DataBarPattern keeps the row and
 * the colour that comes next, so its calls must follow the order of the symbol.
 */
#include "generator/linear/databar_renderers.h"

#include <algorithm>
#include <span>
#include <string>

#include "common/errors.h"
#include "generator/pattern.h"
#include "symbology/check_characters.h"
#include "symbology/databar.h"

namespace korvo::generator {
namespace {

using symbology::DataBarCharacterSet;
using symbology::DataBarElements;
using symbology::DataBarWeightedSum;
using symbology::DataBarWidths;

// The elements of a symbol, from the space behind its first guard bar on.
class DataBarPattern {
 public:
  // Mirroring turns round only the order of the widths; colours go on alternating from the last
  // element.
  void Append(const DataBarCharacterSet& set, const DataBarWidths& widths, bool mirrored = false) {
    for (int i = 0; i < set.elements; ++i) {
      AppendElement(widths[mirrored ? set.elements - 1 - i : i]);
    }
  }
  void Append(symbology::Widths widths, bool mirrored = false) {
    if (mirrored) widths = symbology::Reversed(widths);
    for (int i = 0; i < symbology::ElementCount(widths); ++i) {
      AppendElement(symbology::ElementWidth(widths, i));
    }
  }
  // A bar of one module ends the symbol, behind a space of one where a bar came last.
  std::string Finish() { return pattern_ + (next_ == '0' ? "01" : "1"); }

 private:
  void AppendElement(int width) {
    pattern_.append(width, next_);
    next_ = next_ == '0' ? '1' : '0';
  }

  // The left guard is a space and a bar of one module each, so a space follows.
  std::string pattern_ = "01";
  char next_ = '0';
};

}  // namespace

std::string DatabarOmniRenderer::Encode(const Text& gtin) {
  constexpr int kHalf = 4'537'077, kInside = 1597, kFinders = 9;
  const DataBarCharacterSet &outside = symbology::kDataBarOutside,
                            &inside = symbology::kDataBarInside;
  if (WantsCheckSum()) ComputeCheckText(gtin);
  SetDisplayText(u"(01)" + gtin + GetCheckText());

  const int64_t value = std::stoll(ToUtf8(gtin));
  // The number 10,000,000 gives left 2 and right 925,846. The right half then splits into 579
  // outside and 1183 inside, as 579 * 1597 + 1183 = 925,846.
  const int left = static_cast<int>(value / kHalf), right = static_cast<int>(value % kHalf);
  const DataBarWidths leftOutside = DataBarElements(outside, left / kInside);
  const DataBarWidths leftInside = DataBarElements(inside, left % kInside);
  const DataBarWidths rightOutside = DataBarElements(outside, right / kInside);
  const DataBarWidths rightInside = DataBarElements(inside, right % kInside);

  constexpr int kModulus = 79;
  int check = (DataBarWeightedSum(outside, leftOutside, 0, kModulus) +
               DataBarWeightedSum(inside, leftInside, 1, kModulus) +
               DataBarWeightedSum(outside, rightOutside, 2, kModulus) +
               DataBarWeightedSum(inside, rightInside, 3, kModulus)) %
              kModulus;
  // Two pairs of finders are not used.
  if (check >= 8) ++check;
  // This test must see the number already raised: 71 becomes 72 above and 73 here. So 8 and 72,
  // finders 0 with 8 and 8 with 0, never occur.
  if (check >= 72) ++check;

  DataBarPattern pattern;
  pattern.Append(outside, leftOutside);
  pattern.Append(symbology::kDataBarFinders[check / kFinders]);
  pattern.Append(inside, leftInside, true);
  pattern.Append(inside, rightInside);
  pattern.Append(symbology::kDataBarFinders[check % kFinders], true);
  pattern.Append(outside, rightOutside, true);
  return pattern.Finish();
}

void DatabarTruncatedRenderer::ComputeBarHeightPixels() {
  constexpr int kModulesHigh = 13;
  // The limit only lowers a height, and is set before the base class computes.
  settings_.barHeight = std::min(settings_.barHeight, kModulesHigh * settings_.x);
  DatabarOmniRenderer::ComputeBarHeightPixels();
}

std::string DatabarLimitedRenderer::Encode(const Text& gtin) {
  constexpr int64_t kMost = 1'999'999'999'999;
  constexpr int kRight = 2'013'571, kModulus = 89;
  const DataBarCharacterSet& set = symbology::kDataBarLimited;
  const int64_t value = std::stoll(ToUtf8(gtin));
  if (value > kMost) ThrowInvalidData("begins with " + ToUtf8(gtin.substr(0, 1)));
  if (WantsCheckSum()) ComputeCheckText(gtin);
  SetDisplayText(u"(01)" + gtin + GetCheckText());

  const DataBarWidths left = DataBarElements(set, static_cast<int>(value / kRight));
  const DataBarWidths right = DataBarElements(set, static_cast<int>(value % kRight));
  const int check =
      (DataBarWeightedSum(set, left, 0, kModulus) + DataBarWeightedSum(set, right, 1, kModulus)) %
      kModulus;
  DataBarPattern pattern;
  pattern.Append(set, left);
  pattern.Append(symbology::kDataBarLimitedChecks[check]);
  pattern.Append(set, right);
  // The five space modules behind the last bar count towards the symbol's 79.
  return pattern.Finish() + "00000";
}

// Characters stand in pairs round the finders: the check character, which tells how many there
// are, before the first one, the data characters after it.
std::string DatabarExpandedRenderer::Encode(const Text& text) {
  constexpr size_t kBits = 12, kMostCharacters = 22;
  constexpr int kFewestCharacters = 4, kModulus = 211;
  const DataBarCharacterSet& set = symbology::kDataBarExpanded;
  const auto elements = ReadExpandedElements(text);
  Text displayText;
  for (const auto& [identifier, data] : elements) displayText += u"(" + identifier + u")" + data;
  SetDisplayText(displayText);
  const std::string bits = EncodeExpandedData(elements);
  // One more than the data fills, for the check character: 60 bits make 5 + 1 = 6.
  const size_t characters = bits.size() / kBits + 1;
  if (characters > kMostCharacters) {
    throw BarcodeException("DataBar Expanded holds " + std::to_string(kMostCharacters - 1) +
                           " characters; this data needs " + std::to_string(characters - 1) + ".");
  }
  const auto& finders = symbology::kDataBarExpandedSequences[(characters + 1) / 2 - 2];

  std::vector<DataBarWidths> data;
  int sum = 0;
  for (size_t i = 1; i < characters; ++i) {
    const int value = std::stoi(bits.substr((i - 1) * kBits, kBits), nullptr, 2);
    data.push_back(DataBarElements(set, value));
    // Each finder has a place for either side: finder 3 gives 5 to the character before it (even
    // i) and 6 to the one behind it (odd i).
    const int place = 2 * finders[i / 2] + static_cast<int>(i % 2) - 1;
    sum += DataBarWeightedSum(set, data.back(), place, kModulus);
  }

  DataBarPattern pattern;
  // The check character holds the count and the sum in one value: 6 characters and a remainder of
  // 50 give 211 * 2 + 50 = 472.
  pattern.Append(
      set, DataBarElements(set, kModulus * (static_cast<int>(characters) - kFewestCharacters) +
                                    sum % kModulus));
  // The last pass has no data left. With an odd count it still draws the closing finder; with an
  // even count it adds nothing.
  for (size_t i = 1; i <= characters; ++i) {
    const bool isRight = i % 2 == 1;
    if (isRight) {
      const int finder = finders[i / 2];
      pattern.Append(symbology::kDataBarExpandedFinders[finder / 2], finder % 2 == 1);
    }
    if (i < characters) pattern.Append(set, data[i - 1], isRight);
  }
  return pattern.Finish();
}

}  // namespace korvo::generator
