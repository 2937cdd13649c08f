#pragma once

#include <cstdint>
#include <vector>

#include "generator/stacked/pdf417_data_encoder.h"
#include "generator/symbology_renderer.h"

namespace korvo::generator {

// PDF417 (ISO/IEC 15438), one column wide unless columnCount or xyRatio ask for more. In the text,
// "~A" to "~Z" are control characters, "~" and three digits any character up to 255, and "~~" is a
// tilde; byte mode takes it as it stands.
class Pdf417Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
  void ComputeBarHeightPixels() override;

  // Codewords that stand behind the data and its padding.
  virtual Pdf417Codewords BuildMacroControlBlock() const { return {}; }

 private:
  struct Grid {
    int rows, columns;
    int Size() const { return rows * columns; }
  };

  int ChooseLevel() const;
  Grid ChooseGrid(int codewords) const;
  Grid AskedGrid(int codewords) const;
  Pdf417Codewords BuildCodewords(const Pdf417Codewords& data, const Grid& grid, int level) const;
  std::string DrawRows(const Pdf417Codewords& codewords, const Grid& grid, int level) const;
};

// One of several symbols that make a file together: the data of macroFileIndex and
// macroSegmentIndex stands behind the text. A file index of -1 gives a symbol without it.
class MacroPdf417Renderer : public Pdf417Renderer {
 public:
  using Pdf417Renderer::Pdf417Renderer;

 protected:
  Pdf417Codewords BuildMacroControlBlock() const override;

  // Five digits in two codewords.
  static Pdf417Codewords EncodeNumber(int number);

 private:
  bool HasMacroBlock() const;
};

}  // namespace korvo::generator
