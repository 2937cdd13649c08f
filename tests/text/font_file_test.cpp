/*
 * Checks how font files are parsed, found in folders and chosen by family. Most parser tests take
 * an installed font, overwrite a few table fields in memory and load the result, so that one known
 * change explains the outcome. The folder tests build a temporary tree, or a source that records
 * which files are opened, and query a registry over it. They need the Liberation and Noto Ogham
 * fonts at their usual Linux paths.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

#include "common/errors.h"
#include "text/font_family_registry.h"
#include "text/font_system.h"
#include "text/typeface_factory.h"

namespace korvo::text {
namespace {

namespace fs = std::filesystem;

const fs::path kLiberation = "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf";

using Bytes = std::vector<uint8_t>;

// A file that cannot be opened gives an empty vector, which is why callers assert that the font is
// not empty before they patch it.
Bytes ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return Bytes(std::istreambuf_iterator<char>(file), {});
}

// The table directory starts at byte 12 with records of 16 bytes: a tag, a checksum, then the
// offset at byte 8 and the length. The word at byte 4 is the number of tables.
size_t TableOffset(const Bytes& font, const std::string& tag) {
  const auto word = [&](size_t at) { return size_t{font[at]} << 8 | font[at + 1]; };
  for (size_t record = 12; record < 12 + 16 * word(4); record += 16) {
    if (std::equal(tag.begin(), tag.end(), font.begin() + static_cast<long>(record))) {
      // The offset has 32 bits, high word first, and counts from the start of the file.
      return word(record + 8) << 16 | word(record + 10);
    }
  }
  throw std::runtime_error("no table " + tag);
}

std::shared_ptr<const FontFace> Load(Bytes font) {
  return SfntFontParser::LoadFace(std::make_shared<FontMemorySource>(std::move(font)), 0);
}

// A 16-bit field of a table and the value it is given.
struct Field {
  const char* table;
  size_t offset;
  int value;
};

// Works on a copy, so one font serves many cases. Values are stored high byte first and negative
// ones in two's complement: -200 becomes FF 38. The checksums in the directory are not renewed, so
// the parser must accept stale ones.
Bytes Patch(Bytes font, const std::vector<Field>& fields) {
  for (const Field& field : fields) {
    const size_t at = TableOffset(font, field.table) + field.offset;
    font[at] = static_cast<uint8_t>(field.value >> 8);
    font[at + 1] = static_cast<uint8_t>(field.value);
  }
  return font;
}

TEST(FontFile, TablesDecideStyleAndLines) {
  const Bytes font = ReadFile(kLiberation);
  ASSERT_FALSE(font.empty());
  constexpr size_t kSelection = 62, kTypoAscender = 68, kWinAscent = 74;
  const std::vector<Field> lines = {{"OS/2", kTypoAscender, 800},
                                    {"OS/2", kTypoAscender + 2, -200},
                                    {"OS/2", kTypoAscender + 4, 90},
                                    {"OS/2", kWinAscent, 1000},
                                    {"OS/2", kWinAscent + 2, 300},
                                    {"hhea", 4, 900},
                                    {"hhea", 6, -250},
                                    {"hhea", 8, 200}};
  // Selection 0x21 is bold and italic; with 0 the style comes from macStyle, and 0x40, regular,
  // overrules it. Ascent and descent are the Windows ones, and the line is 900 + 250 + 200 = 1350
  // from hhea. Bit 0x80 switches to the typographic values: 800 + 200 + 90 = 1090.
  const struct {
    int selection, macStyle, style;
    LineMetrics metrics;
  } cases[] = {
      {0x21, 0, kBold | kItalic, {1000, 300, 1350}},
      {0, 3, kBold | kItalic, {1000, 300, 1350}},
      {0x40, 3, kRegular, {1000, 300, 1350}},
      {0xC0, 0, kRegular, {800, 200, 1090}},
  };
  for (const auto& c : cases) {
    std::vector<Field> fields = lines;
    fields.push_back({"OS/2", kSelection, c.selection});
    fields.push_back({"head", 44, c.macStyle});
    const auto face = Load(Patch(font, fields));
    EXPECT_EQ(face->style, c.style) << c.selection;
    EXPECT_EQ(face->lineMetrics, c.metrics) << c.selection;
  }
}

TEST(FontFile, LinesOfCjkFacesGetMoreRoom) {
  const Bytes font = ReadFile(kLiberation);
  // With 1000 units to the em and size 1000, results can be read as font units. The field at 46
  // holds range bits 48 to 63, so bit 59 is 1 << 11, or 0x0800.
  const auto face = Load(Patch(font, {{"head", 18, 1000},
                                      {"hhea", 8, 0},
                                      {"hhea", 4, 880},
                                      {"hhea", 6, -120},
                                      {"OS/2", 74, 880},
                                      {"OS/2", 76, 120},
                                      {"OS/2", 46, 0x0800}}));  // bit 59, ideographs
  const FontMeasurer wide = Font(kRegular, face, 1000).GetMeasurer();
  EXPECT_FLOAT_EQ(wide.Ascent(), 880);
  EXPECT_FLOAT_EQ(wide.Descent(), 240);
  EXPECT_FLOAT_EQ(wide.Height(), 1120);
  // The plain line is 880 + 120 = 1000 high, and the extra room makes the spacing 1.3 times that.
  EXPECT_FLOAT_EQ(wide.LineSpacing(), 1300);
  // With the last two arguments false the same face gets no extra room: after scaling to 1000 the
  // descent is the plain 120.
  Font font2(kRegular, face, 500, false, false);
  font2.Scale(2);
  EXPECT_FLOAT_EQ(font2.GetMeasurer().Descent(), 120);
  EXPECT_FLOAT_EQ(font2.GetMeasurer().LineSpacing(), 1000);
  EXPECT_FLOAT_EQ(font2.Size(), 1000);
}

TEST(FontFile, BrokenTablesRefuseTheFace) {
  const Bytes font = ReadFile(kLiberation);
  // Each case spoils one field, so a refusal can have one cause. The em sizes 15 and 16385 lie
  // just outside the permitted range of 16 to 16384.
  const Field cases[] = {
      {"head", 0, 2},       {"head", 12, 0}, {"head", 18, 15}, {"head", 18, 16385}, {"hhea", 0, 2},
      {"hhea", 34, 0xFFFF}, {"maxp", 0, 3},  {"maxp", 4, 0},   {"maxp", 4, 60000},  {"name", 0, 1},
      {"cmap", 0, 1},       {"cmap", 2, 0},  {"post", 0, 4},
  };
  for (const Field& field : cases) {
    EXPECT_THROW(Load(Patch(font, {field})), Exception) << field.table << " " << field.offset;
  }
  // Both fields are zeroed together, which leaves the face with no Windows height at all.
  EXPECT_THROW(Load(Patch(font, {{"OS/2", 74, 0}, {"OS/2", 76, 0}})), Exception);
  // The file holds a single face, so index 1 is past the end.
  EXPECT_THROW(SfntFontParser::LoadFace(std::make_shared<FontMemorySource>(font), 1), Exception);
}

// Whatever a file holds, it is read, refused or cut short, but never beyond its end.
TEST(FontFile, DamageIsHarmless) {
  const Bytes font = ReadFile("/usr/share/fonts/truetype/noto/NotoSansOgham-Regular.ttf");
  ASSERT_FALSE(font.empty());
  std::mt19937 random(1);
  const char* tables[] = {"head", "hhea", "maxp", "hmtx", "cmap", "name", "OS/2", "post"};
  int loaded = 0;
  for (int i = 0; i < 1000; ++i) {
    Bytes damaged = font;
    // Every ninth round damages the start of the file, with its table directory; the others pick
    // one of the eight tables. The condition also keeps the index inside the array.
    const size_t start = i % 9 == 8 ? 0 : TableOffset(font, tables[i % 9]);
    for (int change = 0; change < 1 + i % 4; ++change) {
      damaged[(start + random() % 200) % damaged.size()] = static_cast<uint8_t>(random());
    }
    // As 5 and 9 share no factor, cut files are combined with damage to each of the tables in
    // turn.
    if (i % 5 == 0) damaged.resize(random() % damaged.size());
    const auto file = std::make_shared<FontMemorySource>(std::move(damaged));
    try {
      std::vector<FontFaceRecord> records;
      SfntFontParser::DescribeFaces(records, file, 0);
      const auto face = SfntFontParser::LoadFace(file, 0);
      const Font sized(kBold, face, 10);
      sized.MeasureString(u"Code 128 \u1681\u20AC\uF041");
      face->ToGlyphString(u"A\u1681");
      ++loaded;
    } catch (const Exception&) {
    }
  }
  // The counter rises after measuring and glyph lookup, so this makes sure that enough damaged
  // fonts get past the parser to exercise those steps.
  EXPECT_GT(loaded, 200);
}

class FontFolder : public testing::Test {
 protected:
  void SetUp() override {
    // Clears what an interrupted run may have left, since the folder has a fixed name.
    fs::remove_all(folder_);
    fs::create_directories(folder_ / "sub");
  }
  void TearDown() override { fs::remove_all(folder_); }

  // The list holds an empty name, a missing folder and the same folder twice; none of these may
  // cause an error or a second entry.
  std::shared_ptr<const FontSource> Source(int priority = 0) const {
    return std::make_shared<FontFolderScanner>(
        std::vector<std::string>{"", folder_ / "missing", folder_, folder_}, priority);
  }

  const fs::path folder_ = fs::temp_directory_path() / "korvo_font_folder";
};

TEST_F(FontFolder, IsWalkedOnceThroughAllLinks) {
  fs::copy_file(kLiberation, folder_ / "sub" / "b.ttf");
  fs::create_symlink(folder_ / "sub" / "b.ttf", folder_ / "a link.ttf");
  fs::create_directory_symlink(folder_, folder_ / "sub" / "loop");
  fs::create_symlink("/nowhere", folder_ / "dangling");
  std::ofstream(folder_ / "c.ttf") << "no font";
  const FontFileList files = Source()->GetFiles();
  // The font is listed once although the link and the loop lead to it again. The other entry is
  // c.ttf, as listing does not look at the content.
  ASSERT_EQ(files.size(), 2u);
  EXPECT_EQ(dynamic_cast<const FontFileSource&>(*files[0]).Path(), folder_ / "a link.ttf");

  FontFamilyRegistry registry({Source()});
  EXPECT_FALSE(registry.FindFamily(u"DejaVu Sans", kRegular)->fullName.empty());
  // FindFamily answers an unknown name with null, while GetFamily falls back to a face it has.
  EXPECT_FALSE(registry.FindFamily(u"Nonesuch", kRegular));
  EXPECT_EQ(registry.GetFamily(u"Nonesuch", kItalic)->fullName, u"Liberation Sans");
}

TEST(FontFolders, OnlyFilesNamedAfterAFamilyAreOpenedForIt) {
  // Static because member functions of a local class cannot use automatic variables of the
  // function around it.
  static std::vector<std::string> opened;
  struct WatchedFile : FontFileSource {
    using FontFileSource::FontFileSource;
    std::unique_ptr<Stream> OpenRead() const override {
      opened.push_back(fs::path(Path()).stem());
      return FontFileSource::OpenRead();
    }
  };
  struct WatchedFolder : FontSource {
    FontFileList GetFiles() const override {
      FontFileList files;
      for (const char* name : {"LiberationMono-Bold.ttf", "LiberationSans-Bold.ttf"}) {
        files.push_back(std::make_shared<WatchedFile>(kLiberation.parent_path() / name));
      }
      return files;
    }
  };
  FontFamilyRegistry registry({std::make_shared<WatchedFolder>()});
  // Building the registry must open nothing; files are read when a family is asked for.
  EXPECT_TRUE(opened.empty());
  EXPECT_TRUE(registry.FindFamily(u"liberation sans", kBold));
  EXPECT_THAT(opened, testing::Each("LiberationSans-Bold"));
  // An unknown name matches no file name, so the search goes on to the remaining files. This has
  // to come after the check above, which would otherwise see the other file too.
  EXPECT_FALSE(registry.FindFamily(u"Nonesuch", kBold));
  EXPECT_THAT(opened, testing::Contains("LiberationMono-Bold"));
}

TEST_F(FontFolder, WithoutFontsThereIsAnError) {
  FontFamilyRegistry registry({Source()});
  EXPECT_THROW(registry.GetFamily(u"Arial", kRegular), InvalidOperationException);
}

TEST_F(FontFolder, OneBrokenFaceHidesItsFamily) {
  fs::copy_file(kLiberation, folder_ / "regular.ttf");
  Bytes bold = ReadFile(kLiberation.parent_path() / "LiberationSans-Bold.ttf");
  // A cmap version of 1 makes the bold face unloadable, while the regular one stays intact. The
  // lookup below still finds no family.
  bold = Patch(bold, {{"cmap", 0, 1}});
  // The temporary stream is closed at the end of the statement, so the file is complete before the
  // registry reads it.
  std::ofstream(folder_ / "bold.ttf", std::ios::binary)
      .write(reinterpret_cast<const char*>(bold.data()), static_cast<long>(bold.size()));
  FontFamilyRegistry registry({Source()});
  EXPECT_FALSE(registry.FindFamily(u"Liberation Sans", kRegular));
}

}  // namespace
}  // namespace korvo::text
