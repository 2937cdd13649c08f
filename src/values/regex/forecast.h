#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "values/regex/captures.h"
#include "values/regex/deadline.h"
#include "values/regex/graph.h"

namespace korvo::values::regex {

// Knows for every place in a text which ways of a pattern lead to a match from there, and so finds
// matches without ever going back. To know it takes one look at each place and node of the
// pattern's graph, from the end of the text to its start: worth it where trying takes longer.
class Forecast {
 public:
  // Null for a pattern and a text that are too large together. Refers to both.
  static std::shared_ptr<const Forecast> Make(const Syntax& syntax, TextView text, bool rightToLeft,
                                              Deadline& deadline);

  // Where the next match may begin, from this place on. It does begin there if this is exact.
  std::optional<int> NextStart(int start) const;
  bool IsExact() const { return graph_.isExact; }
  // The match that begins there.
  Captures MatchAt(int start) const;

 private:
  static constexpr int kNowhere = -1;

  // What is known of a part of the graph.
  struct Knowledge {
    std::vector<int> ends;      // of the preferred way from each place
    std::vector<bool> choices;  // whether a split's first way leads on, for each place and split
    std::vector<std::vector<int>> beyond;  // for each atomic group, the end from each place behind
    std::vector<int> numbers;              // of the nodes, among the splits or atomic groups
    int splits = 0;

    size_t ChoiceAt(size_t node, int place) const {
      return static_cast<size_t>(place) * splits + numbers[node];
    }
  };

  Forecast(Graph graph, TextView text, size_t groups);
  void Learn(const GraphPart& part, Deadline& deadline);
  int Walk(size_t part, int place, std::vector<int>& opened, Captures& captures) const;
  bool CanTake(const GraphNode& node, bool isBackward, int place) const;
  bool Fits(const GraphNode& node, int place) const;

  Graph graph_;
  TextView text_;
  size_t groups_;
  std::vector<Knowledge> knowledge_;  // in the order of the parts
};

}  // namespace korvo::values::regex
