/*
 * Has Pango break and shape texts, so that tests can compare their own results with a second
 * opinion. The constructor fixes font, features and wrapping in one layout, and each query then
 * sets that layout's text and width anew before it reads the result. No query depends on an
 * earlier one, but two must not run at once on the same judge.
 */
#pragma once

#include <pango/pangoft2.h>

#include <string>
#include <vector>

namespace korvo::text {

// What Pango makes of a text in a font whose em is 2,048 units, without kerning and ligatures of
// Latin letters where `isPlain`.
class PangoJudge {
 public:
  struct Glyph {
    uint32_t glyph;
    double x, y;  // of the pen; y grows downwards
  };

  explicit PangoJudge(const char* family, bool isPlain = true)
      : map_(pango_ft2_font_map_new()), context_(pango_font_map_create_context(map_)) {
    pango_context_set_round_glyph_positions(context_, FALSE);
    layout_ = pango_layout_new(context_);
    PangoFontDescription* font = pango_font_description_from_string(family);
    // An absolute size counts device units instead of points, so one unit of the result is one
    // font unit at any resolution.
    pango_font_description_set_absolute_size(font, 2048.0 * PANGO_SCALE);
    pango_layout_set_font_description(layout_, font);
    pango_font_description_free(font);
    PangoAttrList* attributes = pango_attr_list_new();
    if (isPlain) {
      pango_attr_list_insert(attributes, pango_attr_font_features_new("kern=0, liga=0"));
    }
    pango_attr_list_insert(attributes, pango_attr_insert_hyphens_new(FALSE));
    pango_layout_set_attributes(layout_, attributes);
    // The layout keeps its own reference.
    pango_attr_list_unref(attributes);
    pango_layout_set_wrap(layout_, PANGO_WRAP_WORD_CHAR);
  }
  ~PangoJudge() {
    g_object_unref(layout_);
    g_object_unref(context_);
    g_object_unref(map_);
  }
  PangoJudge(const PangoJudge&) = delete;
  PangoJudge& operator=(const PangoJudge&) = delete;

  std::vector<std::string> BreakLines(const std::string& text, int width) {
    pango_layout_set_text(layout_, text.c_str(), -1);
    // Pango takes 1,024ths of a unit in an int, so a width has to stay below 2,097,152.
    pango_layout_set_width(layout_, width * PANGO_SCALE);
    std::vector<std::string> lines;
    for (int i = 0; i < pango_layout_get_line_count(layout_); ++i) {
      const PangoLayoutLine* line = pango_layout_get_line_readonly(layout_, i);
      // Pango counts both in bytes of the UTF-8 text, as substr does.
      lines.push_back(
          text.substr(static_cast<size_t>(line->start_index), static_cast<size_t>(line->length)));
      while (lines.back().ends_with(' ')) lines.back().pop_back();
    }
    return lines;
  }

  // On one line, from left to right.
  std::vector<Glyph> Shape(const std::string& text) {
    pango_layout_set_text(layout_, text.c_str(), -1);
    pango_layout_set_width(layout_, -1);
    std::vector<Glyph> glyphs;
    double pen = 0;
    const auto units = [](int length) { return static_cast<double>(length) / PANGO_SCALE; };
    for (const GSList* run = pango_layout_get_line_readonly(layout_, 0)->runs; run;
         run = run->next) {
      const PangoGlyphString* string = static_cast<PangoLayoutRun*>(run->data)->glyphs;
      for (int i = 0; i < string->num_glyphs; ++i) {
        const PangoGlyphInfo& info = string->glyphs[i];
        if (info.glyph != PANGO_GLYPH_EMPTY) {
          glyphs.push_back(
              {info.glyph, pen + units(info.geometry.x_offset), units(info.geometry.y_offset)});
        }
        // Empty glyphs too move the pen by their width, while an offset shifts its own glyph
        // alone.
        pen += units(info.geometry.width);
      }
    }
    return glyphs;
  }

 private:
  PangoFontMap* map_;
  PangoContext* context_;
  PangoLayout* layout_;
};

}  // namespace korvo::text
