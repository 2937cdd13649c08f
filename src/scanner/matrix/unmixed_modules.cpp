#include "scanner/matrix/unmixed_modules.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "scanner/imaging/gray_image_ops.h"

namespace korvo::scanner {
namespace {

// Finds the modules in a row of pixels that each have the mean of one or two of them: those that
// differ least from it, in squares.
class Unmixing {
 public:
  // So much of the first and the last pixel belongs to the symbol. Some programs mix it with the
  // paper around, others take it for the whole pixel.
  struct Ends {
    float first, last;
    bool areMixed;
  };

  Unmixing(int pixels, int modules, const Ends& ends)
      : shares_(pixels), beside_(modules), divisors_(modules, kRestraint) {
    const float length = static_cast<float>(pixels - 2) + ends.first + ends.last;
    const float module = length / static_cast<float>(modules);
    for (int i = 0; i < pixels; ++i) {
      // In modules.
      const float from = (static_cast<float>(i - 1) + ends.first) / module, to = from + 1 / module;
      const float whole = ends.areMixed ? 1 : i == 0 ? ends.first : i == pixels - 1 ? ends.last : 1;
      const auto covered = [&](int number) {
        const float n = static_cast<float>(number);
        return std::max(std::min(to, n + 1) - std::max(from, n), 0.0f) * module / whole;
      };
      Share& share = shares_[i];
      share.first = std::clamp(static_cast<int>(std::floor(from)), 0, modules - 1);
      share.here = covered(share.first);
      divisors_[share.first] += share.here * share.here;
      if (share.first + 1 == modules) continue;
      share.next = covered(share.first + 1);
      divisors_[share.first + 1] += share.next * share.next;
      beside_[share.first] += share.here * share.next;
    }
    for (int i = 1; i < modules; ++i) {
      divisors_[i] -= beside_[i - 1] * beside_[i - 1] / divisors_[i - 1];
    }
  }

  std::vector<float> Undo(std::span<const float> pixels) const {
    std::vector<float> modules(divisors_.size());
    for (size_t i = 0; i < pixels.size(); ++i) {
      const auto& [first, here, next] = shares_[i];
      modules[first] += here * pixels[i];
      if (next > 0) modules[first + 1] += next * pixels[i];
    }
    const int last = static_cast<int>(modules.size()) - 1;
    for (int i = 1; i <= last; ++i) {
      modules[i] -= beside_[i - 1] / divisors_[i - 1] * modules[i - 1];
    }
    modules[last] /= divisors_[last];
    for (int i = last - 1; i >= 0; --i) {
      modules[i] = (modules[i] - beside_[i] * modules[i + 1]) / divisors_[i];
    }
    for (float& module : modules) module = std::clamp(module, 0.0f, 1.0f);
    return modules;
  }

  // What the modules don't explain of their pixels, in squares.
  float Rest(std::span<const float> pixels) const {
    const std::vector<float> modules = Undo(pixels);
    float rest = 0;
    for (size_t i = 0; i < pixels.size(); ++i) {
      const auto& [first, here, next] = shares_[i];
      const float missing =
          pixels[i] - here * modules[first] - (next > 0 ? next * modules[first + 1] : 0);
      rest += missing * missing;
    }
    return rest;
  }

 private:
  // Keeps what no pixel shows from growing.
  static constexpr float kRestraint = 1e-4f;
  struct Share {
    int first = 0;             // of the modules that a pixel covers
    float here = 0, next = 0;  // how much of the pixel that one and the next have
  };
  std::vector<Share> shares_;
  std::vector<float> beside_, divisors_;
};

std::span<const float> RowOf(const FloatImage& image, int y) {
  return {image.Row(y), static_cast<size_t>(image.Width())};
}

// Where the modules of rows may begin and end. Ink that was mixed with paper tells how much of a
// pixel it covers. Otherwise a symbol begins or ends with a whole pixel, and its other end is
// anywhere in the last one.
std::vector<Unmixing::Ends> GuessEnds(const FloatImage& ink) {
  constexpr int kSteps = 16;  // places in a pixel
  float first = 0, last = 0;
  for (int y = 0; y < ink.Height(); ++y) {
    first = std::max(first, ink.Row(y)[0]);
    last = std::max(last, ink.Row(y)[ink.Width() - 1]);
  }
  std::vector<Unmixing::Ends> guesses = {{first, last, true}};
  for (int step = 1; step <= kSteps; ++step) {
    const float share = static_cast<float>(step) / kSteps;
    guesses.push_back({1, share, false});
    guesses.push_back({share, 1, false});
  }
  return guesses;
}

// The modules of each row, with the ends that explain most of the pixels.
FloatImage UnmixRows(const FloatImage& ink, int modules) {
  constexpr int kMostRows = 32;  // tell the ends
  const int width = ink.Width(), height = ink.Height(), every = height / kMostRows + 1;
  std::optional<Unmixing> best;
  float leastRest = std::numeric_limits<float>::max();
  for (const Unmixing::Ends& ends : GuessEnds(ink)) {
    const Unmixing unmixing(width, modules, ends);
    float rest = 0;
    for (int y = 0; y < height && rest < leastRest; y += every) {
      rest += unmixing.Rest(RowOf(ink, y));
    }
    if (best && rest >= leastRest) continue;
    leastRest = rest;
    best = unmixing;
  }
  FloatImage result(modules, height);
  for (int y = 0; y < height; ++y) std::ranges::copy(best->Undo(RowOf(ink, y)), result.Row(y));
  return result;
}

FloatImage ExchangeRowsAndColumns(const FloatImage& image) {
  FloatImage exchanged(image.Height(), image.Width());
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) exchanged.Row(x)[y] = image.Row(y)[x];
  }
  return exchanged;
}

// From 0 for the lightest pixel to 1 for the darkest one.
FloatImage InkIn(const GrayImage& image, const Rectangle& pixels) {
  const GrayImage part = GrayImageOps::Crop(image, pixels);
  const auto [darkest, lightest] = std::ranges::minmax(part.Data());
  const float contrast = static_cast<float>(std::max(lightest - darkest, 1));
  FloatImage ink(part.Width(), part.Height());
  std::ranges::transform(part.Data(), ink.Data().begin(), [&](uint8_t value) {
    return static_cast<float>(lightest - value) / contrast;
  });
  return ink;
}

// The first rows of modules that have some whole pixels each: where a row differs from the last
// one.
std::vector<int> FindRows(const FloatImage& ink) {
  std::vector<int> rows = {0};
  for (int y = 1; y < ink.Height(); ++y) {
    const auto differs = [](float a, float b) { return std::abs(a - b) > 0.25f; };
    if (!std::ranges::equal(RowOf(ink, y), RowOf(ink, y - 1), std::not_fn(differs))) {
      rows.push_back(y);
    }
  }
  return rows;
}

}  // namespace

GrayImage UnmixModules(const GrayImage& image, const Rectangle& pixels, int side) {
  GrayImage modules(side, side);
  const auto fill = [&](auto inkAt) {
    for (int y = 0; y < side; ++y) {
      for (int x = 0; x < side; ++x) {
        modules.Row(y)[x] = static_cast<uint8_t>(255 * (1 - inkAt(x, y)));
      }
    }
  };
  const FloatImage ink = InkIn(image, pixels), turned = ExchangeRowsAndColumns(ink);
  const std::vector<int> rows = FindRows(ink), columns = FindRows(turned);
  if (std::ssize(rows) == side && std::ssize(columns) == side) {
    fill([&](int x, int y) { return ink.Row(rows[y])[columns[x]]; });
  } else {
    const FloatImage unmixed = UnmixRows(ExchangeRowsAndColumns(UnmixRows(ink, side)), side);
    fill([&](int x, int y) { return unmixed.Row(x)[y]; });
  }
  return modules;
}

GrayImage TurnBack(const GrayImage& modules, int quarters) {
  GrayImage turned = modules;
  const int last = modules.Width() - 1;
  for (int i = 0; i < quarters; ++i) {
    const GrayImage before = turned;
    for (int y = 0; y <= last; ++y) {
      for (int x = 0; x <= last; ++x) turned.Row(y)[x] = before.Row(x)[last - y];
    }
  }
  return turned;
}

PointQuad CornersOf(const Rectangle& pixels, int quarters) {
  const float left = static_cast<float>(pixels.x), right = static_cast<float>(pixels.Right());
  const float top = static_cast<float>(pixels.y), bottom = static_cast<float>(pixels.Bottom());
  PointQuad corners = {PointF{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  std::rotate(corners.begin(), corners.begin() + quarters, corners.end());
  return corners;
}

}  // namespace korvo::scanner
