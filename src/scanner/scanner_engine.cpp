/*
 * Loads a picture in grey, sends it through the pipeline and copies the results into records. The
 * public constructors differ in where the picture comes from; both end in the private one, which
 * keeps whether it was cut and builds the context. Run works on that context and takes the results
 * out of it.
 */
#include "scanner/scanner_engine.h"

#include <algorithm>
#include <filesystem>

#include "common/errors.h"
#include "scanner/scan_pipeline.h"

namespace korvo::scanner {
namespace {

std::vector<uint8_t> BytesOf(const DecodeResult& result) {
  if (!result.rawData.empty()) return {result.rawData.begin(), result.rawData.end()};
  return {result.Text().begin(), result.Text().end()};
}

// A bit outside kAll would change it when or-ed in; one such bit refuses the whole value, as does
// having no bit.
bool IsReadTypeMask(BarCodeReadType types) {
  constexpr BarCodeReadType kAll = BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR;
  return types != BarCodeReadType{} && (types | kAll) == kAll;
}

raster::GrayPixels Load(const std::string& path) {
  // With an error code, exists() returns false instead of throwing where the path cannot be
  // examined, so that this ends in the same exception.
  std::error_code error;
  if (path.empty() || !std::filesystem::exists(path, error)) {
    throw ArgumentException("There is no file '" + path + "'.");
  }
  FileStream file(path, FileAccess::Read);
  return drawing::ImageLoader::ToGray(file);
}

// All of them where somebody asked for what is no type.
BarCodeReadType TypesFor(BarCodeReadType asked) {
  return IsReadTypeMask(asked) ? asked : BarCodeReadType::AllSupportedTypes;
}

}  // namespace

ScanResultRecord::ScanResultRecord(const DecodeResult& result)
    : text(result.Text()),
      checkText(result.checkText),
      corners(result.points),
      bytes(BytesOf(result)),
      readType(result.readType),
      confidence(result.confidence),
      angle(result.angle),
      voteCount(result.VoteCount()),
      macroFields(result.macroFields),
      appendFields(result.appendFields) {}

ScannerEngine::ScannerEngine(const std::string& path, BarCodeReadType types)
    : ScannerEngine(Load(path), types) {}

ScannerEngine::ScannerEngine(Stream& stream, BarCodeReadType types)
    : ScannerEngine(drawing::ImageLoader::ToGray(stream), types) {}

ScannerEngine::ScannerEngine(raster::GrayPixels picture, BarCodeReadType types)
    : isCut_(picture.isCut), context_(GrayImage(std::move(picture.values)), TypesFor(types)) {}

std::vector<ScanResultRecord> ScannerEngine::Run() {
  // A failure thrown here goes before the complaint about a damaged picture below.
  ScanPipeline(context_.ReadTypeMask()).Process(context_);
  const DecodeResultList results = std::move(context_.Results());
  // Leaves no old results for another call to add to.
  context_.Results().clear();
  if (results.empty() && isCut_) {
    throw ArgumentException(
        "The image is damaged: a part is missing, and the rest shows no barcode.");
  }
  return {results.begin(), results.end()};
}

}  // namespace korvo::scanner
