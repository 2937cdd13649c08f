/*
 * Finds sets of parallel bars among the components of an image. Components are collected into
 * groups by walking from neighbour to neighbour; the groups are then fitted with a box and
 * filtered, split into rows and at wide gaps, rid of overlong members, and fitted and filtered
 * again. On large, crowded pages a last test of size or edge texture follows. The order matters,
 * because splitting and trimming read a group's box, which has to be fitted before. Groups hold
 * pointers to the caller's components, which must therefore outlive them.
 */
#include "extras/scanner/bar_grouping.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "extras/scanner/collections.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/gray_image_ops.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;

using Members = std::vector<const Component*>;

// The result runs parallel to members, so an index into one fits the other; the functions that
// split groups rely on it.
std::vector<OrientedBox> BoxesAt(const Members& members, double angle) {
  std::vector<OrientedBox> boxes;
  boxes.reserve(members.size());
  for (const Component* member : members) boxes.push_back(member->BoxAt(angle));
  return boxes;
}

// The mean of line angles, which repeat after half a turn, by weight.
class MeanAngle {
 public:
  // Doubling the angle makes opposite directions equal: lines at 1 and 179 degrees become 2 and
  // 358, whose mean gives 0, where a plain mean would give 90.
  void Add(double angle, double weight) {
    x_ += weight * std::cos(2 * angle);
    y_ += weight * std::sin(2 * angle);
  }
  double Angle() const { return std::atan2(y_, x_) / 2; }

 private:
  double x_ = 0, y_ = 0;
};

// Grows groups from component to neighbouring component.
class Collector {
 public:
  Collector(const std::vector<Component>& components, Size image)
      : components_(components),
        grouped_(components.size()),
        grid_(image, [this](int i) { return components_[i].centre; }) {
    for (size_t i = 0; i < components.size(); ++i) grid_.Add(static_cast<int>(i));
  }

  std::vector<BarGroup> Collect() {
    std::vector<BarGroup> groups;
    for (size_t i = 0; i < components_.size(); ++i) {
      if (!grouped_[i]) groups.push_back(Grow(static_cast<int>(i)));
    }
    return groups;
  }

 private:
  BarGroup Grow(int seed) {
    BarGroup group;
    MeanAngle mean;
    const auto join = [&](int i) {
      grouped_[i] = true;
      group.members.push_back(&components_[i]);
      mean.Add(components_[i].box.angle, components_[i].box.Length());
    };
    join(seed);
    // Members are appended while this loop runs, so it goes on until no member finds a new
    // neighbour. It counts by index because push_back may move the vector's storage; `bar` stays
    // valid, as it refers to the component itself.
    for (size_t i = 0; i < group.members.size(); ++i) {
      const Component& bar = *group.members[i];
      OrientedBox box = bar.BoxAt(mean.Angle());
      for (const int near : grid_.QueryNear(bar.centre, 2 * box.Length())) {
        if (grouped_[near] || !AreNeighbours(bar, box, components_[near])) continue;
        join(near);
        box = bar.BoxAt(mean.Angle());
      }
    }
    return group;
  }

  static bool AreNeighbours(const Component& a, const OrientedBox& box, const Component& b);

  const std::vector<Component>& components_;
  std::vector<bool> grouped_;
  SpatialGrid<int> grid_;
};

// Whether b's long side faces one of a's, where bars lie as `box` does, which holds a.
bool Collector::AreNeighbours(const Component& a, const OrientedBox& box, const Component& b) {
  const double lengthA = box.Length(), lengthB = b.box.Length();
  const auto [small, big] = std::minmax({lengthA, lengthB});
  const double dx = a.centre.x - b.centre.x, dy = a.centre.y - b.centre.y;
  if (dx * dx + dy * dy > 4 * big * big) return false;
  if (big > 4.5 * small) return false;
  if (Geometry::AngleDifference(box.angle, b.box.angle) > kPi / 8) {
    // A solid near-square may be a short bar of any direction.
    const auto [shorter, longer] = std::minmax({b.box.Length(), b.box.Width()});
    if (longer > 1.2 * shorter || b.dominance < 0.4 || b.density < 0.8) return false;
  }
  // Where either shape is sparse, the lengths have to match within a quarter.
  if (std::min(a.density, b.density) < 0.35 && big > 1.25 * small) return false;

  // The direction of a speck says less than that of the bar beside it.
  const bool isSpeck = lengthA < 6 && lengthB > 2.5 * lengthA;
  // Both boxes are taken at one angle, since only then can their along and across ranges be
  // compared.
  const OrientedBox boxA = isSpeck ? a.BoxAt(b.box.angle) : box, boxB = b.BoxAt(boxA.angle);
  if (boxB.alongMax < boxA.alongMin || boxB.alongMin > boxA.alongMax) return false;
  const auto encloses = [](const OrientedBox& outer, const OrientedBox& inner) {
    return outer.alongMin <= inner.alongMin && outer.alongMax >= inner.alongMax &&
           outer.acrossMin <= inner.acrossMin && outer.acrossMax >= inner.acrossMax;
  };
  if (big >= 30 && big - small >= 5 && (encloses(boxA, boxB) || encloses(boxB, boxA))) return false;
  // Of the two distances between opposite sides the smaller is the gap: with a across 0 to 4 and b
  // across 10 to 14, the distances are 14 and 6, so the gap is 6.
  const double gap = std::min(std::abs(boxB.acrossMax - boxA.acrossMin),
                              std::abs(boxA.acrossMax - boxB.acrossMin));
  const double reach = std::min(small, 500.0);
  // Short bars may lie further apart in proportion: a reach of 20 allows a gap of 40, one of 30
  // only 30.
  return gap <= reach || (gap <= 2 * reach && reach < 25);
}

// Moves the members that `leaves` picks by their index into a new group at the end of `groups`.
template <typename Leaves>
void MoveMembers(std::vector<BarGroup>& groups, size_t from, Leaves leaves) {
  // FitBox needs at least one member, so `leaves` must pick some members but not all. Adding the
  // new group may move the storage of `groups`, so a caller's reference into it must not be used
  // afterwards.
  Members stay, leave;
  for (size_t i = 0; i < groups[from].members.size(); ++i) {
    (leaves(i) ? leave : stay).push_back(groups[from].members[i]);
  }
  groups[from].members = std::move(stay);
  groups[from].FitBox();
  groups.emplace_back().members = std::move(leave);
  groups.back().FitBox();
}

// Symbols above each other: keeps the row with the greatest total length of bars.
bool SplitByRows(std::vector<BarGroup>& groups, size_t index) {
  const BarGroup& group = groups[index];
  const std::vector<OrientedBox> boxes = BoxesAt(group.members, group.box.angle);
  double total = 0, deviation = 0;
  for (const OrientedBox& box : boxes) total += box.Length();
  const double mean = total / static_cast<double>(boxes.size());
  for (const OrientedBox& box : boxes) {
    deviation = std::max(deviation, std::abs(box.Length() - mean));
  }
  // A group whose lengths all lie within a quarter of the mean is left whole.
  if (boxes.size() < 2 || deviation < 0.25 * mean) return false;

  const auto middle = [](const OrientedBox& box) { return (box.alongMin + box.alongMax) / 2; };
  std::vector<std::pair<double, double>> sorted;  // middles and lengths
  for (const OrientedBox& box : boxes) sorted.push_back({middle(box), box.Length()});
  std::ranges::sort(sorted);
  // Entry k is the sum of the first k lengths: 10 and 12 give 0, 10 and 22. The total of a range
  // of bars is then one subtraction.
  std::vector<double> sums = {0};
  for (const auto& bar : sorted) sums.push_back(sums.back() + bar.second);

  double most = -1, from = 0, to = 0;
  for (const OrientedBox& box : boxes) {
    const double low = middle(box) - box.Length() / 2, high = middle(box) + box.Length() / 2;
    // The second values only settle ties, so that bars with a middle exactly at low or high are
    // counted.
    const auto first = std::ranges::lower_bound(sorted, std::pair(low, -1.0));
    const auto last = std::ranges::upper_bound(sorted, std::pair(high, HUGE_VAL));
    // The bar's own length is left out, so a long bar does not win by itself but by the others
    // whose middles lie within its extent.
    const double row = sums[last - sorted.begin()] - sums[first - sorted.begin()] - box.Length();
    if (row <= most) continue;
    most = row;
    from = low;
    to = high;
  }
  const auto isOutside = [&](const OrientedBox& box) {
    return middle(box) < from || middle(box) > to;
  };
  if (std::ranges::none_of(boxes, isOutside)) return false;
  MoveMembers(groups, index, [&](size_t i) { return isOutside(boxes[i]); });
  return true;
}

// Symbols side by side: splits at the first gap much wider than the others.
bool SplitAtGap(std::vector<BarGroup>& groups, size_t index) {
  const BarGroup& group = groups[index];
  const std::vector<OrientedBox> boxes = BoxesAt(group.members, group.box.angle);
  std::vector<std::pair<double, double>> sides;
  for (const OrientedBox& box : boxes) sides.push_back({box.acrossMin, box.acrossMax});
  std::ranges::sort(sides);

  std::vector<std::pair<double, double>> gaps;  // start and width in pixels
  double end = sides[0].second, total = 0;
  for (const auto& [from, to] : sides) {
    const double width = std::nearbyint(from - end) - 1;
    if (width > 0) gaps.push_back({end, width}), total += width;
    // Keeps the furthest end so far, so that a bar lying within a wider one opens no gap.
    end = std::max(end, to);
  }
  if (gaps.size() < 2) return false;
  // Nine gaps of 2 and one of 40 have a mean of 5.8, so the limit is 34.8 and the group splits at
  // the wide one. As that gap counts in the mean itself, a split takes at least seven gaps.
  const double limit = 6 * std::max(3.0, total / static_cast<double>(gaps.size()));
  const auto wide = std::ranges::find_if(gaps, [&](const auto& gap) { return gap.second > limit; });
  if (wide == gaps.end()) return false;
  // The bars before the gap leave, and those after it stay at this index to be tested again.
  MoveMembers(groups, index, [&](size_t i) { return boxes[i].acrossMin <= wide->first; });
  return true;
}

// Drops members much longer than the others, such as a frame's sides, unless the symbol would
// become narrower without them or hardly denser.
void KeepShortBars(BarGroup& group) {
  if (group.members.size() < 2) return;
  const std::vector<OrientedBox> boxes = BoxesAt(group.members, group.box.angle);
  std::vector<double> lengths;
  for (const OrientedBox& box : boxes) lengths.push_back(box.Length());
  const auto middle = lengths.begin() + lengths.size() / 2;
  std::nth_element(lengths.begin(), middle, lengths.end());

  BarGroup shorter;
  for (size_t i = 0; i < boxes.size(); ++i) {
    // The limit hangs on the median, which a few very long members hardly move: with a median of
    // 40, a bar of 45 stays and one of 50 goes.
    if (boxes[i].Length() < 1.15 * *middle) shorter.members.push_back(group.members[i]);
  }
  if (shorter.members.size() == group.members.size() || shorter.members.empty()) return;
  shorter.FitBox();
  const auto fill = [](const BarGroup& g) {
    double pixels = 0;
    for (const Component* member : g.members) pixels += member->pixelCount;
    return pixels / (g.box.Length() * g.box.Width());
  };
  if (group.box.Width() > 1.2 * shorter.box.Width() || fill(shorter) < 1.25 * fill(group)) return;
  group = std::move(shorter);
}

// Large pages full of things that are no symbols ask for more than neighbours of equal length.
bool StandsOut(const BarGroup& group, const GrayImage& image) {
  const double length = group.box.Length(), width = group.box.Width();
  if (length >= 80 && width >= 3 * length) return true;
  if (group.gapRuns >= 15 && (length >= 50 || (length >= 40 && width >= 5 * length))) return true;
  // Cropping and reading pixels comes last, for groups that their size alone does not settle.
  return BarTexture::IsBarTexture(group.box.Crop(image, 0, 255));
}

void FitAndFilter(std::vector<BarGroup>& groups) {
  // Evaluate measures against the box, so FitBox has to come first.
  std::erase_if(groups, [](BarGroup& group) {
    group.FitBox();
    return !group.Evaluate();
  });
}

}  // namespace

void BarGroup::FitBox() {
  // The outline of a long bar tells its direction best.
  MeanAngle mean;
  for (const Component* member : members) {
    // With the length squared, a bar of 40 weighs 16 times as much as one of 10.
    mean.Add(member->box.angle, member->box.Length() * member->box.Length());
  }
  const std::vector<OrientedBox> boxes = BoxesAt(members, mean.Angle());
  box = boxes[0];
  for (const OrientedBox& other : boxes) box.Unite(other);
}

bool BarGroup::Evaluate() {
  const double count = static_cast<double>(members.size());
  double shortest = HUGE_VAL, longest = 0;
  // A group can be evaluated more than once, so the sums start afresh.
  gapRuns = 0;
  meanDensity = meanDominance = 0;
  for (const Component* member : members) {
    gapRuns += member->gapRuns;
    meanDensity += member->density / count;
    meanDominance += member->dominance / count;
    const double length = member->BoxAt(box.angle).Length();
    shortest = std::min(shortest, length);
    longest = std::max(longest, length);
  }
  const double length = box.Length(), width = box.Width(), area = length * width;
  // One or two components that hold many runs pass here, before the comparison of member lengths,
  // which would say little about so few members.
  if (gapRuns > 16 && count < 3 && width > 3 * length && meanDominance > 0.5) return true;
  if (gapRuns < 2 || (gapRuns < 6 && longest > 1.25 * shortest)) return false;
  if (length < 40) {
    // Small groups need more proof: 30 by 25 is an area of 750 and fails at any density, and below
    // a density of 0.75 the area must reach 3000 and the dominance 0.75.
    if (meanDensity < 0.75 && (meanDominance < 0.75 || area < 3000)) return false;
    if (area < 900) return false;
  }
  if (meanDominance < 0.5) return false;
  return meanDensity >= 0.75 || (gapRuns > 7 && (meanDominance >= 0.75 || width >= 2 * length));
}

std::vector<BarGroup> BarGrouping::Run(const std::vector<Component>& components,
                                       const GrayImage& image) {
  std::vector<BarGroup> groups = Collector(components, image.Size()).Collect();
  FitAndFilter(groups);
  for (const auto split : {SplitByRows, SplitAtGap}) {
    // Split-off groups are appended, so this loop reaches them too. Each split leaves both parts
    // smaller than the whole, so the inner loop ends.
    for (size_t i = 0; i < groups.size(); ++i) {
      while (split(groups, i)) continue;
    }
  }
  for (BarGroup& group : groups) KeepShortBars(group);
  FitAndFilter(groups);
  if (image.Data().size() > 1'500'000 && components.size() > 150) {
    std::erase_if(groups, [&](const BarGroup& group) { return !StandsOut(group, image); });
  }
  return groups;
}

bool BarTexture::IsBarTexture(const GrayImage& crop) {
  // Small holes would add edges of their own.
  const GrayImage filled = GrayImageOps::DarkNeighbourCounts(crop, 5);
  const auto isDark = [&](int x, int y) { return filled.GetPixel(x, y) == 0; };
  // One cell of margin on each side lets the second loop read all neighbours without range checks.
  Raster<uint8_t> edges(crop.Width() + 2, crop.Height() + 2);  // dark pixels beside light ones
  for (int y = 0; y < crop.Height(); ++y) {
    for (int x = 0; x < crop.Width(); ++x) {
      bool inside = true;
      for (int i = 0; i < 9; ++i) inside = inside && isDark(x + i % 3 - 1, y + i / 3 - 1);
      edges.Row(y + 1)[x + 1] = isDark(x, y) && !inside;
    }
  }

  // Starting at 1 keeps the division below defined for a crop without edges.
  int64_t all = 1, upright = 0, level = 0;
  for (int y = 1; y <= crop.Height(); ++y) {
    const uint8_t *above = edges.Row(y - 1), *row = edges.Row(y), *below = edges.Row(y + 1);
    for (int x = 1; x <= crop.Width(); ++x) {
      if (!row[x]) continue;
      ++all;
      // The way in which the edge goes on.
      const int vertical = above[x] + below[x], horizontal = row[x - 1] + row[x + 1];
      const int diagonal = std::max(above[x - 1] + below[x + 1], above[x + 1] + below[x - 1]);
      // Along a straight upright edge the pixels above and below are edges too, which makes 2
      // against 0. A tie counts for neither direction.
      upright += vertical > std::max(horizontal, diagonal);
      level += horizontal > std::max(vertical, diagonal);
    }
  }
  const double share = static_cast<double>(upright) / all;
  const auto dark = static_cast<double>(std::ranges::count(crop.Data(), 0));
  const double fill = dark / static_cast<double>(crop.Data().size());
  if (share > 0.7 && fill > 0.15) return true;
  if (share > 0.5 && fill > 0.15 && crop.Height() > 60) return true;
  // Here more dark pixels make up for fewer upright edges: a share of 0.45 and a fill of 0.65 add
  // up to 1.1 and pass.
  if (share + fill > 1.05 && crop.Height() > 12) return true;
  return level > 0.5 * all && fill > 0.7;
}

}  // namespace korvo::scanner
