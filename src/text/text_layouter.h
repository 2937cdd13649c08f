#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/geometry.h"
#include "common/text.h"
#include "text/font.h"
#include "text/placed_line.h"

namespace korvo::text {

// How a text fills its area, in the numbers of EMF+ files.
struct StringFormat {
  static constexpr uint32_t kVertical = 0x2, kNoWrap = 0x1000, kLineLimit = 0x2000,
                            kNoClip = 0x4000;

  uint32_t flags = 0;
  int alignment = 0, lineAlignment = 0;                       // 0 near, 1 centre, 2 far
  float leadingMargin = 1.0f / 6, trailingMargin = 1.0f / 6;  // in ems
  float tracking = 1.03f;  // the widths of the characters are multiplied by it
  int trimming = 1;        // unless it is 0, lines that leave the area are left out

  bool IsVertical() const { return (flags & kVertical) != 0; }
  bool IsNoWrap() const { return (flags & kNoWrap) != 0; }
  bool IsLineLimit() const { return (flags & kLineLimit) != 0; }
  bool IsNoClip() const { return (flags & kNoClip) != 0; }
};

struct TextLayoutRequest {
  Text text;
  StringFormat format;
  uint32_t argb = 0xFF000000;
  std::shared_ptr<const Font> font;
  bool isUnderlined = false;
};

// Where the lines go: they are wrapped at one size and aligned in another.
struct TextLayoutBox {
  SizeF wrapSize;
  PointF origin;
  SizeF alignmentSize;

  // A side of 0 has no end, nor has an area where lines are not wrapped. The lines of a vertical
  // text are as long as the area is high; whoever draws them turns them.
  static TextLayoutBox In(const RectangleF& area, const StringFormat& format);
};

// A part of a line, as one font draws it.
struct PlacedRun {
  Text text;
  std::shared_ptr<const Font> font;
  PointF origin = {};  // of the pen, on the baseline
  float width = 0;
  float spacing = 0;                                   // behind each letter
  std::shared_ptr<const PlacedLine> shaped = nullptr;  // the text, where it needs shaping
};

struct TextLayouter {
  // Breaks a text into lines and places them, from the first on. Throws ArgumentException for a
  // text of more than 65,536 characters. scene::BuildResult makes a drawing of the runs.
  static std::vector<PlacedRun> Layout(const TextLayoutRequest& request, const TextLayoutBox& box);
};

}  // namespace korvo::text
