#include "scanner/postal/bar_row_reader.h"

#include <algorithm>
#include <string>
#include <vector>

#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// Whether each bar is a long one at this end. Nothing where the bars are of all lengths, as those
// of textures are.
std::optional<std::vector<bool>> HeightClasses(const BarRow::End& end) {
  constexpr float kLeastGap = 0.35f;  // of the whole range; by sharp
  std::vector<float> inks = end.ink;
  std::ranges::sort(inks);
  float gap = 0, middle = 0;
  for (size_t i = 1; i < inks.size(); ++i) {
    if (inks[i] - inks[i - 1] <= gap) continue;
    gap = inks[i] - inks[i - 1];
    middle = (inks[i] + inks[i - 1]) / 2;
  }
  if (gap < kLeastGap * (inks.back() - inks.front())) return std::nullopt;
  std::vector<bool> isLong;
  for (const float ink : end.ink) isLong.push_back(ink > middle);
  return isLong;
}

class RowReader {
 public:
  RowReader(const BarRow& row, const BarRow::Ends& ends, BarCodeReadType asked)
      : row_(row), up_(ends.up), down_(ends.down), asked_(asked) {}

  RowReading Read() {
    std::optional<DecodeResult> result;
    if (up_.varies && down_.varies) result = ReadFourStates();
    if (!result) {
      // What lies beside a code may look like longer bars at its other end, and those of another
      // code say something, too. They begin farther away.
      std::optional<DecodeResult> up, down;
      if (up_.varies) up = ReadTwoHeights(up_, {up_.reach, row_.common}, false);
      if (down_.varies) down = ReadTwoHeights(down_, {row_.common, down_.reach}, true);
      result = !down || (up && up_.begin <= down_.begin) ? std::move(up) : std::move(down);
    }
    return {std::move(result), isPart_};
  }
  // Not even what a part of a code would say.
  bool SaysNothing() const { return saysNothing_; }

 private:
  std::optional<DecodeResult> ReadFourStates() const {
    const auto rises = HeightClasses(up_), descends = HeightClasses(down_);
    if (!rises || !descends) return std::nullopt;
    std::string bars;
    for (size_t i = 0; i < row_.Size(); ++i) {
      bars += (*rises)[i] ? ((*descends)[i] ? 'F' : 'A') : ((*descends)[i] ? 'D' : 'T');
    }
    const auto read = [&](BarCodeReadType type, auto decode) -> std::optional<DecodeResult> {
      if (!Contains(asked_, type)) return std::nullopt;
      const std::optional<PostalText> text = decode(bars);
      if (!text) return std::nullopt;
      return ResultOf(*text, type, {up_.reach, down_.reach});
    };
    auto result = read(BarCodeReadType::OneCode, IntelligentMailDecoder::DecodeOriented);
    if (!result) {
      result = read(BarCodeReadType::AustraliaPost, FourStateCustomerDecoder::DecodeOriented);
    }
    if (!result) result = read(BarCodeReadType::RM4SCC, FourStateGroups::DecodeOriented);
    return result;
  }

  // The right way up, all bars stand on one line.
  std::optional<DecodeResult> ReadTwoHeights(const BarRow::End& end, BarRow::Reach reach,
                                             bool isUpsideDown) {
    const auto isTall = HeightClasses(end);
    if (!isTall) return std::nullopt;
    std::string bars;
    for (const bool tall : *isTall) bars += tall ? 'H' : 'L';
    if (isUpsideDown) std::ranges::reverse(bars);
    for (const auto type : {BarCodeReadType::Postnet, BarCodeReadType::Planet}) {
      if (!Contains(asked_, type)) continue;
      const bool isPlanet = type == BarCodeReadType::Planet;
      std::optional<PostalText> text = PostnetDigitTables::Decode(bars, isPlanet);
      if (!text) continue;
      // A part of such a code is one itself for every tenth check digit.
      saysNothing_ = false;
      if (IsPartOfLonger(isPlanet, reach)) continue;
      text->isUpsideDown = isUpsideDown;
      return ResultOf(*text, type, reach);
    }
    return std::nullopt;
  }

  // With what stands behind a gap it may be as long as codes usually are. One of another length is
  // what is left of a longer one wherever something stands there.
  bool IsPartOfLonger(bool isPlanet, BarRow::Reach reach) {
    const auto isUsual = [&](int before, int behind) {
      return PostnetDigitTables::IsUsualLength(row_.Size() + before + behind, isPlanet);
    };
    const auto [isWhole, mayGoOn, before, behind] = row_.lookAround(reach);
    if (!isWhole) return true;
    isPart_ = before > 0 || behind > 0;
    if (!isUsual(0, 0)) return mayGoOn || before > 0 || behind > 0;
    return (before > 0 && isUsual(before, 0)) || (behind > 0 && isUsual(0, behind)) ||
           (before > 0 && behind > 0 && isUsual(before, behind));
  }

  DecodeResult ResultOf(const PostalText& text, BarCodeReadType type, BarRow::Reach reach) const {
    DecodeResult result(text.text, type);
    result.checkText = text.checkText;
    const auto corners = row_.corners(reach);
    result.points.assign(corners.begin(), corners.end());
    double angle = row_.angle;
    if (text.isUpsideDown) {
      std::rotate(result.points.begin(), result.points.begin() + 2, result.points.end());
      angle += 180;
    }
    result.angle = static_cast<float>(angle < 0 ? angle + 360 : angle);
    result.confidence = static_cast<float>(row_.regularity);
    return result;
  }

  const BarRow& row_;
  const BarRow::End &up_, &down_;
  const BarCodeReadType asked_;
  bool saysNothing_ = true, isPart_ = false;
};

}  // namespace

RowReading ReadBarRow(const BarRow& row, BarCodeReadType asked) {
  const BarRow::Ends ends = row.MeasureEnds();
  RowReader reader(row, ends, asked);
  RowReading reading = reader.Read();
  if (reading.result || !reader.SaysNothing()) return reading;
  const BarRow::Ends shadedEnds = row.MeasureShadedEnds();
  return RowReader(row, shadedEnds, asked).Read();
}

}  // namespace korvo::scanner
