/*
 * Reads the data bits of a QR Code or Micro QR Code segment by segment. Run has a reader take each
 * mode indicator and calls the handler it finds in the table, until a reader returns null at the
 * end of the data. Handlers take their bits in order from one stream and leave what they find in
 * state_, where an FNC1 marker changes how later alphanumeric segments are read. EndsWithPadding
 * looks at what is left after that without taking it.
 */
#include "scanner/matrix/qr/qr_mode_machine.h"

#include <algorithm>
#include <string>
#include <utility>

#include "scanner/coding/eci_text_decoder.h"
#include "symbology/function_characters.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

[[noreturn]] void Refuse(const std::string& why) { throw UnreadableException(why); }
[[noreturn]] void RefuseMode(int indicator) {
  Refuse("data in mode " + std::to_string(indicator) + ", which is unknown");
}

char Alphanumeric(int value) {
  constexpr TextView kCharacters = symbology::QrVersionTable::kAlphanumeric;
  // Eleven bits hold up to 2047, and 2047 / 45 = 45 is one past the last character.
  if (value >= static_cast<int>(kCharacters.size())) Refuse("a character that there is not");
  return static_cast<char>(kCharacters[value]);
}

// In GS1 and industry formats a percent sign separates two elements, and two stand for one.
std::string ApplyFnc1(std::string_view characters) {
  std::string replaced;
  for (size_t i = 0; i < characters.size(); ++i) {
    // Pairs are matched from the left, so "%%%" gives a percent sign and then a separator. A
    // single one at the very end is a separator too.
    const bool isDouble = characters.substr(i, 2) == "%%";
    const bool isSeparator = characters[i] == '%' && !isDouble;
    replaced += isSeparator ? static_cast<char>(symbology::kGroupSeparator) : characters[i];
    if (isDouble) ++i;
  }
  return replaced;
}

}  // namespace

const QrModeMachine::QrModeHandlerMap QrModeMachine::kQrModeDispatcher = {
    nullptr,
    &QrModeMachine::NumericSegment,
    &QrModeMachine::AlphanumericSegment,
    &QrModeMachine::StructuredAppendSegment,
    &QrModeMachine::ByteSegment,
    &QrModeMachine::Fnc1FirstSegment,
    nullptr,
    &QrModeMachine::EciSegment,
    &QrModeMachine::KanjiSegment,
    &QrModeMachine::Fnc1SecondSegment,
};

// M1 has no mode bits and reaches only the first entry; M4 has three, and its values from 4 on are
// refused.
const QrModeMachine::QrModeHandlerMap QrModeMachine::kMicroQrModeDispatcher = {
    &QrModeMachine::NumericSegment,
    &QrModeMachine::AlphanumericSegment,
    &QrModeMachine::ByteSegment,
    &QrModeMachine::KanjiSegment,
};

// `data` has been moved from, so the length comes from bits_, which must be declared before
// dataBits_.
QrModeMachine::QrModeMachine(Symbol symbol, std::vector<uint8_t> data, int dataBits)
    : symbol_(symbol), bits_(std::move(data)), dataBits_(std::min(dataBits, 8 * bits_.Length())) {}

void QrModeMachine::Run() {
  while (const QrModeHandler handler =
             symbol_.micro ? MicroQrModeIndicatorReader() : QrModeIndicatorReader()) {
    (this->*handler)();
  }
}

int QrModeMachine::Take(int bits) {
  // This throws out of the handler and Run, so the text that an unfinished segment has gathered is
  // dropped.
  if (bits > Remaining()) Refuse("data that ends too early");
  return static_cast<int>(bits_.ReadBits(bits));
}

QrModeMachine::QrModeHandler QrModeMachine::QrModeIndicatorReader() {
  if (Remaining() < 4) return nullptr;
  const int indicator = Take(4);
  if (indicator == 0) return nullptr;
  if (!kQrModeDispatcher[indicator]) RefuseMode(indicator);
  return kQrModeDispatcher[indicator];
}

QrModeMachine::QrModeHandler QrModeMachine::MicroQrModeIndicatorReader() {
  using symbology::MicroQrTable;
  // The terminator may be cut short by the end of the data.
  const int terminator = std::min(MicroQrTable::TerminatorBits(symbol_.version), Remaining());
  // Zeros may also begin a segment, so they are read from a copy and taken only if the whole
  // terminator is there. In M2 numeric mode is a single 0 with four bits of count: only five zeros
  // are the end. With no bits left the terminator is empty.
  BitStream ahead = bits_;
  if (ahead.ReadBits(terminator) == 0) {
    bits_ = std::move(ahead);
    return nullptr;
  }
  const int indicator = Take(MicroQrTable::ModeBits(symbol_.version));
  if (!kMicroQrModeDispatcher[indicator]) RefuseMode(indicator);
  return kMicroQrModeDispatcher[indicator];
}

int QrModeMachine::TakeCharCount(CountedMode mode) {
  const int bits = symbol_.micro ? symbology::MicroQrCharCountBits(symbol_.version, mode)
                                 : symbology::QrCharCountBits(symbol_.version, mode);
  if (bits < 0) Refuse("data in a mode that this version lacks");
  return Take(bits);
}

void QrModeMachine::NumericSegment() {
  constexpr int kBits[] = {0, 4, 7, 10};  // of so many digits
  std::string digits;
  for (int left = TakeCharCount(kNumeric); left > 0; left -= 3) {
    const int count = std::min(left, 3);
    const std::string group = std::to_string(Take(kBits[count]));
    // Ten bits hold up to 1023, which has four digits. Without this check the subtraction below
    // would wrap around.
    if (std::ssize(group) > count) Refuse("more digits than there should be");
    // Leading zeros are lost in the number: 7 in a group of three becomes "007".
    digits.append(count - group.size(), '0').append(group);
  }
  state_.FlushSegment(digits);
}

void QrModeMachine::AlphanumericSegment() {
  std::string characters;
  int left = TakeCharCount(kAlphanumeric);
  for (; left >= 2; left -= 2) {
    const int pair = Take(11);
    characters += Alphanumeric(pair / 45);
    characters += Alphanumeric(pair % 45);
  }
  if (left == 1) characters += Alphanumeric(Take(6));
  state_.FlushSegment(state_.fnc1 ? ApplyFnc1(characters) : characters);
}

void QrModeMachine::ByteSegment() {
  std::string bytes;
  for (int left = TakeCharCount(kByte); left > 0; --left) bytes += static_cast<char>(Take(8));
  state_.FlushSegment(bytes);
}

void QrModeMachine::KanjiSegment() {
  std::string bytes;
  for (int left = TakeCharCount(kKanji); left > 0; --left) {
    const int value = Take(13);
    // Undoes the packing of Shift JIS: 0xD9F gives 0x12 and 0x1F, so 0x121F, and with 0x8140 the
    // code 0x935F. From 0x1F00 on the other offset skips the lead bytes 0xA0 to 0xDF, as 0x1F00
    // becomes 0xE040.
    const int packed = value / 0xC0 << 8 | value % 0xC0;
    const int code = packed + (packed < 0x1F00 ? 0x8140 : 0xC140);
    bytes += static_cast<char>(code >> 8);
    bytes += static_cast<char>(code);
  }
  // These bytes name their own character set, whatever state_.eci says.
  state_.bytes.Add(EciTextDecoder::kShiftJis, bytes);
}

void QrModeMachine::StructuredAppendSegment() {
  const int place = Take(4);
  // Stored as one less, so that four bits hold 1 to 16, while `place` counts from 0.
  const int count = Take(4) + 1;
  state_.appendFields = {count, place, Take(8)};
}

// One to three bytes: as many as the first has leading ones, and one more.
void QrModeMachine::EciSegment() {
  const int first = Take(8);
  if (first < 0x80) {
    state_.eci = first;
  } else if (first < 0xC0) {
    state_.eci = (first & 0x3F) << 8 | Take(8);
  } else if (first < 0xE0) {
    state_.eci = (first & 0x1F) << 16 | Take(16);
  } else {
    Refuse("an unknown character set");
  }
}

// Both markers are AIM symbology identifiers.
void QrModeMachine::Fnc1FirstSegment() {
  state_.fnc1 = true;
  state_.bytes.Add(EciBytes::kNoEci, "]Q3");
}

// An application is named by two digits, or by a letter whose code is 100 less.
void QrModeMachine::Fnc1SecondSegment() {
  state_.fnc1 = true;
  const int application = Take(8);
  const bool isLetter = application >= 100;
  std::string marker = "]Q5";
  if (!isLetter) marker += static_cast<char>('0' + application / 10);
  // 197 gives 'a', whose code is 97, and 5 gives "05".
  marker += static_cast<char>(isLetter ? application - 100 : '0' + application % 10);
  state_.bytes.Add(EciBytes::kNoEci, marker);
}

bool QrModeMachine::EndsWithPadding() const {
  BitStream rest = bits_;
  int left = Remaining();
  // After three bits of a byte five are left; the last % 8 makes it none, not eight, at the start
  // of one.
  const int toNextCodeword = std::min((8 - rest.BitOffset()) % 8, left);
  if (rest.ReadBits(toNextCodeword) != 0) return false;
  left -= toNextCodeword;
  // The exclusive or switches between the two pad codewords, 0xEC first.
  for (uint32_t pad = 0xEC; left >= 8; pad ^= 0xEC ^ 0x11, left -= 8) {
    if (rest.ReadBits(8) != pad) return false;
  }
  // Fewer than eight bits are left here, such as the short last codeword of M1 and M3, which is
  // padded with zeros.
  return rest.ReadBits(left) == 0;
}

}  // namespace korvo::scanner
