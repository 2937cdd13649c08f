#include "scanner/stacked/edge_lines.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

namespace korvo::scanner {
namespace {

struct Direction {
  bool isDown;
  int halves;
};
constexpr Direction kAll[EdgeLines::kDirections] = {
    {false, 0}, {true, 0}, {false, 2}, {false, -2}, {false, 1}, {false, -1}, {true, 1}, {true, -1},
};

// Eight pixels at a time: most of them are like the one before. Dark is 0, light 255.
void AddEdges(const uint8_t* pixels, int count, std::vector<int>& edges) {
  uint64_t before = 255;
  int i = 0;
  for (; i + 8 <= count; i += 8) {
    uint64_t eight;
    std::memcpy(&eight, pixels + i, 8);
    uint64_t changes = eight ^ (eight << 8 | before);
    before = eight >> 56;
    while (changes != 0) {
      const int place = std::countr_zero(changes) / 8;
      edges.push_back(i + place);
      changes &= ~(uint64_t{255} << 8 * place);
    }
  }
  for (; i < count; ++i) {
    if (pixels[i] == before) continue;
    before = pixels[i];
    edges.push_back(i);
  }
  if (before == 0) edges.push_back(count);
}

}  // namespace

EdgeLines::EdgeLines(const GrayImage& binary, int direction, int step)
    : binary_(binary), step_(step) {
  const Direction& d = kAll[direction];
  isDown_ = d.isDown;
  halves_ = d.halves;
  length_ = isDown_ ? binary.Height() : binary.Width();
  breadth_ = isDown_ ? binary.Width() : binary.Height();
  start_ = step_ / 2 - length_ * std::abs(halves_) / 2;
  constexpr int kApart = 1'000'000;
  line_.number = direction * kApart;
  line_.way = isDown_ ? PointD{halves_ / 2.0, 1} : PointD{1, halves_ / 2.0};
}

const EdgeLine* EdgeLines::Next() {
  const int lean = std::abs(halves_);
  for (; start_ < breadth_; start_ += step_) {
    // The part that runs through the image. It begins with an even pixel.
    const int first = start_ < 0 ? (-2 * start_ + 2 * lean - 1) / lean / 2 * 2 : 0;
    const int end = lean ? std::min(length_, 2 * (breadth_ - start_) / lean) : length_;
    if (end <= first) continue;
    const int side = start_ + first * lean / 2, place = halves_ < 0 ? breadth_ - 1 - side : side;
    const Point from = isDown_ ? Point{place, first} : Point{first, place};
    Follow(binary_.Row(from.y) + from.x, end - first);
    // An edge lies half a step before its pixel's middle.
    line_.from = PointD{from.x + 0.5, from.y + 0.5} - line_.way * 0.5;
    ++line_.number;
    start_ += step_;
    return &line_;
  }
  return nullptr;
}

void EdgeLines::Follow(const uint8_t* pixel, int length) {
  line_.edges.clear();
  if (!isDown_ && halves_ == 0) return AddEdges(pixel, length, line_.edges);
  const int lean = std::abs(halves_), width = binary_.Width();
  const ptrdiff_t along = isDown_ ? width : 1,
                  aside = (halves_ < 0 ? -1 : 1) * (isDown_ ? 1 : width);
  const ptrdiff_t odd = along + lean / 2 * aside, even = odd + along + (lean + 1) / 2 * aside;
  pixels_.resize(length);
  for (int i = 0; i + 1 < length; i += 2) {
    pixels_[i] = pixel[0];
    pixels_[i + 1] = pixel[odd];
    pixel += even;
  }
  if (length % 2) pixels_[length - 1] = *pixel;
  AddEdges(pixels_.data(), length, line_.edges);
}

}  // namespace korvo::scanner
