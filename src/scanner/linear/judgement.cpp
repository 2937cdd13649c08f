#include "scanner/linear/judgement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

#include "common/numbers.h"
#include "scanner/context/read_types.h"
#include "scanner/context/result_places.h"
#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/matching/whole_line.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/pharmacode_reader.h"
#include "scanner/linear/surroundings.h"

namespace korvo::scanner {
namespace {

// What is asked of every text. Confidence is how much its bars look like a symbol's, of 100: where
// a single line read it, where it has more control characters than noise should make, and where it
// has no more than two characters, which more is asked of where letters look like such symbols.
constexpr float kLeastOfLine = 65, kLeastOfNoisy = 85;
constexpr float kLeastOfTwo = 75, kLeastOfLikelyTwo = 90;
constexpr int kMostControls = 2;

// What is asked of a text that no check character proves, and more of a short one: parts of other
// symbols read as such. Few lines are enough for that where all bars are clear.
constexpr int kFewestLines = 2, kFewestOfShort = 5, kFewestOfClearShort = 3;
constexpr float kLeastConfidence = 77, kLeastOfShort = 90;  // by sheets
// Words, and what a printer left of squares, read as such texts where bars are no higher.
constexpr size_t kMostOfPieces = 2;

// What the picture may show around its bars. The ink of a stroke that may hide a bar or a space,
// and of dust, without which the bars must read the same. In narrow elements, like all that follow.
constexpr double kLeastStroke = 0.4, kLeastDust = 0.05;  // by sharp
// How wide elements are on average, at most.
constexpr double kWidestElement = 4.5;  // by sharp
// What the picture must show beside bars that may be part of a symbol, and how far from them its
// other parts may be when something hides the middle.
constexpr double kLeastShown = 3.5, kWidestGap = 60;  // by false_readings
constexpr int kFewestBars = 2;                        // one may be the line of a table

// Where that leaves a doubt, so many lines are laid across the bars once more, from their upper end
// to the lower one, and so many must read the same.
constexpr int kRereadings = 8, kFewestRereadings = 7;

// What is asked of symbols of few bars, besides their Clearance, where a scan asks for other types,
// too. Words on a page are low: how high the bars must be, as a part of the page.
constexpr double kLeastOfPage = 1 / 70.0;
// In pixels. Finer spaces are grey between their edges.
constexpr double kClearSpace = 2;
// Letters are no higher, in narrow bars.
constexpr double kHighestLetter = 14.5;

bool IsOfFewBars(const DecodeResult& result) {
  return ReaderRegistry::TraitsOf(result.readType).isOfFewBars;
}

int BarsOf(const DecodeResult& result) { return (result.endRun - result.startRun) / 2 + 1; }

// As letters are, and squares.
bool IsLow(const DecodeResult& result) {
  return HeightOf(result) <= kHighestLetter * result.module;
}

// Of the lines across some bars, how many read the same text again, and how many another one that
// is as long.
struct Rereading {
  int same = 0, others = 0;
};

// Reads one line in several ways, until one of them gives the text again.
class LineReader {
 public:
  explicit LineReader(const DecodeResult& result)
      : reader_(ReaderRegistry::CreateReaderSet(result.readType)), text_(result.Text()) {}

  bool Reads(ScanLine& line) {
    for (const DecodeResult& found : reader_.DecodeLine(line)) {
      if (found.Text() == text_) return true;
      readsOther_ |= found.Text().size() == text_.size();
    }
    return false;
  }
  // Begins the next line.
  void Count(bool isSame, Rereading& all) {
    all.same += isSame;
    all.others += !isSame && readsOther_;
    readsOther_ = false;
  }

 private:
  const ReaderSet reader_;
  const Text& text_;
  bool readsOther_ = false;
};

const ReaderSet& ReadersOfFewBars() {
  static const ReaderSet readers =
      ReaderRegistry::CreateReaderSet(BarCodeReadType::AllSupportedTypes, Bars::Few);
  return readers;
}

// Reads lines across the bars, from their upper end to the lower one. Of few bars, the dots of a
// dithered page and a grid beside them may leave nothing to read on a line that shows the same as
// all others: where some read them, that counts, too.
Rereading ReadAgain(ScanContext& context, const DecodeResult& result, const Surroundings& around,
                    double margin) {
  constexpr int kFewestRead = 2;
  Rereading lines;
  int alike = 0;
  LineReader reader(result);
  // Those of few bars that are fine may make another symbol.
  constexpr double kClearElement = 4;  // in pixels
  const bool hasClearEdges =
      !IsOfFewBars(result) || WidthOf(result) > kClearElement * 2 * BarsOf(result);
  // Beside wide bars narrow ones look like dust, which may be all that tells a symbol of few. Its
  // spaces are as wide as each other.
  const auto fault = IsOfFewBars(result) ? ScanLine::Fault::Slits : ScanLine::Fault::Specks;
  // Corners may be a pixel off, and lines across the ends of low bars then miss one of them.
  constexpr double kCorner = 1;
  const double end = kCorner / std::max(HeightOf(result), 4 * kCorner);
  const auto down = [&](double line) { return end + (1 - 2 * end) * line / kRereadings; };
  for (int i = 0; i < kRereadings; ++i) {
    const auto strip = around.StripAcross(down(i + 0.25), down(i + 0.75), margin);
    RegionScanLine line(context, strip);
    line.lineNumber = 0;
    bool isSame = reader.Reads(line);
    // Where bars lean, greys of several pixels at their edges seem to be bars, too.
    const bool areAskew = 2 * line.NarrowestRun() < ScanLine::kPartsOfPixel;
    if (!isSame && line.IsDrawn() && (hasClearEdges || areAskew)) {
      line.MeasureEdges();
      isSame = reader.Reads(line);
    }
    if (!isSame) {
      RegionScanLine clean(context, strip);
      clean.lineNumber = 0;
      clean.MeasureEdges();
      isSame = clean.Mend(fault) && reader.Reads(clean);
    }
    if (!isSame && line.IsFine()) {
      line.WeighBars();
      isSame = reader.Reads(line);
    }
    reader.Count(isSame, lines);
    alike += !isSame && IsOfFewBars(result) && ReadersOfFewBars().DecodeLine(line).empty() &&
             around.ShowsSameBars(i / double{kRereadings}, (i + 1) / double{kRereadings});
  }
  if (lines.same >= kFewestRead) lines.same += alike;
  return lines;
}

const ReaderSet& AllReaders() {
  static const ReaderSet readers =
      ReaderRegistry::CreateReaderSet(BarCodeReadType::AllSupportedTypes);
  return readers;
}

// Stripes that are all alike read as the same character again and again.
bool IsOfStripes(const DecodeResult& result) {
  constexpr size_t kFewest = 4;  // characters; by false_readings nothing
  const Text& text = result.Text();
  return text.size() >= kFewest && text.find_first_not_of(text[0]) == Text::npos;
}

// Whether these bars are pieces of a higher one of another symbol, which light lines cross as
// needles print them: then a line along them reads that symbol, from `first` to `last` of their
// width. Guarded by the crossed pictures of versus.
bool ArePieces(ScanContext& context, const DecodeResult& result, double first, double last) {
  DecodeResult lying = result;
  std::ranges::rotate(lying.points, lying.points.begin() + 3);
  const GrayImage& image = context.Gray();
  RegionScanLine line(
      context, Surroundings(image, lying).StripAcross(first, last, image.Width() + image.Height()));
  line.lineNumber = 0;
  const auto holdsThem = [&](DecodeResult& other) {
    if (IsOfFewBars(other)) return false;
    line.Locate(other);
    const PointD begin = ToDouble(other.points[0]), along = ToDouble(other.points[1]) - begin;
    const double way = Dot(MiddleOf(result) - begin, along);
    return way > 0 && way < Dot(along, along);
  };
  for (int way = 0; way < 2; ++way, line.Turn()) {
    DecodeResultList found = AllReaders().DecodeLine(line);
    if (std::ranges::any_of(found, holdsThem)) return true;
  }
  return false;
}

// The strokes of "ill", combs, grilles and hatching are all alike, but hardly ever half as wide as
// the spaces between or one and a half times, as those of a Pharmacode.
const char* DoubtAboutAlikeBars(ScanContext& context, const DecodeResult& result,
                                const Surroundings& around, double quietZone) {
  constexpr float kNarrow = 0.5f, kWide = 1.5f, kMostOff = 0.05f;
  RegionScanLine line(context, around.StripAcross(0.3, 0.7, quietZone));
  line.lineNumber = 0;
  const auto width = PharmacodeReader::WidthOfAlikeBars(line, result.Text());
  if (!width) return nullptr;
  if (IsLow(result)) return "a word looks like that";
  const float off = std::min(std::abs(*width / kNarrow - 1), std::abs(*width / kWide - 1));
  return off > kMostOff ? "lines that are all alike look like that" : nullptr;
}

// A few bars anywhere make such a symbol: true ones are seen by all lines across them, and nothing
// stands around them. Who asks for nothing else may cut the picture close to the quiet zones. Why
// these are none; null where they may be one.
const char* DoubtAboutFewBars(ScanContext& context, const DecodeResult& result,
                              const Clearance& clearance) {
  const double height = HeightOf(result), quietZone = clearance.quietZone * result.module;
  if (height < clearance.leastHeight * result.module) return "its few bars are too low";
  if (height > clearance.mostHeight * result.module) return "its few bars are too high";
  const Surroundings around(context.Gray(), result);
  if (!around.HasBarsEverywhere(BarsOf(result))) return "its few bars are not there all the way";
  if (!around.HasEnds()) return "its few bars go on";
  if (result.module >= kClearSpace && !around.StandOnPaper(quietZone)) {
    return "its few bars don't stand on paper";
  }
  // Three bars are everywhere.
  const int lines = ReadAgain(context, result, around, quietZone).same;
  if (lines < (BarsOf(result) > 3 ? kFewestRereadings : kRereadings)) {
    return "some lines don't read its few bars so";
  }
  const double bar = result.module / WidthOf(result);
  if (ArePieces(context, result, bar / 4, bar * 3 / 4)) {
    return "its few bars are pieces of another symbol's";
  }
  if (context.ReadTypeMask() == result.readType) return nullptr;
  if (!around.Shows(clearance.atBorder * result.module)) {
    return "its few bars stand at the picture's border";
  }
  const int page = std::max(context.Gray().Width(), context.Gray().Height());
  if (height < kLeastOfPage * page) return "its few bars are as low as words on such a page";
  return result.readType == BarCodeReadType::Pharmacode
             ? DoubtAboutAlikeBars(context, result, around, quietZone)
             : nullptr;
}

// All lines across its bars. At first there may have been few because their place was one of much
// else.
Rereading ReadAgain(ScanContext& context, const DecodeResult& result) {
  // More than the quiet zones that any of them asks for.
  constexpr double kModules = 12, kPartOfWidth = 0.12;
  const double margin = std::max(kModules * result.module, kPartOfWidth * WidthOf(result));
  return ReadAgain(context, result, {context.Gray(), result}, margin);
}

int CountLines(ScanContext& context, const DecodeResult& result) {
  return ReadAgain(context, result).same;
}

// The upper half of its bars and the lower one. Single lines may be too noisy to read.
Rereading ReadHalves(ScanContext& context, const DecodeResult& result) {
  Rereading halves;
  LineReader reader(result);
  for (const double from : {0.0, 0.5}) {
    WholeLine half(context, result.points, from, from + 0.5);
    half.lineNumber = 0;
    reader.Count(half.IsReadInAnyWay([&] { return reader.Reads(half); }), halves);
  }
  return halves;
}

// Why the lines across its bars don't bear out a text that no check character proves.
const char* DoubtAboutLines(ScanContext& context, const DecodeResult& result) {
  // In pixels. The greys of letters have finer bars in some lines.
  constexpr float kClearModule = 0.7f;  // by camera
  const bool isFine = result.module < kClearModule, isClear = !isFine && IsClearlyRead(result);
  if (isClear && result.VoteCount() >= kFewestOfShort) return nullptr;
  const Rereading lines = ReadAgain(context, result);
  if (lines.same >= kFewestRereadings || (isClear && lines.same > lines.others)) return nullptr;
  const Rereading halves = ReadHalves(context, result);
  // Dots and noise make one digit of another.
  if (lines.same <= lines.others && lines.others + halves.others > lines.same + halves.same) {
    return "more lines read something else";
  }
  return isClear || (!isFine && halves.same == 2) ? nullptr : "too few lines read it";
}

// Whether some reader finds a symbol beside the bars, whatever the scan asks for. Few bars are only
// one beside others of their kind, with both quiet zones between.
bool HasSymbolBeside(ScanContext& context, const DecodeResult& result, const Surroundings& around,
                     bool isBefore) {
  constexpr double kHeight = 0.2, kFarthest = 20;  // in heights and widths of the bars
  RegionScanLine line(context, around.StripBeside(isBefore, kHeight, kFarthest));
  line.lineNumber = 0;
  const auto explains = [&](const DecodeResult& other) {
    if (!IsOfFewBars(other)) return true;
    const auto& clearance = ReaderRegistry::TraitsOf(other.readType).clearance;
    if (other.readType != result.readType || !clearance) return false;
    constexpr float kBeforeLine = 4;  // pixels of paper that the strip leaves out beside the bars
    const int last = static_cast<int>(line.GetRuns().size()) - 1;
    // The line of a table may stand between. More bars there would still be unexplained.
    constexpr int kBehindLine = 3;
    if ((isBefore ? last - other.endRun : other.startRun) > kBehindLine) return false;
    const float gap =
        isBefore ? line.WidthOf(other.endRun + 1, last) : line.WidthOf(0, other.startRun - 1);
    return gap + kBeforeLine >= clearance->quietZone * other.module;
  };
  const auto isExplained = [&] {
    if (std::ranges::any_of(AllReaders().DecodeLine(line), explains)) return true;
    line.Turn();
    return std::ranges::any_of(AllReaders().DecodeLine(line), explains);
  };
  if (isExplained()) return true;
  line.MeasureEdges();
  return isExplained() || (line.Mend(ScanLine::Fault::Specks) && isExplained());
}

// Whether other bars beside these may belong to the same symbol, whose middle is hidden.
bool MayBePart(ScanContext& context, const DecodeResult& result, const Surroundings& around) {
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  const double shown =
      traits.clearance ? std::min(traits.clearance->atBorder, kLeastShown) : kLeastShown;
  if (traits.textOfPart > 0 && !around.Shows(shown * result.module)) return true;
  if (result.Text().size() > traits.textOfPart) return false;
  const auto [before, behind] = around.CountBarsBeside(kWidestGap * result.module);
  return (before >= kFewestBars && !HasSymbolBeside(context, result, around, true)) ||
         (behind >= kFewestBars && !HasSymbolBeside(context, result, around, false));
}

// Whether a UPC-E may be the left half of an EAN-13, which has the same patterns where the number
// begins with 1. The other half stands right behind it, or a little farther away than printed.
bool MayBeLeftHalf(ScanContext& context, const DecodeResult& result) {
  constexpr double kRightBehind = 6;  // modules, less than a quiet zone
  constexpr double kBehind = 14;      // modules, of which an add-on shows fewer bars
  constexpr int kFewestRuns = 6;
  if (!result.Text().starts_with(u'1')) return false;
  const Surroundings around(context.Gray(), result);
  if (around.IsDarkBehind(kRightBehind * result.module)) return true;
  RegionScanLine line(context, around.StripAcross(0.3, 0.5, kBehind * result.module));
  line.lineNumber = 0;
  const DecodeResultList found = ReaderRegistry::CreateReaderSet(result.readType).DecodeLine(line);
  return std::ranges::any_of(found, [&](const DecodeResult& same) {
    return std::ssize(line.GetRuns()) - same.endRun > kFewestRuns;
  });
}

// Whether every second run, from one to another, is as wide as the narrow ones or as the wide ones.
bool AreOfTwoWidths(const ScanLine& line, int first, int last) {
  constexpr float kMostOff = 0.35f;  // of what parts wide from narrow
  std::vector<float> widths;
  for (int run = first; run <= last; run += 2) widths.push_back(line.WidthOf(run, run));
  const auto [narrowest, widest] = std::ranges::minmax(widths);
  const auto wide = std::ranges::partition(
      widths, [middle = (narrowest + widest) / 2](float width) { return width <= middle; });
  const auto meanOf = [](auto from, auto to) {
    return std::accumulate(from, to, 0.0f) / static_cast<float>(std::max<ptrdiff_t>(to - from, 1));
  };
  const float narrowMean = meanOf(widths.begin(), wide.begin());
  const float wideMean = meanOf(wide.begin(), widths.end());
  return std::ranges::all_of(widths, [&](float width) {
    const float off = std::min(std::abs(width - narrowMean), std::abs(width - wideMean));
    return off <= kMostOff * (wideMean - narrowMean);
  });
}

// Whether a stroke along the bars, which all lines cross, can have changed none of them: where it
// makes a narrow bar wide that is no character, and one that it widens a little is seen.
bool IsReadDespiteStroke(ScanContext& context, const DecodeResult& result,
                         const Surroundings& around) {
  if (!ReaderRegistry::TraitsOf(result.readType).isSelfChecking) return false;
  constexpr double kQuietZone = 12;  // narrow bars, more than any of them asks for
  RegionScanLine line(context, around.StripAcross(0.2, 0.8, kQuietZone * result.module));
  line.lineNumber = 0;
  const DecodeResultList found = ReaderRegistry::CreateReaderSet(result.readType).DecodeLine(line);
  const auto same = std::ranges::find(found, result.Text(), &DecodeResult::Text);
  return same != found.end() && AreOfTwoWidths(line, same->startRun, same->endRun) &&
         AreOfTwoWidths(line, same->startRun + 1, same->endRun - 1);
}

// What the picture shows that may hide a part of the symbol; null where it is whole.
const char* DoubtAboutWhole(ScanContext& context, const DecodeResult& result) {
  // Quiet zones are measured in narrow elements: dust is none.
  const int elements = result.endRun - result.startRun + 1;
  if (WidthOf(result) > kWidestElement * result.module * elements) return "its bars are too few";
  const Surroundings around(context.Gray(), result);
  // The dot of a letter shows only above it.
  if (result.Text().size() < 2 && !around.HasBarsEverywhere(BarsOf(result))) {
    return "its bars are not there all the way";
  }
  const double stroke = around.WidestStroke(kLeastDust * result.module) / result.module;
  if (stroke >= kLeastStroke && !IsReadDespiteStroke(context, result, around))
    return "a stroke runs along its bars and may hide one";
  if (stroke >= kLeastDust && 2 * CountLines(context, result) < kRereadings) {
    return "dust runs along its bars, and few lines read them so";
  }
  if (!around.IsPaperBeside(5 * result.module)) return "something darker than paper is beside it";
  constexpr double kEnd = 8;  // modules
  if (!IsOfFewBars(result) && (result.module >= kClearSpace || context.IsSecondLook()) &&
      around.FadeAway(kEnd * result.module)) {
    return "its bars fade, and some may be gone";
  }
  return MayBePart(context, result, around) ? "bars beside it may belong to it" : nullptr;
}

// Why a text is not worth telling, wherever it stands; null where it is.
const char* DoubtAbout(const DecodeResult& result) {
  if (!ReadTypeMask::IsOneDimensional(result.readType)) return nullptr;
  const Text& text = result.Text();
  if (text.empty()) return "it says nothing";
  const bool isLinear = ReadTypeMask::IsLinear(result.readType);
  if (isLinear && HasArea(result) && HeightOf(result) < kLeastBarHeight) {
    return "its bars are too low";
  }
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  if (isLinear && result.VoteCount() < 2) {
    const bool isNoisy =
        std::ranges::count_if(text, [](char16_t c) { return c < ' '; }) > kMostControls;
    if (traits.isAddOn || result.confidence < (isNoisy ? kLeastOfNoisy : kLeastOfLine)) {
      return "only one line read it, and not clearly";
    }
  }
  if (text.size() > 2) return nullptr;
  const bool isLikely = !isLinear || traits.isEverywhere;
  const bool isClear = result.confidence >= (isLikely ? kLeastOfLikelyTwo : kLeastOfTwo);
  return isClear ? nullptr : "it is short, and not clearly read";
}

// Whether an add-on begins where such a symbol ends, across a quiet zone.
bool IsBehind(const DecodeResult& addOn, const DecodeResult& symbol) {
  if (!HasArea(addOn) || !HasArea(symbol)) return false;
  const auto side = [](Point a, Point b) { return PointD{(a.x + b.x) / 2.0, (a.y + b.y) / 2.0}; };
  const PointD begin = side(symbol.points[0], symbol.points[3]);
  const PointD end = side(symbol.points[1], symbol.points[2]);
  const PointD next = side(addOn.points[0], addOn.points[3]);
  const PointD along{end.x - begin.x, end.y - begin.y}, gap{next.x - end.x, next.y - end.y};
  const double square = along.x * along.x + along.y * along.y;
  const double way = along.x * gap.x + along.y * gap.y;
  const double aside = std::abs(along.x * gap.y - along.y * gap.x);
  return way > 0 && way < 0.4 * square && aside < HeightOf(symbol) * std::sqrt(square);
}

// A few bars anywhere look like an add-on. True ones stand behind the symbol that they add to, and
// are told after it.
void SettleAddOns(ScanContext& context) {
  DecodeResultList& results = context.Results();
  if (ReaderRegistry::TraitsOf(context.ReadTypeMask()).isAddOn) return;
  DropWithReason(context, results, [&](DecodeResult& addOn) -> const char* {
    if (!ReaderRegistry::TraitsOf(addOn.readType).isAddOn) return nullptr;
    const auto symbol = std::ranges::find_if(results, [&](const DecodeResult& other) {
      return ReaderRegistry::TraitsOf(other.readType).hasAddOns && IsBehind(addOn, other);
    });
    if (symbol == results.end()) return "no symbol stands before it that it may add to";
    addOn.lineNumber = symbol->lineNumber;
    return nullptr;
  });
}

}  // namespace

bool IsConfirmed(const DecodeResult& result) {
  return result.VoteCount() > 1 || !result.checkText.empty();
}

bool IsSure(const DecodeResult& result) { return !IsOfFewBars(result) && IsConfirmed(result); }

bool IsShort(const DecodeResult& result) {
  return result.Text().size() <= ReaderRegistry::TraitsOf(result.readType).shortText;
}

bool IsClearlyRead(const DecodeResult& result) {
  const int lines = result.VoteCount();
  if (!IsShort(result)) return lines >= kFewestLines;
  return lines >= (result.confidence >= 95.0f ? kFewestOfClearShort : kFewestOfShort);
}

void DropDoubtful(ScanContext& context, DecodeResultList& results) {
  const ResultMap map(results);
  // The same bars often read as several types of a family, about which the picture says the same.
  std::vector<std::optional<const char*>> doubts(results.size());
  const auto areSame = [&](size_t i, size_t k) {
    const BarCodeReadType a = results[i].readType, b = results[k].readType;
    return results[i].points == results[k].points && ReaderRegistry::AreRelated(a, b) &&
           ReaderRegistry::TraitsOf(a).textOfPart == ReaderRegistry::TraitsOf(b).textOfPart;
  };
  const auto doubtAboutWhole = [&](size_t i) {
    for (const size_t k : map.Near(results[i], 0)) {
      if (doubts[k] && areSame(i, k)) return *doubts[k];
    }
    doubts[i] = DoubtAboutWhole(context, results[i]);
    return *doubts[i];
  };
  DropWithReason(context, results, [&](DecodeResult& result) -> const char* {
    const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
    if (!HasArea(result)) return nullptr;
    // The symbol beside it may have been enough for the scan.
    if (traits.isAddOn && result.VoteCount() < kFewestLines &&
        CountLines(context, result) >= kFewestRereadings) {
      result.AddVote(result.Text());
    }
    if (traits.clearance) {
      const char* doubt = DoubtAboutFewBars(context, result, *traits.clearance);
      return doubt ? doubt : DoubtAboutWhole(context, result);
    }
    if (IsOfStripes(result) &&
        (CountLines(context, result) < kFewestRereadings || ArePieces(context, result, 0.1, 0.9))) {
      return "stripes look like that";
    }
    if (result.readType == BarCodeReadType::UPCE && MayBeLeftHalf(context, result)) {
      return "the left half of an EAN-13 looks like that";
    }
    if (traits.isProved) {
      const bool isDoubtful =
          result.VoteCount() < kFewestLines && HeightOf(result) < traits.lowest * WidthOf(result);
      return isDoubtful && CountLines(context, result) < kFewestLines ? "only one line read it"
                                                                      : nullptr;
    }
    // In pixels. An even grey seems to have bars in each.
    constexpr float kLeastModule = 0.5f;  // by camera
    if (result.module < kLeastModule) return "nobody sees bars that are so narrow";
    if (const char* doubt = DoubtAboutLines(context, result)) return doubt;
    if (result.module < 1 && result.VoteCount() <= kFewestLines &&
        CountLines(context, result) < kFewestLines) {
      return "greys of letters look like that to some lines";
    }
    if (traits.isEverywhere && IsLow(result) && result.Text().size() <= kMostOfPieces) {
      return "words and torn squares look like that";
    }
    if (result.confidence < (IsShort(result) ? kLeastOfShort : kLeastConfidence)) {
      return "its bars look too little like the symbology's";
    }
    return doubtAboutWhole(&result - results.data());
  });
}

void DropUnlikely(ScanContext& context) {
  DropWithReason(context, context.Results(), DoubtAbout);
  SettleAddOns(context);
}

}  // namespace korvo::scanner
