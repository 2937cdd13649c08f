/*
 * Turns the data into the rows of a PDF417 symbol, written as modules. Encode fixes the error
 * correction level, compacts the data and adds up all codewords. ChooseGrid then finds rows and
 * columns for that sum, BuildCodewords fills the grid exactly, and DrawRows looks up the pattern
 * of each codeword. MacroPdf417Renderer joins in through BuildMacroControlBlock, which is called
 * once for counting and once for writing and must give the same codewords both times.
 */
#include "generator/stacked/pdf417_renderer.h"

#include <algorithm>
#include <cmath>

#include "common/errors.h"
#include "common/numbers.h"
#include "generator/byte_text.h"
#include "generator/pattern.h"
#include "generator/units.h"
#include "symbology/pdf417_tables.h"
#include "symbology/reed_solomon_encoder.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::Pdf417Codeword;
using symbology::Pdf417Limits;

constexpr size_t kMaxText = 5420;
constexpr int kMaxMacroSegment = 99998;

// Width to height of a codeword, as xyRatio reckons with it.
constexpr float kCodewordShape = 17.0f / 3;

Text ExpandEscapes(TextView text) {
  Text expanded;
  for (size_t i = 0; i < text.size(); ++i) {
    const TextView behind = text.substr(i + 1);
    const char16_t next = behind.empty() ? u'\0' : behind[0];
    if (text[i] != u'~') {
      expanded += text[i];
    } else if (next >= u'A' && next <= u'Z') {
      // "~A" becomes 1 and "~Z" becomes 26.
      expanded += next - u'A' + 1;
      ++i;
    } else if (behind.size() >= 3 && symbology::IsAllDigits(behind.substr(0, 3))) {
      const int code = (next - u'0') * 100 + (behind[1] - u'0') * 10 + behind[2] - u'0';
      // Only the tilde is dropped: "~300" leaves "300".
      if (code > 255) continue;  // the digits stay
      expanded += static_cast<char16_t>(code);
      i += 3;
    } else {
      expanded += u'~';
      // Skips the second tilde of a pair. Before anything else a lone tilde stands for itself.
      if (next == u'~') ++i;
    }
  }
  return expanded;
}

bool Holds(Pdf417DataMode mode, char16_t c) {
  switch (mode) {
    case Pdf417DataMode::Numeric:
      return symbology::IsDigit(c);
    case Pdf417DataMode::Text:
      return (c >= u' ' && c <= u'~') || c == u'\t' || c == u'\n' || c == u'\r';
    default:
      return true;
  }
}

// Drops signs that the mode does not have. A letter or digit would be missed.
Text KeepCharsOf(Pdf417DataMode mode, TextView text) {
  Text kept;
  for (const char16_t c : text) {
    if (Holds(mode, c)) {
      kept += c;
    } else if (!symbology::IsSign(c)) {
      throw InvalidCodeException(
          "The data holds \"" + ToUtf8(Text(1, c)) + "\", which Pdf417DataMode " +
          (mode == Pdf417DataMode::Text ? "Text" : "Numeric") + " lacks; Auto takes any text.");
    }
  }
  return kept;
}

Pdf417Codewords EncodeData(const Text& text, Pdf417DataMode mode) {
  const bool hasEscapes = mode != Pdf417DataMode::Byte;
  Text bytes = ToLatin1OrUtf8(text);
  // A character beyond Latin-1 takes more bytes in UTF-8 than it has UTF-16 units, so a changed
  // length shows which encoding was used. Such a text is neither unescaped nor filtered, whatever
  // mode was asked for.
  if (bytes.size() != text.size()) {
    mode = Pdf417DataMode::Byte;  // UTF-8
  } else if (hasEscapes) {
    bytes = KeepCharsOf(mode, ExpandEscapes(bytes));
  }
  // Can happen to a text that was not empty, when KeepCharsOf has dropped all its signs.
  if (bytes.empty()) {
    throw InvalidCodeException("The data has no character that Pdf417DataMode " +
                               std::to_string(static_cast<int>(mode)) + " can hold.");
  }
  // Counts characters after the escapes are expanded. Encode still checks the codewords, which
  // depend on the mode and the level.
  if (bytes.size() > kMaxText) {
    throw InvalidCodeException("The data has " + std::to_string(bytes.size()) +
                               " characters; PDF417 takes at most " + std::to_string(kMaxText) +
                               ".");
  }
  return Pdf417DataEncoder::Encode(bytes, mode);
}

// Three digits in one codeword, or in two where they are above 898.
Pdf417Codewords FileIdCodewords(int fileIndex) {
  std::string digits = std::to_string(fileIndex);
  // Filled up with zeros on the left: 1234 becomes "001234" and is written as 1, 234.
  digits.insert(0, (3 - digits.size() % 3) % 3, '0');
  Pdf417Codewords codewords;
  for (size_t i = 0; i < digits.size(); i += 3) {
    const int group = std::stoi(digits.substr(i, 3));
    // 899 announces a second codeword to be added to it: 950 is written as 899, 51, and 899 itself
    // as 899, 0.
    codewords.push_back(static_cast<uint16_t>(std::min(group, 899)));
    if (group >= 899) codewords.push_back(static_cast<uint16_t>(group - 899));
  }
  return codewords;
}

}  // namespace

int Pdf417Renderer::ChooseLevel() const {
  // Negative levels count as 0, whereas those above the limit are refused below.
  const int level = std::max(static_cast<int>(settings_.pdf417Ecl), 0);
  if (level <= Pdf417Limits::kMaxLevel) return level;
  throw BarcodeException("Pdf417ECL is " + std::to_string(level) + ", above 8.");
}

std::string Pdf417Renderer::Encode(const Text& text) {
  const int level = ChooseLevel();
  const Pdf417Codewords data = EncodeData(text, settings_.pdf417DataMode);
  // The 1 is the codeword at the start that holds the length.
  const size_t codewords =
      1 + data.size() + BuildMacroControlBlock().size() + symbology::Pdf417CheckCodewords(level);
  if (codewords > Pdf417Limits::kMaxCodewords) {
    throw InvalidCodeException("The data takes " + std::to_string(codewords) +
                               " codewords with error correction level " + std::to_string(level) +
                               "; a PDF417 symbol holds at most " +
                               std::to_string(Pdf417Limits::kMaxCodewords) + ".");
  }
  const Grid grid = ChooseGrid(static_cast<int>(codewords));
  return DrawRows(BuildCodewords(data, grid, level), grid, level);
}

Pdf417Renderer::Grid Pdf417Renderer::ChooseGrid(int codewords) const {
  Grid grid = AskedGrid(codewords);
  if (grid.Size() > Pdf417Limits::kMaxCodewords) {
    // The two sizes that hold as many as a symbol may have.
    grid = grid.columns < 22 ? Grid{58, 16} : Grid{32, 29};
  }
  // AskedGrid does not limit the rows where only columnCount is set, and does not look at the data
  // where rowCount is set too, so both conditions are needed.
  if (grid.rows <= Pdf417Limits::kMaxRows && grid.Size() >= codewords) return grid;
  throw InvalidCodeException("The data takes " + std::to_string(codewords) +
                             " codewords with error correction, too many for " +
                             std::to_string(std::min(grid.rows, Pdf417Limits::kMaxRows)) +
                             " rows of " + std::to_string(grid.columns) + ".");
}

Pdf417Renderer::Grid Pdf417Renderer::AskedGrid(int codewords) const {
  const auto clampColumns = [](int columns) {
    return std::clamp(columns, Pdf417Limits::kMinColumns, Pdf417Limits::kMaxColumns);
  };
  const auto rowsFor = [=](int columns) {
    // Division rounded up: 10 codewords in 3 columns need 9 / 3 + 1, so 4 rows.
    return std::max((codewords - 1) / columns + 1, Pdf417Limits::kMinRows);
  };
  // rowCount has an effect only together with columnCount; alone it is ignored.
  if (settings_.columnCount >= 1) {
    const int columns = clampColumns(settings_.columnCount);
    if (settings_.rowCount < 1) return {rowsFor(columns), columns};
    return {std::clamp(settings_.rowCount, Pdf417Limits::kMinRows, Pdf417Limits::kMaxRows),
            columns};
  }
  const double ratio = std::clamp<double>(settings_.xyRatio, 0.001, 1000);
  // Width to height is columns * 17 to rows * 3, with rows being codewords / columns; solved for
  // columns this gives the root. 102 codewords with an xyRatio of 2 give the root of 36, so 6
  // columns and 17 rows, which is 102 modules to 51.
  const int columns = clampColumns(ToInt(std::sqrt(codewords * ratio / kCodewordShape) + 0.5));
  const int rows = rowsFor(columns);
  if (rows <= Pdf417Limits::kMaxRows) return {rows, columns};
  // Too tall for one symbol, so the rows stay at the limit and the columns grow beyond what the
  // ratio asks for.
  return {Pdf417Limits::kMaxRows, (codewords - 1) / Pdf417Limits::kMaxRows + 1};
}

Pdf417Codewords Pdf417Renderer::BuildCodewords(const Pdf417Codewords& data, const Grid& grid,
                                               int level) const {
  static const symbology::ReedSolomonEncoder encoder(symbology::Pdf417Field(), 1);
  const Pdf417Codewords block = BuildMacroControlBlock();
  // Everything in the grid except the check codewords. This number is also the first codeword: it
  // counts itself, the data, the padding and the macro block.
  const int dataSize = grid.Size() - symbology::Pdf417CheckCodewords(level);
  Pdf417Codewords codewords{static_cast<uint16_t>(dataSize)};
  codewords.insert(codewords.end(), data.begin(), data.end());
  // Padding goes between the data and the macro block, so that the block ends right before the
  // check codewords. The size cannot cut off data, since ChooseGrid returns only grids that hold
  // the full count.
  codewords.resize(dataSize - block.size(), Pdf417Codeword::kTextLatch);
  codewords.insert(codewords.end(), block.begin(), block.end());
  // Makes room for the check codewords, which the encoder then writes behind the data.
  codewords.resize(grid.Size());
  encoder.Encode(std::span(codewords).first(dataSize), std::span(codewords).subspan(dataSize));
  return codewords;
}

std::string Pdf417Renderer::DrawRows(const Pdf417Codewords& codewords, const Grid& grid,
                                     int level) const {
  const symbology::Pdf417RowIndicators indicators{grid.rows, grid.columns, level};
  const bool truncated = settings_.pdf417Truncated;
  std::string start, stop, pattern;
  AppendModules(start, symbology::kPdf417Start);
  if (truncated) {
    // A truncated symbol ends in a bar of one module instead of the stop pattern, and has no right
    // indicator. The zeros keep this end as wide as a codeword.
    stop.append(1, '1').append(symbology::kPdf417CodewordModules - 1, '0');
  } else {
    AppendModules(stop, symbology::kPdf417Stop);
  }
  // The 2 stands for the row indicators on both sides. For a truncated symbol this reserves a
  // little more than is used.
  const size_t width = start.size() + stop.size() +
                       symbology::kPdf417CodewordModules * (static_cast<size_t>(grid.columns) + 2);
  pattern.reserve(grid.rows * (width + 1));
  auto codeword = codewords.begin();
  for (int row = 0; row < grid.rows; ++row) {
    // Three sets of patterns take turns, so neighbouring rows never use the same one.
    const auto& patterns = symbology::kPdf417Patterns[row % 3];
    pattern += start;
    AppendModules(pattern, patterns[indicators.Left(row)]);
    for (int i = 0; i < grid.columns; ++i) AppendModules(pattern, patterns[*codeword++]);
    if (!truncated) AppendModules(pattern, patterns[indicators.Right(row)]);
    pattern += stop;
    pattern += '\n';
  }
  return pattern;
}

void Pdf417Renderer::ComputeBarHeightPixels() {
  // The height of a row comes from y; barHeight of the settings plays no part here.
  metrics_.barHeight = WholePixels(VerticalPixels(settings_.y));
}

Pdf417Codewords MacroPdf417Renderer::EncodeNumber(int number) {
  const Text digits = FromUtf8(std::to_string(number));
  // Always five digits, so always two codewords: 7 becomes "00007", with the leading 1 the number
  // 100007, and is written as 111, 107.
  return Pdf417NumericCompactor::EncodeDigits(Text(5 - std::min<size_t>(digits.size(), 5), u'0') +
                                              digits);
}

bool MacroPdf417Renderer::HasMacroBlock() const {
  // A segment index outside the range leaves out the whole block, without an exception.
  return settings_.macroFileIndex >= 0 && settings_.macroSegmentIndex >= 0 &&
         settings_.macroSegmentIndex <= kMaxMacroSegment;
}

Pdf417Codewords MacroPdf417Renderer::BuildMacroControlBlock() const {
  if (!HasMacroBlock()) return {};
  Pdf417Codewords block{Pdf417Codeword::kMacroControlBlock};
  const auto append = [&](const Pdf417Codewords& field) {
    block.insert(block.end(), field.begin(), field.end());
  };
  // The order is fixed by the format: the marker, the segment index, the file index, the
  // terminator.
  append(EncodeNumber(settings_.macroSegmentIndex));
  append(FileIdCodewords(settings_.macroFileIndex));
  block.push_back(Pdf417Codeword::kMacroTerminator);
  return block;
}

}  // namespace korvo::generator
