#include "bench/reader_race.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <limits>
#include <sstream>

#include "common/errors.h"
#include "common/text.h"
#include "drawing/image.h"
#include "raster/image_file.h"
#include "scanner/scan_pipeline.h"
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

// Lines with the time in milliseconds and the length of each text, which follows it.
std::string Measure(const std::function<Texts()>& read, int times) {
  // The first reading of a process pays for every page of memory that it touches.
  Texts texts = read();
  // The quickest: others may be busy on the same machine.
  std::clock_t ticks = std::numeric_limits<std::clock_t>::max();
  for (int i = 0; i < times; ++i) {
    const std::clock_t start = std::clock();
    texts = read();
    ticks = std::min(ticks, std::clock() - start);
  }
  std::string message = std::to_string(1e3 * ticks / CLOCKS_PER_SEC) + '\n';
  for (const std::string& text : texts) message += std::to_string(text.size()) + '\n' + text;
  return message;
}

Reading ReadApart(const std::function<Texts()>& read, int times) {
  int ends[2];
  if (pipe(ends) != 0) throw IOException("No pipe can be had.");
  const pid_t child = fork();
  if (child == 0) {
    close(ends[0]);
    // Others tell of their doubts there.
    if (!std::freopen("/dev/null", "w", stderr)) _exit(1);
    const std::string message = Measure(read, times);
    for (size_t sent = 0; sent < message.size();) {
      sent += std::max<ssize_t>(0, write(ends[1], message.data() + sent, message.size() - sent));
    }
    _exit(0);
  }
  close(ends[1]);
  std::string message;
  char buffer[4096];
  for (ssize_t got = 0; (got = ::read(ends[0], buffer, sizeof buffer)) > 0;) {
    message.append(buffer, got);
  }
  close(ends[0]);
  waitpid(child, nullptr, 0);
  Reading reading;
  std::stringstream parts(message);
  std::string line;
  if (std::getline(parts, line)) reading.milliseconds = std::stod(line);
  while (std::getline(parts, line)) {
    std::string& text = reading.texts.emplace_back(std::stoul(line), '\0');
    parts.read(text.data(), static_cast<std::streamsize>(text.size()));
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
  using enum BarCodeReadType;
  scanner::ScanContext context(scanner::GrayImage(picture.pixels, picture.width),
                               {.readTypes = types});
  scanner::ScanPipeline(context.Settings()).Process(context);
  Texts texts;
  for (const auto& result : context.Results()) {
    // The check character of a VIN stands in its midst.
    const bool isToldElsewhere = !Contains(
        result.readType, Code128 | GS1Code128 | Code11 | Code93Standard | Code93Extended | VIN);
    texts.push_back(ToUtf8(isToldElsewhere ? result.Text() + result.checkText : result.Text()));
  }
  return texts;
}

size_t CountReaders() {
  const char* peers = std::getenv("PEERS");
  return peers && std::string(peers) == "0" ? 1 : kReaders.size();
}

std::array<Reading, 3> Race(const peers::GrayPicture& picture, BarCodeReadType types,
                            const std::string& zxingFormats, int times, bool zxingShrinks) {
  const auto readOurs = [&] { return ReadKorvo(picture, types); };
  if (CountReaders() == 1) return {ReadApart(readOurs, times)};
  return {
      ReadApart(readOurs, times),
      ReadApart([&] { return TextsOf(peers::ReadZxing(picture, zxingFormats, zxingShrinks)); },
                times),
      ReadApart([&] { return TextsOf(peers::ReadZbar(picture)); }, times),
  };
}

void Save(const peers::GrayPicture& picture, const std::string& name) {
  const char* folder = std::getenv("SAVE");
  if (!folder) return;
  raster::Pixels pixels(picture.width, picture.height);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const uint32_t gray = picture.At(x, y);
      raster::SetArgb(pixels.Row(y) + 4 * x, 0xFF000000 | gray << 16 | gray << 8 | gray);
    }
  }
  const std::vector<uint8_t> png = raster::EncodePng(pixels);
  std::ofstream file(std::string(folder) + "/" + name + ".png", std::ios::binary);
  file.write(reinterpret_cast<const char*>(png.data()), std::ssize(png));
}

}  // namespace korvo::bench
