#include "scanner/stacked/micro_pdf417_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>

#include "common/numbers.h"
#include "scanner/stacked/codeword_reader.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner::MicroPdf417Reader {
namespace {

using symbology::MicroPdf417Size;
using symbology::MicroPdf417Tables;

constexpr int kAddress = MicroPdf417Tables::kAddressModules;
constexpr int kCodeword = symbology::kPdf417CodewordModules;
constexpr int kAll = MicroPdf417Tables::kAddresses;

StackedLayout LayoutOf(const MicroPdf417Size& size) {
  StackedLayout layout{true, size.rows, size.checkCodewords, (size.left - 1) % 3, {}, kAddress};
  for (int i = 0; i < size.columns; ++i) {
    if (size.centre && i == size.ColumnsBeforeCentre()) layout.modules += kAddress;
    layout.columns.push_back(layout.modules);
    layout.modules += kCodeword;
  }
  layout.modules += kAddress + 1;
  return layout;
}

// An address as one line shows it.
struct Sign {
  double place;  // of the line on the edge
  bool isLeft;
  int address;
};

// Tries a frame that begins with the left addresses and ends behind the bar that closes the symbol.
class Attempt {
 public:
  Attempt(const GrayImage& image, const SymbolFrame& frame) : image_(image), frame_(frame) {}

  std::optional<StackedSymbol> Read() {
    constexpr float kLeastAtFirst = 0.25f, kLeastClarity = 0.4f;  // by photographs
    if (!frame_.isSeen && !CountsOn()) return std::nullopt;
    ChooseBlur(2);
    if (clarity_ < kLeastAtFirst) return std::nullopt;
    if (clarity_ > 0.8f) {
      ChooseBlur(1);
      if (auto symbol = ReadRows(0.25)) return symbol;
    }
    Settle();
    if (clarity_ <= kLeastClarity) return std::nullopt;
    // Some rows may lie above or below what the frame was made of, or else another symbol's.
    for (const double beyond : {0.25, 0.5}) {
      if (auto symbol = ReadRows(beyond)) return symbol;
    }
    return std::nullopt;
  }

 private:
  std::optional<StackedSymbol> ReadRows(double beyond) {
    ReadAddresses(beyond);
    const MicroPdf417Size* size = ChooseSize();
    if (!size) return std::nullopt;
    const auto left = FitRows(*size, true), right = FitRows(*size, false);
    if (!left || !right) return std::nullopt;
    const StackedLayout layout = LayoutOf(*size);
    CodewordReader reader(image_, frame_, blur_, layout, *left, *right);
    auto text = reader.Read();
    if (!text) return std::nullopt;
    return StackedSymbol{std::move(*text), true, frame_.left.module,
                         reader.Corners(0, layout.modules)};
  }

  Modules ModulesAt(double place, bool isLeft) const {
    const double from = isLeft ? 0 : frame_.modules - kAddress - 1;
    return ReadModules(image_, frame_.LineAt(place, place), from, kAddress);
  }
  LikelyPattern ReadAddress(double place, bool isLeft, int blur) const {
    return StackedPatterns::OuterAddresses(blur).Match(ModulesAt(place, isLeft));
  }

  // Of one of a few lines from top to bottom. In the middle of equal parts all of them would run
  // between two rows of symbols that have 12 or 24.
  static constexpr int kLines = 6;
  static double PlaceOf(int line) { return (line + 0.35) / kLines; }

  // The modules of their addresses.
  using Lines = std::array<std::array<Modules, 2>, kLines>;
  Lines ReadLines() const {
    Lines lines;
    for (int i = 0; i < kLines; ++i) {
      lines[i] = {ModulesAt(PlaceOf(i), true), ModulesAt(PlaceOf(i), false)};
    }
    return lines;
  }

  // How plain the addresses are.
  static float Clarity(const Lines& lines, int blur) {
    const PatternSet& addresses = StackedPatterns::OuterAddresses(blur);
    float clarity = 0;
    for (const auto& [left, right] : lines) {
      clarity += addresses.Match(left).Certainty() + addresses.Match(right).Certainty();
    }
    return clarity / static_cast<float>(2 * kLines);
  }

  // Whether addresses count on from line to line, at least where they are plain. Most frames hold
  // something else, and should not take long.
  bool CountsOn() const {
    // By photographs.
    constexpr int kBlur = 2, kMostSteps = 9, kLeastLeft = 2, kLeast = 4;
    std::array<int, kMostSteps + 2> steps{};
    for (const bool isLeft : {true, false}) {
      int before = -1;
      for (int i = 0; i < kLines; ++i) {
        const int address = ReadAddress(PlaceOf(i), isLeft, kBlur).pattern;
        const int step = (address - before + kAll) % kAll;
        if (i > 0 && step <= kMostSteps) ++steps[step];
        before = address;
      }
      // Bars that stay the same are those of other symbols.
      int most = 0;
      for (int step = 1; step <= kMostSteps; ++step) {
        const int still = step == 1 ? steps[0] : 0;
        if (steps[step] > 0) most = std::max(most, steps[step] + steps[step + 1] + still);
      }
      if (most < (isLeft ? kLeastLeft : kLeast)) return false;
    }
    return true;
  }

  // Tries each so many degrees of blur.
  void ChooseBlur(int step) {
    const Lines lines = ReadLines();
    for (int blur = 0; blur < StackedPatterns::kBlurs; blur += step) {
      const float clarity = Clarity(lines, blur);
      if (clarity <= clarity_) continue;
      clarity_ = clarity;
      blur_ = blur;
    }
  }

  // Moves both edges to where the addresses are plainest, and looks from how far aside they are
  // seen.
  void Settle() {
    const PointD module = Unit(frame_.right.top - frame_.left.top) * frame_.left.module;
    for (const double step : {0.5, 0.25, 0.12}) {
      const auto attempt = [&](auto change) {
        TryBothWays(frame_, clarity_, 1, step, change, [&] { return Clarity(ReadLines(), blur_); });
      };
      attempt([&](double way) { frame_.left.Move(module * way); });
      attempt([&](double way) { frame_.right.Move(module * way); });
      attempt([&](double way) { frame_.left.module *= 1 + 0.6 * way; });
      ChooseBlur(1);
    }
  }

  // Those of the frame, and of a part of its height above and below.
  void ReadAddresses(double beyond) {
    seen_.clear();
    constexpr int kMost = 80;  // lines
    const int lines = std::clamp(ToInt(frame_.Height()), 12, kMost);
    for (int i = 0; i < lines; ++i) {
      for (const bool isLeft : {true, false}) {
        const double place = (i + 0.5) / lines * (1 + 2 * beyond) - beyond;
        const LikelyPattern match = ReadAddress(place, isLeft, blur_);
        if (match.Certainty() > 0.3f) seen_.push_back({place, isLeft, match.pattern + 1});
      }
    }
  }

  // -1 where the size does not have it.
  static int RowOf(const Sign& seen, const MicroPdf417Size& size) {
    const int row = (seen.address - (seen.isLeft ? size.left : size.right) + kAll) % kAll;
    return row < size.rows ? row : -1;
  }

  // The one that has most of the addresses, and most of whose addresses are there.
  const MicroPdf417Size* ChooseSize() const {
    constexpr double kLeastShare = 0.4;  // of all that a size has and that was seen
    const MicroPdf417Size* best = nullptr;
    double most = kLeastShare;
    for (const MicroPdf417Size& size : MicroPdf417Tables::kSizes) {
      if (LayoutOf(size).modules != frame_.modules) continue;
      std::array<std::array<bool, 44>, 2> isThere{};
      double right = 0;
      for (const Sign& seen : seen_) {
        const int row = RowOf(seen, size);
        if (row < 0) continue;
        isThere[seen.isLeft][row] = true;
        ++right;
      }
      const auto there =
          std::ranges::count(isThere[0], true) + std::ranges::count(isThere[1], true);
      const double share =
          right / static_cast<double>(seen_.size()) * static_cast<double>(there) / (2 * size.rows);
      if (share <= most) continue;
      most = share;
      best = &size;
    }
    return best;
  }

  std::optional<RowPlaces> FitRows(const MicroPdf417Size& size, bool isLeft) const {
    std::vector<SeenRow> rows;
    for (const Sign& seen : seen_) {
      const int row = RowOf(seen, size);
      if (seen.isLeft == isLeft && row >= 0) rows.push_back({seen.place, row});
    }
    return RowPlaces::Fit(rows, size.rows);
  }

  const GrayImage& image_;
  SymbolFrame frame_;
  int blur_ = 0;
  float clarity_ = 0;
  std::vector<Sign> seen_;
};

}  // namespace

std::vector<StackedSymbol> ReadAll(const ScanContext& context,
                                   std::span<const SymbolFrame> frames) {
  StackedSymbols symbols;
  // Addresses of neighbours may look like those of one symbol, as wide and high as all of them.
  const auto isAnyRead = [&](const SymbolFrame& frame) {
    constexpr double kMiddle = kAddress / 2.0;  // of an address
    for (const double place : {0.25, 0.5, 0.75}) {
      const FrameLine line = frame.LineAt(place, place);
      for (const double module : {kMiddle, frame.modules / 2, frame.modules - kMiddle}) {
        if (symbols.Contains(line.At(module))) return true;
      }
    }
    return false;
  };
  for (const SymbolFrame& frame : frames) {
    if (context.IsTimedOut()) break;
    if (isAnyRead(frame)) continue;
    auto symbol = Attempt(context.Gray(), frame).Read();
    if (!symbol) {
      context.Note([&] {
        return ScanNote("MicroPDF417", "row addresses between which nothing can be read",
                        frame.Corners());
      });
    }
    // The addresses of several symbols may lead to the same one.
    if (symbol && !symbols.Contains(Between(symbol->corners[0], symbol->corners[2], 0.5))) {
      symbols.Add(std::move(*symbol));
      WorkLimit::Forgive();
    }
  }
  return symbols.Take();
}

}  // namespace korvo::scanner::MicroPdf417Reader
