/*
 * Turns a scanner's record into the object that callers hold and exposes its fields twice: through
 * a table of named members and through C functions that take a handle. FromResult fills the
 * object. Vertexes is the one path to the corners, so ToString, the table and the exported getter
 * agree on when there are none and when a list is too short. The exported functions do their work
 * inside Call, which is given the caller's error slot.
 */
#include "interface/barcode_info.h"

#include "common/numbers.h"
#include "interface/export.h"
#include "interface/shims/geometry.h"
#include "values/number_text.h"

namespace korvo::interface {

using values::ToText;

// The braces fill the fields by position, so this list must follow the order of declaration in
// BarcodeInfo.
BarcodeInfo BarcodeInfo::FromResult(const scanner::ScanResultRecord& record) {
  BarcodeInfo info{record.readType, record.text,      record.checkText, {},
                   record.bytes,    record.confidence};
  // An empty list leaves cornerPoints unset, so that Vertexes can tell "none reported" from a list
  // that is too short.
  if (!record.corners.empty()) info.cornerPoints = record.corners;
  return info;
}

std::optional<std::vector<Point>> BarcodeInfo::Vertexes() const {
  if (!cornerPoints) return std::nullopt;
  std::vector<Point> vertexes(cornerPoints->size());
  // The count is fixed: with three corners, reading index 3 fails and no partial list is returned.
  for (int i = 0; i < 4; ++i) At(vertexes, i) = At(*cornerPoints, i);
  return vertexes;
}

Text BarcodeInfo::ToString() const {
  const auto vertexes = Vertexes();
  if (!vertexes) throw NullReferenceException("Arg_NullReferenceException");
  const std::string_view type = NameOf(readType);
  Text text = u"DataString: " + dataString + u"; BarCodeReadType: " +
              Text(type.begin(), type.end()) + u"; Vertexes: ";
  for (int i = 0; i < 4; ++i) {
    // The plain index stays in range because Vertexes has already thrown for fewer than four
    // corners.
    const Point point = (*vertexes)[i];
    if (i > 0) text += u", ";
    text += u"{X=" + ToText(point.x) + u",Y=" + ToText(point.y) + u"}";
  }
  return text;
}

template <>
const Members& MembersOf<std::vector<Point>>() {
  return ArrayMembers<std::vector<Point>>();
}

template <>
const Members& MembersOf<BarcodeInfo>() {
  static const Members members = {
      Field("BarCodeReadType", &BarcodeInfo::readType),
      Field("DataString", &BarcodeInfo::dataString),
      Property("checkSum", &BarcodeInfo::checkSum),
      Property("Vertexes",
               [](const BarcodeInfo& info) {
                 // Missing corners give an empty Object here, while ToString throws for them.
                 const auto vertexes = info.Vertexes();
                 return vertexes ? Box(*vertexes) : Object();
               }),
      Method("ToString", &BarcodeInfo::ToString),
  };
  return members;
}

KORVO_EXPORT int32_t BarcodeInfo_get_BarCodeReadType(Handle info, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<BarcodeInfo>(info)->readType; });
}

KORVO_EXPORT void BarcodeInfo_set_BarCodeReadType(Handle info, int32_t value, ErrorSlot error) {
  // The cast accepts any number; a later ToString looks up the name of whatever was stored.
  Call(error,
       [&] { ResolveObject<BarcodeInfo>(info)->readType = static_cast<BarCodeReadType>(value); });
}

KORVO_EXPORT IntPtrArray BarcodeInfo_get_Vertexes(Handle info, ErrorSlot error) {
  return Call(error, [&] {
    const auto vertexes = ResolveObject<BarcodeInfo>(info)->Vertexes();
    // Without corners the caller gets an empty array and no error.
    return vertexes ? GetIntPtrArray(*vertexes) : IntPtrArray{};
  });
}

KORVO_EXPORT char* BarcodeInfo_get_DataString(Handle info, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<BarcodeInfo>(info)->dataString; });
}

KORVO_EXPORT void BarcodeInfo_set_DataString(Handle info, const char* text, ErrorSlot error) {
  Call(error, [&] { ResolveObject<BarcodeInfo>(info)->dataString = PtrToString(text); });
}

KORVO_EXPORT char* BarcodeInfo_ToString(Handle info, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<BarcodeInfo>(info)->ToString(); });
}

KORVO_EXPORT char* BarcodeInfo_checkSum(Handle info, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<BarcodeInfo>(info)->checkSum; });
}

}  // namespace korvo::interface
