#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/stream.h"
#include "text/font_face.h"

namespace korvo::text {

// One face of one font file, as a scan of the installed fonts sees it.
struct FontFaceRecord {
  std::shared_ptr<const FontFile> file;
  int faceIndex = 0;
  Text familyName, fullName;                 // may be empty
  std::vector<Text> familyNames, fullNames;  // in all languages, sorted, each once but for its case
  int style = kRegular;
  int priority = 0;
  bool fromCollection = false;
  bool hasCffOutlines = false;
};

// Reads TrueType and OpenType files and collections of them (ISO/IEC 14496-22).
struct SfntFontParser {
  // One record for each face of a file, none for a file that is no font. Reads only the directory
  // and the tables head, name and OS/2. After a broken face of a collection the others are lost.
  static void DescribeFaces(std::vector<FontFaceRecord>& records,
                            const std::shared_ptr<const FontFile>& file, int priority);

  // Throws where the file has no such face or the face is broken.
  static std::shared_ptr<const FontFace> LoadFace(const std::shared_ptr<const FontFile>& file,
                                                  int faceIndex);
};

// The first table of a collection, which says where its faces are.
struct TrueTypeCollectionHeader {
  std::vector<uint32_t> offsets;

  // False where the stream holds no collection of a known version.
  bool Read(Stream& stream);
};

// The directory of one face: which tables it has and where they lie in the stream.
class SfntTableDirectory {
 public:
  explicit SfntTableDirectory(Stream& stream) : stream_(stream), length_(stream.Length()) {}

  // False where no face starts at `offset`; the directory is then as it was.
  bool TryReadOffsetTable(uint32_t offset);
  void ReadOffsetTable(uint32_t offset);  // InvalidOperationException instead

  // Tags have four characters: "cmap", "CFF ".
  bool HasTable(const char* tag) const { return Find(tag) != nullptr; }
  // The table, or as much of its start as `most` allows. InvalidOperationException for a table
  // that the face lacks or that leaves the file.
  std::vector<uint8_t> ReadTableBytes(const char* tag, size_t most = kMaxTableBytes) const;

 private:
  static constexpr size_t kMaxTableBytes = size_t{256} << 20;

  struct Record {
    uint32_t tag, offset, length;
  };
  const Record* Find(const char* tag) const;

  Stream& stream_;
  int64_t length_;
  std::vector<Record> records_;
};

}  // namespace korvo::text
