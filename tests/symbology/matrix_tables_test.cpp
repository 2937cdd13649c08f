/*
 * Checks the fixed figures and module layouts of four matrix symbologies by two means. Some
 * figures are compared with known values, and the rest are tied together by sums that a wrong
 * table entry would break, such as blocks times codewords against the symbol's total. The layout
 * tests put module indices into a set, so that an index used twice shows up as a smaller count.
 * Loops over whole tables add the version, size or pattern to the failure message, which tells
 * which entry is at fault.
 */
#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "common/errors.h"
#include "symbology/aztec_layout.h"
#include "symbology/aztec_tables.h"
#include "symbology/data_matrix_layout.h"
#include "symbology/pdf417_tables.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"

namespace korvo::symbology {
namespace {

TEST(QrTables, HoldTheStandardsFigures) {
  // The total ties a row together: version 5 at level 2 has 2 blocks of 15 + 18 and 2 of 16 + 18
  // codewords, and 66 + 68 is 134. Level 0 carries the most data and level 3 the least.
  const struct {
    int version, level, ec, blocks1, data1, blocks2, data2, total;
  } cases[] = {{1, 0, 7, 1, 19, 0, 0, 26},         {1, 3, 17, 1, 9, 0, 0, 26},
               {5, 2, 18, 2, 15, 2, 16, 134},      {13, 2, 24, 8, 20, 4, 21, 532},
               {40, 0, 30, 19, 118, 6, 119, 3706}, {40, 3, 30, 20, 15, 61, 16, 3706}};
  for (const auto& c : cases) {
    const QrBlockRecord blocks = QrBlockTable::Get(c.version, c.level);
    EXPECT_EQ(blocks.ecCodewordsPerBlock, c.ec) << c.version;
    EXPECT_EQ(blocks.group1Blocks, c.blocks1) << c.version;
    EXPECT_EQ(blocks.group1DataCodewords, c.data1) << c.version;
    EXPECT_EQ(blocks.group2Blocks, c.blocks2) << c.version;
    EXPECT_EQ(blocks.group2DataCodewords, c.data2) << c.version;
    EXPECT_EQ(blocks.DataCodewords() + blocks.EcCodewords(), c.total) << c.version;
  }
  // The copy into a vector lets the expectations compare and print the centres element by element.
  const auto centres = [](int version) {
    const auto span = QrVersionTable::AlignmentCentres(version);
    return std::vector<int>(span.begin(), span.end());
  };
  EXPECT_EQ(centres(1), std::vector<int>{});
  EXPECT_EQ(centres(2), (std::vector<int>{6, 18}));
  EXPECT_EQ(centres(7), (std::vector<int>{6, 22, 38}));
  // Just the first gap may differ from the others, as here with 28 and then 26. Version 39 has 20
  // and then 28.
  EXPECT_EQ(centres(32), (std::vector<int>{6, 34, 60, 86, 112, 138}));
  EXPECT_EQ(centres(39), (std::vector<int>{6, 26, 54, 82, 110, 138, 166}));
  EXPECT_EQ(centres(40), (std::vector<int>{6, 30, 58, 86, 114, 142, 170}));
  // The alphanumeric set has 45 characters with the colon last, hence 44. Small letters are not in
  // it and give -1 instead of an exception.
  EXPECT_EQ(QrVersionTable::AlphanumericValue(u':'), 44);
  EXPECT_EQ(QrVersionTable::AlphanumericValue(u'a'), -1);
  EXPECT_THROW(QrBlockTable::TotalCodewords(41), BarcodeException);
  EXPECT_THROW(QrBlockTable::Get(1, 4), BarcodeException);
}

TEST(QrTables, GiveFormatAndVersionInformation) {
  // The level is the table index, not the two bits that stand in the symbol: level 0 is written as
  // 01 and level 1 as 00. For level 1 with mask 0 the five data bits are therefore zero, and what
  // remains is the fixed XOR pattern itself.
  EXPECT_EQ(QrFormatInfo(0, 0), 0b111011111000100);
  EXPECT_EQ(QrFormatInfo(1, 0), 0b101010000010010);
  EXPECT_EQ(QrFormatInfo(3, 7), 0b000100000111011);
  // The upper six of the 18 bits are the version, 000111 for 7, and the lower twelve are its check
  // bits.
  EXPECT_EQ(QrVersionInfo(7), 0b000111110010010100);
  EXPECT_EQ(QrVersionInfo(40), 0b101000110001101001);
}

TEST(QrLayout, LeavesRoomForAllCodewords) {
  for (int version = 1; version <= QrVersionTable::kVersions; ++version) {
    const QrLayout& layout = QrLayout::Of(version);
    const int bits = 8 * QrBlockTable::TotalCodewords(version);
    // The two bounds allow 0 to 7 modules beyond the codewords. Eight or more would mean that a
    // function pattern is missing from the layout, and fewer than none that a codeword is cut off.
    EXPECT_GE(static_cast<int>(layout.dataOrder.size()), bits) << version;
    EXPECT_LT(static_cast<int>(layout.dataOrder.size()), bits + 8) << version;
  }
}

TEST(DataMatrixLayout, EveryModuleIsUsedOnce) {
  for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
    const DataMatrixLayout& layout = DataMatrixLayout::Of(size);
    ASSERT_EQ(layout.codewordModules.size(), 8u * (size.dataCodewords + size.ecCodewords))
        << size.rows << " x " << size.columns;
    // A set drops repeated indices, so equal counts prove that no module serves two bits and that
    // no dark corner module covers a data module.
    std::set<int> modules(layout.codewordModules.begin(), layout.codewordModules.end());
    modules.insert(layout.darkCornerModules.begin(), layout.darkCornerModules.end());
    EXPECT_EQ(modules.size(), layout.codewordModules.size() + layout.darkCornerModules.size());
  }
}

TEST(AztecLayout, EveryModuleHasOneUse) {
  // One counter covers both kinds of symbol: negative values are compact with that many layers,
  // positive ones full. Zero is neither and is skipped.
  for (int layers = -kMaxCompactLayers; layers <= kMaxFullLayers; ++layers) {
    if (layers == 0) continue;
    const bool compact = layers < 0;
    const AztecLayout& layout = AztecLayout::Of(compact, std::abs(layers));
    const size_t dataBits = AztecDataBits(compact, std::abs(layers));
    const size_t messageBits = AztecModeMessage::Of(compact).totalBits;
    ASSERT_EQ(layout.dataModules.size(), dataBits) << layers;
    ASSERT_EQ(layout.modeMessageModules.size(), messageBits) << layers;
    std::set<int> modules(layout.dataModules.begin(), layout.dataModules.end());
    modules.insert(layout.modeMessageModules.begin(), layout.modeMessageModules.end());
    EXPECT_EQ(modules.size(), dataBits + messageBits) << layers;
    // Dark modules are fixed, so one that also carried a data or mode message bit would spoil that
    // bit.
    for (const int module : layout.darkModules) EXPECT_EQ(modules.count(module), 0u) << layers;
    EXPECT_LT(*modules.rbegin(), layout.size * layout.size) << layers;
  }
  // A full symbol is 15 + 4 * layers wide, plus two for each pair of further grid lines. That
  // gives 31 for 4 layers, but 35 + 2 = 37 for 5. The second pair comes at 12 layers and the third
  // at 20.
  const std::pair<int, int> sizes[] = {{1, 19}, {4, 31}, {5, 37}, {12, 67}, {20, 101}, {32, 151}};
  for (const auto& [layers, size] : sizes) EXPECT_EQ(AztecLayout::Of(false, layers).size, size);
  // Compact symbols have no such lines and are 11 + 4 * layers wide.
  EXPECT_EQ(AztecLayout::Of(true, 1).size, 15);
  EXPECT_EQ(AztecLayout::Of(true, 4).size, 27);
}

// ISO/IEC 15438, clause 5.3.1: the widths of the bars tell the cluster.
TEST(Pdf417Tables, PatternsBelongToTheirClusters) {
  std::set<uint32_t> all;
  for (int table = 0; table < 3; ++table) {
    for (const uint32_t pattern : kPdf417Patterns[table]) {
      int modules = 0, bars = 0;
      for (int i = 0; i < 8; ++i) {
        const int width = ElementWidth(pattern, i);
        EXPECT_TRUE(width >= 1 && width <= 6) << std::hex << pattern;
        modules += width;
        // Even elements are bars and odd ones spaces. The bars count in turn as plus and minus, so
        // the sum is b1 - b2 + b3 - b4.
        if (i % 2 == 0) bars += i % 4 == 0 ? width : -width;
      }
      EXPECT_EQ(modules, kPdf417CodewordModules) << std::hex << pattern;
      // Adding 9 keeps the remainder from being negative: a sum of -6 gives 3, the cluster of
      // table 1. The three tables hold clusters 0, 3 and 6.
      EXPECT_EQ((bars + 9) % 9, 3 * table) << std::hex << pattern;
      all.insert(pattern);
    }
  }
  // The set spans the three tables, so a pattern that stands twice, even in different tables,
  // makes it too small.
  EXPECT_EQ(all.size(), 3u * kPdf417Codewords);
}

TEST(DataMatrixTables, CodewordsFillTheMappingMatrix) {
  for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
    // A region has a border one module wide on every side, which adds 2 to its rows and to its
    // columns.
    EXPECT_EQ(size.rows, size.verticalRegions * (size.regionRows + 2));
    EXPECT_EQ(size.columns, size.horizontalRegions * (size.regionColumns + 2));
    // The division drops modules that fill no codeword: a mapping matrix of 10 x 10 has 100
    // modules, which make 12 codewords and leave 4 over.
    EXPECT_EQ(size.MappingRows() * size.MappingColumns() / 8, size.dataCodewords + size.ecCodewords)
        << size.rows << " x " << size.columns;
    EXPECT_EQ(size.ecCodewords % size.blocks, 0) << size.rows;
  }
  // Rows come before columns in Find, and a size that is not in the table gives a null pointer.
  EXPECT_EQ(DataMatrixSizeTable::Find(16, 48)->dataCodewords, 49);
  EXPECT_EQ(DataMatrixSizeTable::Find(18, 8), nullptr);
}

}  // namespace
}  // namespace korvo::symbology
