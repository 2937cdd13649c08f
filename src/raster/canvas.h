#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"
#include "raster/pixels.h"
#include "raster/typeface.h"

namespace korvo::raster {

// How a tile goes on beyond its edges. Gradients only repeat or mirror.
enum class TileMode { kRepeat, kMirror, kClamp };

struct GradientStop {
  float position = 0;  // 0 to 1
  uint32_t argb = 0;
  bool operator==(const GradientStop&) const = default;
};

// What areas and lines are painted with: a picture laid as tiles, a linear gradient, or else one
// colour. Colours are 0xAARRGGBB, not premultiplied.
struct Paint {
  uint32_t argb = 0xFF000000;
  std::shared_ptr<const Pixels> tile;
  std::vector<GradientStop> gradient;
  PointF gradientStart, gradientEnd;

  TileMode tileMode = TileMode::kRepeat;
  AffineMatrix matrix;      // from the tile's or the gradient's coordinates to those drawn in
  bool isInPixels = false;  // the matrix leads to pixels instead
  // Without it, a pixel is painted where its centre lies inside.
  bool antiAlias = true;

  bool IsSolid() const { return !tile && gradient.empty(); }
};

enum class LineCap { kFlat, kSquare, kRound };
enum class LineJoin { kMiter, kBevel, kRound };

struct Stroke {
  float width = 1;  // no line is drawn thinner than one pixel
  LineCap cap = LineCap::kFlat;
  LineJoin join = LineJoin::kMiter;
  float miterLimit = 10;
  // Lengths of dashes and gaps in turn, all above 0, in widths of the line as it is drawn.
  std::vector<double> dashes = {};
  double dashOffset = 0;
};

// Draws on pixels, which must outlive it. Coordinates that are not finite draw nothing; far away
// ones are drawn from the edge of a field that ends at limits::kMaxCoordinate. A path that would
// take seconds throws InvalidOperationException; see path_density.h.
class Canvas {
 public:
  explicit Canvas(Pixels& pixels);
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  const AffineMatrix& Matrix() const { return matrix_; }
  void SetMatrix(const AffineMatrix& matrix) { matrix_ = matrix; }
  // The new matrix acts on points before the one that stands.
  void Concat(const AffineMatrix& matrix) { matrix_.MultiplyPrepend(matrix); }

  // The matrix and the clip.
  void Save();
  void Restore();
  size_t SavedStates() const { return saved_.size(); }

  // Keeps of the clip what lies inside the path, in whole pixels.
  void Clip(const VectorPath& path);
  void ResetClip();

  // Gives every pixel of the clip this colour, whatever was there.
  void Clear(uint32_t argb);
  void FillPath(const VectorPath& path, const Paint& paint);
  void StrokePath(const VectorPath& path, const Paint& paint, const Stroke& stroke);
  // Draws the source part of a picture into the target, smoothly where it is scaled or turned.
  // A target of negative width or height mirrors it.
  void DrawPixels(const Pixels& picture, RectangleF source, RectangleF target, bool antiAlias);
  void DrawGlyphs(const Typeface& typeface, float size, bool embolden,
                  std::span<const GlyphAt> glyphs, const Paint& paint);

 private:
  struct Context;

  bool SetSource(const Paint& paint);
  bool AddPath(const VectorPath& path, const AffineMatrix& matrix);
  bool IsVisible(const AffineMatrix& matrix, const RectangleF& rectangle) const;
  void CheckStatus() const;
  void UpdateClipBox();
  void FillRows(const Rectangle& area, uint32_t argb);

  Pixels& pixels_;
  AffineMatrix matrix_;
  std::vector<AffineMatrix> saved_;
  // The clip in pixels, where it is one rectangle.
  std::optional<Rectangle> clipBox_;
  std::unique_ptr<Context> context_;
};

}  // namespace korvo::raster
