#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "symbology/element_patterns.h"

// GS1 DataBar (ISO/IEC 24724): what its characters mean, for writers and readers.
namespace korvo::symbology {

// The odd elements of a character, counted from 1 in its own reading order, share `oddModules`,
// the even ones the rest.
struct DataBarCharacterGroup {
  int firstValue;
  int oddModules;
  int widestOdd;            // the widest even element has 9 modules less this
  int oddCount, evenCount;  // ways that have a value, the first in rising order

  int WidestEven() const { return 9 - widestOdd; }
};

enum class DataBarHalf { Odd, Even };

// All characters of one kind.
struct DataBarCharacterSet {
  int elements, modules;
  std::span<const DataBarCharacterGroup> groups;
  DataBarHalf narrow;   // these elements include one of a single module
  DataBarHalf leading;  // these count higher in the value

  int EvenModules(const DataBarCharacterGroup& group) const { return modules - group.oddModules; }
};

inline constexpr int kMostDataBarElements = 14;
using DataBarWidths = std::array<int, kMostDataBarElements>;

inline constexpr DataBarCharacterGroup kDataBarOutsideGroups[] = {{0, 12, 8, 161, 1},
                                                                  {161, 10, 6, 80, 10},
                                                                  {961, 8, 4, 31, 34},
                                                                  {2015, 6, 3, 10, 70},
                                                                  {2715, 4, 1, 1, 126}};
inline constexpr DataBarCharacterGroup kDataBarInsideGroups[] = {
    {0, 5, 2, 4, 84}, {336, 7, 4, 20, 35}, {1036, 9, 6, 48, 10}, {1516, 11, 8, 81, 1}};
inline constexpr DataBarCharacterGroup kDataBarLimitedGroups[] = {
    {0, 17, 6, 6538, 28},        {183064, 13, 5, 875, 728},   {820064, 9, 3, 28, 6454},
    {1000776, 15, 5, 2415, 203}, {1491021, 11, 4, 203, 2408}, {1979845, 19, 8, 17094, 1},
    {1996939, 7, 1, 1, 16632}};
inline constexpr DataBarCharacterGroup kDataBarExpandedGroups[] = {{0, 12, 7, 87, 4},
                                                                   {348, 10, 5, 52, 20},
                                                                   {1388, 8, 4, 30, 52},
                                                                   {2948, 6, 3, 10, 104},
                                                                   {3988, 4, 1, 1, 204}};

inline constexpr DataBarCharacterSet kDataBarOutside{8, 16, kDataBarOutsideGroups,
                                                     DataBarHalf::Even, DataBarHalf::Odd};
inline constexpr DataBarCharacterSet kDataBarInside{8, 15, kDataBarInsideGroups, DataBarHalf::Odd,
                                                    DataBarHalf::Even};
inline constexpr DataBarCharacterSet kDataBarLimited{14, 26, kDataBarLimitedGroups,
                                                     DataBarHalf::Even, DataBarHalf::Odd};
inline constexpr DataBarCharacterSet kDataBarExpanded{8, 17, kDataBarExpandedGroups,
                                                      DataBarHalf::Odd, DataBarHalf::Odd};

// The value of a character by its widths in modules; -1 for what is none.
int CharacterValue(const DataBarCharacterSet& set, std::span<const int> widths);
// The opposite. Throws ArgumentOutOfRangeException for a value that the set does not have.
DataBarWidths DataBarElements(const DataBarCharacterSet& set, int value);

// The sum that check values are taken from: each element of a character times the next power of 3,
// which goes on from character to character; `place` is the character's, from 0.
int DataBarWeightedSum(const DataBarCharacterSet& set, std::span<const int> widths, int place,
                       int modulus);

// Omnidirectional: finder patterns by value, from the outside to the middle, space first.
inline constexpr Widths kDataBarFinders[] = {0x38211, 0x35511, 0x33711, 0x31911, 0x27411,
                                             0x25611, 0x23811, 0x15711, 0x13911};

// Expanded: the finders A1, B1 to F1, space first. The second form of each is its mirror image.
inline constexpr Widths kDataBarExpandedFinders[] = {0x18411, 0x36411, 0x34611,
                                                     0x32811, 0x26511, 0x22911};
// The finders of a symbol by their number, from two on; 0 is A1, 1 is A2, 2 is B1 and so on.
inline constexpr int kMostDataBarExpandedFinders = 11;
inline constexpr std::array<int8_t, kMostDataBarExpandedFinders> kDataBarExpandedSequences[] = {
    {0, 1},
    {0, 3, 2},
    {0, 5, 2, 7},
    {0, 9, 2, 7, 4},
    {0, 9, 2, 7, 6, 11},
    {0, 9, 2, 7, 8, 11, 10},
    {0, 1, 2, 3, 4, 5, 6, 7},
    {0, 1, 2, 3, 4, 5, 6, 9, 8},
    {0, 1, 2, 3, 4, 5, 6, 9, 10, 11},
    {0, 1, 2, 3, 4, 7, 6, 9, 8, 11, 10},
};

// Limited: check patterns by value, space first.
inline constexpr Widths kDataBarLimitedChecks[] = {
    0x11111111113311, 0x11111111123211, 0x11111111133111, 0x11111112113211, 0x11111112123111,
    0x11111113113111, 0x11111211113211, 0x11111211123111, 0x11111212113111, 0x11111311113111,
    0x11121111113211, 0x11121111123111, 0x11121112113111, 0x11121211113111, 0x11131111113111,
    0x12111111113211, 0x12111111123111, 0x12111112113111, 0x12111211113111, 0x12121111113111,
    0x13111111113111, 0x11111111212311, 0x11111111222211, 0x11111111232111, 0x11111112212211,
    0x11111112222111, 0x11111113212111, 0x11111211212211, 0x11111211222111, 0x11111212212111,
    0x11111311212111, 0x11121111212211, 0x11121111222111, 0x11121112212111, 0x11121211212111,
    0x11131111212111, 0x12111111212211, 0x12111111222111, 0x12111112212111, 0x12111211212111,
    0x12121111212111, 0x13111111212111, 0x11111111311311, 0x11111111321211, 0x11111112311211,
    0x11121111311211, 0x12111111311211, 0x11111121112311, 0x11111121122211, 0x11111121132111,
    0x11111122112211, 0x11121121112211, 0x11121121122111, 0x11121122112111, 0x11121221112111,
    0x11131121112111, 0x12111121112211, 0x12111121122111, 0x12121121112111, 0x11112111112311,
    0x11112111122211, 0x11112111132111, 0x11112112112211, 0x11112112122111, 0x11112211112211,
    0x12112111112211, 0x12112111122111, 0x12112112112111, 0x12112211112111, 0x12122111112111,
    0x13112111112111, 0x11211111112311, 0x11211111122211, 0x11211111132111, 0x11211112112211,
    0x11211112122111, 0x11211113112111, 0x11211211112211, 0x11211211122111, 0x11221111112211,
    0x21111111122211, 0x21111111132111, 0x21111112112211, 0x21111112122111, 0x21111113112111,
    0x21111211122111, 0x21111212112111, 0x21121111122111, 0x21111111221211,
};

// Added to the numbers of symbols that a two-dimensional component belongs to.
inline constexpr int64_t kLinkedDataBar = 10'000'000'000'000;
inline constexpr int64_t kLinkedDataBarLimited = 2'015'133'531'096;

}  // namespace korvo::symbology
