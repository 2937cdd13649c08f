/*
 * Reads brushes, pens, fonts and palettes from EMF and WMF records and makes from them what the
 * scene draws with. The readers store what a record says; CreateBrush, CreatePen and CreateFont do
 * the rest when DeviceContextState asks, since a result can depend on its colours and transform.
 * GdiObjectTable holds the objects by handle. An EMF record names its own handle, so handleIndex
 * must be set before Add, while for a WMF Add assigns the lowest free slot.
 */
#include "metafile/playback/gdi_objects.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "drawing/image_format.h"
#include "metafile/playback/device_context_state.h"
#include "text/code_pages.h"
#include "text/code_points.h"
#include "text/font_names.h"
#include "text/font_system.h"
#include "text/symbol_font.h"

namespace korvo::metafile {
namespace {

using drawing::ArgbColor;
using drawing::ImageFormatSniffer;
namespace colors = drawing::colors;

constexpr uint32_t kFirstStockHandle = 0x80000000;

template <typename T>
scene::SharedBrush Share(T brush) {
  return std::make_shared<drawing::Brush>(std::move(brush));
}

// Styles other than solid, null and hatched end as solid black; brushes with a bitmap have readers
// of their own.
std::shared_ptr<LogBrushObject> MakeBrush(int style, ArgbColor color, int hatch) {
  switch (style) {
    case 0:
      return std::make_shared<SolidBrushObject>(color);
    case 1:
      return std::make_shared<NullBrushObject>();
    case 2:
      return std::make_shared<HatchBrushObject>(hatch, color);
    default:
      return std::make_shared<SolidBrushObject>(colors::kBlack);
  }
}

// The two entries are exactly black and white, whatever the file had, because
// MonoPatternBrushObject replaces just these two colours.
std::vector<uint8_t> MonochromePalette(bool blackFirst) {
  const uint32_t black = colors::kBlack.argb, white = colors::kWhite.argb;
  const uint32_t palette[] = {blackFirst ? black : white, blackFirst ? white : black};
  return ImageFormatSniffer::BuildPalette(palette);
}

int Brightness(ArgbColor color) { return color.Red() + color.Green() + color.Blue(); }

// Where a record says that its bitmap lies, seen from the reader, which begins behind 8 bytes.
struct BitmapFields {
  int64_t header, headerBytes, pixels, pixelBytes;

  explicit BitmapFields(MetafileReader& reader) {
    // Widened before the subtraction: an offset of 32 becomes position 24, and one of 4 becomes -4
    // instead of wrapping to a huge number. The four reads must keep this order.
    header = int64_t{reader.ReadUInt32()} - 8;
    headerBytes = reader.ReadUInt32();
    pixels = int64_t{reader.ReadUInt32()} - 8;
    pixelBytes = reader.ReadUInt32();
  }
};

}  // namespace

scene::SharedBrush HatchBrushObject::CreateBrush(const DeviceContextState& state) const {
  const bool opaque = state.backgroundMode == DeviceContextState::kOpaque;
  // The gaps between the hatch lines get a colour in opaque mode only.
  return Share(drawing::HatchBrushData{hatchStyle_,
                                       opaque ? state.backgroundColour : colors::kEmpty, color_});
}

drawing::TextureBrushData PatternBrushObject::CreateTexture(const DeviceContextState& state) const {
  drawing::TextureBrushData texture;
  texture.transform = state.GetPatternTransform();
  texture.image = image_;
  return texture;
}

scene::SharedBrush PatternBrushObject::CreateBrush(const DeviceContextState& state) const {
  return Share(CreateTexture(state));
}

scene::SharedBrush MonoPatternBrushObject::CreateBrush(const DeviceContextState& state) const {
  drawing::TextureBrushData texture = CreateTexture(state);
  // The bitmap holds only black and white, so this table recolours all of it when the brush is
  // made. GetBrush has both target colours in its key and asks again when one changes.
  texture.remapTable = {{colors::kBlack, state.textColour},
                        {colors::kWhite, state.GetEffectiveBackground()}};
  return Share(std::move(texture));
}

GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadEmfBrush(MetafileReader& reader) {
  const uint32_t handle = reader.ReadUInt32();
  const int style = reader.ReadInt32();
  const ArgbColor color = reader.ReadRgbColor();
  // Style and colour are read in statements of their own, since C++ leaves the order of evaluation
  // among arguments open. Only the last read may stand in the call.
  const Brush brush = MakeBrush(style, color, reader.ReadInt32());
  brush->handleIndex = handle;
  return brush;
}

// Sets no handle: the record has none, and GdiObjectTable::Add gives the brush its slot.
GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadWmfBrush(WmfRecordReader& reader) {
  const int style = reader.ReadInt16();
  const ArgbColor color = reader.ReadColorRef();
  return MakeBrush(style, color, reader.ReadInt16());
}

GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadEmfDibPatternBrush(MetafileReader& reader) {
  const uint32_t handle = reader.ReadUInt32();
  reader.Skip(4);  // what the colour table means
  const BitmapFields fields(reader);
  // The bitmap need not follow the fields directly, so its offset is used.
  reader.SetPosition(fields.header);
  const auto brush = std::make_shared<PatternBrushObject>(
      ImageFormatSniffer::ReadDibAsBmp(reader, fields.headerBytes, fields.pixelBytes));
  brush->handleIndex = handle;
  return brush;
}

GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadEmfMonoBrush(MetafileReader& reader) {
  const uint32_t handle = reader.ReadUInt32();
  reader.Skip(4);
  const BitmapFields fields(reader);
  reader.SetPosition(fields.header);
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  Brush brush;
  // Only one bit per pixel can be recoloured with the two colours of the context. Deeper bitmaps
  // become a plain white brush.
  if (header.bitCount == 1) {
    // Jumps over the file's own colour table. With the palette given here, 0 bits are black and
    // take the text colour, and 1 bits are white and take the background.
    reader.SetPosition(fields.pixels);
    brush = std::make_shared<MonoPatternBrushObject>(ImageFormatSniffer::WriteBmpFile(
        header, MonochromePalette(true), reader, fields.pixelBytes));
  } else {
    brush = std::make_shared<SolidBrushObject>(colors::kWhite);
  }
  brush->handleIndex = handle;
  return brush;
}

GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadWmfPatternBrush(WmfRecordReader& reader) {
  const auto bytes = reader.ReadBytes(reader.Remaining());
  // Copied as they stand into a vector that the brush owns.
  return std::make_shared<PatternBrushObject>(std::vector<uint8_t>(bytes.begin(), bytes.end()));
}

GdiObjectRecordReader::Brush GdiObjectRecordReader::ReadWmfDibPatternBrush(
    WmfRecordReader& reader) {
  constexpr int kPattern = 3;
  const int style = reader.ReadInt16();
  reader.Skip(2);
  // Remembered because the header is read once to choose the kind of brush, and again by
  // ReadDibPacked.
  const int64_t start = reader.Position();
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  // A palette of 8 bytes is two entries of 4, which the two colour reads below use up, so that the
  // reader then stands at the pixels.
  if (style == kPattern && header.bitCount == 1 && header.PaletteSize() == 8) {
    const int first = Brightness(reader.ReadColorRef());
    // The darker entry becomes black: sums of 600 and 0 give white first, and so do equal sums. A
    // sum does not depend on the order in which red and blue are stored.
    const bool blackFirst = first < Brightness(reader.ReadColorRef());
    return std::make_shared<MonoPatternBrushObject>(ImageFormatSniffer::WriteBmpFile(
        header, MonochromePalette(blackFirst), reader, reader.Remaining()));
  }
  reader.SetPosition(start);
  return std::make_shared<PatternBrushObject>(
      ImageFormatSniffer::ReadDibPacked(reader, reader.Remaining()));
}

LogPenObject::LogPenObject(ArgbColor color) : color_(color) {
  constexpr uint32_t kNullPen = 5;
  // The empty colour stands for a pen that draws nothing, as the stock pens use it.
  if (color == colors::kEmpty) SetStyle(kNullPen);
}

void LogPenObject::SetStyle(uint32_t style) {
  style_ = style;
  // The low four bits hold the line style, and 5 is the null pen. CreatePen then returns null
  // before it looks at the other bits.
  if ((style & 0xF) == 5) brushKind_ = BrushKind::kNone;
}

std::shared_ptr<LogPenObject> LogPenObject::ReadWmf(WmfRecordReader& reader) {
  auto pen = std::make_shared<LogPenObject>();
  pen->SetStyle(reader.ReadUInt16());
  // A width below 1 becomes 1, so a pen of width 0 still draws a line.
  pen->width_ = std::max<float>(reader.ReadInt16(), 1);
  reader.Skip(2);
  pen->color_ = reader.ReadColorRef();
  return pen;
}

std::shared_ptr<LogPenObject> LogPenObject::ReadEmf(MetafileReader& reader) {
  auto pen = std::make_shared<LogPenObject>();
  pen->handleIndex = reader.ReadUInt32();
  pen->SetStyle(reader.ReadUInt32());
  // The width comes as a point, of which only x counts.
  pen->width_ = std::max(reader.ReadPointL().x, 1.0f);
  pen->color_ = reader.ReadRgbColor();
  return pen;
}

std::shared_ptr<LogPenObject> LogPenObject::ReadEmfExt(MetafileReader& reader) {
  constexpr uint32_t kSolid = 0, kHatched = 2, kDibPattern = 6;
  auto pen = std::make_shared<LogPenObject>();
  pen->handleIndex = reader.ReadUInt32();
  const BitmapFields fields(reader);
  const uint32_t style = reader.ReadUInt32();
  pen->width_ = std::max(static_cast<float>(reader.ReadInt32()), 1.0f);
  const uint32_t brushStyle = reader.ReadUInt32();
  const ArgbColor color = reader.ReadRgbColor();
  // With other brush styles the pen keeps its default colour.
  if (brushStyle == kSolid || brushStyle == kHatched) pen->color_ = color;
  pen->hatchStyle_ = reader.ReadInt32();
  // Style 6 has this bit too, so the pattern case has to come later and replace the kind set here.
  if ((brushStyle & 2) != 0) pen->brushKind_ = BrushKind::kHatched;
  // The count stands right before the entries and is read first, as the argument of the call.
  pen->styleEntries_ = reader.ReadInt32Array(reader.ReadInt32());
  if (brushStyle == kDibPattern) {
    reader.Skip(4);
    pen->brushKind_ = BrushKind::kPattern;
    pen->pattern_ = std::make_shared<std::vector<uint8_t>>(
        ImageFormatSniffer::ReadDibAsBmp(reader, fields.headerBytes, fields.pixelBytes));
  }
  // Comes last, so that a null style wins over the kind of brush set above.
  pen->SetStyle(style);
  return pen;
}

drawing::Brush LogPenObject::CreateBrush(ArgbColor background) const {
  if (brushKind_ == BrushKind::kHatched) {
    return drawing::HatchBrushData{hatchStyle_, background, color_};
  }
  // A solid pen leaves the background unused; only a hatched one fills its gaps with it.
  if (brushKind_ != BrushKind::kPattern) return drawing::SolidBrushData{color_};
  drawing::TextureBrushData texture;
  texture.image = pattern_;
  return texture;
}

// The style packs three fields: 0x2101 has the line style 1, the cap 1, which is square, and the
// join 2, which is a miter.
scene::SharedPen LogPenObject::CreatePen(ArgbColor background) const {
  using drawing::PenLineCap;
  using drawing::PenLineJoin;
  constexpr PenLineCap kCaps[] = {PenLineCap::kRound, PenLineCap::kSquare, PenLineCap::kFlat};
  constexpr PenLineJoin kJoins[] = {PenLineJoin::kRound, PenLineJoin::kBevel, PenLineJoin::kMiter};
  if (brushKind_ == BrushKind::kNone) return nullptr;

  auto pen = std::make_shared<drawing::Pen>(CreateBrush(background), width_);
  constexpr uint32_t kLastDashStyle = 4, kUserStyle = 7;
  // 0 to 4 are passed on by number as a DashStyle. Style 7 brings its own lengths, and what
  // remains keeps the dash setting of a new pen.
  if ((style_ & 0xF) <= kLastDashStyle) {
    pen->SetDashStyle(static_cast<drawing::DashStyle>(style_ & 0xF));
  } else if ((style_ & 0xF) == kUserStyle) {
    std::vector<float> pattern;
    for (const int32_t length : styleEntries_) {
      // Dash lengths count in pen widths: 30 under a width of 10 becomes 3. The readers keep the
      // width at 1 or more, so this does not divide by zero.
      pattern.push_back(static_cast<float>(length) / width_);
    }
    pen->SetDashPattern(std::move(pattern));
  }
  const uint32_t cap = style_ >> 8 & 0xF, join = style_ >> 12 & 0xF;
  // Both fields can be as high as 15, while the tables have three entries each.
  if (cap >= std::size(kCaps) || join >= std::size(kJoins)) {
    throw InvalidOperationException("A pen has the unknown style " + std::to_string(style_) + ".");
  }
  pen->startCap = pen->endCap = kCaps[cap];
  pen->lineJoin = kJoins[join];
  return pen;
}

// EMF and WMF fonts have these eight bytes in common. The caller must have read everything up to
// the weight, and the face name follows.
template <typename Reader>
void LogFontObject::ReadFlags(Reader& reader) {
  italic_ = reader.ReadByte() != 0;
  underline_ = reader.ReadByte() != 0;
  strikeOut_ = reader.ReadByte() != 0;
  decoder_ = TextDecoder(reader.ReadByte());
  reader.Skip(4);  // precision, quality and pitch
}

std::shared_ptr<LogFontObject> LogFontObject::ReadEmf(MetafileReader& reader, FontProvider fonts) {
  auto font = std::make_shared<LogFontObject>(fonts);
  font->handleIndex = reader.ReadUInt32();
  font->height_ = reader.ReadInt32();
  font->width_ = reader.ReadInt32();
  font->escapement_ = reader.ReadInt32();
  reader.Skip(4);
  font->weight_ = reader.ReadInt32();
  font->ReadFlags(reader);
  // The field has 32 characters, and the name ends at the first NUL.
  font->faceName_ = text::CodePoints::TrimAtNul(reader.ReadUnicodeString(32));
  return font;
}

std::shared_ptr<LogFontObject> LogFontObject::ReadWmf(WmfRecordReader& reader, FontProvider fonts) {
  auto font = std::make_shared<LogFontObject>(fonts);
  font->height_ = reader.ReadInt16();
  font->width_ = reader.ReadInt16();
  font->escapement_ = reader.ReadInt16();
  reader.Skip(2);
  font->weight_ = reader.ReadInt16();
  font->ReadFlags(reader);
  // Takes what there is, up to 32 bytes, as a WMF record may end with a shorter name. The bytes
  // are in the ANSI code page and are decoded before the cut at NUL.
  const auto name = reader.ReadUpTo(32);
  const text::Encoding ansi(text::CodePages::CurrentAnsiCodePage());
  font->faceName_ = text::CodePoints::TrimAtNul(
      ansi.Decode({reinterpret_cast<const char*>(name.data()), name.size()}));
  return font;
}

bool LogFontObject::IsSymbol() const { return text::SymbolFont::IsNamed(faceName_); }

int LogFontObject::GetStyleFlags() const {
  constexpr int kBoldWeight = 700;
  // A weight of 700 or more is bold, so 600 gives the regular face.
  return (weight_ >= kBoldWeight ? text::kBold : 0) | (italic_ ? text::kItalic : 0) |
         (underline_ ? text::kUnderline : 0) | (strikeOut_ ? text::kStrikeout : 0);
}

// A positive height is that of a whole line.
float LogFontObject::GetEmSize(const text::FontFace& face) const {
  constexpr float kDefaultSize = 12;
  const auto height = static_cast<float>(height_);
  if (height_ == 0) return kDefaultSize;
  const int line = face.lineMetrics.ascent + face.lineMetrics.descent;
  // A negative height is the em size itself: -16 gives 16. A face without usable line metrics is
  // treated alike, which also avoids a division by zero.
  if (height_ < 0 || line <= 0) return std::abs(height);
  // With 2048 units per em and a line of 2304, a height of 36 gives 36 * 2048 / 2304 = 32.
  return height * static_cast<float>(face.unitsPerEm) / static_cast<float>(line);
}

scene::SharedFont LogFontObject::CreateFont() const {
  const int style = GetStyleFlags();
  const TextView family =
      IsSymbol() ? text::SymbolFont::kSubstitute : text::FontNameTables::Canonicalize(faceName_);
  auto face = fonts_(family, style);
  // The provider may return null for an unknown family, and the size below needs a face.
  if (!face) face = text::FontSystem::Instance().GetFace(u"Arial", style);
  // Worked out before the call below, which moves the face away.
  const float size = GetEmSize(*face);
  return std::make_shared<text::Font>(style, std::move(face), size);
}

float LogFontObject::GetWidthScale(const text::Font& font) const {
  const float width = font.FontUnitsToSize(font.Face().averageCharWidth);
  // A font with an average width of 8 and a wanted width of 6 is scaled by 0.75. A wanted width of
  // 0 keeps the natural one, and the test on width rules out a division by zero.
  return width_ == 0 || !(width > 0) ? 1 : std::abs(static_cast<float>(width_)) / width;
}

std::shared_ptr<PaletteObject> PaletteObject::Read(MetafileReader& reader) {
  auto palette = std::make_shared<PaletteObject>();
  palette->handleIndex = reader.ReadUInt32();
  reader.Skip(2);
  palette->entries = reader.ReadInt32Array(reader.ReadInt16());
  return palette;
}

GdiObjectTable GdiObjectTable::ForEmf(FontProvider fonts) {
  GdiObjectTable table;
  table.AddStockObjects(fonts);
  return table;
}

GdiObjectTable GdiObjectTable::ForWmf(int slots) {
  GdiObjectTable table;
  table.isEmf_ = false;
  // Slots run from 0 to slots - 1. They arrive in ascending order, so the end is the right hint
  // for each insertion.
  for (int i = 0; i < slots; ++i) table.freeSlots_.insert(table.freeSlots_.end(), i);
  return table;
}

// Handles are given out in the order of the calls, so no entry may be moved or left out: the first
// brush gets 0x80000000, the null brush 0x80000005, the black pen 0x80000007 and the palette
// 0x8000000F.
void GdiObjectTable::AddStockObjects(FontProvider fonts) {
  uint32_t handle = kFirstStockHandle;
  const auto add = [&](std::shared_ptr<GdiObject> object) {
    object->handleIndex = handle++;
    Add(std::move(object));
  };
  for (const uint32_t brush : {0xFFFFFFFF, 0xFFC0C0C0, 0xFF808080, 0xFF404040, 0xFF000000}) {
    add(std::make_shared<SolidBrushObject>(brush));
  }
  add(std::make_shared<NullBrushObject>());
  for (const ArgbColor pen : {colors::kWhite, colors::kBlack, colors::kEmpty, colors::kEmpty}) {
    add(std::make_shared<LogPenObject>(pen));
  }
  for (const char16_t* face : {u"Arial", u"Courier New", u"Arial", u"Arial", u"Arial"}) {
    add(std::make_shared<LogFontObject>(fonts, face));
  }
  add(std::make_shared<PaletteObject>());
  for (int i = 0; i < 2; ++i) add(std::make_shared<LogFontObject>(fonts));
  // Take up the last two handles, 0x80000012 and 0x80000013, without being something to draw with.
  for (int i = 0; i < 2; ++i) add(std::make_shared<PlaceholderObject>());
}

void GdiObjectTable::Add(std::shared_ptr<GdiObject> object) {
  if (!isEmf_) {
    if (freeSlots_.empty()) {
      throw InvalidOperationException("The metafile has more objects than its header says.");
    }
    // The set is ordered, so this is the lowest free slot: when 0, 1 and 2 are taken and 1 is
    // deleted, the next object becomes 1 again.
    object->handleIndex = freeSlots_.extract(freeSlots_.begin()).value();
  }
  // An EMF record that uses a handle again replaces the object there. One that is still selected
  // lives on through the shared pointer of the device context.
  objects_[object->handleIndex] = std::move(object);
}

void GdiObjectTable::Delete(uint32_t handle) {
  // Stock objects stay for the whole playback.
  if (isEmf_ && handle >= kFirstStockHandle) return;
  // A slot becomes free only if something was in it. Otherwise deleting an unknown handle would
  // add a slot beyond those that the header announced.
  if (objects_.erase(handle) != 0 && !isEmf_) freeSlots_.insert(handle);
}

std::shared_ptr<GdiObject> GdiObjectTable::Find(uint32_t handle) const {
  const auto found = objects_.find(handle);
  return found == objects_.end() ? nullptr : found->second;
}

}  // namespace korvo::metafile
