/*
 * Runs several readers on one picture and gathers their texts and the shortest processor time of
 * each. A reader that may crash works in a forked child, which sends its result through a pipe,
 * while builds named by PEERS answer through a LibraryReader. The list of builds is shared state:
 * AdmitBuilds must fill it before the first call of Readers(), which keeps its names from then on.
 * Race puts its results in the same order as those names.
 */
#include "bench/reader_race.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <limits>
#include <memory>
#include <sstream>

#include "bench/library_reader.h"
#include "common/errors.h"
#include "common/text.h"
#include "drawing/image.h"
#include "raster/image_file.h"
#include "tests/support/read_picture.h"
#include "tests/support/zbar_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::bench {
namespace {

using Texts = std::vector<std::string>;

Texts TextsOf(const std::vector<peers::Reading>& readings) {
  Texts texts;
  for (const auto& reading : readings) texts.push_back(reading.text);
  return texts;
}

// With the check characters that other readers tell.
std::string Told(BarCodeReadType type, const std::string& text, const std::string& check) {
  using enum BarCodeReadType;
  // That of a VIN stands in its midst.
  const bool isToldElsewhere =
      !Contains(type, Code128 | GS1Code128 | Code11 | Code93Standard | Code93Extended | VIN);
  return isToldElsewhere ? text + check : text;
}

// Lines with the time in milliseconds and the length of each text, which follows it.
std::string Measure(const std::function<Texts()>& read, int times) {
  // The first reading of a process pays for every page of memory that it touches.
  Texts texts = read();
  // The quickest: others may be busy on the same machine.
  std::clock_t ticks = std::numeric_limits<std::clock_t>::max();
  // `times` must be at least 1, or the largest tick count would stay as the result.
  for (int i = 0; i < times; ++i) {
    const std::clock_t start = std::clock();
    texts = read();
    ticks = std::min(ticks, std::clock() - start);
  }
  // Since a length stands before each text, texts may hold line breaks themselves: "abc" and "de"
  // after 1.5 ms become "1.500000\n3\nabc2\nde".
  std::string message = std::to_string(1e3 * ticks / CLOCKS_PER_SEC) + '\n';
  for (const std::string& text : texts) message += std::to_string(text.size()) + '\n' + text;
  return message;
}

// A child that aborts before it writes leaves an empty message, which comes back as a Reading
// without texts and with 0 milliseconds, so the caller goes on.
Reading ReadApart(const std::function<Texts()>& read, int times) {
  int ends[2];
  if (pipe(ends) != 0) throw IOException("No pipe can be had.");
  const pid_t child = fork();
  if (child == 0) {
    close(ends[0]);
    // Others tell of their doubts there.
    if (!std::freopen("/dev/null", "w", stderr)) _exit(1);
    const std::string message = Measure(read, times);
    // A pipe may take just a part of a long message, so each write goes on where the last one
    // stopped.
    for (size_t sent = 0; sent < message.size();) {
      sent += std::max<ssize_t>(0, write(ends[1], message.data() + sent, message.size() - sent));
    }
    // Unlike exit(), this does not flush the output buffers copied from the parent, whose pending
    // lines would otherwise be printed twice.
    _exit(0);
  }
  // While the parent holds this end open, its read() never sees the end of the message.
  close(ends[1]);
  std::string message;
  char buffer[4096];
  for (ssize_t got = 0; (got = ::read(ends[0], buffer, sizeof buffer)) > 0;) {
    message.append(buffer, got);
  }
  close(ends[0]);
  // Waiting comes after reading: a child with more to say than the pipe holds would block in
  // write(), and both would wait forever.
  waitpid(child, nullptr, 0);
  Reading reading;
  std::stringstream parts(message);
  std::string line;
  if (std::getline(parts, line)) reading.milliseconds = std::stod(line);
  while (std::getline(parts, line)) {
    // getline() takes the length and its line break, read() exactly that many bytes, so the next
    // length starts right behind.
    std::string& text = reading.texts.emplace_back(std::stoul(line), '\0');
    parts.read(text.data(), static_cast<std::streamsize>(text.size()));
  }
  return reading;
}

// Another build of the library.
struct Build {
  // The name is cut to six characters of the file name without its extension: "libkorvo.so" gives
  // "libkor".
  explicit Build(const std::string& path)
      : name(std::filesystem::path(path).stem().string().substr(0, 6)),
        reader(std::make_unique<LibraryReader>(std::filesystem::absolute(path))) {}

  std::string name;
  std::unique_ptr<LibraryReader> reader;
};

std::vector<Build>& Builds() {
  static std::vector<Build> builds;
  return builds;
}

bool IsAlone() {
  const char* peers = std::getenv("PEERS");
  return !Builds().empty() || (peers && std::string_view(peers) == "0");
}

// Reads times + 1 times and keeps the texts of the last round. A late or faulty answer throws
// here, whereas a crash in ReadApart just reads nothing.
Reading Ask(const Build& build, const SharedPicture& file, int times) {
  constexpr std::chrono::minutes kLongest(2);
  Reading reading{{}, std::numeric_limits<double>::max()};
  for (int i = 0; i <= times; ++i) {
    const LibraryReader::Answer answer = build.reader->Read(file.Path(), 0, kLongest);
    if (answer.isLate || !answer.fault.empty()) {
      throw IOException(build.name + ": " + (answer.isLate ? "no answer" : answer.fault));
    }
    reading.texts.clear();
    for (const Found& found : answer.found) {
      reading.texts.push_back(Told(found.type, found.text, found.check));
    }
    // The first one pays for its memory.
    if (i > 0) reading.milliseconds = std::min(reading.milliseconds, answer.milliseconds);
  }
  return reading;
}

}  // namespace

peers::GrayPicture Load(const std::string& path) {
  FileStream file(path, FileAccess::Read);
  const Raster<uint8_t> gray = drawing::ImageLoader::ToGray(file).values;
  peers::GrayPicture picture(gray.Width(), gray.Height());
  std::ranges::copy(gray.Data(), picture.pixels.begin());
  return picture;
}

std::vector<std::string> ReadKorvo(const peers::GrayPicture& picture, BarCodeReadType types) {
  Texts texts;
  for (const auto& result : scanner::ScanPicture(picture, types)) {
    texts.push_back(Told(result.readType, ToUtf8(result.Text()), ToUtf8(result.checkText)));
  }
  return texts;
}

const std::vector<std::string>& Readers() {
  // Evaluated once, at the first call; a build admitted later would race without a name here.
  static const auto readers = [] {
    std::vector<std::string> names{kReaders[0]};
    if (!IsAlone()) names.insert(names.end(), kReaders.begin() + 1, kReaders.end());
    for (const Build& build : Builds()) names.push_back(build.name);
    return names;
  }();
  return readers;
}

void AdmitBuilds(int argc, char** argv) {
  AnswerIfAsked(argc, argv);
  const char* peers = std::getenv("PEERS");
  std::stringstream paths(peers ? peers : "");
  // "one.so:other.so" admits two builds, "0" none.
  for (std::string path; std::getline(paths, path, ':');) {
    if (path != "0") Builds().emplace_back(path);
  }
}

std::vector<Reading> Race(const peers::GrayPicture& picture, BarCodeReadType types,
                          const std::string& zxingFormats, int times, bool zxingShrinks) {
  std::vector<Reading> readings{ReadApart([&] { return ReadKorvo(picture, types); }, times)};
  if (!Builds().empty()) {
    static SharedPicture file;
    file.Store(picture);
    for (Build& build : Builds()) readings.push_back(Ask(build, file, times));
  } else if (!IsAlone()) {
    readings.push_back(ReadApart(
        [&] { return TextsOf(peers::ReadZxing(picture, zxingFormats, zxingShrinks)); }, times));
    readings.push_back(ReadApart([&] { return TextsOf(peers::ReadZbar(picture)); }, times));
  }
  // Filled up with empty readings, so that an index into kReaders is valid even where our scanner
  // ran alone; more than two builds keep all their entries.
  readings.resize(std::max(readings.size(), kReaders.size()));
  return readings;
}

void Save(const peers::GrayPicture& picture, const std::string& name) {
  const char* folder = std::getenv("SAVE");
  if (!folder) return;
  raster::Pixels pixels(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const uint32_t gray = picture.At(x, y);
      // A gray of 0x80 becomes the opaque 0xFF808080, four bytes a pixel.
      raster::SetArgb(pixels.Row(y) + 4 * x, 0xFF000000 | gray << 16 | gray << 8 | gray);
    }
  }
  const std::vector<uint8_t> png = raster::EncodePng(pixels);
  std::ofstream file(std::string(folder) + "/" + name + ".png", std::ios::binary);
  file.write(reinterpret_cast<const char*>(png.data()), std::ssize(png));
}

}  // namespace korvo::bench
