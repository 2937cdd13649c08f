// false_readings nothing|damaged|photographs COUNT [SEED] [FOLDER]: looks for texts that are not
// there, and for pictures that take long. `nothing` scans pictures without symbols, `damaged`
// symbols of zint that are partly covered, cut or smeared (any few bars make a Pharmacode),
// `photographs` pieces of the pictures in FOLDER. Prints each wrong text with its seed; SAVE=folder
// in the environment keeps the pictures.

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <random>
#include <set>

#include "bench/reader_race.h"
#include "scanner/recognizers.h"
#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo {
namespace {

using peers::GrayPicture;

// Scan multiplies this by the size of the picture, and a smaller one counts as a whole megapixel.
constexpr double kSlowSeconds = 1.5;  // for a megapixel

// One engine makes the random choices for a seed, so the same seed with the same order of calls
// gives the same picture. An added, removed or moved roll changes whatever is drawn after it.
class Dice {
 public:
  explicit Dice(uint32_t seed) : engine_(seed) {}
  // Both ends can come up: Next(3, 12) adds a remainder of 0 to 9 to 3. `high` must not be below
  // `low`, as Next(0, -1) would divide by zero.
  int Next(int low, int high) { return low + static_cast<int>(engine_() % (high - low + 1)); }
  // True once in `in` rolls on average: Once(3) for a third of them.
  bool Once(int in) { return Next(1, in) == 1; }
  uint32_t Seed() { return engine_(); }

 private:
  std::mt19937 engine_;
};

struct Found {
  std::string text;
  BarCodeReadType type;
  // Compares the text first and then the type, so a set keeps one entry for a symbol that is
  // reported twice, and begin() is the entry with the smallest text.
  auto operator<=>(const Found&) const = default;
};

constexpr BarCodeReadType kAllTypes = BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR;

// An Exception of the scanner is printed and ends the scan with what was found until then, usually
// nothing, so the caller goes on with the same seed.
std::set<Found> Scan(const GrayPicture& picture, const char* what,
                     BarCodeReadType types = kAllTypes) {
  std::set<Found> found;
  const auto start = std::chrono::steady_clock::now();
  try {
    for (const auto& result : scanner::ScanPicture(picture, types)) {
      found.insert({ToUtf8(result.Text()), result.readType});
    }
  } catch (const Exception& e) {
    std::printf("%s: %s\n", what, e.what());
  }
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  // Pictures below a megapixel get the full 1.5 seconds; one of 4 megapixels gets 6.
  const double megapixels = std::max(1.0, picture.pixels.size() / 1e6);
  if (time.count() > kSlowSeconds * megapixels) {
    std::printf("%s: %.1f s for %d x %d\n", what, time.count(), picture.width, picture.height);
    bench::Save(picture, std::string("slow ") + what);
  }
  return found;
}

// Callers pass rectangles that run over the right and lower edge of the page and leave the cutting
// to Paste.
void Fill(GrayPicture& page, int x, int y, int width, int height, int shade) {
  peers::Paste(page, GrayPicture(width, height, static_cast<uint8_t>(shade)), x, y);
}

// Each cell is black with a chance of one half. Small cells resemble the modules of matrix codes,
// while narrow, high ones resemble bars.
GrayPicture Blocks(Dice& dice, int width, int height, int blockWidth, int blockHeight) {
  GrayPicture page(width, height);
  for (int y = 0; y < height; y += blockHeight) {
    for (int x = 0; x < width; x += blockWidth) {
      if (dice.Once(2)) Fill(page, x, y, blockWidth, blockHeight, 0);
    }
  }
  return page;
}

// Upright lines of random widths, as fences, pleats and keyboards have them.
GrayPicture Lines(Dice& dice, int width, int height) {
  GrayPicture page(width, height);
  // Bars and gaps are multiples of `unit`, as in a real symbol: unit 3 and most 4 give 3, 6, 9 or
  // 12 pixels. A page of 40 pixels with the largest margin, 19, still has 2 pixels for lines.
  const int unit = dice.Next(1, 5), most = dice.Next(1, 6), margin = dice.Next(0, 19);
  for (int x = margin; x < width - margin;) {
    const int bar = unit * dice.Next(1, most);
    Fill(page, x, margin, bar, height - 2 * margin, 0);
    x += bar + unit * dice.Next(1, most);
  }
  return page;
}

GrayPicture Grid(Dice& dice, int width, int height) {
  GrayPicture page(width, height);
  // A line may be as wide as its step or wider, for example 4 on a step of 2; the page is then
  // black from pixel 5 on.
  const int stepX = dice.Next(2, 40), stepY = dice.Next(2, 40), line = dice.Next(1, 4);
  for (int x = 5; x < width; x += stepX) Fill(page, x, 0, line, height, 0);
  for (int y = 5; y < height; y += stepY) Fill(page, 0, y, width, line, 0);
  return page;
}

GrayPicture Boxes(Dice& dice, int width, int height) {
  GrayPicture page(width, height);
  // Later boxes cover earlier ones, so shades meet at random edges.
  for (int i = dice.Next(5, 200); i > 0; --i) {
    Fill(page, dice.Next(0, width), dice.Next(0, height), dice.Next(1, 90), dice.Next(1, 90),
         dice.Next(0, 255));
  }
  return page;
}

// Draws a page without any symbol and then wears it, so that whatever a scan reports for it is
// wrong.
GrayPicture Nothing(Dice& dice) {
  const int width = dice.Next(40, 700), height = dice.Next(40, 500);
  GrayPicture page;
  // Of the eleven values two lead to Lines, which therefore come twice as often as any other kind.
  switch (dice.Next(0, 10)) {
    case 0:
      page = peers::AddNoise(GrayPicture(width, height, 128), dice.Next(5, 90), dice.Seed());
      break;
    case 1:
      page = Blocks(dice, width, height, dice.Next(1, 8), dice.Next(1, 8));
      break;
    case 2:
      page = Blocks(dice, width, height, dice.Next(1, 8), dice.Next(30, 200));
      break;
    case 3:
    case 4:
      page = Lines(dice, width, height);
      break;
    case 5:
      page = Grid(dice, width, height);
      break;
    case 6:
      page = Boxes(dice, width, height);
      break;
    case 7:
      page = peers::HalftonePage(width, height, dice.Next(3, 12));
      break;
    case 8:
      page = peers::HatchingPage(width, height, dice.Next(3, 12));
      break;
    case 9:
      page = peers::TextPage(width, height);
      break;
    default:
      page = peers::PhotoPage(width, height);
  }
  // Each kind of wear is rolled for itself, so a page can have none or all four. Noise comes last,
  // so that neither the resizing nor the blur softens its grain.
  if (dice.Once(3)) page = peers::Turn(page, dice.Next(0, 359));
  if (dice.Once(3)) page = peers::Resize(page, dice.Next(40, 180) / 100.0);
  if (dice.Once(3)) page = peers::Blur(page, dice.Next(3, 15) / 10.0);
  if (dice.Once(4)) page = peers::AddNoise(page, dice.Next(5, 40), dice.Seed());
  return page;
}

std::string Digits(Dice& dice, int count) {
  std::string text;
  while (count-- > 0) text += static_cast<char>('0' + dice.Next(0, 9));
  return text;
}

// Has no small letters, because the plain Code 39 cannot hold them and shares this text with the
// other types whose `digits` is 0.
std::string Letters(Dice& dice, int count) {
  std::string text;
  while (count-- > 0) text += "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. "[dice.Next(0, 37)];
  return text;
}

// `digits` sets the length of the text: 12 gives exactly 12 digits, -10 gives 3 to 10, and 0 gives
// 3 to 14 characters from Letters.
struct Symbol {
  const char* name;
  int symbology;  // zint's number
  int digits;     // 0: letters, below 0: up to so many digits
  int option2 = 0;
};

// EAN-13 and EAN-8 share a number, and zint tells them apart by the length of the text. Their
// check digits are left out here, 12 digits for 13 and 7 for 8, because zint adds them.
constexpr Symbol kSymbols[] = {
    {"Code 11", 1, -10},
    {"Standard 2 of 5", 2, -10},
    {"Interleaved 2 of 5", 3, -10},
    {"IATA 2 of 5", 4, -10},
    {"Code 39", 8, 0},
    {"EAN-13", 13, 12},
    {"EAN-8", 13, 7},
    {"Code 128", 20, 0},
    {"Code 128 digits", 20, -16},
    {"Codabar", 18, -10},
    {"Code 93", 25, 0},
    {"DataBar", 29, 13},
    {"UPC-A", 34, 11},
    {"UPC-E", 37, 6},
    {"Postnet", 40, 9},
    {"MSI", 47, -10, 1},
    {"Pharmacode", 51, 5},
    {"PZN", 52, -6},
    {"QR Code", 58, 0},
    {"RM4SCC", 70, 0},
    {"EAN-14", 72, 13},
    {"DataBar Limited", 30, 12},
    {"Planet", 82, 11},
    {"One Code", 85, 20},
    {"Micro QR", 97, -8},
    {"Code 39 extended", 9, 0},
    {"Code 16K", 23, 0},
    {"PDF417", 55, 0},
    {"Data Matrix", 71, 0},
    {"Aztec", 92, 0},
    {"ITF-14", 89, 13},
};

// Leaves in `text` what was really handed to zint, after the changes for single types, since
// HuntDamaged compares the readings with it.
GrayPicture Draw(Dice& dice, const Symbol& symbol, std::string& text) {
  // For letters the count is not used, but the roll still moves the dice on; without it the seeds
  // of these types would draw other symbols.
  const int count = symbol.digits > 0 ? symbol.digits : dice.Next(3, std::max(4, -symbol.digits));
  text = symbol.digits ? Digits(dice, count) : Letters(dice, dice.Next(3, 14));
  // Codabar needs a letter from A to D as start and stop character.
  if (symbol.symbology == 18) text = "A" + text + "B";
  if (symbol.symbology == 30) text[0] = '1';
  if (symbol.symbology == 85) text[1] = static_cast<char>('0' + dice.Next(0, 4));
  // RM4SCC has only digits and letters, so dashes and dots are taken out.
  if (symbol.symbology == 70) std::erase_if(text, [](char c) { return c < '0' || c == ' '; });
  // Pharmacode ends at 131070. A leading 1 keeps the five digits between 10000 and 19999.
  if (symbol.symbology == 51) text[0] = '1';
  return peers::DrawZint({.symbology = symbol.symbology, .option2 = symbol.option2, .height = 40},
                         text, dice.Next(8, 30) / 5.0);
}

// The corner lies in the upper left half of each side and the size is chosen from what remains, so
// the piece is never empty and never leaves the picture: at width 100 and left 50 it is 1 to 50
// wide. The picture itself must not be empty.
GrayPicture Cut(Dice& dice, const GrayPicture& picture) {
  const int left = dice.Next(0, picture.width / 2), top = dice.Next(0, picture.height / 2);
  const int width = dice.Next(1, picture.width - left), height = dice.Next(1, picture.height - top);
  GrayPicture piece(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) piece.At(x, y) = picture.At(left + x, top + y);
  }
  return piece;
}

// One of seven main damages comes first, then lighter wear, each kind with a chance of one in
// four. Works on its own copy, so the caller's picture stays whole.
GrayPicture Damage(Dice& dice, GrayPicture picture) {
  const int width = picture.width, height = picture.height;
  switch (dice.Next(0, 6)) {
    case 0: {  // a piece on a white page
      const GrayPicture piece = Cut(dice, picture);
      // The border of 30 pixels gives the cut symbol a quiet zone again, so a reader may take the
      // rest for a complete one.
      GrayPicture page(piece.width + 60, piece.height + 60);
      peers::Paste(page, piece, 30, 30);
      picture = page;
      break;
    }
    case 1:  // covered over its whole height
      Fill(picture, dice.Next(0, width), 0, dice.Next(1, 1 + width / 3), height,
           dice.Once(2) ? 255 : dice.Next(0, 255));
      break;
    case 2:
      Fill(picture, dice.Next(0, width), dice.Next(0, height), dice.Next(1, 1 + width / 2),
           dice.Next(1, height), dice.Once(2) ? 255 : dice.Next(0, 255));
      break;
    case 3:  // scratches and strokes
      for (int i = dice.Next(1, 8); i > 0; --i) {
        Fill(picture, dice.Next(0, width), 0, dice.Next(1, 6), height, dice.Once(2) ? 0 : 255);
      }
      break;
    case 4:
      picture = peers::Blur(picture, dice.Next(5, 50) / 10.0);
      break;
    case 5:
      picture = peers::AddNoise(picture, dice.Next(30, 160), dice.Seed());
      break;
    default: {  // a slice is missing or stands twice
      // The shift goes from -19 to 20. With `at` 100, a shift of 5 lets column 100 show the old
      // 105, so 100 to 104 are missing; with -5 it shows 95, so 95 to 99 stand twice. The clamp
      // covers a cut nearer to the left edge than the shift.
      const int at = dice.Next(0, width - 1), shift = dice.Next(1, 40) - 20;
      GrayPicture page(std::max(1, width - std::abs(shift)), height);
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < page.width; ++x) {
          page.At(x, y) = picture.At(std::clamp(x < at ? x : x + shift, 0, width - 1), y);
        }
      }
      picture = page;
    }
  }
  if (dice.Once(4)) picture = peers::Turn(picture, dice.Next(0, 359));
  if (dice.Once(4)) picture = peers::Blur(picture, dice.Next(3, 12) / 10.0);
  if (dice.Once(4)) picture = peers::AddNoise(picture, dice.Next(5, 40), dice.Seed());
  return picture;
}

void Tell(const char* what, uint32_t seed, const Found& found, const std::string& truth,
          const GrayPicture& picture) {
  std::printf("%s %u: %s '%s'%s%s\n", what, seed, std::string(NameOf(found.type)).c_str(),
              found.text.c_str(), truth.empty() ? "" : " for ", truth.c_str());
  // Flushed at once, so that the line is out even if a later picture ends the process.
  std::fflush(stdout);
  bench::Save(picture, std::to_string(seed));
}

// One that can be read.
BarCodeReadType OneType(Dice& dice) {
  // Rolls single bits until one is in kAllTypes and belongs to a recognizer. The loop ends only
  // because some recognizer serves such a type.
  while (true) {
    // The 64-bit 1 is needed because an int cannot be shifted by up to 52.
    const auto type = static_cast<BarCodeReadType>(int64_t{1} << dice.Next(0, 52));
    if (!Contains(kAllTypes, type)) continue;
    for (const scanner::Recognizer& recognizer : scanner::Recognizers()) {
      if (Contains(recognizer.types, type)) return type;
    }
  }
}

// All of them, one, or a few.
BarCodeReadType SomeTypes(Dice& dice) {
  // All types, a single type, and a mixture each come in about a third of the cases. The mixture
  // has two to five rolls, which may repeat a type.
  if (dice.Once(3)) return kAllTypes;
  BarCodeReadType types = OneType(dice);
  if (dice.Once(2)) {
    for (int i = dice.Next(1, 4); i > 0; --i) types = types | OneType(dice);
  }
  return types;
}

// The truth handed to Tell is empty, since no symbol was drawn and each text found counts as
// wrong.
int HuntNothing(uint32_t seed) {
  Dice dice(seed);
  const GrayPicture picture = Nothing(dice);
  const auto found = Scan(picture, ("nothing " + std::to_string(seed)).c_str(), SomeTypes(dice));
  for (const Found& one : found) Tell("nothing", seed, one, "", picture);
  return static_cast<int>(found.size());
}

// Whether a reader may say so where `text` was drawn: with or without check characters, zeros and
// application identifiers at either end.
bool Tells(std::string found, std::string text) {
  constexpr size_t kMostAround = 5;
  const auto isMark = [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); };
  // Without the marks, "(01)" and "01" are the same, and so are texts that differ only in dashes.
  std::erase_if(found, isMark);
  std::erase_if(text, isMark);
  // A shorter reading may lack just the last character: "123456" passes for "1234567", "12345"
  // does not.
  if (found.size() < text.size()) return text.starts_with(found) && text.size() - found.size() < 2;
  // A longer one must hold the whole text with at most five more characters: "4006381333931"
  // passes for "400638133393".
  return found.find(text) != std::string::npos && found.size() - text.size() <= kMostAround;
}

// Counts over all seeds for the last line of main; `nothing` never raises it.
int rightTexts = 0;

int HuntDamaged(uint32_t seed) {
  Dice dice(seed);
  const Symbol& symbol = kSymbols[dice.Next(0, std::size(kSymbols) - 1)];
  std::string text;
  const GrayPicture picture = Draw(dice, symbol, text);
  const std::string what = std::string(symbol.name) + " " + std::to_string(seed);
  // The undamaged symbol is scanned for all types first. What is read there counts as right later,
  // even if it differs from the drawn text.
  const auto whole = Scan(picture, what.c_str());
  BarCodeReadType types = SomeTypes(dice);
  // Half of the time the damaged picture is scanned just for the type that was read from the whole
  // one, if there was any.
  if (dice.Once(2) && !whole.empty()) types = whole.begin()->type;
  const GrayPicture damaged = Damage(dice, picture);
  int wrong = 0;
  for (const Found& one : Scan(damaged, what.c_str(), types)) {
    if (whole.contains(one) || Tells(one.text, text)) {
      ++rightTexts;
      continue;
    }
    // Counts neither as right nor as wrong.
    if (one.type == BarCodeReadType::Pharmacode) continue;
    ++wrong;
    Tell(symbol.name, seed, one, "'" + text + "'", damaged);
  }
  return wrong;
}

// Nobody knows the texts of a photograph, so the scan of the whole picture serves as the truth for
// the damaged one. Only texts are compared, not types.
int HuntPhotograph(uint32_t seed, const std::string& folder) {
  // Filled by the first call and kept, so the folder of later calls has no effect. It must hold at
  // least one picture.
  static const std::vector<std::string> files = [&] {
    std::vector<std::string> paths;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
      if (entry.path().extension() != ".json") paths.push_back(entry.path());
    }
    // The order of a directory_iterator is not specified; sorted, a seed picks the same file as
    // long as the folder stays the same.
    std::ranges::sort(paths);
    return paths;
  }();
  Dice dice(seed);
  const std::string& file = files[dice.Next(0, static_cast<int>(files.size()) - 1)];
  const GrayPicture picture = bench::Load(file);
  const std::string name = std::filesystem::path(file).filename();
  const auto whole = Scan(picture, name.c_str());
  // Half of the time a piece is cut out before the damage, which may cut once more.
  const GrayPicture damaged = Damage(dice, dice.Once(2) ? Cut(dice, picture) : picture);
  int wrong = 0;
  for (const Found& one : Scan(damaged, name.c_str(), SomeTypes(dice))) {
    const auto tells = [&](const Found& right) { return Tells(one.text, right.text); };
    if (std::ranges::any_of(whole, tells)) {
      ++rightTexts;
      continue;
    }
    ++wrong;
    Tell(name.c_str(), seed, one, whole.empty() ? "nothing" : "'" + whole.begin()->text + "'",
         damaged);
  }
  return wrong;
}

}  // namespace
}  // namespace korvo

// Returns 0 if no text was wrong, 1 if some were, and 2 if arguments are missing.
int main(int argc, char** argv) {
  if (argc < 3) {
    std::fprintf(stderr,
                 "usage: false_readings nothing|damaged|photographs COUNT [SEED] [FOLDER]\n");
    return 2;
  }
  const std::string mode = argv[1];
  // Seeds count up from SEED, or from 1. COUNT 1 with a printed seed repeats just that picture.
  const uint32_t count = std::atoi(argv[2]), first = argc > 3 ? std::atoi(argv[3]) : 1;
  int wrong = 0;
  for (uint32_t seed = first; seed < first + count; ++seed) {
    try {
      wrong += mode == "nothing"   ? korvo::HuntNothing(seed)
               : mode == "damaged" ? korvo::HuntDamaged(seed)
                                   : korvo::HuntPhotograph(seed, argc > 4 ? argv[4] : ".");
    } catch (const std::exception& e) {
      // The seed that threw adds nothing to the wrong texts, and the run goes on with the next.
      std::printf("%u: %s\n", seed, e.what());
    }
  }
  std::printf("%u pictures, %d texts right, %d wrong\n", count, korvo::rightTexts, wrong);
  return wrong != 0;
}
