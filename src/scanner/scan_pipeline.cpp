#include "scanner/scan_pipeline.h"

#include <algorithm>
#include <string>

#include "common/errors.h"
#include "scanner/context/failures.h"
#include "scanner/context/read_types.h"
#include "scanner/linear/linear_result_refiner.h"
#include "scanner/preprocessing_stages.h"

namespace korvo::scanner {

ScanPipeline::ScanPipeline(const ScanSettings& settings, std::span<const Recognizer> recognizers) {
  const bool full = settings.pipelineKind == PipelineKind::Full;
  if (full && settings.reduceColors) preparation_.push_back(ColorReduceStage::Process);
  preparation_.push_back(PixelReaderStage::Process);
  if (full && settings.medianFilter) preparation_.push_back(MedianFilterStage::Process);

  for (const Recognizer& recognizer : recognizers) {
    if (recognizer.fullScanOnly && !full) continue;
    if (Contains(recognizer.types, settings.readTypes)) recognition_.push_back(recognizer);
  }
  if (recognition_.empty()) {
    throw NotSupportedException("Reading " + std::string(NameOf(settings.readTypes)) +
                                " is not supported.");
  }
}

void ScanPipeline::Process(ScanContext& context) const {
  for (const ScanStage stage : preparation_) stage(context);
  Failures failures;
  for (const Recognizer& recognizer : recognition_) {
    if (context.IsTimedOut()) break;
    const size_t known = context.Results().size();
    failures.Guard([&] { recognizer.process(context); });
    if (recognizer.covers) context.CoverResults(known);
  }
  if (context.Results().empty()) failures.Rethrow();
  LinearResultRefiner::Process(context);
  // Callers get linear symbols first, in whatever order it was quickest to look for them.
  std::stable_partition(
      context.Results().begin(), context.Results().end(),
      [](const DecodeResult& result) { return ReadTypeMask::IsLinear(result.readType); });
}

}  // namespace korvo::scanner
