/*
 * Exercises three small containers on literal inputs: range arithmetic on a list, cell lookup in a
 * grid and parent links in a tree. The cases lean on reversed ranges, empty lists and points
 * outside the grid.
 */
#include "extras/scanner/collections.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

TEST(IntList, RangesTakeTheirEndsInEitherOrder) {
  const IntList runs{5, 6, 7, 8};
  EXPECT_EQ(runs.Sum(), 26);
  EXPECT_EQ(runs.Average(), 6.5f);
  EXPECT_EQ(runs.SumRange(3, 1), 21);
  EXPECT_EQ(runs.SumRange(2, 2), 7);
  EXPECT_THROW(runs.SumRange(0, 4), IndexOutOfRangeException);
  EXPECT_EQ(runs.SubList(3, 1), (IntList{6, 7, 8}));
  EXPECT_EQ(runs.SubList(-1, 2), std::nullopt);
}

TEST(IntList, ExtremesNeedAnElement) {
  const IntList empty, runs{5, 9, 6};
  EXPECT_EQ(runs.Min(), 5);
  EXPECT_EQ(runs.Max(), 9);
  EXPECT_EQ(runs.MaxNotAbove(6), 6);
  // No element is 4 or less, so the smallest int32_t stands for "no match"; an empty list throws
  // instead.
  EXPECT_EQ(runs.MaxNotAbove(4), std::numeric_limits<int32_t>::min());
  EXPECT_EQ(empty.Sum(), 0);
  EXPECT_EQ(empty.Average(), 0);
  EXPECT_THROW(empty.Min(), IndexOutOfRangeException);
  EXPECT_THROW(empty.Max(), IndexOutOfRangeException);
  EXPECT_THROW(empty.MaxNotAbove(3), IndexOutOfRangeException);
}

TEST(SpatialGrid, FindsNeighboursAndNothingOutside) {
  SpatialGrid<Point> grid({100, 4096}, [](const Point& p) { return p; });
  EXPECT_EQ(grid.Columns(), 7);
  EXPECT_EQ(grid.Rows(), 128);
  EXPECT_EQ(grid.CellHeight(), 32);
  for (const Point p :
       {Point{1, 1}, Point{30, 5}, Point{99, 4000}, Point{5000, 5}, Point{-40, 5}}) {
    grid.Add(p);
  }
  // (30, 5) lies about 30 away, yet a radius of 5 returns it: a query is coarser than its radius,
  // so exact distances are the caller's job.
  EXPECT_EQ(grid.QueryNear({0, 0}, 5), (std::vector<Point>{{1, 1}, {30, 5}}));
  EXPECT_EQ(grid.QueryNear({99, 4095}, 1e12).size(), 3u);
  EXPECT_TRUE(grid.QueryNear({50, 2000}, 5).empty());
}

TEST(TreeNode, ChildrenKnowTheirParent) {
  TreeNode<int> root{1, nullptr, {}};
  TreeNode<int>& child = root.Add(2);
  root.Add(3);
  // The second Add ran in between, so growing the children must not move earlier ones.
  EXPECT_EQ(child.parent, &root);
  EXPECT_EQ(root.children[1]->value, 3);
}

}  // namespace
}  // namespace korvo::scanner
