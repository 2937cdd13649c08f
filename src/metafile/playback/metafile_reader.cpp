/*
 * Turns the bytes of a record into numbers, texts, points, colours and matrices. Each read moves
 * the position on, so calls must follow the order of the fields. Arrays of numbers and points go
 * through ReadArray, which has Require confirm that the bytes are there before it allocates, then
 * calls the reader of a single value for each element. Coordinates from 32-bit fields are clamped
 * on the way, while 16-bit ones need no limit.
 */
#include "metafile/playback/metafile_reader.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace korvo::metafile {

namespace {

// std::clamp lets a NaN through, so callers pass integers or floats that ReadSingle has already
// checked. The integer -2147483648 becomes -1e9.
float ToCoordinate(float value) { return std::clamp(value, -1e9f, 1e9f); }

bool IsSurrogate(char32_t codePoint) { return codePoint >= 0xD800 && codePoint < 0xE000; }

}  // namespace

SizeF ScaleFactors::Apply(SizeF size) const {
  if (xDenom == 0 || yDenom == 0) {
    throw InvalidOperationException("An extent cannot be scaled by a fraction over 0.");
  }
  return {static_cast<float>(xNum) * size.width / static_cast<float>(xDenom),
          static_cast<float>(yNum) * size.height / static_cast<float>(yDenom)};
}

void RecordReader::Require(int64_t count, int64_t size) const {
  // Dividing what is left, instead of multiplying count by size, cannot overflow. With 10 bytes
  // left and a size of 4 the limit is 2, so 3 values throw, as does a negative count; 0 passes.
  if (count >= 0 && count <= Remaining() / size) return;
  throw IOException("A record that ends after " + std::to_string(Remaining()) +
                    " more bytes cannot hold " + std::to_string(count) + " values of " +
                    std::to_string(size) + " bytes.");
}

float MetafileReader::ReadSingle() {
  const float value = std::bit_cast<float>(ReadUInt32());
  if (!std::isfinite(value)) throw IOException("A record holds a number that is not finite.");
  return value;
}

template <typename T>
std::vector<T> MetafileReader::ReadArray(int64_t count, int64_t size, T (MetafileReader::*read)()) {
  // The size must be the number of bytes that one call of `read` consumes, or this check does not
  // cover the loop.
  Require(count, size);
  std::vector<T> values(static_cast<size_t>(count));
  for (T& value : values) value = (this->*read)();
  return values;
}

std::vector<int32_t> MetafileReader::ReadInt32Array(int64_t count) {
  return ReadArray<int32_t>(count, 4, &MetafileReader::ReadInt32);
}

std::vector<int32_t> MetafileReader::ReadInt16Array(int64_t count) {
  const auto values = ReadArray<int16_t>(count, 2, &MetafileReader::ReadInt16);
  return {values.begin(), values.end()};
}

std::vector<float> MetafileReader::ReadFloatArray(int64_t count) {
  return ReadArray(count, 4, &MetafileReader::ReadSingle);
}

std::vector<uint8_t> MetafileReader::ReadPointTypes(int64_t count) {
  const auto types = ReadBytes(count);
  return {types.begin(), types.end()};
}

Text MetafileReader::ReadUnicodeString(int64_t count) {
  if (count < 0) ReadBytes(count);  // throws
  // The minimum is taken before doubling, so a huge count cannot overflow. With a count of 5 and 7
  // bytes left, all 7 are read: they make 3 units, and the odd byte ends the text as U+FFFD.
  const auto bytes = ReadUpTo(std::min(count, Remaining()) * 2);
  Text units(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < units.size(); ++i) {
    units[i] = static_cast<char16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8);
  }
  Text text;
  for (size_t at = 0; at < units.size();) {
    const char32_t codePoint = NextCodePoint(units, at);
    // NextCodePoint has joined proper pairs, so a surrogate that arrives here stood alone and
    // would leave the text malformed.
    AppendCodePoint(text, IsSurrogate(codePoint) ? U'\uFFFD' : codePoint);
  }
  if (bytes.size() % 2 != 0) text += u'\uFFFD';
  return text;
}

Text MetafileReader::ReadAnsiString(int64_t count) {
  const auto bytes = ReadUpTo(count);
  return {bytes.begin(), bytes.end()};
}

float MetafileReader::ReadCoordinate() { return ToCoordinate(static_cast<float>(ReadInt32())); }

PointF MetafileReader::ReadPointL() {
  const float x = ReadCoordinate();
  return {x, ReadCoordinate()};
}

PointF MetafileReader::ReadPointS() {
  const float x = ReadInt16();
  return {x, static_cast<float>(ReadInt16())};
}

PointF MetafileReader::ReadPointF() {
  const float x = ToCoordinate(ReadSingle());
  return {x, ToCoordinate(ReadSingle())};
}

SizeF MetafileReader::ReadSizeL() {
  const PointF size = ReadPointL();
  return {size.x, size.y};
}

RectangleF MetafileReader::ReadRectL() {
  const PointF a = ReadPointL();
  const PointF b = ReadPointL();
  // Edges stored as 10, 20, 4, 8 give a rectangle at 4, 8 that is 6 wide and 12 high.
  return FromEdges(std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y));
}

RectangleF MetafileReader::ReadRectF() {
  const PointF location = ReadPointF();
  const PointF size = ReadPointF();
  return {location.x, location.y, size.x, size.y};
}

std::vector<PointF> MetafileReader::ReadPointLArray(int64_t count) {
  return ReadArray(count, 8, &MetafileReader::ReadPointL);
}
std::vector<PointF> MetafileReader::ReadPointSArray(int64_t count) {
  return ReadArray(count, 4, &MetafileReader::ReadPointS);
}
std::vector<PointF> MetafileReader::ReadPointFArray(int64_t count) {
  return ReadArray(count, 8, &MetafileReader::ReadPointF);
}

std::vector<std::vector<PointF>> MetafileReader::ReadPolyPoints(
    std::vector<PointF> (MetafileReader::*read)(int64_t)) {
  const uint32_t polygons = ReadUInt32();
  Skip(4);  // the sum of the counts that follow
  std::vector<std::vector<PointF>> points;
  // All counts come before the first point, so they are read as a whole. Counts of 3 and 4 then
  // take 7 points in sequence; a negative one throws in Require.
  for (const int32_t count : ReadInt32Array(polygons)) points.push_back((this->*read)(count));
  return points;
}

std::vector<std::vector<PointF>> MetafileReader::ReadPolyPointLArrays() {
  return ReadPolyPoints(&MetafileReader::ReadPointLArray);
}
std::vector<std::vector<PointF>> MetafileReader::ReadPolyPointSArrays() {
  return ReadPolyPoints(&MetafileReader::ReadPointSArray);
}

drawing::ArgbColor MetafileReader::ReadRgbColor() {
  const auto b = ReadBytes(4);
  return {255, b[0], b[1], b[2]};
}

drawing::ArgbColor MetafileReader::ReadArgbColor() { return ReadUInt32(); }

AffineMatrix MetafileReader::ReadXForm() {
  const auto m = ReadFloatArray(6);
  return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

ScaleFactors MetafileReader::ReadScaleFactors() {
  // The struct declares its members in the reverse of this reading order, so a positional
  // initialiser would mix them up.
  ScaleFactors factors;
  factors.xNum = ReadInt32();
  factors.xDenom = ReadInt32();
  factors.yNum = ReadInt32();
  factors.yDenom = ReadInt32();
  return factors;
}

}  // namespace korvo::metafile
