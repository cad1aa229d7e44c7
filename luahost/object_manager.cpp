#include "luahost/object_manager.h"

#include <algorithm>
#include <utility>

#include "engine/object/register.h"
#include "luahost/base_object.h"

namespace Druv::Script {

ObjectManager::ObjectManager() {
  Instance = this;
}

ObjectManager::~ObjectManager() {
  if (Instance == this) Instance = nullptr;
}

void ObjectManager::RegisterTrigger(TRIGGER_TYPE type, const Object& obj) {
  m_triggerObjects.at(static_cast<size_t>(type)).push_front(obj);
}

void ObjectManager::UnregisterTrigger(TRIGGER_TYPE type, const Object& obj) {
  m_triggerObjectsRemove.at(static_cast<size_t>(type)).push_back(obj);
}

void ObjectManager::ApplyRemovals(size_t list) {
  auto removals = std::exchange(m_triggerObjectsRemove[list], {});
  if (removals.empty()) return;
  auto& objects = m_triggerObjects[list];
  if (removals.size() == 1) {
    const auto found = std::find(objects.begin(), objects.end(), removals.front());
    if (found != objects.end()) objects.erase(found);
    return;
  }
  // One walk for all: each removal takes the object's first place from the head.
  std::sort(removals.begin(), removals.end());
  objects.remove_if([&removals](const Object& object) {
    const auto found = std::lower_bound(removals.begin(), removals.end(), object);
    if (found == removals.end() || *found != object) return false;
    removals.erase(found);
    return true;
  });
}

template <class Call>
void ObjectManager::Tick(size_t list, const Call& call) {
  ApplyRemovals(list);
  for (const Object& object : m_triggerObjects[list]) call(*object);
}

void ObjectManager::Update(float deltaTime) {
  Tick(0, [deltaTime](BaseObject& object) { object.Update(deltaTime); });
}
void ObjectManager::FixedUpdate(float fixedDeltaTime) {
  Tick(1, [fixedDeltaTime](BaseObject& object) { object.FixedUpdate(fixedDeltaTime); });
}
void ObjectManager::LateUpdate() {
  Tick(2, [](BaseObject& object) { object.LateUpdate(); });
}

void ObjectManager::Destroy() {
  for (size_t list = 0; list < kLists; ++list) {
    ApplyRemovals(list);
    for (const Object& object : std::exchange(m_triggerObjects[list], {})) object->Dispose();
  }
  for (auto& removals : m_triggerObjectsRemove) removals.clear();
  Instance = nullptr;
}

int32_t ObjectManager::RunCount() {
  if (Instance == nullptr) return 0;
  size_t count = 0;
  for (const auto& objects : Instance->m_triggerObjects) count += objects.size();
  return static_cast<int32_t>(count);
}

namespace {
const auto kObjectManager = scenix::Register<ObjectManager>()
                                .Method<&ObjectManager::Count>()
                                .Method<&ObjectManager::RunCount>();
}

}  // namespace Druv::Script
