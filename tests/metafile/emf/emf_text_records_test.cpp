/*
 * Plays text records and compares whole pictures instead of expected pixels. TextObject describes
 * a text, TextRecord turns one or several into the bytes of a record, and TextEmf adds them to a
 * file that has its font already selected. Most tests draw the same thing in two ways, a plain one
 * and the one under test, and ExpectSame demands equal pixels. That way they do not depend on the
 * exact shapes of the letters.
 */
#include <span>

#include "tests/metafile/emf/emf_files.h"
#include "text/char_to_glyph_map.h"
#include "text/font_system.h"

namespace korvo::metafile {
namespace {

using namespace support;
using Type = EmfRecordType;

constexpr int64_t kOpaque = 0x2, kClipped = 0x4, kGlyphIndices = 0x10, kRightToLeft = 0x80,
                  kNoRectangle = 0x100, kSmallCharacters = 0x200, kVerticalAdvances = 0x2000;

// Tests fill this by position, so the order of the fields matters. The count stands apart from the
// bytes because a character may take one byte or two, and so that a test can give a count that is
// untrue.
struct TextObject {
  std::string bytes;
  int count = 0;  // of characters
  int64_t options = 0;
  std::vector<int> advances = {};
  PointF reference = {10, 10};
  Rectangle rectangle = {};
  int64_t textOffset = 0;  // from the start of the record, to break it
};

// The characters and advances lie behind all objects.
std::vector<uint8_t> TextRecord(std::span<const TextObject> texts, bool isPoly = false,
                                int graphicsMode = 1) {
  // Offsets must be known before the data is placed, so the fields and the data grow separately
  // and are joined at the end.
  std::vector<uint8_t> body, data;
  BinaryWriter fields(body), behind(data);
  const auto write = [&](std::initializer_list<int64_t> values) {
    for (const int64_t value : values) fields.WriteUInt32(static_cast<uint32_t>(value));
  };
  write({0, 0, 0, 0, graphicsMode, 0, 0});
  if (isPoly) write({std::ssize(texts)});
  // Where the data will begin, counted from the start of the record: 8 bytes of type and size, the
  // fields so far, and 10 fields of 4 bytes for each text. For a single text that is 8 + 28 + 40 =
  // 76.
  const int64_t start = 8 + std::ssize(body) + 40 * std::ssize(texts);
  for (const TextObject& text : texts) {
    const Rectangle& r = text.rectangle;
    // The offset is the size of the data so far, so this has to run before the characters are
    // added.
    write({static_cast<int>(text.reference.x), static_cast<int>(text.reference.y), text.count,
           text.textOffset != 0 ? text.textOffset : start + std::ssize(data), text.options, r.x,
           r.y, r.Right(), r.Bottom()});
    behind.WriteBytes(std::vector<uint8_t>(text.bytes.begin(), text.bytes.end()));
    // Advances are fields of 4 bytes and begin at a multiple of 4; 3 bytes of text are filled up
    // to 4. Their offset is taken after this, or it would point into the filling.
    data.resize((data.size() + 3) / 4 * 4);
    write({text.advances.empty() ? 0 : start + std::ssize(data)});
    for (const int advance : text.advances) behind.WriteUInt32(static_cast<uint32_t>(advance));
  }
  fields.WriteBytes(data);
  return body;
}

// Letters of 20 pixels, without a background.
class TextEmf : public Emf {
 public:
  // The charset tells how single bytes are read as letters, and stands in the top byte of its
  // field. The name has two UTF-16 units in a field, the first in the lower half. The height is
  // negative, which makes it the size of the letters without the extra space of a line.
  explicit TextEmf(int charset = 0) {
    Play(Type::kSetBkMode, {1});
    // "Courier New"
    Play(Type::kExtCreateFontIndirectW,
         {1, -20,        0,          0,          0,          400,        int64_t{charset} << 24,
          0, 0x006F0043, 0x00720075, 0x00650069, 0x00200072, 0x0065004E, 0x00000077,
          0, 0,          0,          0,          0,          0,          0,
          0, 0,          0});
    Select(1);
  }
  TextEmf& Write(Type type, const TextObject& text, int graphicsMode = 1) {
    AddBytes(static_cast<uint32_t>(type), TextRecord({&text, 1}, false, graphicsMode));
    return *this;
  }
  drawing::Bitmap Draw() const { return drawing::Bitmap::FromBytes(GetBytes()); }
};

// The lower byte comes first, so "A" becomes 41 00.
std::string Utf16(std::u16string_view text) {
  std::string bytes;
  for (const char16_t unit : text) {
    bytes += static_cast<char>(unit & 0xFF);
    bytes += static_cast<char>(unit >> 8);
  }
  return bytes;
}

TextObject Wide(std::u16string_view text, std::vector<int> advances = {}, int64_t options = 0,
                PointF reference = {10, 10}) {
  // Counts units and not bytes: two letters give 2 here, but 4 bytes.
  return {Utf16(text), static_cast<int>(text.size()), options, std::move(advances), reference};
}

// Where something is drawn, as edges; nothing drawn is an empty area.
Rectangle Inked(const drawing::Bitmap& picture) {
  // The edges start out crossed, so the first pixel found sets all four. Right and bottom lie one
  // behind the last pixel: a single one at 3, 4 gives a width and height of 1. That is also why a
  // right edge of 0 can only mean that nothing was found.
  int left = 100, top = 100, right = 0, bottom = 0;
  for (int y = 0; y < 100; ++y) {
    for (int x = 0; x < 100; ++x) {
      if (picture.GetPixel(x, y) >> 24 == 0) continue;
      left = std::min(left, x), top = std::min(top, y);
      right = std::max(right, x + 1), bottom = std::max(bottom, y + 1);
    }
  }
  return right == 0 ? Rectangle{} : Rectangle{left, top, right - left, bottom - top};
}

void ExpectSame(const TextEmf& a, const TextEmf& b) {
  const drawing::Bitmap first = a.Draw(), second = b.Draw();
  // Two empty pictures would be equal as well, so the first has to show something.
  EXPECT_GT(Inked(first).width, 0);
  int different = 0;
  for (int y = 0; y < 100; ++y) {
    for (int x = 0; x < 100; ++x) different += first.GetPixel(x, y) != second.GetPixel(x, y);
  }
  EXPECT_EQ(different, 0);
}

TEST(EmfTextRecords, ReadsCharactersInEveryForm) {
  const TextEmf expected = TextEmf().Write(Type::kExtTextOutW, Wide(u"A\u00E9"));
  ExpectSame(expected, TextEmf().Write(Type::kExtTextOutA, {"A\xE9", 2}));
  // With small characters a byte is the lower half of a UTF-16 unit, whatever the charset. E9
  // stays the same letter, though the charset 204 would make it a Russian one.
  ExpectSame(expected, TextEmf(204).Write(Type::kExtTextOutW, {"A\xE9", 2, kSmallCharacters}));

  TextEmf small;
  // Without a rectangle the characters follow the seven fields at once. Their bytes lie from the
  // lowest up, so 0xE941 is 41 and then E9.
  small.Play(Type::kSmallTextOut, {10, 10, 2, kSmallCharacters | kNoRectangle, 1, 0, 0, 0xE941});
  ExpectSame(expected, small);

  const auto face = text::FontSystem::Instance().GetFace(u"Courier New", 0);
  // The two blanks just set the count to 2; their bytes give way to the numbers of the glyphs.
  TextObject glyphs = Wide(u"  ", {}, kGlyphIndices);
  glyphs.bytes.clear();
  for (const char32_t letter : {U'A', U'\u00E9'}) {
    glyphs.bytes +=
        Utf16(Text(1, static_cast<char16_t>(face->glyphMap->GetGlyph(letter)->glyphId)));
  }
  ExpectSame(expected, TextEmf().Write(Type::kExtTextOutW, glyphs));

  // The same byte is another letter in Russian, and two bytes are one in Japanese.
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"\u0439")),
             TextEmf(204).Write(Type::kExtTextOutA, {"\xE9", 1}));
  // There is one advance for each byte, so the letter of two bytes moves on by 10 + 20 = 30, like
  // the single advance on the other side. The literal is split because B is a hex digit and would
  // be read as part of the escape before it.
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"\u042FB", {30, 10})),
             TextEmf(128).Write(Type::kExtTextOutA, {"\x84\x60"
                                                     "B",
                                                     3,
                                                     0,
                                                     {10, 20, 10}}));
}

TEST(EmfTextRecords, PlacesCharactersByTheirAdvances) {
  const TextEmf apart = TextEmf()
                            .Write(Type::kExtTextOutW, Wide(u"a"))
                            .Write(Type::kExtTextOutW, Wide(u"b", {}, 0, {50, 30}));
  // With this option the advances come in pairs of x and y, and a positive y points up. So b
  // stands at 10 + 40 = 50 and 10 + 20 = 30.
  const std::vector<int> advances = {40, -20, 0, 0};
  ExpectSame(apart, TextEmf().Write(Type::kExtTextOutW, Wide(u"ab", advances, kVerticalAdvances)));
  // Hebrew is typed from the right, and numbers in it from the left.
  const TextEmf seen = TextEmf()
                           .Write(Type::kExtTextOutW, Wide(u"1"))
                           .Write(Type::kExtTextOutW, Wide(u"2", {}, 0, {25, 10}))
                           .Write(Type::kExtTextOutW, Wide(u"\u05D1", {}, 0, {45, 10}))
                           .Write(Type::kExtTextOutW, Wide(u"\u05D0", {}, 0, {70, 10}));
  // Advances belong to the characters as they are stored, not as they are seen. From the left, 1
  // has 15 and 2 has 20, then the second letter has 25, which gives the places 10, 25, 45 and 70.
  ExpectSame(seen, TextEmf().Write(Type::kExtTextOutW,
                                   Wide(u"\u05D0\u05D112", {5, 25, 15, 20}, kRightToLeft)));
  // The option sets the direction of the whole text, but Latin letters among themselves still run
  // to the right.
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"ab")),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"ab", {}, kRightToLeft)));
  // What stands over a letter moves with it, and letters stay joined.
  ExpectSame(
      TextEmf()
          .Write(Type::kExtTextOutW, Wide(u"\u0E17\u0E35\u0E48"))
          .Write(Type::kExtTextOutW, Wide(u"\u0E01", {}, 0, {45, 10})),
      TextEmf().Write(Type::kExtTextOutW, Wide(u"\u0E17\u0E35\u0E48\u0E01", {20, 5, 10, 0})));
  // The joiner gives a single letter the form it has beside a neighbour. The second letter is on
  // the left with its advance of 20, so the first one stands at 10 + 20 = 30.
  ExpectSame(TextEmf()
                 .Write(Type::kExtTextOutW, Wide(u"\u200D\u0628"))
                 .Write(Type::kExtTextOutW, Wide(u"\u0628\u200D", {}, 0, {30, 10})),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"\u0628\u0628", {9, 20})));
  // A character of two units has two advances.
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"b", {}, 0, {60, 10})),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"\u3000b", {50, 10})));
  // Those that end too early do not count.
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"ab")),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"ab", {40})));
}

TEST(EmfTextRecords, RunsToTheLeftWhereTheRecordSaysSo) {
  const auto apart = [](std::u16string_view left, std::u16string_view right) {
    return TextEmf()
        .Write(Type::kExtTextOutW, Wide(left))
        .Write(Type::kExtTextOutW, Wide(right, {}, 0, {40, 10}));
  };
  const std::vector<int> advances = {30, 30};
  // Both advances are 30, so the right-hand character stands at 40 in either direction, and the
  // option decides which one that is.
  ExpectSame(apart(u"1", u"\u05D0"),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"1\u05D0", advances)));
  ExpectSame(apart(u"\u05D0", u"1"),
             TextEmf().Write(Type::kExtTextOutW, Wide(u"1\u05D0", advances, kRightToLeft)));
}

TEST(EmfTextRecords, FindsTheSignsOfTheSymbolFontUnderTheirCodes) {
  const auto write = [](std::u16string_view family, TextView text) {
    // Object 2, as the constructor has already made 1. The 2 in the top byte is the charset for
    // symbols.
    std::vector<int64_t> font = {2, -20, 0, 0, 0, 400, 0x02000000, 0};
    // The name has a fixed length of 32 units, two to a field, and zeros fill what a shorter one
    // leaves.
    for (size_t i = 0; i < 32; i += 2) {
      const auto unit = [&](size_t at) { return at < family.size() ? int64_t{family[at]} : 0; };
      font.push_back(unit(i) | unit(i + 1) << 16);
    }
    TextEmf emf;
    emf.Play(Type::kExtCreateFontIndirectW, font).Select(2);
    return emf.Write(Type::kExtTextOutW, Wide(text));
  };
  const TextEmf expected = write(u"Times New Roman", u"\u03B1\u2022\u2264");
  // The font keeps its signs at U+F000 and up. A text may name them there or by the lower byte
  // alone, so U+F061 and "a" both give the alpha.
  ExpectSame(expected, write(u"Symbol", u"\uF061\uF0B7\uF0A3"));
  ExpectSame(expected, write(u"Symbol", u"a\u00B7\u00A3"));
}

TEST(EmfTextRecords, DrawsSeveralTextsOfOneRecord) {
  const TextObject texts[] = {Wide(u"a", {10}), Wide(u"b", {10}, 0, {50, 50})};
  TextEmf both;
  // The objects stand one after the other and share the data behind them, and each text has its
  // own reference point.
  both.AddBytes(static_cast<uint32_t>(Type::kPolyTextOutW), TextRecord(texts, true));
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, texts[0]).Write(Type::kExtTextOutW, texts[1]),
             both);
}

TEST(EmfTextRecords, FillsAndClipsByTheRectangle) {
  // No characters at all: the rectangle is filled with the background color, which is white as
  // long as no record sets another.
  TextObject bar = {"", 0, kOpaque};
  bar.rectangle = {20, 10, 30, 80};
  const TextEmf filled = TextEmf().Write(Type::kExtTextOutW, bar);
  EXPECT_EQ(Inked(filled.Draw()), bar.rectangle);
  filled.Expect({{30, 50, kWhite}});

  TextObject clipped = Wide(u"MMMM", {}, kClipped);
  clipped.rectangle = {15, 15, 20, 5};
  // The rectangle covers 15 to 35 across and 15 to 20 down. The stems of M run through its full
  // height, so the top and height are exact, while a gap between letters may lie at the sides.
  const Rectangle ink = Inked(TextEmf().Write(Type::kExtTextOutW, clipped).Draw());
  EXPECT_EQ(ink.y, 15);
  EXPECT_EQ(ink.height, 5);
  EXPECT_GE(ink.x, 15);
  EXPECT_LE(ink.Right(), 35);
}

TEST(EmfTextRecords, StandsUprightWhereYPointsUp) {
  TextEmf mirrored;
  // This mapping turns y into 100 - y, so the text at 10, 90 lands on 10, 10. Its place is
  // mirrored, but the letter itself must not be.
  mirrored.Play(Type::kSetMapMode, {8})
      .Play(Type::kSetWindowExtEx, {100, 100})
      .Play(Type::kSetViewportExtEx, {100, -100})
      .Play(Type::kSetViewportOrgEx, {0, 100});
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"L")),
             mirrored.Write(Type::kExtTextOutW, Wide(u"L", {}, 0, {10, 90})));
}

TEST(EmfTextRecords, SkipsTextsOutsideTheRecord) {
  TextObject outside = Wide(u"a");
  outside.textOffset = 0x7FFFFFFF;
  TextObject inHeader = Wide(u"a");
  // Offset 4 is within the record, but lies in the 8 bytes of its type and size.
  inHeader.textOffset = 4;
  TextObject tooLong = Wide(u"a");
  tooLong.count = 0x7FFFFFFF;
  ExpectSame(TextEmf().Write(Type::kExtTextOutW, Wide(u"a")),
             TextEmf()
                 .Write(Type::kExtTextOutW, outside)
                 .Write(Type::kExtTextOutW, inHeader)
                 .Write(Type::kExtTextOutW, tooLong));
}

}  // namespace
}  // namespace korvo::metafile
