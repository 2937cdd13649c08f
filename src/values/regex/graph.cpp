/*
 * Builds the graph of a pattern from its syntax tree, starting with what comes last, so that a
 * piece is made when its followers are known. Each piece gets two exits, for having taken
 * something or nothing, which keeps repeats from going round without taking a unit. Pieces with
 * equal exits are shared, and looks, conditions and exact atomic groups get parts of their own.
 * SortNodes finally orders each part so that one sweep over its nodes can evaluate it. MakeGraph
 * first tries a graph that counts passes and falls back to a coarser one if that grows too large.
 */
#include "values/regex/graph.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

namespace korvo::values::regex {
namespace {

using Kind = Node::Kind;
using Type = GraphNode::Kind;

constexpr int kMostSeenPasses = 1000;
constexpr int kMostDepth = 500;  // of nodes within nodes: callers' threads may have small stacks

// These constructs depend on more than the place: on what was captured, or on where the search
// began. One of them anywhere in the tree makes the graph inexact.
bool DependsOnCaptures(const Node& node) {
  const bool isRead = node.kind == Kind::kReference || node.kind == Kind::kIfCaptured ||
                      (node.kind == Kind::kCapture && node.balanced != kNoGroup) ||
                      (node.kind == Kind::kAnchor && node.anchor == Anchor::kLastMatch);
  return isRead || std::ranges::any_of(node.children, [](const NodePtr& child) {
           return DependsOnCaptures(*child);
         });
}

// Where a way goes on behind a piece of the pattern: that depends on whether the piece took
// anything, because a pass that took nothing is the last of its repeat.
struct Exit {
  int ifNothing, ifTaken;
  bool operator==(const Exit&) const = default;
};

// Builds from the end to the start, since every node has to know what follows it.
class GraphBuilder {
 public:
  GraphBuilder(const Syntax& syntax, int length, size_t mostNodes, bool isExact, bool countsPasses)
      : groups_(syntax.groupNames),
        length_(length),
        mostNodes_(mostNodes),
        countsPasses_(countsPasses) {
    graph_.isExact = isExact;
  }

  Graph Run(const Node& root, bool rightToLeft) {
    AddPart(root, rightToLeft);
    if (isTooLarge_) graph_.parts.clear();
    return std::move(graph_);
  }

 private:
  using Key = std::tuple<const Node*, int, int>;

  int Add(GraphNode node) {
    // Counts the nodes of all parts together; exactly `mostNodes_` are still allowed. The flag is
    // not cleared again, and Run then drops the graph, so that whatever is built after it need not
    // make sense.
    isTooLarge_ |= ++nodes_ > mostNodes_;
    part_.nodes.push_back(node);
    return static_cast<int>(part_.nodes.size()) - 1;
  }

  int AddPart(const Node& root, bool isBackward) {
    // A group copied by repeats is built once as a part, and all copies refer to it.
    if (const auto found = parts_.find(&root); found != parts_.end()) return found->second;
    // Node indices hold within one part, so both the nodes and the table of finished pieces are
    // set aside while the inner part is built. Inner parts are thereby also stored before the part
    // that contains them.
    GraphPart outer = std::exchange(part_, {});
    auto outerMade = std::exchange(made_, {});
    part_.isBackward = isBackward;
    const int end = Add({Type::kEnd});
    part_.start = Build(root, {end, end});
    SortNodes();
    graph_.parts.push_back(std::exchange(part_, std::move(outer)));
    made_ = std::move(outerMade);
    return parts_[&root] = static_cast<int>(graph_.parts.size()) - 1;
  }

  // The same piece with the same exit is one piece, however many ways lead there.
  int Build(const Node& node, Exit exit) {
    if (isTooLarge_) return exit.ifNothing;
    const Key key(&node, exit.ifNothing, exit.ifTaken);
    if (const auto found = made_.find(key); found != made_.end()) return found->second;
    // Too deep a pattern counts as too large: the calls below return at once, and the depth of the
    // stack stays bounded.
    isTooLarge_ |= ++depth_ > kMostDepth;
    const int start = BuildNew(node, exit);
    --depth_;
    made_.emplace(key, start);
    return start;
  }

  int BuildNew(const Node& node, Exit exit) {
    switch (node.kind) {
      case Kind::kSequence:
        return BuildSequence(node, exit);
      case Kind::kAlternation: {
        // From the last branch to the first: a|b|c becomes a split between a and a split between b
        // and c, so that earlier branches are preferred.
        int start = Build(*node.children.back(), exit);
        for (auto i = node.children.rbegin() + 1; i != node.children.rend(); ++i) {
          start = Split(Build(**i, exit), start);
        }
        return start;
      }
      case Kind::kSet:
        // A set takes exactly one unit, so `ifNothing` cannot apply.
        return Add({.kind = Type::kTake, .next = exit.ifTaken, .set = &node.set});
      case Kind::kAnchor:
        // Let through everywhere, which at worst adds places where the graph fits and the pattern
        // does not.
        if (node.anchor == Anchor::kLastMatch) return exit.ifNothing;
        return Add({.kind = Type::kAnchor, .next = exit.ifNothing, .anchor = node.anchor});
      case Kind::kRepeat:
        return BuildRepeat(node, exit);
      case Kind::kCapture:
        return BuildCapture(node, exit);
      case Kind::kAtomic:
        return BuildAtomic(node, exit);
      case Kind::kLook:
        return BuildLook(node, exit);
      case Kind::kReference:
        return BuildAnything(exit);
      case Kind::kIfCaptured:
        // Which branch applies is not known from the place, so both remain possible.
        return Split(Build(*node.children[0], exit), Build(*node.children[1], exit));
      case Kind::kIfMatches:
        return BuildCondition(node, exit);
    }
    return exit.ifNothing;
  }

  int Split(int next, int other) {
    return next == other ? next : Add({.kind = Type::kSplit, .next = next, .other = other});
  }

  int BuildSequence(const Node& node, Exit exit) {
    const auto add = [&](const NodePtr& child) {
      // The version for when an earlier child has taken something: then it no longer matters
      // whether this one does. The other version, for nothing taken so far, passes both exits on.
      // For XY with exits N and T, Y is built for {T, T} and {N, T}, and X leads to one or the
      // other.
      const int ifTaken = Build(*child, {exit.ifTaken, exit.ifTaken});
      exit = {exit.ifNothing == exit.ifTaken ? ifTaken : Build(*child, exit), ifTaken};
    };
    if (part_.isBackward) {
      std::for_each(node.children.begin(), node.children.end(), add);
    } else {
      std::for_each(node.children.rbegin(), node.children.rend(), add);
    }
    // At the start of the sequence nothing has been taken yet.
    return exit.ifNothing;
  }

  int BuildCapture(const Node& node, Exit exit) {
    if (node.group == kNoGroup) return Build(*node.children[0], exit);
    part_.hasCaptures = true;
    // Each copy gets a slot of its own for the place where it opened, while `group` is the same
    // for all of them.
    const int capture = graph_.captures++;
    const int group = static_cast<int>(std::distance(groups_.begin(), groups_.find(node.group)));
    const auto close = [&](int next) {
      return Add({.kind = Type::kClose, .next = next, .capture = capture, .group = group});
    };
    const int ifTaken = close(exit.ifTaken);
    // Two closing nodes where the exits differ, or the way behind the group would no longer tell
    // whether its body took something.
    const Exit closed = {exit.ifNothing == exit.ifTaken ? ifTaken : close(exit.ifNothing), ifTaken};
    const int body = Build(*node.children[0], closed);
    return Add({.kind = Type::kOpen, .next = body, .capture = capture});
  }

  int BuildAtomic(const Node& node, Exit exit) {
    // An atomic group only rules ways out, so its plain body still fits wherever the group does.
    if (!graph_.isExact) return Build(*node.children[0], exit);
    const int part = AddPart(*node.children[0], part_.isBackward);
    part_.hasCaptures |= graph_.parts[part].hasCaptures;
    return Add(
        {.kind = Type::kAtomic, .next = exit.ifNothing, .other = exit.ifTaken, .part = part});
  }

  int BuildLook(const Node& node, Exit exit) {
    // The part of an inexact graph may fit where the pattern inside does not. Negated, that would
    // rule out places where a match can begin, so the test is left out.
    if (!graph_.isExact && node.isNegative) return exit.ifNothing;
    const int part = AddPart(*node.children[0], node.isBehind);
    if (!node.isNegative) part_.hasCaptures |= graph_.parts[part].hasCaptures;
    return Add(
        {.kind = Type::kLook, .next = exit.ifNothing, .part = part, .isNegative = node.isNegative});
  }

  int BuildCondition(const Node& node, Exit exit) {
    const int yes = Build(*node.children[1], exit), no = Build(*node.children[2], exit);
    if (!graph_.isExact) return Split(yes, no);
    const int part = AddPart(*node.children[0]->children[0], node.children[0]->isBehind);
    part_.hasCaptures |= graph_.parts[part].hasCaptures;
    return Add({.kind = Type::kCondition, .next = yes, .other = no, .part = part});
  }

  int BuildAnything(Exit exit) {
    // Static because nodes keep a pointer to it beyond the life of the builder.
    static const CharacterSet all(icu::UnicodeSet(0, 0xFFFF));
    const int loop = Add({.kind = Type::kSplit, .other = exit.ifTaken});
    // The right side is evaluated first, so the node is looked up only after Add may have moved
    // the vector. The loop leaves through `ifTaken`; the split below skips it for a reference to
    // an empty capture.
    part_.nodes[loop].next = Add({.kind = Type::kTake, .next = loop, .set = &all});
    return Split(part_.nodes[loop].next, exit.ifNothing);
  }

  // A pass, and then `next`.
  Exit BuildPass(const Node& body, Exit next) {
    const int ifTaken = Build(body, {next.ifTaken, next.ifTaken});
    return {next.ifNothing == next.ifTaken ? ifTaken : Build(body, next), ifTaken};
  }

  int BuildRepeat(const Node& node, Exit exit) {
    const Node& body = *node.children[0];
    // More passes than the text has units add nothing but captures, which callers may count.
    const int enough = countsPasses_ ? std::max(length_ + 1, kMostSeenPasses) : 1;
    int passes = std::min(node.least, enough);  // that must be
    // Without counting, a limit above 1 is dropped: a{2,5} is treated like a+, which fits wherever
    // the former does, while a? keeps its limit.
    const bool isLimited = node.most != kNoLimit && (countsPasses_ || node.most <= 1);
    Exit next = exit;
    const auto mayPass = [&](Exit pass) {
      next = {Either(node, pass.ifNothing, exit.ifNothing),
              Either(node, pass.ifTaken, exit.ifTaken)};
    };
    if (isLimited) {
      const int most = std::min(node.most, enough);
      // Built from the innermost optional pass outward: a{2,4} adds two here, the second nested in
      // the first, and the loop at the end puts the two required ones before them.
      for (int i = passes; i < most && !isTooLarge_; ++i) mayPass(BuildPass(body, next));
    } else {
      // A pass that takes nothing is the last.
      const int loop = BuildLoop(node, exit.ifTaken);
      const Exit pass = {Build(body, {exit.ifNothing, loop}), Build(body, {exit.ifTaken, loop})};
      if (passes == 0) {
        mayPass(pass);
      } else {
        // The pass that leads into the loop is one of those required: for a{3,} two more are left
        // to add.
        next = pass;
        --passes;
      }
    }
    for (; passes > 0 && !isTooLarge_; --passes) next = BuildPass(body, next);
    return next.ifNothing;
  }

  int Either(const Node& repeat, int pass, int end) {
    return repeat.isLazy ? Split(end, pass) : Split(pass, end);
  }

  // Any number of passes behind one that took something.
  int BuildLoop(const Node& repeat, int exit) {
    // The pieces made by Build have exits from 0 up, so -1 keeps the two kinds of key apart.
    const Key key(&repeat, -1, exit);
    if (const auto found = made_.find(key); found != made_.end()) return found->second;
    const int loop = Add({.kind = Type::kSplit});
    // Entered before the body is built, because the body leads back here. The two ways are filled
    // in afterwards.
    made_.emplace(key, loop);
    // A pass that takes nothing goes to the exit, not to the loop. So each circle in the graph
    // takes a unit, which SortNodes depends on.
    const int pass = Build(*repeat.children[0], {exit, loop});
    part_.nodes[loop].next = repeat.isLazy ? exit : pass;
    part_.nodes[loop].other = repeat.isLazy ? pass : exit;
    return loop;
  }

  // Puts each node behind those that it leads to without taking a unit.
  void SortNodes() {
    std::vector<GraphNode>& nodes = part_.nodes;
    std::vector<GraphNode> sorted;
    std::vector<int> places(nodes.size(), -1);
    // A stack of its own in place of recursion, since a long pattern makes long chains of nodes.
    std::vector<std::pair<int, int>> path;  // a node, and which of its followers is next
    for (size_t i = 0; i < nodes.size(); ++i) {
      if (places[i] == -1) path.push_back({static_cast<int>(i), 0});
      while (!path.empty()) {
        auto& [index, follower] = path.back();
        const GraphNode& node = nodes[index];
        // Left out are the followers looked up at another place: that of a unit taken, and the one
        // behind an atomic group that took something. Without this, loops would be circles here
        // and the walk would not end.
        const int followers[] = {node.kind == Type::kTake ? -1 : node.next,
                                 node.kind == Type::kAtomic ? -1 : node.other};
        if (follower == std::ssize(followers)) {
          places[index] = static_cast<int>(sorted.size());
          sorted.push_back(node);
          // The follower is advanced before the push, which may move the vector and leave `index`
          // and `follower` dangling.
          path.pop_back();
        } else if (const int next = followers[follower++]; next != -1 && places[next] == -1) {
          path.push_back({next, 0});
        }
      }
    }
    // The nodes still hold their old indices; -1 stands for no follower and stays.
    for (GraphNode& node : sorted) {
      if (node.next != -1) node.next = places[node.next];
      if (node.other != -1) node.other = places[node.other];
    }
    nodes = std::move(sorted);
    part_.start = places[part_.start];
  }

  const std::map<int, Text>& groups_;
  const int length_;
  const size_t mostNodes_;
  const bool countsPasses_;
  Graph graph_;
  GraphPart part_;
  std::map<Key, int> made_;           // of this part
  std::map<const Node*, int> parts_;  // by what they are made of
  size_t nodes_ = 0;
  int depth_ = 0;
  bool isTooLarge_ = false;
};

}  // namespace

Graph MakeGraph(const Syntax& syntax, bool rightToLeft, int length, size_t mostNodes) {
  const auto make = [&](bool isExact, bool countsPasses) {
    return GraphBuilder(syntax, length, mostNodes, isExact, countsPasses)
        .Run(*syntax.root, rightToLeft);
  };
  Graph graph = make(!DependsOnCaptures(*syntax.root), true);
  // The second try does not count passes and is marked inexact even for a pattern without
  // captures. If it is too large as well, the result has no parts.
  return graph.parts.empty() ? make(false, false) : graph;
}

}  // namespace korvo::values::regex
