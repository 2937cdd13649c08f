/*
 * Makes a note from corners seen in a view, brought back to the pixels the view was made from.
 */
#include "scanner/context/scan_notes.h"

namespace korvo::scanner {

ScanNote::ScanNote(std::string what, std::string why, const ImageView& view,
                   std::span<const PointF> places)
    : what(std::move(what)), why(std::move(why)), view(view.Name()) {
  for (const PointF p : places) corners.push_back(view.ToScanned(p));
}

}  // namespace korvo::scanner
