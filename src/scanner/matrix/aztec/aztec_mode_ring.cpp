#include "scanner/matrix/aztec/aztec_mode_ring.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <span>
#include <vector>

#include "common/numbers.h"
#include "symbology/aztec_tables.h"
#include "symbology/galois_field.h"
#include "symbology/reed_solomon_encoder.h"

namespace korvo::scanner {
namespace {

// Of the mode message.
constexpr int kWordSize = symbology::AztecWordSize(0), kValues = 1 << kWordSize;

// How much lighter than grey the modules of the ring are, clockwise from the upper left corner.
std::vector<int> ReadRing(const GrayImage& core) {
  const int last = core.Width() - 1;
  std::vector<int> ring(4 * last);
  for (int i = 0; i < last; ++i) {
    const Point places[] = {{i, 0}, {last, i}, {last - i, last}, {0, last - i}};
    for (int side = 0; side < 4; ++side) {
      ring[side * last + i] = core.Row(places[side].y)[places[side].x] - 127;
    }
  }
  return ring;
}

// How much speaks against a module that is dark, or light.
int Doubt(int lightness, bool isDark) { return std::max(isDark ? lightness : -lightness, 0); }

// For each value of each word of the mode message, what the modules say against it.
using WordDoubts = std::vector<std::array<int, kValues>>;

WordDoubts DoubtsOfWords(std::span<const int> ring, bool isCompact) {
  const int last = static_cast<int>(ring.size()) / 4;
  std::vector<int> message;
  for (int i = 0; i < std::ssize(ring); ++i) {
    const int place = i % last;
    // The reference grid passes through the middle of a full symbol's side.
    if (place < 2 || place == last - 1 || (!isCompact && place == last / 2)) continue;
    message.push_back(ring[i]);
  }
  WordDoubts doubts(message.size() / kWordSize);
  for (size_t i = 0; i < message.size(); ++i) {
    const int bit = kWordSize - 1 - static_cast<int>(i) % kWordSize;
    for (int value = 0; value < kValues; ++value) {
      doubts[i / kWordSize][value] += Doubt(message[i], value >> bit & 1);
    }
  }
  return doubts;
}

int DoubtOfMarks(std::span<const int> ring) {
  // Of each corner the module before it, itself and the next.
  constexpr bool kDark[4][3] = {{1, 1, 1}, {0, 1, 1}, {1, 0, 0}, {0, 0, 0}};
  const int count = static_cast<int>(ring.size());
  int doubt = 0;
  for (int corner = 0; corner < 4; ++corner) {
    for (int i = 0; i < 3; ++i) {
      doubt += Doubt(ring[(corner * count / 4 + i - 1 + count) % count], kDark[corner][i]);
    }
  }
  return doubt;
}

// The check words that a single word of data adds to, for each place and value of it.
using Checks = std::vector<std::array<std::vector<uint16_t>, kValues>>;

const Checks& ChecksOf(bool isCompact) {
  static const auto make = [](bool compact) {
    const symbology::ReedSolomonEncoder encoder(symbology::AztecField(kWordSize), 1);
    const auto message = symbology::AztecModeMessage::Of(compact);
    const int words = (message.layerBits + message.codewordBits) / kWordSize;
    Checks checks(words);
    for (int place = 0; place < words; ++place) {
      for (int value = 0; value < kValues; ++value) {
        std::vector<uint16_t> data(words);
        data[place] = static_cast<uint16_t>(value);
        checks[place][value].resize(message.totalBits / kWordSize - words);
        encoder.Encode(data, checks[place][value]);
      }
    }
    return checks;
  };
  static const Checks compact = make(true), full = make(false);
  return isCompact ? compact : full;
}

// Goes through all messages, but leaves each way as soon as it cannot lead to a better one.
class MessageSearch {
 public:
  MessageSearch(bool isCompact, int mostDoubt) : checks_(ChecksOf(isCompact)), least_(mostDoubt) {}

  // Whether there is a better message than those before.
  bool Run(const WordDoubts& doubts, int doubt) {
    doubts_ = &doubts;
    const int before = least_;
    std::vector<uint16_t> check(doubts.size() - checks_.size());
    Follow(0, 0, doubt, check);
    return least_ < before;
  }
  int Message() const { return message_; }

 private:
  void Follow(size_t word, int message, int doubt, const std::vector<uint16_t>& check) {
    if (doubt >= least_) return;
    if (word == checks_.size()) {
      for (size_t i = 0; i < check.size(); ++i) doubt += (*doubts_)[word + i][check[i]];
      if (doubt >= least_) return;
      least_ = doubt;
      message_ = message;
      return;
    }
    const auto& here = (*doubts_)[word];
    const int plainest = static_cast<int>(std::ranges::min_element(here) - here.begin());
    for (int change = 0; change < kValues; ++change) {
      const int value = plainest ^ change;
      if (doubt + here[value] >= least_) continue;
      std::vector<uint16_t> next = check;
      for (size_t i = 0; i < next.size(); ++i) next[i] ^= checks_[word][value][i];
      Follow(word + 1, message << kWordSize | value, doubt + here[value], next);
    }
  }

  const Checks& checks_;
  const WordDoubts* doubts_ = nullptr;
  int least_, message_ = 0;
};

}  // namespace

std::optional<AztecModeRing> AztecModeRing::Read(const GrayImage& core, bool isCompact) {
  std::vector<int> ring = ReadRing(core);
  const int plainness = std::accumulate(ring.begin(), ring.end(), 0,
                                        [](int sum, int module) { return sum + std::abs(module); });
  MessageSearch search(isCompact, ToInt(0.1f * plainness) + 1);
  std::optional<AztecModeRing> best;
  for (int rotation = 0; rotation < 4; ++rotation) {
    if (search.Run(DoubtsOfWords(ring, isCompact), DoubtOfMarks(ring))) {
      best = AztecModeRing{rotation, search.Message()};
    }
    std::rotate(ring.begin(), ring.begin() + ring.size() / 4, ring.end());
  }
  return best;
}

}  // namespace korvo::scanner
