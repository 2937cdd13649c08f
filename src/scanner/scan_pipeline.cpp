#include "scanner/scan_pipeline.h"

#include <string>

#include "common/errors.h"
#include "scanner/failures.h"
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
    if (Contains(recognizer.types, settings.readTypes)) recognition_.push_back(recognizer.process);
  }
  if (recognition_.empty()) {
    throw NotSupportedException("Reading " + std::string(NameOf(settings.readTypes)) +
                                " is not supported.");
  }
}

void ScanPipeline::Process(ScanContext& context) const {
  for (const ScanStage stage : preparation_) stage(context);
  Failures failures;
  for (const ScanStage stage : recognition_) {
    if (context.IsTimedOut()) break;
    failures.Guard([&] { stage(context); });
  }
  if (context.Results().empty()) failures.Rethrow();
  LinearResultRefiner::Process(context);
}

}  // namespace korvo::scanner
