#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>
#include <set>
#include <sstream>
#include <string>

namespace korvo {
namespace {

std::set<std::string> ListedNames() {
  std::ifstream file("tests/interface/exports.txt");
  std::set<std::string> names;
  for (std::string name; file >> name;) names.insert(name);
  return names;
}

std::set<std::string> ExportedNames() {
  FILE* nm = popen("nm -D --defined-only --format=posix " KORVO_LIBRARY, "r");
  std::set<std::string> names;
  char name[200];
  while (fscanf(nm, "%199s%*[^\n]", name) == 1) names.insert(name);
  pclose(nm);
  return names;
}

std::string FamilyOf(const std::string& name) { return name.substr(0, name.find('_')); }

TEST(Exports, AreTheListedNamesAndStandInTheHeader) {
  const auto listed = ListedNames(), exported = ExportedNames();
  ASSERT_EQ(listed.size(), 807U);
  std::stringstream header;
  for (const char* file : {"include/korvo/korvo_barcode.h", "include/korvo/korvo_values.h"}) {
    header << std::ifstream(file).rdbuf();
  }

  std::set<std::string> families;
  for (const std::string& name : exported) {
    families.insert(FamilyOf(name));
    EXPECT_TRUE(listed.contains(name)) << name << " is exported by accident";
    EXPECT_NE(header.str().find(" " + name + "("), std::string::npos) << name;
  }
  EXPECT_THAT(families, testing::IsSupersetOf({"Korvo", "BarcodeInfo", "BitArrayHelper", "Color",
                                               "Point", "PointF", "Size", "SizeF", "Rectangle",
                                               "RectangleF", "Stream", "CultureInfo", "TimeSpan",
                                               "DateTime", "TimeZone", "Encoding"}));
  // A family is there as a whole or not yet at all.
  for (const std::string& name : listed) {
    EXPECT_EQ(exported.contains(name), families.contains(FamilyOf(name))) << name;
  }
}

}  // namespace
}  // namespace korvo
