/*
 * Checks the culture functions against known names, identifiers and number formats, and how the
 * culture in force shapes the numbers that other functions write. Cultures are looked up by name
 * or identifier and passed on as handles. Those looked up by name are read-only, and a clone can
 * be changed. Because the current culture outlives a single test, the fixture puts the invariant
 * one in place before and after each.
 */
#include <gtest/gtest.h>

#include <thread>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

// Drops the error text, so an unknown name shows only as handle 0. The empty name stands for the
// invariant culture.
KorvoHandle Named(const char* name) { return CultureInfo_GetCultureInfoN(name, nullptr); }

class Cultures : public testing::Test {
 protected:
  void SetUp() override { CultureInfo_set_CurrentCulture(Named(""), nullptr); }
  // Resets only the culture of this thread. A test that sets the default for new threads has to
  // undo that itself.
  void TearDown() override { SetUp(); }
};

TEST_F(Cultures, HaveNamesAndIdentifiers) {
  const struct {
    const char* name;
    std::string english, native, iso2, iso3, windows, parent;
    // The types are flags: 1 marks a language and 2 a culture tied to a country or region. So
    // zh-Hant has 5, which is 4 + 1, and de-CH has 6, which is 4 + 2.
    int32_t identifier, types;
  } cases[] = {
      {"", "Invariant Language (Invariant Country)", "Invariant Language (Invariant Country)", "iv",
       "ivl", "IVL", "", 127, 6},
      {"de-CH", "German (Switzerland)", "Deutsch (Schweiz)", "de", "deu", "DEU", "de", 0x807, 6},
      {"en-US", "English (United States)", "English (United States)", "en", "eng", "ENU", "en",
       0x409, 6},
      {"zh-Hant", "Chinese (Traditional)", "中文（繁體）", "zh", "zho", "ZHO", "zh", 0x7C04, 5},
      {"en-150", "English (Europe)", "English (Europe)", "en", "eng", "ENG", "en", 4096, 6},
  };
  for (const auto& c : cases) {
    Error error;
    const KorvoHandle culture = Named(c.name);
    EXPECT_EQ(Taken(CultureInfo_get_Name(culture, error)), c.name);
    EXPECT_EQ(Taken(CultureInfo_get_EnglishName(culture, error)), c.english);
    EXPECT_EQ(Taken(CultureInfo_get_NativeName(culture, error)), c.native);
    EXPECT_EQ(Taken(CultureInfo_get_TwoLetterISOLanguageName(culture, error)), c.iso2);
    EXPECT_EQ(Taken(CultureInfo_get_ThreeLetterISOLanguageName(culture, error)), c.iso3);
    EXPECT_EQ(Taken(CultureInfo_get_ThreeLetterWindowsLanguageName(culture, error)), c.windows);
    EXPECT_EQ(Taken(CultureInfo_get_Name(CultureInfo_get_Parent(culture, error), error)), c.parent);
    EXPECT_EQ(CultureInfo_get_LCID(culture, error), c.identifier);
    EXPECT_EQ(CultureInfo_get_CultureTypes(culture, error), c.types);
    // 4096 is shared by cultures without an identifier of their own, so it leads back to none of
    // them.
    if (c.identifier != 4096) {
      EXPECT_TRUE(
          CultureInfo_Equals(CultureInfo_GetCultureInfo(c.identifier, error), culture, error));
    }
    EXPECT_EQ(error.Text(), "none") << c.name;
  }
}

TEST_F(Cultures, AreFoundByNameIdentifierAndKind) {
  // Uses ToString rather than the Name property, because only ToString keeps the suffix for the
  // sort order.
  const auto name = [](KorvoHandle culture) {
    return Taken(CultureInfo_ToString(culture, nullptr));
  };
  EXPECT_EQ(name(Named("DE-ch")), "de-CH");
  // The low 16 bits, 0x0407, are German in Germany, and the 1 above them picks the phone book
  // order.
  EXPECT_EQ(name(CultureInfo_GetCultureInfo(0x10407, nullptr)), "de-DE_phoneb");
  EXPECT_EQ(Taken(CultureInfo_get_Name(Named("de-DE_phoneb"), nullptr)), "de-DE");
  // Two cultures with the same Name still differ if they sort differently.
  EXPECT_FALSE(CultureInfo_Equals(Named("de-DE_phoneb"), Named("de-DE"), nullptr));
  // A culture made of two names takes its sorting from the second, so it is not equal to the plain
  // first one.
  EXPECT_FALSE(CultureInfo_Equals(CultureInfo_GetCultureInfoNA("de-DE", "fr-FR", nullptr),
                                  Named("de-DE"), nullptr));
  // A language is completed with a country, while a culture that already has one, and the
  // invariant one, stay as they are.
  const std::pair<const char*, std::string> specific[] = {
      {"de", "de-DE"}, {"sr-Latn", "sr-Latn-RS"}, {"zh", "zh-CN"}, {"fr-CA", "fr-CA"}, {"", ""}};
  for (const auto& [asked, given] : specific) {
    EXPECT_EQ(name(CultureInfo_CreateSpecificCulture(asked, nullptr)), given);
  }

  Error error;
  for (const char* unknown : {"xx-YY", "de_DE", "en-US-POSIX", "de-DE-de-DE", "\xFF"}) {
    EXPECT_EQ(CultureInfo_GetCultureInfoN(unknown, error), 0U);
    // Only the start is compared, as the message goes on after it.
    EXPECT_TRUE(error.Text().starts_with("Argument_CultureNotSupported")) << unknown;
  }
  for (const int32_t unknown : {0, -1, 1024, 3072, 4096, 0x7FFFFFFF}) {
    EXPECT_EQ(CultureInfo_GetCultureInfo(unknown, error), 0U);
    EXPECT_TRUE(error.Text().starts_with("Argument_CultureNotSupported")) << unknown;
  }

  // A kind that is valid but has no members gives an empty array without an error. The values in
  // the loop at the end are refused instead.
  EXPECT_EQ(CultureInfo_GetCultures(8, error).count, 0);
  const IntPtrArray languages = CultureInfo_GetCultures(1, error);
  const IntPtrArray all = CultureInfo_GetCultures(3, error);
  EXPECT_EQ(error.Text(), "none");
  // Kinds 1 and 2 must not overlap, or their counts would add up to more than that of 3.
  EXPECT_EQ(languages.count + CultureInfo_GetCultures(2, error).count, all.count);
  EXPECT_GT(all.count, 700);
  // With this many cultures, the first entry is the address of a block of handles. The invariant
  // culture comes first in it.
  EXPECT_EQ(name(reinterpret_cast<const KorvoHandle*>(Entry(all, 0))[0]), "");
  for (const int32_t types : {0, 128, -1}) {
    EXPECT_EQ(CultureInfo_GetCultures(types, error).count, 0);
    EXPECT_NE(error.Text(), "none");
  }
}

TEST_F(Cultures, ChangeOnlyWhereTheyAreWritable) {
  Error error;
  // The clone starts with the same values but can be written to.
  const KorvoHandle shared = Named("de-DE"), copy = CultureInfo_Clone(shared, error);
  const KorvoHandle swiss = CultureInfo_get_NumberFormat(Named("de-CH"), error);
  CultureInfo_set_NumberFormat(shared, swiss, error);
  EXPECT_EQ(error.Text(), "InvalidOperation_ReadOnly");
  CultureInfo_set_NumberFormat(copy, 0, error);
  EXPECT_TRUE(error.Text().starts_with("ArgumentNull_Generic"));

  const auto numbers = [&](KorvoHandle culture) {
    return CultureInfo_get_NumberFormat(culture, nullptr);
  };
  // Writing by name has no error slot, so for the read-only culture the change is just dropped, as
  // the comma below shows.
  Korvo_SetStringValue(numbers(shared), "NumberDecimalSeparator", "", "!");
  Korvo_SetStringValue(numbers(copy), "NumberDecimalSeparator", "", "!");
  EXPECT_EQ(Taken(Korvo_GetStringValue(numbers(shared), "NumberDecimalSeparator", "")), ",");
  EXPECT_EQ(Taken(Korvo_GetStringValue(numbers(copy), "NumberDecimalSeparator", "")), "!");
  const KorvoHandle frozen = CultureInfo_ReadOnly(copy, error);
  EXPECT_TRUE(CultureInfo_get_IsReadOnly(frozen, error));
  // Gives the clone another format object. The read-only view made before keeps the old one with
  // its "!", while the clone now has the Swiss point.
  CultureInfo_set_NumberFormat(copy, swiss, error);
  EXPECT_EQ(Taken(Korvo_GetStringValue(numbers(frozen), "NumberDecimalSeparator", "")), "!");
  EXPECT_EQ(Taken(Korvo_GetStringValue(numbers(copy), "NumberDecimalSeparator", "")), ".");

  // Asking for a format by something that is no format type gives 0, and comparing with another
  // kind of object or with 0 gives false, all without an error.
  EXPECT_EQ(CultureInfo_GetFormat(shared, swiss, error), 0U);
  EXPECT_FALSE(CultureInfo_Equals(shared, swiss, error));
  EXPECT_FALSE(CultureInfo_Equals(shared, 0, error));
  EXPECT_EQ(error.Text(), "none");
  CultureInfo_set_CurrentCulture(0, error);
  EXPECT_TRUE(error.Text().starts_with("ArgumentNull_Generic"));
  CultureInfo_ClearCachedData(swiss, error);
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");
}

// A thread's own culture comes before that of the process, and that before the user's.
TEST_F(Cultures, DecideHowEachThreadWritesNumbers) {
  const auto written = [] {
    return Taken(SizeF_ToString(SizeF_CreateWH(1.5F, -2, nullptr), nullptr));
  };
  const auto inNewThread = [&] {
    std::string text;
    // A new thread has no culture of its own yet, so it shows what the process default does. It is
    // joined before text is read.
    std::thread([&] { text = written(); }).join();
    return text;
  };
  EXPECT_EQ(CultureInfo_get_DefaultThreadCurrentCulture(nullptr), 0U);
  CultureInfo_set_DefaultThreadCurrentCulture(Named("de-DE"), nullptr);
  // The fixture gave this thread the invariant culture, which outranks the new default.
  EXPECT_EQ(written(), "{Width=1.5, Height=-2}");
  EXPECT_EQ(inNewThread(), "{Width=1,5, Height=-2}");
  CultureInfo_set_CurrentCulture(Named("sv-SE"), nullptr);
  // Swedish writes the minus sign U+2212 here, not a hyphen.
  EXPECT_EQ(written(), "{Width=1,5, Height=−2}");

  // Programs write a hyphen, whatever the culture's minus sign.
  const KorvoHandle rectangle = Rectangle_CreateXYWH(-3, 0, 5, 5, nullptr);
  // The rectangle spans -3 to 2 across and 0 to 5 down, so (-1, 1) lies inside, provided that "-1"
  // is understood while Swedish is in force.
  EXPECT_TRUE(Korvo_GetBoolValue(rectangle, "Contains", "int : -1, int : 1"));

  // Clears the default, which would otherwise reach the threads of later tests. A new thread then
  // follows the user's culture, so the check below needs one that writes a decimal point.
  CultureInfo_set_DefaultThreadCurrentCulture(0, nullptr);
  EXPECT_EQ(inNewThread(), "{Width=1.5, Height=-2}");
}

}  // namespace
}  // namespace korvo
