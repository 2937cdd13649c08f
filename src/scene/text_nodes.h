#pragma once

#include <memory>
#include <span>

#include "scene/nodes.h"
#include "text/text_layouter.h"

namespace korvo::scene {

// The drawing of a text that TextLayouter::Layout has placed.
std::shared_ptr<ContainerNode> BuildResult(const text::TextLayoutRequest& request,
                                           std::span<const text::PlacedRun> runs);

}  // namespace korvo::scene
