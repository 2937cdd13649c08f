/*
 * Checks that a barcode without text can be drawn where no font file exists, and that one with
 * text fails with a message naming a font package. A child process hides the files by changing its
 * root and then draws both ways. Its output on stderr and its exit code are what the test judges.
 */
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

// Makes an empty folder this process's root; false where that is not allowed.
bool HideAllFiles() {
  const auto folder = std::filesystem::temp_directory_path() / "korvo_no_fonts";
  std::filesystem::create_directories(folder);
  // Only a privileged process may change its root; a user namespace of its own gives an ordinary
  // user that right where the system permits it.
  if (geteuid() != 0 && unshare(CLONE_NEWUSER) != 0) return false;
  return chroot(folder.c_str()) == 0 && chdir("/") == 0;
}

bool CanHideAllFiles() {
  // Tried in a child, because a changed root would stay in force for the remaining tests.
  const pid_t child = fork();
  if (child == 0) _exit(HideAllFiles() ? 0 : 1);
  int status = 1;
  waitpid(child, &status, 0);
  return status == 0;
}

void DrawQrCode(uint8_t showText) {
  Error error;
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
  BarcodeSettings_set_Type(settings, KORVO_QR_CODE, error);
  BarcodeSettings_set_Data(settings, "12345", error);
  BarcodeSettings_SetTextFont(settings, "Arial", 0, 10, error);
  BarcodeSettings_set_ShowText(settings, showText, error);
  const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error);
  const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, error);
  std::fprintf(stderr, "%d bytes, error %s;", png.count, error.Text().c_str());
}

[[noreturn]] void DrawWithoutFonts() {
  if (!HideAllFiles()) _exit(1);
  // The order matters: the expected pattern has the drawing without text first.
  for (const uint8_t showText : {0, 1}) DrawQrCode(showText);
  _exit(0);
}

TEST(NoFonts, OnlyTextsNeedOne) {
  if (!CanHideAllFiles()) GTEST_SKIP() << "This user may not change the root.";
  // In a process of its own, which has not seen the fonts before.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(DrawWithoutFonts(), testing::ExitedWithCode(0),
              "[1-9][0-9]+ bytes, error none;0 bytes, error .*fonts-dejavu-core");
}

}  // namespace
}  // namespace korvo
