#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/vectors.h"

// Where results lie, seen along their bars: the corners go round from where a symbol begins, so
// that the first and the second stand at one end of its bars, the first and the last on one side.
namespace korvo::scanner {

// All readers tell four corners; a result without them is never compared by its place.
inline bool HasArea(const DecodeResult& result) { return result.points.size() == 4; }

// Of all corners.
PointD MiddleOf(const DecodeResult& result);
// Across the bars, and along them.
double WidthOf(const DecodeResult& result);
double HeightOf(const DecodeResult& result);

// Whether the middle of one result lies in the other: symbols side by side may touch.
bool AreInOnePlace(const DecodeResult& a, const DecodeResult& b);
// Whether `a` is a reading of only some of the bars that `b` reads.
inline bool ReadsPartOf(const DecodeResult& a, const DecodeResult& b) {
  return WidthOf(a) < 0.8 * WidthOf(b);
}

// Finds the results near a place of a page that is full of them. They go by their indexes.
class ResultMap {
 public:
  ResultMap() = default;
  explicit ResultMap(const DecodeResultList& results);

  void Add(const DecodeResult& result, size_t index);
  // Those that may touch the box, the first ones first.
  std::vector<size_t> Near(const Rectangle& box) const;
  // Those that may come this near to the result, itself among them.
  std::vector<size_t> Near(const DecodeResult& result, int distance) const;

 private:
  struct Entry {
    size_t index;
    Point first;  // of the cells that it touches
  };
  std::unordered_map<int64_t, std::vector<Entry>> cells_;
};

enum class Stays { Both, First, Second };

// Leaves what `settle` says of every two results that are both still there and, if at all, so many
// pixels apart.
template <typename Settle>
void SettlePairs(DecodeResultList& results, int distance, Settle&& settle) {
  const ResultMap map(results);
  std::vector<bool> lost(results.size());
  for (size_t i = 0; i < results.size(); ++i) {
    if (lost[i]) continue;
    for (const size_t j : map.Near(results[i], distance)) {
      if (j <= i || lost[i] || lost[j]) continue;
      const Stays stays = settle(results[i], results[j]);
      if (stays != Stays::Both) lost[stays == Stays::First ? j : i] = true;
    }
  }
  size_t index = 0;
  std::erase_if(results, [&](const DecodeResult&) { return lost[index++]; });
}

}  // namespace korvo::scanner
