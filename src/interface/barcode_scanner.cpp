/*
 * Offers barcode scanning as C functions over files and streams. Each function builds a
 * ScannerEngine with one of four small helpers, and then passes it on for a list of texts, a list
 * of BarcodeInfo objects or a single text. The helpers are called within the body given to Scan,
 * so they run inside Call, as the scan itself does. An engine serves one scan: it is moved into
 * the scanner and not used again.
 */
#include "scanner/barcode_scanner.h"

#include "interface/barcode_info.h"
#include "interface/export.h"
#include "interface/shims/streams.h"
#include "values/text_encoding.h"

namespace korvo::interface {
namespace {

using scanner::ScannerEngine;

// 0 stands for all.
BarCodeReadType ReadType(int32_t type) {
  // The number is read as one BarCodeType and turned into its flag. BarcodeInfo reports a
  // BarCodeReadType, a different enum, so a number read there is not meant to be passed here.
  return type == 0 ? BarCodeReadType::AllSupportedTypes
                   : ToReadTypeFlag(static_cast<BarCodeType>(type));
}

// The letters of the exported names tell their arguments: a file, a stream, a barcode type, and
// whether check characters are included.

ScannerEngine F(const char* path) { return ScannerEngine(PtrToPath(path)); }

ScannerEngine FB(const char* path, int32_t type) {
  const BarCodeReadType readType = ReadType(type);  // refused before the file is read
  return ScannerEngine(PtrToPath(path), readType);
}

// Without a type the engine's own default decides what is looked for; SB with type 0 names
// AllSupportedTypes outright.
ScannerEngine S(Handle stream) { return ScannerEngine(*ResolveObject<Stream>(stream)); }

ScannerEngine SB(Handle stream, int32_t type) {
  // A statement of its own fixes the order: a refused type leaves the stream unread. As two
  // arguments of one call, either could be evaluated first.
  const BarCodeReadType readType = ReadType(type);
  return ScannerEngine(*ResolveObject<Stream>(stream), readType);
}

// Leaving out the flag means false, so ScanF, ScanS and Scan ask for texts without check
// characters.
IntPtrArray Texts(ScannerEngine engine, bool includeCheckSum = false) {
  return GetIntPtrArray(scanner::BarcodeScanner::Scan(std::move(engine), includeCheckSum));
}

IntPtrArray Infos(ScannerEngine engine) {
  std::vector<BarcodeInfo> infos;
  // One info is made for each record, in the scanner's order; no records give an empty list.
  for (const auto& record : scanner::BarcodeScanner::ScanInfo(std::move(engine))) {
    infos.push_back(BarcodeInfo::FromResult(record));
  }
  return GetIntPtrArray(infos);
}

// The first scan also makes the code pages of old systems known; see Encoding_GetEncoding.
template <typename Body>
auto Scan(ErrorSlot error, Body&& body) {
  values::TextEncoding::RegisterLegacyPages();
  return Call(error, body);
}

}  // namespace

// There is no flag for check characters here, since each info carries them in its own checkSum
// field.
KORVO_EXPORT IntPtrArray BarcodeScanner_ScanInfo(const char* path, ErrorSlot error) {
  return Scan(error, [&] { return Infos(F(path)); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanInfoFB(const char* path, int32_t type,
                                                   ErrorSlot error) {
  return Scan(error, [&] { return Infos(FB(path, type)); });
}

// The name has no letters, yet this takes a type as the FB forms do; ScanF is the one without it.
KORVO_EXPORT IntPtrArray BarcodeScanner_Scan(const char* path, int32_t type, ErrorSlot error) {
  return Scan(error, [&] { return Texts(FB(path, type)); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanF(const char* path, ErrorSlot error) {
  return Scan(error, [&] { return Texts(F(path)); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanFI(const char* path, uint8_t includeCheckSum,
                                               ErrorSlot error) {
  // The byte becomes a bool, so any value but 0 includes the check characters.
  return Scan(error, [&] { return Texts(F(path), includeCheckSum); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanFBI(const char* path, int32_t type,
                                                uint8_t includeCheckSum, ErrorSlot error) {
  // For example, type 0 with flag 1 scans for AllSupportedTypes and includes the check characters.
  return Scan(error, [&] { return Texts(FB(path, type), includeCheckSum); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanS(Handle stream, ErrorSlot error) {
  return Scan(error, [&] { return Texts(S(stream)); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanSI(Handle stream, uint8_t includeCheckSum,
                                               ErrorSlot error) {
  return Scan(error, [&] { return Texts(S(stream), includeCheckSum); });
}

KORVO_EXPORT IntPtrArray BarcodeScanner_ScanSBI(Handle stream, int32_t type,
                                                uint8_t includeCheckSum, ErrorSlot error) {
  return Scan(error, [&] { return Texts(SB(stream, type), includeCheckSum); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOne(const char* path, ErrorSlot error) {
  // The flag is left to ScanOne's own default; the default of Texts plays no part here.
  return Scan(error, [&] { return scanner::BarcodeScanner::ScanOne(F(path)); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOneFI(const char* path, uint8_t includeCheckSum,
                                            ErrorSlot error) {
  return Scan(error, [&] { return scanner::BarcodeScanner::ScanOne(F(path), includeCheckSum); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOneFBI(const char* path, int32_t type,
                                             uint8_t includeCheckSum, ErrorSlot error) {
  return Scan(error,
              [&] { return scanner::BarcodeScanner::ScanOne(FB(path, type), includeCheckSum); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOneS(Handle stream, ErrorSlot error) {
  return Scan(error, [&] { return scanner::BarcodeScanner::ScanOne(S(stream)); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOneSI(Handle stream, uint8_t includeCheckSum,
                                            ErrorSlot error) {
  return Scan(error, [&] { return scanner::BarcodeScanner::ScanOne(S(stream), includeCheckSum); });
}

KORVO_EXPORT char* BarcodeScanner_ScanOneSBI(Handle stream, int32_t type, uint8_t includeCheckSum,
                                             ErrorSlot error) {
  return Scan(error,
              [&] { return scanner::BarcodeScanner::ScanOne(SB(stream, type), includeCheckSum); });
}

}  // namespace korvo::interface
