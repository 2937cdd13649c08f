#pragma once

#include <string>

#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/gray_picture.h"

namespace korvo::scanner {

// The texts that a reader of matrix symbols finds, one a line.
template <typename ReadAll>
std::string TextsOf(const peers::GrayPicture& picture, ReadAll&& readAll) {
  ScanContext context(GrayImage(picture.pixels, picture.width));
  std::string texts;
  for (const auto& symbol : readAll(context)) texts += ToUtf8(symbol.text.GetText()) + "\n";
  return texts;
}

// What the linear readers alone tell.
inline DecodeResultList ReadPicture(const peers::GrayPicture& picture, BarCodeReadType types) {
  ScanContext context(GrayImage(picture.pixels, picture.width), types);
  const Recognizer linearOnly[] = {{ReadTypeMask::kLinear, LinearRecognizer::Process}};
  ScanPipeline(context.ReadTypeMask(), linearOnly).Process(context);
  return context.Results();
}

// What is left of it at the end of a whole scan.
inline DecodeResultList ScanPicture(const peers::GrayPicture& picture,
                                    BarCodeReadType types = BarCodeReadType::AllSupportedTypes) {
  ScanContext context(GrayImage(picture.pixels, picture.width), types);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  return context.Results();
}

// One line for each result: type, text, and the check text behind a bar.
inline std::string Describe(const DecodeResultList& results) {
  std::string lines;
  for (const DecodeResult& result : results) {
    lines += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text()) + "|" +
             ToUtf8(result.checkText) + "\n";
  }
  return lines;
}

}  // namespace korvo::scanner
