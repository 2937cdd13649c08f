/*
 * Runs a compiled program against a text by trying ways and going back. Find tries one start after
 * another, skipping those that a forecast or the first instruction rules out, and Run executes the
 * program from there. Every change to registers and captures leaves an entry on the stack `ways_`,
 * among the ways still to be tried, so that GoBack restores the state while it unwinds to the
 * latest way. Steps and the size of the stack are limited; beyond that the search gives up and
 * sets `hasGivenUp_`.
 */
#include "values/regex/matcher.h"

#include <algorithm>

#include "common/limits.h"

namespace korvo::values::regex {
namespace {

using Op = Instruction::Op;

// The least that the first instruction of every way takes tells where no match can begin.
const Instruction* FirstTaken(const Program& program) {
  // kOpen merely notes a place, so what follows it is still the first to take anything. The search
  // for it ends, as the code closes with kMatch. A run that may be empty proves nothing and is not
  // returned.
  const Instruction* first = program.code.data();
  while (first->op == Op::kOpen) ++first;
  const bool takes = first->op == Op::kUnit || first->op == Op::kSet ||
                     (first->op == Op::kRun && first->least > 0);
  return takes ? first : nullptr;
}

}  // namespace

// Returns nothing both when there is no match and when the search gave up; `hasGivenUp_` tells the
// two apart.
std::optional<Captures> Matcher::Find(int start, int64_t mostSteps, const Forecast* forecast) {
  searchStart_ = start;
  stepsLeft_ = mostSteps;
  hasGivenUp_ = false;
  const Instruction* first = FirstTaken(program_);
  const int step = rightToLeft_ ? -1 : 1;
  for (int place = start; place >= 0 && place <= End() && !hasGivenUp_; place += step) {
    if (forecast) {
      const auto next = forecast->NextStart(place);
      if (!next) break;
      place = *next;
    }
    place_ = place;
    if (first && !CanTake(*first)) {
      // Skipped starts count as steps, too, so that a long text without a candidate still meets
      // the limit and the deadline.
      Count();
      continue;
    }
    if (!Run(place)) continue;
    captures_[0].push_back({std::min(place, place_), std::abs(place_ - place)});
    return std::move(captures_);
  }
  return std::nullopt;
}

bool Matcher::Run(int start) {
  place_ = start;
  code_ = 0;
  registers_.assign(program_.registers, -1);
  captures_.assign(program_.groups.size(), {});
  ways_.clear();
  for (;;) {
    const Instruction& instruction = program_.code[code_];
    if (instruction.op == Op::kMatch) return true;
    Count();
    // Advanced before the step, so that jumps can simply overwrite it and a way pushed by a run
    // points behind that run.
    ++code_;
    if ((!Step(instruction) && !GoBack()) || hasGivenUp_) return false;
  }
}

void Matcher::Count() {
  deadline_.Check();
  hasGivenUp_ |= --stepsLeft_ < 0;
}

bool Matcher::Step(const Instruction& instruction) {
  const int a = instruction.a;
  switch (instruction.op) {
    case Op::kMatch:
      return true;
    case Op::kUnit:
    case Op::kSet:
      return TakeUnit(instruction);
    case Op::kRun:
      return TakeRun(instruction);
    case Op::kJump:
      code_ = a;
      return true;
    case Op::kTry:
      // Goes on with the next instruction; `a` is taken only if that way fails.
      Push({Entry::kTry, a, place_, 0});
      return true;
    case Op::kAnchor:
      return static_cast<Anchor>(a) == Anchor::kLastMatch
                 ? place_ == searchStart_
                 : IsAt(static_cast<Anchor>(a), text_, place_);
    case Op::kLoop: {
      const int count = program_.repeats[a].countRegister;
      SetRegister(count, 0);
      // No place is -1, so the first pass is not mistaken for one that follows an empty pass.
      SetRegister(count + 1, -1);
      return true;
    }
    case Op::kNextPass:
      return NextPass(instruction);
    case Op::kPass: {
      const int count = program_.repeats[a].countRegister;
      SetRegister(count, registers_[count] + 1);
      SetRegister(count + 1, place_);
      return true;
    }
    case Op::kOpen:
      SetRegister(a, place_);
      return true;
    case Op::kClose:
      // Matching backward, the group opens at its right end, so either place may be the smaller.
      Capture(instruction.b, {std::min(registers_[a], place_), std::abs(place_ - registers_[a])});
      return true;
    case Op::kBalance:
      return Balance(instruction);
    case Op::kReference:
      return TakeReference(instruction);
    case Op::kIfCaptured:
      if (captures_[a].empty()) code_ = instruction.b;
      return true;
    case Op::kFence:
      SetRegister(a + 1, place_);
      SetRegister(a, 0);
      // Set directly, after both registers have pushed their old values: the height then lies
      // above those entries, and undoing down to it leaves the fence itself intact.
      registers_[a] = static_cast<int>(ways_.size());
      return true;
    case Op::kCut:
      Cut(registers_[a]);
      return true;
    case Op::kCutAndReturn:
      // A look takes nothing, so the place goes back to the fence, while captures made inside
      // stay.
      place_ = registers_[a + 1];
      Cut(registers_[a]);
      return true;
    case Op::kUndoAndFail:
      // Also drops the kTry pushed behind the fence, so that the failure leads to a way older than
      // the look.
      for (const size_t height = registers_[a]; ways_.size() > height; ways_.pop_back()) {
        Undo(ways_.back());
      }
      return false;
  }
  return false;
}

bool Matcher::CanTake(const Instruction& instruction) const {
  // Places lie between units: forward, the next unit is at `place_`, backward it is the one
  // before. At place 0 a backward step finds index -1 and fails.
  const int index = instruction.isBackward ? place_ - 1 : place_;
  if (index < 0 || index >= End()) return false;
  const char16_t unit = text_[index];
  return instruction.op == Op::kUnit ? unit == instruction.a
                                     : program_.sets[instruction.a].Contains(unit);
}

bool Matcher::TakeUnit(const Instruction& instruction) {
  if (!CanTake(instruction)) return false;
  place_ += Toward(instruction);
  return true;
}

bool Matcher::TakeRun(const Instruction& instruction) {
  const int most = instruction.most == kNoLimit ? INT32_MAX : instruction.most;
  const int wanted = instruction.isLazy ? instruction.least : most;
  int taken = 0;
  for (; taken < wanted && CanTake(instruction); ++taken) {
    place_ += Toward(instruction);
    Count();
  }
  if (taken < instruction.least) return false;
  if (instruction.isLazy) {
    // One entry stands for all other lengths of the run. a{2,4} on "aaaaa" takes 2 if lazy and may
    // add 2; otherwise it takes 4 and may give back 2.
    if (most > taken) Push({Entry::kLongerRun, code_, place_, most - taken});
  } else if (taken > instruction.least) {
    Push({Entry::kShorterRun, code_, place_, taken - instruction.least});
  }
  return true;
}

bool Matcher::TakeReference(const Instruction& instruction) {
  const auto& captures = captures_[instruction.a];
  // `c` says whether a reference to a group without a capture matches, taking nothing.
  if (captures.empty()) return instruction.c;
  const Span span = captures.back();
  const int start = instruction.isBackward ? place_ - span.length : place_;
  if (start < 0 || start + span.length > End()) return false;
  const TextView wanted = text_.substr(span.start, span.length);
  const TextView found = text_.substr(start, span.length);
  const LetterCase& letters = program_.letterCase;
  const bool isSame = instruction.b
                          ? std::ranges::equal(
                                wanted, found, {}, [&](char16_t c) { return letters.Fold(c); },
                                [&](char16_t c) { return letters.Fold(c); })
                          : wanted == found;
  if (!isSame) return false;
  place_ = instruction.isBackward ? start : start + span.length;
  return true;
}

bool Matcher::Balance(const Instruction& instruction) {
  auto& balanced = captures_[instruction.c];
  if (balanced.empty()) return false;
  const Span last = balanced.back();
  balanced.pop_back();
  // Noted before anything else can fail, so that going back returns the capture to its group.
  Push({Entry::kRecapture, instruction.c, last.start, last.length});
  if (instruction.b == kNoGroup) return true;
  const int begin = std::min(registers_[instruction.a], place_);
  const int end = std::max(registers_[instruction.a], place_);
  // What lies between the two, whichever comes first; what both have where they overlap.
  const int inner = std::min(std::max(begin, last.start), std::min(end, last.End()));
  const int outer = std::max(std::max(begin, last.start), std::min(end, last.End()));
  Capture(instruction.b, {inner, outer - inner});
  return true;
}

// Another pass where there must be one or may be one. A pass that took nothing is the last, unless
// the repeat has a limit.
bool Matcher::NextPass(const Instruction& instruction) {
  const Program::Repeat& repeat = program_.repeats[instruction.a];
  const int count = registers_[repeat.countRegister];
  const bool wasEmpty = repeat.most == kNoLimit && count >= repeat.least &&
                        registers_[repeat.countRegister + 1] == place_;
  // `code_` already points to kPass. Below the least number of passes nothing is pushed and the
  // code simply goes on there, even after an empty pass.
  const int pass = code_;
  if (wasEmpty || count == repeat.most) {
    code_ = instruction.b;
  } else if (count >= repeat.least) {
    Push({Entry::kTry, repeat.isLazy ? pass : instruction.b, place_, 0});
    code_ = repeat.isLazy ? instruction.b : pass;
  }
  return true;
}

void Matcher::Push(Entry entry) {
  ways_.push_back(entry);
  hasGivenUp_ |= ways_.size() * sizeof(Entry) >= limits::kMaxMatchStackBytes;
}

void Matcher::SetRegister(int index, int value) {
  // The old value has to be pushed before it is overwritten.
  Push({Entry::kRegister, index, registers_[index], 0});
  registers_[index] = value;
}

void Matcher::Capture(int group, Span span) {
  captures_[group].push_back(span);
  Push({Entry::kUncapture, group, 0, 0});
}

void Matcher::Undo(const Entry& entry) {
  switch (entry.kind) {
    case Entry::kRegister:
      registers_[entry.a] = entry.b;
      break;
    case Entry::kUncapture:
      captures_[entry.a].pop_back();
      break;
    case Entry::kRecapture:
      captures_[entry.a].push_back({entry.b, entry.c});
      break;
    default:
      break;
  }
}

// What was done still has to be undone if an earlier way is taken.
void Matcher::Cut(size_t height) {
  const auto first = ways_.begin() + height;
  ways_.erase(std::remove_if(first, ways_.end(), [](const Entry& e) { return e.IsWay(); }),
              ways_.end());
}

bool Matcher::GoBack() {
  while (!ways_.empty()) {
    Entry& entry = ways_.back();
    // Entries are undone newest first, so that on reaching a way, registers and captures are as
    // they were when it was pushed.
    if (!entry.IsWay()) {
      Undo(entry);
      ways_.pop_back();
    } else if (TakeWay(entry)) {
      return true;
    }
  }
  return false;
}

// A run gives back one unit, or takes one more, at a time.
bool Matcher::TakeWay(Entry& entry) {
  Count();
  code_ = entry.a;
  place_ = entry.b;
  if (entry.kind != Entry::kTry) {
    // The way of a run points behind the run, so the instruction itself is one before.
    const Instruction& run = program_.code[code_ - 1];
    if (entry.kind == Entry::kLongerRun && !CanTake(run)) {
      ways_.pop_back();
      return false;
    }
    place_ += entry.kind == Entry::kLongerRun ? Toward(run) : -Toward(run);
    entry.b = place_;
    // The entry stays for the lengths left. With 2 units to give back from place 4, it leads to 3
    // and stays, then to 2 and is dropped.
    if (--entry.c > 0) return true;
  }
  ways_.pop_back();
  return true;
}

}  // namespace korvo::values::regex
