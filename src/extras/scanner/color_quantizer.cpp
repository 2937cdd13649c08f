/*
 * Turns a coloured picture into black and white in two passes over its pixels. The first sorts the
 * colours, as they look on white, into a tree of sums and counts, which is then folded until few
 * enough are left; their averages form a palette. The palette is split by lightness, and the
 * second pass paints each pixel by its nearest palette entry. Nothing is written before the
 * palette is done, so both passes see the same colours.
 */
#include "extras/scanner/color_quantizer.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <vector>

namespace korvo::scanner {
namespace {

struct Colour {
  int red, green, blue;
};

// Over white, as it would print.
Colour ColourAt(const uint8_t* pixel) {
  // Right for channels already multiplied by alpha: none then exceeds alpha, so the sum stays
  // within 255. Red 64 at alpha 128 becomes 64 + 127 = 191.
  const int white = 255 - pixel[3];
  return {pixel[0] + white, pixel[1] + white, pixel[2] + white};
}

// Colours by the three highest bits of each channel, one bit of each to a level. The children of
// node i are the nodes 8 i + 1 to 8 i + 8.
class ColorTree {
 public:
  // Pure red goes from the root to node 5, then 45, then 365. Three steps end in nodes 73 to 584,
  // below any node that Reduce folds into, so all colours must be in before Reduce runs.
  void AddColor(Colour colour) {
    int node = 0;
    for (int bit = 7; bit > 4; --bit) {
      node = 8 * node + 1 +
             ((colour.red >> bit & 1) << 2 | (colour.green >> bit & 1) << 1 |
              (colour.blue >> bit & 1));
    }
    nodes_[node].Add({colour.red, colour.green, colour.blue, 1});
  }

  // Folds the rarest colours into their relatives until `limit` are left.
  void Reduce(int limit) {
    int leaves = static_cast<int>(std::ranges::count_if(nodes_, &Node::IsLeaf));
    while (leaves > limit) {
      const int parent = RarestParent();
      Node* const first = &nodes_[8 * parent + 1];
      const int children = static_cast<int>(
          std::count_if(first, first + 8, [](const Node& node) { return node.IsLeaf(); }));
      // Folding a whole family removes children - 1 leaves, which may be too many. With 10 leaves,
      // a limit of 8 and 4 children it would leave 7, so single leaves are merged instead, down to
      // 9 and then 8. An only child moves up without changing the count.
      if (leaves + 1 - children >= limit) {
        for (Node* child = first; child != first + 8; ++child) child->MoveTo(nodes_[parent]);
        leaves += 1 - children;
      } else {
        MergeSmallest(first);
        --leaves;
      }
    }
  }

  std::vector<Colour> Palette() const {
    std::vector<Colour> palette;
    for (const Node& node : nodes_) {
      if (!node.IsLeaf()) continue;
      palette.push_back({static_cast<int>(node.red / node.count),
                         static_cast<int>(node.green / node.count),
                         static_cast<int>(node.blue / node.count)});
    }
    return palette;
  }

 private:
  struct Node {
    int64_t red = 0, green = 0, blue = 0, count = 0;

    // Only leaves hold colours.
    bool IsLeaf() const { return count > 0; }
    void Add(const Node& other) {
      red += other.red, green += other.green, blue += other.blue, count += other.count;
    }
    void MoveTo(Node& target) {
      target.Add(*this);
      *this = {};
    }
  };
  static constexpr int kParents = 1 + 8 + 64;

  // Of those whose children are all leaves.
  int RarestParent() const {
    // Counting down visits children before their parent, so a flag is complete when it is read.
    // Equal counts go to the lower number.
    std::array<bool, kParents> hasGrandchildren{};
    int rarest = 0;
    int64_t fewest = std::numeric_limits<int64_t>::max();
    for (int parent = kParents - 1; parent >= 0; --parent) {
      int64_t count = 0;
      bool inner = hasGrandchildren[parent];
      for (int child = 8 * parent + 1; child <= 8 * parent + 8; ++child)
        count += nodes_[child].count;
      if ((count > 0 || inner) && parent > 0) hasGrandchildren[(parent - 1) / 8] = true;
      if (inner || count == 0 || count > fewest) continue;
      fewest = count;
      rarest = parent;
    }
    return rarest;
  }

  // Needs two leaves. Among equal counts the first is the smallest and the last the largest, so
  // they differ; a node moved into itself would be cleared and its colours lost.
  static void MergeSmallest(Node* first) {
    Node *smallest = nullptr, *largest = nullptr;
    for (Node* child = first; child != first + 8; ++child) {
      if (!child->IsLeaf()) continue;
      if (smallest == nullptr || child->count < smallest->count) smallest = child;
      if (largest == nullptr || child->count >= largest->count) largest = child;
    }
    smallest->MoveTo(*largest);
  }

  std::array<Node, kParents + 512> nodes_{};
};

size_t FindNearest(const std::vector<Colour>& palette, Colour colour) {
  size_t nearest = 0;
  int least = std::numeric_limits<int>::max();
  for (size_t i = 0; i < palette.size(); ++i) {
    const int red = colour.red - palette[i].red, green = colour.green - palette[i].green;
    const int blue = colour.blue - palette[i].blue;
    // The weights add up to 1000, so the largest distance, 1000 * 255 * 255 = 65,025,000, fits an
    // int.
    const int distance = 299 * red * red + 587 * green * green + 114 * blue * blue;
    if (distance < least) {
      least = distance;
      nearest = i;
    }
  }
  return nearest;
}

// 0 to 240.
int Lightness(Colour colour) {
  const auto [low, high] = std::minmax({colour.red, colour.green, colour.blue});
  return ((low + high) * 240 + 255) / 510;
}

std::vector<bool> DarkColors(const std::vector<Colour>& palette) {
  std::vector<int> lightness;
  for (const Colour colour : palette) lightness.push_back(Lightness(colour));
  const auto [least, greatest] = std::ranges::minmax(lightness);
  // A tenth below the middle of the range. Lightness 0 and 240 give 120 - 12 = 108; 200 and 210
  // give 205 - 20 = 185, so neither is dark.
  const int sum = least + greatest, limit = sum / 2 - sum / 20;
  std::vector<bool> dark;
  for (const int value : lightness) dark.push_back(value <= limit);
  return dark;
}

template <typename Visit>
void ForEachPixel(raster::Pixels& picture, Visit visit) {
  for (int y = 0; y < picture.Height(); ++y) {
    uint8_t* pixel = picture.Row(y);
    for (int x = 0; x < picture.Width(); ++x, pixel += 4) visit(pixel);
  }
}

}  // namespace

raster::Pixels ColorQuantizer::ReduceToDark(raster::Pixels picture, int colors) {
  constexpr int64_t kMaxPixels = 2'000'000;
  const int64_t count = static_cast<int64_t>(picture.Width()) * picture.Height();
  if (colors <= 1 || count == 0 || count > kMaxPixels) return picture;

  ColorTree tree;
  ForEachPixel(picture, [&](uint8_t* pixel) { tree.AddColor(ColourAt(pixel)); });
  tree.Reduce(colors);
  const std::vector<Colour> palette = tree.Palette();
  const std::vector<bool> dark = DarkColors(palette);
  if (palette.size() < 2 || std::ranges::count(dark, true) == 0) return picture;

  ForEachPixel(picture, [&](uint8_t* pixel) {
    const uint8_t value = dark[FindNearest(palette, ColourAt(pixel))] ? 0 : 255;
    pixel[0] = pixel[1] = pixel[2] = value;
    pixel[3] = 255;
  });
  return picture;
}

}  // namespace korvo::scanner
