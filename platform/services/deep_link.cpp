/*
 * Keeps links in one shared list; GetDeepLink hands out that list, not a copy, so clearing it
 * affects later readers too.
 */
#include "platform/services/deep_link.h"

#include "engine/object/register.h"

namespace global {

void DeepLink::AddDeepLink(const std::string& deeplink) {
  deeplinkSet->push_back(deeplink);
}

scenix::SharedRef<DeepLink::Links> DeepLink::GetDeepLink() {
  return deeplinkSet;
}

namespace {
const auto kDeepLink =
    scenix::Register<DeepLink>().Method<&DeepLink::AddDeepLink>().Method<&DeepLink::GetDeepLink>();
}  // namespace

}  // namespace global
