#include "scanner/recognizers.h"

#include "scanner/context/read_types.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/matrix/data_matrix/data_matrix_recognizer.h"
#include "scanner/matrix/qr/qr_recognizer.h"
#include "scanner/postal/postal_recognizer.h"

namespace korvo::scanner {
namespace {

// Matrix symbols are full of bars: who finds them first spares the others the trouble.
constexpr Recognizer kRecognizers[] = {
    {ReadTypeMask::kQr, QrRecognizer::Process},
    {ReadTypeMask::kDataMatrix, DataMatrixRecognizer::Process},
    {ReadTypeMask::kLinear, LinearRecognizer::Process, true},
    {ReadTypeMask::kPostal, PostalRecognizer::Process, true},  // looks beside what others read
};

}  // namespace

std::span<const Recognizer> Recognizers() { return kRecognizers; }

}  // namespace korvo::scanner
