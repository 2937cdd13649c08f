#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace korvo::peers {

// A plain grey picture, rows from the top, 0 is black: what the judges draw and read.
struct GrayPicture {
  int width = 0, height = 0;
  std::vector<uint8_t> pixels;

  GrayPicture() = default;
  GrayPicture(int w, int h, uint8_t fill = 255)
      : width(w), height(h), pixels(static_cast<size_t>(w) * h, fill) {}

  uint8_t& At(int x, int y) { return pixels[static_cast<size_t>(y) * width + x]; }
  uint8_t At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x]; }
};

// What a judge read: the text in UTF-8, the bytes as decoded where it tells them, its own name of
// the format, and the corners.
struct Reading {
  std::string text;
  std::vector<uint8_t> bytes;
  std::string format;
  std::string identifier;  // AIM symbology identifier, e.g. "]C1"
  std::array<std::pair<int, int>, 4> corners{};
};

}  // namespace korvo::peers
