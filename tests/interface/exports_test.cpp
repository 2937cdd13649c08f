#include <gtest/gtest.h>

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

TEST(Exports, AreTheListedNamesAndStandInTheHeader) {
  const auto listed = ListedNames(), exported = ExportedNames();
  ASSERT_FALSE(listed.empty());
  std::stringstream header;
  for (const char* file : {"include/korvo/korvo_barcode.h", "include/korvo/korvo_values.h"}) {
    header << std::ifstream(file).rdbuf();
  }

  EXPECT_EQ(exported, listed);
  for (const std::string& name : exported) {
    EXPECT_NE(header.str().find(" " + name + "("), std::string::npos) << name;
  }
}

}  // namespace
}  // namespace korvo
