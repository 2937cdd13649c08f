/*
 * Makes pictures whose contents are known, together with the function that judges what a reader
 * found in them. Draw throws a setting, a kind of symbol, a surrounding and a size of module,
 * builds a scene from them and hands out its page, while the judge keeps the scene's labels. Show
 * does the same with a photograph at a random scale and the texts noted for it. ShowAgain turns an
 * exhibit into several views of the same contents. All chance comes from the caller's Dice, so the
 * order of throws is part of what makes an exhibit repeatable.
 */
#include "bench/exhibits.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <stdexcept>

#include "bench/damages.h"
#include "bench/reader_race.h"
#include "bench/telephone_scenes.h"
#include "common/numbers.h"
#include "korvo/korvo_barcode.h"
#include "tests/support/wear.h"

namespace korvo::bench {
namespace {

using peers::GrayPicture;

// Modules are thrown between 1 and kLargestModule pixels, with small ones favoured: a throw of
// 0.25 gives 60^0.125 = 1.7 pixels, one of 0.5 gives 4.3, so half of them lie below that.
constexpr double kMostPixels = 50e6, kLargestModule = 60;

// What a scene is made of. Some scenes need larger modules.
struct Subject {
  // References into the tables of kinds and surroundings; a Subject lives only while a scene is
  // made.
  const SharpKind& kind;
  const Surrounding& surrounding;
  double module;
};

Scene Put(const Subject& subject, double leastModule, Dice& dice,
          decltype(Print::ink) ink = nullptr) {
  // The stricter of two limits wins: a setting that needs 1.5 pixels in a surrounding that needs 3
  // gets at least 3, even if the module thrown was 2.
  const double least = std::max(leastModule, subject.surrounding.leastModule);
  Print print = ChoosePrint(std::max(subject.module, least), least, dice);
  print.most = kMostPixels / 4;
  print.ink = ink;
  return subject.surrounding.make(subject.kind, print, dice);
}

Scene Drawn(const Subject& subject, Dice& dice) {
  Scene scene = Put(subject, 1, dice);
  Turn(scene, dice);
  return scene;
}

// A telephone held over it, out of focus by a part of a module.
Scene Telephone(const Subject& subject, Dice& dice) {
  constexpr double kLeastModule = 1.5, kMostBlur = 4;  // pixels
  Scene scene = Put(subject, kLeastModule, dice);
  // Measured by the module that the label really got, which may differ from the one asked for. A
  // module of 20 pixels would allow a blur of 8 and is held at 4; half a pixel or less is left
  // out.
  const double blur = std::min(dice.Next(0, 0.4) * scene.labels[0].module, kMostBlur);
  if (blur > 0.5) scene.page = peers::Blur(scene.page, blur);
  // Only the page goes through the camera. The labels stay as they were and keep the module from
  // before the photograph.
  scene.page = PhotographPage({{}, std::move(scene.page), {}}, dice).page;
  return scene;
}

// One of the damages that `camera` knows, at any size.
Scene Damaged(const Subject& subject, Dice& dice) {
  constexpr double kLeast = 2, kMost = 4;
  // The damages are made for modules of 2 to 4 pixels, so the scene is drawn in that range,
  // damaged, and then brought to the size wanted. A module of 12 is drawn at 4 and enlarged 3
  // times, one of 1 is drawn at 2 and halved.
  const double before = std::clamp(subject.module, kLeast, kMost);
  Scene scene = Drawn({subject.kind, subject.surrounding, before}, dice);
  // The two numbers behind the table stand for Mix and Snapshot, each as likely as a single
  // damage.
  const size_t damage = dice.Seed() % (Damages().size() + 2);
  const Damage& chosen = damage < Damages().size()    ? Damages()[damage]
                         : damage == Damages().size() ? Mix()
                                                      : Snapshot();
  scene.page = chosen.apply(scene.page, dice);
  // Counted after the damage, which may have changed the size of the page. The limit is on the
  // area, hence the root: 12.5 million pixels can at most be doubled in width and height.
  const double pixels = static_cast<double>(scene.page.pixels.size());
  const double factor = std::min(subject.module / before, std::sqrt(kMostPixels / pixels));
  if (factor != 1) scene.page = peers::ResizeSmoothly(scene.page, factor);
  for (Label& label : scene.labels) label.module *= factor;
  return scene;
}

// Dots that hardly touch, or rows of them.
GrayPicture ByNeedles(const GrayPicture& symbol, double module, Dice& dice) {
  // One, two or three dots to a module, but never closer than 2 pixels: a module of 9 gives a
  // pitch of 9, 4.5 or 3.
  const double pitch = std::max(2.0, module / (1 + dice.Seed() % 3));
  const double radius = pitch * dice.Next(0.35, 0.6);
  const bool areRows = dice.Once(2);
  // How far the middle of a pixel lies from the middle of its dot. With a pitch of 4, pixel 0 is
  // at -1.5 and pixel 5 at -0.5.
  const auto off = [&](int place) { return std::fmod(place + 0.5, pitch) - pitch / 2; };
  GrayPicture dots = symbol;
  for (int y = 0; y < dots.height; ++y) {
    for (int x = 0; x < dots.width; ++x) {
      // For rows the distance across is left out, so whole lines stay. Pixels are only ever
      // whitened, so the paper does not change.
      if (std::hypot(areRows ? 0 : off(x), off(y)) > radius) dots.At(x, y) = 255;
    }
  }
  return dots;
}

// The dark grid between the pixels of a display, or between its rows alone.
void ShowOnDisplay(GrayPicture& page, double module, Dice& dice) {
  // One to four pixels of the display to a module, each at least 2.5 of ours.
  const double pitch = std::max(2.5, module / (1 + dice.Seed() % 4));
  const double line = pitch * dice.Next(0.15, 0.4), light = dice.Next(0.2, 0.8);
  const bool areRows = dice.Once(2);
  std::vector<bool> isColumn(page.width);
  for (int x = 0; x < page.width; ++x) isColumn[x] = !areRows && std::fmod(x, pitch) < line;
  for (int y = 0; y < page.height; ++y) {
    const bool isRow = std::fmod(y, pitch) < line;
    for (int x = 0; x < page.width; ++x) {
      uint8_t& pixel = page.At(x, y);
      // Where a row and a column cross, the pixel is darkened once, not twice.
      if (isRow || isColumn[x]) pixel = static_cast<uint8_t>(pixel * light);
    }
  }
  page = peers::Blur(page, pitch * dice.Next(0.1, 0.3));
}

// Bars crossed by regular lines, as needles print them and cameras see them on displays.
Scene Crossed(const Subject& subject, Dice& dice) {
  // Needles shape the symbol alone, while it is printed; a display covers the whole finished page.
  // Both come before the turn, so that the lines run along the symbol and turn with it.
  const bool isDisplay = dice.Once(2);
  Scene scene = Put(subject, 2, dice, isDisplay ? nullptr : ByNeedles);
  if (isDisplay) ShowOnDisplay(scene.page, scene.labels[0].module, dice);
  Turn(scene, dice);
  return scene;
}

// A page of an office in black and white, its greys scattered as dots.
Scene Office(const Subject& subject, Dice& dice) {
  Scene scene = Put(subject, 1.5, dice);
  GrayPicture& page = scene.page;
  // The blur leaves greys along the edges, and these are what is scattered. Paper darker than
  // white is dotted all over as well.
  page = peers::Blur(page, dice.Next(0.3, 0.6));
  const int paper = dice.Once(2) ? 255 : ToInt(dice.Next(190, 256));
  page = peers::Recolor(page, ToInt(dice.Next(0, 70)), paper);
  page = peers::Scatter(std::move(page));
  Turn(scene, dice);
  return scene;
}

// Shelves and things have their own symbols.
Scene ToScene(Sheet sheet) {
  Scene scene{std::move(sheet.page), {}};
  for (const SheetLabel& label : sheet.labels) {
    const SharpKind& kind = Find(SharpKinds(), label.symbology->name);
    const std::string text = label.symbology->implied + label.text;
    scene.labels.push_back({&kind, {{text}}, {}, sheet.module, 0, 0, label.isDamaged});
  }
  return scene;
}

// These two choose their own symbols and sizes and ignore the subject.
Scene Shelf(const Subject&, Dice& dice) { return ToScene(PhotographShelf(dice)); }
Scene Thing(const Subject&, Dice& dice) { return ToScene(PhotographThing(dice.Once(2), dice)); }

struct Setting {
  const char* name;
  Scene (*make)(const Subject& subject, Dice& dice);
  // Settings that name no row get one of their own; "damaged" is counted with "telephone".
  const char* row = name;  // of the table
};
constexpr Setting kSettings[] = {{"drawn", Drawn},
                                 {"crossed", Crossed},
                                 {"office", Office},
                                 {"telephone", Telephone},
                                 {"damaged", Damaged, "telephone"},
                                 // From 12 megapixels on, and therefore rare.
                                 {"shelf", Shelf, "large"},
                                 {"thing", Thing, "large"}};
// The rare settings have to stand behind the usual ones in the table: Draw throws an index below
// this number and later compares positions with it.
constexpr size_t kUsualSettings = 5;

std::string ClassOf(double module) {
  constexpr double kClasses[] = {1, 2, 5, 15, 30};
  // The first limit above the module, so a limit belongs to the class that it opens: 5 gives "5 to
  // 15 px", 0.7 gives "0 to 1 px", and 30 or more gives "30 to 60 px".
  const auto* next = std::ranges::upper_bound(kClasses, module);
  const int below = next == std::begin(kClasses) ? 0 : ToInt(next[-1]);
  const int above = next == std::end(kClasses) ? 60 : ToInt(*next);
  char text[40];
  std::snprintf(text, sizeof text, "%2d to %d px", below, above);
  return text;
}

bool IsShown(const Found& found, const Scene& scene) {
  return std::ranges::any_of(scene.labels, [&](const Label& label) {
    return std::ranges::any_of(
        label.texts, [&](const SharpText& text) { return Tells(found.text, found.check, text); });
  });
}

// Behind the number of an address stand a customer's own bars, which callers get as bars.
void CutAsTold(std::string& text, BarCodeReadType type) {
  constexpr size_t kAddress = 10;
  // Without the minimum, resize would fill up a shorter text with zero characters.
  if (type == BarCodeReadType::AustraliaPost) text.resize(std::min(text.size(), kAddress));
}

}  // namespace

std::string Told(const Found& found) {
  return std::string(NameOf(found.type)) + " '" + found.text + "'";
}

// Sorts a word into its place by the table that knows it: settings first, then surroundings, and
// whatever is left is taken for a type. A second word for the same place throws.
void Choice::Add(const std::string& word) {
  const auto isNamed = [&](const auto& one) { return one.name == word; };
  std::string& chosen = std::ranges::any_of(kSettings, isNamed)        ? setting
                        : std::ranges::any_of(Surroundings(), isNamed) ? surrounding
                                                                       : type;
  if (!chosen.empty()) throw std::invalid_argument("either " + chosen + " or " + word);
  chosen = &chosen == &type ? Find(SharpKinds(), word).name : word;
}

Exhibit Draw(const Choice& choice, Dice& dice) {
  // Thrown in any case: a picture is the same whether it was asked for or came by chance.
  const bool isRare = dice.Once(8) && choice.type.empty() && choice.surrounding.empty();
  // Changes only the range, not the number of throws. The large settings are 2 of 7 in one throw
  // of 8, so about one picture in 28 shows them.
  const size_t settings = isRare ? std::size(kSettings) : kUsualSettings;
  const Setting* setting = &kSettings[dice.Seed() % settings];
  const SharpKind* kind = &AnyKind(dice);
  const Surrounding* surrounding = &Surroundings()[dice.Seed() % Surroundings().size()];
  // Small ones are quicker to read, so that more of them can be shown.
  const double module = std::pow(kLargestModule, std::pow(dice.Next(0, 1), 1.5));
  // What was asked for replaces what was thrown, after all throws have been made.
  if (!choice.setting.empty()) setting = &Find(kSettings, choice.setting);
  if (!choice.type.empty()) kind = &Find(SharpKinds(), choice.type);
  if (!choice.surrounding.empty()) surrounding = &Find(Surroundings(), choice.surrounding);
  // Shared with the judge below, which outlives this function.
  auto scene = std::make_shared<Scene>(setting->make({*kind, *surrounding, module}, dice));
  // Who wants Micro QR Codes asks for them.
  const Label& first = scene->labels.at(0);
  const bool isAlone = first.kind->type == BarCodeReadType::MicroQR;
  // Takes the page out of the scene, so the judge may use the labels but no longer the page.
  Exhibit exhibit{std::move(scene->page), setting->row, ClassOf(first.module)};
  exhibit.type = isAlone ? KORVO_MICRO_QR : 0;
  for (Label& label : scene->labels) {
    // The first label decides what the reader is asked for. Labels of the other sort are hidden,
    // so that their texts are not counted as expected.
    label.isHidden |= (label.kind->type == BarCodeReadType::MicroQR) != isAlone;
    for (SharpText& text : label.texts) {
      CutAsTold(text.text, label.kind->type);
      CutAsTold(text.other, label.kind->type);
    }
    if (!label.isHidden) exhibit.texts += static_cast<int>(label.texts.size());
  }
  char size[20];
  std::snprintf(size, sizeof size, ", %.1f px", first.module);
  exhibit.story = setting->name + (" " + first.kind->name);
  // The rare settings ignore the surrounding, so the story does not name it.
  if (setting < kSettings + kUsualSettings) exhibit.story += std::string(" ") + surrounding->name;
  exhibit.story += size;
  // Takes a copy, as the texts are cut in the same way as the expected ones above; otherwise the
  // customer's bars would make them differ.
  exhibit.judge = [scene](std::vector<Found> found) {
    for (Found& one : found) CutAsTold(one.text, one.type);
    const Verdict verdict = Judge(*scene, found, false);
    Outcome outcome;
    for (const auto& [label, text] : verdict.lost) outcome.lost.push_back(text.text);
    for (const Found& wrong : verdict.wrong) {
      // A text that does stand in the picture is no misreading, so it counts as told twice.
      if (IsShown(wrong, *scene)) {
        ++outcome.twice;
      } else {
        outcome.wrong.push_back(Told(wrong));
      }
    }
    std::ranges::sort(outcome.lost);
    return outcome;
  };
  return exhibit;
}

std::vector<GrayPicture> ShowAgain(const Exhibit& exhibit) {
  constexpr double kNoise = 2;
  // Asks for the row of the table, so "damaged" pictures count as photographs here. Drawn ones are
  // shown in four quarter turns; the others in eight views, where 0 and 4 have the same turn but
  // different noise.
  const bool isDrawn = exhibit.scene == "drawn" || exhibit.scene == "office";
  std::vector<GrayPicture> pictures;
  for (int i = 0; i < (isDrawn ? 4 : 8); ++i) {
    GrayPicture turned = peers::Turn(exhibit.page, 90 * (i % 4));
    pictures.push_back(isDrawn ? std::move(turned) : peers::AddNoise(turned, kNoise, i));
  }
  return pictures;
}

// Needs at least one photograph. The judge refers to the entry in `photographs`, so that vector
// has to outlive the exhibit and stay unchanged.
Exhibit Show(const std::string& folder, const std::vector<Photograph>& photographs, Dice& dice) {
  constexpr double kLeast = 0.5, kMost = 8;
  const Photograph& photograph = photographs[dice.Seed() % photographs.size()];
  const GrayPicture picture = Load(folder + "/" + photograph.file);
  // Spread evenly over the powers: a throw of 0.5 gives 0.5 * 16^0.5 = 2 times. The limit below
  // keeps the picture within kMostPixels.
  const double wanted = kLeast * std::pow(kMost / kLeast, dice.Next(0, 1));
  const double most = std::sqrt(kMostPixels / static_cast<double>(picture.pixels.size()));
  const double scale = std::min(wanted, most);
  char text[40];
  // Classes go by powers of two: a scale of 3 falls into "2 to 4 times", one of 0.7 into "0.5 to 1
  // times".
  const int exponent = ToInt(std::floor(std::log2(scale)));
  std::snprintf(text, sizeof text, "%g to %g times", std::exp2(exponent), std::exp2(exponent + 1));
  Exhibit exhibit{peers::ResizeSmoothly(picture, scale), "photographs", text};
  std::snprintf(text, sizeof text, ", %.2f times", scale);
  exhibit.story = photograph.file + text;
  exhibit.texts = static_cast<int>(photograph.texts.size());
  exhibit.judge = [&photograph](const std::vector<Found>& found) {
    std::vector<std::string> texts;
    for (const Found& one : found) texts.push_back(one.text);
    Outcome outcome;
    for (const std::string& text : photograph.texts) {
      // Judged one by one, because the verdict on the whole photograph gives numbers and not which
      // text is lost.
      if (Judge(texts, {photograph.file, photograph.symbology, {text}}).read == 0) {
        outcome.lost.push_back(text);
      }
    }
    std::ranges::sort(outcome.lost);
    // Which of them is wrong, nobody knows.
    const int wrong = Judge(texts, photograph).wrong;
    // Only their number is known, so the last text found stands for the first and dots for the
    // rest.
    for (int i = 0; i < wrong; ++i) outcome.wrong.push_back(i == 0 ? Told(found.back()) : "...");
    return outcome;
  };
  return exhibit;
}

}  // namespace korvo::bench
