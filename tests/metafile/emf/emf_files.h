#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

#include "drawing/image.h"
#include "metafile/emf/emf_record_type.h"
#include "tests/metafile/metafile_files.h"

namespace korvo::support {

constexpr uint32_t kNothing = 0, kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;
constexpr int64_t kBlackBrush = 0x80000004, kNullBrush = 0x80000005, kBlackPen = 0x80000007,
                  kNullPen = 0x80000008;

// 100 x 100 pixels, with a black brush and no pen selected.
class Emf : public EmfFile {
 public:
  using Type = metafile::EmfRecordType;

  Emf() : EmfFile({100, 100}) {
    Play(Type::kSelectObject, {kNullPen}).Play(Type::kSelectObject, {kBlackBrush});
  }

  Emf& Play(Type type, const std::vector<int64_t>& fields = {}) {
    Add(static_cast<uint32_t>(type), fields);
    return *this;
  }
  Emf& Select(int64_t object) { return Play(Type::kSelectObject, {object}); }
  Emf& Fill(int left, int top, int right, int bottom) {
    return Play(Type::kRectangle, {left, top, right, bottom});
  }

  struct Pixel {
    int x, y;
    uint32_t argb;
  };
  void Expect(std::initializer_list<Pixel> pixels) const {
    const drawing::Bitmap picture = drawing::Bitmap::FromBytes(GetBytes());
    ASSERT_EQ(picture.GetSize(), (Size{100, 100}));
    for (const auto& [x, y, argb] : pixels) {
      EXPECT_EQ(picture.GetPixel(x, y), argb) << x << ", " << y;
    }
  }
};

}  // namespace korvo::support
