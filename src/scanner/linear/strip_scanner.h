#pragma once

#include <vector>

#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/linear/looks.h"
#include "scanner/linear/read_type_result_groups.h"

namespace korvo::scanner {

// Reads places of an image on strips across their bars.
class StripScanner {
 public:
  // What the readers report goes to `groups`.
  StripScanner(ScanContext& context, const ReaderSet& readers, ReadTypeResultGroups& groups)
      : context_(context),
        groups_(groups),
        plain_{readers},
        ofFewBars_(ReaderRegistry::CreateReaderSet(context.ReadTypeMask(), Bars::Few)),
        plan_(PlanLooks(context.ReadTypeMask())) {}

  // Results carry `number` as their line's. Returns whether a symbol was read for certain.
  bool Scan(const BarPlace& place, int number);
  // Looks harder where Scan() left bars unread. It takes long, and what was read by then tells much
  // about what lies around it. Returns the same.
  bool ScanRest();

 private:
  using Symbols = ReadTypeResultGroups::Symbols;

  // Begins with few strips and adds more between those that read different symbols, or none. Few
  // are enough where there are but few bars.
  bool ScanClosely(const BarPlace& place, int number, bool hasManyBars = true);
  // Whether so many rounds of strips that read nothing are enough.
  bool IsVain(const BarPlace& place, int rounds, bool hasManyBars) const;
  bool ScanUnreadParts(const BarPlace& place, int number);
  // Follows the bars there to their ends and reads the mean of all lines across them: a few alone
  // may be too noisy, or leave low bars that lean.
  bool ScanWhole(const BarPlace& place, int number);
  // Gives the places one look of the plan after the other, until one reads a symbol.
  bool ScanHard(std::vector<BarPlace> places, int number);
  bool Take(const Look& look, const BarPlace& place, int number);
  // Whether a strip read a symbol for certain. What that cost is forgiven: a page may be full of
  // them.
  bool HasRead(const Symbols& symbols) const;

  // Whether a symbol that was read covers the bars there, `across` being a part of the width.
  bool IsReadAt(const BarPlace& place, double across) const;
  // The same from one side to the other.
  bool IsRead(const BarPlace& place) const;
  // Where no symbol was read yet, if another one may lie there.
  std::vector<BarPlace> UnreadParts(const BarPlace& place) const;
  std::vector<BarPlace> FindCores(const BarPlace& place) const;
  // Whether a hard look showed nothing where the same bars were looked at.
  bool WasVain(const BarPlace& place) const;
  // Whether a few bars may be a whole symbol. Letters have some, too, and so have all other
  // symbols.
  bool MayHaveFewBars(const BarPlace& place) const;
  // Whether it is a line of a frame or a table: those beside it may make it look like a symbol.
  bool IsLine(const BarPlace& place) const;
  bool Shows(const BarPlace& place, Evidence evidence) const;
  bool HasLongBars(const BarPlace& place) const;
  // Whether lines across the bars that are so far from each other look alike somewhere.
  bool HasBars(const BarPlace& place, double length, double likeness) const;

  // Which symbols a strip reads. Where the place may be a line of text, only symbols of few bars
  // are sought between letters.
  Symbols ScanStrip(const BarPlace& bars, int number, const Look& look, double leastContrast,
                    bool mayBeLetters = false);
  // Where there are letters, or nothing: only symbols of few bars may be between them.
  Symbols ReadFewBars(RegionScanLine& line);
  // The line from both of its ends, which leaves it turned.
  Symbols ReadBothWays(ScanLine& line, const Look& look);

  struct Scanned {
    BarPlace place;
    int number;
  };

  ScanContext& context_;
  ReadTypeResultGroups& groups_;
  const Look plain_;
  const ReaderSet ofFewBars_;
  const std::vector<Look> plan_;
  std::vector<Scanned> scanned_;
  std::vector<BarPlace> vainPlaces_;
  int stripsOfBars_ = 0;  // see RegionScanLine::HasManyBars()
  int placesRead_ = 0, lines_ = 0, followedInVain_ = 0;
};

}  // namespace korvo::scanner
