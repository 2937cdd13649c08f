// draw FILE OUT.png: shows any picture that the library reads as it sees it, a metafile above all.
// draw NAME=VALUE... OUT.png: draws a barcode as a caller gets it whose settings are these, by the
// names of the exported functions: draw Type=11 Data=4006381333931 BarHeight=20 OUT.png. The types
// stand in include/korvo/korvo_barcode.h, colours are written 0xFFRRGGBB.

#include <charconv>
#include <cstdio>
#include <fstream>
#include <span>
#include <string_view>
#include <vector>

#include "common/stream.h"
#include "drawing/image.h"
#include "interface/barcode_generator.h"

namespace korvo::bench {
namespace {

using interface::BarcodeSettings, interface::Box, interface::TypeOf;

// Takes the whole text or throws: "12mm" stops at the first m, and from_chars accepts neither
// leading spaces nor a plus sign.
template <typename Number>
Number Parse(std::string_view text, int base = 10) {
  Number number{};
  const char* end = text.data() + text.size();
  std::from_chars_result read;
  // The overload for floating point has no base, so `base` counts for whole numbers alone.
  if constexpr (std::is_floating_point_v<Number>) {
    read = std::from_chars(text.data(), end, number);
  } else {
    read = std::from_chars(text.data(), end, number, base);
  }
  if (read.ec != std::errc() || read.ptr != end) {
    throw FormatException("'" + std::string(text) + "' is no number.");
  }
  return number;
}

// Types are told apart by the address of their description, which works because TypeOf hands out
// the same object for the same type. A new kind of setting needs a line here, or it ends in the
// exception below.
interface::Object ToObject(std::string_view text, const interface::Type& type) {
  if (&type == &TypeOf<Text>()) return Box(FromUtf8(text));
  if (&type == &TypeOf<float>()) return Box(Parse<float>(text));
  // Anything but these two words means false, without an error.
  if (&type == &TypeOf<bool>()) return Box(text == "true" || text == "1");
  if (&type == &TypeOf<interface::Color>()) {
    // With base 16, from_chars does not know the prefix and would stop at the x.
    if (text.starts_with("0x")) text.remove_prefix(2);
    return Box(interface::Color::FromArgb(Parse<uint32_t>(text, 16)));
  }
  // Enums are given as numbers and boxed as int32_t, not as the enum itself.
  if (&type == &TypeOf<int32_t>() || type.isEnum) return Box(Parse<int32_t>(text));
  throw NotSupportedException("'" + std::string(text) + "' cannot be given here.");
}

void Set(const interface::Object& settings, std::string_view assignment) {
  // Split at the first sign only, so that a value may contain more of them: "Data=a=b" sets Data
  // to "a=b". Without any sign no member matches, and the exception follows.
  const size_t equals = assignment.find('=');
  const std::string_view name = assignment.substr(0, equals);
  for (const interface::Member& member : interface::MembersOf<BarcodeSettings>()) {
    if (equals == std::string_view::npos || member.name != name) continue;
    return member.write(settings, ToObject(assignment.substr(equals + 1), *member.type));
  }
  throw ArgumentException("'" + std::string(assignment) + "' sets none of a barcode's settings.");
}

std::vector<uint8_t> Draw(std::span<const char* const> what) {
  // A single argument is a file, except for Data, which is enough to draw a barcode alone.
  // "Type=11" by itself would be looked for as a file.
  if (what.size() == 1 && !std::string_view(what[0]).starts_with("Data=")) {
    FileStream file(what[0], FileAccess::Read);
    return drawing::ImageLoader::ToPngBytes(file);
  }
  const auto settings = std::make_shared<BarcodeSettings>();
  // The box shares the settings with the pointer here, so that what Set writes reaches the
  // generator.
  for (const char* assignment : what) Set(Box(settings), assignment);
  return interface::BarCodeGenerator(settings).GenerateImageBytes();
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 3) {
    std::fprintf(stderr, "usage: draw FILE|NAME=VALUE... OUT.png\n");
    return 2;
  }
  try {
    // All between the program's name and the last argument. The output is opened only after
    // drawing, so an error in the settings leaves an older file as it was.
    const auto png = korvo::bench::Draw(std::span(argv + 1, argc - 2));
    std::ofstream file(argv[argc - 1], std::ios::binary);
    file.write(reinterpret_cast<const char*>(png.data()), std::ssize(png));
    // A stream that could not be opened or written fails here too, so this one test covers all of
    // it.
    if (file.flush()) return 0;
    std::fprintf(stderr, "'%s' cannot be written.\n", argv[argc - 1]);
  } catch (const korvo::Exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
  }
  return 1;
}
