#include "text/font.h"

#include <gtest/gtest.h>

#include "text/font_family_registry.h"

namespace korvo::text {
namespace {

TEST(Font, NamesLeadToInstalledFaces) {
  const struct {
    TextView name;
    int style;
    TextView fullName;
  } cases[] = {
      {u"DejaVu Sans", kRegular, u"DejaVu Sans"},
      {u"  @dejavu SANS ", kBold, u"DejaVu Sans Bold"},
      {u"Arial", kRegular, u"Liberation Sans"},
      {u"Times New Roman", kBold | kItalic, u"Liberation Serif Bold Italic"},
      {u"Courier New", kItalic | kUnderline, u"Liberation Mono Italic"},
      {u"Liberation Sans Bold", kRegular, u"Liberation Sans Bold"},
      {u"Liberation Sans Whatever", kRegular, u"Liberation Sans"},
      {u"No Such Font", kRegular, u"DejaVu Sans"},
      {u"", kRegular, u"DejaVu Sans"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ToUtf8(Font::FromFamily(c.name, c.style, 10).Face().fullName), ToUtf8(c.fullName))
        << ToUtf8(c.name);
  }
}

}  // namespace
}  // namespace korvo::text
