// How the codewords become modules, and which data mask suits them best.
#include <array>
#include <cstdlib>
#include <limits>

#include "common/vectorized.h"
#include "generator/matrix/qr_encoder.h"
#include "symbology/qr_tables.h"

namespace korvo::generator {
namespace {

using symbology::QrLayout;
using symbology::QrMatrix;
using symbology::QrRow;
using symbology::QrVersionTable;

constexpr int kMasks = 8;
// The mask rules look at the row by twos, threes, fours and sixes, and 12 is a multiple of each.
constexpr int kMaskPeriod = 12;  // of rows, for all masks

using MaskRows = std::array<QrRow, kMaskPeriod>;

const std::array<MaskRows, kMasks>& AllMasks() {
  // Worked out once, at the full width of a QrRow. ApplyMask cuts off what lies beyond a smaller
  // symbol.
  static const auto masks = [] {
    std::array<MaskRows, kMasks> all;
    for (int mask = 0; mask < kMasks; ++mask) {
      for (int row = 0; row < kMaskPeriod; ++row) {
        for (size_t column = 0; column < QrRow().size(); ++column) {
          all[mask][row][column] = symbology::QrMaskInverts(mask, row, static_cast<int>(column));
        }
      }
    }
    return all;
  }();
  return masks;
}

QrMatrix PlaceCodewords(const std::vector<uint16_t>& codewords, const QrLayout& layout) {
  // Starts from the fixed patterns and only adds dark modules. Places in dataOrder behind the last
  // codeword stay light until the mask is applied.
  QrMatrix modules = layout.functionPatterns;
  auto place = layout.dataOrder.begin();
  for (const uint16_t codeword : codewords) {
    for (int bit = 7; bit >= 0; --bit, ++place) {
      if (codeword >> bit & 1) modules[place->row].set(place->column);
    }
  }
  return modules;
}

void ApplyMask(int mask, QRCodeECL level, const QrLayout& layout, QrMatrix& modules) {
  for (int row = 0; row < layout.size; ++row) {
    // Inverts data modules and leaves the fixed patterns alone. A second mask on the same modules
    // would mix with the first, so each one needs a fresh copy.
    modules[row] ^= AllMasks()[mask][row % kMaskPeriod] & layout.dataModules[row];
  }
  // Depends on the mask, so it is written here, in both places. Assigning rather than setting bits
  // makes what stood there irrelevant.
  const int info = symbology::QrFormatInfo(static_cast<int>(level), mask);
  for (int bit = 0; bit < 15; ++bit) {
    const auto first = QrVersionTable::FormatInfoPosition(bit);
    const auto second = QrVersionTable::SecondFormatInfoPosition(bit, layout.size);
    modules[first.row][first.column] = info >> bit & 1;
    modules[second.row][second.column] = info >> bit & 1;
  }
}

// The first `count` columns.
QrRow Columns(size_t count) { return ~QrRow() >> (QrRow().size() - count); }

// The columns where a row has the same colour as in the next column.
QrRow SameAsNext(const QrRow& row, size_t size) { return ~(row ^ row >> 1) & Columns(size - 1); }

// Five modules of one colour score 3, each further one 1. A bit stands for five modules in a row;
// `before` are those that begin one module earlier.
int ScoreRuns(const QrRow& fives, const QrRow& before) {
  // A run of seven holds three groups of five, one of which has no group just before it: 3 + 2 * 1
  // = 5, the same as 3 for five modules and 1 for each of two more.
  return static_cast<int>(fives.count() + 2 * (fives & ~before).count());
}

}  // namespace

KORVO_VECTORIZED int QrEncoderCore::PenaltyRule1(const QrMatrix& modules) {
  const size_t size = modules.size();
  int score = 0;
  for (const QrRow& row : modules) {
    // Bit c of `pairs` says that columns c and c + 1 are alike. Two pairs in a row make three
    // equal modules, and two threes that share their middle module make five.
    const QrRow pairs = SameAsNext(row, size), threes = pairs & pairs >> 1;
    const QrRow fives = threes & threes >> 2;
    score += ScoreRuns(fives, fives << 1);
  }
  QrRow before;
  // The same for the columns, all of them at once: a bit stays set if five rows from i on have one
  // colour there. `before` holds the result of the row above, and is empty at the first.
  for (size_t i = 0; i + 4 < size; ++i) {
    QrRow dark = modules[i], light = ~modules[i];
    for (size_t j = i + 1; j <= i + 4; ++j) {
      dark &= modules[j];
      light &= ~modules[j];
    }
    // `light` also has bits beyond the symbol, because inverting a row sets them, so they are cut
    // off here.
    const QrRow fives = (dark | light) & Columns(size);
    score += ScoreRuns(fives, before);
    before = fives;
  }
  return score;
}

KORVO_VECTORIZED int QrEncoderCore::PenaltyRule2(const QrMatrix& modules) {
  const size_t size = modules.size();
  size_t squares = 0;
  for (size_t i = 0; i + 1 < size; ++i) {
    // Squares may overlap: an area of three by three modules in one colour holds four and scores
    // 12.
    squares += (SameAsNext(modules[i], size) & SameAsNext(modules[i + 1], size) &
                ~(modules[i] ^ modules[i + 1]))
                   .count();
  }
  return static_cast<int>(3 * squares);
}

// The light side counts only where it lies inside the symbol.
KORVO_VECTORIZED int QrEncoderCore::PenaltyRule3(const QrMatrix& modules) {
  const size_t size = modules.size();
  const QrRow columns = Columns(size);
  size_t patterns = 0;
  for (const QrRow& row : modules) {
    // Bit c of `side` stands for four light modules from column c on. Cutting `light` to the
    // symbol keeps the space around it from counting.
    const QrRow light = ~row & columns, pair = light & light >> 1, side = pair & pair >> 2;
    // Bit c is set where dark, light, three dark, light, dark begins at column c.
    const QrRow finder = row & light >> 1 & row >> 2 & row >> 3 & row >> 4 & light >> 5 & row >> 6;
    // The light side may lie behind the seven modules or in the four before them. A pattern with
    // both counts once.
    patterns += (finder & (side >> 7 | side << 4)).count();
  }
  const auto side = [&](size_t first) {
    // Four rows that would reach past the lower edge are no light side.
    if (first + 4 > size) return QrRow();
    return ~(modules[first] | modules[first + 1] | modules[first + 2] | modules[first + 3]) &
           columns;
  };
  for (size_t i = 0; i + 6 < size; ++i) {
    const QrRow finder = modules[i] & ~modules[i + 1] & modules[i + 2] & modules[i + 3] &
                         modules[i + 4] & ~modules[i + 5] & modules[i + 6];
    // Spares the work on the sides where no column has the pattern.
    if (finder.none()) continue;
    // Above row 4 there is no room for a side before the pattern, and i - 4 would wrap around.
    patterns += (finder & (side(i + 7) | (i < 4 ? QrRow() : side(i - 4)))).count();
  }
  return static_cast<int>(40 * patterns);
}

KORVO_VECTORIZED int QrEncoderCore::PenaltyRule4(const QrMatrix& modules) {
  const int all = static_cast<int>(modules.size() * modules.size());
  int dark = 0;
  for (const QrRow& row : modules) dark += static_cast<int>(row.count());
  // Whole percent between the dark share and one half, rounded down. Of 441 modules, 250 dark ones
  // give 2950 / 441 = 6, which is one full step of five and scores 10.
  const int percentFromHalf = std::abs(100 * dark - 50 * all) / all;
  return 10 * (percentFromHalf / 5);
}

int QrEncoderCore::ChooseMask(const std::vector<uint16_t>& codewords, QRCodeECL level,
                              int version) {
  const QrLayout& layout = QrLayout::Of(version);
  const QrMatrix unmasked = PlaceCodewords(codewords, layout);
  int best = 0, lowest = std::numeric_limits<int>::max();
  for (int mask = 0; mask < kMasks; ++mask) {
    // The codewords are placed once and copied for each mask. The format information is in before
    // the scoring, since its modules count as well.
    QrMatrix modules = unmasked;
    ApplyMask(mask, level, layout, modules);
    const int penalty = PenaltyRule1(modules) + PenaltyRule2(modules) + PenaltyRule3(modules) +
                        PenaltyRule4(modules);
    // Equal scores don't replace the best, so the lowest mask number wins.
    if (penalty >= lowest) continue;
    lowest = penalty;
    best = mask;
  }
  return best;
}

QrMatrix QrEncoderCore::PlaceSymbol(const std::vector<uint16_t>& codewords, QRCodeECL level,
                                    int version, int mask) {
  const QrLayout& layout = QrLayout::Of(version);
  // Goes the same way as ChooseMask, so the mask chosen there gives the very modules that were
  // scored.
  QrMatrix modules = PlaceCodewords(codewords, layout);
  ApplyMask(mask, level, layout, modules);
  return modules;
}

}  // namespace korvo::generator
