#pragma once

#include <optional>

#include "metafile/playback/metafile_player_base.h"
#include "metafile/playback/metafile_regions.h"
#include "metafile/playback/playback_device.h"
#include "metafile/wmf/wmf_record_type.h"

namespace korvo::metafile {

// Plays the records of a WMF, or measures what they draw.
class WmfPlayer : public MetafilePlayerBase {
 public:
  using MetafilePlayerBase::MetafilePlayerBase;

  // The first window that the records set, from (0, 0) on. Without one, the bounds of what they
  // draw; nothing where they draw nothing. Throws what breaks the playback off.
  std::optional<RectangleF> MeasureBounds();

 protected:
  std::shared_ptr<scene::ContainerNode> Run() override;
  // Up to the end of the file, or to the first record that does not fit into it.
  void PlayRecords();
  // The record begins behind its size and type, and ends where it ends. False ends the playback.
  virtual bool PlayRecord(WmfRecordType type, WmfRecordReader& record);

 private:
  // Each plays the types of its family; false for others.
  bool PlayStateRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayMappingRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayClipRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayObjectRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayDrawingRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayRegionRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayTextRecord(WmfRecordType type, WmfRecordReader& record);
  bool PlayImageRecord(WmfRecordType type, WmfRecordReader& record);

  std::shared_ptr<GdiObject> ReadObject(WmfRecordType type, WmfRecordReader& record);
  void SelectClipRegion(uint32_t handle);
  void TextOut(WmfRecordReader& record);
  void ExtTextOut(WmfRecordReader& record);
  std::optional<std::vector<PointF>> ReadAdvances(WmfRecordReader& record, TextView text, int count,
                                                  int options);
  void DrawText(TextRun run);
  // Without an image, only some operations draw.
  void DrawDib(RasterOperation operation, WmfRecordReader* dib, const RectangleF& source,
               const RectangleF& target);
  std::vector<uint8_t> ReadDib(WmfRecordReader& record);

  DeviceContextState& State() { return device_->State(); }

  PlaybackDevice* device_ = nullptr;  // while records are played
  SizeF firstWindowExtent_;
};

}  // namespace korvo::metafile
