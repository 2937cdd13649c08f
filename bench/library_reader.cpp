/*
 * Runs a scanner library in a child process and reads back what it finds, so that a crash or a
 * hang there ends only the child. A picture is stored as a PNG in memory and named by a path under
 * /proc that the child can open. The parent starts its own program again with a special argument,
 * writes one line per picture to the child's input, and reads zero-ended fields from its output.
 * Both ends must agree on the order of these fields. After a fault the child is stopped, and the
 * next read starts a new one.
 */
#include "bench/library_reader.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <stdexcept>

#include "korvo/korvo_barcode.h"

namespace korvo::bench {
namespace {

constexpr char kAnswers[] = "--answers-for";

// Four bytes, the highest first, as PNG wants its numbers: 300 becomes 0, 0, 1, 44.
void AddNumber(std::vector<uint8_t>& bytes, size_t number) {
  for (int shift = 24; shift >= 0; shift -= 8)
    bytes.push_back(static_cast<uint8_t>(number >> shift));
}

void AddChunk(std::vector<uint8_t>& png, const char* name, const std::vector<uint8_t>& data) {
  // The length counts the data alone, but the checksum covers the name and the data, so `start` is
  // taken after the length is written.
  AddNumber(png, data.size());
  const size_t start = png.size();
  png.insert(png.end(), name, name + 4);
  png.insert(png.end(), data.begin(), data.end());
  AddNumber(png, crc32_z(0, &png[start], png.size() - start));
}

std::vector<uint8_t> StorePng(const peers::GrayPicture& picture) {
  constexpr int kBits = 8, kGray = 0;
  std::vector<uint8_t> header;
  AddNumber(header, picture.width);
  AddNumber(header, picture.height);
  header.insert(header.end(), {kBits, kGray, 0, 0, 0});
  std::vector<uint8_t> rows;
  rows.reserve(picture.pixels.size() + picture.height);
  for (auto row = picture.pixels.begin(); row != picture.pixels.end(); row += picture.width) {
    rows.push_back(0);  // no filter
    rows.insert(rows.end(), row, row + picture.width);
  }
  std::vector<uint8_t> data(compressBound(rows.size()));
  // Goes in as the room there is and comes back as the bytes used, to which the buffer is then
  // cut.
  uLongf size = data.size();
  if (compress2(data.data(), &size, rows.data(), rows.size(), Z_NO_COMPRESSION) != Z_OK) {
    throw std::runtime_error("A picture could not be stored.");
  }
  data.resize(size);
  std::vector<uint8_t> png = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
  png.reserve(data.size() + 100);
  AddChunk(png, "IHDR", header);
  AddChunk(png, "IDAT", data);
  AddChunk(png, "IEND", {});
  return png;
}

// Functions of a library, by their names.
struct Functions {
  // RTLD_NOW resolves the functions that the library needs at once, so one that is missing shows
  // here and not in the middle of a scan.
  explicit Functions(const char* path) : library(dlopen(path, RTLD_NOW | RTLD_LOCAL)) {
    if (!library) throw std::runtime_error(dlerror());
  }
  // The first argument is there only for its type: the declaration in the header gives the
  // signature to which the found address is cast.
  template <typename Function>
  Function* Get(Function*, const char* name) const {
    void* found = dlsym(library, name);
    if (!found) throw std::runtime_error(std::string("The library has no ") + name);
    return reinterpret_cast<Function*>(found);
  }
  void* library;
};
#define KORVO_FUNCTION(name) const auto name = functions.Get(&::name, #name)

// Fields end with a zero byte: the time, how many results there are, then text, check characters
// and type of each.
void AnswerAll(const char* path) {
  const Functions functions(path);
  KORVO_FUNCTION(BarcodeScanner_ScanInfoFB);
  KORVO_FUNCTION(BarcodeInfo_get_DataString);
  KORVO_FUNCTION(BarcodeInfo_checkSum);
  KORVO_FUNCTION(Korvo_GetIntPtr);
  KORVO_FUNCTION(Korvo_GetStringValue);
  KORVO_FUNCTION(Korvo_FreeAllAllocated);
  const auto tell = [](const char* field) {
    std::fwrite(field, 1, std::strlen(field) + 1, stdout);
  };
  int type;
  char picture[200];
  // Ends when the parent closes the pipe. 199 characters and the closing zero fill the buffer, and
  // a path must hold no white space.
  while (std::scanf("%d %199s", &type, picture) == 2) {
    char* error = nullptr;
    const std::clock_t start = std::clock();
    const IntPtrArray infos = BarcodeScanner_ScanInfoFB(picture, type, &error);
    // Clock ticks to milliseconds: 2500 ticks at 1000000 a second are 2.5.
    tell(std::to_string(1e3 * (std::clock() - start) / CLOCKS_PER_SEC).c_str());
    const int count = error ? 0 : infos.count;
    tell(std::to_string(count).c_str());
    // Few stand in the record itself, many behind its first entry.
    const char* handles = reinterpret_cast<const char*>(&infos) + offsetof(IntPtrArray, data);
    // Up to 10 handles are read from `data` itself; with 11, its first entry is taken as the
    // address where all of them lie.
    if (count > 10) handles = reinterpret_cast<const char*>(infos.data[0]);
    for (int i = 0; i < count; ++i) {
      KorvoHandle info;
      std::memcpy(&info, handles + i * sizeof info, sizeof info);
      tell(BarcodeInfo_get_DataString(info, &error));
      tell(BarcodeInfo_checkSum(info, &error));
      tell(Korvo_GetStringValue(Korvo_GetIntPtr(info, "BarCodeReadType", ""), "ToString", ""));
    }
    // Output to a pipe is held back until its buffer is full, so without this the parent would
    // wait for an answer already given.
    std::fflush(stdout);
    Korvo_FreeAllAllocated();
  }
}

}  // namespace

SharedPicture::SharedPicture() : file_(memfd_create("picture", MFD_CLOEXEC)) {
  if (file_ < 0) throw std::runtime_error("No file in memory can be had.");
}

SharedPicture::~SharedPicture() { close(file_); }

// Holds only while this object lives, as the number is that of its open descriptor.
std::string SharedPicture::Path() const {
  return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(file_);
}

void SharedPicture::Store(const peers::GrayPicture& picture) {
  const std::vector<uint8_t> png = StorePng(picture);
  // Emptied first, or a shorter picture would keep the tail of the one before.
  bool isStored = ftruncate(file_, 0) == 0;
  for (size_t at = 0; isStored && at < png.size();) {
    const ssize_t written = pwrite(file_, &png[at], png.size() - at, static_cast<off_t>(at));
    isStored = written > 0;
    // A failed write returns -1, which must not move the position back.
    at += std::max<ssize_t>(written, 0);
  }
  if (!isStored) throw std::runtime_error("There is no memory for a picture.");
}

void LibraryReader::Start() {
  int questions[2], answers[2];
  if (pipe2(questions, O_CLOEXEC) != 0 || pipe2(answers, O_CLOEXEC) != 0) {
    throw std::runtime_error("No pipe can be had.");
  }
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  // The copies made here stay open in the new program, while the pipe ends themselves close on
  // exec. Otherwise the child would hold a writing end of its own input and never see it end.
  posix_spawn_file_actions_adddup2(&actions, questions[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, answers[1], STDOUT_FILENO);
  std::string name = program_invocation_short_name, flag = kAnswers;
  char* arguments[] = {name.data(), flag.data(), library_.data(), nullptr};
  const int error = posix_spawn(&process_, "/proc/self/exe", &actions, nullptr, arguments, environ);
  posix_spawn_file_actions_destroy(&actions);
  // The parent must give up the child's ends: while it held a writing end of the answers, the
  // child's death would not show as end of file.
  close(questions[0]);
  close(answers[1]);
  questions_ = fdopen(questions[1], "w");
  answers_ = fdopen(answers[0], "r");
  if (error != 0) throw std::runtime_error("No process can be had.");
}

// Returns the wait status, or 0 where no process runs. A child that has already ended keeps its
// own status despite the kill, so the caller can learn what ended it.
int LibraryReader::Stop() {
  if (process_ == 0) return 0;
  std::fclose(questions_);
  std::fclose(answers_);
  kill(process_, SIGKILL);
  int status = 0;
  waitpid(process_, &status, 0);
  process_ = 0;
  return status;
}

LibraryReader::Answer LibraryReader::Read(const std::string& picture, int32_t type,
                                          std::chrono::milliseconds limit) {
  if (process_ == 0) Start();
  std::fprintf(questions_, "%d %s\n", type, picture.c_str());
  std::fflush(questions_);
  pollfd ready{fileno(answers_), POLLIN, 0};
  // Zero means that time ran out. A child that died closes its pipe, which also wakes the poll,
  // and is noticed below as end of file.
  if (poll(&ready, 1, static_cast<int>(limit.count())) == 0) {
    Stop();
    return {.fault = "no answer", .isLate = true};
  }
  Answer answer;
  // Reads up to the zero byte. End of file is negative and stops the loop too, but sets the fault.
  const auto next = [&] {
    std::string field;
    int c;
    while ((c = std::getc(answers_)) > 0) field += static_cast<char>(c);
    if (c == EOF) answer.fault = "died";
    return field;
  };
  answer.milliseconds = std::atof(next().c_str());
  for (int count = std::atoi(next().c_str()); count > 0 && answer.fault.empty(); --count) {
    Found& found = answer.found.emplace_back();
    found.text = next();
    found.check = next();
    found.type = static_cast<BarCodeReadType>(std::atoll(next().c_str()));
  }
  // Results cut short are dropped. A signal gives the fault its name; a child that left by itself,
  // as with exit code 2, stays "died".
  if (!answer.fault.empty()) {
    answer.found.clear();
    const int status = Stop();
    if (WIFSIGNALED(status)) answer.fault = strsignal(WTERMSIG(status));
  }
  return answer;
}

void AnswerIfAsked(int argc, char** argv) {
  if (argc != 3 || std::strcmp(argv[1], kAnswers) != 0) return;
  // The kernel kills this process when its parent ends, so none is left behind.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  try {
    AnswerAll(argv[2]);
  } catch (const std::runtime_error& error) {
    std::fprintf(stderr, "%s\n", error.what());
    std::exit(2);
  }
  std::exit(0);
}

}  // namespace korvo::bench
