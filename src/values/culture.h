#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "common/text.h"
#include "values/date_time_format.h"
#include "values/number_text.h"

namespace korvo::values {

// The rules of comparing texts and of letter case are known by their culture's name.
struct CompareInfo {
  Text name;
};
struct TextInfo {
  Text cultureName;
  bool isReadOnly = false;
};

class CultureInfo;
using Culture = std::shared_ptr<CultureInfo>;

// A language, mostly with a region, and how people write there. Names are like "de-CH"; the empty
// one is that of the invariant culture, which is the same everywhere.
class CultureInfo {
 public:
  static constexpr int32_t kNeutral = 1, kSpecific = 2, kInstalled = 4;

  // Shared and read-only. Names ignore letter case; unknown ones fail.
  static Culture Invariant();
  static Culture Get(const Text& name);
  static Culture Get(int32_t identifier);
  // Compares texts and changes letter case as another culture does.
  static Culture Get(const Text& name, const Text& alternate);
  static std::vector<Culture> All(int32_t types);
  // That of the machine's user.
  static Culture OfUser();

  // New and changeable; the usual region of a language stands in for a missing one.
  static Culture CreateSpecific(const Text& name);
  Culture Clone() const;
  // The culture itself if it is read-only.
  static Culture ReadOnly(const Culture& culture);

  // A thread has one culture for what it writes and reads and one for what it shows. Where none is
  // set the default of the process holds, then the user's.
  enum Purpose { kFormats, kInterface };
  static Culture Current(Purpose purpose = kFormats);
  static void SetCurrent(Purpose purpose, Culture culture);
  static Culture Default(Purpose purpose);  // null where none is set
  static void SetDefault(Purpose purpose, Culture culture);

  // Forgets the shared cultures and the user's.
  static void ClearCachedData();

  Text Name() const { return name_; }
  // With the sort order, where it is not the usual one: "de-DE_phoneb".
  Text FullName() const { return name_ + sortSuffix_; }
  Text DisplayName() const;  // in the language of the thread's interface
  Text NativeName() const;
  Text EnglishName() const;
  Text TwoLetterLanguage() const;
  Text ThreeLetterLanguage() const;
  Text WindowsLanguage() const;
  int32_t Identifier() const;
  int32_t Types() const;
  bool IsNeutral() const;
  bool IsReadOnly() const { return isReadOnly_; }
  bool UsesUserOverride() const { return usesUserOverride_; }
  Culture Parent() const;
  Culture ConsoleFallback() const;

  std::shared_ptr<CompareInfo> Comparison() const { return compareInfo_; }
  std::shared_ptr<TextInfo> Casing() const { return textInfo_; }
  std::shared_ptr<NumberFormat> Numbers() const;
  std::shared_ptr<DateTimeFormat> Dates() const;
  void SetNumbers(std::shared_ptr<NumberFormat> format);
  void SetDates(std::shared_ptr<DateTimeFormat> format);

  bool operator==(const CultureInfo& other) const {
    return name_ == other.name_ && compareInfo_->name == other.compareInfo_->name;
  }

 private:
  // `locale` as ICU names it; empty for the invariant culture.
  explicit CultureInfo(std::string locale);
  static Culture OfLocale(const std::string& locale);
  Culture Copy(bool isReadOnly) const;
  Text NameIn(const std::string& displayLocale) const;
  void CheckChange(const void* format) const;

  std::string locale_;
  Text name_;
  Text sortSuffix_;
  bool isReadOnly_ = true;
  bool usesUserOverride_ = false;
  std::shared_ptr<CompareInfo> compareInfo_;
  std::shared_ptr<TextInfo> textInfo_;
  // Read when somebody asks for them.
  mutable std::mutex lock_;
  mutable std::shared_ptr<NumberFormat> numbers_;
  mutable std::shared_ptr<DateTimeFormat> dates_;
};

}  // namespace korvo::values
