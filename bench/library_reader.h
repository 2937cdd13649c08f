#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

#include "bench/sharp_scenes.h"
#include "tests/support/gray_picture.h"

// Scanners as their callers have them: shared libraries, each in a process of its own.
namespace korvo::bench {

// A file that lies in memory, for other processes to read.
class SharedPicture {
 public:
  SharedPicture();
  ~SharedPicture();
  SharedPicture(const SharedPicture&) = delete;
  SharedPicture& operator=(const SharedPicture&) = delete;

  // As a PNG that was not compressed.
  void Store(const peers::GrayPicture& picture);
  std::string Path() const;

 private:
  int file_;
};

class LibraryReader {
 public:
  struct Answer {
    std::vector<Found> found = {};
    double milliseconds = 0;  // of processor time
    std::string fault = {};   // what became of the process instead
    bool isLate = false;
  };

  explicit LibraryReader(std::string library) : library_(std::move(library)) {}
  ~LibraryReader() { Stop(); }
  LibraryReader(const LibraryReader&) = delete;
  LibraryReader& operator=(const LibraryReader&) = delete;

  // `type` is a BarCodeType to look for alone, or 0. Starts the process where none runs, and ends
  // it where it has not answered in time.
  Answer Read(const std::string& picture, int32_t type, std::chrono::milliseconds limit);

 private:
  void Start();
  int Stop();

  std::string library_;
  pid_t process_ = 0;
  std::FILE *questions_ = nullptr, *answers_ = nullptr;
};

// What that process does. Programs that have a LibraryReader call this first in main(): it does not
// return where they were started for it.
void AnswerIfAsked(int argc, char** argv);

}  // namespace korvo::bench
