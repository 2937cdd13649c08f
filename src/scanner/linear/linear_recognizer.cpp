#include "scanner/linear/linear_recognizer.h"

#include <algorithm>
#include <iterator>

#include "scanner/linear/code16k_reader.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/scan_line.h"

namespace korvo::scanner {
namespace {

constexpr int kRowsBetweenLines = 8;

// Whether two equal readings may be one symbol: they touch, or nearly.
bool AreNear(const DecodeResult& a, const DecodeResult& b) {
  const Rectangle p = a.BoundingBox(), q = b.BoundingBox();
  const int reach = 3 * kRowsBetweenLines;
  return p.x <= q.Right() + reach && q.x <= p.Right() + reach && p.y <= q.Bottom() + reach &&
         q.y <= p.Bottom() + reach;
}

}  // namespace

void ReadTypeResultGroups::Add(DecodeResult result) {
  auto group = std::ranges::find(groups_, result.readType, [](const auto& g) { return g.first; });
  if (group == groups_.end()) {
    groups_.push_back({result.readType, {}});
    group = std::prev(groups_.end());
  }
  for (DecodeResult& known : group->second) {
    if (known.Text() != result.Text() || known.rowNumber != result.rowNumber ||
        !AreNear(known, result)) {
      continue;
    }
    if (known.votes.IsEmpty()) known.votes.Add(known.storedText);
    known.votes.Add(result.Text());
    known.confidence = std::max(known.confidence, result.confidence);
    known.UniteAlignedBox(result);
    return;
  }
  group->second.push_back(std::move(result));
}

DecodeResultList ReadTypeResultGroups::Take() {
  DecodeResultList all;
  for (auto& [type, results] : groups_) std::ranges::move(results, std::back_inserter(all));
  groups_.clear();
  return all;
}

void LinearRecognizer::Process(ScanContext& context) {
  std::ranges::move(Recognize(context), std::back_inserter(context.Results()));
}

DecodeResultList LinearRecognizer::Recognize(ScanContext& context) {
  const ReaderSet readers(context.ReadTypeMask());
  ReadTypeResultGroups groups;
  if (readers.IsEmpty()) return {};
  const double right = context.Width() - 1;
  for (int y = 1; y < context.Height() && !context.IsTimedOut(); y += kRowsBetweenLines) {
    const double row = y;
    ScanLine line(context, groups, {{{0, row}, {right, row}, {right, row}, {0, row}}},
                  {context.Gray().Row(y), static_cast<size_t>(context.Width())});
    ScanLine turned = line.Turned();
    readers.DecodeLine(line);
    readers.DecodeLine(turned);
  }
  DecodeResultList results = groups.Take();
  Code16KReader::AssembleSymbols(results);
  return results;
}

}  // namespace korvo::scanner
