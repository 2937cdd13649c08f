#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "common/geometry.h"
#include "scanner/context/decode_result.h"
#include "scanner/context/image_view.h"
#include "scanner/context/scan_notes.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Everything that belongs to one scan: what was asked for, the image, and what was read so far.
// Recognizers look at Gray(), read the types of ReadTypeMask() that are theirs, append to
// Results(), and stop between two candidates once IsTimedOut().
class ScanContext {
 public:
  explicit ScanContext(GrayImage gray, BarCodeReadType types = BarCodeReadType::AllSupportedTypes);

  // A part of the image, to be scanned for what is left of what the whole may cost.
  ScanContext CutOut(const Rectangle& area) const;
  // The image at half its size, which may cost as much as any picture of that size.
  ScanContext Halve() const;
  // Whether it is such a one, or was cut out of one.
  bool IsCopy() const { return scale_ > 1; }
  // The results as they lie in another image that was made of the same one, or in that one.
  DecodeResultList ResultsIn(const ScanContext& other) const;

  BarCodeReadType ReadTypeMask() const { return types_; }
  // Whether the picture has cost this reader enough.
  bool IsTimedOut() const { return work_->IsReached(); }
  // It shows the same as another one, smaller, and may cost a quarter of what that one may.
  void LimitToQuarterOf(const ScanContext& other);
  // Whether it is a copy like that: readers have seen all of it in the larger image.
  bool IsSecondLook() const { return isSecondLook_; }
  // Each reader may cost so much.
  WorkLimit::Turn BeginTurn() { return WorkLimit::Turn(*work_); }

  DecodeResultList& Results() { return results_; }

  // Readers say here what they saw and dropped. `make` returns the note and is called only where
  // somebody keeps them, so that it may take its time.
  template <typename Make>
  void Note(Make&& make) const {
    if (notes_) Keep(make());
  }
  // From now on, and those of all parts that are cut out.
  void KeepNotesIn(std::vector<ScanNote>& notes) { notes_ = &notes; }

  const GrayImage& Gray() const { return views_.plain->Image(); }
  void SetGray(GrayImage gray);
  int Width() const { return Gray().Width(); }
  int Height() const { return Gray().Height(); }
  // Whether the image shows one symbol, cut out, and hardly anything else: a hard one is worth more
  // looks there.
  bool IsCutOut() const { return int64_t{Width()} * Height() < 20'000; }

  // The grey image as several readers look at it. Each is made when somebody first asks, and kept
  // until the image changes.
  const ImageView& Plain() const { return *views_.plain; }
  const ImageView& Halved();
  // Bad prints and noise: without gaps, and half as large where the image is large, for noise is
  // half as strong then, and fine texture gone.
  const ImageView& Filled();
  // Blur: the filled one, with steep edges.
  const ImageView& Sharpened();
  // Modules of one or two pixels: twice as large. None of an image that is large already.
  const ImageView* Enlarged();
  bool IsLarge() const;
  // The same for noise: the enlarged one without it, with steep edges.
  const ImageView* Smoothed();

  // Hands over each part of the image that shows enough to be a symbol, and where it lies; the
  // whole image where that is most of it. A camera mostly sees things that show less, and who looks
  // at a picture again and again is done sooner without them.
  void VisitPatterned(const std::function<void(ScanContext& part, PointF place)>& visit);

  // Whites out the area between some corners, so that nobody looks for bars in a symbol that was
  // read already.
  void Cover(std::span<const Point> corners);
  // The same for all results from this one on.
  void CoverResults(size_t first);
  // Who calls Remember() first can see the image as it was then, and gets it back in the end. It is
  // copied when something is covered and not before: most pages show nothing.
  void Remember();
  const GrayImage& Uncovered() const;
  void Uncover();
  // Drops what was made of a large image and is quickly made again.
  void SaveMemory();

 private:
  void Keep(ScanNote note) const;
  void DropOtherViews();

  BarCodeReadType types_;
  std::shared_ptr<WorkLimit> work_;  // one for all parts
  struct Views {
    std::unique_ptr<ImageView> plain, halved, filled, sharpened, enlarged, smoothed;
    std::shared_ptr<std::vector<ScanContext>> patterned;  // cut out, none where it is all of it
    bool isPatterned = false;
  };
  Views views_;
  bool remembers_ = false;
  GrayImage uncovered_;  // empty where nothing was covered
  DecodeResultList results_;
  std::vector<ScanNote>* notes_ = nullptr;
  Point origin_;   // of a part, in the whole image
  int scale_ = 1;  // pixels of that for each of its own
  bool isSecondLook_ = false;
};

// Leaves out the results that something speaks against: `doubtAbout` tells what, or null. All are
// looked at before the first one goes.
template <typename Doubt>
void DropWithReason(const ScanContext& context, DecodeResultList& results, Doubt&& doubtAbout) {
  std::vector<const char*> doubts;
  for (DecodeResult& result : results) doubts.push_back(doubtAbout(result));
  size_t index = 0;
  std::erase_if(results, [&](const DecodeResult& result) {
    const char* doubt = doubts[index++];
    if (doubt) context.Note([&] { return ScanNote(result.ToString(), doubt, result.points); });
    return doubt != nullptr;
  });
}

}  // namespace korvo::scanner
