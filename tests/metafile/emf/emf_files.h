/*
 * Builds small metafiles record by record in a chain of calls, and compares pixels of the picture
 * they give.
 */
#pragma once

#include <initializer_list>
#include <vector>

#include "metafile/emf/emf_record_type.h"
#include "tests/metafile/metafile_files.h"

namespace korvo::support {

// Stock objects have the top bit set, which keeps them apart from the small numbers of objects a
// file creates.
constexpr int64_t kBlackBrush = 0x80000004, kNullBrush = 0x80000005, kBlackPen = 0x80000007,
                  kNullPen = 0x80000008;

// 100 x 100 pixels, with a black brush and no pen selected.
class Emf : public EmfFile {
 public:
  using Type = metafile::EmfRecordType;

  Emf() : EmfFile({100, 100}) {
    Play(Type::kSelectObject, {kNullPen}).Play(Type::kSelectObject, {kBlackBrush});
  }

  // Returns Emf&, so that Select, Fill and Expect can follow in the same chain.
  Emf& Play(Type type, const std::vector<int64_t>& fields = {}) {
    Add(static_cast<uint32_t>(type), fields);
    return *this;
  }
  Emf& Select(int64_t object) { return Play(Type::kSelectObject, {object}); }
  Emf& Fill(int left, int top, int right, int bottom) {
    return Play(Type::kRectangle, {left, top, right, bottom});
  }

  void Expect(std::initializer_list<Pixel> pixels) const { ExpectPixels(GetBytes(), pixels); }
};

}  // namespace korvo::support
