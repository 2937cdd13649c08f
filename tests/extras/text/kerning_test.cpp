/*
 * Compares the kerning between pairs of characters with what HarfBuzz does for the same font file.
 * The difference between shaping a pair with and without kerning serves as the expected value. Two
 * further tests read the layout tables directly: one checks that every lookup a feature refers to
 * was read, the other that damaged tables do no harm.
 */
#include <gtest/gtest.h>
#include <hb.h>

#include <random>

#include "extras/text/face_tables.h"
#include "extras/text/substitution_table.h"
#include "text/font_family_registry.h"
#include "text/sfnt_font_parser.h"

namespace korvo::text {
namespace {

// What HarfBuzz adds between two characters.
class Shaper {
 public:
  // The font holds a reference to the face and the face one to the blob, so both can be released
  // here and live on until the font is destroyed.
  Shaper(const char* path, unsigned face) {
    hb_blob_t* blob = hb_blob_create_from_file(path);
    hb_face_t* hbFace = hb_face_create(blob, face);
    font_ = hb_font_create(hbFace);
    hb_face_destroy(hbFace);
    hb_blob_destroy(blob);
  }
  ~Shaper() { hb_font_destroy(font_); }

  int Kerning(char32_t first, char32_t second) const {
    // Everything except kerning is the same in both runs and cancels out.
    return Advance(first, second, 1) - Advance(first, second, 0);
  }

 private:
  int Advance(char32_t first, char32_t second, uint32_t kern) const {
    hb_buffer_t* buffer = hb_buffer_create();
    const uint32_t text[] = {first, second};
    hb_buffer_add_utf32(buffer, text, 2, 0, 2);
    // Shaping needs a direction and a script, which are guessed from the two characters.
    hb_buffer_guess_segment_properties(buffer);
    // Each feature applies from 0 to ~0U, the whole buffer. Ligatures and compositions are off,
    // because a replaced pair would have another width that has nothing to do with kerning.
    const hb_feature_t features[] = {{HB_TAG('k', 'e', 'r', 'n'), kern, 0, ~0U},
                                     {HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0U},
                                     {HB_TAG('c', 'l', 'i', 'g'), 0, 0, ~0U},
                                     {HB_TAG('c', 'c', 'm', 'p'), 0, 0, ~0U}};
    hb_shape(font_, buffer, features, 4);
    unsigned count = 0;
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
    int advance = 0;
    // The sizes stay in font units, as no scale was set on the font, so they can be compared with
    // the table values.
    for (unsigned i = 0; i < count; ++i) advance += positions[i].x_advance;
    hb_buffer_destroy(buffer);
    return advance;
  }

  hb_font_t* font_;
};

TEST(Kerning, EqualsHarfBuzzForAllAsciiPairs) {
  int fonts = 0;
  for (const TextView name : {u"DejaVu Sans", u"Noto Sans", u"Noto Sans CJK JP"}) {
    FontFamilyRegistry registry;
    const auto face = registry.GetFamily(name, kRegular);
    if (!face || face->familyName != name || !face->GetFilePath()) continue;  // not installed
    ++fonts;
    const Shaper shaper(face->GetFilePath()->c_str(), face->faceIndex);
    const PairKerning kerning(face);
    int differences = 0, kerned = 0;
    // The printable characters without the space are 94, which makes 8836 pairs for each font.
    for (char32_t a = 33; a < 127; ++a) {
      for (char32_t b = 33; b < 127; ++b) {
        const int ours = kerning.Between(a, b), theirs = shaper.Kerning(a, b);
        kerned += theirs != 0;
        // Differences are counted only when the values disagree, and the first five of each font
        // are reported, enough to fail the test without flooding the log.
        if (ours != theirs && ++differences < 6) {
          ADD_FAILURE() << ToUtf8(name) << " " << static_cast<char>(a) << static_cast<char>(b)
                        << " " << ours << " " << theirs;
        }
      }
    }
    // Without this, a font in which neither side finds any kerning would pass.
    EXPECT_GT(kerned, 50) << ToUtf8(name);
  }
  // Missing fonts are passed over, but at least one must be there.
  EXPECT_GT(fonts, 0);
}

std::vector<uint8_t> Table(const FontFace& face, const char* tag) {
  const auto stream = face.fontFile->OpenRead();
  SfntTableDirectory directory(*stream);
  directory.SelectFace(face.faceIndex);
  return directory.ReadTableBytes(tag);
}

TEST(LayoutTables, KnowWhatAFontCouldDo) {
  FontFamilyRegistry registry;
  const auto face = registry.GetFamily(u"DejaVu Sans", kRegular);
  const auto table = OpenTypeSubstitutionTable::Read(Table(*face, "GSUB"));
  ASSERT_TRUE(table.features && table.scripts);
  size_t lookups = 0, ligatures = 0;
  for (const FeatureTable& feature : *table.features) {
    // Indexes start at zero, so a highest index of 12 needs 13 lookups.
    for (const uint16_t index : feature.lookupIndices)
      lookups = std::max<size_t>(lookups, index + 1);
  }
  EXPECT_GE(table.Lookups().size(), lookups);  // all of them were read
  for (const SubstitutionLookup& lookup : table.Lookups()) {
    for (const auto& subtable : lookup.subtables) {
      ligatures += std::holds_alternative<LigatureSubstitution>(subtable);
    }
  }
  EXPECT_GT(ligatures, 0U);
}

TEST(LayoutTables, SurviveDamage) {
  FontFamilyRegistry registry;
  const auto face = registry.GetFamily(u"DejaVu Sans", kRegular);
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  for (const char* tag : {"GPOS", "GSUB"}) {
    const std::vector<uint8_t> table = Table(*face, tag);
    for (int i = 0; i < 300; ++i) {
      std::vector<uint8_t> damaged = table;
      for (int k = 0; k < 5; ++k) damaged[random() % damaged.size()] = random();
      if (i % 4 == 0) damaged.resize(random() % damaged.size());
      // Both readers get every damaged table, also the one of the other kind. Nothing is caught
      // here, so unlike the CFF reader they must accept damage without throwing.
      OpenTypeSubstitutionTable::Read(damaged);
      OpenTypePositioningTable::Read(damaged).GetPairAdjustment(random(), random());
    }
  }
}

}  // namespace
}  // namespace korvo::text
