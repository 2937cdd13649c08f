#pragma once

#include <span>
#include <vector>

#include "scanner/context/failures.h"
#include "scanner/context/scan_context.h"
#include "scanner/recognizers.h"

namespace korvo::scanner {

// The way of an image through a scan: to every recognizer whose types were asked for, and then to
// what settles their results.
class ScanPipeline {
 public:
  // Throws NotSupportedException where nobody reads the types.
  explicit ScanPipeline(BarCodeReadType types,
                        std::span<const Recognizer> recognizers = Recognizers());

  // Stops when the picture has cost enough; what was read until then stays. A recognizer that fails
  // does not stop the others: its failure is thrown when nothing was read at all.
  void Process(ScanContext& context) const;

 private:
  // Which readers look at an image: where they have seen it larger, some can find nothing new.
  enum class Readers { All, OfCopies };

  // Reads symbols of any size: readers see modules of up to some ten pixels, and larger ones in
  // copies of the page, each half as large as the one before.
  void RecognizeSizes(ScanContext& page, Failures& failures) const;
  void RecognizeCopies(ScanContext& page, Failures& failures) const;
  void Recognize(ScanContext& context, Failures& failures, Readers readers = Readers::All) const;
  // And settles the results.
  void RecognizePage(ScanContext& page, Failures& failures, Readers readers = Readers::All) const;
  // The same for a picture in black and white whose dots were greys: turned back into these, it
  // shows all but the finest symbols, which are then looked for among the dots.
  void RecognizeDots(ScanContext& page, Failures& failures) const;
  // Looks once more at what stands by itself on a page and was not read: as if it were alone.
  void RecognizeApart(ScanContext& page, Failures& failures) const;

  std::vector<Recognizer> recognition_;
};

}  // namespace korvo::scanner
