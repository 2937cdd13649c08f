#include "scanner/linear/linear_result_refiner.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/imaging/oriented_box.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;
using ReadTypeMask::NeedsTwoD;

// Symbologies with the same bars.
constexpr BarCodeReadType kFamilies[] = {
    EAN8 | EAN13 | UPCA | UPCE | ISBN | ISSN | ISMN,
    Code39Standard | Code39Extended | PZN | VIN,
    Code93Standard | Code93Extended,
    Code128 | GS1Code128 | EAN14 | SCC14 | SSCC18 | SwissPostParcel | AustralianPosteParcel,
    Interleaved2of5 | ITF14 | ITF6 | ItalianPost25 | DeutschePostIdentcode | DeutschePostLeitcode |
        OPC,
    DatabarOmniDirectional | DatabarTruncated,
};

struct Preference {
  BarCodeReadType less, more;
};

// The more special reading tells more.
constexpr Preference kPreferences[] = {
    {EAN8, UPCA | EAN13},
    {Code39Standard | Code39Extended, VIN},
    {ItalianPost25, Interleaved2of5 | ITF14},
    {Interleaved2of5, ITF6 | ITF14},
    {GS1Code128, EAN14 | SCC14 | SSCC18},
    {Code128, GS1Code128 | EAN14 | SCC14 | SSCC18 | SwissPostParcel | AustralianPosteParcel},
    {MSI, Code39Standard | Code39Extended},
};

// Few bars and no check character: texts and patterns look like them.
constexpr BarCodeReadType kWeak = Code11 | Standard2of5 | Matrix2of5 | IATA2of5 | MSI | RM4SCC;

constexpr double kLeastHeight = 4;  // of bars, in pixels

bool IsOneDimensional(const DecodeResult& result) {
  return ReadTypeMask::IsLinear(result.readType) || ReadTypeMask::IsPostal(result.readType);
}

Point Centre(const DecodeResult& result) {
  double x = 0, y = 0;
  for (const Point p : result.points) x += p.x, y += p.y;
  const double count = static_cast<double>(result.points.size());
  return {ToInt(x / count), ToInt(y / count)};
}

bool HasArea(const DecodeResult& result) { return result.points.size() == 4; }

// Whether the middle of one result lies in the other.
bool AreInOnePlace(const DecodeResult& a, const DecodeResult& b) {
  return HasArea(a) && HasArea(b) &&
         (PolygonMath::PointInPolygon(Centre(a), b.points) ||
          PolygonMath::PointInPolygon(Centre(b), a.points));
}

// Across the bars.
double WidthOf(const std::vector<Point>& corners) {
  return Geometry::Distance(corners[0], corners[1]);
}
double WidthOf(const DecodeResult& result) { return WidthOf(result.points); }
double HeightOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[3]);
}

// Whether `b` is the better one of two readings of the same bars.
bool IsBetterReading(const DecodeResult& a, const DecodeResult& b) {
  if (a.VoteCount() != b.VoteCount()) return a.VoteCount() < b.VoteCount();
  if (a.confidence != b.confidence) return a.confidence < b.confidence;
  return a.Text().size() < b.Text().size();
}

// Whether `b` stays of two linear or postal results in one place.
bool SecondWins(const DecodeResult& a, const DecodeResult& b) {
  if (a.readType == b.readType) return IsBetterReading(a, b);
  if (a.readType == Supplement || b.readType == Supplement) return a.readType == Supplement;
  // Who reads only some of the bars is mistaken.
  if (WidthOf(a) < 0.8 * WidthOf(b)) return true;
  if (WidthOf(b) < 0.8 * WidthOf(a)) return false;
  if (RefinerTypeRules::PreferSecond(a, b)) return true;
  if (RefinerTypeRules::PreferSecond(b, a)) return false;
  if (!RefinerTypeRules::IsRelatedPair(a.readType, b.readType)) return IsBetterReading(a, b);
  return a.Text().size() < b.Text().size();
}

// Whether an add-on begins where such a symbol ends, across a quiet zone.
bool IsBehind(const DecodeResult& addOn, const DecodeResult& symbol) {
  constexpr double kWidestGap = 0.4;  // as a part of the symbol
  if (!HasArea(addOn) || !HasArea(symbol)) return false;
  const auto side = [](Point a, Point b) { return PointD{(a.x + b.x) / 2.0, (a.y + b.y) / 2.0}; };
  const PointD begin = side(symbol.points[0], symbol.points[3]);
  const PointD end = side(symbol.points[1], symbol.points[2]);
  const PointD next = side(addOn.points[0], addOn.points[3]);
  const PointD along{end.x - begin.x, end.y - begin.y}, gap{next.x - end.x, next.y - end.y};
  const double square = along.x * along.x + along.y * along.y;
  const double way = along.x * gap.x + along.y * gap.y;
  const double aside = std::abs(along.x * gap.y - along.y * gap.x);
  return way > 0 && way < kWidestGap * square && aside < HeightOf(symbol) * std::sqrt(square);
}

// A few bars anywhere look like an add-on. True ones stand behind the symbol that they add to.
void DropOrphanSupplements(DecodeResultList& results, BarCodeReadType asked) {
  constexpr BarCodeReadType kCarriers =
      EAN8 | EAN13 | UPCA | UPCE | ISBN | ISSN | ISMN | Standard2of5 | Interleaved2of5;
  if (asked == Supplement) return;
  const DecodeResultList all = results;
  std::erase_if(results, [&](const DecodeResult& r) {
    return r.readType == Supplement && std::ranges::none_of(all, [&](const DecodeResult& symbol) {
             return Contains(symbol.readType, kCarriers) && IsBehind(r, symbol);
           });
  });
}

// What stands around the bars of a result.
class Surroundings {
 public:
  Surroundings(const GrayImage& image, const DecodeResult& result)
      : image_(image),
        corners_(result.points),
        greys_(std::clamp(ToInt(WidthOf(result)), 2, 1000)),
        edge_(3 / std::max(WidthOf(result), 1.0)) {
    const auto [dark, light] = Greys(0.5, 0, 1);
    middle_ = (dark + light) / 2;
    hasContrast_ = light - dark >= kLeastContrast * 256;
  }

  // Whether nothing dark stands beside the bars, for so many times their width. Light may change
  // along them: what is dark, the bars next to it tell.
  bool IsLightBeside(double width, double down = 0.5) {
    constexpr double kNext = 0.12;
    const auto middle = [](const auto& greys) { return (greys.min + greys.max) / 2; };
    return hasContrast_ && Greys(down, -width, -edge_).min > middle(Greys(0.5, 0, kNext)) &&
           Greys(down, 1 + edge_, 1 + width).min > middle(Greys(0.5, 1 - kNext, 1));
  }
  // Whether the image shows so much on both sides.
  bool Shows(double width) const {
    const auto shows = [&](PointD p) { return image_.Contains({ToInt(p.x), ToInt(p.y)}); };
    return shows(At(0.5, -width)) && shows(At(0.5, 1 + width));
  }
  // Whether other bars stand in line with these, not farther away than some times their width, and
  // belong to none of the results. One on each side may be a frame; not always are both clear.
  bool HasUnreadBars(double width, const DecodeResultList& results, bool mayHaveFrame) const {
    const int before = CountUnreadBars(-width, -edge_, results);
    const int behind = CountUnreadBars(1 + edge_, 1 + width, results);
    return std::max(before, behind) > (mayHaveFrame ? 1 : 0);
  }
  // Whether so many bars run all the way down: those of a grid do not.
  bool HasBarsEverywhere(size_t bars) {
    constexpr int kHeights = 30, kMostOthers = 1;
    int others = 0;
    for (int i = 0; i < kHeights; ++i) {
      Greys((i + 1.0) / (kHeights + 1), -edge_, 1 + edge_);
      size_t count = 0;
      bool wasDark = false;
      for (const int32_t grey : greys_) {
        const bool isDark = grey < middle_;
        count += isDark && !wasDark;
        wasDark = isDark;
      }
      others += count != bars;
    }
    return others <= kMostOthers;
  }
  // Whether nothing dark stands where the bars end.
  bool IsLightBeyond() {
    constexpr double kParts[] = {0.08, 0.16, 0.24};  // of the bars' height
    return std::ranges::all_of(kParts, [&](double part) {
      return Greys(-part, 0, 1).min > middle_ && Greys(1 + part, 0, 1).min > middle_;
    });
  }

 private:
  static constexpr int kLeastContrast = 40;

  // A place so far down the bars and across them, as parts of the whole.
  PointD At(double down, double across) const {
    const auto between = [&](int a, int b, int c, int d) {
      const double first = a + across * (b - a), last = d + across * (c - d);
      return first + down * (last - first);
    };
    return {between(corners_[0].x, corners_[1].x, corners_[2].x, corners_[3].x),
            between(corners_[0].y, corners_[1].y, corners_[2].y, corners_[3].y)};
  }
  // The darkest and the lightest on the way.
  std::ranges::min_max_result<int32_t> Greys(double down, double from, double to) {
    std::ranges::fill(greys_, 0);
    AddSamples(image_, At(down, from), At(down, to), greys_);
    return std::ranges::minmax(greys_);
  }

  // Some readers leave out the outermost bars.
  bool IsInside(const DecodeResultList& results, double across) const {
    constexpr double kTolerance = 0.05;
    return std::ranges::any_of(results, [&](const DecodeResult& result) {
      return std::ranges::any_of(std::array{-kTolerance, 0.0, kTolerance}, [&](double shift) {
        const PointD p = At(0.5, across + shift);
        return PolygonMath::PointInPolygon({ToInt(p.x), ToInt(p.y)}, result.points);
      });
    });
  }
  // The bars as high as these that belong to none of the results. Letters and dirt are not dark at
  // all these heights, frames and columns of a table also beyond them.
  int CountUnreadBars(double from, double to, const DecodeResultList& results) const {
    constexpr double kHeights[] = {0.25, 0.5, 0.75, -0.3, 1.3};
    constexpr int kWidestPart = 8;  // of the whole width
    const int width = std::clamp(ToInt(WidthOf(corners_)), 2, 1000);
    std::array<std::vector<int32_t>, 5> lines;
    for (size_t i = 0; i < lines.size(); ++i) {
      lines[i].assign(ToInt((to - from) * width) + 1, 0);
      AddSamples(image_, At(kHeights[i], from), At(kHeights[i], to), lines[i]);
    }
    int length = 0, bars = 0;
    for (size_t i = 0; i < lines[0].size(); ++i) {
      const auto isDark = [&](const auto& line) { return line[i] < middle_; };
      if (std::all_of(lines.begin(), lines.begin() + 3, isDark) &&
          std::none_of(lines.begin() + 3, lines.end(), isDark)) {
        ++length;
        continue;
      }
      const double middle = from + (i - (length + 1) / 2.0) / width;
      const bool isBar = length > 0 && length * kWidestPart <= width &&
                         std::none_of(lines.begin(), lines.end(), isDark);
      length = 0;
      bars += isBar && !IsInside(results, middle);
    }
    return bars;
  }

  const GrayImage& image_;
  const std::vector<Point>& corners_;
  std::vector<int32_t> greys_;
  double edge_;
  int32_t middle_ = 0;
  bool hasContrast_ = false;
};

// A few bars anywhere make a Pharmacode: true ones are seen by all lines across them, and nothing
// stands around them. Who asks for nothing else may cut the picture close to the quiet zones.
bool IsTruePharmacode(const GrayImage& image, const DecodeResult& result, BarCodeReadType asked) {
  constexpr int kFewestVotes = 3;
  constexpr double kLeastHeight = 0.15, kBeside = 0.3;  // as parts of the width
  const double width = WidthOf(result), height = HeightOf(result);
  if (result.VoteCount() < kFewestVotes || height < kLeastHeight * width) return false;
  Surroundings around(image, result);
  const size_t bars = (result.endRun - result.startRun) / 2 + 1;
  return (asked == Pharmacode || around.Shows(kBeside)) && around.HasBarsEverywhere(bars) &&
         around.IsLightBeside(std::max(kBeside, 0.75 * height / width)) && around.IsLightBeyond();
}

// Where no check character tells, or a weak one, part of a damaged symbol may look like a whole.
bool IsDoubtful(const GrayImage& image, const DecodeResult& result, const DecodeResultList& results,
                BarCodeReadType asked) {
  // Parts of these even begin and end like whole ones.
  constexpr BarCodeReadType kWeakGuards = Standard2of5 | Interleaved2of5 | Matrix2of5 |
                                          ItalianPost25 | IATA2of5 | ITF14 | ITF6 |
                                          DeutschePostIdentcode | DeutschePostLeitcode | OPC | MSI;
  constexpr BarCodeReadType kUnproved =
      kWeakGuards | Codabar | Code11 | Code39Standard | Code39Extended;
  if (!HasArea(result)) return false;
  if (result.readType == Pharmacode) return !IsTruePharmacode(image, result, asked);
  if (!Contains(result.readType, kUnproved)) return false;
  if (result.VoteCount() < 2) return true;
  // About the width of a narrow element, by the characters between them and the guards.
  const double modules = Contains(result.readType, Code39Standard | Code39Extended) ? 13 : 8;
  const double narrow = 1 / (modules * static_cast<double>(result.Text().size() + 1.5));
  Surroundings around(image, result);
  if (!around.IsLightBeside(5 * narrow)) return true;
  // A glare or a label may hide the middle of a symbol, or one end of most bars.
  constexpr double kWidestGap = 2.5;
  if (Contains(result.readType, Code39Standard | Code39Extended)) return false;
  const bool mayBeItf14 = Contains(result.readType, ITF14 | Interleaved2of5) &&
                          result.Text().size() + result.checkText.size() == 14;
  if (around.HasUnreadBars(kWidestGap, results, mayBeItf14)) return true;
  return Contains(result.readType, kWeakGuards) &&
         (!around.Shows(3.5 * narrow) || !around.IsLightBeside(5 * narrow, 0.15) ||
          !around.IsLightBeside(5 * narrow, 0.85));
}

void DropPharmacode(DecodeResultList& results, BarCodeReadType asked) {
  const auto isPharmacode = [](const auto& r) { return r.readType == Pharmacode; };
  if (results.size() < 2) return;
  if (asked == AllSupportedTypes || !std::ranges::all_of(results, isPharmacode)) {
    std::erase_if(results, isPharmacode);
  }
}

void MergeIntersecting(DecodeResultList& results) {
  std::vector<bool> lost(results.size());
  for (size_t i = 0; i < results.size(); ++i) {
    for (size_t j = i + 1; j < results.size() && !lost[i]; ++j) {
      const DecodeResult &a = results[i], &b = results[j];
      if (lost[j] || !AreInOnePlace(a, b)) continue;
      if (IsOneDimensional(a) && IsOneDimensional(b)) {
        lost[SecondWins(a, b) ? i : j] = true;
      } else if (IsOneDimensional(a) || IsOneDimensional(b)) {
        // The modules of a matrix or stacked symbol look like bars.
        lost[IsOneDimensional(a) ? i : j] = true;
      }
    }
  }
  size_t index = 0;
  std::erase_if(results, [&](const DecodeResult&) { return lost[index++]; });
}

void DropImplausible(DecodeResultList& results) {
  const bool alone = results.size() < 2;
  std::erase_if(results, [&](const DecodeResult& r) {
    if (!IsOneDimensional(r)) return false;
    const Text& text = r.Text();
    if (text.empty()) return true;
    if (HasArea(r) && ReadTypeMask::IsLinear(r.readType) && HeightOf(r) < kLeastHeight) return true;
    if (r.readType == Code11 && !alone && HasArea(r) && WidthOf(r) < 7.0 * text.size()) return true;
    if (r.readType == MSI && r.checkText.empty() && r.confidence < 80) return true;
    if (text.size() > 2) return false;
    const bool isWeak = Contains(r.readType, kWeak);
    return alone ? isWeak && r.confidence < 90 : isWeak || r.confidence < 75;
  });
}

}  // namespace

bool RefinerTypeRules::IsRelatedPair(BarCodeReadType a, BarCodeReadType b) {
  return std::ranges::any_of(kFamilies, [&](BarCodeReadType family) {
    return Contains(a, family) && Contains(b, family);
  });
}

bool RefinerTypeRules::PreferSecond(const DecodeResult& a, const DecodeResult& b) {
  const bool isPostal = ReadTypeMask::IsPostal(a.readType);
  if (isPostal && ReadTypeMask::IsPostal(b.readType)) return a.Text().size() < b.Text().size();
  if (isPostal) return true;
  // UPC-A is an EAN-13 that begins with 0.
  if (a.readType == EAN13 && b.readType == UPCA) return a.Text() == u"0" + b.Text();
  return std::ranges::any_of(kPreferences, [&](const Preference& preference) {
    return Contains(a.readType, preference.less) && Contains(b.readType, preference.more);
  });
}

void LinearResultRefiner::Process(ScanContext& context) {
  DecodeResultList& results = context.Results();
  DropOrphanSupplements(results, context.ReadTypeMask());
  const DecodeResultList all = results;
  std::erase_if(results, [&](const DecodeResult& r) {
    return IsDoubtful(context.Gray(), r, all, context.ReadTypeMask());
  });
  DropPharmacode(results, context.ReadTypeMask());
  MergeIntersecting(results);
  DropImplausible(results);
}

}  // namespace korvo::scanner
