#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/text.h"
#include "values/regex/anchor.h"
#include "values/regex/character_set.h"

// A pattern, read into a tree.
namespace korvo::values::regex {

// As callers pass them.
enum Option : int32_t {
  kIgnoreCase = 1,
  kMultiline = 2,
  kExplicitCapture = 4,
  kCompiled = 8,
  kSingleLine = 16,
  kIgnoreWhiteSpace = 32,
  kRightToLeft = 64,
  kEcmaScript = 256,
  kCultureInvariant = 512,
  kNonBacktracking = 1024,
};

struct Node;
using NodePtr = std::unique_ptr<Node>;

inline constexpr int kNoGroup = -1;
inline constexpr int kNoLimit = -1;

struct Node {
  enum class Kind {
    kSequence,  // of nothing: the empty text
    kAlternation,
    kSet,
    kAnchor,
    kRepeat,
    kCapture,  // into `group`; takes back the last capture of `balanced`
    kAtomic,
    kLook,
    kReference,   // to `group`
    kIfCaptured,  // `group`, then the first child, else the second
    kIfMatches,   // the first child is a positive look; then the second, else the third
  };

  Kind kind;
  std::vector<NodePtr> children;
  CharacterSet set;
  Anchor anchor{};
  int least = 0, most = kNoLimit;  // of a repeat
  bool isLazy = false;
  int group = kNoGroup, balanced = kNoGroup;
  bool isBehind = false, isNegative = false;  // of a look
  LetterCase letterCase;                      // of a reference
  bool takesUnset = false;                    // as empty: a reference to a group without capture
};

struct Syntax {
  NodePtr root;
  // By number, 0 being the whole match; named groups have the numbers behind the unnamed ones.
  std::map<int, Text> groupNames;
  // Whether callers see names: some group has one, or numbers are left out.
  bool hasNames = false;
};

// Throws ArgumentException with the place and reason where the pattern is none.
Syntax Parse(const Text& pattern, int32_t options, bool isTurkish);

// The text with its escapes replaced by what they stand for.
Text Unescape(const Text& text);

}  // namespace korvo::values::regex
