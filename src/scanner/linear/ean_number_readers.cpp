/*
 * Reads the numbers of books, serials and printed music, which are EAN-13 symbols told apart by
 * their first digits. The readers share one scan, which drops foreign beginnings and, unless the
 * scan verifies nothing, wrong check digits. Only serial numbers are then rewritten.
 */
#include "scanner/linear/ean_number_readers.h"

#include "scanner/linear/ean13_reader.h"

namespace korvo::scanner {
namespace {

// The line's numbers that `isOurs` knows by their beginning.
template <typename IsOurs>
DecodeResultList ReadNumbers(ScanLine& line, const EanUpcSymbology& symbology, IsOurs isOurs) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  DecodeResultList numbers = Ean13Reader::ScanAndDeduce(line, symbology);
  std::erase_if(numbers, [&](DecodeResult& number) {
    return !isOurs(number.storedText) || (verify && !Ean13Reader::VerifyCheckDigit(number));
  });
  return numbers;
}

// Music has a part of the range 979, which the reader of books must leave out, so that no number
// is taken by both.
bool IsMusic(const Text& text) { return text.starts_with(u"9790"); }

// ISO 3297: weights 8 to 2, modulo 11.
char16_t IssnCheckCharacter(TextView digits) {
  int sum = 0, weight = 8;
  for (const char16_t digit : digits) sum += weight-- * (digit - u'0');
  // The outer modulo turns 11 into 0. For 0317847 the sum is 120, which leaves 10, so the check
  // character is "1". Seven digits are expected, to end with weight 2.
  const int check = (11 - sum % 11) % 11;
  return check == 10 ? u'X' : static_cast<char16_t>(u'0' + check);
}

}  // namespace

const EanUpcSymbology& IsbnSymbology::Instance() {
  static const EanUpcSymbology symbology(BarCodeReadType::ISBN, Ean13Symbology::Instance());
  return symbology;
}

const EanUpcSymbology& IssnSymbology::Instance() {
  static const EanUpcSymbology symbology(BarCodeReadType::ISSN, Ean13Symbology::Instance());
  return symbology;
}

const EanUpcSymbology& IsmnSymbology::Instance() {
  static const EanUpcSymbology symbology(BarCodeReadType::ISMN, Ean13Symbology::Instance());
  return symbology;
}

void IsbnReader::Read(ScanLine& line) {
  const auto isBook = [](const Text& text) {
    return text.starts_with(u"978") || (text.starts_with(u"979") && !IsMusic(text));
  };
  for (DecodeResult& result : ReadNumbers(line, IsbnSymbology::Instance(), isBook)) {
    line.Report(std::move(result));
  }
}

void IssnReader::Read(ScanLine& line) {
  // The beginning also guarantees the three characters that substr skips below.
  const auto isSerial = [](const Text& text) { return text.starts_with(u"977"); };
  for (DecodeResult& result : ReadNumbers(line, IssnSymbology::Instance(), isSerial)) {
    // The two digits behind it tell the price or variant.
    result.storedText = result.storedText.substr(3, 7);
    // The check digit of the EAN-13 covers other digits with other weights, so the serial number
    // gets its own.
    result.storedText += IssnCheckCharacter(result.storedText);
    line.Report(std::move(result));
  }
}

void IsmnReader::Read(ScanLine& line) {
  for (DecodeResult& result : ReadNumbers(line, IsmnSymbology::Instance(), IsMusic)) {
    line.Report(std::move(result));
  }
}

}  // namespace korvo::scanner
