/*
 * Checks the keyed containers: SlotMap, which lists entries by their slots, and SortedIntMap,
 * which keeps keys in ascending order. In both, Add refuses a key that is present while Set
 * replaces its value.
 */
#include "extras/collections.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace korvo {
namespace {

using testing::ElementsAre;

TEST(SlotMap, KeepsTheOrderOfItsEntries) {
  IntObjectMap<Text> map;
  for (const int key : {5, 1, 9}) map.Add(key, u"value");
  EXPECT_TRUE(map.Remove(1));
  EXPECT_FALSE(map.Remove(1));
  map.Set(7, u"new");  // takes the free place
  map.Set(5, u"changed");
  map.Add(2, u"last");
  // 7 stands second because it took the slot that 1 had left; 2 found no free slot and went to the
  // end.
  EXPECT_THAT(map.GetKeys(), ElementsAre(5, 7, 9, 2));
  EXPECT_EQ(map.GetValueOrDefault(5), u"changed");
  EXPECT_EQ(map.GetValueOrDefault(1), u"");
  EXPECT_THROW(map.Add(9, u""), InvalidOperationException);
  EXPECT_EQ(map.Count(), 4u);

  int sum = 0;
  for (const auto& entry : map) sum += entry.key;
  EXPECT_EQ(sum, 23);
  auto walk = map.begin();
  // Even replacing the value of a present key makes running iterators invalid, and the next step
  // reports it.
  map.Set(5, u"");
  EXPECT_THROW(++walk, InvalidOperationException);
  map.Clear();
  EXPECT_EQ(map.begin(), map.end());
}

TEST(SlotMap, AnswersForAbsentKeys) {
  // Absent keys give the lowest number of the value type, or null for pointers.
  EXPECT_EQ(IntIntMap().GetValueOrDefault(1), std::numeric_limits<int32_t>::min());
  EXPECT_EQ(StringDoubleMap().GetValueOrDefault(u""), std::numeric_limits<double>::lowest());
  EXPECT_EQ(IntObjectMap<int*>().GetValueOrDefault(1), nullptr);
}

TEST(SlotMap, ComparesTextsWithOrWithoutCase) {
  StringSet exact, loose(StringSet::Letters::IgnoreCase);
  for (StringSet* map : {&exact, &loose}) {
    map->Set(u"Sans", 1);
    map->Set(u"SANS", 2);
  }
  EXPECT_EQ(exact.Count(), 2u);
  // The first spelling stays as the key, while the value is the last one set.
  EXPECT_THAT(loose.GetKeys(), ElementsAre(u"Sans"));
  EXPECT_EQ(loose.GetValueOrDefault(u"sANs"), 2);
}

TEST(SortedIntMap, IsReachedByKeyAndByPosition) {
  SortedIntMap<char> map;
  map.Add(30, 'c');
  map.Add(10, 'a');
  map.Set(20, 'x');
  map.Set(20, 'b');
  EXPECT_THROW(map.Add(10, 'a'), ArgumentException);
  EXPECT_EQ(map.GetKeyAt(1), 20);
  EXPECT_EQ(map.GetValueAt(1), 'b');
  EXPECT_EQ(map.FindEntry(30), 2);
  // An absent key gives the complement of the position where it would go: 25 belongs before 30, at
  // 2, so the result is ~2 = -3.
  EXPECT_EQ(map.FindEntry(25), ~2);
  EXPECT_THROW(map.GetKeyAt(3), ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace korvo
