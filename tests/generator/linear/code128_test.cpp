/*
 * Checks the codewords that EncodeCode128 chooses, then whole symbols built by the factory's
 * renderer. GetPattern and GetDisplayText are asked only after PrepareEncoding has run. The drawn
 * pattern goes through an outside reader, which has to give back the bytes that went in. The last
 * test holds the limit on the length of linear data.
 */
#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"
#include "generator/linear/code128_renderer.h"
#include "generator/renderer_factory.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

std::string Names(TextView text, int setMode = 3) {
  std::string names;
  for (const char16_t codeword : EncodeCode128(text, setMode)) {
    names += (names.empty() ? "" : " ") + std::to_string(codeword);
  }
  return names;
}

// 103, 104 and 105 start sets A, B and C; 99 and 100 switch to C and B. Set B counts from the
// space, so "5" is 53 - 32 = 21. "123" stays in B, as an odd digit would cost a switch. For
// U+00E9, 100 within set B lifts the next character by 128: 105 - 32 = 73. U+F8F1 stands for FNC1,
// codeword 102.
TEST(Code128, ChoosesCodeSets) {
  EXPECT_EQ(Names(u"1234"), "105 12 34");
  EXPECT_EQ(Names(u"12"), "105 12");
  EXPECT_EQ(Names(u"123"), "104 17 18 19");
  EXPECT_EQ(Names(u"12345"), "105 12 34 100 21");
  EXPECT_EQ(Names(u"AB1234C"), "104 33 34 99 12 34 100 35");
  EXPECT_EQ(Names(u"\tAb"), "103 73 33 100 66");
  EXPECT_EQ(Names(u"ABC", 2), "105 100 33 34 35");
  EXPECT_EQ(Names(u"foo"), "104 70 79 79");
  EXPECT_EQ(Names(u"\u00E9"), "104 100 73");
  EXPECT_EQ(Names(u"\uF8F10112\uF8F1A"), "105 102 1 12 102 100 33");
}

TEST(Code128, ReadsBackAsGiven) {
  std::vector<Text> texts = {
      u"foo", u"  ", u"\u00B1100", u"\t\u00E9", u"\u00801\u009F234", u"ABCdef\n12345678X"};
  std::mt19937 random(1);
  // Digits fill 40 places of the alphabet, so that runs long enough for set C turn up often
  // between the other characters.
  constexpr TextView kAlphabet = u"0123456789012345678901234567890123456789ABCxyz \t\u00E9\u0085%";
  for (int i = 0; i < 300; ++i) {
    Text text;
    for (int n = 1 + random() % 20; n > 0; --n) text += kAlphabet[random() % kAlphabet.size()];
    texts.push_back(text);
  }
  for (const Text& text : texts) {
    GeneratorSettings settings = CallerSettings();
    settings.SetData(text);
    settings.code128SetMode = static_cast<int>(random() % 5);
    const auto renderer = SymbologyFactory::Create(settings);
    renderer->PrepareEncoding();
    const auto readings = peers::ReadZxing(DrawPattern(renderer->GetPattern()), "Code128");
    ASSERT_EQ(readings.size(), 1u) << ToUtf8(text);
    // Compares raw bytes, one for each character up to U+00FF, so no guess of the reader about the
    // character set plays a part.
    EXPECT_EQ(Text(readings[0].bytes.begin(), readings[0].bytes.end()), text);
    EXPECT_EQ(renderer->GetDisplayText(), text);
  }
}

TEST(Code128, AlwaysHasItsCheckCharacter) {
  GeneratorSettings settings = CallerSettings();
  settings.SetData(u"A1");
  settings.showCheckSumChar = true;
  for (int mode : {0, 1, 2, 3}) {
    settings.useChecksum = static_cast<CheckSumMode>(mode);
    const auto renderer = SymbologyFactory::Create(settings);
    renderer->PrepareEncoding();
    // The start counts once, "A" (33) once and "1" (17) twice: 171 % 103 = 68, shown as the
    // character with that number.
    EXPECT_EQ(renderer->GetDisplayText(), Text(u"A1") + char16_t{(104 + 33 + 2 * 17) % 103});
    EXPECT_EQ(renderer->GetPattern().size(), 4 * 11 + 13u);
  }
  settings.useChecksum = CheckSumMode::Never;
  EXPECT_THROW(SymbologyFactory::Create(settings)->PrepareEncoding(), BarcodeException);
}

TEST(LinearData, IsRefusedWhenTooLong) {
  GeneratorSettings settings = CallerSettings();
  settings.SetData(Text(32767, u'1'));
  EXPECT_NO_THROW(SymbologyFactory::Create(settings)->PrepareEncoding());
  settings.SetData(Text(32768, u'1'));
  EXPECT_THROW(SymbologyFactory::Create(settings)->PrepareEncoding(), BarcodeException);
}

}  // namespace
}  // namespace korvo::generator
