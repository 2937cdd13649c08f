#pragma once

#include "generator/matrix/matrix_renderer.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::generator {

// Data Matrix ECC 200 (ISO/IEC 16022): the smallest square symbol, or the size that rowCount and
// columnCount ask for. An ASCII text that begins with "]d2", as readers tell it, is GS1 data. So is
// one that begins with "è" and a digit; every "è" in it stands for FNC1.
class DataMatrixRenderer : public MatrixRenderer {
 public:
  // Throws BarcodeException for a size that Data Matrix does not have.
  explicit DataMatrixRenderer(const GeneratorSettings& settings);

 protected:
  std::string Encode(const Text& text) override;

  // `text` holds bytes, or ASCII characters and kFnc1.
  std::string EncodeText(TextView text) const;

 private:
  const symbology::DataMatrixSize* askedSize_ = nullptr;
};

// GS1 Data Matrix: "(01)04012345123456(10)ABC", checked against the application identifiers.
class Gs1DataMatrixRenderer : public DataMatrixRenderer {
 public:
  using DataMatrixRenderer::DataMatrixRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
