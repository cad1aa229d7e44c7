#include "core/runtime/static_group.h"

#include <unordered_set>

namespace Druv::Base {

namespace {

std::unordered_set<const void*>& GroupedAddresses() {
  static std::unordered_set<const void*> addresses;
  return addresses;
}

}  // namespace

StaticGroup::StaticGroup() {
  GroupedAddresses().insert(this);
}

void StaticGroup::Enter(Member member) {
  GroupedAddresses().insert(member.place);
  members_.push_back(std::move(member));
}

void StaticGroup::Reset() {
  for (const Member& member : members_) {
    if (member.assign != nullptr) member.assign(member.place, member.first.get());
    if (member.reset != nullptr) member.reset();
  }
}

bool StaticGroup::IsGrouped(const void* address) {
  return GroupedAddresses().contains(address);
}

}  // namespace Druv::Base
