/*
 * Decides what goes into a Data Matrix symbol before DataMatrixEcc200Encoder draws it. The
 * constructor settles the size once, and both renderers send their text through EncodeText, which
 * applies it. Plain text becomes bytes unless it reads as GS1 data; text in brackets is checked
 * and joined first.
 */
#include "generator/matrix/data_matrix_renderer.h"

#include <algorithm>

#include "common/errors.h"
#include "generator/byte_text.h"
#include "generator/matrix/data_matrix_encoder.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

constexpr char16_t kTypedFnc1 = u'\u00E8';

// Nothing for a text that is no GS1 data.
Text ReadGs1Data(const Text& text) {
  const auto isAscii = [](char16_t c) { return c < 0x80 || c == kTypedFnc1; };
  if (!std::ranges::all_of(text, isAscii)) return {};
  Text data = symbology::WithFnc1(text, u"]d2");
  // A lone "è", or one before a letter, is not taken for FNC1. In "è10AB" it is, and so is each
  // further one.
  if (text.size() > 1 && text[0] == kTypedFnc1 && symbology::IsDigit(text[1])) {
    std::ranges::replace(data, kTypedFnc1, symbology::kFnc1);
  }
  return data.starts_with(symbology::kFnc1) ? data : Text();
}

}  // namespace

DataMatrixRenderer::DataMatrixRenderer(const GeneratorSettings& settings)
    : MatrixRenderer(settings) {
  const int rows = settings.rowCount, columns = settings.columnCount;
  // Leaves askedSize_ null, so that the encoder chooses. A single zero is looked up like any other
  // size.
  if (rows == 0 && columns == 0) return;
  askedSize_ = symbology::DataMatrixSizeTable::Find(rows, columns);
  if (askedSize_) return;
  throw BarcodeException("Data Matrix has no symbol of " + std::to_string(rows) + " rows and " +
                         std::to_string(columns) + " columns.");
}

std::string DataMatrixRenderer::Encode(const Text& text) {
  const Text gs1Data = ReadGs1Data(text);
  return EncodeText(gs1Data.empty() ? ToLatin1OrUtf8(text) : gs1Data);
}

std::string DataMatrixRenderer::EncodeText(TextView text) const {
  return DataMatrixEcc200Encoder::Encode(text, askedSize_);
}

std::string Gs1DataMatrixRenderer::Encode(const Text& text) {
  const auto elements = symbology::SplitGs1Elements(text);
  for (const auto& [identifier, data] : elements) {
    // Both parts must be there before the elements are checked against the identifiers and joined.
    if (!identifier.empty() && !data.empty()) continue;
    throw BarcodeException("\"" + ToUtf8(identifier + data) +
                           "\" is not an application identifier in brackets with data behind it.");
  }
  symbology::CheckGs1Elements(elements);
  // The leading FNC1 marks the symbol as GS1 data.
  return EncodeText(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

}  // namespace korvo::generator
