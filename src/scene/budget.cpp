/*
 * Keeps one account for each thread of what its metafiles have cost, and throws once a count or
 * the processor time passes its limit. The outermost Metafile clears the account, nested ones add
 * to it, and Spend and Check do nothing while none is open. A failure is kept, so that later calls
 * throw it again even if a caller caught it.
 */
#include "scene/budget.h"

#include <array>
#include <chrono>
#include <ctime>
#include <string>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo::scene {
namespace {

using Clock = std::chrono::steady_clock;

struct Limit {
  int64_t most;
  const char* what;
};
// In the order of Cost, whose values are the indices here and in `spent`.
constexpr Limit kLimits[] = {
    {limits::kMaxSceneNodes, "nodes"},
    {limits::kMaxSceneVisits, "visits to nodes"},
    {limits::kMaxScenePixels, "pixels of embedded images"},
    {limits::kMaxClipVertices, "corners of clips"},
    {limits::kMaxSavedStates, "saved states"},
};

double ProcessorSeconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

struct Account {
  int depth = 0;
  std::array<int64_t, std::size(kLimits)> spent = {};
  std::string failure;  // empty as long as no limit was passed
  double processorStart = 0;
  Clock::time_point lastLook;
};

thread_local Account account;

[[noreturn]] void Fail(std::string message) {
  account.failure = std::move(message);
  throw InvalidOperationException(account.failure);
}

// The processor's clock is slow to read, the wall's is fast and never behind it.
void CheckTime() {
  const auto now = Clock::now();
  if (now - account.lastLook < std::chrono::milliseconds(10)) return;
  account.lastLook = now;
  if (ProcessorSeconds() - account.processorStart > limits::kMaxPictureSeconds) {
    Fail("The metafile takes longer than the limit of " +
         std::to_string(limits::kMaxPictureSeconds) + " seconds.");
  }
}

}  // namespace

Budget::Metafile::Metafile() {
  if (account.depth == 0) {
    account = {};
    account.processorStart = ProcessorSeconds();
    account.lastLook = Clock::now();
  }
  // Tested before the count goes up, since no destructor runs for a constructor that throws. With
  // a limit of 3, the outermost one may hold three more, one inside the other.
  if (account.depth > limits::kMaxNestedMetafiles) {
    Fail("Metafiles are nested more than " + std::to_string(limits::kMaxNestedMetafiles) +
         " deep.");
  }
  ++account.depth;
}

Budget::Metafile::~Metafile() { --account.depth; }

void Budget::Spend(Cost cost, int64_t amount) {
  if (account.depth == 0) return;
  const auto index = static_cast<size_t>(cost);
  const Limit& limit = kLimits[index];
  int64_t& spent = account.spent[index];
  // Giving back skips the checks, so it does not throw even after a failure.
  if (amount > 0) {
    Check();
    // Compares with what is left, because a sum could overflow. At 90 of 100, 10 more pass and 11
    // fail.
    if (amount > limit.most - spent) {
      Fail("The metafile has more than " + std::to_string(limit.most) + " " + limit.what + ".");
    }
  }
  spent += amount;
}

void Budget::Check() {
  if (account.depth == 0) return;
  if (!account.failure.empty()) throw InvalidOperationException(account.failure);
  CheckTime();
}

}  // namespace korvo::scene
