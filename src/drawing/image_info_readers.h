#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "common/binary_reader.h"
#include "drawing/image_format.h"

namespace korvo::drawing {

// What a file of each format declares; for metafiles see metafile_door.h.
ImageInfo ReadPictInfo(std::span<const uint8_t> file);
ImageInfo ReadJpegInfo(std::span<const uint8_t> file);
ImageInfo ReadPngInfo(std::span<const uint8_t> file);
ImageInfo ReadBmpInfo(std::span<const uint8_t> file);
ImageInfo ReadTiffInfo(std::span<const uint8_t> file);
ImageInfo ReadGifInfo(std::span<const uint8_t> file);
ImageInfo ReadIconInfo(std::span<const uint8_t> file);  // of its first picture

// One directory of tags: a TIFF file's first, or that inside the EXIF block of a JPEG. Where the
// data is no TIFF, every field keeps its value.
struct TiffInfoReader {
  // `file` begins with the TIFF header, to which all offsets count.
  explicit TiffInfoReader(std::span<const uint8_t> file);

  int32_t width = 0, height = 0;
  std::vector<uint16_t> bitsPerSample = {0};
  int32_t compression = 1;
  int32_t photometricInterpretation = 32767;
  int32_t orientation = 1;  // from 5 on, the picture lies on its side
  int32_t planarConfiguration = 1;
  int32_t inkSet = 1;
  int32_t samplesPerPixel = 1;
  int32_t numberOfInks = 4;
  // Whole numbers, as the file counts them.
  double horizontalResolution = 0, verticalResolution = 0;
  int32_t resolutionUnit = 2;  // 2 inch, 3 centimetre

 private:
  void ReadEntry(BinaryReaderHelper& reader);
};

// The start of a file that may be text, in which markers are looked for.
class TextEncodingSniffer {
 public:
  explicit TextEncodingSniffer(std::span<const uint8_t> file);

  // Looks at twice as much from now on.
  void ReadMore() { size_ *= 2; }
  bool Contains(std::string_view marker) const;

 private:
  std::string_view text_;  // behind the byte order mark
  size_t size_ = 512;
};

}  // namespace korvo::drawing
