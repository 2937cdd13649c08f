#pragma once

#include <vector>

#include "common/text.h"
#include "text/paragraph.h"

namespace korvo::text {

// Cuts a paragraph into lines that are no wider than they may be.
class LineBreaker {
 public:
  struct Line {
    size_t first, end;  // without the white space at its end
    PlacedLine placed;
    bool cutsWord;  // which goes on in the next line
  };

  // `em` is the size of the font. The text is that of the paragraph.
  LineBreaker(TextView text, const Paragraph& paragraph, float width, float em)
      : text_(text), paragraph_(paragraph), width_(width), em_(em) {}

  // At least one.
  std::vector<Line> Break();

 private:
  // Where lines may end, in turn.
  using Places = std::vector<size_t>;

  bool TakeRest(size_t first, std::vector<Line>& lines) const;
  size_t TrimEnd(size_t first, size_t end) const;
  bool Fits(size_t first, size_t end) const;
  size_t FindEnd(size_t first);
  size_t LastThatFits(const Places& places, size_t first) const;
  void Measure();
  Places FindScriptEnds() const;

  TextView text_;
  const Paragraph& paragraph_;
  float width_, em_;
  std::vector<float> pens_;  // before each unit, in the order of typing
  Places wordEnds_, scriptEnds_, letterEnds_;
};

}  // namespace korvo::text
