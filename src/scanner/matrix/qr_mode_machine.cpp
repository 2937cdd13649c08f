/*
 * Reads a symbol's data bits as a run of segments and gathers what they hold as pieces of bytes,
 * each with its character set. Run takes a mode indicator and hands over to that mode's method,
 * until it meets the terminator or too few bits for another indicator; unknown modes and reads
 * past the data throw. The character set and the FNC1 flag set by one segment hold for those after
 * it, so their order matters. GetText, GetBytes and EndsWithPadding work from the pieces and the
 * read position that Run leaves, so it has to finish first.
 */
#include "scanner/matrix/qr_mode_machine.h"

#include <algorithm>
#include <utility>

#include "common/errors.h"
#include "scanner/coding/eci_text_decoder.h"
#include "symbology/function_characters.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

[[noreturn]] void Refuse() {
  throw IndexOutOfRangeException("The symbol's data is not that of a QR Code.");
}

// Eleven bits reach 2047 and six reach 63, more than 45 characters need, so a value past the table
// is refused before the lookup.
char Alphanumeric(int value) {
  constexpr TextView kCharacters = symbology::QrVersionTable::kAlphanumeric;
  if (value >= static_cast<int>(kCharacters.size())) Refuse();
  return static_cast<char>(kCharacters[value]);
}

// In GS1 and industry formats a percent sign separates two elements, and two stand for one.
std::string ReplacePercentSigns(std::string_view characters) {
  std::string replaced;
  for (size_t i = 0; i < characters.size(); ++i) {
    // At the last character substr gives just one, so a single % there counts as a separator.
    // "A%%B%C" becomes A%B, a separator and C.
    const bool isDouble = characters.substr(i, 2) == "%%";
    const bool isSeparator = characters[i] == '%' && !isDouble;
    replaced += isSeparator ? static_cast<char>(symbology::kGroupSeparator) : characters[i];
    if (isDouble) ++i;
  }
  return replaced;
}

}  // namespace

// bits_ is declared before dataBits_ and so is built first: the length asked for here is that of
// the moved data.
QrModeMachine::QrModeMachine(Symbol symbol, std::vector<uint8_t> data, int dataBits)
    : symbol_(symbol), bits_(std::move(data)), dataBits_(std::min(dataBits, 8 * bits_.Length())) {}

void QrModeMachine::Run() {
  while (true) {
    const Mode mode = symbol_.micro ? MicroModeIndicator() : ModeIndicator();
    if (mode == Mode::End) return;
    Segment(mode);
  }
}

// The limit is dataBits_, not the end of the buffer, so a last codeword that is only partly data
// is not read beyond that part.
int QrModeMachine::Take(int bits) {
  if (bits > Remaining()) Refuse();
  return static_cast<int>(bits_.ReadBits(bits));
}

QrModeMachine::Mode QrModeMachine::ModeIndicator() {
  // A terminator may be cut short; the bits left over stay unread for EndsWithPadding to check.
  if (Remaining() < 4) return Mode::End;
  switch (Take(4)) {
    case 0:
      return Mode::End;
    case 1:
      return Mode::Numeric;
    case 2:
      return Mode::Alphanumeric;
    case 3:
      return Mode::Append;
    case 4:
      return Mode::Byte;
    case 5:
      return Mode::Fnc1First;
    case 7:
      return Mode::Eci;
    case 8:
      return Mode::Kanji;
    case 9:
      return Mode::Fnc1Second;
    default:
      Refuse();
  }
}

QrModeMachine::Mode QrModeMachine::MicroModeIndicator() {
  using symbology::MicroQrTable;
  // The terminator may be cut short by the end of the data.
  const int terminator = std::min(MicroQrTable::TerminatorBits(symbol_.version), Remaining());
  // Numeric mode is written as zeros too, but in fewer bits than the terminator has. So the
  // terminator is tried first, on a copy, and the indicator is read from the same place if it is
  // not there.
  BitStream ahead = bits_;
  if (ahead.ReadBits(terminator) == 0) {
    bits_ = std::move(ahead);
    return Mode::End;
  }
  constexpr Mode kModes[] = {Mode::Numeric, Mode::Alphanumeric, Mode::Byte, Mode::Kanji};
  const int indicator = Take(MicroQrTable::ModeBits(symbol_.version));
  if (indicator >= std::ssize(kModes)) Refuse();
  return kModes[indicator];
}

void QrModeMachine::Segment(Mode mode) {
  switch (mode) {
    case Mode::Numeric:
      return NumericSegment();
    case Mode::Alphanumeric:
      return AlphanumericSegment();
    case Mode::Byte:
      return ByteSegment();
    case Mode::Kanji:
      return KanjiSegment();
    case Mode::Append:
      return StructuredAppendSegment();
    case Mode::Eci:
      return EciSegment();
    case Mode::Fnc1First:
      return Fnc1FirstSegment();
    case Mode::Fnc1Second:
      return Fnc1SecondSegment();
    case Mode::End:
      return;
  }
}

int QrModeMachine::TakeCharCount(Mode mode) {
  // The tables count modes from Numeric, so the enum must keep Numeric, Alphanumeric, Byte and
  // Kanji in this order.
  const int index = static_cast<int>(mode) - static_cast<int>(Mode::Numeric);
  const int bits = symbol_.micro ? symbology::MicroQrTable::CharCountBits(symbol_.version, index)
                                 : symbology::QrVersionTable::CharCountBits(symbol_.version, index);
  if (bits < 0) Refuse();
  return Take(bits);
}

void QrModeMachine::NumericSegment() {
  constexpr int kBits[] = {0, 4, 7, 10};
  std::string digits;
  for (int left = TakeCharCount(Mode::Numeric); left > 0; left -= 3) {
    const int count = std::min(left, 3);
    const std::string group = std::to_string(Take(kBits[count]));
    // A 7 in a group of three is padded to "007". Ten bits can also hold 1000 to 1023, which have
    // a digit too many.
    if (std::ssize(group) > count) Refuse();
    digits.append(count - group.size(), '0').append(group);
  }
  Append(eci_, digits);
}

void QrModeMachine::AlphanumericSegment() {
  std::string characters;
  int left = TakeCharCount(Mode::Alphanumeric);
  for (; left >= 2; left -= 2) {
    // Two characters share 11 bits as first * 45 + second: 462 is 10 and 12, "AC".
    const int pair = Take(11);
    characters += Alphanumeric(pair / 45);
    characters += Alphanumeric(pair % 45);
  }
  if (left == 1) characters += Alphanumeric(Take(6));
  Append(eci_, fnc1_ ? ReplacePercentSigns(characters) : characters);
}

void QrModeMachine::ByteSegment() {
  std::string bytes;
  for (int left = TakeCharCount(Mode::Byte); left > 0; --left) bytes += static_cast<char>(Take(8));
  Append(eci_, bytes);
}

void QrModeMachine::KanjiSegment() {
  std::string bytes;
  for (int left = TakeCharCount(Mode::Kanji); left > 0; --left) {
    const int value = Take(13);
    // Undoes the packing of Shift JIS into 13 bits: 0xD9F is 0x12 * 0xC0 + 0x1F, so packed is
    // 0x121F and the code 0x935F. From 0x1F00 on, the larger offset skips the gap between the two
    // ranges of lead bytes.
    const int packed = value / 0xC0 << 8 | value % 0xC0;
    const int code = packed + (packed < 0x1F00 ? 0x8140 : 0xC140);
    bytes += static_cast<char>(code >> 8);
    bytes += static_cast<char>(code);
  }
  // The set is fixed here, and eci_ stays as it was for later segments.
  Append(EciTextDecoder::kShiftJis, bytes);
}

void QrModeMachine::StructuredAppendSegment() {
  const int place = Take(4);
  // The symbol stores the count less one, so that four bits reach 16.
  const int count = Take(4) + 1;
  appendFields_ = {count, place, Take(8)};
}

// One to three bytes: as many as the first has leading ones, and one more.
void QrModeMachine::EciSegment() {
  const int first = Take(8);
  if (first < 0x80) {
    eci_ = first;
  } else if (first < 0xC0) {
    eci_ = (first & 0x3F) << 8 | Take(8);
  } else if (first < 0xE0) {
    eci_ = (first & 0x1F) << 16 | Take(16);
  } else {
    Refuse();
  }
}

// Both markers are AIM symbology identifiers.
void QrModeMachine::Fnc1FirstSegment() {
  fnc1_ = true;
  Append(kNoEci, "]Q3");
}

// An application is named by two digits, or by a letter whose code is 100 less.
void QrModeMachine::Fnc1SecondSegment() {
  fnc1_ = true;
  const int application = Take(8);
  const bool isLetter = application >= 100;
  std::string marker = "]Q5";
  if (!isLetter) marker += static_cast<char>('0' + application / 10);
  marker += static_cast<char>(isLetter ? application - 100 : '0' + application % 10);
  Append(kNoEci, marker);
}

void QrModeMachine::Append(int eci, std::string_view bytes) {
  // Neighbouring segments of one set are joined, so a character whose bytes are split between them
  // is still decoded whole.
  if (pieces_.empty() || pieces_.back().eci != eci) pieces_.push_back({eci, ""});
  pieces_.back().bytes += bytes;
}

Text QrModeMachine::GetText() const {
  // The unnamed bytes are guessed at together, before any decoding, so that all of them get the
  // same encoding.
  std::string unnamed;
  bool hasKanji = false;
  for (const Piece& piece : pieces_) {
    if (piece.eci == kNoEci) unnamed += piece.bytes;
    if (piece.eci == EciTextDecoder::kShiftJis) hasKanji = true;
  }
  // Writers that use Kanji mode leave to byte mode what it does not have, in the same encoding.
  const int guessed = EciTextDecoder::Guess(unnamed, hasKanji);
  Text text;
  for (const Piece& piece : pieces_) {
    text += EciTextDecoder::Decode(piece.eci == kNoEci ? guessed : piece.eci, piece.bytes);
  }
  return text;
}

std::vector<uint8_t> QrModeMachine::GetBytes() const {
  std::vector<uint8_t> bytes;
  for (const Piece& piece : pieces_) {
    bytes.insert(bytes.end(), piece.bytes.begin(), piece.bytes.end());
  }
  return bytes;
}

bool QrModeMachine::EndsWithPadding() const {
  BitStream rest = bits_;
  int left = Remaining();
  // At offset 3 this is 5 bits; at offset 0 the remainder makes it 0, not 8.
  const int toNextCodeword = std::min((8 - rest.BitOffset()) % 8, left);
  if (rest.ReadBits(toNextCodeword) != 0) return false;
  left -= toNextCodeword;
  // Pad codewords alternate between 0xEC and 0x11, and the XOR turns each into the other.
  for (uint32_t pad = 0xEC; left >= 8; pad ^= 0xEC ^ 0x11, left -= 8) {
    if (rest.ReadBits(8) != pad) return false;
  }
  // Fewer than 8 bits remain where the data ends within a codeword, and these must be zeros.
  return rest.ReadBits(left) == 0;
}

}  // namespace korvo::scanner
