#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace korvo::scanner {

// How much may be done for a picture, whatever it shows: somebody may make one that keeps readers
// busy, and send it again and again.
//
// Work is counted instead of time, so that a picture gives the same texts on every machine, however
// busy. What takes long calls Count(), and readers ask ScanContext::IsTimedOut() between two
// candidates for a symbol.
class WorkLimit {
 public:
  static WorkLimit OfPicture(int64_t pixels) {
    return WorkLimit(kForPixel * std::max(pixels, kLeastPixels));
  }
  // For a second look at the same in a smaller copy, which may show what is hard to read, too.
  WorkLimit Quarter() const { return WorkLimit(std::max(end_ / 4, kForPixel * kLeastOfCopy)); }

  // A step stands for a nanosecond or so. It counts for the limit whose turn it is on this thread.
  static void Count(int64_t steps) {
    if (current_) current_->done_ += steps;
  }
  // What was done since somebody last asked has led to a symbol. A page may be full of them: that
  // is held against the picture, but not against the reader, which may look for more of them.
  static void Forgive() {
    if (!current_) return;
    current_->forgiven_ += current_->done_ - current_->asked_;
    current_->done_ = current_->asked_;
  }

  // A reader's turn, until it leaves the scope. Each may do half of what those before it left, in
  // vain, and more where it finds symbols.
  class Turn {
   public:
    explicit Turn(WorkLimit& limit) : before_(std::exchange(current_, &limit)) { limit.Begin(); }
    ~Turn() { current_ = before_; }
    Turn(const Turn&) = delete;

   private:
    WorkLimit* const before_;
  };

  bool IsReached() const {
    asked_ = done_;
    constexpr int64_t kVain = 4;  // steps for each that led to a symbol
    const int64_t most = left_ / 2 + kVain * (forgiven_ - forgivenBefore_);
    return done_ - begin_ > most || done_ + forgiven_ > end_;
  }

 private:
  // By worst_pictures; pages of sheets, crowds and offices need up to nine tenths of it. A smaller
  // picture may cost as much as this one: often it shows a symbol that is hard to read.
  static constexpr int64_t kForPixel = 58, kLeastPixels = 1'750'000, kLeastOfCopy = 500'000;

  explicit WorkLimit(int64_t steps) : left_(steps) {}

  void Begin() {
    left_ -= done_ - begin_;
    begin_ = asked_ = done_;
    forgivenBefore_ = forgiven_;
  }

  static inline constinit thread_local WorkLimit* current_ = nullptr;

  int64_t left_;
  const int64_t end_ = left_;
  int64_t done_ = 0, begin_ = 0, forgiven_ = 0, forgivenBefore_ = 0;
  mutable int64_t asked_ = 0;
};

}  // namespace korvo::scanner
