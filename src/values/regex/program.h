#pragma once

#include <string>
#include <vector>

#include "values/regex/syntax.h"

// A pattern as a list of instructions for the matcher.
namespace korvo::values::regex {

struct Instruction {
  enum class Op : uint8_t {
    kMatch,         // the end
    kUnit,          // takes the unit `a`
    kSet,           // takes one of set `a`
    kRun,           // takes `least` to `most` of set `a`, then goes on behind it
    kJump,          // to `a`
    kTry,           // goes on, and to `a` where that fails
    kAnchor,        // `a` is an Anchor
    kLoop,          // begins repeat `a`, whose kNextPass stands behind it
    kNextPass,      // another pass of repeat `a`, or goes to `b`
    kPass,          // begins a pass of repeat `a`
    kOpen,          // keeps the place in register `a`
    kClose,         // group `b` is what lies between there and here
    kBalance,       // the same, and group `c` loses its last capture
    kReference,     // takes what group `a` holds, folding letters if `b`; `c`: nothing where it is
                    // unset
    kIfCaptured,    // goes to `b` unless group `a` has a capture
    kFence,         // keeps the place, and how many ways back there are, in register `a` and behind
    kCut,           // forgets the ways back since fence `a`
    kCutAndReturn,  // and returns to its place
    kUndoAndFail,   // undoes everything since fence `a`, and fails
  };

  Op op;
  bool isBackward = false;  // takes the unit in front of the place, and moves there
  bool isLazy = false;
  int a = 0, b = 0, c = 0;
  int least = 0, most = kNoLimit;
};

struct Program {
  struct Repeat {
    int least, most;
    bool isLazy;
    int countRegister;  // followed by the place where the pass began
  };

  std::vector<Instruction> code;
  std::vector<CharacterSet> sets;
  std::vector<Repeat> repeats;
  int registers = 0;
  std::vector<int> groups;  // numbers; instructions count them from 0
  LetterCase letterCase;
  // The first kind of part that callers who must not wait do without; empty where there is none.
  std::string slowConstruct;
};

Program Compile(const Syntax& syntax, bool rightToLeft);

}  // namespace korvo::values::regex
