/*
 * Names the numbers in the type field of EMF+ records, by which the player chooses what to do. The
 * field is cast without a check, which the fixed 16-bit type allows for unlisted numbers too.
 */
#pragma once

#include <cstdint>

namespace korvo::metafile {

// The record types of [MS-EMFPLUS] that are played.
enum class EmfPlusRecordType : uint16_t {
  kHeader = 0x4001,
  // Ends the playing of a comment, whatever follows it there.
  kEndOfFile = 0x4002,
  kGetDC = 0x4004,
  // Handled in Play itself, before the families of records are asked.
  kObject = 0x4008,
  kClear = 0x4009,
  kFillRects = 0x400A,
  kDrawRects = 0x400B,
  kFillPolygon = 0x400C,
  kDrawLines = 0x400D,
  kFillEllipse = 0x400E,
  kDrawEllipse = 0x400F,
  kFillPie = 0x4010,
  kDrawPie = 0x4011,
  kDrawArc = 0x4012,
  kFillRegion = 0x4013,
  kFillPath = 0x4014,
  kDrawPath = 0x4015,
  kFillClosedCurve = 0x4016,
  kDrawClosedCurve = 0x4017,
  kDrawCurve = 0x4018,
  kDrawBeziers = 0x4019,
  kDrawImage = 0x401A,
  kDrawImagePoints = 0x401B,
  kDrawString = 0x401C,
  kSave = 0x4025,
  kRestore = 0x4026,
  kBeginContainer = 0x4027,
  // Only saves the state, as kSave does; kBeginContainer also maps a source rectangle onto a
  // target.
  kBeginContainerNoParams = 0x4028,
  kEndContainer = 0x4029,
  kSetWorldTransform = 0x402A,
  kResetWorldTransform = 0x402B,
  kMultiplyWorldTransform = 0x402C,
  kTranslateWorldTransform = 0x402D,
  kScaleWorldTransform = 0x402E,
  kRotateWorldTransform = 0x402F,
  kSetPageTransform = 0x4030,
  kResetClip = 0x4031,
  kSetClipRect = 0x4032,
  kSetClipPath = 0x4033,
  kSetClipRegion = 0x4034,
  kOffsetClip = 0x4035,
  kDrawDriverString = 0x4036
};

}  // namespace korvo::metafile
