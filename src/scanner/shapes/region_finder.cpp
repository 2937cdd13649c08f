#include "scanner/shapes/region_finder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/gray_filters.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/window_sums.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kRadius = 2;  // of the neighbourhood of a cell, in cells

// The mean of the neighbourhood of every cell.
template <typename T>
FloatImage Means(const Raster<T>& image) {
  FloatImage means(image.Width(), image.Height());
  WindowSums window(image, kRadius);
  for (int y = 0; y < image.Height(); ++y) {
    window.MoveToNextRow();
    float* row = means.Row(y);
    for (int x = 0; x < image.Width(); ++x) row[x] = window.Sums()[x] / window.Areas()[x];
  }
  return means;
}

// The neighbourhoods that touch a cell's own, in opposite pairs.
constexpr Point kPairs[4][2] = {
    {{-2 * kRadius, 0}, {2 * kRadius, 0}},
    {{kRadius + 1, -kRadius - 1}, {-kRadius - 1, kRadius + 1}},
    {{0, -2 * kRadius}, {0, 2 * kRadius}},
    {{-kRadius - 1, -kRadius - 1}, {kRadius + 1, kRadius + 1}},
};

Point ClampToImage(Point p, Size size) {
  return {std::clamp(p.x, 0, size.width - 1), std::clamp(p.y, 0, size.height - 1)};
}

// Makes cells lighter that have something on both sides of them, as the inside of a symbol has.
GrayImage SupportFilter(const GrayImage& image) {
  const FloatImage means = Means(image);
  GrayImage result(image.Width(), image.Height());
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const float own = means.Row(y)[x];
      float best = own, around = 0;
      for (const auto& pair : kPairs) {
        float sum = own;
        int count = 1;
        for (const Point offset : pair) {
          const Point p = ClampToImage({x + offset.x, y + offset.y}, image.Size());
          around += means.Row(p.y)[p.x];
          if (around <= own / 2) continue;
          sum += around;
          ++count;
        }
        best = std::max(best, sum / static_cast<float>(count));
      }
      result.Row(y)[x] = static_cast<uint8_t>(std::min(best, 255.0f));
    }
  }
  return result;
}

// Leaves only cells whose contrast stands out.
void StrengthMask(DirectionMapSet& maps) {
  const GrayImage stretched = GrayImageOps::StretchFloat(maps.strength, 1024, 0.03f);
  maps.mask =
      GrayFilters::AdaptiveThreshold(GrayImageOps::BoxMean(SupportFilter(stretched), kRadius), 3);
  for (FloatImage& map : maps.maps) {
    for (size_t i = 0; i < map.Data().size(); ++i) {
      if (maps.mask.Data()[i] == 0) map.Data()[i] = 0;
    }
  }
}

// One pixel for each cell, from another place in it each row and column: regular bars must not
// hide between the samples.
GrayImage SampleCells(const GrayImage& image, Size cells) {
  constexpr int kCell = DirectionMapSet::kCellSize;
  GrayImage result(cells.width, cells.height);
  for (int y = 0; y < cells.height; ++y) {
    for (int x = 0; x < cells.width; ++x) {
      result.Row(y)[x] = image.GetPixel(x * kCell + 2 * y % kCell, y * kCell + 2 * x % kCell);
    }
  }
  return result;
}

// How much speaks for each direction in and around a cell.
struct Vote {
  Directions directions{};
  float iso = 0;        // what speaks for all of them
  float coherence = 0;  // how clear the choice is
};

// The clearest of the votes of a cell together with its neighbours on two opposite sides.
Vote BestNeighbourPair(const std::array<FloatImage, 4>& means, Point cell) {
  const auto meansAt = [&](Point p) {
    return Directions{means[0].Row(p.y)[p.x], means[1].Row(p.y)[p.x], means[2].Row(p.y)[p.x],
                      means[3].Row(p.y)[p.x]};
  };
  const auto total = [](const Directions& v) { return v[0] + v[1] + v[2] + v[3]; };
  const Directions own = meansAt(cell);
  Vote vote;
  float best = 0;
  for (const auto& pair : kPairs) {
    Directions sum = own;
    float count = 1;
    for (const Point offset : pair) {
      const Directions beside =
          meansAt(ClampToImage({cell.x + offset.x, cell.y + offset.y}, means[0].Size()));
      if (!(total(beside) >= 0.9f * total(own))) continue;
      for (int k = 0; k < 4; ++k) sum[k] += beside[k];
      ++count;
    }
    const auto [least, most] = std::ranges::minmax(sum);
    if (!((most - least) / count > best)) continue;
    best = (most - least) / count;
    vote.iso = least / count;
    for (int k = 0; k < 4; ++k) vote.directions[k] = (sum[k] - least) / count;
  }
  const auto strongest = std::ranges::max_element(vote.directions);
  const int k = static_cast<int>(strongest - vote.directions.begin());
  const float beside = std::max(vote.directions[k ^ 1], vote.directions[k ^ 3]);
  vote.coherence = *strongest <= 3 * beside ? *strongest + beside : *strongest;
  return vote;
}

// Cells of like direction that hang together.
struct GrownRegion {
  std::vector<Point> points;
  Vote sum;
  int dominant = 0;

  OrientedBox box;      // in cells
  Rectangle cellRect;   // upright
  float voteRange = 0;  // between the strongest and the weakest direction
  float otherSum = 0;   // of the others
  double darkFraction = 0;
  bool isStrip = false;

  float Count() const { return static_cast<float>(points.size()); }
  double Along() const { return box.Length(); }
  double Across() const { return box.Width(); }
  // The region as it goes to the caller.
  RegionRecord ToRecord(int scale, Size image) const;
};

class Search {
 public:
  // `cells` holds one pixel of the image for each cell of the maps.
  Search(DirectionMapSet& maps, GrayImage cells, int scale, Size image);

  std::vector<RegionRecord> Run();

 private:
  void BuildExclusion();
  std::vector<Point> SeedsByCoherence() const;
  Vote& VoteAt(Point p) { return votes_[static_cast<size_t>(p.y) * size_.width + p.x]; }

  GrownRegion Grow(Point seed);
  bool CanGrow(const GrownRegion& region, Point p);
  void AddCell(GrownRegion& region, Point p);
  void Measure(GrownRegion& region) const;
  void MeasureDarkFraction(GrownRegion& region) const;
  bool Accept(GrownRegion& region) const;

  Size size_;  // in cells
  std::vector<Vote> votes_;
  GrayImage exclusion_;  // 0 where a cell is free
  GrayImage cells_;
  int scale_;
  Size image_;
};

Search::Search(DirectionMapSet& maps, GrayImage cells, int scale, Size image)
    : size_(maps.mask.Size()),
      votes_(maps.mask.Data().size()),
      cells_(std::move(cells)),
      scale_(scale),
      image_(image) {
  std::array<FloatImage, 4> means;
  std::ranges::transform(maps.maps, means.begin(), Means<float>);
  for (int y = 0; y < size_.height; ++y) {
    for (int x = 0; x < size_.width; ++x) {
      if (maps.mask.Row(y)[x] != 0) VoteAt({x, y}) = BestNeighbourPair(means, {x, y});
    }
  }
  BuildExclusion();
}

// Leaves out cells without a clear direction, unless a small image shows little but one.
void Search::BuildExclusion() {
  Directions sums{};
  FloatImage coherence(size_.width, size_.height);
  for (size_t i = 0; i < votes_.size(); ++i) {
    for (int k = 0; k < 4; ++k) sums[k] += votes_[i].directions[k];
    coherence.Data()[i] = votes_[i].coherence;
  }
  const float most = *std::ranges::max_element(sums);
  const float others = sums[0] + sums[1] + sums[2] + sums[3] - most;
  if (votes_.size() < 40000 && most > 5 * (others + 1)) {
    exclusion_ = GrayImage(size_.width, size_.height, 0);
    return;
  }
  exclusion_ = GrayFilters::BinarizeOtsu(
      GrayImageOps::BoxMean(GrayImageOps::StretchFloat(coherence, 1024, 0.15f), kRadius));
  for (uint8_t& value : exclusion_.Data()) value = 255 - value;
}

// The free cells, the clearest first, in a hundred steps.
std::vector<Point> Search::SeedsByCoherence() const {
  constexpr int kLevels = 100;
  const auto [least, most] = std::ranges::minmax(votes_, {}, &Vote::coherence);
  const float step = (most.coherence - least.coherence) / (kLevels - 1);
  std::array<std::vector<Point>, kLevels> levels;
  for (int y = 0; y < size_.height; ++y) {
    for (int x = 0; x < size_.width; ++x) {
      if (exclusion_.Row(y)[x] != 0) continue;
      const float coherence = votes_[static_cast<size_t>(y) * size_.width + x].coherence;
      const double level = step > 0 ? std::nearbyint((coherence - least.coherence) / step) : 0;
      levels[kLevels - 1 - std::clamp(ToInt(level), 0, kLevels - 1)].push_back({x, y});
    }
  }
  std::vector<Point> seeds;
  for (const auto& level : levels) seeds.insert(seeds.end(), level.begin(), level.end());
  return seeds;
}

GrownRegion Search::Grow(Point seed) {
  GrownRegion region;
  AddCell(region, seed);
  // The second round asks again for cells refused while the region was small.
  for (int round = 0; round < 2; ++round) {
    for (size_t i = 0; i < region.points.size(); ++i) {
      const Point p = region.points[i];
      for (int k = 0; k < 9; ++k) {
        const Point next{p.x + k % 3 - 1, p.y + k / 3 - 1};
        if (CanGrow(region, next)) AddCell(region, next);
      }
    }
  }
  return region;
}

bool Search::CanGrow(const GrownRegion& region, Point p) {
  if (!exclusion_.Contains(p) || exclusion_.Row(p.y)[p.x] != 0) return false;
  const auto isNear = [&](float value, float sum) {
    const auto [small, big] = std::minmax({value, sum / region.Count()});
    return big <= 1.9f * small;
  };
  const Vote& vote = VoteAt(p);
  return isNear(vote.directions[region.dominant], region.sum.directions[region.dominant]) &&
         isNear(vote.coherence, region.sum.coherence);
}

void Search::AddCell(GrownRegion& region, Point p) {
  region.points.push_back(p);
  exclusion_.Row(p.y)[p.x] = 255;
  const Vote& vote = VoteAt(p);
  Directions& sums = region.sum.directions;
  for (int k = 0; k < 4; ++k) sums[k] += vote.directions[k];
  region.sum.iso += vote.iso;
  region.sum.coherence += vote.coherence;
  region.dominant = static_cast<int>(std::ranges::max_element(sums) - sums.begin());
}

void Search::Measure(GrownRegion& region) const {
  const Directions& sums = region.sum.directions;
  const auto [least, most] = std::ranges::minmax(sums);
  region.voteRange = most - least;
  region.otherSum = sums[1] + sums[2] + sums[3] - most;
  region.box = OrientedBox::Fit(region.points, DirectionMaps::DominantAngle(sums));
  region.cellRect = {region.points[0].x, region.points[0].y, 1, 1};
  for (const Point p : region.points) region.cellRect = Union(region.cellRect, {p.x, p.y, 1, 1});
}

void Search::MeasureDarkFraction(GrownRegion& region) const {
  const Rectangle& rect = region.cellRect;
  const GrayImage crop = GrayFilters::BinarizeOtsu(GrayImageOps::Crop(cells_, rect));
  const auto dark = std::ranges::count_if(
      region.points, [&](Point p) { return crop.Row(p.y - rect.y)[p.x - rect.x] == 0; });
  region.darkFraction = static_cast<double>(dark) / region.Count();
}

// The limits were found on many pages; what they have in common is that a symbol has one clear
// direction, fills its box, is rarely narrow and holds enough dark.
bool Search::Accept(GrownRegion& region) const {
  const int cell = DirectionMapSet::kCellSize * scale_;
  const double count = region.Count(), area = count * cell * cell;
  const double along = region.Along(), across = region.Across(), box = along * across;
  const double iso = region.sum.iso, coherence = region.sum.coherence;
  if (std::isnan(region.box.angle) || area < 1500) return false;
  if (iso > coherence / 3 && !(region.voteRange >= 4 * region.otherSum && across >= 2.5 * along)) {
    return false;
  }
  if (iso > coherence * 0.5) return false;
  if (box > 4 * count || (box > 2 * count && iso > coherence / 6)) return false;
  if (across < 0.25 * along && cell * across < 60) return false;
  if (across < along / 5 && iso > coherence / 10) return false;

  MeasureDarkFraction(region);
  const double dark = region.darkFraction;
  const double share = area / (static_cast<double>(image_.width) * image_.height);
  if (dark < 0.23 && across <= 1.5 * along && !(area < 20000 && share > 0.4) &&
      !(iso < coherence / 15 && dark > 0.1)) {
    return false;
  }
  return dark >= 0.1 || across >= 2.5 * along;
}

// Drops regions much weaker than the strongest, and marks narrow dark ones as strips.
void FilterRegions(std::vector<GrownRegion>& regions) {
  const auto strength = [](const GrownRegion& region) { return region.voteRange / region.Count(); };
  const auto size = [](const GrownRegion& region) {
    return static_cast<double>(region.cellRect.width) * region.cellRect.height;
  };
  float strongest = 0;
  for (const GrownRegion& region : regions) strongest = std::max(strongest, strength(region));
  double largestStrip = 0;
  std::erase_if(regions, [&](GrownRegion& region) {
    const float iso = region.sum.iso, coherence = region.sum.coherence;
    const float times = strongest / strength(region);
    if (iso < coherence / 12 && region.Across() < 0.5 * region.Along() &&
        region.darkFraction >= 0.4 && times > 3) {
      region.isStrip = times <= 8;
      if (region.isStrip) largestStrip = std::max(largestStrip, size(region));
      return !region.isStrip;
    }
    return times > 4 || (times > 3 && iso > coherence / 8);
  });
  std::erase_if(regions, [&](const GrownRegion& region) {
    return region.isStrip && largestStrip >= 4 * size(region);
  });
}

RegionRecord GrownRegion::ToRecord(int scale, Size image) const {
  const int cell = DirectionMapSet::kCellSize * scale;
  int left = cellRect.x * cell, right = cellRect.Right() * cell;
  int top = cellRect.y * cell, bottom = cellRect.Bottom() * cell;
  // The outermost bars lie at the edge of their cells or beyond.
  const double angle = box.angle;
  const bool isDiagonal = Geometry::AngleDifference(angle, kPi / 4) < kPi / 8 ||
                          Geometry::AngleDifference(angle, -kPi / 4) < kPi / 8;
  const bool isLying = Geometry::AngleDifference(angle, 0) < kPi / 4;
  if (!isStrip && (isDiagonal || Across() >= 0.5 * Along())) {
    const int margin = 2 * cell;
    if (isDiagonal || isLying) top -= margin, bottom += margin;
    if (isDiagonal || !isLying) left -= margin, right += margin;
  }
  return {static_cast<float>(angle), scale, isStrip,
          Intersection(Rectangle{left, top, right - left, bottom - top},
                       Rectangle{0, 0, image.width, image.height})};
}

double Area(const Rectangle& r) { return static_cast<double>(r.width) * r.height; }

// Unites records of like angle that fill the rectangle around them, the largest first.
std::vector<RegionRecord> Merge(std::vector<RegionRecord> records) {
  std::ranges::stable_sort(records, std::greater<>(),
                           [](const RegionRecord& record) { return Area(record.rectangle); });
  std::vector<RegionRecord> merged;
  std::vector<bool> consumed(records.size());
  for (size_t i = 0; i < records.size(); ++i) {
    if (consumed[i]) continue;
    RegionRecord record = records[i];
    for (size_t j = i + 1; j < records.size() && !record.isStrip; ++j) {
      if (consumed[j]) continue;
      const RegionRecord& other = records[j];
      const Rectangle both = Union(record.rectangle, other.rectangle);
      if (Area(both) > 1.2 * (Area(record.rectangle) + Area(other.rectangle)) ||
          Geometry::AngleDifference(record.angle, other.angle) >= kPi / 8) {
        continue;
      }
      record.rectangle = both;
      consumed[j] = true;
    }
    merged.push_back(record);
  }
  return merged;
}

std::vector<RegionRecord> Search::Run() {
  std::vector<GrownRegion> regions;
  for (const Point seed : SeedsByCoherence()) {
    if (exclusion_.Row(seed.y)[seed.x] != 0) continue;
    GrownRegion region = Grow(seed);
    Measure(region);
    if (Accept(region)) regions.push_back(std::move(region));
  }
  FilterRegions(regions);
  std::vector<RegionRecord> records;
  for (const GrownRegion& region : regions) records.push_back(region.ToRecord(scale_, image_));
  records = Merge(std::move(records));
  // A small image that is mostly symbol is better read whole.
  const Rectangle whole{0, 0, image_.width, image_.height};
  for (RegionRecord& record : records) {
    if (Area(whole) <= 1'500'000 && Area(record.rectangle) >= 0.65 * Area(whole)) {
      record.rectangle = whole;
    }
  }
  return records;
}

}  // namespace

RegionFinder::RegionFinder(const GrayImage& image) {
  if (image.IsEmpty()) return;
  const int scale = std::min(image.Width(), image.Height()) > 100 ? 2 : 1;
  const GrayImage searched = GrayImageOps::Subsample(image, scale);
  DirectionMapSet maps = DirectionMaps::Compute(searched);
  StrengthMask(maps);
  records_ = Search(maps, SampleCells(searched, maps.mask.Size()), scale, image.Size()).Run();
}

}  // namespace korvo::scanner
