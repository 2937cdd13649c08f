#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <unordered_set>
#include <vector>

#include "values/regex/program.h"

namespace korvo::values::regex {

// UTF-16 units of the input.
struct Span {
  int start, length;
  int End() const { return start + length; }
};

// By the group's place in Program::groups: everything that it took, the last being what counts.
using Captures = std::vector<std::vector<Span>>;

// Finds a pattern in a text by trying one way after the other. Places to go back to stand on a
// stack of their own, so that no pattern can exhaust the thread's.
class Matcher {
 public:
  // `ticks` of 100 ns may pass in each search; -1 and below: any time.
  Matcher(const Program& program, TextView text, bool rightToLeft, int64_t ticks);

  // The first match from this place on. Throws InvalidOperationException where the time is over or
  // the search takes too much memory: it never says "nothing" because it gave up.
  std::optional<Captures> Find(int start);

 private:
  // How to go back: to another way, or by undoing what was done since.
  struct Entry {
    enum Kind { kTry, kShorterRun, kLongerRun, kRegister, kUncapture, kRecapture } kind;
    int a, b, c;
    bool IsWay() const { return kind <= kLongerRun; }
  };

  bool Run(int start);
  // Carries out one instruction; false where this way ends.
  bool Step(const Instruction& instruction);
  // Takes the latest other way; false where there is none.
  bool GoBack();
  bool TakeWay(Entry& entry);
  void Undo(const Entry& entry);
  void Cut(size_t height);

  bool CanTake(const Instruction& instruction) const;
  bool TakeUnit(const Instruction& instruction);
  bool TakeRun(const Instruction& instruction);
  bool TakeReference(const Instruction& instruction);
  bool Balance(const Instruction& instruction);
  bool NextPass(const Instruction& instruction);
  bool IsAt(Anchor anchor) const;

  void Push(Entry entry);
  void SetRegister(int index, int value);
  void Capture(int group, Span span);
  void Count();
  // Whether this place failed before; it is taken to fail from now on.
  bool HasFailed(int code);

  int End() const { return static_cast<int>(text_.size()); }
  static int Toward(const Instruction& instruction) { return instruction.isBackward ? -1 : 1; }

  const Program& program_;
  const TextView text_;
  const bool rightToLeft_;
  std::optional<std::chrono::steady_clock::time_point> deadline_;
  int searchStart_ = 0;

  int place_ = 0, code_ = 0;
  std::vector<int> registers_;
  Captures captures_;
  std::vector<Entry> ways_;

  int64_t steps_ = 0;
  struct Failure {
    int64_t place;
    int passes;
    bool operator==(const Failure&) const = default;
  };
  struct FailureHash {
    size_t operator()(const Failure& f) const {
      return (f.place * 31 + f.passes) * 0x9E3779B97F4A7C15;
    }
  };
  std::unordered_set<Failure, FailureHash> failures_;
  std::map<std::vector<int>, int> passes_;  // a number for every state of the repeats
};

}  // namespace korvo::values::regex
