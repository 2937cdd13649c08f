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
  RowReader(const BarRow& row, BarCodeReadType asked) : row_(row), asked_(asked) {}

  std::optional<DecodeResult> Read() const {
    if (row_.up.varies && row_.down.varies) return ReadFourStates();
    if (row_.up.varies || row_.down.varies) return ReadTwoHeights();
    return std::nullopt;
  }

 private:
  std::optional<DecodeResult> ReadFourStates() const {
    const auto rises = HeightClasses(row_.up), descends = HeightClasses(row_.down);
    if (!rises || !descends) return std::nullopt;
    std::string bars;
    for (size_t i = 0; i < row_.Size(); ++i) {
      bars += (*rises)[i] ? ((*descends)[i] ? 'F' : 'A') : ((*descends)[i] ? 'D' : 'T');
    }
    auto result = ReadAs(BarCodeReadType::OneCode,
                         [&] { return IntelligentMailDecoder::DecodeOriented(bars); });
    if (result) return result;
    result = ReadAs(BarCodeReadType::AustraliaPost,
                    [&] { return FourStateCustomerDecoder::DecodeOriented(bars); });
    if (result) return result;
    return ReadAs(BarCodeReadType::RM4SCC, [&] { return FourStateGroups::DecodeOriented(bars); });
  }

  std::optional<DecodeResult> ReadTwoHeights() const {
    const auto isTall = HeightClasses(row_.up.varies ? row_.up : row_.down);
    if (!isTall) return std::nullopt;
    std::string bars;
    for (const bool tall : *isTall) bars += tall ? 'H' : 'L';
    // The right way up, all bars stand on one line.
    if (row_.down.varies) std::ranges::reverse(bars);
    const auto read = [&](BarCodeReadType type, bool isPlanet) {
      auto result = ReadAs(type, [&] { return PostnetDigitTables::Decode(bars, isPlanet); });
      // A part of such a code is one itself for every tenth check digit.
      if (result && IsPartOfLonger(isPlanet)) result.reset();
      return result;
    };
    if (auto result = read(BarCodeReadType::Postnet, false)) return result;
    return read(BarCodeReadType::Planet, true);
  }

  // With what stands behind a gap it may be as long as codes usually are. One of another length is
  // what is left of a longer one wherever something stands there.
  bool IsPartOfLonger(bool isPlanet) const {
    const auto isUsual = [&](int before, int behind) {
      return PostnetDigitTables::IsUsualLength(row_.Size() + before + behind, isPlanet);
    };
    const auto [isWhole, isCutClose, before, behind] = row_.lookAround();
    if (!isWhole) return true;
    if (!isUsual(0, 0)) return isCutClose || before > 0 || behind > 0;
    return (before > 0 && isUsual(before, 0)) || (behind > 0 && isUsual(0, behind)) ||
           (before > 0 && behind > 0 && isUsual(before, behind));
  }

  template <typename Decode>
  std::optional<DecodeResult> ReadAs(BarCodeReadType type, Decode decode) const {
    if (!Contains(asked_, type)) return std::nullopt;
    const std::optional<PostalText> text = decode();
    if (!text) return std::nullopt;
    DecodeResult result(text->text, type);
    result.checkText = text->checkText;
    result.points.assign(row_.corners.begin(), row_.corners.end());
    double angle = row_.angle;
    // Bars of two heights tell it themselves.
    const bool isUpsideDown = row_.up.varies ? text->isUpsideDown : true;
    if (isUpsideDown) {
      std::rotate(result.points.begin(), result.points.begin() + 2, result.points.end());
      angle += 180;
    }
    result.angle = static_cast<float>(angle < 0 ? angle + 360 : angle);
    result.confidence = static_cast<float>(row_.regularity);
    return result;
  }

  const BarRow& row_;
  const BarCodeReadType asked_;
};

}  // namespace

std::optional<DecodeResult> ReadBarRow(const BarRow& row, BarCodeReadType asked) {
  return RowReader(row, asked).Read();
}

}  // namespace korvo::scanner
