#pragma once

#include <exception>
#include <new>
#include <utility>
#include <vector>

namespace korvo::scanner {

// Runs steps that must not cost each other their results: the first failure is kept, not thrown.
// Memory that ran out is no step's own failure and passes at once.
class Failures {
 public:
  template <typename Step>
  void Guard(Step&& step) {
    try {
      step();
    } catch (const std::bad_alloc&) {
      throw;
    } catch (...) {
      if (!first_) first_ = std::current_exception();
    }
  }
  void Rethrow() const {
    if (first_) std::rethrow_exception(first_);
  }

 private:
  std::exception_ptr first_;
};

// Readers that stand where one is expected. A reader that fails on a line ends only itself.
template <typename Plugin>
class PluginComposite {
 public:
  void Add(Plugin plugin) { plugins_.push_back(std::move(plugin)); }
  bool IsEmpty() const { return plugins_.empty(); }

  template <typename... Arguments>
  void DecodeAll(Arguments&... arguments) const {
    Failures failures;
    for (const Plugin& plugin : plugins_) failures.Guard([&] { plugin.Decode(arguments...); });
  }

 private:
  std::vector<Plugin> plugins_;
};

}  // namespace korvo::scanner
