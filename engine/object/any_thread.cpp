/*
 * Keeps one process-wide set of class and member pairs that may be used off the main thread:
 * registration adds to it and the queries look pairs up. No lock guards the set, and it holds
 * views of the names, so their text must last as long as the process.
 */
#include "engine/object/any_thread.h"

#include <set>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

// The empty name stands for the whole class. Never destroyed: workers may outlast the statics.
std::set<std::pair<const Class*, std::string_view>>& AllowedMembers() {
  static auto* allowed = new std::set<std::pair<const Class*, std::string_view>>;
  return *allowed;
}

}  // namespace

void AllowAnyThread(const Class& type, std::initializer_list<std::string_view> members) {
  if (members.size() == 0) AllowedMembers().emplace(&type, "");
  for (const std::string_view member : members) {
    // Members must be registered before they are allowed. Names ahead of one that throws stay
    // allowed.
    if (type.FindMethod(member) == nullptr && type.FindField(member) == nullptr) {
      throw Error(fmt::format("{} has no {} to allow on any thread", type.GetFullName(), member));
    }
    AllowedMembers().emplace(&type, member);
  }
}

bool IsForAnyThread(const Class& type) noexcept {
  return AllowedMembers().contains({&type, ""});
}

bool IsForAnyThread(const Class& owner, std::string_view member) noexcept {
  return IsForAnyThread(owner) || AllowedMembers().contains({&owner, member});
}

}  // namespace scenix
