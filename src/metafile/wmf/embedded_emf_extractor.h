#pragma once

#include <vector>

#include "metafile/wmf/wmf_player.h"

namespace korvo::metafile {

// Office programs put a whole EMF into the comments at the start of a WMF, in pieces.
class EmbeddedEmfExtractor : private WmfPlayer {
 public:
  // Empty unless all pieces are there, in front of all other records.
  static std::vector<uint8_t> Extract(const MetafileHeaderReader& header);

 private:
  using WmfPlayer::WmfPlayer;

  bool PlayRecord(WmfRecordType type, WmfRecordReader& record) override;

  std::vector<uint8_t> collected_;
  int32_t piecesSeen_ = 0;
  bool isComplete_ = false;
};

}  // namespace korvo::metafile
