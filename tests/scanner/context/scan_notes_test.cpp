/*
 * Checks that notes about a scan are built only if somebody keeps them, and that they reach the
 * same list from images cut out of the page, with corners in the page's coordinates. Results that
 * are dropped leave their reason there too.
 */
#include "scanner/context/scan_notes.h"

#include <gtest/gtest.h>

#include "scanner/context/scan_context.h"

namespace korvo::scanner {
namespace {

TEST(ScanNotes, AreMadeForWhoeverKeepsThemAndTellPlacesOfTheWholeImage) {
  ScanContext page(GrayImage(100, 80, 255));
  int made = 0;
  const auto note = [&](ScanContext& context) {
    context.Note([&] {
      ++made;
      return ScanNote("QR Code", "why", context.Halved(), std::vector<PointF>{{1, 2}});
    });
  };
  note(page);
  // Nobody keeps notes yet, so the function that builds one must not even be called.
  EXPECT_EQ(made, 0);

  std::vector<ScanNote> notes;
  page.KeepNotesIn(notes);
  ScanContext part = page.CutOut({10, 20, 60, 40});
  ScanContext partOfPart = part.CutOut({5, 5, 20, 20});
  note(partOfPart);
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_EQ(notes[0].view, "halved");
  // The halved point (1, 2) is doubled to (2, 4), then moved by both cuts to (17, 29).
  EXPECT_EQ(notes[0].corners, (std::vector<PointF>{{10 + 5 + 2, 20 + 5 + 4}}));
}

TEST(ScanNotes, TellWhyAResultWasLeftOut) {
  ScanContext context(GrayImage(100, 80, 255));
  std::vector<ScanNote> notes;
  context.KeepNotesIn(notes);
  DecodeResultList results{{u"short", BarCodeReadType::Codabar},
                           {u"long enough", BarCodeReadType::Codabar}};
  DropWithReason(context, results, [](const DecodeResult& result) {
    // A null reason keeps the result.
    return result.Text().size() < 6 ? "too short" : nullptr;
  });
  ASSERT_EQ(results.size(), 1u);
  EXPECT_EQ(results[0].Text(), u"long enough");
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_EQ(notes[0].what + ": " + notes[0].why, "Codabar \"short\" x1: too short");
}

}  // namespace
}  // namespace korvo::scanner
