/*
 * Helpers for tests that load whole metafiles from disk: one compares the drawing with a stored
 * picture, the other counts how many damaged copies still load. Both go through Bitmap::FromBytes.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/stream.h"
#include "common/stream_bytes.h"
#include "drawing/colors.h"
#include "drawing/image.h"
#include "extras/drawing/more_bitmap_ops.h"

// Metafiles that other programs made.
namespace korvo::support {

inline std::vector<uint8_t> ReadFile(const std::string& path) {
  FileStream stream(path, FileAccess::Read);
  return StreamBytes::ReadAll(stream);
}

// Compares a metafile with a smaller picture of it. Scaling blurs the edges.
inline void ExpectPicture(const std::string& metafile, const std::string& expectedPicture) {
  const auto expected = drawing::Bitmap::FromBytes(ReadFile(expectedPicture));
  raster::Pixels pixels = drawing::Bitmap::FromBytes(ReadFile(metafile)).Pixels().Clone();
  // Halves until less than twice the wanted width is left, then goes to the exact size: 1000 to
  // 500 to 300, for example. No step shrinks the width much beyond a half.
  const auto resize = [&](int width, int height) {
    pixels = drawing::BitmapOps::Resize(std::move(pixels), width, height);
  };
  while (pixels.Width() >= 2 * expected.Width()) resize(pixels.Width() / 2, pixels.Height() / 2);
  resize(expected.Width(), expected.Height());
  const drawing::Bitmap picture(std::move(pixels));
  for (int y = 0; y < expected.Height(); ++y) {
    for (int x = 0; x < expected.Width(); ++x) {
      const drawing::ArgbColor a = expected.GetPixel(x, y), b = picture.GetPixel(x, y);
      // The channel that differs most decides; alpha is not compared.
      const int difference = std::max({std::abs(a.Red() - b.Red()), std::abs(a.Green() - b.Green()),
                                       std::abs(a.Blue() - b.Blue())});
      ASSERT_LE(difference, 50) << metafile << " at " << x << ", " << y;
    }
  }
}

// Changes random bytes and cuts every fourth file short. How many can still be drawn.
inline int CountPlayableDamaged(const std::vector<uint8_t>& whole, int files) {
  // The seed is fixed, so each run damages the same bytes.
  std::mt19937 random(5);
  int played = 0;
  for (int i = 0; i < files; ++i) {
    std::vector<uint8_t> file = whole;
    // The new length lies between 0 and one below the old, so the file passed in must not be
    // empty.
    if (i % 4 == 0) file.resize(random() % file.size());
    // Up to nine bytes change. An emptied file is passed over, as there would be no size to divide
    // by.
    for (size_t changes = random() % 10; changes > 0 && !file.empty(); --changes) {
      file[random() % file.size()] = static_cast<uint8_t>(random());
    }
    try {
      drawing::Bitmap::FromBytes(file);
      ++played;
    } catch (const Exception&) {
    }
  }
  return played;
}

}  // namespace korvo::support
