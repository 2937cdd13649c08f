#include "scanner/recognizers.h"

#include "scanner/context/read_types.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/matrix/aztec/aztec_recognizer.h"
#include "scanner/matrix/data_matrix/data_matrix_recognizer.h"
#include "scanner/matrix/qr/qr_recognizer.h"
#include "scanner/postal/postal_recognizer.h"
#include "scanner/stacked/stacked_recognizer.h"

namespace korvo::scanner {
namespace {

constexpr BarCodeReadType kStacked =
    ReadTypeMask::kStacked | BarCodeReadType::MicroPdf417 | BarCodeReadType::Code16K;

}  // namespace

std::span<const Recognizer> Recognizers() {
  // Symbols with an area are full of bars: who finds them first spares the others the trouble.
  static const Recognizer kRecognizers[] = {
      // Covers what it reads itself, to look beside it once more.
      {.types = ReadTypeMask::kQr, .process = QrRecognizer::Process, .leastCopy = 3'000},
      {.types = ReadTypeMask::kDataMatrix,
       .process = DataMatrixRecognizer::Process,
       .covers = true,
       .leastCopy = 3'000},
      {.types = BarCodeReadType::Aztec,
       .process = AztecRecognizer::Process,
       .covers = true,
       .leastCopy = 3'000},
      {.types = kStacked,
       .process = StackedRecognizer::Process,
       .covers = true,
       .leastCopy = 20'000},
      {.types = ReadTypeMask::kLinear, .process = LinearRecognizer::Process, .leastCopy = 20'000},
      // Looks beside what others read.
      {.types = ReadTypeMask::kPostal, .process = PostalRecognizer::Process, .leastCopy = 4'000},
      {.types = ReadTypeMask::kDataMatrix, .process = DataMatrixRecognizer::ProcessHard},
      {.types = ReadTypeMask::kQr, .process = QrRecognizer::ProcessHard},
      {.types = kStacked, .process = StackedRecognizer::ProcessHard, .leastCopy = 100'000},
      {.types = BarCodeReadType::Aztec, .process = AztecRecognizer::ProcessHard},
  };
  return kRecognizers;
}

}  // namespace korvo::scanner
