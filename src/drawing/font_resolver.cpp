#include "drawing/font_resolver.h"

#include <sstream>

#include "common/errors.h"
#include "common/string_compare.h"
#include "text/typeface_factory.h"

namespace korvo::drawing {

namespace {

constexpr char kDefaultFamily[] = "DejaVu Sans";
constexpr int kRegularWeight = 400, kBoldWeight = 700;
constexpr int kNormalWidth = 5, kCondensedWidth = 3;

struct StyleWord {
  TextView word;
  int weight = 0, width = 0;  // 0: as it was
  bool italic = false;
};

constexpr StyleWord kStyleWords[] = {
    {.word = u"italic", .italic = true},
    {.word = u"oblique", .italic = true},
    {.word = u"bold", .weight = kBoldWeight},
    {.word = u"semibold", .weight = 600},
    {.word = u"extrabold", .weight = 800},
    {.word = u"medium", .weight = 500},
    {.word = u"light", .weight = 300},
    {.word = u"extralight", .weight = 200},
    {.word = u"black", .weight = 900},
    {.word = u"heavy", .weight = 900},
    {.word = u"extrablack", .weight = 1000},
    {.word = u"condensed", .width = kCondensedWidth},
    {.word = u"narrow", .width = kCondensedWidth},
};

const StyleWord* FindStyleWord(const std::string& word) {
  for (const StyleWord& style : kStyleWords) {
    if (StringCompare::EqualsIgnoreCase(style.word, FromUtf8(word))) return &style;
  }
  return nullptr;
}

}  // namespace

std::shared_ptr<const raster::Typeface> FontResolver::GetTypeface(const text::Font& font) {
  auto typeface = text::TypefaceFactory::GetTypeface(font);
  if (!typeface) typeface = CreateTypeface(ToUtf8(font.FamilyName()), font.Style());
  if (!typeface)
    throw InvalidOperationException("No font is installed that texts can be drawn in.");
  return typeface;
}

std::shared_ptr<const raster::Typeface> FontResolver::CreateTypeface(const std::string& familyName,
                                                                     int style) {
  const int weight = (style & text::kBold) != 0 ? kBoldWeight : kRegularWeight;
  return FromStyledName(familyName, weight, (style & text::kItalic) != 0);
}

std::shared_ptr<const raster::Typeface> FontResolver::FromStyledName(const std::string& familyName,
                                                                     int weight, bool italic) {
  int width = kNormalWidth;
  std::istringstream words(familyName);
  std::string family;
  for (std::string word; words >> word;) {
    if (const StyleWord* style = FindStyleWord(word)) {
      if (style->weight != 0) weight = style->weight;
      if (style->width != 0) width = style->width;
      italic = italic || style->italic;
    } else {
      family += (family.empty() ? "" : " ") + word;
    }
  }
  auto typeface = raster::Typeface::Match(family, weight, width, italic);
  return typeface ? typeface : raster::Typeface::Match(kDefaultFamily, weight, width, italic);
}

}  // namespace korvo::drawing
