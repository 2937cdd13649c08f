/*
 * Walks the records from the start just to gather the pieces of an EMF. What PlayRecord returns
 * steers the walk: the first record that is no such piece ends it, and so does the piece that
 * fills the announced size. The bytes are handed out only if the last piece seen completed them.
 */
#include "metafile/wmf/embedded_emf_extractor.h"

namespace korvo::metafile {

std::vector<uint8_t> EmbeddedEmfExtractor::Extract(const MetafileHeaderReader& header) {
  MetafileRenderContext context;
  EmbeddedEmfExtractor extractor(header, context);
  extractor.PlayRecords();
  if (!extractor.isComplete_) return {};
  return std::move(extractor.collected_);
}

bool EmbeddedEmfExtractor::PlayRecord(WmfRecordType type, WmfRecordReader& record) {
  constexpr int kComment = 15;
  constexpr uint32_t kIdentifier = 0x43464D57, kEmfPiece = 1, kVersion = 0x10000;  // "WMFC"
  if (type != WmfRecordType::kEscape || record.ReadUInt16() != kComment) return false;
  record.Skip(2);
  if (record.ReadUInt32() != kIdentifier || record.ReadUInt32() != kEmfPiece ||
      record.ReadUInt32() != kVersion) {
    return false;
  }
  record.Skip(6);  // checksum and flags
  const int32_t pieces = record.ReadInt32(), size = record.ReadInt32();
  const int32_t sizeLeft = record.ReadInt32(), wholeSize = record.ReadInt32();
  const auto piece = record.ReadBytes(size);
  collected_.insert(collected_.end(), piece.begin(), piece.end());
  ++piecesSeen_;
  const int64_t collected = std::ssize(collected_);
  // Set anew with each piece. With pieces of 8000 and 2000 bytes and a whole size of 10000, the
  // first leaves 2000 and the walk goes on; after the second the sum, the rest of 0 and the count
  // of 2 all agree.
  isComplete_ = collected == wholeSize && sizeLeft == 0 && pieces == piecesSeen_;
  return collected < wholeSize;
}

}  // namespace korvo::metafile
