#pragma once

#include <cstdint>
#include <memory>

#include "metafile/emfplus/emf_plus_object_record.h"
#include "metafile/emfplus/emf_plus_objects.h"
#include "metafile/emfplus/emf_plus_playback_state.h"
#include "metafile/emfplus/emf_plus_record_type.h"
#include "metafile/emfplus/emf_plus_units.h"
#include "metafile/playback/layer_builder.h"
#include "metafile/playback/metafile_header.h"
#include "metafile/playback/metafile_reader.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Plays the EMF+ records of a metafile, which stand inside its EMF comments.
class EmfPlusPlayer {
 public:
  // Both must outlive the player.
  EmfPlusPlayer(const MetafileHeaderReader& header, MetafileRenderContext& context);

  // Whether the EMF comment holds EMF+ records.
  static bool IsEmfPlus(MetafileReader comment);
  // Plays those of one comment.
  void Play(MetafileReader& comment, bool stopOnIncomplete);

  // Whether the last comment leaves the drawing to the EMF records that follow.
  bool WaitsForEmf() const { return waitsForEmf_; }
  // What they drew, below everything that comes later.
  void AddEmfScene(std::shared_ptr<scene::ContainerNode> emfScene);

  const std::shared_ptr<scene::ContainerNode>& GetScene() const { return layers_.Root(); }

 private:
  struct Record {
    EmfPlusRecordType type;
    uint16_t flags;
    MetafileReader& data;

    uint8_t ObjectId() const { return static_cast<uint8_t>(flags); }
    bool Has(uint16_t flag) const { return (flags & flag) != 0; }
  };

  void PlayRecord(const Record& record);
  // Each plays the records of its family; false for others.
  bool PlayStateRecord(const Record& record);
  bool PlayTransformRecord(const Record& record);
  bool PlayClipRecord(const Record& record);
  bool PlayImageRecord(const Record& record);
  bool PlayTextRecord(const Record& record);
  void PlayShapeRecord(const Record& record);

  scene::SharedBrush ReadBrush(const Record& record);
  VectorPath ReadShape(const Record& record);
  VectorPath ReadCurve(const Record& record);
  // Null where it cannot be played.
  std::shared_ptr<scene::SceneNode> GetNode(const EmfPlusImageObject& image);
  VectorPath GetStoredPath(uint8_t id) const;
  VectorPath GetStoredRegion(uint8_t id) const;
  void DrawLines(VectorPath path, const EmfPlusPenObject& pen);
  scene::SharedFont MakeFont(const EmfPlusFontObject& font) const;
  void DrawString(MetafileReader& data, const EmfPlusFontObject& font, drawing::ArgbColor color);
  void DrawDriverString(MetafileReader& data, const EmfPlusFontObject& object,
                        drawing::ArgbColor color);

  MetafileRenderContext& context_;
  EmfPlusUnitConverter units_;
  EmfPlusObjectTable objects_;
  EmfPlusObjectRecord objectRecord_;
  EmfPlusPlaybackState state_;
  LayerBuilder layers_;
  bool waitsForEmf_ = false;
};

}  // namespace korvo::metafile
