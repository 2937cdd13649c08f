#pragma once

#include <memory>
#include <vector>

#include "metafile/playback/device_context_state.h"
#include "metafile/playback/gdi_objects.h"
#include "metafile/playback/layer_builder.h"
#include "metafile/playback/metafile_header.h"
#include "scene/nodes.h"

namespace korvo::metafile {

class RasterLayer;
enum class RasterOperation : uint32_t;

// Everything that lives as long as one playback of EMF or WMF records.
class PlaybackContext {
 public:
  PlaybackContext(const MetafileHeaderReader& header, FontProvider fonts);
  ~PlaybackContext();
  PlaybackContext(const PlaybackContext&) = delete;
  PlaybackContext& operator=(const PlaybackContext&) = delete;

  FontProvider Fonts() const { return fonts_; }
  const std::shared_ptr<scene::ContainerNode>& Scene();

  void SaveState();
  // Goes back to a saved state, and forgets it with those that were saved after it. Counted from
  // the last one, which is -1, or from the first one, which is 1. A number that none has stands for
  // the last one; nothing where there is none at all.
  void RestoreState(int which = -1);

  // To the scene and, where there is one, to the raster layer.
  void AddNode(std::shared_ptr<scene::SceneNode> node);
  void AddTransformedNode(std::shared_ptr<scene::SceneNode> node);
  void ResetOutputs();

  // Changes the picture where the node lies, which itself is not drawn. Both are in the coordinates
  // of the records, and nothing of the node may lie outside the area.
  void Combine(scene::SceneNode& node, const RectangleF& area, RasterOperation operation);

 private:
  void AddCombined();

  const MetafileHeaderReader& header_;
  FontProvider fonts_;

 public:
  GdiObjectTable objects;
  DeviceContextState state;

 private:
  std::vector<SavedDeviceState> savedStates_;
  LayerBuilder layers_;
  std::unique_ptr<RasterLayer> rasterLayer_;  // made when it is first needed
};

}  // namespace korvo::metafile
