/*
 * Checks how a clip is combined, moved, saved and restored within a picture of 100 x 100, and when
 * listeners hear of it. The helpers measure the resulting shape by its bounds and its area, since
 * bounds alone would not show a notch or a hole.
 */
#include "metafile/playback/clip_state.h"

#include <gtest/gtest.h>

#include <cmath>

namespace korvo::metafile {
namespace {

using drawing::PolygonRegion;

constexpr RectangleF kPicture = {0, 0, 100, 100};

// Needs a clip that has been narrowed; before that the shape is null.
RectangleF BoundsOf(ClipState& clip) { return PathBoundsVisitor::Measure(*clip.GetClipShape()); }

// Sums the signed areas of the figures, so figures running in opposite directions subtract. The
// absolute value is taken once at the end. No edge is added from the last point back to the first,
// so it counts only where the points repeat it.
float AreaOf(ClipState& clip) {
  float area = 0;
  for (const PathFigure& figure : clip.GetClipShape()->figures) {
    const auto points = GetPoints(figure.segments.front());
    for (size_t i = 1; i < points.size(); ++i) {
      area += (points[i - 1].x * points[i].y - points[i].x * points[i - 1].y) / 2;
    }
  }
  return std::abs(area);
}

struct CountingListener : PlaybackStateListener {
  void OnClipChanged() override { ++changes; }
  int changes = 0;
};

TEST(ClipState, BeginsWithThePictureUnlessItIsNarrowed) {
  // Half of the region lies outside the picture: its area is 5000, the picture's 10,000 and their
  // overlap 2500. kOr gives 10,000 + 5000 - 2500 = 12,500, kXor 15,000 - 2 * 2500 = 10,000 and
  // kDiff 7500. kAnd and kCopy keep the part outside.
  const PolygonRegion region(RectangleF{50, 0, 100, 50});
  struct Case {
    RegionMode mode;
    RectangleF bounds;
    float area;
  } cases[] = {{RegionMode::kAnd, {50, 0, 100, 50}, 5000},
               {RegionMode::kOr, {0, 0, 150, 100}, 12'500},
               {RegionMode::kXor, {0, 0, 150, 100}, 10'000},
               {RegionMode::kDiff, {0, 0, 100, 100}, 7500},
               {RegionMode::kCopy, {50, 0, 100, 50}, 5000}};
  for (const auto& [mode, bounds, area] : cases) {
    ClipState clip(kPicture);
    EXPECT_EQ(clip.GetClipShape(), nullptr);
    clip.Combine(region, mode);
    EXPECT_EQ(BoundsOf(clip), bounds) << static_cast<int>(mode);
    EXPECT_EQ(AreaOf(clip), area) << static_cast<int>(mode);
  }
}

TEST(ClipState, KeepsTheMetaRegionWhateverFollows) {
  ClipState clip(kPicture);
  clip.Combine(PolygonRegion(RectangleF{0, 0, 60, 60}), RegionMode::kCopy);
  clip.SetMetaRegion();
  // Even kCopy replaces just the clip region. The meta region still cuts it, so 40 to 100 becomes
  // 40 to 60.
  clip.Combine(PolygonRegion(RectangleF{40, 40, 60, 60}), RegionMode::kCopy);
  EXPECT_EQ(BoundsOf(clip), (RectangleF{40, 40, 20, 20}));
  clip.ClearClip();
  EXPECT_EQ(BoundsOf(clip), (RectangleF{0, 0, 60, 60}));
  clip.Offset({10, 10});  // has no clip region to move
  EXPECT_EQ(BoundsOf(clip), (RectangleF{0, 0, 60, 60}));
}

TEST(ClipState, TellsWhenNothingIsLeft) {
  ClipState clip(kPicture);
  EXPECT_FALSE(clip.IsEmpty());
  // Saved while there is no clip, so restoring must bring back "no limit", which is not the same
  // as an empty clip.
  const ClipSnapshot open = clip.Save();
  clip.Combine(PolygonRegion(RectangleF{0, 0, 10, 10}), RegionMode::kCopy);
  clip.Combine(PolygonRegion(RectangleF{20, 20, 10, 10}), RegionMode::kAnd);
  EXPECT_TRUE(clip.IsEmpty());
  clip.Restore(open);
  EXPECT_FALSE(clip.IsEmpty());
}

TEST(ClipState, CutsAClipWithoutEndToThePicture) {
  ClipState clip(kPicture);
  // A region made without arguments has no bounds, and the shape must still be finite.
  clip.Combine(PolygonRegion(), RegionMode::kCopy);
  EXPECT_EQ(BoundsOf(clip), kPicture);
}

TEST(ClipState, TellsItsListenersOfChangesAlone) {
  ClipState clip(kPicture);
  CountingListener listener;
  clip.AddListener(listener);
  // Neither a move without a clip nor, further down, a move by zero changes anything, so both must
  // stay silent.
  clip.Offset({5, 5});
  EXPECT_EQ(listener.changes, 0);
  clip.Combine(PolygonRegion(RectangleF{0, 0, 10, 10}), RegionMode::kAnd);
  clip.Offset({0, 0});
  EXPECT_EQ(listener.changes, 1);
  clip.Offset({5, 5});
  EXPECT_EQ(listener.changes, 2);
  EXPECT_EQ(BoundsOf(clip), (RectangleF{5, 5, 10, 10}));
}

}  // namespace
}  // namespace korvo::metafile
