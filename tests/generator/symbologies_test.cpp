/*
 * Builds the table of drawable symbologies anew from the generator's rows and the constants in the
 * public header, then looks for it in that header as one unbroken block. A changed row, order or
 * column width therefore fails the first test. The second holds the lookup to throwing for types
 * without a row.
 */
#include "generator/symbologies.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "common/errors.h"

namespace korvo::generator {
namespace {

std::string ReadHeader() {
  std::stringstream text;
  // The path is relative, so the tests must run from the directory that holds include.
  text << std::ifstream("include/korvo/korvo_barcode.h").rdbuf();
  return text.str();
}

// The constant of a type in the public header.
std::string ConstantOf(const std::string& header, int type) {
  // The leading equals sign and the trailing comma keep 1 from matching 10 or 21. The search back
  // starts at end - 1, because end is itself a space.
  const size_t end = header.find(" = " + std::to_string(type) + ",\n", header.find("enum {"));
  const size_t start = header.rfind(' ', end - 1) + 1;
  return header.substr(start, end - start);
}

std::string_view NameOf(CheckDigits check) {
  switch (check) {
    case CheckDigits::None:
      return "none";
    case CheckDigits::Asked:
      return "asked";
    case CheckDigits::Usual:
      return "usual";
    default:
      return "always";
  }
}

// Whoever changes a row finds here what the header says of it.
TEST(Symbologies, AreToldInThePublicHeader) {
  const std::string header = ReadHeader();
  std::string table;
  for (int type = 1; !NameOf(static_cast<BarCodeType>(type)).empty(); ++type) {
    const SymbologyType symbology = ToSymbologyFlag(static_cast<BarCodeType>(type));
    const auto row = std::ranges::find(AllSymbologies(), symbology, &Symbology::type);
    if (row == AllSymbologies().end()) continue;  // only read
    std::string line = "     " + ConstantOf(header, type);
    line.resize(36, ' ');
    line += row->DescribeData();
    line.resize(88, ' ');
    table += line + std::string(NameOf(row->check)) + "\n";
  }
  EXPECT_NE(header.find(table), std::string::npos) << "The header lacks:\n" << table;
}

TEST(Symbologies, AreRefusedWhereNobodyDrawsThem) {
  EXPECT_THROW(FindSymbology(SymbologyType::MicroQR), BarcodeException);
  EXPECT_THROW(FindSymbology(SymbologyType{0x240}), BarcodeException);  // two at once
}

}  // namespace
}  // namespace korvo::generator
