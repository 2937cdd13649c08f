// sharp COUNT [SEED [TYPE [SURROUNDING]]]: COUNT pictures with symbols as a computer draws them,
// sharp and clean, in all that stands around them on paper: how many we miss, asked for all types
// and for theirs alone, and which wrong texts we read, also where somebody asks for another type.
// Each picture comes from its own seed, SEED and those after it; "-" stands for every type. Type
// and surrounding come from the seed, too, where they are not asked for. A line for each picture
// with a fault tells what zxing-cpp and zbar read of what we miss. SAVE=folder in the environment
// keeps those pictures, EACH=1 asks for each other type instead of one, which takes seven times as
// long and finds the rarest wrong texts.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <set>
#include <stdexcept>
#include <string>

#include "bench/dice.h"
#include "bench/reader_race.h"
#include "bench/sharp_symbols.h"
#include "common/numbers.h"
#include "common/text.h"
#include "raster/indexed_picture.h"
#include "scanner/context/read_types.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/wear.h"
#include "text/font_family_registry.h"
#include "text/paragraph.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// A symbol as it is printed, in the middle of its quiet zone.
struct Label {
  const SharpKind* kind;
  std::vector<SharpText> texts;
  GrayPicture picture;
  double module;
  int side, above;        // the quiet zone in pixels
  bool isHidden = false;  // something stands on its bars
};

struct Scene {
  GrayPicture page;
  std::vector<Label> labels;  // those of the first one's kind are looked for alone, too
  double degrees = 0;
};

// Smooth edges by area, or each module's edges at the nearest pixel.
GrayPicture Scale(const GrayPicture& modules, double factor, bool isRounded) {
  if (isRounded) return peers::ResizeRounded(modules, factor);
  // What a symbol leaves of its last pixels is paper.
  GrayPicture onPaper(modules.width + 1, modules.height + 1);
  peers::Paste(onPaper, modules, 0, 0);
  const GrayPicture large = peers::Resize(onPaper, factor);
  GrayPicture picture(ToInt(std::ceil(modules.width * factor - 1e-6)),
                      ToInt(std::ceil(modules.height * factor - 1e-6)));
  peers::Paste(picture, large, 0, 0);
  return picture;
}

// The row in the middle, which add-ons have too, `height` pixels high.
GrayPicture Stretch(const GrayPicture& bars, int height) {
  const auto row = bars.pixels.begin() + (bars.height - 1) / 2 * bars.width;
  GrayPicture picture(bars.width, height);
  for (int y = 0; y < height; ++y) std::copy_n(row, bars.width, &picture.At(0, y));
  return picture;
}

// Half of them whole pixels, the others with grey edges or with edges moved to the next pixel.
struct Print {
  double module;
  bool isRounded;
};

Print ChoosePrint(Dice& dice, double least) {
  constexpr double kLargest = 5, kLeastRounded = 1.8;
  const double module = least * std::pow(kLargest / least, dice.Next(0, 1));
  switch (dice.Seed() % 4) {
    case 0:
      return {module, false};
    case 1:
      return {std::max(module, kLeastRounded), true};
    default:
      return {std::max(std::round(module), std::ceil(least)), false};
  }
}

SharpSymbol Draw(const SharpKind& kind, Dice& dice) {
  while (true) {
    try {
      return kind.draw(dice.Engine());
    } catch (const std::runtime_error&) {
      // Another text has one.
    }
  }
}

Label PrintLabel(const SharpKind& kind, const Print& print, Dice& dice) {
  const SharpSymbol symbol = Draw(kind, dice);
  Label label{&kind, symbol.texts, {}, print.module, 0, 0};
  GrayPicture bars = Scale(symbol.modules, print.module, print.isRounded);
  if (kind.lowest) {
    constexpr double kLeast = 12;  // pixels
    const double lowest = std::max(kLeast, kind.lowest * print.module);
    const double highest = std::max(3 * lowest, bars.width / 2.0);
    bars = Stretch(bars, ToInt(lowest * std::pow(highest / lowest, dice.Next(0, 1))));
  }
  label.side = ToInt(std::ceil(kind.side * print.module));
  label.above = ToInt(std::ceil(kind.above * print.module));
  label.picture = GrayPicture(bars.width + 2 * label.side, bars.height + 2 * label.above);
  peers::Paste(label.picture, bars, label.side, label.above);
  return label;
}

std::string Word(Dice& dice) {
  constexpr const char* kSyllables[] = {"ba",  "ling", "tor", "e",   "mi", "ster", "Al",  "Wu",
                                        "ill", "12",   "70",  "9.5", "kg", "der",  "tti", "H"};
  std::string word;
  for (int i = 1 + dice.Seed() % 4; i > 0; --i) word += kSyllables[dice.Seed() % 16];
  return word;
}

// Lines of words in a common font, `size` pixels high.
GrayPicture TextPage(int width, int height, int size, Dice& dice) {
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  raster::IndexedPicture page(width, {kWhite, kBlack});
  const std::vector<uint8_t> blank(page.Stride());
  page.AddRows(blank.data(), height);
  const text::Font font =
      text::Font::FromFamily(text::kDefaultFamilyName, 0, static_cast<float>(size));
  for (int y = size; y < height; y += size * 5 / 4) {
    std::string line;
    while (std::ssize(line) * size < 3 * width) line += Word(dice) + " ";
    const auto placed = text::PlaceGlyphs(FromUtf8(line), font);
    for (const auto& run : placed.RunsFrom({0, static_cast<float>(y)})) {
      page.Paint(run.typeface->Ink(run.glyphs, font.Size(), false, {}), kBlack);
    }
  }
  const Raster<uint8_t> gray = raster::MakeGray(page.ToPixels()).values;
  GrayPicture picture(width, height);
  std::ranges::copy(gray.Data(), picture.pixels.begin());
  return picture;
}

void Fill(GrayPicture& page, int x, int y, int width, int height, uint8_t shade = 0) {
  peers::Paste(page, GrayPicture(width, height, shade), x, y);
}

void Frame(GrayPicture& page, const Rectangle& inside, int line) {
  Fill(page, inside.x - line, inside.y - line, inside.width + 2 * line, line);
  Fill(page, inside.x - line, inside.Bottom(), inside.width + 2 * line, line);
  Fill(page, inside.x - line, inside.y, line, inside.height);
  Fill(page, inside.Right(), inside.y, line, inside.height);
}

// Puts one label on a page with room for `around` pixels more at each side.
Scene OnPaper(Label label, int left, int above, int right, int below) {
  Scene scene{GrayPicture(label.picture.width + left + right, label.picture.height + above + below),
              {}};
  peers::Paste(scene.page, label.picture, left, above);
  scene.labels.push_back(std::move(label));
  return scene;
}

const SharpKind& AnyKind(Dice& dice) { return SharpKinds()[dice.Seed() % SharpKinds().size()]; }

Scene Alone(const SharpKind& kind, Dice& dice) {
  const auto room = [&] { return ToInt(dice.Next(0, 150)); };
  Label label = PrintLabel(kind, ChoosePrint(dice, 1), dice);
  return OnPaper(std::move(label), room(), room(), room(), room());
}

// To the quiet zone on some sides or all of them. Bars may end where the picture does.
Scene Cut(const SharpKind& kind, Dice& dice) {
  Label label = PrintLabel(kind, ChoosePrint(dice, 1), dice);
  const bool isPostal = scanner::ReadTypeMask::IsPostal(kind.type);
  const auto room = [&] { return dice.Once(3) ? ToInt(dice.Next(0, 60)) : 0; };
  const auto roomAbove = [&] { return isPostal && dice.Once(2) ? -label.above : room(); };
  const int left = room(), above = roomAbove(), right = room(), below = roomAbove();
  return OnPaper(std::move(label), left, above, right, below);
}

// As often by half a right angle as by any other.
Scene Turned(const SharpKind& kind, Dice& dice) {
  constexpr double kLeastModule = 2;
  Label label = PrintLabel(kind, ChoosePrint(dice, kLeastModule), dice);
  Scene scene = OnPaper(std::move(label), 10, 10, 10, 10);
  scene.degrees = dice.Once(2) ? 45 + 90 * (dice.Seed() % 4) : dice.Next(0, 360);
  return scene;
}

Scene AmongText(const SharpKind& kind, Dice& dice) {
  const Label label = PrintLabel(kind, ChoosePrint(dice, 1), dice);
  const int size = ToInt(dice.Next(10, 40));
  const auto room = [&] { return ToInt(dice.Next(0, 10 * size)); };
  const int left = room(), above = room(), right = room(), below = room();
  // Bars do not touch letters.
  const int gap = ToInt(dice.Next(2, size));
  Scene scene{TextPage(label.picture.width + left + right, label.picture.height + above + below,
                       size, dice),
              {label}};
  Fill(scene.page, left, above - gap, label.picture.width, label.picture.height + 2 * gap, 255);
  peers::Paste(scene.page, label.picture, left, above);
  return scene;
}

// Two or three labels in a row or a column, as close as their quiet zones allow.
Scene InCompany(const SharpKind& kind, bool isRow, Dice& dice) {
  const Print print = ChoosePrint(dice, 1);
  std::vector<Label> labels;
  const bool areAlike = dice.Once(2);
  for (int i = 2 + dice.Seed() % 2; i > 0; --i) {
    const SharpKind& next = areAlike || labels.empty() ? kind : AnyKind(dice);
    labels.push_back(PrintLabel(next, print, dice));
  }
  std::ranges::rotate(labels, labels.begin() + dice.Seed() % labels.size());
  Scene scene;
  std::vector<Point> places;
  int at = 0, most = 0;
  for (size_t i = 0; i < labels.size(); ++i) {
    const Label& label = labels[i];
    const int offset = ToInt(dice.Next(0, 40));
    // Two quiet zones may share their paper; bars have none above them.
    if (i > 0) {
      const Label& last = labels[i - 1];
      const int shared =
          isRow ? std::min(last.side, label.side) : std::min(last.above, label.above);
      at += ToInt(dice.Next(2, 12)) - shared;
    }
    places.push_back(isRow ? Point{at, offset} : Point{offset, at});
    at += isRow ? label.picture.width : label.picture.height;
    most = std::max(most, offset + (isRow ? label.picture.height : label.picture.width));
  }
  scene.page = isRow ? GrayPicture(at, most) : GrayPicture(most, at);
  for (size_t i = 0; i < labels.size(); ++i) {
    // Without the quiet zones, which may lie on each other.
    const Label& label = labels[i];
    GrayPicture bars(label.picture.width - 2 * label.side, label.picture.height - 2 * label.above);
    peers::Paste(bars, label.picture, -label.side, -label.above);
    peers::Paste(scene.page, bars, places[i].x + label.side, places[i].y + label.above);
  }
  const auto first = std::ranges::find(labels, &kind, &Label::kind);
  std::iter_swap(labels.begin(), first);
  scene.labels = std::move(labels);
  return scene;
}

Scene Beside(const SharpKind& kind, Dice& dice) { return InCompany(kind, true, dice); }
Scene Above(const SharpKind& kind, Dice& dice) { return InCompany(kind, false, dice); }

Scene Framed(const SharpKind& kind, Dice& dice) {
  Label label = PrintLabel(kind, ChoosePrint(dice, 1), dice);
  const int line = 1 + dice.Seed() % 6, room = ToInt(dice.Next(0, 60));
  const int side = dice.Once(2) ? 0 : ToInt(dice.Next(0, 40)), above = ToInt(dice.Next(2, 40));
  const int width = label.picture.width, height = label.picture.height;
  Scene scene = OnPaper(std::move(label), room + line + side, room + line + above,
                        room + line + side, room + line + above);
  Frame(scene.page, {room + line, room + line, width + 2 * side, height + 2 * above}, line);
  return scene;
}

// Rows and columns of cells with labels of one kind, alike in height and module.
struct Cells {
  int columns = 1, rows = 1, width = 0, height = 0;
  std::vector<Label> labels = {};
};

Cells MakeCells(const SharpKind& kind, int columns, int rows, Dice& dice) {
  Cells cells{columns, rows};
  const Print print = ChoosePrint(dice, 1);
  for (int i = 0; i < columns * rows; ++i) {
    cells.labels.push_back(PrintLabel(kind, print, dice));
    cells.width = std::max(cells.width, cells.labels.back().picture.width);
    cells.height = std::max(cells.height, cells.labels.back().picture.height);
  }
  return cells;
}

Scene Table(const SharpKind& kind, Dice& dice) {
  Cells cells = MakeCells(kind, 1 + dice.Seed() % 3, 1 + dice.Seed() % 4, dice);
  const int line = 1 + dice.Seed() % 4, above = ToInt(dice.Next(2, 20));
  const int textSize = dice.Once(2) ? ToInt(dice.Next(10, 25)) : 0;
  const int width = cells.width + line, height = cells.height + 2 * above + textSize * 3 / 2 + line;
  const int room = ToInt(dice.Next(0, 60));
  Scene scene{
      GrayPicture(width * cells.columns + line + 2 * room, height * cells.rows + line + 2 * room),
      {}};
  for (int i = 0; i < std::ssize(cells.labels); ++i) {
    const int x = room + line + i % cells.columns * width;
    const int y = room + line + i / cells.columns * height;
    Frame(scene.page, {x, y, width - line, height - line}, line);
    const GrayPicture& label = cells.labels[i].picture;
    peers::Paste(scene.page, label, x + ToInt(dice.Next(0, cells.width - label.width)), y + above);
    if (textSize) {
      const int textWidth = std::min(width - line, ToInt(dice.Next(30, 300)));
      peers::Paste(scene.page, TextPage(textWidth, textSize * 5 / 4, textSize, dice), x,
                   y + 2 * above + cells.height);
    }
  }
  scene.labels = std::move(cells.labels);
  return scene;
}

// Somewhere on a sheet with a line all around it and some text.
Scene OnBorderedPage(const SharpKind& kind, Dice& dice) {
  Label label = PrintLabel(kind, ChoosePrint(dice, 1), dice);
  const int line = 1 + dice.Seed() % 8, margin = ToInt(dice.Next(5, 40));
  const auto room = [&] { return margin + line + ToInt(dice.Next(2, 300)); };
  const int left = room(), above = room(), right = room(), below = room();
  const int height = label.picture.height;
  Scene scene = OnPaper(std::move(label), left, above, right, below);
  GrayPicture& page = scene.page;
  const Rectangle inside{margin + line, margin + line, page.width - 2 * (margin + line),
                         page.height - 2 * (margin + line)};
  Frame(page, inside, line);
  const int size = ToInt(dice.Next(10, 30)), free = page.height - (above + height) - margin - line;
  if (free > 2 * size && inside.width > 2 * size) {
    peers::Paste(page, TextPage(inside.width - 2 * size, free - size, size, dice), inside.x + size,
                 above + height + size / 2);
  }
  return scene;
}

// Sheets of labels, and a grey line where dust lay on the scanner.
Scene Dusty(const SharpKind& kind, Dice& dice) {
  Cells cells = MakeCells(kind, 1 + dice.Seed() % 3, 2 + dice.Seed() % 5, dice);
  const int gap = ToInt(dice.Next(2, 40));
  Scene scene{GrayPicture(cells.columns * (cells.width + gap), cells.rows * (cells.height + gap)),
              {}};
  const int dust = ToInt(dice.Next(0, scene.page.width));
  for (int i = 0; i < std::ssize(cells.labels); ++i) {
    Label& label = cells.labels[i];
    const int x = i % cells.columns * (cells.width + gap);
    peers::Paste(scene.page, label.picture, x, i / cells.columns * (cells.height + gap));
    label.isHidden = dust >= x + label.side && dust < x + label.picture.width - label.side;
  }
  const int shade = ToInt(dice.Next(60, 200));
  for (int y = 0; y < scene.page.height; ++y) {
    uint8_t& pixel = scene.page.At(dust, y);
    pixel = static_cast<uint8_t>(std::min<int>(pixel, shade));
  }
  scene.labels = std::move(cells.labels);
  return scene;
}

struct Surrounding {
  const char* name;
  Scene (*make)(const SharpKind& kind, Dice& dice);
};
constexpr Surrounding kSurroundings[] = {
    {"alone", Alone},         {"cut", Cut},     {"turned", Turned}, {"text", AmongText},
    {"beside", Beside},       {"above", Above}, {"frame", Framed},  {"table", Table},
    {"page", OnBorderedPage}, {"dust", Dusty}};

struct Found {
  std::string text, check;
  BarCodeReadType type;
};

std::vector<Found> Scan(const GrayPicture& page, BarCodeReadType types) {
  scanner::ScanContext context(
      scanner::GrayImage(page.pixels, page.width),
      {.readTypes = types, .postalCustomerMode = scanner::PostalCustomerMode::Characters});
  scanner::ScanPipeline(context.Settings()).Process(context);
  std::vector<Found> found;
  for (const auto& result : context.Results()) {
    found.push_back({ToUtf8(result.Text()), ToUtf8(result.checkText), result.readType});
  }
  return found;
}

// What one scan made of a scene.
struct Verdict {
  std::vector<std::pair<const Label*, SharpText>> lost;
  std::vector<Found> wrong;
};

// Each result tells one text, and each text is told once.
Verdict Judge(const Scene& scene, const std::vector<Found>& found, bool isOwnTypeOnly) {
  Verdict verdict;
  std::vector<std::pair<const Label*, SharpText>> left;
  for (const Label& label : scene.labels) {
    for (const SharpText& text : label.texts) left.emplace_back(&label, text);
  }
  for (const Found& one : found) {
    const auto isSame = [&](const auto& truth) {
      return one.text == truth.second.text || one.text == truth.second.other;
    };
    const auto tells = [&](const auto& truth) { return Tells(one.text, one.check, truth.second); };
    auto truth = std::ranges::find_if(left, isSame);
    if (truth == left.end()) truth = std::ranges::find_if(left, tells);
    if (truth == left.end()) {
      verdict.wrong.push_back(one);
    } else {
      left.erase(truth);
    }
  }
  for (const auto& truth : left) {
    if (truth.first->isHidden) continue;
    if (isOwnTypeOnly && truth.first->kind != scene.labels[0].kind) continue;
    verdict.lost.push_back(truth);
  }
  return verdict;
}

struct Count {
  int drawn = 0, lost = 0, wrong = 0;
};

class Tally {
 public:
  void Add(uint32_t seed, const SharpKind& kind, const Surrounding& surrounding, Dice& dice);
  void Print() const;

 private:
  std::map<std::pair<std::string, std::string>, Count> counts_;   // by type and surrounding
  std::map<std::string, std::map<std::string_view, int>> names_;  // types told, by type drawn
  int lostToOthers_ = 0;
};

void Tally::Add(uint32_t seed, const SharpKind& kind, const Surrounding& surrounding, Dice& dice) {
  Scene scene = surrounding.make(kind, dice);
  if (scene.degrees == 0) scene.degrees = 90 * (dice.Seed() % 4);
  if (scene.degrees != 0) scene.page = peers::Turn(scene.page, scene.degrees);
  std::string story;
  std::set<std::string> missed;
  for (const Label& label : scene.labels) {
    if (!label.isHidden) ++counts_[{label.kind->name, surrounding.name}].drawn;
  }
  const auto tellWrong = [&](const Verdict& verdict, const std::string& asked) {
    for (const Found& wrong : verdict.wrong) {
      ++counts_[{kind.name, surrounding.name}].wrong;
      story += "\n  WRONG " + std::string(NameOf(wrong.type)) + " '" + wrong.text + "'" + asked;
    }
  };
  for (const bool isOwnTypeOnly : {false, true}) {
    const auto found = Scan(scene.page, isOwnTypeOnly ? kind.type : kEveryType);
    const Verdict verdict = Judge(scene, found, isOwnTypeOnly);
    const char* asked = isOwnTypeOnly ? " (asked for alone)" : "";
    for (const auto& [label, text] : verdict.lost) {
      if (missed.insert(text.text).second) ++counts_[{label->kind->name, surrounding.name}].lost;
      story += "\n  lost " + label->kind->name + " '" + text.text + "'" + asked;
    }
    tellWrong(verdict, asked);
    if (isOwnTypeOnly || scene.labels.size() > 1) continue;
    for (const Found& one : found) ++names_[kind.name][NameOf(one.type)];
  }
  const auto askFor = [&](const SharpKind& other) {
    tellWrong(Judge(scene, Scan(scene.page, other.type), true), " (asked for " + other.name + ")");
  };
  if (std::getenv("EACH")) {
    std::ranges::for_each(SharpKinds(), askFor);
  } else {
    askFor(AnyKind(dice));
  }
  if (story.empty()) return;
  const auto readings = Race(scene.page, kind.type);
  for (size_t i = 1; i < readings.size(); ++i) {
    int read = 0;
    for (const std::string& text : missed) {
      const auto tells = [&](const std::string& reading) { return Tells(reading, "", {text}); };
      read += std::ranges::any_of(readings[i].texts, tells);
    }
    if (read) story += "\n  " + std::string(kReaders[i]) + " reads " + std::to_string(read);
  }
  std::printf("%u %s %s, %.2f pixels a module, %.0f degrees, %d x %d:%s\n", seed, kind.name.c_str(),
              surrounding.name, scene.labels[0].module, scene.degrees, scene.page.width,
              scene.page.height, story.c_str());
  std::fflush(stdout);
  Save(scene.page, "sharp-" + std::to_string(seed));
}

void Tally::Print() const {
  std::printf("%-17s", "lost + wrong");
  for (const Surrounding& surrounding : kSurroundings) std::printf(" %9s", surrounding.name);
  std::printf("\n");
  Count all;
  for (const SharpKind& kind : SharpKinds()) {
    std::string row;
    bool hasFault = false;
    for (const Surrounding& surrounding : kSurroundings) {
      const auto found = counts_.find({kind.name, surrounding.name});
      const Count count = found == counts_.end() ? Count{} : found->second;
      all.drawn += count.drawn;
      all.lost += count.lost;
      all.wrong += count.wrong;
      hasFault |= count.lost || count.wrong;
      std::string cell =
          count.lost ? std::to_string(count.lost) + "/" + std::to_string(count.drawn) : "";
      if (count.wrong) cell += "+" + std::to_string(count.wrong);
      if (cell.empty()) cell = count.drawn ? "." : "";
      row += std::string(10 - std::min<size_t>(cell.size(), 9), ' ') + cell;
    }
    if (hasFault) std::printf("%-17s%s\n", kind.name.c_str(), row.c_str());
  }
  std::printf("told as:\n");
  for (const auto& [kind, types] : names_) {
    std::printf("  %s:", kind.c_str());
    for (const auto& [type, count] : types) std::printf(" %s %d", std::string(type).c_str(), count);
    std::printf("\n");
  }
  std::printf("%d symbols, %d lost, %d wrong texts\n", all.drawn, all.lost, all.wrong);
}

const auto& Find(const auto& all, std::string_view name) {
  for (const auto& one : all) {
    if (one.name == name) return one;
  }
  throw std::invalid_argument(std::string(name) + " is none that this program draws.");
}

void Run(int count, uint32_t first, std::string_view type, std::string_view around) {
  Tally tally;
  for (uint32_t seed = first; seed < first + count; ++seed) {
    Dice dice(seed);
    // Thrown in any case: a picture is the same whether it was asked for or came by chance.
    const SharpKind* kind = &AnyKind(dice);
    const Surrounding* surrounding = &kSurroundings[dice.Seed() % std::size(kSurroundings)];
    if (!type.empty() && type != "-") kind = &Find(SharpKinds(), type);
    if (!around.empty()) surrounding = &Find(kSurroundings, around);
    tally.Add(seed, *kind, *surrounding, dice);
  }
  tally.Print();
}

}  // namespace
}  // namespace korvo::bench

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: sharp COUNT [SEED [TYPE [SURROUNDING]]]\n");
    return 2;
  }
  try {
    korvo::bench::Run(std::atoi(argv[1]), argc > 2 ? std::atoi(argv[2]) : 1,
                      argc > 3 ? argv[3] : "", argc > 4 ? argv[4] : "");
  } catch (const std::invalid_argument& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
  }
}
