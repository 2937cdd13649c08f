/*
 * Checks that the user's culture and code page follow the environment: LC_ALL comes before
 * LC_MESSAGES and LANG, and an empty variable counts as unset. Each case sets the variables and
 * asks in a child process of its own, whose exit code tells the parent the result.
 */
#include "values/culture.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "text/code_pages.h"

namespace korvo::values {
namespace {

// ICU asks only once in a process: each case has its own.
TEST(Culture, OfTheUserIsInTheFirstVariableThatIsNotEmpty) {
  constexpr const char* kNames[] = {"LC_ALL", "LC_MESSAGES", "LANG"};
  const struct {
    const char* values[3];  // null where it is not set
    TextView culture;
    int codePage;
  } cases[] = {{{nullptr, nullptr, "ru_RU.UTF-8"}, u"ru-RU", 1251},
               {{"", nullptr, "ru_RU.UTF-8"}, u"ru-RU", 1251},
               {{"", "el_GR.UTF-8", "ru_RU.UTF-8"}, u"el-GR", 1253},
               {{nullptr, "", "de_DE@euro"}, u"de-DE", 1252},
               {{"C.UTF-8", nullptr, "ru_RU.UTF-8"}, u"", 1252},
               {{"", "", ""}, u"", 1252}};
  // This style starts the test program anew for each child instead of only forking it, so that
  // nothing already cached in the parent reaches the case.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  for (const auto& [values, culture, codePage] : cases) {
    const auto check = [&, culture = culture, codePage = codePage] {
      for (int i = 0; i < 3; ++i) {
        values[i] ? setenv(kNames[i], values[i], 1) : unsetenv(kNames[i]);
      }
      const bool isRight = CultureInfo::OfUser()->Name() == culture &&
                           text::CodePages::CurrentAnsiCodePage() == codePage;
      std::_Exit(isRight ? 0 : 1);
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(0), "") << ToUtf8(culture);
  }
}

}  // namespace
}  // namespace korvo::values
