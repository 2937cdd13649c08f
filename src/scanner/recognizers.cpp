#include "scanner/recognizers.h"

#include "scanner/read_types.h"

namespace korvo::scanner {

std::span<const Recognizer> Recognizers() { return {}; }

}  // namespace korvo::scanner
