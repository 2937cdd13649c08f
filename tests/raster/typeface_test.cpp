/*
 * Checks a typeface against known numbers of one font and against its own outlines. Ink is the
 * common measure: it lays out a text, joins the coverage of its glyphs and adds it up, so that
 * plain, bold and separately filled drawings can be compared as single numbers. The fonts are read
 * from fixed system paths and must be installed there.
 */
#include "raster/typeface.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "raster/canvas.h"

namespace korvo::raster {
namespace {

const std::string kDejaVu = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

// The ink of a text drawn at 40 pixels, in fully covered pixels.
double Ink(const Typeface& typeface, const std::u32string& text, bool embolden) {
  std::vector<GlyphAt> glyphs;
  float x = 5;
  for (const CharacterGlyph& character : typeface.GlyphsOf(text)) {
    glyphs.push_back({character.glyph, {x, 45}});
    // Advances are fractions of the em, so they grow by the 40 pixels of the size.
    x += 40 * character.advance;
  }
  const Coverage covered = Join(typeface.Ink(glyphs, 40, embolden, {}), {0, 0, 400, 60});
  const Rectangle& area = covered.Area();
  double ink = 0;
  for (int y = area.y; y < area.Bottom(); ++y) {
    // Rows go by their y on the page, but bytes within a row count from the left edge of the area.
    for (int i = 0; i < area.width; ++i) ink += covered.Row(y)[i] / 255.0;
  }
  return ink;
}

TEST(Typeface, MeasuresInFractionsOfTheEm) {
  const auto face = Typeface::Open(kDejaVu, 0);
  ASSERT_TRUE(face);
  // Opening the same file and index again gives the very same object, not an equal copy.
  EXPECT_EQ(face, Typeface::Open(kDejaVu, 0));
  EXPECT_EQ(face->FamilyName(), "DejaVu Sans");
  EXPECT_EQ(face->GlyphOf(U'\u4E2D'), 0u);
  const CharacterGlyph letter = face->GlyphsOf(U"H")[0];
  EXPECT_FLOAT_EQ(letter.advance, 1540 / 2048.0F);
  // Y grows downwards from the baseline, so the top of the letter is negative and its foot is at
  // 0.
  EXPECT_FLOAT_EQ(letter.ink.y, -1493 / 2048.0F);
  EXPECT_FLOAT_EQ(letter.ink.Bottom(), 0);
}

TEST(Typeface, OpensOnlyWhatIsAFace) {
  EXPECT_FALSE(Typeface::Open(kDejaVu, 7));
  EXPECT_FALSE(Typeface::Open("/nowhere", 0));
  EXPECT_FALSE(Typeface::Open(std::make_shared<std::vector<uint8_t>>(100, uint8_t{0}), 0));
}

TEST(Typeface, BoldIsThickerAndLeavesThePlainFaceAlone) {
  const auto face = Typeface::Open(kDejaVu, 0);
  const double plain = Ink(*face, U"Code 128", false);
  EXPECT_GT(plain, 500);
  EXPECT_GT(Ink(*face, U"Code 128", true), plain * 1.1);
  // Drawn once more after the bold text, since emboldening that stayed in the shared face would
  // show here.
  EXPECT_EQ(Ink(*face, U"Code 128", false), plain);
}

// Fills the outlines with cairo, as another hand would: what they cover is what its text covers.
TEST(Typeface, OutlinesAreWhatIsDrawn) {
  for (const std::string& path :
       {kDejaVu, std::string("/usr/share/fonts/truetype/liberation/LiberationSerif-Italic.ttf")}) {
    const auto face = Typeface::Open(path, 0);
    ASSERT_TRUE(face);
    for (char32_t c = '!'; c <= '~'; ++c) {
      const auto [glyph, advance, ink] = face->GlyphsOf({&c, 1})[0];
      const RectangleF outline = PathBoundsVisitor::Measure(face->Outline(glyph, false));
      EXPECT_NEAR(outline.x, ink.x, 1e-3) << static_cast<char>(c);
      EXPECT_NEAR(outline.y, ink.y, 1e-3) << static_cast<char>(c);
      EXPECT_NEAR(outline.Right(), ink.Right(), 1e-3) << static_cast<char>(c);
      EXPECT_NEAR(outline.Bottom(), ink.Bottom(), 1e-3) << static_cast<char>(c);
    }
    for (const bool embolden : {false, true}) {
      Pixels pixels(400, 60);
      Canvas canvas(pixels);
      float x = 5;
      for (const auto& [glyph, advance, bounds] : face->GlyphsOf(U"%8@ gB&")) {
        VectorPath path = face->Outline(glyph, embolden);
        AffineMatrix place;
        // Prepended steps apply first, so the outline is scaled and then moved: at x = 5 the point
        // (0.5, -0.5) lands on (25, 25). The other order would scale the offset too.
        place.TranslatePrepend(x, 45);
        place.ScalePrepend(40, 40);
        path.Transform(place);
        canvas.FillPath(path, Paint());
        x += 40 * advance;
      }
      double ink = 0;
      // Byte 3 of a pixel is its alpha, which on an empty canvas is the coverage.
      for (int i = 0; i < 400 * 60; ++i) ink += pixels.Row(0)[4 * i + 3] / 255.0;
      const double drawn = Ink(*face, U"%8@ gB&", embolden);
      EXPECT_NEAR(ink, drawn, drawn * 0.01) << path << (embolden ? " bold" : "");
    }
  }
}

TEST(Typeface, ThreadsShareIt) {
  const auto face = Typeface::Open(kDejaVu, 0);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      // The glyphs are not looked at: what counts is that four threads ask and draw at once.
      for (char32_t c = ' '; c < 0x250; ++c) face->GlyphOf(c);
      Ink(*face, U"12345", false);
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace korvo::raster
