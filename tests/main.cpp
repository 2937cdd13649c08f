#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// Tests see the same machine wherever and by whomever they are run.
int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  setenv("LC_ALL", "C.UTF-8", 1);
  setenv("TZ", "UTC", 1);
  std::filesystem::current_path(KORVO_SOURCE_FOLDER);
  return RUN_ALL_TESTS();
}
