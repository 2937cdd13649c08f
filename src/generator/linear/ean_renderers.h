#pragma once

#include <utility>
#include <vector>

#include "generator/symbology_renderer.h"

// EAN and UPC (ISO/IEC 15420), and the book, serial and music numbers in EAN-13.
namespace korvo::generator {

class EanUpcRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  // Digits that stand together below their bars; `left` and `width` count modules. A group without
  // a width stands beside the symbol, to the left of it at module 0, else to the right.
  struct DigitGroup {
    int length, left, width;
  };
  virtual std::vector<DigitGroup> GetDigitGroups() const = 0;

  Text ValidateData(const Text& text) const override { return FitGtin(text); }

  // The digits in their groups. Below the symbol, the bars that belong to none reach down between
  // them. Where a group does not fit into its place, the text is drawn like any other.
  void DrawText(SymbolCanvas& canvas, int top) override;

  // The number with its check digit, which becomes the display text.
  Text CompleteNumber(const Text& digits);

 private:
  std::pair<int, int> GetRoom(const DigitGroup& group) const;
};

struct Publication;

class Ean13Renderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  // The twelve digits of a book, a serial or music, whose own number people type, too.
  Text FitPublication(const Publication& kind, TextView text) const;
  std::string Encode(const Text& text) override;
  std::vector<DigitGroup> GetDigitGroups() const override {
    return {{1, 0, 0}, {6, 3, 42}, {6, 50, 42}};
  }
};

class Ean8Renderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  std::string Encode(const Text& text) override;
  std::vector<DigitGroup> GetDigitGroups() const override { return {{4, 3, 28}, {4, 36, 28}}; }
};

class UpcaRenderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  std::string Encode(const Text& text) override;
  std::vector<DigitGroup> GetDigitGroups() const override {
    return {{1, 0, 0}, {5, 10, 35}, {5, 50, 35}, {1, 95, 0}};
  }
};

// Number system 0 only. Eight digits are a whole number, with number system and check digit.
class UpceRenderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
  std::vector<DigitGroup> GetDigitGroups() const override {
    return {{1, 0, 0}, {6, 3, 42}, {1, 51, 0}};
  }
};

class IsbnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

class IssnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

class IsmnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

}  // namespace korvo::generator
