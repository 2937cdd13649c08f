/*
 * Draws pages, shelves and things with symbols on them, photographs them, and keeps a list of
 * which symbols lie where. MakePrint draws a symbol and Put sets it on a sheet with its label.
 * After that a sheet is laid or photographed by four corners, and TakeLabels must be given the
 * same ones, or the places no longer fit what is seen. The dice are passed by reference
 * throughout, so one more throw, or another order, changes what comes after it.
 */
#include "bench/telephone_scenes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>
#include <string_view>

#include "bench/telephone_camera.h"
#include "common/numbers.h"
#include "common/text.h"
#include "scanner/context/read_types.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "text/font_family_registry.h"
#include "text/paragraph.h"
#include "text/tables/sfnt_tables.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;
using scanner::PointQuad;

constexpr double kLeastModule = 1.5;  // pixels, where a telephone still shows the bars

uint8_t ToByte(int shade) { return static_cast<uint8_t>(std::clamp(shade, 0, 255)); }

// As often below the middle of the two, seen by how many times as large they are, as above.
double AnySize(double least, double most, Dice& dice) {
  // Evenly spread by ratio: from 1.5 to 4, a throw of 0.5 gives 1.5 * sqrt(2.67) = 2.45, not 2.75.
  // If `most` is below `least`, the ratio counts as 1 and `least` comes back.
  return least * std::pow(std::max(1.0, most / least), dice.Next(0, 1));
}

template <typename T, size_t kCount>
const T& AnyOf(const T (&all)[kCount], Dice& dice) {
  return all[dice.Seed() % kCount];
}

const Symbology& Find(std::string_view name) {
  for (const Symbology& symbology : Symbologies()) {
    if (symbology.name == name) return symbology;
  }
  throw std::invalid_argument(std::string(name) + " is not drawn.");
}

void Fill(GrayPicture& page, const Rectangle& area, int shade) {
  for (int y = std::max(0, area.y); y < std::min(page.height, area.Bottom()); ++y) {
    const int left = std::clamp(area.x, 0, page.width);
    // The right edge is clamped to no less than `left`, so an area wholly beside the page gives a
    // count of zero and not a negative one.
    std::fill_n(&page.pixels[static_cast<size_t>(y) * page.width + left],
                std::clamp(area.Right(), left, page.width) - left, static_cast<uint8_t>(shade));
  }
}

// ---- Letters ----

enum class Weight { Thin, Bold };

text::Font FontOf(double size, Weight weight) {
  return text::Font::FromFamily(text::kDefaultFamilyName,
                                weight == Weight::Bold ? text::kBold : text::kRegular,
                                static_cast<float>(size));
}

// With its upper left corner there; what does not fit in `width` becomes smaller.
void Write(GrayPicture& page, std::string_view words, Point at, double size, int width, int ink,
           Weight weight = Weight::Thin) {
  const Text line = FromUtf8(words);
  const double wanted = FontOf(size, weight).MeasureString(line);
  // Width is taken to grow in step with size: 300 pixels of text at size 20 in a room of 150
  // become size 10.
  if (wanted > width) size *= width / wanted;
  if (size < 4) return;
  const text::Font font = FontOf(size, weight);
  const PointF pen{static_cast<float>(at.x), static_cast<float>(at.y + size)};
  for (const auto& run : text::PlaceGlyphs(line, font).RunsFrom(pen)) {
    for (const raster::PlacedInk& glyph :
         run.typeface->Ink(run.glyphs, font.Size(), font.HasSyntheticBold(), {})) {
      const Rectangle area = Intersection(glyph.Area(), {0, 0, page.width, page.height});
      for (int y = area.y; y < area.Bottom(); ++y) {
        const uint8_t* covered = area.width > 0 ? glyph.At(area.x, y) : nullptr;
        for (int x = 0; x < area.width; ++x) {
          uint8_t& pixel = page.At(area.x + x, y);
          // Blends by coverage: 0 leaves the pixel, 255 gives `ink`. On white with ink 20, a
          // coverage of 51 gives 255 - 235 * 51 / 255 = 208.
          pixel = static_cast<uint8_t>(pixel + (ink - pixel) * covered[x] / 255);
        }
      }
    }
  }
}

std::string Name(Dice& dice) {
  constexpr const char* kFirst[] = {"Fine", "Old",   "Green", "Golden", "Red",
                                    "Pure", "Sunny", "Wild",  "Double", "Little"};
  constexpr const char* kSecond[] = {"Tea",  "Coffee", "Rice",    "Olives", "Honey", "Soap",
                                     "Oats", "Milk",   "Candles", "Pasta",  "Cocoa", "Beans"};
  return std::string(AnyOf(kFirst, dice)) + " " + AnyOf(kSecond, dice);
}

// The cast drops the fraction, so the range goes on to one beyond `most`: for 1 to 9, a throw of
// 9.7 gives 9.
std::string Number(int least, int most, Dice& dice) {
  return std::to_string(static_cast<int>(dice.Next(least, most + 1)));
}

std::string Price(Dice& dice) { return Number(0, 19, dice) + "." + Number(1, 9, dice) + "9"; }

// As it stands on the back of everything.
std::string SmallPrint(Dice& dice) {
  std::string line = Name(dice) + ", " + Number(100, 999, dice) + " g";
  for (int i = dice.Seed() % 4; i > 0; --i) line += ", " + Name(dice);
  return line;
}

// ---- Symbols ----

struct Print {
  SheetLabel label;
  GrayPicture picture;  // with its quiet zone
};

// Bars are `height` modules high.
Print MakePrint(const Symbology& symbology, double module, double height, Dice& dice) {
  Print print{{&symbology, symbology.text(dice.Engine())}, {}};
  const GrayPicture drawn = Draw(symbology, print.label.text, module);
  constexpr double kDrawn = 10, kNeeded = 4;  // modules of white all around
  const bool isLinear = scanner::ReadTypeMask::IsLinear(symbology.type);
  // The white is cut from 10 modules to 4 on each side, at a module of 5 by 30 pixels. Linear
  // symbols keep all of it beside the bars and lose it above and below, where they need none.
  const int left = isLinear ? 0 : ToInt((kDrawn - kNeeded) * module);
  const int above = isLinear ? ToInt(std::ceil(kDrawn * module)) : left;
  const int most = isLinear ? ToInt(height * module) : drawn.height;
  print.picture = GrayPicture(drawn.width - 2 * left, std::min(drawn.height - 2 * above, most));
  peers::Paste(print.picture, drawn, -left, -above);
  return print;
}

void Put(Sheet& sheet, Print print, Point at) {
  peers::Paste(sheet.page, print.picture, at.x, at.y);
  print.label.place = {at.x, at.y, print.picture.width, print.picture.height};
  sheet.labels.push_back(std::move(print.label));
}

// Takes over what stands on one picture whose corners came to lie at these on another.
void TakeLabels(const Sheet& from, const PointQuad& corners, Sheet& to) {
  for (SheetLabel label : from.labels) {
    const PointQuad seen = Seen(label.place, {from.page.width, from.page.height}, corners);
    // Turned or leaning, a place becomes four corners; what is kept is the upright rectangle
    // around them, which may be larger than the symbol.
    const auto [left, right] = std::ranges::minmax(seen, {}, &PointF::x);
    const auto [top, bottom] = std::ranges::minmax(seen, {}, &PointF::y);
    label.place = FromEdges(ToInt(left.x), ToInt(top.y), ToInt(right.x), ToInt(bottom.y));
    const Rectangle inside = Intersection(label.place, {0, 0, to.page.width, to.page.height});
    if (inside.width <= 0 || inside.height <= 0) continue;
    // A label wholly outside was dropped above. Partly outside, its place stays uncut and only the
    // mark tells: one from -20 to 80 keeps its -20. An earlier mark is kept too.
    label.isDamaged |= inside != label.place;
    to.labels.push_back(std::move(label));
  }
}

// The module is left at 0; callers that know it set it afterwards.
Sheet Photograph(const Sheet& scene, const Shot& shot, Dice& dice) {
  Sheet seen{scene.name, TakePhotograph(scene.page, shot, dice), {}};
  TakeLabels(scene, shot.corners, seen);
  return seen;
}

std::string Described(const GrayPicture& page, double leastModule) {
  char text[80];
  std::snprintf(text, sizeof text, "%d x %d, modules from %.1f pixels", page.width, page.height,
                leastModule);
  return text;
}

// ---- Shelves ----

// What all price labels of a shop have in common. Lengths are parts of the width of an EAN-13.
struct Card {
  double width, barHeight, priceSize;
  bool isPriceBeside;
  int paper;
};

Card AnyCard(Dice& dice) {
  const bool isPriceBeside = dice.Once(2);
  // Braces are evaluated from left to right, so these throws come in a fixed order. A price beside
  // the bars needs the wider card.
  return {isPriceBeside ? dice.Next(1.8, 2.4) : dice.Next(1.1, 1.5), dice.Next(0.08, 0.35),
          dice.Next(0.35, 0.6), isPriceBeside, dice.Once(3) ? ToInt(dice.Next(190, 240)) : 255};
}

Sheet PriceLabel(const Card& card, double module, Dice& dice) {
  constexpr const char* kTypes[] = {"EAN13", "EAN13", "EAN13", "EAN8", "Code128"};
  constexpr int kEan13 = 115;  // modules
  const double unit = kEan13 * module;
  Print print = MakePrint(Find(AnyOf(kTypes, dice)), module, card.barHeight * kEan13, dice);
  const int edge = ToInt(0.05 * unit), price = ToInt(card.priceSize * unit);
  const int bars = print.picture.height, text = ToInt(0.12 * unit);
  const int width = std::max(ToInt(card.width * unit), print.picture.width + 2 * edge);
  // Beside each other, the higher of price and bars decides, the bars with two lines of text
  // added; below each other, their heights add up.
  const int below = card.isPriceBeside ? std::max(price, bars + 2 * text) : price + bars + text;
  Sheet label{{}, GrayPicture(width, below + text + 3 * edge, ToByte(card.paper)), {}};
  Write(label.page, Name(dice) + " " + Number(100, 999, dice) + " g", {edge, edge}, text,
        width - 2 * edge, 20, Weight::Bold);
  const int top = text + 2 * edge;
  const int left = card.isPriceBeside ? std::max(edge, width - print.picture.width - edge) : edge;
  const int room = card.isPriceBeside ? left - 2 * edge : width - 2 * edge;
  // With too little room beside a wide symbol the price is left out, and its throws with it.
  if (room > edge) Write(label.page, Price(dice), {edge, top}, price, room, 0, Weight::Bold);
  const Point place{left, label.page.height - edge - text / 2 - bars};
  Write(label.page, SmallPrint(dice), {left, place.y - text}, 0.6 * text, print.picture.width, 60);
  // Comes last, so that the symbol and its white cover any writing that reaches into their place.
  Put(label, std::move(print), place);
  return label;
}

// Boxes, and bottles that are darker at their sides.
GrayPicture Goods(int width, int height, Dice& dice) {
  static const GrayPicture picture = peers::PhotoPage(1500, 1500);
  const int ground = ToInt(dice.Next(40, 240)), ink = ground > 130 ? 20 : 240;
  GrayPicture front(width, height, ToByte(ground));
  const int middle = ToInt(height * dice.Next(0.3, 0.6)),
            part = ToInt(height * dice.Next(0.1, 0.4));
  Lay(front, picture, CornersOf({width / 10, middle, width * 4 / 5, part}));
  const int edge = width / 12, size = ToInt(width * dice.Next(0.15, 0.3));
  Write(front, Name(dice), {edge, height / 10}, size, width - 2 * edge, ink, Weight::Bold);
  for (int y = middle + part + edge, line = std::max(8, width / 20); y + line < height;
       y += 2 * line) {
    Write(front, SmallPrint(dice), {edge, y}, line, width - 2 * edge, ink);
  }
  if (dice.Once(2)) return front;
  std::vector<int> light(width);
  // Parts of 256: all the light in the middle, and the root of 0.1, about a third, at the sides.
  // Worked out once for each column, as it is the same in every row.
  for (int x = 0; x < width; ++x) {
    const double side = 2.0 * x / width - 1;
    light[x] = ToInt(256 * std::sqrt(1 - 0.9 * side * side));
  }
  for (int y = 0; y < height; ++y) {
    uint8_t* row = &front.At(0, y);
    for (int x = 0; x < width; ++x) row[x] = static_cast<uint8_t>(row[x] * light[x] >> 8);
  }
  return front;
}

// From `top` to `bottom`, several of each beside each other.
void FillWithGoods(GrayPicture& page, int top, int bottom, int width, Dice& dice) {
  // Stands one to four copies of each kind on `bottom`. The gap of at least one pixel keeps x
  // growing even for a very narrow one.
  for (int x = 0; x < page.width;) {
    const int height = ToInt((bottom - top) * dice.Next(0.6, 0.95));
    const GrayPicture one = Goods(ToInt(width * dice.Next(0.6, 1.5)), height, dice);
    for (int i = 1 + dice.Seed() % 4; i > 0; --i, x += one.width + one.width / 40 + 1) {
      peers::Paste(page, one, x, bottom - height);
    }
  }
}

// Rows of goods over rails, until the page is full. The labels of a row are made before any of it
// is painted, as the highest of them sets the height of the goods and of the rail.
Sheet DrawShelf(Size size, double module, Dice& dice) {
  constexpr int kDark = 30;
  Sheet shelf{{}, GrayPicture(size.width, size.height, kDark), {}};
  const Card card = AnyCard(dice);
  const int rail = ToInt(dice.Next(90, 230));
  const double most = dice.Next(1, 1.6), apart = dice.Next(0.05, 1);
  for (int top = -ToInt(dice.Next(0, 200 * module)); top < size.height;) {
    std::vector<Sheet> labels;
    int height = 0;
    for (int x = 0; x < size.width;) {
      labels.push_back(PriceLabel(card, module * dice.Next(1, most), dice));
      height = std::max(height, labels.back().page.height);
      x += ToInt(labels.back().page.width * (1 + apart));
    }
    const int goods = ToInt(height * dice.Next(1.5, 4)), edge = height / 12;
    FillWithGoods(shelf.page, top, top + goods, labels[0].page.width, dice);
    top += goods;
    Fill(shelf.page, {0, top, size.width, height + 2 * edge}, rail);
    Fill(shelf.page, {0, top, size.width, edge / 2}, rail * 2 / 3);
    int x = ToInt(dice.Next(-0.5, 0.5) * labels[0].page.width);
    for (Sheet& label : labels) {
      // At most two edges down, so even the highest label ends within the rail, which is its
      // height and two edges.
      const int width = label.page.width, y = top + edge + ToInt(dice.Next(0, edge));
      peers::Paste(shelf.page, label.page, x, y);
      TakeLabels(label, CornersOf({x, y, width, label.page.height}), shelf);
      x += ToInt(width * (1 + dice.Next(0, 2 * apart)));
    }
    top += height + 2 * edge;
  }
  return shelf;
}

// ---- Things ----

// Some text, and symbols below each other. The same throws give the same thing at any size.
Sheet DrawThing(int symbols, double module, Dice& dice) {
  constexpr const char* kTypes[] = {"EAN13",   "EAN13",  "UPCA",       "EAN8",   "Code128",
                                    "Code128", "Code39", "GS1Code128", "ITF14",  "QRCode",
                                    "QRCode",  "Pdf417", "DataMatrix", "QRCode", "Aztec"};
  std::vector<Print> prints;
  int width = ToInt(150 * module), height = 0;
  for (int i = 0; i < symbols; ++i) {
    const double size = module * dice.Next(1, 1.7);
    prints.push_back(MakePrint(Find(AnyOf(kTypes, dice)), size, dice.Next(15, 40), dice));
    width = std::max(width, prints.back().picture.width);
    height += prints.back().picture.height;
  }
  const int text = ToInt(module * dice.Next(6, 12)), lines = 1 + dice.Seed() % 5;
  const int edge = ToInt(10 * module);
  width = ToInt(width * dice.Next(1, 2)) + 2 * edge;
  // Must agree with the steps of y below: with 3 lines of size 20, write() moves down 3 * 25 + 20
  // = 95 and the gap under a symbol adds 5, together the 4 * 20 * 5 / 4 = 100 counted here for
  // each block.
  height += 2 * edge + 3 * text + (symbols + 1) * (lines + 1) * text * 5 / 4;
  const int paper = dice.Once(2) ? 255 : ToInt(dice.Next(150, 250));
  Sheet thing{{}, GrayPicture(width, height, ToByte(paper)), {}};
  Write(thing.page, Name(dice), {edge, edge}, 2 * text, width - 2 * edge, 20, Weight::Bold);
  int y = edge + 3 * text;
  const auto write = [&] {
    for (int i = 0; i < lines; ++i, y += text * 5 / 4) {
      Write(thing.page, SmallPrint(dice), {edge, y}, text, width - 2 * edge, 40);
    }
    y += text;
  };
  write();
  for (Print& print : prints) {
    // The width was made from the widest symbol and two edges, so the room to move in is never
    // negative.
    const int x = edge + ToInt(dice.Next(0, 1) * (width - 2 * edge - print.picture.width));
    // Read before the print is moved away, as y needs it afterwards.
    const int below = y + print.picture.height;
    Put(thing, std::move(print), {x, y});
    y = below + text / 4;
    write();
  }
  // Some are bottles and some are bags.
  if (dice.Once(6)) thing.page = peers::Bend(thing.page, dice.Next(20, 70));
  const double folds = dice.Next(0.2, 1) * module, apart = dice.Next(60, 200) * module;
  if (dice.Once(6)) thing.page = peers::Crumple(thing.page, folds, apart, dice.Seed());
  return thing;
}

// Wood, stone or cloth.
GrayPicture DrawTable(Size size, Dice& dice) {
  static const GrayPicture grain = peers::PhotoPage(1500, 1500);
  const double across = 1 / AnySize(0.2, 10, dice), down = 1 / AnySize(0.2, 2, dice);
  const double swing = dice.Next(0.1, 0.8), shade = dice.Next(60, 210);
  // There and back again, so that it has no edges.
  const auto place = [&](double way) {
    // Runs from 0 to 1499 and back in 2998 steps, so 1600 becomes 1398. It serves rows as well as
    // columns because the grain is square.
    const double rest = std::fmod(way, 2.0 * (grain.width - 1));
    return std::min(rest, 2.0 * (grain.width - 1) - rest);
  };
  std::vector<std::pair<int, float>> columns(size.width);
  for (int x = 0; x < size.width; ++x) {
    const double at = place(x * across);
    // Stops one before the last column, so that `at + 1` exists below: 1499 becomes 1498 and a
    // part of 1.
    const int whole = std::min(ToInt(std::floor(at)), grain.width - 2);
    columns[x] = {whole, static_cast<float>(at - whole)};
  }
  GrayPicture table(size.width, size.height);
  std::array<uint8_t, 256> shades;
  // Contrast about the middle, worked out once for all 256 values: with a shade of 100 and a swing
  // of 0.5, a grain of 228 gives 150.
  for (int i = 0; i < 256; ++i) shades[i] = ToByte(ToInt(shade + swing * (i - 128)));
  for (int y = 0; y < size.height; ++y) {
    const uint8_t* row = &grain.pixels[static_cast<size_t>(place(y * down)) * grain.width];
    uint8_t* to = &table.At(0, y);
    for (int x = 0; x < size.width; ++x) {
      const auto [at, part] = columns[x];
      to[x] =
          shades[static_cast<uint8_t>(row[at] + part * static_cast<float>(row[at + 1] - row[at]))];
    }
  }
  return table;
}

constexpr Size kFormats[] = {{4032, 3024}, {5712, 4284}, {8160, 6120}};  // 12, 24 and 50 megapixels

// Held upright or not.
Size Held(Size format, Dice& dice) {
  return dice.Once(2) ? format : Size{format.height, format.width};
}

PointF MiddleOf(Size size) { return {size.width / 2.0f, size.height / 2.0f}; }
SizeF ToFloat(Size size) {
  return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

// Of the lens, in pixels: as sharp as it can be, or as far out of focus as narrow bars allow. More
// pixels show no more.
double AnySoftness(Size format, double module, Dice& dice) {
  constexpr double kSharp = 0.4, kMost = 0.6, kFarthest = 6;
  const double finer = std::max(1.0, std::max(format.width, format.height) / 4032.0);
  // At a module of 1.5 the softness goes up to 0.9 pixels; from a module of 10 on it stops at 6.
  return AnySize(kSharp * finer, std::min(kMost * module, kFarthest), dice);
}

Sheet Enlarge(const Sheet& sheet, double factor) {
  Sheet enlarged{sheet.name, peers::ResizeSmoothly(sheet.page, factor), {}};
  // The old picture fills the whole new one, so the corners of the new one carry the labels along.
  // The module must be set again afterwards.
  TakeLabels(sheet, CornersOf({0, 0, enlarged.page.width, enlarged.page.height}), enlarged);
  return enlarged;
}

}  // namespace

Sheet PhotographPage(const Sheet& sheet, Dice& dice) {
  // A little larger, so that what leans away still has its pixels.
  constexpr double kLarger = 1.1, kMostPixels = 50e6;
  const double width = kLarger * sheet.page.width, height = kLarger * sheet.page.height;
  const SizeF size{static_cast<float>(width), static_cast<float>(height)};
  // Turned by any angle it needs up to twice the pixels.
  const bool isFree = 2 * width * height < kMostPixels && dice.Once(2);
  // A page of 4000 x 5000 needs 2 * 4400 * 5500 = 48.4 million pixels, so any angle may come.
  // Larger ones stay within two degrees of a quarter turn.
  const double degrees = isFree ? dice.Next(0, 360) : 90 * (dice.Seed() % 4) + dice.Next(-2, 2);
  Shot shot{.corners = Place({0, 0}, size, degrees, 0.03 * width, dice),
            .softness = dice.Next(0.3, 0.8),
            .around = ToByte(ToInt(dice.Next(30, 255)))};
  const auto [left, right] = std::ranges::minmax(shot.corners, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(shot.corners, {}, &PointF::y);
  // Brings the box around the corners to the origin, as they were placed about it. `left` and
  // `top` are copies, so they hold still while the corners move.
  for (PointF& corner : shot.corners) corner = {corner.x - left.x, corner.y - top.y};
  shot.size = {ToInt(std::ceil(right.x - left.x)), ToInt(std::ceil(bottom.y - top.y))};
  return Photograph(sheet, shot, dice);
}

Sheet PhotographShelf(Dice& dice) {
  const Size size = Held(AnyOf(kFormats, dice), dice);
  const double module = AnySize(kLeastModule, 4, dice);
  // From a little aside, and so near that the shelf goes on beyond the picture.
  constexpr double kMostAside = 0.04, kBeyond = 1 + 4 * kMostAside;
  // At a width of 4032 the shelf is 4677 wide and reaches 322 pixels beyond either side. Its
  // corners move by up to 161, which leaves the rest for the turn.
  const Size whole{ToInt(size.width * kBeyond), ToInt(size.height * kBeyond)};
  const Sheet shelf = DrawShelf(whole, module, dice);
  const double most = kMostAside * size.width, degrees = dice.Next(-3, 3);
  const Shot shot{size, Place(MiddleOf(size), ToFloat(whole), degrees, most, dice),
                  AnySoftness(size, module, dice)};
  Sheet photograph = Photograph(shelf, shot, dice);
  photograph.name = "shelf, " + Described(photograph.page, module);
  photograph.module = module;
  return photograph;
}

Sheet PhotographThing(bool isClose, Dice& dice) {
  // Where the telephone came no nearer, or a person cut out a part, the picture was enlarged.
  const double enlarged = dice.Once(3) ? dice.Next(1.5, 4) : 1;
  const Size wanted = Held(kFormats[0], dice);
  // Made smaller by as much as Enlarge makes it larger later, so the result is again about 12
  // megapixels.
  const Size size{ToInt(wanted.width / enlarged), ToInt(wanted.height / enlarged)};
  Sheet scene{{}, DrawTable(size, dice), {}};
  const auto any = [&](int all, double part) {
    return static_cast<float>(all * dice.Next(0.5 - part, 0.5 + part));
  };
  // `factor` times as large as it was drawn.
  const auto lay = [&](const Sheet& thing, double factor, double degrees) {
    const Size drawn{thing.page.width, thing.page.height};
    const SizeF shape{static_cast<float>(drawn.width * factor),
                      static_cast<float>(drawn.height * factor)};
    const double away = isClose ? 0.04 : 0.2;
    const PointF middle{any(size.width, away), any(size.height, away)};
    PointQuad corners =
        Place(middle, shape, degrees, 0.03 * std::min(shape.width, size.width * 1.0f), dice);
    if (isClose) {
      // One holds a telephone over the symbol.
      const PointQuad seen = Seen(thing.labels[0].place, drawn, corners);
      // Corners 0 and 2 are opposite, so half their sum is the middle of the symbol. Moving all
      // four corners by the same way brings it to `middle` and keeps the shape.
      const PointF off{middle.x - (seen[0].x + seen[2].x) / 2,
                       middle.y - (seen[0].y + seen[2].y) / 2};
      for (PointF& corner : corners) corner = {corner.x + off.x, corner.y + off.y};
    }
    Lay(scene.page, thing.page, corners);
    TakeLabels(thing, corners, scene);
  };
  // How large it is at one size tells how large it can be.
  constexpr double kTried = 4, kMostDrawn = 12;
  const int symbols = isClose ? 1 : 1 + dice.Seed() % 3;
  // One seed for both drawings: the trial and the final one get the same throws, so what is
  // measured on the first holds for the second.
  const uint32_t seed = dice.Seed();
  const auto draw = [&](double module) {
    Dice same(seed);
    return DrawThing(symbols, module, same);
  };
  const Sheet tried = draw(kTried);
  const Rectangle whole{0, 0, tried.page.width, tried.page.height};
  const Rectangle part = isClose ? tried.labels[0].place : whole;
  // The largest module that fits unturned: 800 x 1000 pixels at the trial size, in 4032 x 3024,
  // give 4 * min(5.04, 3.02) = 12.1.
  const double fits = kTried * std::min(static_cast<double>(size.width) / part.width,
                                        static_cast<double>(size.height) / part.height);
  const double module = isClose ? fits * dice.Next(0.4, 0.9)
                                : AnySize(kLeastModule, std::max(kLeastModule, 0.6 * fits), dice);
  // Other things lie around it, or under it.
  for (int i = isClose ? 0 : dice.Seed() % 5; i > 0; --i) {
    // These have no symbols, so what is laid over them hides no label. They must stay out of close
    // pictures, where `lay` reads labels[0].
    lay(DrawThing(0, dice.Next(2, 8), dice), 1, dice.Next(0, 360));
  }
  // Beyond 12 pixels the thing is drawn at 12 and stretched when it is laid, at 30 by 2.5, which
  // bounds the size of the drawing.
  const double askew = dice.Next(-10, 10), drawn = std::min(module, kMostDrawn);
  const double degrees =
      !isClose && dice.Once(3) ? dice.Next(0, 360) : 90 * (dice.Seed() % 4) + askew;
  lay(draw(drawn), module / drawn, degrees);
  // The scene fills the picture exactly, as the leaning was already done by `lay`.
  const Shot shot{size, CornersOf({0, 0, size.width, size.height}),
                  AnySoftness(size, module, dice)};
  Sheet photograph = Photograph(scene, shot, dice);
  if (enlarged > 1) photograph = Enlarge(photograph, enlarged);
  photograph.name =
      (isClose ? "close, " : "snapshot, ") + Described(photograph.page, module * enlarged);
  photograph.module = module * enlarged;
  return photograph;
}

}  // namespace korvo::bench
