/*
 * Holds the state of one playback and sends each drawn node to the vector layers and, once it
 * exists, to the raster layer. The raster layer is created by the first Combine; its results are
 * fetched lazily, before the next node is added or the scene is handed out.
 */
#include "metafile/playback/playback_context.h"

#include <iterator>
#include <utility>

#include "metafile/playback/raster_layer.h"
#include "scene/budget.h"

namespace korvo::metafile {

PlaybackContext::PlaybackContext(const MetafileHeaderReader& header, FontProvider fonts)
    : header_(header),
      fonts_(fonts),
      objects(header.IsEmf() ? GdiObjectTable::ForEmf(fonts)
                             : GdiObjectTable::ForWmf(header.WmfObjectCount())),
      state(objects, header, fonts),
      layers_(state.clip, *state.mapping, header.BoundsF()) {}

PlaybackContext::~PlaybackContext() {
  // Gives back the states that were saved but never restored.
  scene::Budget::Spend(scene::Cost::kSavedStates, -std::ssize(savedStates_));
}

void PlaybackContext::SaveState() {
  scene::Budget::Spend(scene::Cost::kSavedStates);
  savedStates_.push_back(state.Save());
}

void PlaybackContext::RestoreState(int which) {
  if (savedStates_.empty()) return;
  const int64_t count = std::ssize(savedStates_);
  int64_t index = which < 0 ? count + which : int64_t{which} - 1;
  // With 3 saved states, -1 gives index 2 and 1 gives index 0. A `which` of 0 gives -1 and, like
  // anything out of range, falls back to the newest.
  if (index < 0 || index >= count) index = count - 1;
  // Moved out first, because the resize destroys this state and all later ones.
  const SavedDeviceState saved = std::move(savedStates_[index]);
  savedStates_.resize(index);
  scene::Budget::Spend(scene::Cost::kSavedStates, index - count);
  state.Restore(saved);
}

const std::shared_ptr<scene::ContainerNode>& PlaybackContext::Scene() {
  AddCombined();
  return layers_.Root();
}

void PlaybackContext::AddCombined() {
  if (!rasterLayer_) return;
  if (auto combined = rasterLayer_->TakeCombined()) layers_.AddUnclippedNode(std::move(combined));
}

void PlaybackContext::AddNode(std::shared_ptr<scene::SceneNode> node) {
  // Earlier combined output has to enter the layers first, or it would cover this node.
  AddCombined();
  if (rasterLayer_) rasterLayer_->AddNode(node);
  layers_.AddNode(std::move(node));
}

void PlaybackContext::AddTransformedNode(std::shared_ptr<scene::SceneNode> node) {
  AddCombined();
  if (rasterLayer_) rasterLayer_->AddTransformedNode(node);
  layers_.AddTransformedNode(std::move(node));
}

void PlaybackContext::ResetOutputs() {
  layers_.Reset();
  if (rasterLayer_) rasterLayer_->Reset();
}

void PlaybackContext::Combine(scene::SceneNode& node, const RectangleF& area,
                              RasterOperation operation) {
  if (!rasterLayer_) {
    rasterLayer_ = std::make_unique<RasterLayer>(state.clip, *state.mapping, header_.BoundsF(),
                                                 header_.PixelSize());
    // A new raster layer knows nothing of what was drawn before, which the operation needs as its
    // background.
    rasterLayer_->DrawScene(layers_.Root());
  }
  rasterLayer_->Combine(node, area, operation);
}

}  // namespace korvo::metafile
