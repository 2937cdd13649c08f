#pragma once

#include "scanner/context/read_types.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/locating/linear_region_locator.h"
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
        eanReaders_(ReaderRegistry::CreateReaderSet(context.ReadTypeMask() & kEanTypes)),
        moduleReaders_(ReaderRegistry::CreateReaderSet(context.ReadTypeMask() & kModuleTypes)),
        narrowAndWideReaders_(
            ReaderRegistry::CreateReaderSet(context.ReadTypeMask() & ReadTypeMask::kNarrowAndWide)),
        groups_(groups) {}

  // Results carry `number` as their line's. Returns whether a symbol was read for certain.
  bool Scan(const BarPlace& place, int number);

 private:
  // Blurred symbols are sought family by family, first those that are quick to try. Not those of
  // few bars and without a check: blur makes them of anything.
  static constexpr BarCodeReadType kEanTypes =
      ReadTypeMask::EAN13 | ReadTypeMask::EAN8 | ReadTypeMask::UPCA | ReadTypeMask::UPCE |
      ReadTypeMask::ISBN | ReadTypeMask::ISSN | ReadTypeMask::ISMN | ReadTypeMask::Supplement;
  static constexpr BarCodeReadType kModuleTypes = ReadTypeMask::Without(
      ReadTypeMask::kLinear, kEanTypes | ReadTypeMask::kNarrowAndWide | ReadTypeMask::Pharmacode |
                                 ReadTypeMask::PatchCode | ReadTypeMask::Code16K);

  using Symbols = ReadTypeResultGroups::Symbols;
  // How a strip is read.
  struct Look {
    const ReaderSet& readers;
    double leastContrast;       // see RegionScanLine
    bool mendsBars = false;     // see RegionScanLine::MendBars()
    bool isForBlurred = false;  // see ScanLine::IsBlurred()
  };

  // Begins with few strips and adds more between those that read different symbols, or none.
  bool ScanClosely(const BarPlace& place, int number);
  // The widest part where no symbol was read yet.
  BarPlace UnreadPart(const BarPlace& place) const;
  // For places that take more than a look at their runs, if bars are there at all.
  bool ScanHard(const BarPlace& place, int number);
  // For scratches, and dead dots of a printer.
  bool ScanDamaged(const BarPlace& place, int number);
  bool ScanThirds(const BarPlace& place, int number, bool mendsBars);
  // For bars that run into each other. It takes long, so that one family follows the other.
  bool ScanAllBlurred(const BarPlace& place, int number);
  bool ScanBlurred(const BarPlace& place, int number, const ReaderSet& readers);
  // Whether the bars go on for a while, other than those of letters, stacked and matrix symbols.
  bool HasLongBars(const BarPlace& place) const;
  // Which symbols the strip reads that begins at `along` and is `height` high.
  Symbols ScanStrip(const BarPlace& place, double along, double height, int number,
                    const Look& look);

  ScanContext& context_;
  const ReaderSet& readers_;
  const ReaderSet eanReaders_, moduleReaders_, narrowAndWideReaders_;
  ReadTypeResultGroups& groups_;
  int lines_ = 0, vainLooks_ = 0;
};

}  // namespace korvo::scanner
