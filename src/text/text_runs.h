#pragma once

#include <memory>
#include <vector>

#include "common/text.h"
#include "text/fallback_fonts.h"
#include "text/font.h"

namespace korvo::text {

enum class CharacterClass { kOrdinary, kWhiteSpace, kLineBreak, kWide };

// Characters of one class that one font draws.
struct TextRun {
  TextView text;  // of the text that is laid out
  std::shared_ptr<const Font> font;
  CharacterClass characterClass = CharacterClass::kOrdinary;
  double width = 0;  // as RunMeasurer sets it
};

// Measures runs by the advances of their characters, and a factor that sets them farther apart.
class RunMeasurer {
 public:
  explicit RunMeasurer(float tracking) : tracking_(tracking) {}

  void Measure(TextRun& run) const;
  double Width(TextView text, const Font& font) const;
  // What comes behind each character, so that a text as it is drawn fills its width.
  double ExtraSpacing(TextView text, const Font& font) const;
  // Takes off and returns the characters from the front of a run that fit into a width. With
  // `takesAny`, the first one is taken in any case.
  TextRun CutFront(TextRun& run, double width, bool takesAny) const;

 private:
  double tracking_;
};

// Cuts a text into runs. Characters that the font lacks get one that has them, if there is any.
class FontFallbackRunSplitter {
 public:
  explicit FontFallbackRunSplitter(const std::shared_ptr<const Font>& font)
      : font_(font), fonts_(font) {}

  std::vector<TextRun> Split(TextView text, const RunMeasurer& measurer);

 private:
  std::shared_ptr<const Font> font_;
  FallbackFonts fonts_;
};

// A word, the white space between two, or line breaks. Lines end between items.
struct LayoutItem {
  enum Kind { kWord, kSpace, kBreak };

  Kind kind = kWord;
  size_t firstRun = 0, endRun = 0;
  double width = 0;
};

struct ItemBuilder {
  // A wide East Asian run begins a word, and what follows it without a blank belongs to that.
  static std::vector<LayoutItem> Build(const std::vector<TextRun>& runs);
};

}  // namespace korvo::text
