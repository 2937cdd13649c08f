/*
 * Holds the module pattern and run count of each length of one kind of symbol, and decodes
 * pictures too blurred for runs. The constructor fills both lists in step, so an index in one fits
 * the other. Recognize reads colours by such a pattern, turns them into edges and hands these to
 * the same DecodeRuns that takes the edges of a line.
 */
#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {
namespace {

// Of the parts between the guards.
DataBarSymbology::Shape ShapeOf(std::span<const DataBarReading::Part> parts) {
  using enum ModuleEqualizer::Module;
  const auto other = [](ModuleEqualizer::Module colour) { return colour == Dark ? Light : Dark; };
  DataBarSymbology::Shape shape = {Dark};  // the left guard's bar
  for (const auto& [elements, modules, narrow] : parts) {
    // Colours alternate, so an odd count of elements ends in the colour it began with: after Dark,
    // three elements are Light, Dark, Light.
    const auto first = other(shape.back()), last = elements % 2 == 1 ? first : other(first);
    const size_t begin = shape.size();
    shape.resize(begin + modules, Unknown);
    shape[begin] = first;
    shape.back() = last;
    if (narrow == DataBarReading::Part::First) {
      shape[begin + 1] = other(first);
      shape[begin + 2] = first;
    } else if (narrow == DataBarReading::Part::Last) {
      shape.end()[-2] = other(last);
      shape.end()[-3] = last;
    }
  }
  if (shape.back() == Dark) shape.push_back(Light);
  shape.push_back(Dark);
  return shape;
}

}  // namespace

std::optional<DataBarSymbol> DataBarSymbology::Recognize(const ModuleEqualizer& picture,
                                                         const Shape& shape, double begin,
                                                         double end) const {
  constexpr float kLeastCertainty = 2;  // standard deviations
  const auto reading = picture.Read(shape, begin, end);
  if (!reading || reading->certainty < kLeastCertainty) return std::nullopt;
  const auto modules = static_cast<int>(shape.size());
  // Edges in modules from the symbol's start. The doubled 0 makes run 0 an empty space, so that
  // the left guard's bar is run 1.
  std::vector<int> edges = {0, 0};
  for (int i = 1; i < modules; ++i) {
    if (reading->modules[i] != reading->modules[i - 1]) edges.push_back(i);
  }
  // The first closes the last bar, the second gives it an empty run behind.
  edges.insert(edges.end(), 2, modules);
  auto symbol = DecodeRuns(edges, 1);
  return symbol && symbol->VerifyCheck() ? symbol : std::nullopt;
}

DecodeResult DataBarSymbology::ToResult(DataBarSymbol symbol, int firstRun, int lastRun) const {
  DecodeResult result(std::move(symbol.text), firstRun, lastRun, 0, 0, ReadType());
  result.confidence = 100;
  result.module = symbol.module / ScanLine::kPartsOfPixel;
  return result;
}

// The shortest shape must come first, since its parts serve MayBegin as the beginning of all; the
// span must not be empty.
DataBarSymbology::DataBarSymbology(std::span<const Parts> shapes) : begin_(shapes.front()) {
  for (const Parts& parts : shapes) {
    shapes_.push_back(ShapeOf(parts));
    int runs = 1;  // the left guard's bar
    for (const auto& part : parts) runs += part.elements;
    // The right guard has a bar, and a space before it where there is none yet.
    runs_.push_back(runs + (runs % 2 == 1 ? 2 : 1));
  }
}

}  // namespace korvo::scanner
