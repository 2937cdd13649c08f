#pragma once

#include <optional>
#include <vector>

#include "values/regex/captures.h"
#include "values/regex/deadline.h"
#include "values/regex/forecast.h"
#include "values/regex/program.h"

namespace korvo::values::regex {

// Finds a pattern in a text by trying one way after the other. Places to go back to stand on a
// stack of their own, so that no pattern can exhaust the thread's.
class Matcher {
 public:
  Matcher(const Program& program, TextView text, bool rightToLeft, Deadline& deadline)
      : program_(program), text_(text), rightToLeft_(rightToLeft), deadline_(deadline) {}

  // The first match from this place on. Gives up after `mostSteps` or where the ways take too much
  // memory, and says so: it never says "nothing" because it gave up. A forecast, if there is one,
  // spares it places where no match can begin.
  std::optional<Captures> Find(int start, int64_t mostSteps, const Forecast* forecast);
  bool HasGivenUp() const { return hasGivenUp_; }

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

  void Push(Entry entry);
  void SetRegister(int index, int value);
  void Capture(int group, Span span);
  void Count();

  int End() const { return static_cast<int>(text_.size()); }
  static int Toward(const Instruction& instruction) { return instruction.isBackward ? -1 : 1; }

  const Program& program_;
  const TextView text_;
  const bool rightToLeft_;
  Deadline& deadline_;
  int64_t stepsLeft_ = 0;
  bool hasGivenUp_ = false;
  int searchStart_ = 0;

  int place_ = 0, code_ = 0;
  std::vector<int> registers_;
  Captures captures_;
  std::vector<Entry> ways_;
};

}  // namespace korvo::values::regex
