#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "common/text.h"
#include "text/font.h"
#include "text/font_family_source.h"

namespace korvo::text {

enum class CharacterClass { kOrdinary, kWhiteSpace, kLineBreak, kWide };

// Characters of one class that one font draws.
struct TextRun {
  TextView text;  // of the text that is laid out
  std::shared_ptr<const Font> font;
  CharacterClass characterClass = CharacterClass::kOrdinary;
  double width = 0, tracking = 1;  // as RunMeasurer sets them
};

// Measures runs by the advances of their characters, and a factor that sets them farther apart;
// Arabic letters, which hang together, stay where they are.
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
  double TrackingOf(TextView text) const;

  double tracking_;
};

// Cuts a text into runs. Characters that the font lacks get one that has them, if there is any.
class FontFallbackRunSplitter {
 public:
  FontFallbackRunSplitter(std::shared_ptr<const Font> font, FontFamilySource& fonts)
      : font_(std::move(font)), fonts_(fonts) {}

  // The text with Arabic letters in their joined forms, as far as they can be drawn. Positions
  // stay.
  Text JoinLetters(Text text);
  std::vector<TextRun> Split(TextView text, const RunMeasurer& measurer);

 private:
  const std::shared_ptr<const Font>& FontFor(char32_t codePoint);
  std::shared_ptr<const Font> FindOtherFont(char32_t codePoint);

  std::shared_ptr<const Font> font_;
  FontFamilySource& fonts_;
  std::unordered_map<char32_t, std::shared_ptr<const Font>> fontsOfMissing_;
  std::unordered_map<const FontFace*, std::shared_ptr<const Font>> otherFonts_;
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
