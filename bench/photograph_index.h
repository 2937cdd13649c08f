#pragma once

#include <string>
#include <vector>

// Folders of pictures whose index.json tells what each says.
namespace korvo::bench {

struct Photograph {
  std::string file, symbology;
  std::vector<std::string> texts;
};

struct Score {
  int read = 0, wrong = 0;
  double milliseconds = 0;
};

// The index is a list of objects of strings, and lists of strings. Pictures without a symbology are
// grouped by the first word of their file's name.
std::vector<Photograph> ReadIndex(const std::string& folder);

// Without brackets, line ends and separators, in which readers differ.
std::string Plain(std::string text);

// A text is wrong where nobody wrote it and one of those that somebody wrote is missing.
Score Judge(const std::vector<std::string>& texts, const Photograph& photograph);

}  // namespace korvo::bench
