#pragma once

#include <optional>
#include <vector>

#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/read_type_result_groups.h"
#include "scanner/linear/reader_registry.h"

namespace korvo::scanner {

// Reads places of an image on strips across their bars.
class StripScanner {
 public:
  // What the readers report goes to `groups`.
  StripScanner(ScanContext& context, const ReaderSet& readers, ReadTypeResultGroups& groups)
      : context_(context),
        readers_(readers),
        eanReaders_(ReaderRegistry::CreateReaderSet(context.ReadTypeMask(), Bars::EanUpc)),
        moduleReaders_(ReaderRegistry::CreateReaderSet(context.ReadTypeMask(), Bars::Modules)),
        narrowAndWideReaders_(
            ReaderRegistry::CreateReaderSet(context.ReadTypeMask(), Bars::NarrowAndWide)),
        groups_(groups) {}

  // Results carry `number` as their line's. Returns whether a symbol was read for certain.
  bool Scan(const BarPlace& place, int number);
  // Looks harder where Scan() left bars unread. It takes long, and what was read by then tells much
  // about what lies around it. Returns the same.
  bool ScanRest();

 private:
  using Symbols = ReadTypeResultGroups::Symbols;
  using Fault = RegionScanLine::Fault;
  // How a strip is read.
  struct Look {
    const ReaderSet& readers;
    double leastContrast;                       // see RegionScanLine
    std::optional<Fault> mends = std::nullopt;  // see RegionScanLine::Mend()
    bool weighsBars = false;                    // see RegionScanLine::WeighBars()
    bool isForBlurred = false;                  // see ScanLine::IsBlurred()
  };

  // Begins with few strips and adds more between those that read different symbols, or none. Few
  // are enough where there are but few bars.
  bool ScanClosely(const BarPlace& place, int number, bool hasManyBars = true);
  // Whether symbols that were read cover its middle from one side to the other.
  bool IsRead(const BarPlace& place) const;
  // Where no symbol was read yet, if another one may lie there.
  std::vector<BarPlace> UnreadParts(const BarPlace& place) const;
  bool ScanUnreadParts(const BarPlace& place, int number);
  // For places that take more than a look at their runs, if bars are there at all.
  bool ScanHard(const BarPlace& place, int number);
  // Whether so many of these looks were in vain that the next will be, too.
  bool HasLookedEnough() const;
  // Whether that showed nothing where the same bars were looked at.
  bool WasVain(const BarPlace& place) const;
  // For bars that stand close to other things: without these.
  bool ScanCores(const BarPlace& place, int number);
  // For scratches, dead dots of a printer, and dust on a scanner.
  bool ScanDamaged(const BarPlace& place, int number);
  bool ScanThirds(const BarPlace& place, int number, std::optional<Fault> mends);
  // For bars that run into each other, by their ink where they still have edges, and then by
  // drawing them. That takes long, so that one family follows the other.
  bool ScanAllBlurred(const BarPlace& place, int number);
  // Gives up after so many strips that show nothing.
  bool ScanBlurred(const BarPlace& place, int number, Look look, size_t mostVain);
  // See ScanLine::mayHaveFewBars.
  bool MayHaveFewBars(const BarPlace& place) const;
  // Whether the bars go on for a while, other than those of letters, stacked and matrix symbols.
  bool HasLongBars(const BarPlace& place) const;
  // Whether lines across the bars that are so far from each other look alike somewhere.
  bool HasBars(const BarPlace& place, double length, double likeness) const;
  // Which symbols the strip reads that begins at `along` and is `height` high.
  Symbols ScanStrip(const BarPlace& place, double along, double height, int number,
                    const Look& look);
  // The line from both of its ends, which leaves it turned.
  Symbols ReadBothWays(ScanLine& line, const Look& look);

  struct Scanned {
    BarPlace place;
    int number;
  };

  ScanContext& context_;
  const ReaderSet& readers_;
  const ReaderSet eanReaders_, moduleReaders_, narrowAndWideReaders_;
  ReadTypeResultGroups& groups_;
  std::vector<Scanned> scanned_;
  std::vector<BarPlace> vainPlaces_;
  int placesRead_ = 0, lines_ = 0, vainLooks_ = 0;
};

}  // namespace korvo::scanner
