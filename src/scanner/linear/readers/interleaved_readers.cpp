#include "scanner/linear/readers/interleaved_readers.h"

#include "scanner/linear/matching/checked_report.h"
#include "scanner/linear/matching/linear_scan_engine.h"

namespace korvo::scanner {
namespace {

using symbology::kTwoOfFive;

constexpr uint16_t kStart = 256, kStop = 257;

// The line's symbols, their pairs turned into digits.
DecodeResultList Candidates(ScanLine& line, const TwoWidthSymbology& symbology) {
  DecodeResultList candidates = LinearScanEngine::Scan(line, symbology);
  for (DecodeResult& candidate : candidates) {
    candidate.storedText = Interleaved2of5Reader::PairsToDigits(candidate.storedText);
  }
  return candidates;
}

void ReadAll(ScanLine& line, BarCodeReadType type, CheckCharacter check) {
  for (DecodeResult& result : Candidates(line, Interleaved2of5Symbology::Instance())) {
    result.readType = type;
    ReportChecked(line, std::move(result), check);
  }
}

void ReadOfLength(ScanLine& line, BarCodeReadType type, size_t digits) {
  for (DecodeResult& result : Candidates(line, Interleaved2of5Symbology::Instance())) {
    if (result.storedText.size() == digits) {
      result.readType = type;
      ReportChecked(line, std::move(result), CheckCharacter::Required);
    } else {
      line.Report(std::move(result));
    }
  }
}

}  // namespace

const TwoWidthSymbology& Interleaved2of5Symbology::Instance() {
  static const TwoWidthSymbology symbology = [] {
    BarPatternList pairs;
    for (uint16_t pair = 0; pair < 100; ++pair) {
      pairs.push_back({symbology::Interleaved(kTwoOfFive[pair / 10], kTwoOfFive[pair % 10]), pair});
    }
    return TwoWidthSymbology(
        {.readType = BarCodeReadType::Interleaved2of5, .quietZoneRatio = 6, .maxWidthRatio = 3.2f},
        {{symbology::kInterleavedStart, kStart}}, {{symbology::kInterleavedStop, kStop}},
        std::move(pairs));
  }();
  return symbology;
}

const TwoWidthSymbology& Itf14Symbology::Instance() {
  static const TwoWidthSymbology symbology(BarCodeReadType::ITF14,
                                           Interleaved2of5Symbology::Instance());
  return symbology;
}

const TwoWidthSymbology& Itf6Symbology::Instance() {
  static const TwoWidthSymbology symbology(BarCodeReadType::ITF6,
                                           Interleaved2of5Symbology::Instance());
  return symbology;
}

Text Interleaved2of5Reader::PairsToDigits(TextView pairs) {
  Text digits;
  for (const char16_t pair : pairs) {
    digits += static_cast<char16_t>(u'0' + pair / 10);
    digits += static_cast<char16_t>(u'0' + pair % 10);
  }
  return digits;
}

void Interleaved2of5Reader::Read(ScanLine& line) {
  ReadAll(line, BarCodeReadType::Interleaved2of5, CheckCharacter::Optional);
}

void Itf14Reader::Read(ScanLine& line) {
  // One in ten of all other symbols ends in a digit that happens to be right.
  const bool anyLength = !Contains(line.Context().ReadTypeMask(), BarCodeReadType::Interleaved2of5);
  for (DecodeResult& result : Candidates(line, Itf14Symbology::Instance())) {
    if (!anyLength && result.storedText.size() != 14) continue;
    ReportChecked(line, std::move(result), CheckCharacter::Required);
  }
}

void Itf6Reader::Read(ScanLine& line) {
  for (DecodeResult& result : Candidates(line, Itf6Symbology::Instance())) {
    if (result.storedText.size() == 6) line.Report(std::move(result));
  }
}

void DeutschePostIdentcodeReader::Read(ScanLine& line) {
  ReadOfLength(line, BarCodeReadType::DeutschePostIdentcode, 12);
}

void DeutschePostLeitcodeReader::Read(ScanLine& line) {
  ReadOfLength(line, BarCodeReadType::DeutschePostLeitcode, 14);
}

void ItalianPost25Reader::Read(ScanLine& line) {
  ReadAll(line, BarCodeReadType::ItalianPost25, CheckCharacter::Optional);
}

void OpcReader::Read(ScanLine& line) {
  ReadAll(line, BarCodeReadType::OPC, CheckCharacter::Required);
}

}  // namespace korvo::scanner
