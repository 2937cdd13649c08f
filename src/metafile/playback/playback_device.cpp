#include "metafile/playback/playback_device.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "text/seen_line.h"

namespace korvo::metafile {

RectangleF Normalized(const RectangleF& r) {
  return {std::min(r.x, r.Right()), std::min(r.y, r.Bottom()), std::abs(r.width),
          std::abs(r.height)};
}

void PutInSeenOrder(TextRun& run, const text::FontFace& face) {
  if (text::IsSeenAsTyped(run.text)) return;
  const Text typed = std::exchange(run.text, {});
  // Letters that the face lacks are drawn with another one, which has their forms too.
  const auto canDraw = [&](char32_t letter, char32_t form) {
    return face.HasGlyph(form) || !face.HasGlyph(letter);
  };
  std::vector<size_t> indices(typed.size());  // of the code point at each position
  for (size_t at = 0, index = 0; at < typed.size(); NextCodePoint(typed, at)) indices[at] = index++;

  std::vector<PointF> advances;
  for (const auto& seen : text::InSeenOrder(typed, text::JoinLetters(typed, canDraw))) {
    AppendCodePoint(run.text, seen.codePoint);
    if (run.advances) advances.push_back((*run.advances)[indices[seen.position]]);
  }
  if (run.advances) run.advances = std::move(advances);
}

PlaybackDevice::Blit PlaybackDevice::FillByOperation(RasterOperation operation,
                                                     const RectangleF& target) {
  using Operation = RasterOperation;
  switch (operation) {
    case Operation::kKeep:
      return Blit::kDone;
    case Operation::kBlackness:
      FillRectangle(target, drawing::colors::kBlack);
      return Blit::kDone;
    case Operation::kWhiteness:
      FillRectangle(target, drawing::colors::kWhite);
      return Blit::kDone;
    case Operation::kPatCopy:
      FillRectangle(target);
      return Blit::kDone;
    case Operation::kPatInvert:
    case Operation::kPatAnd:
      FillRectangle(target);
      return Blit::kIncomplete;
    case Operation::kSrcCopy:
      return Blit::kCopyImage;
    case Operation::kSrcErase:
    case Operation::kSrcInvert:
    case Operation::kSrcAnd:
    case Operation::kMergePaint:
    case Operation::kSrcPaint:
      return Blit::kCombineImage;
  }
  return Blit::kIncomplete;
}

}  // namespace korvo::metafile
