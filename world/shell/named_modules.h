#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/object/shared_ref.h"

namespace Druv::Script {

// A few modules by name, in the order of their adding.
template <class T>
class NamedModules {
 public:
  using Entry = std::pair<std::string, scenix::SharedRef<T>>;

  // Throws Error for a name that is taken.
  void Add(const std::string& name, scenix::SharedRef<T> module) {
    if (Contains(name)) throw scenix::Error("the name '" + name + "' is registered already");
    entries_.emplace_back(name, std::move(module));
  }
  void Remove(const std::string& name) {
    std::erase_if(entries_, [&](const Entry& entry) { return entry.first == name; });
  }
  std::vector<Entry> TakeAll() noexcept { return std::exchange(entries_, {}); }

  size_t Size() const noexcept { return entries_.size(); }
  bool Contains(const std::string& name) const { return EntryOf(name) != entries_.end(); }
  scenix::SharedRef<T> Find(const std::string& name) const {
    const auto found = EntryOf(name);
    return found == entries_.end() ? nullptr : found->second;
  }

  // Calls a method of each, or a function with each. That may add and remove modules.
  template <class Visit>
  void ForEach(const Visit& visit) const {
    const scenix::Inside inside(this, "a plugin");
    for (size_t i = 0; i < entries_.size(); ++i) {
      if (const scenix::SharedRef<T> module = entries_[i].second) std::invoke(visit, *module);
    }
  }

 private:
  auto EntryOf(const std::string& name) const {
    return std::ranges::find(entries_, name, &Entry::first);
  }

  std::vector<Entry> entries_;
};

}  // namespace Druv::Script
