#include "raster/typeface.h"

#include <cairo-ft.h>
#include <ft2build.h>

#include <map>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "raster/typeface_native.h"

#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace korvo::raster {
namespace {

using FontBytes = std::shared_ptr<const std::vector<uint8_t>>;

// Faces may be used side by side, but are opened and closed one at a time.
struct Library {
  FT_Library handle = nullptr;
  std::mutex mutex;
  Library() { FT_Init_FreeType(&handle); }
};

// Never destroyed: cairo closes its last faces when the process ends.
Library& GetLibrary() {
  static Library* library = new Library;
  return *library;
}

// Where a face comes from: a file, or a font in memory.
struct Source {
  std::string path;
  FontBytes bytes;
  int index = 0;
};

struct OpenFace {
  FT_Face face = nullptr;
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
    const std::lock_guard lock(GetLibrary().mutex);
    if (face) FT_Done_Face(face);
  }
  OpenFace(const OpenFace&) = delete;
  OpenFace& operator=(const OpenFace&) = delete;
};

// The face closes when cairo drops its last copy, which its caches may hold longer than we do.
cairo_font_face_t* MakeCairoFace(const Source& source, bool embolden) {
  auto open = std::make_unique<OpenFace>(source);
  if (!open->face) return nullptr;
  cairo_font_face_t* face = cairo_ft_font_face_create_for_ft_face(open->face, 0);
  static const cairo_user_data_key_t kOwner = {};
  const auto close = [](void* owner) { delete static_cast<OpenFace*>(owner); };
  if (cairo_font_face_set_user_data(face, &kOwner, open.get(), close) != CAIRO_STATUS_SUCCESS) {
    cairo_font_face_destroy(face);
    return nullptr;
  }
  open.release();
  if (embolden) cairo_ft_font_face_set_synthesize(face, CAIRO_FT_SYNTHESIZE_BOLD);
  return face;
}

}  // namespace

struct Typeface::Native {
  Source source;
  OpenFace open;  // for measuring; cairo has faces of its own
  float em = 1;
  std::string familyName;
  mutable std::mutex mutex;  // beside what follows, and around the use of `open`
  mutable std::unordered_map<uint32_t, GlyphExtents> extents;
  mutable cairo_font_face_t* cairoFaces[2] = {};  // plain, emboldened

  explicit Native(Source from) : source(std::move(from)), open(source) {}
  ~Native() {
    for (cairo_font_face_t* face : cairoFaces) {
      if (face) cairo_font_face_destroy(face);
    }
  }
};

Typeface::Typeface(std::unique_ptr<Native> native) : native_(std::move(native)) {}
Typeface::~Typeface() = default;

namespace {

std::unique_ptr<Typeface::Native> OpenNative(Source source) {
  auto native = std::make_unique<Typeface::Native>(std::move(source));
  const FT_Face face = native->open.face;
  if (!face || !FT_IS_SCALABLE(face) || face->units_per_EM == 0) return nullptr;
  native->em = face->units_per_EM;
  // Where a font has a map of symbols, it counts more than its Unicode map.
  FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
  if (face->family_name) native->familyName = face->family_name;
  return native;
}

// Takes an outline from FreeType, whose y grows upwards.
struct OutlineBuilder {
  float em;
  VectorPath path = {};
  PointF pen = {};

  PointF ToPoint(const FT_Vector* v) const {
    return {static_cast<float>(v->x) / em, static_cast<float>(-v->y) / em};
  }
  void AddCurve(const CubicBezierSegment& curve) {
    path.figures.back().segments.push_back(curve);
    pen = curve.points[3];
  }

  static int MoveTo(const FT_Vector* to, void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    self.path.figures.push_back({.segments = {}, .isClosed = true});
    self.pen = self.ToPoint(to);
    return 0;
  }
  static int LineTo(const FT_Vector* to, void* user) {
    auto& self = *static_cast<OutlineBuilder*>(user);
    const PointF end = self.ToPoint(to);
    PathFigure& figure = self.path.figures.back();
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
  const std::lock_guard lock(mutex);
  const auto key = std::make_pair(path, faceIndex);
  if (const auto found = typefaces.find(key); found != typefaces.end()) return found->second;
  auto native = OpenNative({path, nullptr, faceIndex});
  if (!native) return nullptr;
  return typefaces[key] = std::shared_ptr<const Typeface>(new Typeface(std::move(native)));
}

std::shared_ptr<const Typeface> Typeface::Open(FontBytes font, int faceIndex) {
  auto native = OpenNative({"", std::move(font), faceIndex});
  return native ? std::shared_ptr<const Typeface>(new Typeface(std::move(native))) : nullptr;
}

const std::string& Typeface::FamilyName() const { return native_->familyName; }
float Typeface::Ascent() const {
  return static_cast<float>(native_->open.face->ascender) / native_->em;
}
float Typeface::Descent() const {
  return static_cast<float>(-native_->open.face->descender) / native_->em;
}
float Typeface::LineSpacing() const {
  return static_cast<float>(native_->open.face->height) / native_->em;
}

uint32_t Typeface::GlyphOf(char32_t codePoint) const {
  const std::lock_guard lock(native_->mutex);
  const FT_Face face = native_->open.face;
  const uint32_t glyph = FT_Get_Char_Index(face, codePoint);
  if (glyph != 0 || codePoint > 0xFF || !face->charmap) return glyph;
  const bool symbols = face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
  return symbols ? FT_Get_Char_Index(face, 0xF000 + codePoint) : 0;
}

GlyphExtents Typeface::Measure(uint32_t glyph) const {
  const std::lock_guard lock(native_->mutex);
  const auto [entry, added] = native_->extents.try_emplace(glyph);
  if (!added) return entry->second;
  const FT_Face face = native_->open.face;
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0) return entry->second;
  const FT_Glyph_Metrics& metrics = face->glyph->metrics;
  const auto ems = [&](FT_Pos units) { return static_cast<float>(units) / native_->em; };
  entry->second = {ems(metrics.horiAdvance),
                   {ems(metrics.horiBearingX), ems(-metrics.horiBearingY), ems(metrics.width),
                    ems(metrics.height)}};
  return entry->second;
}

VectorPath Typeface::Outline(uint32_t glyph, bool embolden) const {
  const std::lock_guard lock(native_->mutex);
  const FT_Face face = native_->open.face;
  OutlineBuilder builder{native_->em};
  builder.path.fillMode = FillMode::kWinding;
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

cairo_font_face_t* CairoFace(const Typeface& typeface, bool embolden) {
  const Typeface::Native& native = typeface.GetNative();
  const std::lock_guard lock(native.mutex);
  cairo_font_face_t*& face = native.cairoFaces[embolden ? 1 : 0];
  if (!face) face = MakeCairoFace(native.source, embolden);
  return face;
}

}  // namespace korvo::raster
