#include "scanner/stacked/sightings.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "scanner/context/work_limit.h"

namespace korvo::scanner {
namespace {

constexpr int kMostMissing = 3;  // lines in a row
// Pixels along the lines that an end may move by meanwhile: lines are at most 7 apart.
constexpr double kMostShift = 30;

// One that is compared with many.
struct Newcomer {
  explicit Newcomer(const Sighting& s)
      : sighting(s), module(Length(s.module)), way(Unit(s.module)) {}

  const Sighting& sighting;
  double module;  // its length
  PointD way;
};

// How far it is from where the end may be that showed itself last; none where it is another.
std::optional<double> Distance(const Sighting& last, const Newcomer& newcomer) {
  constexpr double kMostLean = 0.9;  // as seen much from aside
  const auto& [next, module, way] = newcomer;
  if (last.kind != next.kind || Dot(last.module, next.module) < 0) return std::nullopt;
  const PointD between = next.place - last.place;
  const double off = std::abs(Dot(between, way)), down = std::abs(Dot(between, Across(way)));
  const double most = kMostLean * down + std::min(module, 2.0);
  if (off > most) return std::nullopt;
  if (next.kind == Sighting::kSegment) {
    const double longer =
        std::abs(Dot(between + (next.module - last.module) * Sighting::kSegmentModules, way));
    return longer > most ? std::nullopt : std::optional(off + longer);
  }
  const double before = Length(last.module);
  if (std::abs(module - before) > 0.25 * before + 0.1) return std::nullopt;
  return off;
}

// `way` is one pixel down.
struct Line {
  PointD from, way;
};

// The one through two of some places that most others lie within `reach` of, and of several the one
// that leans least from `down`: few sightings are in a wrong place, but those by much.
Line LineThroughMost(std::span<const PointD> places, PointD down, double reach) {
  constexpr size_t kTries = 20;  // pairs, or hardly more
  const size_t half = places.size() / 2;
  Line best{places[0], {}};
  double most = 0;
  for (size_t i = 0; i + half < places.size() && half > 0; i += 1 + half / kTries) {
    const Line line{places[i], Unit(places[i + half] - places[i])};
    const auto count = std::ranges::count_if(
        places, [&](PointD place) { return std::abs(Cross(line.way, place - line.from)) < reach; });
    const double score = static_cast<double>(count) - std::abs(Cross(line.way, down));
    if (score > most) most = score, best = line;
  }
  return best;
}

// The straight line nearest to them.
Line FitLine(std::vector<PointD> places, PointD down, double module) {
  const Line about = LineThroughMost(places, down, module);
  std::erase_if(places, [&](PointD place) {
    return std::abs(Cross(about.way, place - about.from)) >= module;
  });
  const PointD along = Across(down) * -1;
  PointD mean;
  for (const PointD place : places)
    mean = mean + place * (1.0 / static_cast<double>(places.size()));
  double squares = 1e-6, products = 0;
  for (const PointD place : places) {
    const PointD off = place - mean;
    squares += Dot(off, down) * Dot(off, down);
    products += Dot(off, down) * Dot(off, along);
  }
  return {mean, down + along * (products / squares)};
}

std::vector<PointD> Places(std::span<const Sighting> chain, double modules) {
  std::vector<PointD> places;
  for (const Sighting& s : chain) places.push_back(s.place + s.module * modules);
  return places;
}

}  // namespace

void SightingChains::Add(int line, const Sighting& sighting) {
  Chain* nearest = nullptr;
  double least = 0;
  const Newcomer newcomer(sighting);
  const double along = Dot(sighting.place, axis_);
  const std::span older = std::span(open_).first(sorted_);
  const auto first = std::ranges::lower_bound(older, along - kMostShift, {}, &Chain::along);
  for (Chain& chain : older.subspan(first - older.begin())) {
    if (chain.along > along + kMostShift) break;
    WorkLimit::Count(20);
    if (chain.lastLine == line) continue;
    const auto distance = Distance(chain.sightings.back(), newcomer);
    if (!distance || (nearest && *distance >= least)) continue;
    nearest = &chain;
    least = *distance;
  }
  WorkLimit::Count(100);
  constexpr size_t kMostOpen = 200;  // a line full of them shows a texture
  if (nearest) {
    nearest->sightings.push_back(sighting);
    nearest->lastLine = line;
  } else if (open_.size() < kMostOpen) {
    open_.push_back({line, 0, {sighting}});
  }
}

void SightingChains::EndLine(int line) {
  std::erase_if(open_, [&](Chain& chain) {
    if (line - chain.lastLine <= kMostMissing) return false;
    if (chain.sightings.size() > 1) closed_.push_back(std::move(chain.sightings));
    return true;
  });
  sorted_ = open_.size();
  if (open_.empty()) return;
  axis_ = Unit(open_.back().sightings.back().module);
  for (Chain& chain : open_) chain.along = Dot(chain.sightings.back().place, axis_);
  std::ranges::sort(open_, {}, &Chain::along);
}

SymbolFrame FrameBetween(std::span<const Sighting> left, double leftModules,
                         std::span<const Sighting> right, double rightModules) {
  const PointD down = Unit(Across(left[0].module));
  const std::vector<PointD> lefts = Places(left, leftModules), rights = Places(right, rightModules);
  const Line first = FitLine(lefts, down, Length(left[0].module));
  const Line second = FitLine(rights, down, Length(right[0].module));
  // Where the sides converge, rows run as the lines do, more or less.
  constexpr double kParallel = 0.1;
  const bool isSquare = std::abs(Cross(Unit(first.way), Unit(second.way))) < kParallel;
  const PointD across = isSquare ? Unit(Unit(first.way) + Unit(second.way)) : down;
  const PointD along = Across(across) * -1;
  double top = 0, bottom = 0;
  for (const auto* places : {&lefts, &rights}) {
    for (const PointD place : *places) {
      top = std::min(top, Dot(place - first.from, across));
      bottom = std::max(bottom, Dot(place - first.from, across));
    }
  }
  const auto edge = [&](const Line& line, PointD module) {
    const auto at = [&](double height) {
      return Meet(first.from + across * height, along, line.from, line.way);
    };
    return SymbolEdge{at(top), at(bottom), Length(module)};
  };
  const SymbolEdge from = edge(first, left[0].module), to = edge(second, right[0].module);
  return {from, to, Length(to.top - from.top) / from.module};
}

void SightingChains::EndAll() { EndLine(std::numeric_limits<int>::max()); }

std::vector<SightingChain> SightingChains::Take() {
  EndAll();
  return std::move(closed_);
}

}  // namespace korvo::scanner
