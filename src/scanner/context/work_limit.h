#pragma once

#include <algorithm>
#include <cstdint>

namespace korvo::scanner {

// How much may be done for a picture, whatever it shows: somebody may make one that keeps readers
// busy, and send it again and again.
//
// Work is counted instead of time, so that a picture gives the same texts on every machine, however
// busy. What takes long calls Count(), and readers ask ScanContext::IsTimedOut() between two
// candidates for a symbol. Each thread counts its own: the one that makes a limit scans.
class WorkLimit {
 public:
  explicit WorkLimit(int64_t pixels)
      : left_(kForPixel * std::max(pixels, kLeastPixels)), end_(done_ + forgiven_ + left_) {}

  // A step stands for a nanosecond or so.
  static void Count(int64_t steps) { done_ += steps; }
  // What was done since somebody last asked has led to a symbol. A page may be full of them: that
  // is held against the picture, but not against the reader, which may look for more of them.
  static void Forgive() {
    forgiven_ += done_ - asked_;
    done_ = asked_;
  }

  // The next reader's turn. Each may do half of what those before it left, in vain, and more where
  // it finds symbols.
  void BeginTurn() {
    left_ -= done_ - begin_;
    begin_ = asked_ = done_;
    forgivenBefore_ = forgiven_;
  }
  bool IsReached() const {
    asked_ = done_;
    constexpr int64_t kVain = 4;  // steps for each that led to a symbol
    const int64_t most = left_ / 2 + kVain * (forgiven_ - forgivenBefore_);
    return done_ - begin_ > most || done_ + forgiven_ > end_;
  }

 private:
  // By worst_pictures; pages of sheets, crowds and offices need up to nine tenths of it. A smaller
  // picture may cost as much as this one: often it shows a symbol that is hard to read.
  static constexpr int64_t kForPixel = 58, kLeastPixels = 1'750'000;

  static inline constinit thread_local int64_t done_ = 0, asked_ = 0, forgiven_ = 0;

  int64_t left_, begin_ = done_, forgivenBefore_ = forgiven_;
  const int64_t end_;
};

}  // namespace korvo::scanner
