#include "scanner/postal/drawn_rows.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <optional>

#include "common/numbers.h"
#include "scanner/imaging/bit_image.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

constexpr int kFewestBars = 18;
// In pixels. Gaps are as wide as bars.
constexpr double kLeastBar = 0.97, kMostBar = 2;
constexpr int kLongestRow = 1000;

// Where so many light pixels lie beside each other there is paper, and no gap between bars.
constexpr int kPaper = 3;

// The last ones of them, of one word of a line.
uint64_t PaperEnds(const uint64_t* dark, int word) {
  const uint64_t before = word > 0 ? dark[word - 1] : 0;
  const uint64_t last = dark[word] << 1 | before >> 63, lastButOne = dark[word] << 2 | before >> 62;
  return ~(dark[word] | last | lastButOne);
}

// Whether any bit is set from one place to another; `bitsOf` gives those of each word of a line.
template <typename BitsOf>
bool HasAny(int first, int end, BitsOf bitsOf) {
  for (int word = first / 64; word * 64 < end; ++word) {
    uint64_t bits = bitsOf(word);
    if (first > word * 64) bits &= ~uint64_t{0} << first % 64;
    if (end < (word + 1) * 64) bits &= ~(~uint64_t{0} << end % 64);
    if (bits != 0) return true;
  }
  return false;
}

bool HasPaper(const uint64_t* dark, int first, int end) {
  return HasAny(first + kPaper - 1, end, [&](int word) { return PaperEnds(dark, word); });
}

bool HasLight(const uint64_t* dark, int first, int end) {
  return HasAny(first, end, [&](int word) { return ~dark[word]; });
}

// Calls visit(first, end) for each part of a line that is as long as a code and has no paper.
template <typename Visit>
void ForEachStretch(const uint64_t* dark, int words, Visit visit) {
  constexpr int kShortest = static_cast<int>((2 * kFewestBars - 1) * kLeastBar);
  constexpr int kBits = 64, kHalf = kBits / 2;
  const auto look = [&](int first, int end) {
    if (end - first >= kShortest && end - first <= kLongestRow) visit(first, end);
  };
  int first = 0;
  for (int word = 0; word < words; ++word) {
    const uint64_t paper = PaperEnds(dark, word);
    if (paper == 0) continue;
    const int begin = word * kBits;
    look(first, begin + std::countr_zero(paper) + 1 - kPaper);
    // Between two papers of one word only its middle has room for a code.
    static_assert(kShortest > kHalf);
    const auto left = static_cast<uint32_t>(paper), right = static_cast<uint32_t>(paper >> kHalf);
    if (left != 0 && right != 0 && paper != ~uint64_t{0}) {
      look(begin + kHalf - std::countl_zero(left),
           begin + kHalf + std::countr_zero(right) + 1 - kPaper);
    }
    first = begin + kBits - std::countl_zero(paper);
  }
}

// A picture as seen by somebody for whom the bars stand upright.
class UprightView {
 public:
  UprightView(const GrayImage& image, bool areLying)
      : image_(image),
        areLying_(areLying),
        right_(areLying ? image.Width() : 1),
        down_(areLying ? -1 : image.Width()),
        origin_(areLying ? image.Width() - 1 : 0) {}

  int Width() const { return areLying_ ? image_.Height() : image_.Width(); }
  int Height() const { return areLying_ ? image_.Width() : image_.Height(); }
  // Outside the picture there is paper.
  int At(int x, int y, int paper) const {
    const bool isInside = x >= 0 && y >= 0 && x < Width() && y < Height();
    return isInside ? image_.Data()[origin_ + x * right_ + y * down_] : paper;
  }
  PointD ToImage(PointD p) const { return areLying_ ? PointD{image_.Width() - p.y, p.x} : p; }
  PointD Right() const { return areLying_ ? PointD{0, 1} : PointD{1, 0}; }

 private:
  const GrayImage& image_;
  const bool areLying_;
  const ptrdiff_t right_, down_, origin_;
};

// Bars at equal distances, in pixels.
struct EvenBars {
  int count = 0;
  double first = 0;  // where the first one begins
  double width = 0, pitch = 0;
  double contrast = 0;           // in levels of grey
  std::vector<int> places = {};  // where each begins, if they are whole pixels

  double BeginOf(int bar) const { return places.empty() ? first + bar * pitch : places[bar]; }
  // So many pixels of them lie before a place.
  double InkBefore(double x) const {
    if (x <= first) return 0;
    const int whole = static_cast<int>((x - first) / pitch);
    return whole * width + std::min(x - first - whole * pitch, width);
  }
};

// Beside a part of a line.
struct Paper {
  int lightest = 0, darkest = 255;

  Paper(const UprightView& view, int y, int first, int end) {
    for (const int x : {first - 3, first - 2, end + 1, end + 2}) {
      lightest = std::max(lightest, view.At(x, y, 0));
      darkest = std::min(darkest, view.At(x, y, 255));
    }
  }
  bool IsEven() const { return lightest - darkest < 3; }
  // As near bars in JPEG files.
  bool IsNearlyEven() const { return lightest - darkest < 16; }
};

// The bars on one line of pixels.
class LineOfBars {
 public:
  LineOfBars(const UprightView& view, int y, int first, int end, const Paper& paper)
      : view_(view), y_(y), paper_(paper.lightest), isEven_(paper.IsEven()) {
    // What the outer bars have of their last pixels may be too light to count as dark.
    constexpr int kMargin = 2;
    first -= kMargin, end += kMargin;
    while (first < end && InkAt(first, y) < kLeastInk) ++first;
    while (first < end && InkAt(end - 1, y) < kLeastInk) --end;
    first_ = first;
    ink_.reserve(end - first);
    // Most of what is dark for long is a line of a form.
    constexpr int kLongestRun = 40;
    for (int x = first, run = 0; x < end; ++x) {
      const int ink = InkAt(x, y);
      ink_.push_back(ink);
      sum_ += ink;
      run = 10 * ink > 9 * paper_ ? run + 1 : 0;
      if (run > kLongestRun) {
        ink_.clear();
        return;
      }
    }
  }

  // Whether no line beside this one shows more of the same bars: some cover only a part of it.
  bool IsDarkest() const { return SumOf(y_ - 1) < sum_ && SumOf(y_ + 1) <= sum_; }

  // What it may be, the likeliest first.
  std::vector<EvenBars> Find() const {
    if (ink_.empty()) return {};
    std::vector<EvenBars> bars;
    if (isEven_) bars = FindShares();
    if (!bars.empty()) return bars;
    if (const auto whole = FindWholeBars()) bars.push_back(*whole);
    return bars;
  }

  // With their ends, from the middle of what all have in common.
  std::vector<WalkedBar> Measure(const EvenBars& bars) const {
    std::vector<double> up, down;
    for (int bar = 0; bar < bars.count; ++bar) {
      up.push_back(Reach(bars, bar, -1));
      down.push_back(Reach(bars, bar, 1));
    }
    const double middle = (*std::ranges::min_element(down) - *std::ranges::min_element(up)) / 2;
    std::vector<WalkedBar> walked;
    for (int bar = 0; bar < bars.count; ++bar) {
      const PointD place{bars.BeginOf(bar) + bars.width / 2, y_ + 0.5 + middle};
      walked.push_back({view_.ToImage(place), Across(view_.Right()) * bars.pitch,
                        (-up[bar] - middle) / bars.pitch, (down[bar] - middle) / bars.pitch});
    }
    return walked;
  }

 private:
  static constexpr int kLeastInk = 8;   // in levels of grey
  static constexpr int kFarthest = 20;  // pixels from the middle of a row to the ends of its bars

  int InkAt(int x, int y) const { return std::max(paper_ - view_.At(x, y, paper_), 0); }
  bool IsDark(int x, int y) const { return 2 * InkAt(x, y) > paper_; }
  int SumOf(int y) const {
    int sum = 0;
    for (int i = 0; i < std::ssize(ink_); ++i) sum += InkAt(first_ + i, y);
    return sum;
  }

  // Those that explain all pixels, each of which is as dark as what it covers. Bars that are a
  // little wider than a pixel look nearly like more bars that are as much narrower.
  std::vector<EvenBars> FindShares() const {
    constexpr double kMostError = 0.03;  // of a pixel, in squares
    const auto pixels = static_cast<double>(ink_.size());
    // Half of the line is paper, and nothing darker than black.
    if (sum_ > 0.55 * paper_ * pixels) return {};
    std::vector<std::pair<double, EvenBars>> found;  // with their errors
    for (int count = std::max(kFewestBars, ToInt(pixels / kMostBar / 2));
         (2 * count - 1) * kLeastBar <= pixels; ++count) {
      if (!IsPostalLength(count)) continue;
      const EvenBars bars = Spread(count);
      const double error = ErrorOf(bars, kMostError * pixels);
      if (error < kMostError * pixels) found.emplace_back(error, bars);
    }
    std::ranges::sort(found, {}, &std::pair<double, EvenBars>::first);
    std::vector<EvenBars> bars;
    for (auto& [error, one] : found) bars.push_back(std::move(one));
    return bars;
  }

  // Some programs draw all bars as wide as each other, in whole pixels, and gaps of two widths.
  // Some printers paint every pixel that a bar touches, so that most bars touch the next one.
  std::optional<EvenBars> FindWholeBars() const {
    constexpr int kMostWidth = 6;
    constexpr double kLeastPitch = 1.9;
    constexpr size_t kFewestRuns = 4;
    std::vector<Run> runs;
    for (int x = first_; x < first_ + std::ssize(ink_); ++x) {
      if (!IsDark(x, y_)) continue;
      if (runs.empty() || runs.back().end < x) runs.push_back({x, x});
      ++runs.back().end;
    }
    if (runs.size() < kFewestRuns) return std::nullopt;
    for (int width = kMostWidth; width > 0; --width) {
      const std::vector<int> bars = Divide(runs, width);
      const int count = static_cast<int>(bars.size());
      if (!IsPostalLength(bars.size()) || !AreEven(bars) || !AreApart(bars, width)) continue;
      const double pitch = (bars.back() - bars.front()) / (count - 1.0);
      if (pitch < kLeastPitch) return std::nullopt;
      return EvenBars{.count = count,
                      .first = 1.0 * bars.front(),
                      .width = 1.0 * width,
                      .pitch = pitch,
                      .contrast = sum_ / (1.0 * count * width),
                      .places = bars};
    }
    return std::nullopt;
  }

  struct Run {
    int first, end;
  };
  // Where bars of that width begin. None where they don't fill the runs.
  static std::vector<int> Divide(const std::vector<Run>& runs, int width) {
    std::vector<int> bars;
    for (const Run& run : runs) {
      if ((run.end - run.first) % width != 0) return {};
      for (int x = run.first; x < run.end; x += width) bars.push_back(x);
    }
    return bars;
  }

  static bool AreEven(const std::vector<int>& bars) {
    const double pitch = (bars.back() - bars.front()) / (static_cast<double>(bars.size()) - 1);
    // A pixel by rounding, and a little where a file tells places with few digits.
    constexpr double kMostAside = 1.3;
    double place = bars.front();
    return std::ranges::all_of(bars, [&](int bar) {
      const bool isNear = std::abs(bar - place) <= kMostAside;
      place += pitch;
      return isNear;
    });
  }

  // Whether each ends at one height: above and below others are as wide, not two of them together.
  bool AreApart(const std::vector<int>& bars, int width) const {
    for (const int sign : {-1, 1}) {
      for (int i = 1; i < kFarthest; ++i) {
        const int y = y_ + sign * i;
        bool isPaper = true;
        for (const int bar : bars) {
          const bool isDark = IsDark(bar, y);
          isPaper &= !isDark;
          for (int x = bar + 1; x < bar + width; ++x) {
            if (IsDark(x, y) != isDark) return false;
          }
        }
        if (isPaper) break;
      }
    }
    return true;
  }

  // So many bars over the whole line, which begins and ends with one. How much of its outer pixels
  // these cover tells where, and all ink together how black they are.
  EvenBars Spread(int count) const {
    const auto pixels = static_cast<double>(ink_.size());
    const double parts = 2 * count - 1;
    EvenBars bars{.count = count, .width = (pixels - 1) / parts};
    for (int round = 0; round < 2; ++round) {
      bars.contrast = sum_ / (count * bars.width);
      const double left = std::min(ink_.front() / bars.contrast, 1.0);
      const double right = std::min(ink_.back() / bars.contrast, 1.0);
      bars.first = first_ + 1 - left;
      bars.width = (pixels - 2 + left + right) / parts;
    }
    bars.pitch = 2 * bars.width;
    return bars;
  }

  // At least `most` where it is soon seen to be more.
  double ErrorOf(const EvenBars& bars, double most) const {
    constexpr double kFirst = 1;  // may be as much at once
    const double scale = 1 / bars.contrast, mean = most / static_cast<double>(ink_.size());
    double error = 0, before = 0;
    for (size_t i = 0; i < ink_.size(); ++i) {
      const double behind = bars.InkBefore(first_ + static_cast<double>(i) + 1);
      const double rest = ink_[i] * scale - (behind - before);
      error += rest * rest;
      if (error > kFirst + mean * static_cast<double>(i)) return most;
      before = behind;
    }
    return error;
  }

  // How far a bar goes on from the middle of the line, upwards with -1, downwards with 1.
  double Reach(const EvenBars& bars, int bar, int sign) const {
    constexpr double kLeastShare = 0.1;
    const double begin = bars.BeginOf(bar);
    double reach = 0.5;
    for (int row = 1; row < kFarthest; ++row) {
      double ink = 0;
      for (int x = static_cast<int>(begin); x < begin + bars.width; ++x) {
        ink += InkAt(x, y_ + sign * row);
      }
      const double share = ink / (bars.contrast * bars.width);
      if (share < kLeastShare) break;
      reach += std::min(share, 1.0);
    }
    return reach;
  }

  const UprightView& view_;
  const int y_;
  const int paper_;
  const bool isEven_;  // the paper beside the bars
  int first_ = 0;
  std::vector<int> ink_;  // from the first pixel on; none where no even paper is beside it
  int sum_ = 0;
};

// Whether only short bars are as dark as that part of a line: they are low, and end in paper or
// among longer ones.
bool IsLow(const BitImage& dark, int line, int first, int end) {
  constexpr int kHighest = 14;
  for (const int sign : {-1, 1}) {
    int other = line + sign;
    while (other >= 0 && other < dark.Height() && !HasPaper(dark.Row(other), first, end)) {
      if (std::abs(other - line) == kHighest) return false;
      other += sign;
    }
  }
  return true;
}

// Those of codes are at most six times as long as the next one is away. Even grey seems to be bars
// of any length.
bool IsShort(const WalkedBar& bar) { return bar.foot - bar.top < 8; }

// Gives false once `visit` did.
bool VisitRows(const UprightView& view, const BitImage& dark, bool isUpsideDown,
               const std::function<bool(const std::vector<WalkedBar>&)>& visit) {
  bool goesOn = true;
  for (int line = 0; line < dark.Height() && goesOn; ++line) {
    const int y = isUpsideDown ? dark.Height() - 1 - line : line;
    ForEachStretch(dark.Row(line), dark.Words(), [&](int first, int end) {
      if (!goesOn) return;
      // Bars without a light pixel between them are grey. Black lines are part of letters and
      // forms.
      const auto isBlack = [&] {
        return 4 * view.At((first + end) / 2, y, 0) < view.At(first - kPaper, y, 255);
      };
      if (!HasLight(dark.Row(line), first, end) && isBlack()) return;
      if (!IsLow(dark, line, first, end)) return;
      const Paper paper(view, y, first, end);
      if (!paper.IsNearlyEven()) return;
      const LineOfBars pixels(view, y, first, end, paper);
      const std::vector<EvenBars> found = pixels.Find();
      if (found.empty() || !pixels.IsDarkest()) return;
      for (const EvenBars& bars : found) {
        const std::vector<WalkedBar> walked = pixels.Measure(bars);
        if (goesOn && std::ranges::all_of(walked, IsShort)) goesOn = visit(walked);
      }
    });
  }
  return goesOn;
}

// Whether there is paper on a good part of the picture, as there is around codes. Dark photographs
// are full of what might be fine bars.
bool ShowsPaper(const BitImage& dark) {
  constexpr double kMostDark = 0.6;  // by sharp; pictures of codes have up to 0.45
  constexpr int kStep = 4;           // rows
  int64_t pixels = 0, rows = 0;
  for (int y = 0; y < dark.Height(); y += kStep, ++rows) {
    for (int word = 0; word < dark.Words(); ++word) pixels += std::popcount(dark.Row(y)[word]);
  }
  return static_cast<double>(pixels) <= kMostDark * static_cast<double>(rows * dark.Width());
}

}  // namespace

void VisitDrawnRows(const ImageView& view, const GrayImage& ink,
                    const std::function<bool(const std::vector<WalkedBar>&)>& visit) {
  if (ink.IsEmpty() || !view.MayBeDrawn()) return;
  const BitImage dark(ink, 255);
  if (!ShowsPaper(dark)) return;
  if (!VisitRows(UprightView(view.Image(), false), dark, false, visit)) return;
  VisitRows(UprightView(view.Image(), true), dark.Columns(), true, visit);
}

}  // namespace korvo::scanner
