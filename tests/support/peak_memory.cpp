/*
 * Measures the peak memory of some work in a forked child, which sends the number back through a
 * pipe. The parent's own earlier peak thus stays out of it.
 */
#include "tests/support/peak_memory.h"

#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>

namespace korvo::peers {
namespace {

// What the system says of this process, in bytes.
int64_t ReadStatus(const std::string& name) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    int64_t kilobytes = 0;
    if (word == name && status >> kilobytes) return kilobytes * 1024;
  }
  return 0;
}

}  // namespace

int64_t PeakMemoryOf(const std::function<void()>& work) {
  int ends[2];
  if (pipe(ends) != 0) return 0;
  const pid_t child = fork();
  if (child == 0) {
    int64_t peak = 0;
    try {
      // What the child holds already is taken off the peak.
      const int64_t before = ReadStatus("VmRSS:");
      work();
      peak = ReadStatus("VmHWM:") - before;
    } catch (...) {
    }
    const bool isTold = write(ends[1], &peak, sizeof peak) == sizeof peak;
    _exit(isTold ? 0 : 1);
  }
  // Without this, read would wait forever if the child died silently.
  close(ends[1]);
  int64_t peak = 0;
  if (read(ends[0], &peak, sizeof peak) != sizeof peak) peak = 0;
  close(ends[0]);
  if (child > 0) waitpid(child, nullptr, 0);
  return peak;
}

}  // namespace korvo::peers
