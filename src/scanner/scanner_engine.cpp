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

bool IsReadTypeMask(BarCodeReadType types) {
  constexpr BarCodeReadType kAll = BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR;
  return types != BarCodeReadType{} && (types | kAll) == kAll;
}

drawing::Bitmap Load(Stream& stream) {
  drawing::Bitmap bitmap = drawing::Bitmap::FromStream(stream);
  if (bitmap.IsFallback()) throw ArgumentException("The image is damaged and cannot be read.");
  return bitmap;
}

drawing::Bitmap Load(const std::string& path) {
  std::error_code error;
  if (path.empty() || !std::filesystem::exists(path, error)) {
    throw ArgumentException("There is no file '" + path + "'.");
  }
  FileStream file(path, FileAccess::Read);
  return Load(file);
}

ScanImage ToScanImage(drawing::Bitmap bitmap) {
  const float horizontal = bitmap.GetHorizontalResolution();
  const float vertical = bitmap.GetVerticalResolution();
  return {std::move(bitmap.Pixels()), horizontal, vertical};
}

ScanSettings SettingsFor(BarCodeReadType types) {
  ScanSettings settings;
  if (IsReadTypeMask(types)) settings.readTypes = types;
  return settings;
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
    : ScannerEngine(Load(stream), types) {}

ScannerEngine::ScannerEngine(drawing::Bitmap bitmap, BarCodeReadType types)
    : isCut_(bitmap.Pixels().IsCut()),
      context_(ToScanImage(std::move(bitmap)), SettingsFor(types)) {}

std::vector<ScanResultRecord> ScannerEngine::Run() {
  ScanPipeline(context_.Settings()).Process(context_);
  const DecodeResultList results = std::move(context_.Results());
  context_.Results().clear();
  if (results.empty() && isCut_) {
    throw ArgumentException(
        "The image is damaged: a part is missing, and the rest shows no barcode.");
  }
  return {results.begin(), results.end()};
}

}  // namespace korvo::scanner
