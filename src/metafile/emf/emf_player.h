#pragma once

#include "metafile/emf/emf_record_type.h"
#include "metafile/playback/metafile_reader.h"
#include "metafile/playback/scene_device.h"

namespace korvo::metafile {

// Plays the records of an EMF, one at a time, on a device. Whoever plays the file finds them.
class EmfPlayer {
 public:
  // The device must outlive the player. Without `emulateRasterOps` bitmaps that should be combined
  // with the picture are drawn plainly.
  EmfPlayer(SceneDevice& device, bool emulateRasterOps)
      : device_(device), state_(device.State()), emulateRasterOps_(emulateRasterOps) {}

  // The record begins behind its type and size, and ends where it ends.
  void PlayRecord(EmfRecordType type, MetafileReader& record);

  // Whether a record was met that is not drawn here.
  bool IsIncomplete() const { return incomplete_; }

 private:
  // Each plays the types of its family; false for others.
  bool PlayStateRecord(EmfRecordType type, MetafileReader& record);
  bool PlayObjectRecord(EmfRecordType type, MetafileReader& record);
  bool PlayDrawingRecord(EmfRecordType type, MetafileReader& record);
  bool PlayPathRecord(EmfRecordType type, MetafileReader& record);
  bool PlayTextRecord(EmfRecordType type, MetafileReader& record);
  bool PlayBitmapRecord(EmfRecordType type, MetafileReader& record);
  bool PlayAreaRecord(EmfRecordType type, MetafileReader& record);

  void ExtSelectClipRegion(MetafileReader& record);
  void PolyDraw(MetafileReader& record, bool is16Bit);
  void DrawRegion(EmfRecordType type, MetafileReader& record);

  // The fields of a record that draws a bitmap. The reader then stands at the bitmap.
  struct Blit;
  void DrawBlit(const Blit& blit, MetafileReader& record);
  void AlphaBlend(MetafileReader& record);

  // What all texts of a record share.
  TextRun ReadTextMode(MetafileReader& record) const;
  // The record stands at one of its texts; characters and advances lie behind all of them.
  void PlayTextObject(EmfRecordType type, MetafileReader record, TextRun run);
  void SmallTextOut(MetafileReader& record);

  SceneDevice& device_;
  DeviceContextState& state_;
  bool emulateRasterOps_;
  bool incomplete_ = false;
};

}  // namespace korvo::metafile
