#pragma once

#include <span>
#include <string>
#include <utility>
#include <vector>

#include "common/geometry.h"
#include "scanner/context/image_view.h"

namespace korvo::scanner {

// Something that a scan saw and did not tell. `bench/look` shows them; a caller's scan keeps none.
struct ScanNote {
  // At a place of the scanned image, whatever its points are made of.
  template <typename Places>
  ScanNote(std::string what, std::string why, const Places& places)
      : what(std::move(what)), why(std::move(why)) {
    for (const auto& [x, y] : places) {
      corners.push_back({static_cast<float>(x), static_cast<float>(y)});
    }
  }
  // At a place of one of its views, or nowhere in it.
  ScanNote(std::string what, std::string why, const ImageView& view,
           std::span<const PointF> corners = {});

  std::string what;             // it may have been
  std::string why;              // it was dropped
  std::string view;             // that showed it, by its name
  std::vector<PointF> corners;  // in the scanned image
};

}  // namespace korvo::scanner
