/*
 * Turns a folder's index.json into expected texts and scores a reader's texts against them.
 * ReadIndex walks the file once, starts a Photograph at each opening brace and lets JsonString
 * take the strings out. Judge then matches readings and written texts in both directions through
 * Says, which levels differences of notation first, so that they do not count as errors. Nothing
 * is kept between calls.
 */
#include "bench/photograph_index.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <string_view>

#include "common/text.h"

namespace korvo::bench {
namespace {

// The text of a JSON string that begins behind its opening quote at `i`.
std::string JsonString(const std::string& json, size_t& i) {
  std::u16string text;
  std::string plain;
  const auto flush = [&] {
    plain += ToUtf8(text);
    text.clear();
  };
  for (; i < json.size() && json[i] != '"'; ++i) {
    if (json[i] != '\\') {
      flush();
      plain += json[i];
      continue;
    }
    const char escape = json[++i];
    if (escape == 'u') {
      text += static_cast<char16_t>(std::stoi(json.substr(i + 1, 4), nullptr, 16));
      i += 4;
    } else {
      flush();
      const size_t known = std::string("nrtbf").find(escape);
      plain += known == std::string::npos ? escape : "\n\r\t\b\f"[known];
    }
  }
  flush();
  // Leaves `i` behind the closing quote, where ReadIndex goes on.
  ++i;
  return plain;
}

// The six digits of UPC-E between a number system of 0 and any check digit, as UPC-A.
std::string ExpandUpce(std::string digits) {
  if (digits.size() == 7 || digits.size() == 8) digits = digits.substr(1, 6);
  if (digits.size() != 6) return digits;
  const char last = digits[5];
  // "123450" becomes "01200000345": eleven digits without a check digit, which the tolerance in
  // Says allows for.
  if (last <= '2') return "0" + digits.substr(0, 2) + last + "0000" + digits.substr(2, 3);
  if (last == '3') return "0" + digits.substr(0, 3) + "00000" + digits.substr(3, 2);
  if (last == '4') return "0" + digits.substr(0, 4) + "00000" + digits[4];
  return "0" + digits.substr(0, 5) + "0000" + last;
}

// Readers differ in whether they tell check digits, start letters and number systems, and an
// add-on may come as a text of its own.
bool Says(const std::string& read, const std::string& written, const std::string& symbology) {
  const std::string text = Plain(written);
  std::string plain = symbology == "upce" ? ExpandUpce(read) : Plain(read);
  // The label of an imported car says so before its number.
  if (symbology == "vin" && plain.starts_with("I")) plain.erase(0, 1);
  // How many characters a reading may lack. With an add-on, the 13 digits of the main number pass
  // for 18 written ones, as 13 + 7 >= 18, but the five of the add-on alone do not.
  const size_t rest = symbology.ends_with("extension") ? 7 : 2;
  // An empty reading has to be ruled out first, because it would be found in every text.
  return !plain.empty() && text.find(plain) != std::string::npos &&
         plain.size() + rest >= text.size();
}

}  // namespace

std::string Plain(std::string text) {
  // A leading function character is told by its symbology identifier.
  if (text.starts_with("]C1") || text.starts_with("]Q3") || text.starts_with("]d2"))
    text.erase(0, 3);
  // "(10)AB(21)7" as written and "]C110AB", a group separator and "217" as read both end as
  // "10AB217".
  std::string plain;
  for (const char c : text) {
    if (std::string_view("()\r\n\x1d").find(c) == std::string_view::npos) plain += c;
  }
  return plain;
}

Score Judge(const std::vector<std::string>& texts, const Photograph& photograph) {
  const auto says = [&](const std::string& read, const std::string& written) {
    return Says(read, written, photograph.symbology);
  };
  const auto isRead = [&](const std::string& written) {
    return std::ranges::any_of(texts, [&](const std::string& read) { return says(read, written); });
  };
  const auto isWritten = [&](const std::string& read) {
    return std::ranges::any_of(photograph.texts,
                               [&](const std::string& written) { return says(read, written); });
  };
  const int count = static_cast<int>(photograph.texts.size());
  const int read = static_cast<int>(std::ranges::count_if(photograph.texts, isRead));
  const int others = static_cast<int>(texts.size() - std::ranges::count_if(texts, isWritten));
  // With three texts written, two of them read and two foreign readings, one is wrong: min(2, 3 -
  // 2). Once everything written is read, further texts such as a separate add-on cost nothing. The
  // time stays 0 for the caller to fill.
  return {read, std::min(others, count - read)};
}

std::vector<Photograph> ReadIndex(const std::string& folder) {
  // A file that cannot be opened leaves the text empty, and the result is an empty list.
  std::ifstream file(folder + "/index.json");
  std::stringstream content;
  content << file.rdbuf();
  const std::string json = content.str();
  std::vector<Photograph> photographs;
  std::string key;
  bool isList = false;
  for (size_t i = 0; i < json.size();) {
    const char c = json[i++];
    if (c == '{') photographs.emplace_back();
    // The outer list opens while no key is waiting, so only a bracket behind a key begins a list
    // of values.
    if (c == '[') isList = !key.empty();
    if (c == ']') {
      isList = false;
      key.clear();
    }
    if (c != '"' || photographs.empty()) continue;
    const std::string value = JsonString(json, i);
    if (key.empty()) {
      key = value;
      continue;
    }
    Photograph& photograph = photographs.back();
    if (key == "file") photograph.file = value;
    if (key == "symbology") photograph.symbology = value;
    if (key == "text" || key == "texts") photograph.texts.push_back(value);
    // Inside a list the key stays, so that each further string goes to the same field until the
    // closing bracket.
    if (!isList) key.clear();
  }
  for (Photograph& photograph : photographs) {
    if (!photograph.symbology.empty()) continue;
    // "qrcode-12.png" gives "qrcode"; a name without a hyphen is taken whole.
    photograph.symbology = photograph.file.substr(0, photograph.file.find('-'));
  }
  return photographs;
}

}  // namespace korvo::bench
