/*
 * Computes the matrix from record coordinates to device units and keeps the state behind it. When
 * the mode changes, the base class asks the EMF or WMF subclass for extents through GetExtentsOf;
 * in isotropic mode, new extents pass through Fit. SetExtents then checks and stores both. Changes
 * end in NotifyChanged, on which LayerBuilder starts a new transform group, while the matrix
 * itself is computed anew at each GetTransform.
 */
#include "metafile/playback/mapping_mode.h"

#include <array>
#include <cmath>

namespace korvo::metafile {
namespace {

// One logical unit of the modes 2 to 6. An isotropic EMF begins with that of mode 2.
constexpr std::array<float, 5> kMillimetres = {0.1f, 0.01f, 0.254f, 0.0254f, 0.017638888f};
// The same units in points: 0.1 mm is 0.1 / 25.4 * 72 = 0.28346 points.
constexpr std::array<float, 5> kPoints = {0.28346458f, 0.028346457f, 0.72f, 0.072f, 0.05f};

// Mode 2 takes entry 0 and mode 6 entry 4. Text mode has no entry, so callers must deal with it
// first.
float UnitOf(const std::array<float, 5>& units, MapMode mode) {
  return mode == MapMode::kIsotropic ? units[0] : units[static_cast<size_t>(mode) - 2];
}

SizeF ToSizeF(Size size) {
  return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

float Ratio(SizeF size) { return std::abs(size.width / size.height); }

// The sides of a viewport with the wanted ratio: the one that is too long is cut.
SizeF CutToRatio(SizeF size, float ratio) {
  // Signs survive the cut: with ratio 1, 1920 by -1080 becomes 1080 by -1080, and 800 by -1000
  // becomes 800 by -800.
  const float width = std::abs(size.width), height = std::abs(size.height);
  if (width > height * ratio) {
    return {std::nearbyint(std::copysign(height * ratio, size.width)), size.height};
  }
  return {size.width, std::nearbyint(std::copysign(width / ratio, size.height))};
}

template <typename... Numbers>
void RequireFinite(Numbers... numbers) {
  if (!(std::isfinite(numbers) && ...)) {
    throw IOException("A record asks for a mapping that is not finite.");
  }
}

}  // namespace

bool IsInvertible(const AffineMatrix& matrix) {
  const double determinant = matrix.GetDeterminant();
  // NaN differs from 0, so isfinite has to catch it. The offsets do not enter the determinant and
  // are tested apart.
  return determinant != 0 && std::isfinite(determinant) && std::isfinite(matrix.dx) &&
         std::isfinite(matrix.dy);
}

AffineMatrix MappingMode::GetPageTransform() const {
  if (viewportExt.width == 0 || viewportExt.height == 0) {
    throw InvalidOperationException(viewportExt.width == 0 ? "The viewport has no width."
                                                           : "The viewport has no height.");
  }
  AffineMatrix page;
  // The order matters: with window origin 10, x scale 2 and viewport origin 5, x = 60 becomes 50,
  // then 100, then 105.
  page.Translate(-windowOrg.x, -windowOrg.y, MatrixOrder::kAppend);
  // A window without extent gives scale 0 instead of a division by zero; IsInvertible then fails
  // and LayerBuilder drops the node.
  page.Scale(windowExt.width == 0 ? 0 : viewportExt.width / windowExt.width,
             windowExt.height == 0 ? 0 : viewportExt.height / windowExt.height,
             MatrixOrder::kAppend);
  page.Translate(viewportOrg.x, viewportOrg.y, MatrixOrder::kAppend);
  return page;
}

AffineMatrix MappingMode::GetTransform() const {
  AffineMatrix transform = GetPageTransform();
  transform.MultiplyPrepend(worldTransform);
  return transform;
}

void MappingMode::ModifyWorldTransform(const AffineMatrix& matrix, WorldTransformMode mode) {
  // Worked out on a copy, so that a result that is not finite throws before the state changes or
  // listeners hear of it.
  AffineMatrix world = worldTransform;
  switch (mode) {
    case WorldTransformMode::kIdentity:
      world = {};
      break;
    // Prepended, the new matrix acts on the coordinates before the present world transform;
    // appended, it acts after it.
    case WorldTransformMode::kLeftMultiply:
      world.Multiply(matrix, MatrixOrder::kPrepend);
      break;
    case WorldTransformMode::kRightMultiply:
      world.Multiply(matrix, MatrixOrder::kAppend);
      break;
    case WorldTransformMode::kSet:
      world = matrix;
      break;
    default:
      throw InvalidOperationException("A world transform cannot be changed in the way " +
                                      std::to_string(static_cast<int>(mode)) + ".");
  }
  RequireFinite(world.m11, world.m12, world.m21, world.m22, world.dx, world.dy);
  worldTransform = world;
  NotifyChanged();
}

void MappingMode::SetMapMode(int mode) {
  const auto next = static_cast<MapMode>(mode);
  if (next == mapMode || next < MapMode::kText || next > MapMode::kAnisotropic) return;
  // This comes before mapMode is set, so a throw leaves the old mode in place. Anisotropic mode
  // keeps the present extents.
  if (next != MapMode::kAnisotropic) SetExtents(GetExtentsOf(next));
  mapMode = next;
  NotifyChanged();
}

void MappingMode::SetExtents(const Extents& extents) {
  RequireFinite(extents.window.width, extents.window.height, extents.viewport.width,
                extents.viewport.height);
  windowExt = extents.window;
  viewportExt = extents.viewport;
  NotifyChanged();
}

void MappingMode::SetWindowExt(SizeF extent) {
  if (HasFixedUnits()) return;
  SetExtents(mapMode == MapMode::kIsotropic ? Fit(extent, viewportExt)
                                            : Extents{extent, viewportExt});
}

void MappingMode::SetWindowOrg(PointF origin) {
  windowOrg = origin;
  NotifyChanged();
}

void MappingMode::Restore(const MappingSnapshot& snapshot) {
  // Assigns the snapshot base alone; the listeners stay registered.
  static_cast<MappingSnapshot&>(*this) = snapshot;
  NotifyChanged();
}

DeviceMappingMode::DeviceMappingMode(Size pixels, Size millimetres, Size micrometres)
    : MappingMode({}), pixels_(pixels), millimetres_(millimetres), micrometres_(micrometres) {}

// But for text mode, y grows upwards.
MappingMode::Extents DeviceMappingMode::GetExtentsOf(MapMode mode) const {
  if (mode == MapMode::kText) return {{1, 1}, {1, 1}};
  const SizeF size = ToSizeF(millimetres_);
  const float unit = UnitOf(kMillimetres, mode);
  const SizeF window = {std::nearbyint(size.width / unit), std::nearbyint(size.height / unit)};
  const SizeF viewport = {ToSizeF(pixels_).width, -ToSizeF(pixels_).height};
  if (mode != MapMode::kIsotropic) return {window, viewport};
  // The first quotient compares the pixel density of the two axes, so the viewport gets the
  // window's shape as measured on the device. If millimetres and micrometres have equal ratios
  // they cancel, and nothing is cut but for rounding.
  return {window,
          CutToRatio(viewport, Ratio(viewport) / Ratio(ToSizeF(micrometres_)) * Ratio(size))};
}

// Both axes keep their scales' ratio.
MappingMode::Extents DeviceMappingMode::Fit(SizeF window, SizeF viewport) const {
  // Reads the present extents, so it must run before SetExtents replaces them. From 100 by 100 on
  // 200 by 200, a new window of 100 by 50 wants ratio 2 and cuts the viewport to 200 by 100: both
  // scales stay 2.
  return {window, CutToRatio(viewport, Ratio(window) * Ratio(viewportExt) / Ratio(windowExt))};
}

void DeviceMappingMode::SetViewportExt(SizeF extent) {
  if (HasFixedUnits()) return;
  SetExtents(mapMode == MapMode::kIsotropic ? Fit(windowExt, extent) : Extents{windowExt, extent});
}

void DeviceMappingMode::SetViewportOrg(PointF origin) {
  viewportOrg = origin;
  NotifyChanged();
}

void DeviceMappingMode::ScaleViewportExt(const ScaleFactors& factors) {
  SetViewportExt(factors.Apply(viewportExt));
}

WmfMappingMode::WmfMappingMode(const RectangleF& picture, SizeF referenceExtent, SizeF deviceScale)
    : MappingMode({.worldTransform = {},
                   .mapMode = MapMode::kAnisotropic,
                   .windowOrg = picture.Location(),
                   .viewportOrg = picture.Location(),
                   .windowExt = picture.Size(),
                   .viewportExt = picture.Size()}),
      referenceExtent_(referenceExtent),
      deviceScale_(deviceScale) {}

MappingMode::Extents WmfMappingMode::GetExtentsOf(MapMode mode) const {
  if (mode == MapMode::kText) return {{1, 1}, deviceScale_};
  // The extents stay as they are until a later record changes one of them and Fit runs.
  if (mode == MapMode::kIsotropic) return {windowExt, viewportExt};
  const float unit = UnitOf(kPoints, mode);
  // The reference extent cancels out of the scale, which is unit times deviceScale_. With 720
  // points, scale 2 and unit 0.72, the window is 1000 and the viewport 1440, so 1.44 device units
  // each.
  return {{referenceExtent_.width / unit, referenceExtent_.height / unit},
          {referenceExtent_.width * deviceScale_.width,
           -referenceExtent_.height * deviceScale_.height}};
}

// The window grows in one direction until it has the viewport's ratio.
MappingMode::Extents WmfMappingMode::Fit(SizeF window, SizeF viewport) const {
  // For a viewport of 200 by 100, a window of 300 by 100 grows to 300 by 150, and one of 100 by
  // 100 to 200 by 100.
  const float ratio = Ratio(viewport);
  if (Ratio(window) > ratio) {
    window.height = std::copysign(std::abs(window.width) / ratio, window.height);
  } else {
    window.width = std::copysign(std::abs(window.height) * ratio, window.width);
  }
  return {window, viewport};
}

void WmfMappingMode::ScaleViewportExt(const ScaleFactors& factors) {
  if (HasFixedUnits()) return;
  // Cannot go through SetViewportExt as the EMF class does, since that does nothing here.
  const SizeF viewport = factors.Apply(viewportExt);
  SetExtents(mapMode == MapMode::kIsotropic ? Fit(windowExt, viewport)
                                            : Extents{windowExt, viewport});
}

}  // namespace korvo::metafile
