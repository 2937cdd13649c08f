#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/stream.h"

namespace korvo::text {

// The bytes of a font, wherever they are.
class FontFile {
 public:
  virtual ~FontFile() = default;

  virtual std::unique_ptr<Stream> OpenRead() const = 0;  // IOException if it cannot be read
  virtual int64_t GetLength() const = 0;                 // 0 if it does not exist
  virtual bool Exists() const = 0;
};

class FontFileSource : public FontFile {
 public:
  explicit FontFileSource(std::string path) : path_(std::move(path)) {}

  const std::string& Path() const { return path_; }
  std::unique_ptr<Stream> OpenRead() const override;
  int64_t GetLength() const override;
  bool Exists() const override;

 private:
  std::string path_;
};

class FontMemorySource : public FontFile {
 public:
  explicit FontMemorySource(std::vector<uint8_t> bytes)
      : bytes_(std::make_shared<const std::vector<uint8_t>>(std::move(bytes))) {}

  const std::shared_ptr<const std::vector<uint8_t>>& Bytes() const { return bytes_; }
  std::unique_ptr<Stream> OpenRead() const override;
  int64_t GetLength() const override { return static_cast<int64_t>(bytes_->size()); }
  bool Exists() const override { return true; }

 private:
  std::shared_ptr<const std::vector<uint8_t>> bytes_;
};

using FontFileList = std::vector<std::shared_ptr<const FontFile>>;

// Something that knows font files. Of two equal faces, the one from the source with the higher
// priority is used.
class FontSource {
 public:
  explicit FontSource(int priority = 0) : priority_(priority) {}
  virtual ~FontSource() = default;

  int Priority() const { return priority_; }
  virtual FontFileList GetFiles() const = 0;

 private:
  int priority_;
};

struct FontDirectories {
  // The user's own folder, empty where there is none, then those of the system.
  static std::vector<std::string> UnixFontFolders();
};

// All files below some folders, whatever they are: each one once, in the order of their names.
class FontFolderScanner : public FontSource {
 public:
  explicit FontFolderScanner(std::vector<std::string> folders = FontDirectories::UnixFontFolders(),
                             int priority = 0)
      : FontSource(priority), folders_(std::move(folders)) {}

  const std::vector<std::string>& GetFontFolders() const { return folders_; }
  FontFileList GetFiles() const override;

 private:
  std::vector<std::string> folders_;
};

}  // namespace korvo::text
