#pragma once

#include <memory>
#include <optional>
#include <span>

#include "common/path.h"
#include "metafile/playback/mapping_mode.h"
#include "scene/nodes.h"

namespace korvo::metafile {

int64_t CountPoints(const PathFigure& figure);
int64_t CountPoints(const VectorPath& path);

struct PathBracketSnapshot {
  // The path whose figures are being collected; absent outside a bracket.
  std::optional<VectorPath> bracketPath;
  PathFigure currentFigure;  // not yet part of it
  scene::SharedPath completedPath;
};

// Collects what is drawn between the records that begin and end a path. Points are kept in device
// units, so that later transforms do not move them.
class PathBracketBuilder : private PathBracketSnapshot {
 public:
  // The mapping must outlive the builder.
  explicit PathBracketBuilder(const TransformSource& mapping) : mapping_(mapping) {}

  bool IsOpen() const { return bracketPath.has_value(); }

  void BeginPath();  // drops a path that was begun before
  void EndPath();
  void AbortPath();
  void CloseFigure();
  void StartNewFigure();

  // Each figure goes on with the current one, where that ends at its first point. Only an open
  // figure that comes alone can be continued in its turn.
  void AddPath(VectorPath path);

  // The path of the last bracket, in device units; null where there is none.
  const scene::SharedPath& CompletedPath() const { return completedPath; }
  // The same, with all figures closed if asked for, and forgets it.
  VectorPath TakeCompletedPath(bool closeFigures);

  // An open path is copied, which is paid from the budget of clips.
  PathBracketSnapshot Save() const;
  void Restore(const PathBracketSnapshot& snapshot);

 private:
  void ContinueOrStartFigure(PointF point);

  const TransformSource& mapping_;
};

}  // namespace korvo::metafile
