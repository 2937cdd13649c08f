#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "extras/text/cff_dict.h"

namespace korvo::text {

// A private dictionary with the subroutines that belong to it.
struct CffPrivate {
  CffDict dict;
  std::optional<CffIndex> subrs;

  size_t Size() const { return CffDictCodec::Encode(dict).size() + (subrs ? subrs->Size() : 0); }
};

// The CFF table of a font with PostScript outlines: everything that is needed to write it again
// with fewer glyphs. Outlines are kept as they are.
class CffFont {
 public:
  // Takes the whole table. Throws for one that is damaged.
  static std::unique_ptr<CffFont> Read(std::span<const uint8_t> table);
  virtual ~CffFont() = default;

  virtual bool IsCid() const = 0;
  int GlyphCount() const { return charStrings_.Count(); }
  // By glyph: the number of its name, or its character identifier where IsCid(). Empty where the
  // font uses a predefined set.
  const std::vector<uint16_t>& Charset() const { return charset_; }

  // Empties all glyphs but these, which must be sorted. Glyphs keep their numbers.
  void SubsetCharStrings(std::span<const int> glyphs);
  std::vector<uint8_t> ToBytes();

 protected:
  // Writes what stands behind the global subroutines, from the offset `start` on. The top
  // dictionary already has its final length.
  virtual void PrepareTopDict() = 0;
  virtual std::vector<uint8_t> WriteBody(uint32_t start) = 0;

  // What both kinds begin with; returns the offset behind it.
  uint32_t WriteCharset(std::vector<uint8_t>& out, uint32_t start);

  CffDict topDict_;
  CffIndex charStrings_;

 private:
  void ReadCharset(std::span<const uint8_t> table, size_t offset);

  std::vector<uint8_t> header_, charsetBytes_;
  CffIndex names_, strings_, globalSubrs_;
  std::vector<uint16_t> charset_;
};

// Glyphs have names.
class CffNameKeyedFont : public CffFont {
 public:
  CffNameKeyedFont(std::span<const uint8_t> table, const CffDict& topDict);
  bool IsCid() const override { return false; }

 protected:
  void PrepareTopDict() override;
  std::vector<uint8_t> WriteBody(uint32_t start) override;

 private:
  int32_t predefinedEncoding_ = 0;  // standard or expert
  std::vector<uint8_t> encoding_;   // or its own
  CffPrivate private_;
};

// Glyphs have numbers, and several private dictionaries.
class CffCidFont : public CffFont {
 public:
  CffCidFont(std::span<const uint8_t> table, const CffDict& topDict);
  bool IsCid() const override { return true; }

 protected:
  void PrepareTopDict() override;
  std::vector<uint8_t> WriteBody(uint32_t start) override;

 private:
  struct FontDict {
    CffDict dict;
    CffPrivate privateDict;
  };

  std::vector<uint8_t> fdSelect_;
  std::vector<FontDict> fontDicts_;
};

}  // namespace korvo::text
