/*
 * Turns a symbol whose layout is known into text. Align comes first: on a few rows it measures how
 * far each column has slid, and reading ends there if too little looks like codewords. Then all
 * rows are sampled, freed of their neighbours' blur and matched at the shifted columns, and
 * CorrectCodewords decodes the matches. seen_ keeps sampled rows, so that Align and SampleRows
 * share them, and shifts_ carries the columns' shifts from Align to ReadRows.
 */
#include "scanner/stacked/codeword_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pdf417_data_decoder.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {
namespace {

constexpr int kCodeword = symbology::kPdf417CodewordModules;

// As many as it takes to judge a place of codewords, from all over the symbol.
std::vector<int> ChooseRows(int rows) {
  std::vector<int> some(std::min(8, rows));
  const int count = static_cast<int>(some.size());
  // Takes the middle of each of `count` equal parts: 20 rows give 1, 3, 6, 8, 11, 13, 16 and 18.
  // Up to 8 rows are all taken, as the formula then comes to i.
  for (int i = 0; i < count; ++i) some[i] = (2 * i + 1) * rows / (2 * count);
  return some;
}

}  // namespace

std::optional<Pdf417Text> CorrectCodewords(const std::vector<LikelyPattern>& matches,
                                           int checkCodewords, bool isMicro) {
  std::vector<int> order(matches.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](int i) { return matches[i].Certainty(); });
  // To Reed-Solomon correction a codeword known to be unread costs one check codeword, a wrong one
  // two, so giving up doubtful ones can save a symbol. With 12 check codewords the attempts give
  // up 0, 3, 6 and 9, the least certain first.
  for (const double share : {0.0, 0.3, 0.6, 0.9}) {
    std::vector<int> codewords;
    for (const LikelyPattern& match : matches) codewords.push_back(match.pattern);
    const int unread = static_cast<int>(share * (checkCodewords - 2));
    for (int i = 0; i < unread; ++i) codewords[order[i]] = Pdf417DataDecoder::kUnread;
    auto text = isMicro ? Pdf417DataDecoder::DecodeMicro(codewords, checkCodewords)
                        : Pdf417DataDecoder::Decode(codewords, checkCodewords);
    if (text) return text;
  }
  return std::nullopt;
}

CodewordReader::CodewordReader(const GrayImage& image, const SymbolFrame& frame, int blur,
                               const StackedLayout& layout, const RowPlaces& leftRows,
                               const RowPlaces& rightRows)
    : image_(image),
      frame_(frame),
      blur_(blur),
      layout_(layout),
      leftRows_(leftRows),
      rightRows_(rightRows),
      someRows_(ChooseRows(layout.rows)),
      seen_(layout.rows + 2) {}

std::optional<Pdf417Text> CodewordReader::Read() {
  constexpr float kLeastLikeness = 0.7f;  // by crowds: all that was read had 0.88
  // Has to precede the first SampleRow, which takes the length of its lines from here and then
  // keeps them.
  frame_.modules = layout_.modules;
  if (Align() < kLeastLikeness) return std::nullopt;
  const std::vector<ModuleLine> lines = SampleRows();
  // The second attempt matches each codeword at three places, so it waits until the plain places
  // have failed.
  for (const bool isEven : {true, false}) {
    if (auto text =
            CorrectCodewords(ReadRows(lines, isEven), layout_.checkCodewords, layout_.isMicro))
      return text;
  }
  return std::nullopt;
}

std::array<PointD, 4> CodewordReader::Corners(double first, double end) const {
  const double top = -0.5, bottom = layout_.rows - 0.5;
  return {At(first, top), At(end, top), At(end, bottom), At(first, bottom)};
}

const ModuleLine& CodewordReader::SampleRow(int row) {
  // Index 0 is row -1, so rows from -1 to layout_.rows are valid. seen_ is not resized, so
  // returned references hold as long as the reader.
  std::optional<ModuleLine>& line = seen_[row + 1];
  if (line) return *line;
  line.emplace(-2, frame_.modules + 4);
  // Three lines even out noise, yet stay within the middle half of the row, away from its
  // neighbours.
  for (const double aside : {-0.22, 0.0, 0.22}) {
    const FrameLine places = LineAt(row + aside);
    line->Add(image_, [&](double module) { return places.At(module); });
  }
  return *line;
}

// All rows. Blur mixes each with those above and below, which is undone again.
std::vector<ModuleLine> CodewordReader::SampleRows() {
  std::vector<ModuleLine> rows;
  const double middle = layout_.rows / 2.0, module = layout_.modules / 2.0;
  const double height = Length(At(module, middle + 0.5) - At(module, middle - 0.5)) /
                        Length(At(module + 0.5, middle) - At(module - 0.5, middle));
  // Of a row's grey that comes from each of its neighbours.
  const double share =
      std::erfc(height / 2 / StackedPatterns::PrintOf(blur_).blur / std::sqrt(2)) / 2;
  // The share is the tail of a normal distribution beyond half a row's height: a row 3 modules
  // high with a blur of 1 gets 0.067 from each side. It keeps 1 - 2 * share of its own grey, so
  // relative to that the factor is 0.077.
  const auto factor = static_cast<float>(share / (1 - 2 * share));
  for (int row = 0; row < layout_.rows; ++row) {
    rows.push_back(SampleRow(row));
    // The row in `rows` is a copy, so its neighbours are subtracted as they were sampled, not as
    // changed here.
    rows.back().Subtract(SampleRow(row - 1), factor);
    rows.back().Subtract(SampleRow(row + 1), factor);
  }
  return rows;
}

LikelyPattern CodewordReader::ReadCodeword(const ModuleLine& line, int row, double from) const {
  // The row number picks one of three tables: with firstTable 1, row 4 is matched against table 2.
  return CodewordsOf(row).Match(line.Read(from, kCodeword));
}

// How many modules aside each column is, because paper bends and lenses distort: from both edges to
// the middle. Returns how much they look like codewords there.
float CodewordReader::Align() {
  const auto clarityAt = [&](double from) {
    float clarity = 0;
    // These rows still contain their neighbours' blur, so the limit in Read applies to scores of
    // that kind.
    for (const int row : someRows_) clarity += ReadCodeword(SampleRow(row), row, from).score;
    return clarity;
  };
  shifts_.resize(layout_.columns.size());
  double shift = 0;
  float likeness = 0;
  const auto align = [&](int column) {
    const double from = layout_.columns[column], before = shift;
    // Starts from the shift of the column before and climbs while the score rises, by three steps
    // at most, as a fourth would make 0.8.
    float best = clarityAt(from + shift);
    for (const double step : {-0.2, 0.2}) {
      // If steps to the left have helped, those to the right are not tried.
      if (shift != before) break;
      while (std::abs(shift + step - before) < 0.7) {
        const float clarity = clarityAt(from + shift + step);
        if (clarity <= best) break;
        best = clarity;
        shift += step;
      }
    }
    shifts_[column] = shift;
    likeness += best;
  };
  const int columns = static_cast<int>(shifts_.size());
  for (int i = 0; i < columns / 2; ++i) align(i);
  // The right edge is an anchor of its own. Of 5 columns, 0 and 1 are aligned from the left, then
  // 4, 3 and 2 from the right.
  shift = 0;
  for (int i = columns; i-- > columns / 2;) align(i);
  return likeness / static_cast<float>(someRows_.size() * shifts_.size());
}

// Where columns are not `isEven`, rows may be shifted against each other.
std::vector<LikelyPattern> CodewordReader::ReadRows(const std::vector<ModuleLine>& lines,
                                                    bool isEven) const {
  std::vector<LikelyPattern> matches;
  for (int row = 0; row < layout_.rows; ++row) {
    for (size_t i = 0; i < shifts_.size(); ++i) {
      const double from = layout_.columns[i] + shifts_[i];
      LikelyPattern best = ReadCodeword(lines[row], row, from);
      for (const double aside : {-0.25, 0.25}) {
        if (isEven) break;
        const LikelyPattern match = ReadCodeword(lines[row], row, from + aside);
        // Each codeword chooses for itself, not for its row, and a tie keeps the place tried
        // earlier.
        if (match.score > best.score) best = match;
      }
      matches.push_back(best);
    }
  }
  return matches;
}

}  // namespace korvo::scanner
