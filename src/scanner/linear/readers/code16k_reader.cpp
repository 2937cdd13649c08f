/*
 * Reads stacked symbols in two stages. For each scan line, Read finds single rows and numbers them
 * by their guards. Once the rows are gathered, DecodeCandidate joins the best reading of each,
 * decodes the text and compares the check characters. The first value of the first row steers all
 * this: it holds both the number of rows and the mode.
 */
#include "scanner/linear/readers/code16k_reader.h"

#include <algorithm>
#include <array>
#include <string>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "scanner/linear/readers/code128_values.h"
#include "symbology/check_characters.h"
#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

constexpr int kFewestRows = 2, kMostRows = 16;

// In which set a text begins, and how many values in set B come before. Modes 3 and 4 stand for an
// FNC1 before the text.
struct Mode {
  Code16KCodeSet set;
  int inSetB = 0;
};
using enum Code128Set;
// The place is the mode, and the size of the table also divides the first value in JoinRows and
// DecodeRows. Modes 3 and 4 need no mark for their FNC1, as Decode drops a leading one anyway.
constexpr Mode kModes[] = {{A}, {B}, {C}, {B}, {C}, {C, 1}, {C, 2}};
constexpr size_t kCheckCharacters = 2;

// From 1 on; 0 where the guards belong to different rows.
int RowNumber(int start, int stop) {
  for (int row = 0; row < kMostRows; ++row) {
    if (symbology::Code16KStartGuard(row) == start && symbology::Code16KStopGuard(row) == stop) {
      return row + 1;
    }
  }
  return 0;
}

// Confidence only settles equal votes. In a full tie JoinRows keeps the reading it met first.
bool IsBetter(const DecodeResult& a, const DecodeResult& b) {
  return a.VoteCount() != b.VoteCount() ? a.VoteCount() > b.VoteCount()
                                        : a.confidence > b.confidence;
}

// The values of all rows. The first one tells how many rows there are.
Text JoinRows(std::span<const DecodeResult> rows) {
  std::array<const DecodeResult*, kMostRows> best{};
  for (const DecodeResult& row : rows) {
    if (row.rowNumber < 1 || row.rowNumber > kMostRows) continue;
    const DecodeResult*& known = best[row.rowNumber - 1];
    if (!known || IsBetter(row, *known)) known = &row;
  }
  if (!best[0] || best[0]->Text().empty()) return {};
  // A first value of 23 means 23 / 7 + 2 = 5 rows, and 23 % 7 = 2 is the mode.
  const int count = best[0]->Text()[0] / std::ssize(kModes) + kFewestRows;
  Text values;
  for (int row = 0; row < count; ++row) {
    // 105 and 106 would give 17 rows, so the bound is tested before the array is read. Rows beyond
    // the count are ignored.
    if (row == kMostRows || !best[row]) return {};
    values += best[row]->Text();
  }
  return values;
}

// An FNC1 at the beginning marks GS1 elements, a later one parts them.
Text Decode(const Mode& mode, TextView values) {
  Code128Values decoder(mode.set);
  // A count of 0 leaves the decoder in the mode's own set.
  decoder.Shift(B, mode.inSetB);
  Text text = decoder.Decode(values);
  // Goes before the replacement, or a leading FNC1 would end up as a separator in the text.
  if (text.starts_with(symbology::kFnc1)) text.erase(0, 1);
  std::ranges::replace(text, symbology::kFnc1, symbology::kGroupSeparator);
  return text;
}

Text Decimal(int value) { return FromUtf8(std::to_string(value)); }

}  // namespace

const MultiWidthSymbology& Code16KSymbology::Instance() {
  static const MultiWidthSymbology symbology = [] {
    BarPatternList start, stop(symbology::kCode16KGuards);
    for (const BarPattern& guard : stop) {
      // Each hexadecimal digit is the width of a bar or space, so this appends a bar one module
      // wide: 0x3211 would become 0x32111. The character stays the same, as RowNumber compares
      // places in the shared guard table.
      start.push_back({guard.widths << 4 | 1, guard.character});  // with the separating bar
    }
    const std::span<const symbology::Widths> code128(symbology::kCode128);
    // These are the values 0 to 105; 106 has a pattern of its own here.
    BarPatternList data(code128.first(106));
    data.push_back({symbology::kCode16KLast, 106});
    return MultiWidthSymbology({.readType = BarCodeReadType::Code16K,
                                .quietZoneRatio = 5,
                                .quietZoneBehind = 0.75f,
                                .characterCount = 5,
                                .beginWithSpace = true},
                               std::move(start), std::move(stop), std::move(data));
  }();
  return symbology;
}

DecodeResultList Code16KReader::Read(ScanLine& line) {
  DecodeResultList rows = LinearScanEngine::Scan(line, Code16KSymbology::Instance());
  // The test also stores the row number that JoinRows sorts by.
  std::erase_if(rows, [](DecodeResult& row) {
    row.rowNumber = RowNumber(row.startCharacter, row.stopCharacter);
    return row.rowNumber == 0;
  });
  return rows;
}

std::optional<Code16KDecoding> Code16KSymbology::DecodeRows(std::span<const DecodeResult> rows) {
  Text values = JoinRows(rows);
  // Covers the empty result of JoinRows too, and keeps the subtraction below from wrapping round.
  if (values.size() <= kCheckCharacters) return std::nullopt;
  const size_t mode = values[0] % std::size(kModes);
  const TextView data = TextView(values).substr(1, values.size() - 1 - kCheckCharacters);
  // The text is decoded before the values are moved, as braces evaluate from left to right; `data`
  // is a view into them.
  return Code16KDecoding{Decode(kModes[mode], data), std::move(values)};
}

std::optional<Text> Code16KReader::VerifyCheck(const Code16KDecoding& decoding) {
  const TextView values = decoding.values;
  // Needs at least two values, which DecodeRows ensures. The check covers the first value as well,
  // not just the text.
  const size_t size = values.size() - kCheckCharacters;
  const Text first = Decimal(values[size]), second = Decimal(values[size + 1]);
  if (symbology::Code16KCheck(values.substr(0, size)) != first + u";" + second) return std::nullopt;
  return first + u" " + second;
}

std::optional<Code16KResult> Code16KReader::DecodeCandidate(std::span<const DecodeResult> rows) {
  auto decoding = Code16KSymbology::DecodeRows(rows);
  if (!decoding || decoding->text.empty()) return std::nullopt;
  auto check = VerifyCheck(*decoding);
  if (!check) return std::nullopt;
  const size_t count =
      decoding->values.size() / Code16KSymbology::Instance().Rules().characterCount;
  return Code16KResult{std::move(decoding->text), std::move(*check), static_cast<int>(count)};
}

}  // namespace korvo::scanner
