/*
 * Reads Code 128 from a scan line, from bar patterns to the text reported on that line. The scan
 * engine yields candidates made of raw symbol values. The check character is verified on those
 * values, and then a decoder made afresh for each candidate turns them into text while it tracks
 * the code set. Last, FNC1 is written out or dropped, and an empty text is not reported.
 */
#include "scanner/linear/code128_reader.h"

#include "scanner/linear/linear_scan_engine.h"
#include "symbology/check_characters.h"
#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

using symbology::kFnc1;

constexpr int kStartA = 103, kStartC = 105, kStop = 106;
constexpr size_t kPatterns = std::size(symbology::kCode128);

// The order matters: a start value less 103 is cast to this, so 104 gives B.
enum class CodeSet { A, B, C };

CodeSet Other(CodeSet set) { return set == CodeSet::A ? CodeSet::B : CodeSet::A; }

char16_t InSet(int value, CodeSet set) {
  return static_cast<char16_t>(set == CodeSet::A && value >= 64 ? value - 64 : value + 32);
}

// ISO/IEC 15417, 4.3: from symbol character values to text.
class ValueDecoder {
 public:
  explicit ValueDecoder(int start) : set_(static_cast<CodeSet>(start - kStartA)) {}

  Text Decode(TextView values) {
    for (const int value : values) Take(value);
    return std::move(text_);
  }

 private:
  void Take(int value) {
    // The shift is cleared before its value is read, so it holds for that one value and leaves
    // set_ alone.
    const CodeSet set = shifted_ ? Other(set_) : set_;
    shifted_ = false;
    if (value == 102) {
      text_ += kFnc1;
    } else if (set == CodeSet::C) {
      TakePair(value);
    } else if (value < 96) {
      Append(InSet(value, set));
    } else if (value == 98) {
      shifted_ = true;
    } else if (value == 99) {
      set_ = CodeSet::C;
    } else if (value == (set == CodeSet::A ? 101 : 100)) {
      TakeFnc4();
    } else if (value >= 100) {
      set_ = value == 100 ? CodeSet::B : CodeSet::A;
    }
    // FNC2 and FNC3 speak to the reading device, not to whoever gets the text.
  }

  void TakePair(int value) {
    if (value < 100) {
      text_ += static_cast<char16_t>(u'0' + value / 10);
      text_ += static_cast<char16_t>(u'0' + value % 10);
    } else {
      set_ = value == 100 ? CodeSet::B : CodeSet::A;
    }
  }

  // One FNC4 adds 128 to the next character, two in a row to all that follow; then one takes it
  // back for the next character, and two for good.
  void TakeFnc4() {
    if (extendNext_) extended_ = !extended_;
    extendNext_ = !extendNext_;
  }

  void Append(char16_t c) {
    // After two FNC4 only extended_ is set, and 128 is added. One more sets both, they cancel out,
    // and the next character stays plain. Digit pairs from set C bypass this and leave the flags
    // as they are.
    if (extended_ != extendNext_) c += 128;
    extendNext_ = false;
    text_ += c;
  }

  CodeSet set_;
  bool shifted_ = false, extendNext_ = false, extended_ = false;
  Text text_;
};

// Splits the check character off.
bool VerifyCheck(DecodeResult& candidate) {
  // The check is computed over the start character as well, which the candidate keeps apart from
  // its other values.
  Text codewords(1, candidate.startCharacter);
  codewords += candidate.storedText;
  const char16_t check = codewords.back();
  codewords.pop_back();
  if (symbology::Code128Check(codewords) != Text(1, check)) return false;
  candidate.checkText = check;
  candidate.storedText.pop_back();
  return true;
}

}  // namespace

const MultiWidthSymbology& Code128Symbology::Instance() {
  static const std::span<const symbology::Widths> patterns(symbology::kCode128);
  static const MultiWidthSymbology symbology(
      {.readType = BarCodeReadType::Code128, .quietZoneRatio = 5},
      BarPatternList(patterns.subspan(kStartA, 3), kStartA),
      BarPatternList(patterns.subspan(kStop), kStop), BarPatternList(patterns.first(kStartA)));
  return symbology;
}

DecodeResultList Code128Reader::CollectCandidates(ScanLine& line,
                                                  const MultiWidthSymbology& symbology) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  DecodeResultList candidates;
  for (DecodeResult& candidate : LinearScanEngine::Scan(line, symbology)) {
    if (verify && !VerifyCheck(candidate)) continue;
    // This overwrites the symbol values with characters, so the check has to come first.
    candidate.storedText = ValueDecoder(candidate.startCharacter).Decode(candidate.storedText);
    if (!candidate.storedText.empty()) candidates.push_back(std::move(candidate));
  }
  return candidates;
}

// FNC1, 01, FNC1, 7 becomes ]C1, 01, a group separator and 7. With suppression it is just 017, as
// each FNC1 goes, not only a leading one.
Text Code128Reader::ApplyFnc1Rule(const ScanLine& line, const Text& text) {
  const bool drop = line.Context().Settings().suppressFnc1Prefix;
  Text visible;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != kFnc1) {
      visible += text[i];
    } else if (!drop) {
      visible += i == 0 ? Text(u"]C1") : Text(1, symbology::kGroupSeparator);
    }
  }
  return visible;
}

void Code128Reader::Read(ScanLine& line) {
  for (DecodeResult& result : CollectCandidates(line, Code128Symbology::Instance())) {
    result.storedText = ApplyFnc1Rule(line, result.storedText);
    if (!result.storedText.empty()) line.Report(std::move(result));
  }
}

}  // namespace korvo::scanner
