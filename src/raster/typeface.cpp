/*
 * Opens fonts with FreeType and supplies what drawing text needs: glyphs and measures for
 * characters, glyphs shaped by HarfBuzz, outlines, and coverage masks placed on whole pixels.
 * Measures and outlines are in ems with y growing downwards, while FreeType and HarfBuzz count
 * upwards in font units, so values change sign and scale on the way out. Loading a glyph
 * overwrites the one slot of its face; hence one mutex for each typeface guards the face, the
 * shaper and the caches. A cache that outgrows its limit is emptied whole.
 */
#include "raster/typeface.h"

#include <ft2build.h>
#include <hb-ft.h>
#include <hb-ot.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <new>
#include <unordered_map>
#include <utility>

#include "common/limits.h"
#include "common/numbers.h"

#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_SYNTHESIS_H

namespace korvo::raster {
namespace {

// What a typeface remembers.
constexpr size_t kMostCharacters = 10'000, kMostForms = 1000, kMostMaskBytes = 1 << 20;

using FontBytes = std::shared_ptr<const std::vector<uint8_t>>;

// Faces may be used side by side, but are opened and closed one at a time.
struct Library {
  // Stays null if FreeType cannot start; OpenFace then leaves its face null.
  FT_Library handle = nullptr;
  std::mutex mutex;
  Library() { FT_Init_FreeType(&handle); }
};

// Never destroyed: the last faces close when the process ends.
Library& GetLibrary() {
  static Library* library = new Library;
  return *library;
}

// Where a face comes from: a file, or a font in memory.
struct Source {
  std::string path;
  // Where set, it is used and the path is ignored.
  FontBytes bytes;
  int index = 0;
};

struct OpenFace {
  FT_Face face = nullptr;
  // FreeType reads from this memory as long as the face is open and makes no copy. The
  // destructor's body closes the face before the member lets go.
  FontBytes bytes;

  explicit OpenFace(const Source& source) : bytes(source.bytes) {
    Library& library = GetLibrary();
    const std::lock_guard lock(library.mutex);
    if (!library.handle) return;
    const FT_Error error =
        bytes ? FT_New_Memory_Face(library.handle, bytes->data(),
                                   static_cast<FT_Long>(bytes->size()), source.index, &face)
              : FT_New_Face(library.handle, source.path.c_str(), source.index, &face);
    if (error) face = nullptr;
  }
  ~OpenFace() {
    // Closing changes the library's list of faces, so it takes the same lock as opening.
    const std::lock_guard lock(GetLibrary().mutex);
    if (face) FT_Done_Face(face);
  }
  OpenFace(const OpenFace&) = delete;
  OpenFace& operator=(const OpenFace&) = delete;
};

template <auto Destroy>
struct Destroyer {
  void operator()(auto* object) const { Destroy(object); }
};
using Shaper = std::unique_ptr<hb_font_t, Destroyer<hb_font_destroy>>;
using ShapingBuffer = std::unique_ptr<hb_buffer_t, Destroyer<hb_buffer_destroy>>;

// In the units of the face.
Shaper MakeShaper(FT_Face face) {
  // Takes no ownership of the FreeType face, which must outlive the shaper.
  hb_face_t* const tables = hb_ft_face_create(face, nullptr);
  Shaper shaper(hb_font_create(tables));
  // The font holds a reference of its own, so this gives up only ours.
  hb_face_destroy(tables);
  // Advances come from the font's tables, not from the size last set on the FreeType face. A new
  // font is scaled to its units per em, so Shape() can divide by `em`.
  hb_ot_font_set_funcs(shaper.get());
  return shaper;
}

ShapingBuffer MakeBuffer(TextView text, const ShapingPart& part) {
  ShapingBuffer buffer(hb_buffer_create());
  // HarfBuzz gets the whole text and the range to shape, so letters can join with neighbours
  // outside the part. Clusters count UTF-16 units from the start of the text, not of the part.
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()),
                      static_cast<int>(text.size()), static_cast<unsigned>(part.start),
                      static_cast<int>(part.length));
  hb_buffer_set_direction(buffer.get(), part.isRightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer.get(), hb_script_from_string(part.script.data(),
                                                           static_cast<int>(part.script.size())));
  // A mark that somebody typed without a letter stands alone.
  hb_buffer_set_flags(buffer.get(),
                      static_cast<hb_buffer_flags_t>(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES |
                                                     HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
  return buffer;
}

// What the masks of a text have in common: the matrix from ems to pixels, and synthetic bold.
struct MaskForm {
  float m11, m12, m21, m22;
  bool embolden;
  // Serves as the key of the mask cache, so forms that differ in the last bit of a number have
  // masks of their own.
  auto operator<=>(const MaskForm&) const = default;
};

// FreeType scales a glyph to a size of at least a pixel; a matrix turns and shears it then.
bool Load(FT_Face face, uint32_t glyph, const MaskForm& form) {
  // The x axis of the em maps to (m11, m12), whose length is the width. The area divided by it is
  // the height at right angles. A quarter turn at 20 pixels has length 20 and area 400, hence a
  // height of 20.
  const double length = std::hypot(form.m11, form.m12);
  const double area = std::abs(double{form.m11} * form.m22 - double{form.m12} * form.m21);
  // If `length` is 0, the quotient is NaN, and max() with 1.0 in front returns 1.0. The order of
  // the arguments matters.
  const double width = std::max(1.0, length), height = std::max(1.0, area / length);
  // In 64ths of a pixel: 20 pixels are 1280. A resolution of 0 means 72 dpi, where a point is a
  // pixel.
  FT_Set_Char_Size(face, ToInt(width * 64 + 0.5), ToInt(height * 64 + 0.5), 0, 0);
  // Hinting would fit the outline to a grid that the matrix then turns away from, and an embedded
  // bitmap has no outline to transform.
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) return false;
  const auto fixed = [](double value) { return static_cast<FT_Fixed>(value * 65536); };
  // Only what the size has not done is left: for half a pixel, width is 1 and the factor 0.5. The
  // mixed terms change sign because y points the other way in FreeType.
  const FT_Matrix matrix = {fixed(form.m11 / width), fixed(-form.m21 / height),
                            fixed(-form.m12 / width), fixed(form.m22 / height)};
  FT_Outline_Transform(&face->glyph->outline, &matrix);
  // After the matrix, so that strokes thicken along the axes of the pixels.
  if (form.embolden) FT_GlyphSlot_Embolden(face->glyph);
  return true;
}

Coverage MakeMask(FT_Face face, uint32_t glyph, const MaskForm& form) {
  const FT_GlyphSlot slot = face->glyph;
  if (!Load(face, glyph, form) || FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return {};
  const FT_Bitmap& bitmap = slot->bitmap;
  const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
  // The area is relative to the pen. bitmap_top counts upwards from the baseline, so 12 becomes a
  // top of -12.
  Coverage mask({slot->bitmap_left, -slot->bitmap_top, width, height});
  for (int y = 0; y < height; ++y) {
    // Rows of the bitmap lie `pitch` bytes apart, which may differ from the width.
    std::copy_n(bitmap.buffer + ptrdiff_t{y} * bitmap.pitch, width, mask.Row(mask.Area().y + y));
  }
  return mask;
}

}  // namespace

struct Typeface::Native {
  // Declared before `shaper`, which is therefore destroyed while the face is still open.
  OpenFace open;
  float em = 1;
  std::string familyName;
  std::mutex mutex;  // beside what follows, and around the use of `open`
  std::unordered_map<char32_t, CharacterGlyph> characters;
  std::unordered_map<uint32_t, CharacterGlyph> shapedGlyphs;
  Shaper shaper;  // made when a text needs it
  // By form, then by glyph. Shared, so that masks already handed out survive when the cache is
  // emptied.
  std::map<MaskForm, std::unordered_map<uint32_t, std::shared_ptr<const Coverage>>> masks;
  // Counts what `masks` holds and must go back to 0 with it.
  size_t maskBytes = 0;

  explicit Native(const Source& source) : open(source) {}
  // Null where the source holds no face with outlines.
  static std::unique_ptr<Native> Open(const Source& source);
  // Const only in name: this and Measure() load into the face's slot, so the caller must hold
  // `mutex`.
  CharacterGlyph FindCharacter(char32_t codePoint) const;
  CharacterGlyph Measure(uint32_t glyph) const;
};

std::unique_ptr<Typeface::Native> Typeface::Native::Open(const Source& source) {
  auto native = std::make_unique<Native>(source);
  const FT_Face face = native->open.face;
  // Bitmap fonts have no outlines to offer, and an em of 0 would later be a divisor.
  if (!face || !FT_IS_SCALABLE(face) || face->units_per_EM == 0) return nullptr;
  native->em = face->units_per_EM;
  // Where a font has a map of symbols, it counts more than its Unicode map.
  FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
  if (face->family_name) native->familyName = face->family_name;
  return native;
}

Typeface::Typeface(std::unique_ptr<Native> native) : native_(std::move(native)) {}
// Defined here because destroying the pointer needs Native to be complete.
Typeface::~Typeface() = default;

namespace {

// Takes an outline from FreeType, whose y grows upwards.
struct OutlineBuilder {
  float em;
  VectorPath path = {};
  // FreeType passes only the end of a line or curve, so its start is remembered here.
  PointF pen = {};

  PointF ToPoint(const FT_Vector* v) const {
    // Turns y over: with an em of 1000, a point 700 units above the baseline gets y = -0.7.
    return {static_cast<float>(v->x) / em, static_cast<float>(-v->y) / em};
  }
  void AddCurve(const CubicBezierSegment& curve) {
    // Needs an open figure, which MoveTo() has made: FreeType begins each contour with it.
    path.figures.back().segments.push_back(curve);
    pen = curve.points[3];
  }

  static int MoveTo(const FT_Vector* to, void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    self.path.figures.push_back({.segments = {}, .isClosed = true});
    self.pen = self.ToPoint(to);
    // As in the other callbacks, 0 means go on; another value would end the walk.
    return 0;
  }
  static int LineTo(const FT_Vector* to, void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    const PointF end = self.ToPoint(to);
    PathFigure& figure = self.path.figures.back();
    // Lines in a row share one segment: three of them make a polyline of four points. After a
    // curve a new one begins at the pen.
    if (figure.segments.empty() ||
        !std::holds_alternative<PolylineSegment>(figure.segments.back())) {
      figure.AddLine(self.pen, end);
    } else {
      std::get<PolylineSegment>(figure.segments.back()).points.push_back(end);
    }
    self.pen = end;
    return 0;
  }
  static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    self.AddCurve(
        CubicBezierSegment::FromQuadratic(self.pen, self.ToPoint(control), self.ToPoint(to)));
    return 0;
  }
  static int CubicTo(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to,
                     void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    self.AddCurve({{self.pen, self.ToPoint(control1), self.ToPoint(control2), self.ToPoint(to)}});
    return 0;
  }
};

}  // namespace

std::shared_ptr<const Typeface> Typeface::Open(const std::string& path, int faceIndex) {
  static std::mutex mutex;
  static std::map<std::pair<std::string, int>, std::shared_ptr<const Typeface>> typefaces;
  // Held while the file is opened, so two threads asking for the same face get one object.
  const std::lock_guard lock(mutex);
  const auto key = std::make_pair(path, faceIndex);
  // Faces found once are kept until the process ends. A failure is not remembered, so a later call
  // tries the file again.
  if (const auto found = typefaces.find(key); found != typefaces.end()) return found->second;
  auto native = Native::Open({path, nullptr, faceIndex});
  if (!native) return nullptr;
  return typefaces[key] = std::shared_ptr<const Typeface>(new Typeface(std::move(native)));
}

std::shared_ptr<const Typeface> Typeface::Open(FontBytes font, int faceIndex) {
  // Not cached: each call makes a typeface of its own, which shares the bytes.
  auto native = Native::Open({"", std::move(font), faceIndex});
  return native ? std::shared_ptr<const Typeface>(new Typeface(std::move(native))) : nullptr;
}

const std::string& Typeface::FamilyName() const { return native_->familyName; }
float Typeface::Ascent() const {
  return static_cast<float>(native_->open.face->ascender) / native_->em;
}
float Typeface::Descent() const {
  // FreeType counts the descender downwards as negative: -200 of 1000 units becomes 0.2.
  return static_cast<float>(-native_->open.face->descender) / native_->em;
}
float Typeface::LineSpacing() const {
  return static_cast<float>(native_->open.face->height) / native_->em;
}

std::vector<CharacterGlyph> Typeface::GlyphsOf(std::u32string_view text) const {
  std::vector<CharacterGlyph> found;
  found.reserve(text.size());
  const std::lock_guard lock(native_->mutex);
  for (const char32_t codePoint : text) {
    auto& characters = native_->characters;
    auto known = characters.find(codePoint);
    if (known == characters.end()) {
      // Emptied before the new entry goes in, so `known` stays valid. Earlier results are copies
      // and do not suffer.
      if (characters.size() >= kMostCharacters) characters.clear();
      known = characters.emplace(codePoint, native_->FindCharacter(codePoint)).first;
    }
    found.push_back(known->second);
  }
  return found;
}

std::vector<ShapedGlyph> Typeface::Shape(TextView text, const ShapingPart& part) const {
  const ShapingBuffer buffer = MakeBuffer(text, part);
  // The value 0 switches a feature off, here kerning and two kinds of ligatures over the whole
  // text. Unless the part is plain, no list is passed and the defaults hold.
  constexpr hb_feature_t kPlain[] = {
      {HB_TAG('k', 'e', 'r', 'n'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
      {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
      {HB_TAG('c', 'l', 'i', 'g'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END}};
  const std::lock_guard lock(native_->mutex);
  if (!native_->shaper) native_->shaper = MakeShaper(native_->open.face);
  hb_shape(native_->shaper.get(), buffer.get(), kPlain, part.isPlain ? std::size(kPlain) : 0);
  // HarfBuzz does not report a lack of memory when it shapes; the buffer has to be asked.
  if (!hb_buffer_allocation_successful(buffer.get())) throw std::bad_alloc();

  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
  const auto ems = [&](hb_position_t units) { return static_cast<float>(units) / native_->em; };
  std::vector<ShapedGlyph> shaped;
  shaped.reserve(count);
  auto& known = native_->shapedGlyphs;
  // Checked once for each text, so a single long text may go beyond the limit until the next call.
  if (known.size() >= kMostCharacters) known.clear();
  for (unsigned i = 0; i < count; ++i) {
    // After shaping, `codepoint` holds the number of a glyph, no longer a character.
    const auto [entry, isNew] = known.try_emplace(infos[i].codepoint);
    if (isNew) entry->second = native_->Measure(infos[i].codepoint);
    ShapedGlyph& glyph = shaped.emplace_back(ShapedGlyph{entry->second, {}, infos[i].cluster});
    glyph.advance = ems(positions[i].x_advance);
    // The sign of y changes because HarfBuzz, too, counts upwards.
    glyph.offset = {ems(positions[i].x_offset), ems(-positions[i].y_offset)};
  }
  return shaped;
}

VectorPath Typeface::Outline(uint32_t glyph, bool embolden) const {
  const std::lock_guard lock(native_->mutex);
  const FT_Face face = native_->open.face;
  OutlineBuilder builder{native_->em};
  // Contours of a glyph may overlap; the winding rule keeps such places filled where both run the
  // same way.
  builder.path.fillMode = FillMode::kWinding;
  // Font units, with no size set, so the outline does not depend on what Ink() did to the face. On
  // failure the path has no figures.
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0) return builder.path;
  FT_Outline& outline = face->glyph->outline;
  // As much as FreeType thickens the strokes that cairo draws.
  if (embolden) FT_Outline_Embolden(&outline, face->units_per_EM / 24);
  const FT_Outline_Funcs walk = {OutlineBuilder::MoveTo,
                                 OutlineBuilder::LineTo,
                                 OutlineBuilder::ConicTo,
                                 OutlineBuilder::CubicTo,
                                 0,
                                 0};
  FT_Outline_Decompose(&outline, &walk, &builder);
  return builder.path;
}

CharacterGlyph Typeface::Native::FindCharacter(char32_t codePoint) const {
  const FT_Face face = open.face;
  uint32_t glyph = FT_Get_Char_Index(face, codePoint);
  const bool hasSymbols = face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
  // Symbol fonts often keep their characters from 0xF000 on: A, 0x41, is then found at 0xF041.
  // Glyph 0 means that the first search found nothing.
  if (glyph == 0 && codePoint <= 0xFF && hasSymbols) {
    glyph = FT_Get_Char_Index(face, 0xF000 + codePoint);
  }
  return Measure(glyph);
}

CharacterGlyph Typeface::Native::Measure(uint32_t glyph) const {
  const FT_Face face = open.face;
  CharacterGlyph found{.glyph = glyph};
  // A glyph that does not load keeps its number and has default measures.
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0) return found;
  const FT_Glyph_Metrics& metrics = face->glyph->metrics;
  const auto ems = [&](FT_Pos units) { return static_cast<float>(units) / em; };
  found.advance = ems(metrics.horiAdvance);
  // The box starts at its upper left corner, relative to the pen on the baseline.
  found.ink = {ems(metrics.horiBearingX), ems(-metrics.horiBearingY), ems(metrics.width),
               ems(metrics.height)};
  return found;
}

std::vector<PlacedInk> Typeface::Ink(std::span<const GlyphAt> glyphs, float size, bool embolden,
                                     const AffineMatrix& matrix) const {
  constexpr float kFar = limits::kMaxCoordinate;
  // Leaves out the shift of the matrix, so that the same masks serve wherever the text stands.
  const MaskForm form{matrix.m11 * size, matrix.m12 * size, matrix.m21 * size, matrix.m22 * size,
                      embolden};
  std::vector<PlacedInk> placed;
  placed.reserve(glyphs.size());
  const std::lock_guard lock(native_->mutex);
  auto& masks = native_->masks[form];
  for (const GlyphAt& glyph : glyphs) {
    const PointF pen = matrix.TransformPoint(glyph.origin);
    // Written so that NaN fails too. It also keeps the conversion to int below within bounds.
    if (!(std::abs(pen.x) < kFar && std::abs(pen.y) < kFar)) continue;
    std::shared_ptr<const Coverage>& mask = masks[glyph.glyph];
    if (!mask) {
      // A failed glyph leaves an empty mask, not a null pointer, so it is not tried again while
      // the cache lasts.
      mask = std::make_shared<const Coverage>(MakeMask(native_->open.face, glyph.glyph, form));
      native_->maskBytes += sizeof(Coverage) + mask->Bytes();
    }
    // Rounds to the nearest pixel, halves upwards: 10.5 becomes 11 and -0.5 becomes 0. Without
    // fractions of a pixel, one mask fits each place.
    placed.push_back({mask, {ToInt(std::floor(pen.x + 0.5)), ToInt(std::floor(pen.y + 0.5))}});
  }
  // The text holds on to what it needs.
  if (native_->maskBytes > kMostMaskBytes || native_->masks.size() > kMostForms) {
    native_->masks.clear();
    native_->maskBytes = 0;
  }
  return placed;
}

}  // namespace korvo::raster
