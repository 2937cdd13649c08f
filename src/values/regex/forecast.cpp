/*
 * Works out, for every place in a text, where the preferred way through each part of a pattern's
 * graph ends, and then reads matches off these tables. Make builds the graph within limits of
 * steps and memory and lets Learn fill one table per part, inner parts first, because outer ones
 * look up their results. NextStart then scans the table of the whole pattern, and MatchAt follows
 * the stored choices to collect captures. The graph points into the syntax and the text is a view,
 * so both have to outlive the forecast.
 */
#include "values/regex/forecast.h"

#include <algorithm>
#include <cstdlib>

#include "common/limits.h"

namespace korvo::values::regex {

using Kind = GraphNode::Kind;
namespace {

// What is kept for each place in the text, above all where ways from there end.
int64_t BytesFor(const Graph& graph, int length) {
  int64_t ends = 0, choices = 0;
  for (const GraphPart& part : graph.parts) {
    const auto count = [&](Kind kind) {
      return std::ranges::count(part.nodes, kind, &GraphNode::kind);
    };
    // One row of ends for the part and one row of `beyond` for each of its atomic groups.
    ends += 1 + count(Kind::kAtomic);
    choices += count(Kind::kSplit);
  }
  return (int64_t{length} + 1) * (ends * sizeof(int) + choices / 8);
}

}  // namespace

std::shared_ptr<const Forecast> Forecast::Make(const Syntax& syntax, TextView text,
                                               bool rightToLeft, Deadline& deadline) {
  const auto length = static_cast<int>(text.size());
  // Learn takes one step per node and place, so the limit on steps divided by the number of places
  // is the number of nodes that can be afforded. A text of 9 units has 10 places, the one behind
  // its end included.
  const int64_t nodes = limits::kMaxForecastSteps / (int64_t{length} + 1);
  if (nodes == 0) return nullptr;
  Graph graph =
      MakeGraph(syntax, rightToLeft, length, std::min<int64_t>(nodes, limits::kMaxPatternNodes));
  if (graph.parts.empty() || BytesFor(graph, length) > limits::kMaxForecastBytes) return nullptr;
  const std::shared_ptr<Forecast> forecast(
      new Forecast(std::move(graph), text, syntax.groupNames.size()));
  // Learn appends to `knowledge_`, so this order is what makes a part's index valid there as well.
  for (const GraphPart& part : forecast->graph_.parts) forecast->Learn(part, deadline);
  return forecast;
}

Forecast::Forecast(Graph graph, TextView text, size_t groups)
    : graph_(std::move(graph)), text_(text), groups_(groups) {}

// A way goes on as it does from the next place, so that the last places come first.
void Forecast::Learn(const GraphPart& part, Deadline& deadline) {
  const auto end = static_cast<int>(text_.size());
  const size_t size = part.nodes.size();
  Knowledge known;
  for (const GraphNode& node : part.nodes) {
    // Atomic groups and splits are numbered separately, each from 0. Other nodes get a number too,
    // but it is not read.
    known.numbers.push_back(node.kind == Kind::kAtomic ? static_cast<int>(known.beyond.size())
                                                       : known.splits);
    if (node.kind == Kind::kAtomic) known.beyond.emplace_back(end + 1);
    if (node.kind == Kind::kSplit) ++known.splits;
  }
  known.ends.resize(end + 1);
  known.choices.resize(static_cast<size_t>(known.splits) * (end + 1));

  std::vector<int> here(size), ahead(size, kNowhere);
  for (int i = 0; i <= end; ++i) {
    // Both directions begin where no unit is left to take: a forward part at the end of the text,
    // a backward one at 0.
    const int place = part.isBackward ? i : end - i;
    for (size_t k = 0; k < size; ++k) {
      deadline.Check();
      const GraphNode& node = part.nodes[k];
      switch (node.kind) {
        case Kind::kEnd:
          here[k] = place;
          break;
        case Kind::kTake:
          // A unit taken leads to the neighbouring place, whose results are in `ahead`. The other
          // kinds read `here`, which works because the nodes they lead to come before them in the
          // part.
          here[k] = CanTake(node, part.isBackward, place) ? ahead[node.next] : kNowhere;
          break;
        case Kind::kAnchor:
          here[k] = IsAt(node.anchor, text_, place) ? here[node.next] : kNowhere;
          break;
        case Kind::kSplit: {
          const bool isFirst = here[node.next] != kNowhere;
          // Walk reads this bit later instead of trying both ways.
          known.choices[known.ChoiceAt(k, place)] = isFirst;
          here[k] = here[isFirst ? node.next : node.other];
          break;
        }
        case Kind::kOpen:
        case Kind::kClose:
          here[k] = here[node.next];
          break;
        case Kind::kLook:
          here[k] = Fits(node, place) ? here[node.next] : kNowhere;
          break;
        case Kind::kCondition:
          here[k] = here[Fits(node, place) ? node.next : node.other];
          break;
        case Kind::kAtomic: {
          // The group has one end from here, whatever follows it. With (?>a+)b on "aab", the group
          // stops at 2 from place 0, and `beyond` at 2 tells that b leads on to 3.
          const int stop = knowledge_[node.part].ends[place];
          here[k] = stop == kNowhere ? kNowhere
                    : stop == place  ? here[node.next]
                                     : known.beyond[known.numbers[k]][stop];
          break;
        }
      }
    }
    // Filled once all nodes of the place are done, because `other` of an atomic group may come
    // behind it in the order. Groups that stop here from places still to come will read it.
    for (size_t k = 0; k < size && !known.beyond.empty(); ++k) {
      const GraphNode& node = part.nodes[k];
      if (node.kind == Kind::kAtomic) known.beyond[known.numbers[k]][place] = here[node.other];
    }
    known.ends[place] = here[part.start];
    std::swap(here, ahead);
  }
  knowledge_.push_back(std::move(known));
}

bool Forecast::CanTake(const GraphNode& node, bool isBackward, int place) const {
  const int index = isBackward ? place - 1 : place;
  return index >= 0 && index < std::ssize(text_) && node.set->Contains(text_[index]);
}

bool Forecast::Fits(const GraphNode& node, int place) const {
  return (knowledge_[node.part].ends[place] != kNowhere) != node.isNegative;
}

// The last table is that of the whole pattern. The start itself counts, and a right-to-left
// pattern is searched toward 0.
std::optional<int> Forecast::NextStart(int start) const {
  const std::vector<int>& ends = knowledge_.back().ends;
  const int step = graph_.parts.back().isBackward ? -1 : 1;
  for (int place = start; place >= 0 && place < std::ssize(ends); place += step) {
    if (ends[place] != kNowhere) return place;
  }
  return std::nullopt;
}

// The start has to be a place where an exact graph fits, since Walk follows the choices without
// testing them again.
Captures Forecast::MatchAt(int start) const {
  Captures captures(groups_);
  std::vector<int> opened(graph_.captures);
  const int end = Walk(graph_.parts.size() - 1, start, opened, captures);
  captures[0].push_back({std::min(start, end), std::abs(end - start)});
  return captures;
}

// From a place where the part fits, the preferred way to its end.
int Forecast::Walk(size_t index, int place, std::vector<int>& opened, Captures& captures) const {
  const GraphPart& part = graph_.parts[index];
  const Knowledge& known = knowledge_[index];
  // Without captures the way itself does not matter, and the table already has its end.
  if (!part.hasCaptures) return known.ends[place];
  for (int k = part.start;;) {
    const GraphNode& node = part.nodes[k];
    k = node.next;
    switch (node.kind) {
      case Kind::kEnd:
        return place;
      case Kind::kTake:
        place += part.isBackward ? -1 : 1;
        break;
      case Kind::kAnchor:
        break;
      case Kind::kSplit:
        if (!known.choices[known.ChoiceAt(&node - part.nodes.data(), place)]) k = node.other;
        break;
      case Kind::kOpen:
        opened[node.capture] = place;
        break;
      case Kind::kClose: {
        const int from = opened[node.capture];
        captures[node.group].push_back({std::min(from, place), std::abs(place - from)});
        break;
      }
      case Kind::kLook:
        // Walked for its captures alone; the place stays. A negative look holds where its part
        // does not fit, so there is no way to follow.
        if (!node.isNegative) Walk(node.part, place, opened, captures);
        break;
      case Kind::kCondition:
        if (Fits(node, place)) {
          Walk(node.part, place, opened, captures);
        } else {
          k = node.other;
        }
        break;
      case Kind::kAtomic: {
        const int stop = Walk(node.part, place, opened, captures);
        // `next` is for a group that took nothing, as in Learn.
        if (stop != place) k = node.other;
        place = stop;
        break;
      }
    }
  }
}

}  // namespace korvo::values::regex
