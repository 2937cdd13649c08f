/*
 * Decodes the data of one object into the value that the drawing records later look up by id.
 * Parse picks the reader for the type, and the readers take their fields in the order in which
 * they are stored. The path reader is built on the same stream, so the fields behind a path are
 * read where it stopped. Images leave here as the bytes of a file, whatever form they were stored
 * in, and are decoded when they are first drawn.
 */
#include "metafile/emfplus/emf_plus_object_parser.h"

#include <algorithm>
#include <string>
#include <utility>

#include "drawing/image.h"
#include "raster/image_file.h"
#include "scene/embedded_image.h"
#include "text/font.h"

namespace korvo::metafile {
namespace {

// The bytes are copied, as the span belongs to the record and the object has to outlive it.
scene::SharedBytes Share(std::span<const uint8_t> bytes) {
  return std::make_shared<const std::vector<uint8_t>>(bytes.begin(), bytes.end());
}

[[noreturn]] void ThrowUnknown(const char* what, int64_t value) {
  throw ArgumentOutOfRangeException("There is no EMF+ " + std::string(what) + " " +
                                    std::to_string(value) + ".");
}

}  // namespace

EmfPlusObject EmfPlusObjectParser::Parse(EmfPlusObjectType type) {
  switch (type) {
    case EmfPlusObjectType::kBrush: {
      auto brush = ReadBrush();
      if (!brush) return {};
      return std::make_shared<const drawing::Brush>(*std::move(brush));
    }
    case EmfPlusObjectType::kPen:
      return ReadPen();
    case EmfPlusObjectType::kPath:
      return std::make_shared<const VectorPath>(paths_.ReadPath());
    case EmfPlusObjectType::kRegion:
      return ReadRegion();
    case EmfPlusObjectType::kImage: {
      scene::SharedBytes file = ReadImage();
      if (!file) return {};
      // The node stays null until EmfPlusPlayer::GetNode fills it.
      return EmfPlusImageObject{std::move(file), nullptr};
    }
    case EmfPlusObjectType::kFont:
      return ReadFont();
    case EmfPlusObjectType::kStringFormat:
      return ReadStringFormat();
  }
  // Reached by types outside the enum, which the cast in EmfPlusObjectRecord lets through.
  return {};
}

SharedEmfPlusRegion EmfPlusObjectParser::ReadRegion() {
  constexpr size_t kMaxNodes = 65'536;
  reader_.Skip(8);  // version and number of nodes
  auto region = std::make_shared<EmfPlusRegion>();
  // The nodes form a tree stored parent first, and a combined node announces two more. For two
  // joined rectangles, expected goes from 1 to 3 and the loop ends after the second rectangle.
  // Reading into a flat list needs no recursion, however deep the tree is.
  for (size_t expected = 1; region->nodes.size() < expected;) {
    region->nodes.push_back(ReadRegionNode());
    if (region->nodes.back().IsCombined()) expected += 2;
    // The limit is put on the nodes expected, so a chain of combined nodes is stopped before its
    // children are read.
    if (expected > kMaxNodes) {
      throw ArgumentException("A region has more than " + std::to_string(kMaxNodes) + " parts.");
    }
  }
  return region;
}

EmfPlusRegion::Node EmfPlusObjectParser::ReadRegionNode() {
  using Node = EmfPlusRegion::Node;
  const uint32_t kind = reader_.ReadUInt32();
  Node node{static_cast<Node::Kind>(kind), {}};
  if (kind == Node::kRectangle) {
    const RectangleF r = reader_.ReadRectF();
    // Joining the two corners turns negative sizes round: x 10 with width -4 covers 6 to 10.
    node.path = VectorPath::FromRectangle(
        Union(RectangleF{r.x, r.y, 0, 0}, RectangleF{r.Right(), r.Bottom(), 0, 0}));
  } else if (kind == Node::kPath) {
    node.path = paths_.ReadSizedPath(reader_.ReadInt32());
  } else if (!node.IsCombined() && kind != Node::kEmpty) {
    // A kind that is not known counts as infinite, so it does not cut anything away.
    node.kind = Node::kInfinite;
  }
  return node;
}

scene::SharedBytes EmfPlusObjectParser::ReadImage() {
  enum Type { kUnknown, kBitmap, kMetafile };
  reader_.Skip(4);  // version
  const int32_t type = reader_.ReadInt32();
  // Null means that there is no image: Parse then gives nothing, while ReadTexture throws.
  if (type == kUnknown) return nullptr;
  if (type == kMetafile) return ReadMetafile();
  if (type != kBitmap) ThrowUnknown("image type", type);
  return ReadPixelData();
}

// Rows of pixels, or the file of an image.
scene::SharedBytes EmfPlusObjectParser::ReadPixelData() {
  constexpr int32_t kPixels = 0, kCompressed = 1, kIndexed = 0x10000;
  const int32_t width = reader_.ReadInt32(), height = reader_.ReadInt32();
  const int32_t stride = reader_.ReadInt32(), format = reader_.ReadInt32();
  const int32_t type = reader_.ReadInt32();
  // The data is already an image file here, so the sizes and the format read above are not needed.
  if (type == kCompressed) return Share(reader_.ReadUpTo(reader_.Remaining()));
  if (type != kPixels) ThrowUnknown("bitmap type", type);
  std::span<const uint8_t> palette;
  if ((format & kIndexed) != 0) {
    reader_.Skip(4);  // style
    // Four bytes an entry, so 256 colours take 1024. The product is made in 64 bits to hold for
    // large counts.
    palette = reader_.ReadBytes(int64_t{reader_.ReadInt32()} * 4);
  }
  // Paid before the bitmap is made, so that a huge size is charged before memory is taken for it.
  scene::PayForPixels(int64_t{width} * height);
  const auto bitmap = drawing::Bitmap::FromPixelData(width, height, stride, format, palette,
                                                     reader_.ReadUpTo(reader_.Remaining()));
  // Encoding the pixels lets GetNode treat them like an embedded file.
  return Share(raster::EncodePng(bitmap.Pixels()));
}

scene::SharedBytes EmfPlusObjectParser::ReadMetafile() {
  constexpr int32_t kPlaceableWmf = 2;
  const int32_t type = reader_.ReadInt32();
  // A negative size counts as zero.
  const int64_t size = std::max(reader_.ReadInt32(), 0);
  if (type != kPlaceableWmf) return Share(reader_.ReadUpTo(size));
  // Its header of 22 bytes is filled up to a multiple of four, and the size leaves it out.
  reader_.Require(1, 24);
  // This may give fewer bytes than asked for, but the check above makes sure of the 24 that the
  // erase below needs.
  const auto stored = reader_.ReadUpTo(24 + size);
  auto file = std::make_shared<std::vector<uint8_t>>(stored.begin(), stored.end());
  // Bytes 22 and 23 are the filling. With a size of 100, 124 bytes are read and 122 kept.
  file->erase(file->begin() + 22, file->begin() + 24);
  return file;
}

EmfPlusFontObject EmfPlusObjectParser::ReadFont() {
  constexpr int32_t kUnderlined = 4;
  EmfPlusFontObject font;
  reader_.Skip(4);  // version
  font.emSize = reader_.ReadSingle();
  font.unit = reader_.ReadInt32();
  const int32_t style = reader_.ReadInt32();
  // Underlining is kept apart from the style, and unknown bits are dropped.
  font.style = style & (text::kBold | text::kItalic | text::kStrikeout);
  font.isUnderlined = (style & kUnderlined) != 0;
  reader_.Skip(4);
  const Text name = reader_.ReadUnicodeString(reader_.ReadInt32());
  // The name ends at its first zero. Without one, find gives npos and the whole name is kept.
  font.familyName = name.substr(0, name.find(u'\0'));
  return font;
}

EmfPlusStringFormat EmfPlusObjectParser::ReadStringFormat() {
  EmfPlusStringFormat format;
  reader_.Skip(4);  // version
  format.flags = reader_.ReadUInt32();
  reader_.Skip(4);  // language
  format.alignment = reader_.ReadInt32();
  format.lineAlignment = reader_.ReadInt32();
  reader_.Skip(16);  // digits, tabs and hot keys
  format.leadingMargin = reader_.ReadSingle();
  format.trailingMargin = reader_.ReadSingle();
  format.tracking = reader_.ReadSingle();
  format.trimming = reader_.ReadInt32();
  return format;
}

}  // namespace korvo::metafile
