/*
 * Makes pages with symbols whose texts are known, and compares what a scan finds with them.
 * PrintLabel draws a symbol, scales it and adds its quiet zone; a function from the table of
 * surroundings then sets one or more such labels on a page, and Turn rotates the whole. Each Scene
 * keeps its labels as the truth for Judge. The first label must be of the kind asked for, because
 * Judge goes by it when only that kind's type is looked for. All chance comes from the Dice handed
 * through, so the number and order of throws decide what a seed gives.
 */
#include "bench/sharp_scenes.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "common/numbers.h"
#include "common/text.h"
#include "raster/indexed_picture.h"
#include "scanner/context/read_types.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "text/font_family_registry.h"
#include "text/paragraph.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// Smooth edges by area, or each module's edges at the nearest pixel.
GrayPicture Scale(const GrayPicture& modules, double factor, bool isRounded) {
  if (isRounded) return peers::ResizeRounded(modules, factor);
  // What a symbol leaves of its last pixels is paper.
  GrayPicture onPaper(modules.width + 1, modules.height + 1);
  // One module more to the right and below gives the resizing something to blend the last bars
  // with.
  peers::Paste(onPaper, modules, 0, 0);
  const GrayPicture large = peers::Resize(onPaper, factor);
  // The small amount taken off keeps rounding errors from adding a pixel: 100 modules at 1.1 give
  // 110.00000000000001, which would be rounded up to 111.
  GrayPicture picture(ToInt(std::ceil(modules.width * factor - 1e-6)),
                      ToInt(std::ceil(modules.height * factor - 1e-6)));
  peers::Paste(picture, large, 0, 0);
  return picture;
}

// The row in the middle, which add-ons have too, `height` pixels high.
GrayPicture Stretch(const GrayPicture& bars, int height) {
  // Needs at least one row; of 50 rows this is the one with index 24, of a single row that one.
  const auto row = bars.pixels.begin() + (bars.height - 1) / 2 * bars.width;
  GrayPicture picture(bars.width, height);
  for (int y = 0; y < height; ++y) std::copy_n(row, bars.width, &picture.At(0, y));
  return picture;
}

// A text that the symbol cannot hold throws a runtime_error; the engine has moved on by then, so
// the next round tries another. Other exceptions pass through. The loop ends only if the kind can
// draw some text.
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
  SharpSymbol symbol = Draw(kind, dice);
  // Where the height of bars is free, one row is enough to scale; the height in pixels is chosen
  // below.
  if (kind.lowest) symbol.modules = Stretch(symbol.modules, 1);
  const int width = symbol.modules.width;
  // Keeps the area within print.most, counting bars as at least a quarter as high as wide. With
  // 4,000,000 pixels and a row of 100 modules, that is sqrt(4000000 / 100 / 25) = 40 pixels a
  // module.
  const double most = std::sqrt(print.most / width / std::max(symbol.modules.height, width / 4));
  // A module that is too large shrinks to whole pixels, 7 for a limit of 7.6, but not below 1.
  const double module = print.module <= most ? print.module : std::max(1.0, std::floor(most));
  // The label keeps the address of `kind`, which must outlive it and by which InCompany finds it
  // again.
  Label label{&kind, symbol.texts, {}, module, 0, 0};
  GrayPicture bars = Scale(symbol.modules, module, print.isRounded);
  if (kind.lowest) {
    constexpr double kLeast = 12;  // pixels
    const double lowest = std::max(kLeast, kind.lowest * module);
    const double highest = std::max(3 * lowest, bars.width / 2.0);
    // Spread evenly by ratio, so that low bars are as common as high ones: from 20 to 80 pixels, a
    // throw of 0.5 gives 20 * 4^0.5 = 40.
    bars = Stretch(bars, ToInt(lowest * std::pow(highest / lowest, dice.Next(0, 1))));
  }
  // Ink comes after the stretching, which would otherwise repeat one row of its marks over the
  // whole height.
  if (print.ink) bars = print.ink(bars, module, dice);
  // Rounded up, so that the quiet zone is not narrower than the kind demands.
  label.side = ToInt(std::ceil(kind.side * module));
  label.above = ToInt(std::ceil(kind.above * module));
  label.picture = GrayPicture(bars.width + 2 * label.side, bars.height + 2 * label.above);
  peers::Paste(label.picture, bars, label.side, label.above);
  return label;
}

std::string Word(Dice& dice) {
  constexpr const char* kSyllables[] = {"ba",  "ling", "tor", "e",   "mi", "ster", "Al",  "Wu",
                                        "ill", "12",   "70",  "9.5", "kg", "der",  "tti", "H"};
  std::string word;
  // One to four syllables; the 16 is the length of kSyllables and has to change with it.
  for (int i = 1 + dice.Seed() % 4; i > 0; --i) word += kSyllables[dice.Seed() % 16];
  return word;
}

// Lines of words in a common font, `size` pixels high.
GrayPicture TextPage(int width, int height, int size, Dice& dice) {
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  // White comes first, so the zero bytes of the blank rows mean paper.
  raster::IndexedPicture page(width, {kWhite, kBlack});
  const std::vector<uint8_t> blank(page.Stride());
  page.AddRows(blank.data(), height);
  const text::Font font =
      text::Font::FromFamily(text::kDefaultFamilyName, 0, static_cast<float>(size));
  for (int y = size; y < height; y += size * 5 / 4) {
    // Words are added until the line has 3 * width / size bytes, 45 for a width of 300 at size 20.
    // That fills the width if letters are a third of their size wide on average.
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

// From a symbol to what stands beside it: as many pixels as in a common picture, and more where it
// is larger.
int Apart(double least, double most, const Print& print, Dice& dice) {
  // Up to 5 pixels a module the distance stays as thrown; at 10 pixels a throw of 12 becomes 24.
  // It goes by the module wished for, even where PrintLabel made it smaller.
  constexpr double kCommonModule = 5;
  return ToInt(dice.Next(least, most) * std::max(1.0, print.module / kCommonModule));
}

void Fill(GrayPicture& page, int x, int y, int width, int height, uint8_t shade = 0) {
  peers::Paste(page, GrayPicture(width, height, shade), x, y);
}

// The line lies outside `inside`, so the page needs `line` pixels around it. The strips above and
// below cover the corners, those at the sides just the height between.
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
  // A negative `above` or `below`, as Cut gives, lets that edge of the page cut into the label.
  peers::Paste(scene.page, label.picture, left, above);
  scene.labels.push_back(std::move(label));
  return scene;
}

Scene Alone(const SharpKind& kind, const Print& print, Dice& dice) {
  const auto room = [&] { return ToInt(dice.Next(0, 150)); };
  Label label = PrintLabel(kind, print, dice);
  return OnPaper(std::move(label), room(), room(), room(), room());
}

// To the quiet zone on some sides or all of them. Bars may end where the picture does.
Scene Cut(const SharpKind& kind, const Print& print, Dice& dice) {
  Label label = PrintLabel(kind, print, dice);
  const bool isPostal = scanner::ReadTypeMask::IsPostal(kind.type);
  const auto room = [&] { return dice.Once(3) ? ToInt(dice.Next(0, 60)) : 0; };
  // Minus label.above takes away exactly the quiet zone, so that the ends of postal bars lie on
  // the edge of the picture. For other kinds the quiet zone stays whole.
  const auto roomAbove = [&] { return isPostal && dice.Once(2) ? -label.above : room(); };
  const int left = room(), above = roomAbove(), right = room(), below = roomAbove();
  return OnPaper(std::move(label), left, above, right, below);
}

// As often by half a right angle as by any other.
Scene Turned(const SharpKind& kind, const Print& print, Dice& dice) {
  Label label = PrintLabel(kind, print, dice);
  Scene scene = OnPaper(std::move(label), 10, 10, 10, 10);
  // Only noted here; Turn rotates the page later and leaves an angle other than 0 as it is. The
  // first choice gives 45, 135, 225 or 315 degrees.
  scene.degrees = dice.Once(2) ? 45 + 90 * (dice.Seed() % 4) : dice.Next(0, 360);
  return scene;
}

Scene AmongText(const SharpKind& kind, const Print& print, Dice& dice) {
  const Label label = PrintLabel(kind, print, dice);
  const int size = ToInt(dice.Next(10, 40));
  const auto room = [&] { return ToInt(dice.Next(0, 10 * size)); };
  const int left = room(), above = room(), right = room(), below = room();
  // Bars do not touch letters.
  const int gap = Apart(2, size, print, dice);
  // Text covers the whole page at first, also where the label will lie.
  Scene scene{TextPage(label.picture.width + left + right, label.picture.height + above + below,
                       size, dice),
              {label}};
  // Clears the gap above and below only, since at the sides the label's own quiet zone keeps
  // letters away. The cleared part may reach beyond the page where there is less room than the
  // gap.
  Fill(scene.page, left, above - gap, label.picture.width, label.picture.height + 2 * gap, 255);
  peers::Paste(scene.page, label.picture, left, above);
  return scene;
}

// Two or three labels in a row or a column, as close as their quiet zones allow.
Scene InCompany(const SharpKind& kind, Print print, bool isRow, Dice& dice) {
  std::vector<Label> labels;
  const bool areAlike = dice.Once(2);
  // Up to three labels share the area that one could have.
  print.most /= 3;
  for (int i = 2 + dice.Seed() % 2; i > 0; --i) {
    // The first is of the kind asked for in any case, so the search for it at the end succeeds.
    const SharpKind& next = areAlike || labels.empty() ? kind : AnyKind(dice);
    labels.push_back(PrintLabel(next, print, dice));
  }
  // Without this the kind asked for would always stand first in the row or column.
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
      // Leaves the wider of the two quiet zones and the distance between the bars: zones of 30 and
      // 20 with a distance of 5 move the label by 5 - 20 = -15, and 30 + 20 - 15 = 35 pixels
      // remain.
      at += Apart(2, 12, print, dice) - shared;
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
    // The negative offset crops the quiet zone; adding it to the place below puts the bars where
    // the whole label would have them.
    peers::Paste(bars, label.picture, -label.side, -label.above);
    peers::Paste(scene.page, bars, places[i].x + label.side, places[i].y + label.above);
  }
  const auto first = std::ranges::find(labels, &kind, &Label::kind);
  // Judge and the report take the first label for the kind asked for. Swapped only after the
  // pasting, because `places` goes by the old order.
  std::iter_swap(labels.begin(), first);
  scene.labels = std::move(labels);
  return scene;
}

Scene Beside(const SharpKind& kind, const Print& print, Dice& dice) {
  return InCompany(kind, print, true, dice);
}
Scene Above(const SharpKind& kind, const Print& print, Dice& dice) {
  return InCompany(kind, print, false, dice);
}

Scene Framed(const SharpKind& kind, const Print& print, Dice& dice) {
  Label label = PrintLabel(kind, print, dice);
  const int line = 1 + dice.Seed() % 6, room = ToInt(dice.Next(0, 60));
  // Half of the frames touch the quiet zone at the sides; above and below some pixels stay free,
  // as bars may have no quiet zone there.
  const int side = dice.Once(2) ? 0 : Apart(0, 40, print, dice);
  const int above = Apart(2, 40, print, dice);
  // Taken before the label is moved away.
  const int width = label.picture.width, height = label.picture.height;
  Scene scene = OnPaper(std::move(label), room + line + side, room + line + above,
                        room + line + side, room + line + above);
  // With a room of 10, a line of 3 and a side of 5, the line covers columns 10 to 12 and the label
  // starts at 18.
  Frame(scene.page, {room + line, room + line, width + 2 * side, height + 2 * above}, line);
  return scene;
}

// Rows and columns of cells with labels of one kind, alike in height and module.
struct Cells {
  int columns = 1, rows = 1, width = 0, height = 0;
  std::vector<Label> labels = {};
};

Cells MakeCells(const SharpKind& kind, Print print, int columns, int rows, Dice& dice) {
  Cells cells{columns, rows};
  // All cells together keep to the area of one label, so each of 3 by 4 gets a twelfth.
  print.most /= columns * rows;
  for (int i = 0; i < columns * rows; ++i) {
    cells.labels.push_back(PrintLabel(kind, print, dice));
    // The largest label sets the size of every cell.
    cells.width = std::max(cells.width, cells.labels.back().picture.width);
    cells.height = std::max(cells.height, cells.labels.back().picture.height);
  }
  return cells;
}

Scene Table(const SharpKind& kind, const Print& print, Dice& dice) {
  Cells cells = MakeCells(kind, print, 1 + dice.Seed() % 3, 1 + dice.Seed() % 4, dice);
  const int line = 1 + dice.Seed() % 4, above = Apart(2, 20, print, dice);
  const int textSize = dice.Once(2) ? ToInt(dice.Next(10, 25)) : 0;
  // A cell counts one line only, since neighbours share it, and the page adds the last one: three
  // cells 100 wide with lines of 2 take 3 * 102 + 2 = 308 pixels. Text of size 20 gets 30 pixels
  // of height, of which its picture uses 25.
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
    // A narrower label lies anywhere across its cell, while the widest has no play.
    peers::Paste(scene.page, label, x + ToInt(dice.Next(0, cells.width - label.width)), y + above);
    if (textSize) {
      // No wider than the inside of the cell, or its paper would erase the line at the right.
      const int textWidth = std::min(width - line, ToInt(dice.Next(30, 300)));
      peers::Paste(scene.page, TextPage(textWidth, textSize * 5 / 4, textSize, dice), x,
                   y + 2 * above + cells.height);
    }
  }
  scene.labels = std::move(cells.labels);
  return scene;
}

// Somewhere on a sheet with a line all around it and some text.
Scene OnBorderedPage(const SharpKind& kind, const Print& print, Dice& dice) {
  Label label = PrintLabel(kind, print, dice);
  const int line = 1 + dice.Seed() % 8, margin = ToInt(dice.Next(5, 40));
  // At least 2 pixels lie between the label and the line.
  const auto room = [&] { return margin + line + ToInt(dice.Next(2, 300)); };
  const int left = room(), above = room(), right = room(), below = room();
  const int height = label.picture.height;
  Scene scene = OnPaper(std::move(label), left, above, right, below);
  GrayPicture& page = scene.page;
  const Rectangle inside{margin + line, margin + line, page.width - 2 * (margin + line),
                         page.height - 2 * (margin + line)};
  Frame(page, inside, line);
  // What is left between the label and the lower line: on a page 500 high with the label ending at
  // 300, a margin of 20 and a line of 5, that is 175.
  const int size = ToInt(dice.Next(10, 30)), free = page.height - (above + height) - margin - line;
  // Text goes only where it has room. It starts half a size below the label and ends half a size
  // above the line, and the test on the width keeps its picture from having none.
  if (free > 2 * size && inside.width > 2 * size) {
    peers::Paste(page, TextPage(inside.width - 2 * size, free - size, size, dice), inside.x + size,
                 above + height + size / 2);
  }
  return scene;
}

// Sheets of labels, and a grey line where dust lay on the scanner.
Scene Dusty(const SharpKind& kind, const Print& print, Dice& dice) {
  Cells cells = MakeCells(kind, print, 1 + dice.Seed() % 3, 2 + dice.Seed() % 5, dice);
  const int gap = Apart(2, 40, print, dice);
  Scene scene{GrayPicture(cells.columns * (cells.width + gap), cells.rows * (cells.height + gap)),
              {}};
  // Thrown before the labels are placed, for each of them has to know whether the line crosses it.
  const int dust = ToInt(dice.Next(0, scene.page.width));
  for (int i = 0; i < std::ssize(cells.labels); ++i) {
    Label& label = cells.labels[i];
    const int x = i % cells.columns * (cells.width + gap);
    peers::Paste(scene.page, label.picture, x, i / cells.columns * (cells.height + gap));
    // Dust in the quiet zone does not count as hiding. A label at 0 that is 200 wide with zones of
    // 20 is hidden by columns 20 to 179. Judge then forgives a miss, but still accepts the right
    // text.
    label.isHidden = dust >= x + label.side && dust < x + label.picture.width - label.side;
  }
  const int shade = ToInt(dice.Next(60, 200));
  for (int y = 0; y < scene.page.height; ++y) {
    uint8_t& pixel = scene.page.At(dust, y);
    // The darker one stays: white paper turns to the shade, black bars remain black.
    pixel = static_cast<uint8_t>(std::min<int>(pixel, shade));
  }
  scene.labels = std::move(cells.labels);
  return scene;
}

constexpr double kLeastTurned = 2;
// Names are what the command line asks for. Without one, the seed picks by position, so a new or
// moved entry changes the pictures of known seeds.
constexpr Surrounding kSurroundings[] = {
    {"alone", Alone},    {"cut", Cut},       {"turned", Turned, kLeastTurned},
    {"text", AmongText}, {"beside", Beside}, {"above", Above},
    {"frame", Framed},   {"table", Table},   {"page", OnBorderedPage},
    {"dust", Dusty}};

}  // namespace

std::span<const Surrounding> Surroundings() { return kSurroundings; }

const SharpKind& AnyKind(Dice& dice) { return SharpKinds()[dice.Seed() % SharpKinds().size()]; }

Print ChoosePrint(double module, double least, Dice& dice) {
  constexpr double kLeastRounded = 1.8;
  switch (dice.Seed() % 4) {
    case 0:
      return {module, false};
    case 1:
      return {std::max(module, kLeastRounded), true};
    // Half of the prints have modules of whole pixels: 2.4 becomes 2. Where rounding would fall
    // below the least, that is rounded up instead: 1.3 with a least of 1.2 gives 2, not 1.
    default:
      return {std::max(std::round(module), std::ceil(least)), false};
  }
}

void Turn(Scene& scene, Dice& dice) {
  // An angle of 0 means that the surrounding chose none; such pages lie in one of four directions,
  // upright among them.
  if (scene.degrees == 0) scene.degrees = 90 * (dice.Seed() % 4);
  if (scene.degrees != 0) scene.page = peers::Turn(scene.page, scene.degrees);
}

std::vector<Found> Scan(const peers::GrayPicture& page, BarCodeReadType types) {
  std::vector<Found> found;
  for (const auto& result : scanner::ScanPicture(page, types)) {
    found.push_back({ToUtf8(result.Text()), ToUtf8(result.checkText), result.readType});
  }
  return found;
}

// Each true text can be claimed once, so a second reading of the same symbol counts as wrong. The
// lost ones point to labels of `scene`, which must outlive the verdict.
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
    // Exact matches come first, lest the looser comparison claim a text that belongs to another
    // symbol.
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
    // Neighbours of another kind are not expected when one type is asked for, but were accepted
    // above if they were read.
    if (isOwnTypeOnly && truth.first->kind != scene.labels[0].kind) continue;
    verdict.lost.push_back(truth);
  }
  return verdict;
}

}  // namespace korvo::bench
