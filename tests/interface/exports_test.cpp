/*
 * Keeps three things in step: the list in exports.txt, the declarations in the public headers and
 * the symbols that the built library really exports. The list is compared with the symbols in both
 * directions, then each entry is looked up in the headers and in its source file. The paths are
 * relative, so the test has to run from the project's root.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>

namespace korvo {
namespace {

// "shims/points.cpp: void Point_Offset(KorvoHandle point, int32_t dx, int32_t dy, char** error)"
struct Export {
  std::string file, declaration;
};

std::map<std::string, Export> ListedExports() {
  std::ifstream list("tests/interface/exports.txt");
  std::map<std::string, Export> exports;
  for (std::string line; std::getline(list, line);) {
    const size_t colon = line.find(": "), end = line.find('(');
    // The name starts behind the last space or asterisk before the parenthesis, so pointer results
    // work too: "void Point_Offset(" gives "Point_Offset".
    const size_t begin = line.find_last_of(" *", end) + 1;
    exports[line.substr(begin, end - begin)] = {line.substr(0, colon), line.substr(colon + 2)};
  }
  return exports;
}

std::string Read(const std::string& path) {
  std::stringstream text;
  // A file that cannot be opened gives an empty text, and the searches in it then fail.
  text << std::ifstream(path).rdbuf();
  return text.str();
}

std::set<std::string> ExportedNames() {
  FILE* nm = popen("nm -D --defined-only --format=posix " KORVO_LIBRARY, "r");
  std::set<std::string> names;
  char name[200];
  while (fscanf(nm, "%199s%*[^\n]", name) == 1) names.insert(name);
  pclose(nm);
  return names;
}

TEST(Exports, AreListedAndStandInTheHeader) {
  // Declarations that the header breaks into lines stand in one line of the list.
  std::stringstream words(Read("include/korvo/korvo_barcode.h") +
                          Read("include/korvo/korvo_values.h"));
  std::string header;
  // Joining the words with single spaces removes line breaks and indentation, so a wrapped
  // declaration can be found as one line.
  for (std::string word; words >> word;) header += word + " ";
  const auto listed = ListedExports();
  const auto exported = ExportedNames();
  for (const std::string& name : exported) {
    EXPECT_TRUE(listed.contains(name)) << name << " is exported: add its line to exports.txt.";
  }
  for (const auto& [name, entry] : listed) {
    EXPECT_TRUE(exported.contains(name)) << name << " is in exports.txt and not exported.";
    EXPECT_NE(header.find(entry.declaration + ";"), std::string::npos)
        << "No header declares " << entry.declaration;
    const std::string family = name.substr(0, name.find('_'));
    EXPECT_NE(Read("src/interface/" + entry.file).find(family), std::string::npos)
        << entry.file << " does not make " << name;
  }
}

}  // namespace
}  // namespace korvo
