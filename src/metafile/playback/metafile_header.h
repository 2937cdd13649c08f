#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "common/geometry.h"
#include "drawing/image_format.h"
#include "metafile/playback/font_provider.h"
#include "metafile/playback/mapping_mode.h"

namespace korvo::metafile {

// What all players of one render share.
struct MetafileRenderContext {
  FontProvider fonts = FindInstalledFont;
  // Something was not drawn, or the playback broke off.
  bool failed = false;
  std::string failure;  // why it broke off
};

// The header record of an EMF, and the reference device on which it was recorded. A device that has
// no size on an axis counts as one of 96 dots per inch.
struct EmfHeader {
  Size devicePixels, millimetres, micrometres;
  Rectangle frameInPixels;  // the picture
  int64_t size = 0;         // of the record

  static EmfHeader Read(MetafileReader& reader);

  float GetDpiX() const;
  float GetDpiY() const;
  std::unique_ptr<MappingMode> CreateMapping() const;
};

struct PlaceableWmfHeader {
  int left = 0, top = 0, right = 0, bottom = 0;
  int unitsPerInch = 96;

  // InvalidOperationException for a wrong checksum; 0 is none.
  static PlaceableWmfHeader Read(BinaryReaderHelper& reader);
};

// Tells of a metafile what every player needs, before it plays. The file must outlive it.
class MetafileHeaderReader {
 public:
  static constexpr Size kDefaultSize = {1280, 1024};

  // Throws InvalidOperationException where the file is no metafile or its header is damaged, and
  // IOException where it ends inside. A WMF without a placeable header is measured by playing it.
  explicit MetafileHeaderReader(std::span<const uint8_t> file, Size defaultSize = kDefaultSize);

  std::span<const uint8_t> File() const { return file_; }
  drawing::MetafileKind Kind() const { return kind_; }
  bool IsEmf() const { return emf_.has_value(); }
  // Where the first record behind the headers begins.
  int64_t RecordsOffset() const { return recordsOffset_; }
  int WmfObjectCount() const { return wmfObjects_; }
  // Of the picture, in device units; never empty.
  const Rectangle& Bounds() const { return bounds_; }
  RectangleF BoundsF() const;
  // Of the picture that it becomes: one pixel for each unit, scaled down where they are too many.
  Size PixelSize() const;

  float GetDpiX() const;
  float GetDpiY() const;
  // The mapping with which playback starts.
  std::unique_ptr<MappingMode> GetFrameTransform() const;

 private:
  void ReadHeaders();
  Rectangle ComputeBounds() const;

  std::span<const uint8_t> file_;
  Size defaultSize_;
  drawing::MetafileKind kind_;
  std::optional<EmfHeader> emf_;
  std::optional<PlaceableWmfHeader> placeable_;
  int wmfObjects_ = 0;
  int64_t recordsOffset_ = 0;
  Rectangle bounds_;
};

// The bounds of what a WMF draws, with MetafileHeaderReader's provisional ones; nothing where it
// draws nothing. The WMF player, which stands above this folder, defines it.
std::optional<RectangleF> MeasureWmf(const MetafileHeaderReader& header);

}  // namespace korvo::metafile
