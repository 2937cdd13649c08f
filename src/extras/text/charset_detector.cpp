/*
 * Guesses the encoding of a text from a short sample, with ICU's detector and, ahead of it, a
 * check for the UTF-7 mark. Detect reads the sample, has RankMatches sort the candidates and takes
 * the first, or UTF-8 where there is none. An Exception on the way becomes an empty result.
 */
#include "extras/text/charset_detector.h"

#include <unicode/ucsdet.h>

#include <memory>

#include "common/errors.h"
#include "common/stream_bytes.h"

namespace korvo::text {
namespace {

constexpr int kSampleSize = 512;

// Puts the stream back, whatever happens.
class KeepPosition {
 public:
  explicit KeepPosition(Stream& stream) : stream_(stream), position_(stream.Position()) {}
  ~KeepPosition() { stream_.SetPosition(position_); }

 private:
  Stream& stream_;
  const int64_t position_;
};

// Telephone numbers and sums look like UTF-7, too: only its byte-order mark tells.
bool HasUtf7Mark(std::span<const uint8_t> bytes) {
  return bytes.size() >= 3 && bytes[0] == '+' && bytes[1] == '/' && bytes[2] == 'v';
}

}  // namespace

std::optional<Encoding> CharsetDetector::Detect(Stream& stream) try {
  // Has to stand before the rewind, as it notes the position when it is made. When something
  // throws, it is destroyed before the catch block is entered.
  const KeepPosition keep(stream);
  stream.SetPosition(0);
  const std::vector<uint8_t> sample = StreamBytes::ReadBytes(stream, kSampleSize);
  const std::vector<CharsetMatch> matches = RankMatches(sample);
  return Encoding(matches.empty() ? "utf-8" : matches.front().name);
} catch (const Exception&) {
  return std::nullopt;
}

std::vector<CharsetMatch> CharsetDetector::RankMatches(std::span<const uint8_t> bytes) {
  std::vector<CharsetMatch> ranked;
  // Goes in ahead of ICU's matches, so Detect picks it however confident they are.
  if (HasUtf7Mark(bytes)) ranked.push_back({"utf-7", "", 100});

  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UCharsetDetector, decltype(&ucsdet_close)> detector(ucsdet_open(&error),
                                                                            ucsdet_close);
  // ICU does not copy the text: the bytes must stay in place until the matches are read.
  ucsdet_setText(detector.get(), reinterpret_cast<const char*>(bytes.data()),
                 static_cast<int32_t>(bytes.size()), &error);
  int32_t count = 0;
  const UCharsetMatch** matches = ucsdet_detectAll(detector.get(), &count, &error);
  // After a failure the ICU calls that follow do nothing, so one test here covers them all.
  for (int32_t i = 0; U_SUCCESS(error) && i < count; ++i) {
    ranked.push_back({ucsdet_getName(matches[i], &error), ucsdet_getLanguage(matches[i], &error),
                      ucsdet_getConfidence(matches[i], &error)});
  }
  return ranked;
}

}  // namespace korvo::text
