/*
 * Turns a syntax tree into a flat list of instructions for a matcher that tries ways and goes back
 * when one fails. One walk over the tree emits the code; a jump whose target lies further on is
 * emitted first and filled in once that place is reached. Instructions carry the direction in
 * force when they are emitted, and registers are handed out as constructs need them. On the way,
 * the first construct that counts as slow is noted in the program.
 */
#include <algorithm>
#include <iterator>

#include "values/regex/program.h"

namespace korvo::values::regex {
namespace {

using Kind = Node::Kind;
using Op = Instruction::Op;

class Compiler {
 public:
  explicit Compiler(const Syntax& syntax) {
    // The map yields its numbers in ascending order, which keeps the list sorted for the binary
    // search in IndexOf.
    for (const auto& [number, name] : syntax.groupNames) program_.groups.push_back(number);
  }

  Program Run(const Node& root, bool rightToLeft) {
    isBackward_ = rightToLeft;
    Add(root);
    Emit(Op::kMatch);
    return std::move(program_);
  }

 private:
  int Here() const { return static_cast<int>(program_.code.size()); }
  Instruction& At(int place) { return program_.code[place]; }

  int Emit(Op op, int a = 0, int b = 0, int c = 0) {
    program_.code.push_back({.op = op, .isBackward = isBackward_, .a = a, .b = b, .c = c});
    return Here() - 1;
  }

  // Returns the first of `count` registers in a row: with 3 in use, a call for 2 returns 3 and
  // leaves 5.
  int NewRegisters(int count) {
    program_.registers += count;
    return program_.registers - count;
  }

  // Instructions hold places in the sorted list, not group numbers: with groups 0, 2 and 7, number
  // 7 becomes 2. The number has to be in the list, since a missing one would yield the place of
  // the next higher.
  int IndexOf(int group) const {
    if (group == kNoGroup) return kNoGroup;
    const auto& groups = program_.groups;
    return static_cast<int>(std::ranges::lower_bound(groups, group) - groups.begin());
  }

  void NoteSlow(const char* construct) {
    if (program_.slowConstruct.empty()) program_.slowConstruct = construct;
  }

  // The code runs in one order, so that children to be matched from right to left have to be
  // emitted last first.
  void AddAll(const std::vector<NodePtr>& nodes) {
    if (isBackward_) {
      for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) Add(**node);
    } else {
      for (const NodePtr& node : nodes) Add(*node);
    }
  }

  void Add(const Node& node) {
    switch (node.kind) {
      case Kind::kSequence:
        return AddAll(node.children);
      case Kind::kAlternation:
        return AddAlternation(node);
      case Kind::kSet:
        return AddSet(node.set);
      case Kind::kAnchor:
        if (node.anchor == Anchor::kLastMatch) NoteSlow("ExpressionDescription_ContiguousMatches");
        Emit(Op::kAnchor, static_cast<int>(node.anchor));
        return;
      case Kind::kRepeat:
        return AddRepeat(node);
      case Kind::kCapture:
        return AddCapture(node);
      case Kind::kAtomic: {
        NoteSlow("ExpressionDescription_AtomicSubexpressions");
        // The first register keeps the height of the matcher's stack, the second the place in the
        // text. kCut uses the height alone, so that the group keeps what it took.
        const int fence = NewRegisters(2);
        Emit(Op::kFence, fence);
        Add(*node.children[0]);
        Emit(Op::kCut, fence);
        return;
      }
      case Kind::kLook:
        return AddLook(node);
      case Kind::kReference:
        NoteSlow("ExpressionDescription_Backreference");
        program_.letterCase = node.letterCase;
        Emit(Op::kReference, IndexOf(node.group), node.letterCase.isIgnored, node.takesUnset);
        return;
      case Kind::kIfCaptured: {
        NoteSlow("ExpressionDescription_Conditional");
        const int test = Emit(Op::kIfCaptured, IndexOf(node.group));
        const int otherwise = AddBranches(*node.children[0], *node.children[1]);
        At(test).b = otherwise;
        return;
      }
      case Kind::kIfMatches:
        return AddIfMatches(node);
    }
  }

  void AddSet(const CharacterSet& set) {
    if (set.Units().size() == 1) {
      Emit(Op::kUnit, set.Units().charAt(0));
      return;
    }
    program_.sets.push_back(set);
    Emit(Op::kSet, static_cast<int>(program_.sets.size()) - 1);
  }

  void AddAlternation(const Node& node) {
    std::vector<int> ends;
    for (const NodePtr& child : node.children) {
      const bool isLast = child == node.children.back();
      // For a|b this gives: try, a, jump to the end, b. The last branch needs no try, because its
      // failure is that of the whole alternation.
      const int test = isLast ? -1 : Emit(Op::kTry);
      Add(*child);
      if (isLast) break;
      ends.push_back(Emit(Op::kJump));
      At(test).a = Here();
    }
    for (const int end : ends) At(end).a = Here();
  }

  void AddRepeat(const Node& node) {
    const Node& body = *node.children[0];
    // A repeated set becomes a single instruction that carries its own limits, and so needs
    // neither registers nor a jump per unit.
    if (body.kind == Kind::kSet) {
      program_.sets.push_back(body.set);
      Instruction& run = At(Emit(Op::kRun, static_cast<int>(program_.sets.size()) - 1));
      run.least = node.least;
      run.most = node.most;
      run.isLazy = node.isLazy;
      return;
    }
    const int index = static_cast<int>(program_.repeats.size());
    program_.repeats.push_back({node.least, node.most, node.isLazy, NewRegisters(2)});
    Emit(Op::kLoop, index);
    // A pass ends with a jump back to this test, not to kLoop, which would set the count to zero
    // again. Its `b` is where the code goes on after the last pass.
    const int next = Emit(Op::kNextPass, index);
    Emit(Op::kPass, index);
    Add(body);
    Emit(Op::kJump, next);
    At(next).b = Here();
  }

  void AddCapture(const Node& node) {
    const int place = NewRegisters(1);
    Emit(Op::kOpen, place);
    Add(*node.children[0]);
    if (node.balanced == kNoGroup) {
      Emit(Op::kClose, place, IndexOf(node.group));
    } else {
      NoteSlow("ExpressionDescription_BalancingGroup");
      Emit(Op::kBalance, place, IndexOf(node.group), IndexOf(node.balanced));
    }
  }

  void AddInDirection(const Node& node, bool isBackward) {
    const bool outer = isBackward_;
    // The children are emitted in the direction of the look; the outer one has to be back in force
    // for whatever follows.
    isBackward_ = isBackward;
    Add(node);
    isBackward_ = outer;
  }

  void AddLook(const Node& node) {
    NoteSlow(node.isNegative ? "ExpressionDescription_NegativeLookaround"
                             : "ExpressionDescription_PositiveLookaround");
    const int fence = NewRegisters(2);
    Emit(Op::kFence, fence);
    // If the body fails, this way leads on behind the group. If the body fits, kUndoAndFail drops
    // this way too, since it was pushed above the fence, and the failure goes to an older way.
    const int test = node.isNegative ? Emit(Op::kTry) : -1;
    AddInDirection(*node.children[0], node.isBehind);
    Emit(node.isNegative ? Op::kUndoAndFail : Op::kCutAndReturn, fence);
    if (node.isNegative) At(test).a = Here();
  }

  // What follows a test. Tells where the second branch begins.
  int AddBranches(const Node& yes, const Node& no) {
    Add(yes);
    const int end = Emit(Op::kJump), second = Here();
    Add(no);
    At(end).a = Here();
    return second;
  }

  void AddIfMatches(const Node& node) {
    NoteSlow("ExpressionDescription_IfThenElse");
    const Node& look = *node.children[0];
    const int fence = NewRegisters(2);
    Emit(Op::kFence, fence);
    // Pushed behind the fence, so that the cut after a successful test removes it. Otherwise a
    // failure in the first branch would lead into the second.
    const int test = Emit(Op::kTry);
    AddInDirection(*look.children[0], look.isBehind);
    Emit(Op::kCutAndReturn, fence);
    const int otherwise = AddBranches(*node.children[1], *node.children[2]);
    At(test).a = otherwise;
  }

  Program program_;
  bool isBackward_ = false;
};

}  // namespace

Program Compile(const Syntax& syntax, bool rightToLeft) {
  return Compiler(syntax).Run(*syntax.root, rightToLeft);
}

}  // namespace korvo::values::regex
