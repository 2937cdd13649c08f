// look PICTURE [FOLDER [TYPE]]: why is this not read? Prints what a scan for all types reads, or
// for one alone, and what it saw and dropped, with the reasons. Into the folder (/tmp/korvo-look
// unless told) it writes the pictures that the readers look at, each in grey and in black and
// white, and candidates.png, where green frames are what was read and red ones, with their numbers,
// what was dropped. Micro QR Codes are looked for only where a caller names them: here as little.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench/reader_race.h"
#include "common/errors.h"
#include "common/numbers.h"
#include "common/stream.h"
#include "drawing/image.h"
#include "raster/canvas.h"
#include "raster/image_file.h"
#include "scanner/scan_pipeline.h"
#include "text/font_family_registry.h"
#include "text/paragraph.h"

namespace korvo::bench {
namespace {

using scanner::GrayImage, scanner::ImageView, scanner::ScanContext, scanner::ScanNote;

constexpr uint32_t kGreen = 0xFF00A000, kRed = 0xFFE00000;

raster::Paint In(uint32_t argb) {
  raster::Paint paint;
  paint.argb = argb;
  return paint;
}

// Each pixel as a square with so many a side.
raster::Pixels ToPixels(const GrayImage& image, int scale = 1) {
  raster::Pixels pixels(scale * image.Width(), scale * image.Height());
  for (int y = 0; y < pixels.Height(); ++y) {
    for (int x = 0; x < pixels.Width(); ++x) {
      const uint32_t gray = image.Row(y / scale)[x / scale];
      raster::SetArgb(pixels.Row(y) + 4 * x, 0xFF000000 | gray * 0x10101);
    }
  }
  return pixels;
}

void Write(const std::filesystem::path& path, const raster::Pixels& pixels) {
  const std::vector<uint8_t> png = raster::EncodePng(pixels);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(png.data()), std::ssize(png));
  if (!file.flush()) throw IOException("'" + path.string() + "' cannot be written.");
}

// Each view, and it in black and white at the levels that the readers use, the middle one first.
void WriteViews(const GrayImage& gray, const std::filesystem::path& folder) {
  ScanContext context{GrayImage(gray)};
  for (const ImageView* view : {&context.Plain(), &context.Halved(), &context.Filled(),
                                &context.Sharpened(), context.Enlarged(), context.Smoothed()}) {
    if (!view) continue;
    const std::string name = view->Name();
    Write(folder / (name + ".png"), ToPixels(view->Image()));
    for (const float level : {0.5f, 0.7f, 0.2f}) {
      const std::string percent = std::to_string(static_cast<int>(100 * level + 0.5f));
      Write(folder / (name + "-threshold-" + percent + ".png"), ToPixels(view->Threshold(level)));
    }
  }
}

PointF MiddleOf(const std::vector<PointF>& places) {
  PointF sum;
  for (const PointF p : places) sum = {sum.x + p.x, sum.y + p.y};
  const auto count = static_cast<float>(std::max<size_t>(places.size(), 1));
  return {sum.x / count, sum.y / count};
}

// The scanned picture with frames in it, enlarged where it is small.
class Candidates {
 public:
  explicit Candidates(const GrayImage& gray)
      : scale_(std::max(1, kLeastSide / std::max(gray.Width(), gray.Height()))),
        pixels_(ToPixels(gray, scale_)),
        canvas_(pixels_) {}

  const raster::Pixels& Pixels() const { return pixels_; }

  // A frame round the places, in whatever order they are told; three are the two sides of a corner.
  void Frame(std::vector<PointF> places, uint32_t argb) {
    const PointF middle = MiddleOf(places);
    const auto angle = [&](PointF p) { return std::atan2(p.y - middle.y, p.x - middle.x); };
    if (places.size() > 3) std::ranges::sort(places, {}, angle);
    for (size_t i = places.size() > 3 ? 0 : 1; i < places.size(); ++i) {
      const PointF before = places[i == 0 ? places.size() - 1 : i - 1];
      canvas_.StrokePath(VectorPath::FromLine(Scaled(before), Scaled(places[i])), In(argb), {});
    }
  }
  void Number(PointF at, int number) {
    static const text::Font font =
        text::Font::FromFamily(text::kDefaultFamilyName, text::kRegular, 14);
    const text::PlacedLine line = text::PlaceGlyphs(FromUtf8(std::to_string(number)), font);
    for (const text::GlyphRun& run : line.RunsFrom(Scaled(at))) {
      canvas_.DrawGlyphs(*run.typeface, font.Size(), false, run.glyphs, In(kRed));
    }
  }

 private:
  static constexpr int kLeastSide = 1000;

  PointF Scaled(PointF p) const {
    const auto scale = static_cast<float>(scale_);
    return {scale * p.x, scale * p.y};
  }

  const int scale_;
  raster::Pixels pixels_;
  raster::Canvas canvas_;
};

// Whoever looked there before it was read tells nothing of interest.
bool IsRead(const ScanNote& note, const scanner::DecodeResultList& results) {
  if (note.corners.empty()) return false;
  const PointF middle = MiddleOf(note.corners);
  const Point place{ToInt(middle.x), ToInt(middle.y)};
  return std::ranges::any_of(results, [&](const scanner::DecodeResult& result) {
    return scanner::PolygonMath::PointInPolygon(place, result.points);
  });
}

// What several views or lines saw of one thing, or a texture of a thousand, is one line.
struct Reason {
  std::string text;
  std::vector<std::string> views;
  std::vector<const ScanNote*> notes;
};

std::vector<Reason> Group(const std::vector<ScanNote>& notes) {
  std::vector<Reason> reasons;
  for (const ScanNote& note : notes) {
    const std::string text = note.what + ": " + note.why;
    auto known = std::ranges::find(reasons, text, &Reason::text);
    if (known == reasons.end()) known = reasons.insert(known, {text, {}, {}});
    known->notes.push_back(&note);
    const bool isNew = std::ranges::find(known->views, note.view) == known->views.end();
    if (isNew && !note.view.empty()) known->views.push_back(note.view);
  }
  return reasons;
}

void Print(int number, const Reason& reason) {
  std::printf("%3d %s", number, reason.text.c_str());
  if (reason.notes.size() > 1) std::printf(", %zu times", reason.notes.size());
  for (size_t i = 0; i < reason.views.size(); ++i) {
    std::printf("%s%s", i == 0 ? " in " : ", ", reason.views[i].c_str());
  }
  std::printf("\n");
}

BarCodeReadType TypeNamed(std::string_view name) {
  for (int bit = 0; bit < 64; ++bit) {
    const auto type = static_cast<BarCodeReadType>(uint64_t{1} << bit);
    if (Contains(kEveryType, type) && NameOf(type) == name) return type;
  }
  throw ArgumentException("There is no type '" + std::string(name) + "'.");
}

void Look(const std::string& picture, const std::filesystem::path& folder, BarCodeReadType types) {
  FileStream file(picture, FileAccess::Read);
  const GrayImage gray(drawing::ImageLoader::ToGray(file).values);
  ScanContext context(GrayImage(gray), types);
  std::vector<ScanNote> notes;
  context.KeepNotesIn(notes);
  scanner::ScanPipeline(context.ReadTypeMask()).Process(context);

  std::filesystem::create_directories(folder);
  WriteViews(gray, folder);
  Candidates candidates(gray);
  std::printf("%zu read\n", context.Results().size());
  for (const scanner::DecodeResult& result : context.Results()) {
    candidates.Frame(ScanNote("", "", result.points).corners, kGreen);
    std::printf("    %s\n", result.ToString().c_str());
  }
  std::erase_if(notes, [&](const ScanNote& note) { return IsRead(note, context.Results()); });
  std::printf("seen and dropped\n");
  int number = 0;
  for (const Reason& reason : Group(notes)) {
    Print(++number, reason);
    for (const ScanNote* note : reason.notes) {
      candidates.Frame(note->corners, kRed);
      if (!note->corners.empty()) candidates.Number(note->corners[0], number);
    }
  }
  Write(folder / "candidates.png", candidates.Pixels());
  std::printf("see %s\n", (folder / "candidates.png").c_str());
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: look PICTURE [FOLDER [TYPE]]\n");
    return 2;
  }
  try {
    korvo::bench::Look(
        argv[1], argc > 2 ? argv[2] : "/tmp/korvo-look",
        argc > 3 ? korvo::bench::TypeNamed(argv[3]) : korvo::BarCodeReadType::AllSupportedTypes);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
