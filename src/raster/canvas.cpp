/*
 * Draws paths, lines, pictures and glyphs with cairo, straight into the memory of the given
 * pixels. The canvas keeps its own matrix and maps points itself, so cairo works in pixels; only
 * StrokePath gives it another matrix, for the shape of the pen. Paths and glyph masks first need
 * SetSource, then the shape, then the drawing call, and CheckStatus turns cairo's error into an
 * exception. Save and Restore keep the matrix and cairo's clip in step, while clipBox_ is a
 * shortcut derived from that clip.
 */
#include "raster/canvas.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <numeric>
#include <string>

#include "common/errors.h"
#include "common/limits.h"
#include "common/numbers.h"
#include "raster/path_density.h"

namespace korvo::raster {

namespace {

// Cairo counts references, so this gives up only the holder's own one: a surface lives on while a
// pattern or context still uses it.
struct Free {
  void operator()(cairo_t* p) const { cairo_destroy(p); }
  void operator()(cairo_surface_t* p) const { cairo_surface_destroy(p); }
  void operator()(cairo_pattern_t* p) const { cairo_pattern_destroy(p); }
};
using Surface = std::unique_ptr<cairo_surface_t, Free>;
using Pattern = std::unique_ptr<cairo_pattern_t, Free>;

constexpr float kFar = limits::kMaxCoordinate;

bool IsFinite(PointF p) { return std::isfinite(p.x) && std::isfinite(p.y); }

bool IsFinite(const RectangleF& r) {
  return IsFinite(PointF{r.x, r.y}) && IsFinite(PointF{r.width, r.height});
}

// Cairo draws nothing any more after it was given a matrix without an inverse.
bool IsUsable(const AffineMatrix& m) {
  // Computed in double, since products of large floats could overflow. A determinant that is zero,
  // subnormal, infinite or NaN fails the test, and so does an infinite shift.
  const double det = static_cast<double>(m.m11) * m.m22 - static_cast<double>(m.m12) * m.m21;
  return std::isnormal(det) && IsFinite(PointF{m.dx, m.dy});
}

// How many pixels a unit is long, at most, in the direction of either axis.
double LargestScale(const AffineMatrix& m) {
  return std::max(std::hypot(m.m11, m.m12), std::hypot(m.m21, m.m22));
}

// Cairo's fields come in the order xx, yx, xy, yy, x0, y0. So m12, the share of x in the new y,
// becomes yx, and m21 becomes xy.
cairo_matrix_t ToMatrix(const AffineMatrix& m) { return {m.m11, m.m12, m.m21, m.m22, m.dx, m.dy}; }

// Cairo's pixels are B, G, R, A in memory and ours R, G, B, A: it is told blue for red.
struct Channels {
  double red, green, blue, alpha;
  explicit Channels(uint32_t argb)
      : red((argb & 0xFF) / 255.0),
        green((argb >> 8 & 0xFF) / 255.0),
        blue((argb >> 16 & 0xFF) / 255.0),
        alpha((argb >> 24) / 255.0) {}
};

// The surface borrows the pixels and must not be used after they are gone. A part starts at its
// own first pixel but keeps the stride of the whole picture: for x = 10, y = 5 that is 40 bytes
// into row 5. The const is cast away for cairo's signature; surfaces of pictures and tiles serve
// only as sources.
Surface ToSurface(const Pixels& pixels, const Rectangle& part) {
  auto* data = const_cast<uint8_t*>(pixels.Row(part.y)) + part.x * 4;
  return Surface(cairo_image_surface_create_for_data(data, CAIRO_FORMAT_ARGB32, part.width,
                                                     part.height, pixels.Stride()));
}

// Whether the matrix puts pixels on pixels, so that none must be mixed.
bool KeepsPixels(const AffineMatrix& m) {
  // Mirroring and quarter turns pass as well: 0, 1, -1, 0 has one unit in each row. A shift by
  // half a pixel does not, since it needs mixing.
  const auto isUnit = [](float a, float b) { return std::abs(a) == 1 && b == 0; };
  return (isUnit(m.m11, m.m12) || isUnit(m.m12, m.m11)) &&
         (isUnit(m.m22, m.m21) || isUnit(m.m21, m.m22)) && m.dx == std::floor(m.dx) &&
         m.dy == std::floor(m.dy);
}

// From pixels to the pattern's own coordinates; nothing where a pixel would span too many of them
// for cairo's numbers.
std::optional<cairo_matrix_t> ToPattern(const AffineMatrix& toPixels) {
  cairo_matrix_t m = ToMatrix(toPixels);
  // Cairo wants a pattern's matrix from the drawing to the pattern, the opposite of what callers
  // have.
  if (cairo_matrix_invert(&m) != CAIRO_STATUS_SUCCESS) return {};
  const double most = std::max({std::abs(m.xx), std::abs(m.xy), std::abs(m.yx), std::abs(m.yy)});
  // Written as a negation so that NaN is refused too.
  if (!(most < limits::kMaxImageSide)) return {};
  return m;
}

// A clamped picture far beyond the canvas shows the same edge from near by. `low` and `high` are
// where the canvas lies, along one axis of the picture.
double ShiftToEdge(double low, double high, double size) {
  // With a size of 100, a canvas from 5000 on is shifted by -4899 and begins at 101, still beyond
  // the edge. One that ends at -5000 is shifted by 4999 and ends at -1. Anything that touches the
  // picture stays put.
  if (high < 0) return -1 - high;
  return low > size ? size + 1 - low : 0;
}

// Patterns that begin far away are moved near by whole periods: cairo's numbers end at 32767.
Pattern MakeTiles(const Paint& paint, const AffineMatrix& toPixels, Size canvas) {
  auto toTile = ToPattern(toPixels);
  if (!toTile) return {};
  const int width = paint.tile->Width(), height = paint.tile->Height();
  // The temporary surface may go at once, since the pattern holds a reference to it. The tile's
  // pixels are only borrowed and must last until the drawing is done.
  Pattern pattern(
      cairo_pattern_create_for_surface(ToSurface(*paint.tile, {0, 0, width, height}).get()));
  cairo_pattern_set_filter(pattern.get(),
                           KeepsPixels(toPixels) ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_GOOD);
  if (paint.tileMode == TileMode::kClamp) {
    cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_PAD);
    // `start` is where the canvas's first corner falls in the tile, and `across` and `down` are
    // how far its width and height lead from there. Adding the negative parts gives the low end,
    // adding the positive ones the high end.
    const auto shift = [&](double start, double across, double down, double size) {
      across *= canvas.width, down *= canvas.height;
      return ShiftToEdge(start + std::min(across, 0.0) + std::min(down, 0.0),
                         start + std::max(across, 0.0) + std::max(down, 0.0), size);
    };
    toTile->x0 += shift(toTile->x0, toTile->xx, toTile->xy, width);
    toTile->y0 += shift(toTile->y0, toTile->yx, toTile->yy, height);
  } else {
    const bool isMirrored = paint.tileMode == TileMode::kMirror;
    cairo_pattern_set_extend(pattern.get(),
                             isMirrored ? CAIRO_EXTEND_REFLECT : CAIRO_EXTEND_REPEAT);
    // A start of 1050 in a tile 100 wide becomes 50. Mirrored tiles repeat only after two widths,
    // so an odd number of widths would show the wrong side.
    toTile->x0 = std::fmod(toTile->x0, isMirrored ? 2 * width : width);
    toTile->y0 = std::fmod(toTile->y0, isMirrored ? 2 * height : height);
  }
  cairo_pattern_set_matrix(pattern.get(), &*toTile);
  return pattern;
}

Pattern MakeGradient(const Paint& paint, const AffineMatrix& toPixels) {
  auto toGradient = ToPattern(toPixels);
  const PointF start = paint.gradientStart;
  const double x = paint.gradientEnd.x - start.x, y = paint.gradientEnd.y - start.y;
  const double square = x * x + y * y;
  // Start and end at the same point give no direction, and the division below would fail; nothing
  // is drawn then.
  if (!toGradient || !std::isnormal(square)) return {};

  const bool isMirrored = paint.tileMode == TileMode::kMirror;
  // A linear gradient changes only along its axis, so the start is reduced to its position there,
  // in lengths of the gradient. A position of 7.25 becomes 0.25 when repeated and 1.25 when
  // mirrored. The gradient itself is then laid from (0, 0).
  const double along = ((toGradient->x0 - start.x) * x + (toGradient->y0 - start.y) * y) / square;
  const double rest = std::fmod(along, isMirrored ? 2 : 1);
  toGradient->x0 = rest * x;
  toGradient->y0 = rest * y;

  Pattern pattern(cairo_pattern_create_linear(0, 0, x, y));
  for (const GradientStop& stop : paint.gradient) {
    if (!std::isfinite(stop.position)) return {};
    const Channels color(stop.argb);
    cairo_pattern_add_color_stop_rgba(pattern.get(), stop.position, color.red, color.green,
                                      color.blue, color.alpha);
  }
  cairo_pattern_set_extend(pattern.get(), isMirrored ? CAIRO_EXTEND_REFLECT : CAIRO_EXTEND_REPEAT);
  cairo_pattern_set_matrix(pattern.get(), &*toGradient);
  return pattern;
}

// Passes a path's figures on to cairo, mapped to pixels. The first point of a figure moves there
// and later ones are joined by lines, so segments that do not meet are connected. isFinite has to
// be checked after the whole path was sent, as a bad point does not stop it. The matrix is held by
// reference and must outlive the builder.
class PathBuilder : public PathSink {
 public:
  PathBuilder(cairo_t* cairo, const AffineMatrix& matrix) : cairo_(cairo), matrix_(matrix) {}
  bool isFinite = true;

  bool BeginFigure(const PathFigure&) override {
    begun_ = false;
    return true;
  }
  bool EndFigure(const PathFigure& figure) override {
    if (begun_ && figure.isClosed) cairo_close_path(cairo_);
    return true;
  }
  bool VisitPolyline(const PolylineSegment& segment) override {
    for (const PointF& point : segment.points) LineTo(point);
    return true;
  }
  bool VisitBezier(const CubicBezierSegment& segment) override {
    LineTo(segment.points[0]);
    const PointF a = Map(segment.points[1]), b = Map(segment.points[2]), c = Map(segment.points[3]);
    cairo_curve_to(cairo_, a.x, a.y, b.x, b.y, c.x, c.y);
    return true;
  }

 private:
  // Coordinates that cairo's fixed numbers cannot hold would come back on the other side.
  PointF Map(PointF point) {
    point = matrix_.TransformPoint(point);
    isFinite = isFinite && IsFinite(point);
    return {std::clamp(point.x, -kFar, kFar), std::clamp(point.y, -kFar, kFar)};
  }
  void LineTo(PointF point) {
    point = Map(point);
    if (begun_) {
      cairo_line_to(cairo_, point.x, point.y);
    } else {
      cairo_move_to(cairo_, point.x, point.y);
    }
    begun_ = true;
  }

  cairo_t* cairo_;
  const AffineMatrix& matrix_;
  bool begun_ = false;
};

// An upper estimate, by the control points.
double Length(const VectorPath& path) {
  double length = 0;
  for (const PathFigure& figure : path.figures) {
    PointF last = figure.GetPoint(true);
    for (const PathSegment& segment : figure.segments) {
      for (const PointF& point : GetPoints(segment)) {
        length += GeometryMath::Distance(last, point);
        last = point;
      }
    }
    if (figure.isClosed) length += GeometryMath::Distance(last, figure.GetPoint(true));
  }
  return length;
}

// The ellipse that a round pen becomes under a matrix, in pixels: no axis is shorter than one.
struct PenShape {
  double longAxis, shortAxis;
  double angle;  // of the long axis

  PenShape(const AffineMatrix& m, double width) {
    const double a = m.m11, b = m.m12, c = m.m21, d = m.m22;
    // These are the entries of a symmetric matrix whose eigenvalues, middle + spread and middle -
    // spread, are the squares of the axes for a width of 1. Scaling by 3 and 1 gives xx = 9, yy =
    // 1, middle 5 and spread 4, hence squares 9 and 1; a width of 2 makes axes of 6 and 2.
    const double xx = a * a + c * c, yy = b * b + d * d, xy = a * b + c * d;
    const double middle = (xx + yy) / 2, spread = std::hypot((xx - yy) / 2, xy);
    const auto toAxis = [&](double square) {
      // Rounding can push the smaller square just below 0, which would make the root NaN. The
      // upper bound also keeps the miter limit's range in StrokePath valid: kFar / longAxis is at
      // least 16.
      return std::clamp(width * std::sqrt(std::max(square, 0.0)), 1.0, kFar / 16.0);
    };
    longAxis = toAxis(middle + spread);
    shortAxis = toAxis(middle - spread);
    angle = std::atan2(2 * xy, xx - yy) / 2;
  }

  cairo_matrix_t ToMatrix() const {
    const double x = std::cos(angle), y = std::sin(angle);
    // Takes (1, 0) to the end of the long axis and (0, 1) to that of the short one, at a right
    // angle to it.
    return {x * longAxis, y * longAxis, -y * shortAxis, x * shortAxis, 0, 0};
  }
};

// Patterns that cairo refuses, or that would keep it busy for ever, are drawn as a solid line.
// `length` is the path's, in line widths.
bool CanDash(double length, const Stroke& stroke) {
  constexpr double kMaxDashes = 100'000;
  const auto& dashes = stroke.dashes;
  const double period = std::accumulate(dashes.begin(), dashes.end(), 0.0);
  if (!std::isfinite(period) || !std::isfinite(stroke.dashOffset)) return false;
  if (std::any_of(dashes.begin(), dashes.end(), [](double d) { return d <= 0; })) return false;
  // A path of 1000 line widths with dashes 3 and 1 makes 1000 / 4 * 2 = 500 dashes. An empty list
  // has a period of 0 and is refused before the division.
  return period > 0 && length / period * static_cast<double>(dashes.size()) <= kMaxDashes;
}

}  // namespace

// Members are destroyed in reverse order, so the drawing context goes before the surface it draws
// on.
struct Canvas::Context {
  Surface surface;
  std::unique_ptr<cairo_t, Free> cairo;
};

Canvas::Canvas(Pixels& pixels) : pixels_(pixels), context_(std::make_unique<Context>()) {
  if (pixels.IsEmpty()) throw ArgumentException("There are no pixels to draw on.");
  // The surface points into the caller's memory, so the pixels must neither move nor be freed
  // while the canvas is in use.
  context_->surface = ToSurface(pixels, {0, 0, pixels.Width(), pixels.Height()});
  context_->cairo.reset(cairo_create(context_->surface.get()));
  CheckStatus();
  ResetClip();
}

Canvas::~Canvas() = default;

void Canvas::Save() {
  cairo_save(context_->cairo.get());
  // Cairo knows nothing of matrix_, so it needs a stack of its own, pushed and popped together
  // with cairo's.
  saved_.push_back(matrix_);
}

void Canvas::Restore() {
  if (saved_.empty()) throw InvalidOperationException("No state of the canvas was saved.");
  cairo_restore(context_->cairo.get());
  matrix_ = saved_.back();
  saved_.pop_back();
  // The box is not saved but worked out again from the clip that cairo has just brought back.
  UpdateClipBox();
}

void Canvas::Clip(const VectorPath& path) {
  cairo_t* cairo = context_->cairo.get();
  PathDensity::Of(path, matrix_, pixels_.Height()).CheckFill();
  // Without a usable path the current one is empty, and clipping to that shuts out everything.
  if (!AddPath(path, matrix_)) cairo_new_path(cairo);
  // Without smoothing the clip's edges fall on whole pixels, so a clipped rectangle can still be
  // held in clipBox_.
  cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
  cairo_clip(cairo);
  CheckStatus();
  UpdateClipBox();
}

// Drops the clips from before a Save as well, until Restore brings them back.
void Canvas::ResetClip() {
  cairo_reset_clip(context_->cairo.get());
  clipBox_ = Rectangle{0, 0, pixels_.Width(), pixels_.Height()};
}

// Leaves clipBox_ without a value where the clip is not one rectangle of whole pixels, and with an
// empty rectangle where nothing is visible. Cairo reports the list in its user coordinates, which
// are pixels only while its own matrix is the identity. The list must be freed even when its
// status is an error.
void Canvas::UpdateClipBox() {
  cairo_rectangle_list_t* list = cairo_copy_clip_rectangle_list(context_->cairo.get());
  clipBox_.reset();
  if (list->status == CAIRO_STATUS_SUCCESS && list->num_rectangles == 0) clipBox_ = Rectangle();
  if (list->status == CAIRO_STATUS_SUCCESS && list->num_rectangles == 1) {
    const cairo_rectangle_t& r = list->rectangles[0];
    const Rectangle box{ToInt(r.x), ToInt(r.y), ToInt(r.width), ToInt(r.height)};
    if (box.x == r.x && box.y == r.y && box.width == r.width && box.height == r.height) {
      clipBox_ = box;
    }
  }
  cairo_rectangle_list_destroy(list);
}

void Canvas::Clear(uint32_t argb) {
  // An opaque colour is the same with and without multiplied alpha, so its bytes can be written
  // directly. Others, and irregular clips, go through cairo.
  if (clipBox_ && argb >> 24 == 0xFF) return FillRows(*clipBox_, argb);
  cairo_t* cairo = context_->cairo.get();
  const Channels color(argb);
  cairo_set_source_rgba(cairo, color.red, color.green, color.blue, color.alpha);
  // Replaces what is there, alpha included, instead of blending with it. The other drawing methods
  // count on OVER being set again.
  cairo_set_operator(cairo, CAIRO_OPERATOR_SOURCE);
  cairo_paint(cairo);
  cairo_set_operator(cairo, CAIRO_OPERATOR_OVER);
  CheckStatus();
}

void Canvas::FillPath(const VectorPath& path, const Paint& paint) {
  const PathDensity density = PathDensity::Of(path, matrix_, pixels_.Height());
  density.CheckFill();
  if (!SetSource(paint) || !AddPath(path, matrix_)) return;
  cairo_t* cairo = context_->cairo.get();
  // Must follow SetSource, which sets the smoothing from the paint and would undo this.
  if (!density.CanFillSmoothly()) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
  cairo_fill(cairo);
  CheckStatus();
}

void Canvas::StrokePath(const VectorPath& path, const Paint& paint, const Stroke& stroke) {
  if (const auto density = PathDensity::Of(path, matrix_, pixels_.Height());
      !density.CanStrokeSmoothly()) {
    density.CheckStroke();
    Paint rough = paint;
    rough.antiAlias = false;
    // Each part is a stroke of its own, so the dash pattern begins anew with it.
    for (const VectorPath& part : SplitLines(path)) StrokePath(part, rough, stroke);
    return;
  }
  if (!std::isfinite(stroke.width) || !SetSource(paint) || !AddPath(path, matrix_)) return;
  cairo_t* cairo = context_->cairo.get();
  // Source and path are already fixed in pixels here, so the matrix set below shapes only the pen.
  // Restoring brings back cairo's identity matrix along with the old line settings.
  cairo_save(cairo);

  // One unit is the width of the line now, which dashes are measured in.
  const PenShape pen(matrix_, std::max(stroke.width, 0.0f));
  const cairo_matrix_t matrix = pen.ToMatrix();
  cairo_set_matrix(cairo, &matrix);
  cairo_set_line_width(cairo, 1);
  // The length is scaled to pixels and divided by the short axis, which gives the larger number of
  // line widths and so errs towards a solid line.
  if (CanDash(Length(path) * LargestScale(matrix_) / pen.shortAxis, stroke)) {
    cairo_set_dash(cairo, stroke.dashes.data(), static_cast<int>(stroke.dashes.size()),
                   stroke.dashOffset);
  }
  // The tip of a sharp corner must stay within cairo's coordinates too.
  cairo_set_miter_limit(cairo, std::clamp<double>(stroke.miterLimit, 1, kFar / pen.longAxis));
  cairo_set_line_cap(cairo, stroke.cap == LineCap::kFlat     ? CAIRO_LINE_CAP_BUTT
                            : stroke.cap == LineCap::kSquare ? CAIRO_LINE_CAP_SQUARE
                                                             : CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(cairo, stroke.join == LineJoin::kMiter   ? CAIRO_LINE_JOIN_MITER
                             : stroke.join == LineJoin::kBevel ? CAIRO_LINE_JOIN_BEVEL
                                                               : CAIRO_LINE_JOIN_ROUND);
  cairo_stroke(cairo);
  cairo_restore(cairo);
  CheckStatus();
}

void Canvas::DrawPixels(const Pixels& picture, RectangleF source, RectangleF target,
                        bool antiAlias) {
  if (!IsFinite(source) || !IsFinite(target)) return;
  // Computed from the uncut rectangles, so that cutting the source does not change the scale: 200
  // units of a picture 100 wide, drawn 400 wide, stay at a scale of 2 and fill only the first 200.
  const AffineMatrix toTarget = AffineMatrix::RectToRect(source, target);
  source = Intersection(source, RectangleF{0, 0, static_cast<float>(picture.Width()),
                                           static_cast<float>(picture.Height())});
  if (source.width <= 0 || source.height <= 0 || !IsUsable(toTarget)) return;

  AffineMatrix toPixels = matrix_;
  toPixels.MultiplyPrepend(toTarget);
  if (!IsUsable(toPixels) || !IsVisible(toPixels, source)) return;

  // Only the part's own pixels may be mixed at its edges.
  Rectangle part{ToInt(source.x), ToInt(source.y), 0, 0};
  // Rounding the end up takes in a pixel that is covered only partly: from 10 to 20.5 the part is
  // 11 wide.
  part.width = std::min(ToInt(std::ceil(source.Right())), picture.Width()) - part.x;
  part.height = std::min(ToInt(std::ceil(source.Bottom())), picture.Height()) - part.y;
  AffineMatrix partToPixels = toPixels;
  // The surface begins at the part's corner, not at the picture's, so the pattern's matrix has to
  // include that offset.
  partToPixels.TranslatePrepend(static_cast<float>(part.x), static_cast<float>(part.y));
  const auto toPart = ToPattern(partToPixels);
  // The outline uses the exact source with its fractions, while the part consists of whole pixels.
  if (!toPart || !AddPath(VectorPath::FromRectangle(source), toPixels)) return;

  const Pattern pattern(cairo_pattern_create_for_surface(ToSurface(picture, part).get()));
  cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_PAD);
  cairo_pattern_set_filter(pattern.get(),
                           KeepsPixels(toPixels) ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_GOOD);
  cairo_pattern_set_matrix(pattern.get(), &*toPart);
  cairo_t* cairo = context_->cairo.get();
  cairo_set_source(cairo, pattern.get());
  cairo_set_antialias(cairo, antiAlias ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
  cairo_fill(cairo);
  CheckStatus();
}

// Whether any of a transformed rectangle may lie on the canvas.
bool Canvas::IsVisible(const AffineMatrix& matrix, const RectangleF& r) const {
  const PointF corners[] = {
      matrix.TransformPoint({r.x, r.y}), matrix.TransformPoint({r.Right(), r.y}),
      matrix.TransformPoint({r.Right(), r.Bottom()}), matrix.TransformPoint({r.x, r.Bottom()})};
  // Tests the upright box around the corners: a turned rectangle may pass although it misses the
  // canvas, but one that shows is not refused.
  const RectangleF bounds = GeometryMath::GetBounds(corners);
  return bounds.x < static_cast<float>(pixels_.Width()) && bounds.Right() > 0 &&
         bounds.y < static_cast<float>(pixels_.Height()) && bounds.Bottom() > 0;
}

void Canvas::DrawGlyphs(const Typeface& typeface, float size, bool embolden,
                        std::span<const GlyphAt> glyphs, const Paint& paint) {
  // Large glyphs are not worth a place in cairo's cache, and very large ones fail there.
  constexpr double kLargest = 300;
  // A size of 12 under a scale of 30 makes 360 pixels, so those glyphs are filled as outlines.
  if (size * LargestScale(matrix_) > kLargest) {
    for (const GlyphAt& glyph : glyphs) {
      VectorPath outline = typeface.Outline(glyph.glyph, embolden);
      // Outlines come for a font size of 1, so this scales them and moves them to their place on
      // the baseline.
      outline.Transform({size, 0, 0, size, glyph.origin.x, glyph.origin.y});
      FillPath(outline, paint);
    }
    return;
  }

  if (!(size > 0) || !SetSource(paint)) return;
  // Their masks are in memory together: not too many at a time.
  constexpr size_t kMost = 256;
  for (size_t first = 0; first < glyphs.size(); first += kMost) {
    const auto some = glyphs.subspan(first, std::min(kMost, glyphs.size() - first));
    // A batch becomes one mask, so paint that lets the ground through is applied once where its
    // glyphs overlap.
    Coverage ink = Join(typeface.Ink(some, size, embolden, matrix_),
                        {0, 0, pixels_.Width(), pixels_.Height()});
    if (ink.IsEmpty()) continue;
    const Rectangle& area = ink.Area();
    // The mask borrows the memory of `ink`, which is declared first and so outlives it. Cairo
    // takes only strides that are multiples of four.
    const Surface mask(cairo_image_surface_create_for_data(ink.Row(area.y), CAIRO_FORMAT_A8,
                                                           area.width, area.height, ink.Stride()));
    cairo_mask_surface(context_->cairo.get(), mask.get(), area.x, area.y);
  }
  CheckStatus();
}

// False where the paint cannot be seen.
bool Canvas::SetSource(const Paint& paint) {
  cairo_t* cairo = context_->cairo.get();
  cairo_set_antialias(cairo, paint.antiAlias ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
  if (paint.IsSolid()) {
    const Channels color(paint.argb);
    cairo_set_source_rgba(cairo, color.red, color.green, color.blue, color.alpha);
    return color.alpha > 0 && IsUsable(matrix_);
  }

  AffineMatrix toPixels = paint.isInPixels ? AffineMatrix() : matrix_;
  // The paint's matrix applies first, then the canvas's, unless the paint is laid out in pixels
  // already.
  toPixels.MultiplyPrepend(paint.matrix);
  if (!IsUsable(matrix_) || !IsUsable(toPixels)) return false;
  const Pattern pattern =
      paint.tile ? MakeTiles(paint, toPixels, pixels_.Size()) : MakeGradient(paint, toPixels);
  if (!pattern) return false;
  // Cairo takes its own reference, so the pattern may be released on return.
  cairo_set_source(cairo, pattern.get());
  return true;
}

// Makes the path cairo's current one, in pixels. False, and no path, where a point is not finite.
bool Canvas::AddPath(const VectorPath& path, const AffineMatrix& matrix) {
  cairo_t* cairo = context_->cairo.get();
  cairo_new_path(cairo);
  PathBuilder builder(cairo, matrix);
  path.SendTo(builder);
  if (!builder.isFinite) {
    // Drops the points added so far; otherwise the next drawing call would use half a path.
    cairo_new_path(cairo);
    return false;
  }
  cairo_set_fill_rule(cairo, path.fillMode == FillMode::kWinding ? CAIRO_FILL_RULE_WINDING
                                                                 : CAIRO_FILL_RULE_EVEN_ODD);
  return true;
}

// Cairo's errors stick: after the first one the context ignores further calls, so later drawing
// ends here as well.
void Canvas::CheckStatus() const {
  const cairo_status_t status = cairo_status(context_->cairo.get());
  if (status == CAIRO_STATUS_SUCCESS) return;
  if (status == CAIRO_STATUS_NO_MEMORY) throw std::bad_alloc();
  throw InvalidOperationException(
      "The canvas cannot draw on: " + std::string(cairo_status_to_string(status)) + ".");
}

// The area lies inside the pixels; it may be empty.
void Canvas::FillRows(const Rectangle& area, uint32_t argb) {
  if (area.width <= 0 || area.height <= 0) return;
  const uint8_t color[4] = {static_cast<uint8_t>(argb >> 16), static_cast<uint8_t>(argb >> 8),
                            static_cast<uint8_t>(argb), static_cast<uint8_t>(argb >> 24)};
  uint32_t value;
  // Copying the bytes keeps R, G, B, A in memory whatever the machine's byte order: 0xFF102030 is
  // stored as 10 20 30 FF.
  std::memcpy(&value, color, 4);
  // Cairo must finish pending drawing before its memory is written directly, and be told of the
  // change afterwards, or it could work with stale contents.
  cairo_surface_flush(context_->surface.get());
  auto* first = reinterpret_cast<uint32_t*>(pixels_.Row(area.y)) + area.x;
  std::fill_n(first, area.width, value);
  for (int y = area.y + 1; y < area.Bottom(); ++y) {
    std::memcpy(pixels_.Row(y) + size_t{4} * area.x, first, size_t{4} * area.width);
  }
  cairo_surface_mark_dirty(context_->surface.get());
}

}  // namespace korvo::raster
