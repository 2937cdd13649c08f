#pragma once

#include <cstdint>
#include <memory>
#include <string>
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
  UnicodeRange unicodeRanges;  // as the font claims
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

// The table directories of a font file. It may be a collection: several faces, each with a
// directory of its own.
class SfntTableDirectory {
 public:
  explicit SfntTableDirectory(Stream& stream);

  bool IsCollection() const { return isCollection_; }
  int FaceCount() const { return static_cast<int>(faceOffsets_.size()); }  // 0: not a font

  // Turns to the tables of a face. InvalidOperationException where there is no such face.
  void SelectFace(int index);

  // 0x00010000, or "OTTO" for PostScript outlines.
  uint32_t Version() const { return version_; }
  std::vector<std::string> Tags() const;
  // Tags have four characters: "cmap", "CFF ".
  bool HasTable(const char* tag) const { return Find(tag) != nullptr; }
  // The table, or as much of its start as `most` allows. InvalidOperationException for a table
  // that the face lacks or that leaves the file.
  std::vector<uint8_t> ReadTableBytes(const char* tag, size_t most = kMaxTableBytes);

 private:
  static constexpr size_t kMaxTableBytes = size_t{256} << 20;

  struct Record {
    uint32_t tag, offset, length;
  };
  const Record* Find(const char* tag) const;
  std::vector<uint8_t> ReadBytes(int64_t offset, size_t count);

  Stream& stream_;
  std::vector<uint8_t> start_;  // of the file
  bool isCollection_ = false;
  std::vector<uint32_t> faceOffsets_;
  uint32_t version_ = 0;         // of the selected face
  std::vector<Record> records_;  // of the selected face, by tag
};

}  // namespace korvo::text
