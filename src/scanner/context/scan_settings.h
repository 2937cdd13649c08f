#pragma once

#include <cstdint>

#include "symbology/types.h"

namespace korvo::scanner {

enum class PipelineKind : int32_t {
  Full = 0,
  Fast = 1,        // without the linear and Aztec readers
  LinearFree = 2,  // the same; the QR Code reader tells them apart
};

// What becomes of Australia Post's customer information field.
enum class PostalCustomerMode : int32_t { Characters = 0, Digits = 1, Bars = 2 };

// What a scan is asked for. The defaults are those of every public scan.
struct ScanSettings {
  BarCodeReadType readTypes = BarCodeReadType::AllSupportedTypes;
  PipelineKind pipelineKind = PipelineKind::Full;
  int timeoutMs = 0;  // 0 or less: none
  PostalCustomerMode postalCustomerMode = PostalCustomerMode::Bars;
  bool suppressFnc1Prefix = false;  // drop function characters instead of marking them
};

}  // namespace korvo::scanner
