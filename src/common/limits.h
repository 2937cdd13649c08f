#pragma once

#include <cstddef>
#include <cstdint>

// What the library refuses, so that no file or caller can make it run for ever or eat all memory.
namespace korvo::limits {

inline constexpr int kMaxImageSide = 32767;
inline constexpr int64_t kMaxImagePixels = 150'000'000;
// Drawing coordinates and regions end here, on both sides of 0.
inline constexpr int kMaxCoordinate = 4'194'304;
inline constexpr size_t kMaxRegionCorners = 1'000'000;
inline constexpr int64_t kMaxRegionSpans = 25'000'000;  // corners beside edges, over all edges
inline constexpr int64_t kMaxFileBytes = 1'000'000'000;
inline constexpr int64_t kMaxMemoryStreamBytes = 2'147'483'647;

inline constexpr int kMaxScanLines = 100'000;  // of one scan for linear symbols

// Fonts
inline constexpr int kMaxFontFolderDepth = 16;
inline constexpr int kMaxFontFiles = 20'000;
inline constexpr int kMaxCollectionFaces = 1024;
inline constexpr int kMaxNameStrings = 1024;
inline constexpr int kMaxNameBytes = 1024;         // of one string
inline constexpr size_t kMaxNamesOfFile = 10'000;  // over all faces of a collection
inline constexpr int kMaxMappedCodes = 0x110000;
inline constexpr int kMaxUnknownFontNames = 1024;  // remembered as not installed
inline constexpr int kMaxFallbackCharacters = 4096;
inline constexpr int kMaxLayoutCharacters = 65'536;  // of a text that is broken into lines

// Regular expressions
inline constexpr int kMaxPatternDepth = 1000;                // groups within groups
inline constexpr size_t kMaxMatchStackBytes = 64 << 20;      // of places to go back to
inline constexpr int64_t kMaxPatternNodes = 50'000;          // with every pass of a repeat
inline constexpr int64_t kMaxForecastSteps = 1'000'000'000;  // nodes times units of the text
inline constexpr int64_t kMaxForecastBytes = 512 << 20;

// One metafile with everything that is nested in it
inline constexpr int kMaxNestedMetafiles = 4;
inline constexpr int64_t kMaxSceneNodes = 1'000'000;
inline constexpr int64_t kMaxSceneVisits = 10'000'000;
inline constexpr int64_t kMaxScenePixels = 100'000'000;  // decoded or combined
inline constexpr int64_t kMaxClipVertices = 5'000'000;
inline constexpr int64_t kMaxSavedStates = 4096;
inline constexpr int kMaxPictureSeconds = 10;  // of processor time
inline constexpr int64_t kMaxEmbeddedImagePixels = 64'000'000;

}  // namespace korvo::limits
