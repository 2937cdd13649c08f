/*
 * Finds font files on disk and opens their bytes from a path or from memory. FontFolderScanner
 * sends one DirectoryWalker through all its folders in turn and wraps each path found in a
 * FontFileSource. The walker remembers files and folders by device and number, not by path. No
 * file is opened during the search, so the result may hold files that are no fonts.
 */
#include "text/tables/font_file.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

#include "common/limits.h"

namespace korvo::text {
namespace {

bool IsFolder(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

// Lists the files below folders. A file or folder that links lead to more than once is taken once,
// so a link to a folder above itself ends the walk and not the process.
class DirectoryWalker {
 public:
  void CollectFiles(const std::string& folder) {
    // A path that does not exist or is no folder is passed over without an error, which the list
    // of usual folders relies on.
    struct stat info;
    if (stat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode)) Walk(folder, info, 1);
  }
  std::vector<std::string>& Paths() { return paths_; }

 private:
  struct Entry {
    std::string name;
    bool isKnownFile;  // no link, so that its number in the folder is its own
    ino_t number;
    bool operator<(const Entry& other) const { return name < other.name; }
  };

  void Walk(const std::string& folder, const struct stat& folderInfo, int depth) {
    // The folder is marked before its entries are read, so a link back to it from below finds it
    // already known.
    if (!IsNew(folderInfo.st_dev, folderInfo.st_ino)) return;
    // Folders wait until all files beside them are taken. With a/x.ttf and b.ttf in one folder,
    // b.ttf comes first, and the limit on files is spent on the upper levels before the lower
    // ones.
    std::vector<std::pair<std::string, struct stat>> folders;
    for (const Entry& entry : EntriesOf(folder)) {
      if (paths_.size() >= limits::kMaxFontFiles) return;
      std::string path = folder + "/" + entry.name;
      struct stat info = {};
      // The entry already tells enough about a plain file, which saves a call of stat for each.
      // Links, folders and entries of unknown type need stat, which follows links.
      if (entry.isKnownFile) {
        if (IsNew(folderInfo.st_dev, entry.number)) paths_.push_back(std::move(path));
      } else if (stat(path.c_str(), &info) != 0) {
        // A link that leads nowhere, or a file that has gone since the folder was read.
        continue;
      } else if (S_ISDIR(info.st_mode)) {
        folders.emplace_back(std::move(path), info);
      } else if (S_ISREG(info.st_mode) && IsNew(info.st_dev, info.st_ino)) {
        paths_.push_back(std::move(path));
      }
    }
    // The folder given to CollectFiles has depth 1; those below the last level are dropped.
    if (depth == limits::kMaxFontFolderDepth) return;
    for (const auto& [path, info] : folders) Walk(path, info, depth + 1);
  }

  // Sorted by name; none for a folder that cannot be read.
  static std::vector<Entry> EntriesOf(const std::string& folder) {
    std::vector<Entry> entries;
    DIR* directory = opendir(folder.c_str());
    if (!directory) return entries;
    while (const dirent* entry = readdir(directory)) {
      const std::string_view name = entry->d_name;
      if (name == "." || name == "..") continue;
      entries.push_back({std::string(name), entry->d_type == DT_REG, entry->d_ino});
    }
    closedir(directory);
    // The system lists entries in no fixed order. Sorting makes the same folders give the same
    // list each time.
    std::sort(entries.begin(), entries.end());
    return entries;
  }

  // Numbers are unique only within a device, hence the pair. Two hard links to one file share it
  // and count as one file.
  bool IsNew(dev_t device, ino_t number) { return seen_.emplace(device, number).second; }

  std::set<std::pair<dev_t, ino_t>> seen_;
  std::vector<std::string> paths_;
};

}  // namespace

std::unique_ptr<Stream> FontFileSource::OpenRead() const {
  return std::make_unique<FileStream>(path_, FileAccess::Read);
}

int64_t FontFileSource::GetLength() const {
  struct stat info;
  return stat(path_.c_str(), &info) == 0 ? info.st_size : 0;
}

bool FontFileSource::Exists() const {
  struct stat info;
  return stat(path_.c_str(), &info) == 0;
}

std::unique_ptr<Stream> FontMemorySource::OpenRead() const {
  return std::make_unique<MemoryStream>(*bytes_);
}

std::vector<std::string> FontDirectories::UnixFontFolders() {
  std::string own;
  if (const char* home = std::getenv("HOME"); home && *home) {
    own = std::string(home) + "/.local/share/fonts";
    // The older folder is used only if it exists and the newer one does not. If both are missing,
    // the newer path stays and the walker passes over it. Without HOME the entry is empty.
    if (const std::string old = std::string(home) + "/.fonts"; !IsFolder(own) && IsFolder(old)) {
      own = old;
    }
  }
  return {own,
          "/usr/share/fonts",
          "/usr/local/share/fonts",
          "/usr/share/X11/fonts",
          "/usr/X11R6/lib/X11/fonts",
          "/usr/lib/X11/fonts",
          "/usr/local/lib/X11/fonts",
          "/opt/share/fonts"};
}

FontFileList FontFolderScanner::GetFiles() const {
  // One walker serves all folders, so a file that two of them lead to is listed once, under the
  // path found first.
  DirectoryWalker walker;
  for (const std::string& folder : folders_) {
    if (!folder.empty()) walker.CollectFiles(folder);
  }
  FontFileList files;
  files.reserve(walker.Paths().size());
  for (std::string& path : walker.Paths()) {
    files.push_back(std::make_shared<FontFileSource>(std::move(path)));
  }
  return files;
}

}  // namespace korvo::text
