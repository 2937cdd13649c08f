#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/geometry.h"
#include "common/numbers.h"

// Small lists that the readers pass around.
namespace korvo::scanner {

// A vector with the sums and ranges that run lengths are asked for. Ranges take their two indices
// in either order and include both. The extremes of an empty list throw IndexOutOfRangeException.
template <typename T>
class ExtList : public std::vector<T> {
 public:
  using std::vector<T>::vector;
  explicit ExtList(std::vector<T> values) : std::vector<T>(std::move(values)) {}

  T Sum() const { return Total(this->begin(), this->end()); }
  float Average() const { return this->empty() ? 0 : static_cast<float>(Sum()) / this->size(); }

  T SumRange(int i, int j) const {
    At(*this, i), At(*this, j);
    return Total(this->begin() + std::min(i, j), this->begin() + std::max(i, j) + 1);
  }

  // None when an index lies outside.
  std::optional<ExtList> SubList(int i, int j) const {
    if (std::min(i, j) < 0 || std::max(i, j) >= static_cast<int>(this->size())) return std::nullopt;
    return ExtList(this->begin() + std::min(i, j), this->begin() + std::max(i, j) + 1);
  }

  T Min() const {
    return std::min(std::numeric_limits<T>::max(), *std::min_element(First(), this->end()));
  }
  T Max() const { return std::max(kLowest, *std::max_element(First(), this->end())); }

  // The largest element up to `limit`; the smallest 32-bit integer when there is none.
  T MaxNotAbove(T limit) const {
    T best = kLowest;
    for (auto i = First(); i != this->end(); ++i) {
      if (*i <= limit) best = std::max(best, *i);
    }
    return best;
  }

  int CountOf(T value) const {
    return static_cast<int>(std::count(this->begin(), this->end(), value));
  }

 private:
  using Iterator = typename std::vector<T>::const_iterator;
  static constexpr T kLowest = static_cast<T>(std::numeric_limits<int32_t>::min());

  Iterator First() const {
    At(*this, 0);
    return this->begin();
  }

  static T Total(Iterator from, Iterator to) {
    std::conditional_t<std::is_integral_v<T>, int64_t, T> total = 0;
    for (; from != to; ++from) total += *from;
    return static_cast<T>(total);
  }
};

// Mostly run lengths in pixels, dark and light in turn.
using IntList = ExtList<int32_t>;
using FloatList = ExtList<float>;

class RunLengthListCollection : public std::vector<IntList> {
 public:
  bool ContainsSequence(const IntList& list) const {
    return std::find(begin(), end(), list) != end();
  }
};

using IntPairList = std::vector<Point>;

// By y alone; points of one row keep their order.
inline void SortByValue(IntPairList& points) {
  std::stable_sort(points.begin(), points.end(), [](Point a, Point b) { return a.y < b.y; });
}

// Items on a plane in buckets, for finding those near a point. `position` tells where an item is.
template <typename T>
class SpatialGrid {
 public:
  SpatialGrid(Size extent, std::function<Point(const T&)> position, float preferredCellSize = 16,
              int maxCells = 128)
      : position_(std::move(position)),
        x_(Divide(extent.width, preferredCellSize, maxCells)),
        y_(Divide(extent.height, preferredCellSize, maxCells)),
        cells_(static_cast<size_t>(x_.count) * y_.count) {}

  int Columns() const { return x_.count; }
  int Rows() const { return y_.count; }
  float CellWidth() const { return x_.size; }
  float CellHeight() const { return y_.size; }

  // Items outside the plane are dropped.
  void Add(T item) {
    const Point at = position_(item);
    const int column = ToInt(at.x / x_.size), row = ToInt(at.y / y_.size);
    if (column < 0 || column >= x_.count || row < 0 || row >= y_.count) return;
    Cell(column, row).push_back(std::move(item));
  }

  // Whatever shares a bucket with the square of `radius` around `point`, and a little more.
  std::vector<T> QueryNear(Point point, double radius) const {
    std::vector<T> found;
    const auto [left, right] = Range(x_, point.x, radius);
    const auto [top, bottom] = Range(y_, point.y, radius);
    for (int row = top; row <= bottom; ++row) {
      for (int column = left; column <= right; ++column) {
        const auto& cell = cells_[static_cast<size_t>(row) * x_.count + column];
        found.insert(found.end(), cell.begin(), cell.end());
      }
    }
    return found;
  }

 private:
  struct Axis {
    float size;
    int count;
  };

  static Axis Divide(int extent, float size, int maxCells) {
    if (extent >= size * maxCells) return {static_cast<float>(extent) / maxCells, maxCells};
    return {size, ToInt(std::max(extent, 0) / size) + 1};
  }
  static std::pair<int, int> Range(Axis axis, int at, double radius) {
    const double cell = ToInt(at / axis.size), reach = ToInt(radius / axis.size) + 1.0;
    return {ToInt(std::max(cell - reach, 0.0)), ToInt(std::min(cell + reach, axis.count - 1.0))};
  }
  std::vector<T>& Cell(int column, int row) {
    return cells_[static_cast<size_t>(row) * x_.count + column];
  }

  std::function<Point(const T&)> position_;
  Axis x_, y_;
  std::vector<std::vector<T>> cells_;
};

// A tree whose nodes own their children and know their parent.
template <typename T>
struct TreeNode {
  T value{};
  TreeNode* parent = nullptr;
  std::vector<std::unique_ptr<TreeNode>> children;

  TreeNode& Add(T child) {
    children.push_back(std::make_unique<TreeNode>(TreeNode{std::move(child), this, {}}));
    return *children.back();
  }
};

}  // namespace korvo::scanner
