/*
 * Collects drawn figures into one path between BeginPath and EndPath. AddPath maps the points to
 * device units and appends them to currentFigure, StartNewFigure moves that figure into
 * bracketPath, and EndPath publishes the result as completedPath. Outside a bracket, additions are
 * ignored. Save and Restore copy this whole state along with a saved device state.
 */
#include "metafile/playback/path_bracket.h"

#include <cmath>
#include <iterator>
#include <utility>

#include "scene/budget.h"

namespace korvo::metafile {

int64_t CountPoints(const PathFigure& figure) {
  int64_t count = 0;
  for (const PathSegment& segment : figure.segments) count += std::ssize(GetPoints(segment));
  return count;
}

int64_t CountPoints(const VectorPath& path) {
  int64_t count = 0;
  for (const PathFigure& figure : path.figures) count += CountPoints(figure);
  return count;
}

void PathBracketBuilder::BeginPath() {
  completedPath = nullptr;
  bracketPath.emplace();
  currentFigure = {};
}

void PathBracketBuilder::EndPath() {
  StartNewFigure();
  completedPath = bracketPath ? std::make_shared<VectorPath>(std::move(*bracketPath)) : nullptr;
  bracketPath.reset();
}

void PathBracketBuilder::AbortPath() {
  completedPath = nullptr;
  bracketPath.reset();
}

void PathBracketBuilder::StartNewFigure() {
  if (!IsOpen() || currentFigure.segments.empty()) return;
  bracketPath->figures.push_back(std::exchange(currentFigure, {}));
}

void PathBracketBuilder::CloseFigure() {
  currentFigure.isClosed = true;
  StartNewFigure();
  // StartNewFigure returns early without an open bracket or segments; the flag would then stay set
  // and close the next figure.
  currentFigure.isClosed = false;
}

void PathBracketBuilder::ContinueOrStartFigure(PointF point) {
  const PointF end = currentFigure.GetPoint(false);
  // With no segments yet, StartNewFigure does nothing, so the outcome of this comparison does not
  // matter then.
  if (std::abs(double{end.x} - point.x) >= 1e-10 || std::abs(double{end.y} - point.y) >= 1e-10) {
    StartNewFigure();
  }
}

void PathBracketBuilder::AddPath(VectorPath path) {
  if (!IsOpen()) return;
  path.Transform(mapping_.GetTransform());
  for (PathFigure& figure : path.figures) {
    ContinueOrStartFigure(figure.GetPoint(true));
    currentFigure.segments.insert(currentFigure.segments.end(),
                                  std::make_move_iterator(figure.segments.begin()),
                                  std::make_move_iterator(figure.segments.end()));
    if (figure.isClosed) {
      CloseFigure();
    } else if (path.figures.size() > 1) {
      StartNewFigure();
    }
  }
}

VectorPath PathBracketBuilder::TakeCompletedPath(bool closeFigures) {
  const scene::SharedPath path = std::exchange(completedPath, nullptr);
  if (!path) return {};
  // The shared path may have other holders, so figures are closed in a copy.
  VectorPath taken = *path;
  for (PathFigure& figure : taken.figures) figure.isClosed |= closeFigures;
  return taken;
}

PathBracketSnapshot PathBracketBuilder::Save() const {
  if (bracketPath) {
    scene::Budget::Spend(scene::Cost::kClipVertices,
                         CountPoints(*bracketPath) + CountPoints(currentFigure));
  }
  // Slices off the mapping. The completed path is only shared, so it costs nothing above.
  return *this;
}

void PathBracketBuilder::Restore(const PathBracketSnapshot& snapshot) {
  static_cast<PathBracketSnapshot&>(*this) = snapshot;
}

}  // namespace korvo::metafile
