#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "common/errors.h"
#include "symbology/data_matrix_layout.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"

namespace korvo::symbology {
namespace {

TEST(QrTables, HoldTheStandardsFigures) {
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
  const auto centres = [](int version) {
    const auto span = QrVersionTable::AlignmentCentres(version);
    return std::vector<int>(span.begin(), span.end());
  };
  EXPECT_EQ(centres(1), std::vector<int>{});
  EXPECT_EQ(centres(2), (std::vector<int>{6, 18}));
  EXPECT_EQ(centres(7), (std::vector<int>{6, 22, 38}));
  EXPECT_EQ(centres(32), (std::vector<int>{6, 34, 60, 86, 112, 138}));
  EXPECT_EQ(centres(39), (std::vector<int>{6, 26, 54, 82, 110, 138, 166}));
  EXPECT_EQ(centres(40), (std::vector<int>{6, 30, 58, 86, 114, 142, 170}));
  EXPECT_EQ(QrVersionTable::AlphanumericValue(u':'), 44);
  EXPECT_EQ(QrVersionTable::AlphanumericValue(u'a'), -1);
  EXPECT_THROW(QrBlockTable::TotalCodewords(41), BarcodeException);
  EXPECT_THROW(QrBlockTable::Get(1, 4), BarcodeException);
}

TEST(QrTables, GiveFormatAndVersionInformation) {
  EXPECT_EQ(QrFormatInfo(0, 0), 0b111011111000100);
  EXPECT_EQ(QrFormatInfo(1, 0), 0b101010000010010);
  EXPECT_EQ(QrFormatInfo(3, 7), 0b000100000111011);
  EXPECT_EQ(QrVersionInfo(7), 0b000111110010010100);
  EXPECT_EQ(QrVersionInfo(40), 0b101000110001101001);
}

TEST(QrLayout, LeavesRoomForAllCodewords) {
  for (int version = 1; version <= QrVersionTable::kVersions; ++version) {
    const QrLayout& layout = QrLayout::Of(version);
    const int bits = 8 * QrBlockTable::TotalCodewords(version);
    EXPECT_GE(static_cast<int>(layout.dataOrder.size()), bits) << version;
    EXPECT_LT(static_cast<int>(layout.dataOrder.size()), bits + 8) << version;
  }
}

TEST(DataMatrixLayout, EveryModuleIsUsedOnce) {
  for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
    const DataMatrixLayout& layout = DataMatrixLayout::Of(size);
    ASSERT_EQ(layout.codewordModules.size(), 8u * (size.dataCodewords + size.ecCodewords))
        << size.rows << " x " << size.columns;
    std::set<int> modules(layout.codewordModules.begin(), layout.codewordModules.end());
    modules.insert(layout.darkCornerModules.begin(), layout.darkCornerModules.end());
    EXPECT_EQ(modules.size(), layout.codewordModules.size() + layout.darkCornerModules.size());
  }
}

TEST(DataMatrixTables, CodewordsFillTheMappingMatrix) {
  for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
    EXPECT_EQ(size.rows, size.verticalRegions * (size.regionRows + 2));
    EXPECT_EQ(size.columns, size.horizontalRegions * (size.regionColumns + 2));
    EXPECT_EQ(size.MappingRows() * size.MappingColumns() / 8, size.dataCodewords + size.ecCodewords)
        << size.rows << " x " << size.columns;
    EXPECT_EQ(size.ecCodewords % size.blocks, 0) << size.rows;
  }
  EXPECT_EQ(DataMatrixSizeTable::Find(16, 48)->dataCodewords, 49);
  EXPECT_EQ(DataMatrixSizeTable::Find(18, 8), nullptr);
}

}  // namespace
}  // namespace korvo::symbology
