/*
 * Reads the numbers of books, periodicals and printed music from EAN-13 symbols and tells them
 * apart by prefix. Each Read gives its symbology and HasPrefix to ReadNumbers, which tests the
 * prefix on all thirteen digits and then has the check digit verified and split off. No number
 * passes more than one of the prefix tests.
 */
#include "scanner/linear/readers/ean_number_readers.h"

#include "scanner/linear/readers/ean13_reader.h"

namespace korvo::scanner {
namespace {

// The line's numbers that begin as they must.
DecodeResultList ReadNumbers(ScanLine& line, const EanUpcSymbology& symbology,
                             bool (*hasPrefix)(TextView number)) {
  DecodeResultList numbers = Ean13Reader::ScanAndDeduce(line, symbology);
  std::erase_if(numbers, [&](const DecodeResult& r) { return !hasPrefix(r.storedText); });
  return Ean13Reader::KeepVerified(std::move(numbers));
}

// ISO 3297: weights 8 to 2, modulo 11.
char16_t IssnCheckCharacter(TextView digits) {
  int sum = 0, weight = 8;
  for (const char16_t digit : digits) sum += weight-- * (digit - u'0');
  // 1234567 sums to 112, remainder 2, so the check is 9. Remainder 0 gives 11, which the outer
  // modulo turns into 0; remainder 1 gives 10, written X.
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

bool IsbnReader::HasPrefix(TextView number) {
  // 9790 is left to printed music, so 9791 passes here and 9790 does not.
  return number.starts_with(u"978") ||
         (number.starts_with(u"979") && !IsmnReader::HasPrefix(number));
}

bool IssnReader::HasPrefix(TextView number) { return number.starts_with(u"977"); }

bool IsmnReader::HasPrefix(TextView number) { return number.starts_with(u"9790"); }

Text IssnReader::ToIssnText(TextView number) {
  // 977123456700 gives 1234567, and 12345679 with the check character, which is calculated because
  // the symbol does not carry it.
  const Text digits(number.substr(3, 7));
  return digits + IssnCheckCharacter(digits);
}

DecodeResultList IsbnReader::Read(ScanLine& line) {
  return ReadNumbers(line, IsbnSymbology::Instance(), HasPrefix);
}

DecodeResultList IssnReader::Read(ScanLine& line) {
  DecodeResultList found = ReadNumbers(line, IssnSymbology::Instance(), HasPrefix);
  // Only now, as the symbol's check digit covers the prefix and the variant digits too.
  for (DecodeResult& result : found) result.storedText = ToIssnText(result.storedText);
  return found;
}

DecodeResultList IsmnReader::Read(ScanLine& line) {
  return ReadNumbers(line, IsmnSymbology::Instance(), HasPrefix);
}

}  // namespace korvo::scanner
