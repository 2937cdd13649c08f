#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {
namespace {

// Of the parts between the guards.
DataBarSymbology::Shape ShapeOf(std::span<const DataBarReading::Part> parts) {
  using enum ModuleEqualizer::Module;
  const auto other = [](ModuleEqualizer::Module colour) { return colour == Dark ? Light : Dark; };
  DataBarSymbology::Shape shape = {Dark};  // the left guard's bar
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

}  // namespace

bool DataBarSymbology::HasQuietZones(const ScanLine& line, int first, int last, float width) {
  const auto isQuiet = [&](int run) { return line.IsEnd(run) || line.GetRuns()[run] >= width; };
  return isQuiet(first - 1) && isQuiet(last + 1);
}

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
