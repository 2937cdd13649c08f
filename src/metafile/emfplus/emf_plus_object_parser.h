#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "drawing/brushes.h"
#include "metafile/emfplus/emf_plus_objects.h"
#include "metafile/emfplus/emf_plus_path_reader.h"
#include "metafile/emfplus/emf_plus_units.h"
#include "metafile/playback/metafile_reader.h"

namespace korvo::metafile {

enum class EmfPlusObjectType : uint8_t {
  kBrush = 1,
  kPen = 2,
  kPath = 3,
  kRegion = 4,
  kImage = 5,
  kFont = 6,
  kStringFormat = 7
};

// Reads the data of one EMF+ object.
class EmfPlusObjectParser {
 public:
  EmfPlusObjectParser(std::span<const uint8_t> data, const EmfPlusUnitConverter& units)
      : reader_(data), paths_(reader_), units_(units) {}

  // Nothing for kinds that are not played, and for what can draw nothing. Throws
  // NotSupportedException where the object holds something that is not drawn here, and other
  // exceptions where it is damaged.
  EmfPlusObject Parse(EmfPlusObjectType type);

 private:
  std::optional<drawing::Brush> ReadBrush();
  drawing::Brush ReadTexture();
  drawing::Brush ReadLinearGradient();
  std::optional<drawing::Brush> ReadPathGradient();
  void ReadGradientOptionalData(uint32_t flags, drawing::GradientBrushData& brush);

  EmfPlusPenObject ReadPen();
  // False for an arrow whose size the cap tells, which is not drawn.
  bool ReadCustomLineCap(drawing::LineCapDescriptor& cap);
  drawing::CustomLineCap ReadCustomLineCapData();

  SharedEmfPlusRegion ReadRegion();
  EmfPlusRegion::Node ReadRegionNode();

  scene::SharedBytes ReadImage();
  scene::SharedBytes ReadPixelData();
  scene::SharedBytes ReadMetafile();
  EmfPlusFontObject ReadFont();
  EmfPlusStringFormat ReadStringFormat();

  MetafileReader reader_;
  EmfPlusPathReader paths_;
  const EmfPlusUnitConverter& units_;
};

}  // namespace korvo::metafile
