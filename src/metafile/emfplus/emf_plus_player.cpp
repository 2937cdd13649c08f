/*
 * Walks the EMF+ records inside EMF comments and carries them out on state that lasts from one
 * comment to the next. Play cuts out the data of each record and hands it to the object record or
 * to PlayRecord, which asks one family of records after another. Stored objects are found again by
 * the number in the flags of later records. Transform and clip records change the state that the
 * layers were given at construction.
 */
#include "metafile/emfplus/emf_plus_player.h"

#include <utility>

#include "metafile/playback/metafile_player_base.h"

namespace korvo::metafile {
namespace {

constexpr uint32_t kEmfPlusComment = 0x2B464D45;  // "EMF+"
constexpr uint16_t kAppends = 0x2000;

// Bits 8 to 11 hold the mode, beside the object number in the low byte: 0x0301 is mode 3 with
// object 1. Values up to 15 can result, and the clip state turns away those it does not know.
drawing::CombineMode ModeOf(uint16_t flags) {
  return static_cast<drawing::CombineMode>(flags >> 8 & 0xF);
}

bool HasArea(const RectangleF& r) { return r.width != 0 && r.height != 0; }

}  // namespace

// Members are made in the order of their declaration, so state_ has to stay declared before
// layers_, which receives its clip and transform.
EmfPlusPlayer::EmfPlusPlayer(const MetafileHeaderReader& header, MetafileRenderContext& context)
    : context_(context),
      objectRecord_(objects_, units_, context),
      state_(header.BoundsF()),
      layers_(state_.clip, state_.transform, header.BoundsF()) {}

// Works on its own copy of the reader, as Play reads the size and the signature again. The size
// must cover at least the four bytes of the signature.
bool EmfPlusPlayer::IsEmfPlus(MetafileReader comment) {
  return comment.Remaining() >= 8 && comment.ReadUInt32() >= 4 &&
         comment.ReadUInt32() == kEmfPlusComment;
}

void EmfPlusPlayer::Play(MetafileReader& comment, bool stopOnIncomplete) {
  constexpr int kHeader = 8;
  waitsForEmf_ = false;
  const int64_t size = comment.ReadUInt32();
  MetafileReader records(comment.ReadUpTo(size));
  records.Skip(4);  // what tells the kind of the comment
  // A failure noted during an earlier comment counts too; then no record of this one is played.
  while (records.Remaining() >= kHeader && !(stopOnIncomplete && context_.failed)) {
    const auto type = static_cast<EmfPlusRecordType>(records.ReadUInt16());
    const uint16_t flags = records.ReadUInt16();
    // The stored size includes the header: 28 leaves 20 bytes, which are the data size and 16
    // bytes of data. In 64 bits, a size below 8 turns negative instead of wrapping, and ends the
    // comment, since the next record cannot be found.
    const int64_t recordSize = int64_t{records.ReadUInt32()} - kHeader;
    if (recordSize < 0 || type == EmfPlusRecordType::kEndOfFile) return;
    const bool isWhole = recordSize <= records.Remaining();
    // Cut out before anything is played, so a record that reads too little or fails does not shift
    // the start of the next.
    MetafileReader data(records.ReadUpTo(recordSize));
    MetafilePlayerBase::SkipDamaged(isWhole, [&] {
      const int64_t dataSize = data.ReadUInt32();
      if (type == EmfPlusRecordType::kObject) {
        objectRecord_.Handle(flags, data.ReadUpTo(dataSize));
      } else {
        PlayRecord({type, flags, data});
      }
    });
  }
}

void EmfPlusPlayer::AddEmfScene(std::shared_ptr<scene::ContainerNode> emfScene) {
  // Ends what was drawn so far, so that the EMF scene comes above it and later records above both.
  layers_.CloseLayer();
  layers_.Root()->children.push_back(std::move(emfScene));
}

void EmfPlusPlayer::PlayRecord(const Record& record) {
  // The first family that knows the type ends the search. A family has to return false before it
  // reads any data, or the next would start in the middle.
  if (PlayStateRecord(record) || PlayTransformRecord(record) || PlayClipRecord(record)) return;
  if (PlayImageRecord(record) || PlayTextRecord(record)) return;
  PlayShapeRecord(record);
}

bool EmfPlusPlayer::PlayStateRecord(const Record& record) {
  MetafileReader& data = record.data;
  switch (record.type) {
    case EmfPlusRecordType::kHeader:
      data.Skip(8);  // version and flags
      if (const uint32_t dpi = data.ReadUInt32(); dpi != 0) units_.resolution = dpi;
      return true;
    case EmfPlusRecordType::kGetDC:
      waitsForEmf_ = true;
      return true;
    case EmfPlusRecordType::kClear:
      layers_.PaintBackground(data.ReadArgbColor());
      return true;
    case EmfPlusRecordType::kSave:
    // Containers share the stack of saved states with plain saves, and are found by index in the
    // same way.
    case EmfPlusRecordType::kBeginContainerNoParams:
      state_.Save(data.ReadUInt32());
      return true;
    case EmfPlusRecordType::kRestore:
    case EmfPlusRecordType::kEndContainer:
      state_.Restore(data.ReadUInt32());
      return true;
    case EmfPlusRecordType::kBeginContainer: {
      const RectangleF target = data.ReadRectF();
      // Writers disagree in which byte the unit stands.
      const int unit = record.ObjectId() != 0 ? record.ObjectId() : record.flags >> 8;
      const RectangleF source = units_.RectToPixels(unit, data.ReadRectF());
      // Saved before the transform changes, so that the end of the container brings the outer one
      // back. This happens even for an empty source, which has no mapping but is still ended by a
      // later record.
      state_.Save(data.ReadUInt32());
      if (HasArea(source)) {
        // Maps the source onto the target before the outer world applies: from (0, 0, 100, 100) to
        // (10, 10, 50, 50), x = 100 becomes 60.
        state_.transform.ApplyWorld(AffineMatrix::RectToRect(source, target),
                                    WorldTransformMode::kLeftMultiply);
      }
      return true;
    }
    default:
      return false;
  }
}

bool EmfPlusPlayer::PlayTransformRecord(const Record& record) {
  MetafileReader& data = record.data;
  const auto mode =
      record.Has(kAppends) ? WorldTransformMode::kRightMultiply : WorldTransformMode::kLeftMultiply;
  // Starts as the identity. The cases that break fill it and are applied with `mode` below; the
  // others return by themselves.
  AffineMatrix matrix;
  switch (record.type) {
    case EmfPlusRecordType::kSetWorldTransform:
      state_.transform.ApplyWorld(data.ReadXForm(), WorldTransformMode::kSet);
      return true;
    case EmfPlusRecordType::kResetWorldTransform:
      state_.transform.ApplyWorld({}, WorldTransformMode::kIdentity);
      return true;
    case EmfPlusRecordType::kSetPageTransform:
      // The low byte of the flags is a unit here, not an object number.
      state_.transform.SetPageScale(units_.ToPixels(record.ObjectId(), data.ReadSingle()));
      return true;
    case EmfPlusRecordType::kMultiplyWorldTransform:
      matrix = data.ReadXForm();
      break;
    case EmfPlusRecordType::kTranslateWorldTransform: {
      const PointF offset = data.ReadPointF();
      matrix.TranslatePrepend(offset.x, offset.y);
      break;
    }
    case EmfPlusRecordType::kScaleWorldTransform: {
      const PointF factors = data.ReadPointF();
      matrix.ScalePrepend(factors.x, factors.y);
      break;
    }
    case EmfPlusRecordType::kRotateWorldTransform:
      matrix.RotatePrepend(data.ReadSingle());
      break;
    default:
      return false;
  }
  state_.transform.ApplyWorld(matrix, mode);
  return true;
}

bool EmfPlusPlayer::PlayClipRecord(const Record& record) {
  const drawing::CombineMode mode = ModeOf(record.flags);
  switch (record.type) {
    case EmfPlusRecordType::kResetClip:
      state_.clip.Reset();
      return true;
    case EmfPlusRecordType::kSetClipRect:
      state_.ClipPath(VectorPath::FromRectangle(record.data.ReadRectF()), mode);
      return true;
    case EmfPlusRecordType::kSetClipPath:
      // A number without an object leaves the clip as it is, and the record still counts as
      // played.
      if (const auto* path = objects_.Find<scene::SharedPath>(record.ObjectId())) {
        state_.ClipPath(**path, mode);
      }
      return true;
    case EmfPlusRecordType::kSetClipRegion:
      if (const auto* region = objects_.Find<SharedEmfPlusRegion>(record.ObjectId())) {
        // ToPolygons already yields pixels, so this goes past ClipPath, which would transform a
        // second time.
        state_.clip.Combine((*region)->ToPolygons(state_.transform.GetTransform()), mode);
      }
      return true;
    case EmfPlusRecordType::kOffsetClip:
      state_.OffsetClip(record.data.ReadPointF());
      return true;
    default:
      return false;
  }
}

}  // namespace korvo::metafile
