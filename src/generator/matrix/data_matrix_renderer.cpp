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

bool IsTypedGs1Data(TextView text) {
  return text.size() > 1 && text[0] == kTypedFnc1 && symbology::IsDigit(text[1]) &&
         std::ranges::all_of(text, [](char16_t c) { return c < 0x80 || c == kTypedFnc1; });
}

}  // namespace

DataMatrixRenderer::DataMatrixRenderer(const GeneratorSettings& settings)
    : MatrixRenderer(settings) {
  const int rows = settings.rowCount, columns = settings.columnCount;
  if (rows == 0 && columns == 0) return;
  askedSize_ = symbology::DataMatrixSizeTable::Find(rows, columns);
  if (askedSize_) return;
  throw BarcodeException("Data Matrix has no symbol of " + std::to_string(rows) + " rows and " +
                         std::to_string(columns) + " columns.");
}

std::string DataMatrixRenderer::Encode(const Text& text) {
  if (!IsTypedGs1Data(text)) return EncodeText(ToLatin1OrUtf8(text));
  Text data = text;
  std::ranges::replace(data, kTypedFnc1, symbology::kFnc1);
  return EncodeText(data);
}

std::string DataMatrixRenderer::EncodeText(TextView text) const {
  return DataMatrixEcc200Encoder::Encode(text, askedSize_);
}

std::string Gs1DataMatrixRenderer::Encode(const Text& text) {
  // Characters above 255 come here as two, which may look like ASCII.
  if (std::ranges::any_of(settings_.data, [](char16_t c) { return c >= 0x80; })) {
    throw BarcodeException("GS1 data holds ASCII characters only.");
  }
  const auto elements = symbology::SplitGs1Elements(text);
  for (const auto& [identifier, data] : elements) {
    if (!identifier.empty() && !data.empty()) continue;
    throw BarcodeException("\"" + ToUtf8(identifier + data) +
                           "\" is not an application identifier in brackets with data behind it.");
  }
  symbology::CheckGs1Elements(elements);
  return EncodeText(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

}  // namespace korvo::generator
