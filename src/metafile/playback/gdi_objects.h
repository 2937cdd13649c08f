#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "common/text.h"
#include "drawing/brushes.h"
#include "metafile/playback/font_provider.h"
#include "metafile/playback/gdi_object.h"
#include "metafile/playback/text_decoder.h"
#include "metafile/playback/wmf_record_reader.h"

// The objects of a metafile, and how they are read from the records that create them. The readers
// begin behind the record's type and size.
namespace korvo::metafile {

class SolidBrushObject : public LogBrushObject {
 public:
  explicit SolidBrushObject(drawing::ArgbColor color) : brush_(MakeBrush(color)) {}
  static scene::SharedBrush MakeBrush(drawing::ArgbColor color) {
    return std::make_shared<drawing::Brush>(drawing::SolidBrushData{color});
  }
  scene::SharedBrush CreateBrush(const DeviceContextState&) const override { return brush_; }

 private:
  scene::SharedBrush brush_;
};

class NullBrushObject : public LogBrushObject {
 public:
  scene::SharedBrush CreateBrush(const DeviceContextState&) const override { return nullptr; }
};

class HatchBrushObject : public LogBrushObject {
 public:
  HatchBrushObject(int hatchStyle, drawing::ArgbColor color)
      : hatchStyle_(hatchStyle), color_(color) {}
  scene::SharedBrush CreateBrush(const DeviceContextState& state) const override;

 private:
  int hatchStyle_;
  drawing::ArgbColor color_;
};

class PatternBrushObject : public LogBrushObject {
 public:
  explicit PatternBrushObject(std::vector<uint8_t> image)
      : image_(std::make_shared<std::vector<uint8_t>>(std::move(image))) {}
  scene::SharedBrush CreateBrush(const DeviceContextState& state) const override;

 protected:
  drawing::TextureBrushData CreateTexture(const DeviceContextState& state) const;

 private:
  scene::SharedBytes image_;
};

// Its picture is black and white, which stand for the text and the background colour.
class MonoPatternBrushObject : public PatternBrushObject {
 public:
  using PatternBrushObject::PatternBrushObject;
  scene::SharedBrush CreateBrush(const DeviceContextState& state) const override;
};

struct GdiObjectRecordReader {
  using Brush = std::shared_ptr<LogBrushObject>;

  static Brush ReadEmfBrush(MetafileReader& reader);
  static Brush ReadEmfMonoBrush(MetafileReader& reader);
  static Brush ReadEmfDibPatternBrush(MetafileReader& reader);
  static Brush ReadWmfBrush(WmfRecordReader& reader);
  static Brush ReadWmfPatternBrush(WmfRecordReader& reader);
  static Brush ReadWmfDibPatternBrush(WmfRecordReader& reader);
};

class LogPenObject : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kPen; }

  LogPenObject() = default;
  // kEmpty makes a pen that draws nothing.
  explicit LogPenObject(drawing::ArgbColor color);

  static std::shared_ptr<LogPenObject> ReadEmf(MetafileReader& reader);
  static std::shared_ptr<LogPenObject> ReadEmfExt(MetafileReader& reader);
  static std::shared_ptr<LogPenObject> ReadWmf(WmfRecordReader& reader);

  // Null for a pen that draws nothing. The background shows between the lines of a hatch.
  // InvalidOperationException for a cap or join that is not known.
  scene::SharedPen CreatePen(drawing::ArgbColor background) const;

 private:
  enum class BrushKind { kNone, kSolid, kHatched, kPattern };

  void SetStyle(uint32_t style);
  drawing::Brush CreateBrush(drawing::ArgbColor background) const;

  drawing::ArgbColor color_ = drawing::colors::kBlack;
  scene::SharedBytes pattern_;
  std::vector<int32_t> styleEntries_;
  uint32_t style_ = 0;
  float width_ = 1;
  int hatchStyle_ = 0;
  BrushKind brushKind_ = BrushKind::kSolid;
};

class LogFontObject : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kFont; }

  explicit LogFontObject(FontProvider fonts, Text faceName = u"Arial")
      : fonts_(fonts), faceName_(std::move(faceName)) {}

  static std::shared_ptr<LogFontObject> ReadEmf(MetafileReader& reader, FontProvider fonts);
  static std::shared_ptr<LogFontObject> ReadWmf(WmfRecordReader& reader, FontProvider fonts);

  scene::SharedFont CreateFont() const;
  bool IsSymbol() const;  // whose texts have codes of their own; see text/symbol_font.h
  // How much wider than the font itself its texts are.
  float GetWidthScale(const text::Font& font) const;
  // Of the texts' baseline, counter-clockwise, in tenths of a degree.
  int Escapement() const { return escapement_; }
  const TextDecoder& Decoder() const { return decoder_; }

 private:
  template <typename Reader>
  void ReadFlags(Reader& reader);
  int GetStyleFlags() const;
  float GetEmSize(const text::FontFace& face) const;

  FontProvider fonts_;
  Text faceName_;
  TextDecoder decoder_{0};
  int height_ = 0, width_ = 0, escapement_ = 0, weight_ = 0;
  bool italic_ = false, underline_ = false, strikeOut_ = false;
};

// Only takes a handle: no record draws with its colours.
class PaletteObject : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kPalette; }
  static std::shared_ptr<PaletteObject> Read(MetafileReader& reader);

  std::vector<int32_t> entries;
};

// The stock objects whose colour EMF records can set. None does.
class PlaceholderObject : public GdiObject {
 public:
  GdiObjectKind Kind() const override { return GdiObjectKind::kDcColor; }
};

// All objects of a playback by their handles. An EMF record chooses the handle itself, and stock
// objects have handles from 0x80000000 on. A WMF has as many handles as its header says, and a new
// object takes the lowest free one.
class GdiObjectTable {
 public:
  static GdiObjectTable ForEmf(FontProvider fonts);
  static GdiObjectTable ForWmf(int slots);

  // InvalidOperationException for a WMF without a free handle.
  void Add(std::shared_ptr<GdiObject> object);
  void Delete(uint32_t handle);  // but for stock objects
  // Null where there is no object.
  std::shared_ptr<GdiObject> Find(uint32_t handle) const;

 private:
  void AddStockObjects(FontProvider fonts);

  std::unordered_map<uint32_t, std::shared_ptr<GdiObject>> objects_;
  bool isEmf_ = true;
  std::set<uint32_t> freeSlots_;
};

}  // namespace korvo::metafile
