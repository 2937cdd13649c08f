#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {

bool DataBarSymbology::HasQuietZones(const ScanLine& line, int first, int last, float width) {
  const auto isQuiet = [&](int run) { return line.IsEnd(run) || line.GetRuns()[run] >= width; };
  return isQuiet(first - 1) && isQuiet(last + 1);
}

DataBarSymbology::Shape DataBarSymbology::ShapeOf(std::span<const DataBarReading::Part> parts) {
  using enum ModuleEqualizer::Module;
  const auto other = [](ModuleEqualizer::Module colour) { return colour == Dark ? Light : Dark; };
  Shape shape = {Dark};  // the left guard's bar
  for (const auto& [elements, modules, narrow] : parts) {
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

}  // namespace korvo::scanner
