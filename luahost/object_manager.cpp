/*
 * Holds script objects in three lists, indexed by TRIGGER_TYPE, and calls a list from its back to
 * its front. Joining appends at once, while leaving is only queued; Tick applies the queue before
 * it walks, so a list loses no entry during a round. Destroy disposes the objects that are left.
 */
#include "luahost/object_manager.h"

#include <algorithm>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "luahost/base_object.h"

namespace Druv::Script {

ObjectManager::ObjectManager() {
  Instance = this;
}

ObjectManager::~ObjectManager() {
  // A newer manager may already have taken Instance over, and then it must stay.
  if (Instance == this) Instance = nullptr;
}

void ObjectManager::RegisterTrigger(TRIGGER_TYPE type, const Object& obj) {
  // Refuses an empty reference here, because Tick calls through the entries without a test. An
  // object registered twice is called twice a round.
  obj.Require();
  m_triggerObjects.at(static_cast<size_t>(type)).push_back(obj);
}

void ObjectManager::UnregisterTrigger(TRIGGER_TYPE type, const Object& obj) {
  // The queue is a multiset, so two removals of one object take out two entries.
  m_triggerObjectsRemove.at(static_cast<size_t>(type)).insert(obj);
}

void ObjectManager::ApplyRemovals(size_t list) {
  auto removals = std::exchange(m_triggerObjectsRemove[list], {});
  if (removals.empty()) return;
  auto& objects = m_triggerObjects[list];
  // One walk for all: each removal takes the object's first place.
  const auto kept = std::remove_if(objects.rbegin(), objects.rend(), [&](const Object& object) {
    const auto found = removals.find(object);
    if (found == removals.end()) return false;
    removals.erase(found);
    return true;
  });
  // The walk starts at the back, so the kept entries gather there and the gap is at the front: [A,
  // B, C, B] less one B leaves [A, B, C]. The entry that goes is the one that would be called
  // first.
  objects.erase(objects.begin(), kept.base());
}

// Thousands of objects lie all over the memory. To wait for each of them would take as long as many
// scripts run, so what is called a few objects later is fetched ahead.
static constexpr size_t kAhead = 4;

template <class Call>
void ObjectManager::Tick(size_t list, const Call& call) {
  if (isTicking_[list]) throw scenix::Error("ObjectManager is updated inside its own update");
  ApplyRemovals(list);
  isTicking_[list] = true;
  isCut_ = false;
  // Clears the flag even when a call throws; otherwise the list would refuse all later rounds.
  const struct Ticking {
    bool& flag;
    ~Ticking() { flag = false; }
  } ticking{isTicking_[list]};
  const auto& objects = m_triggerObjects[list];
  // The size is read once: objects that join are appended behind the starting point and wait for
  // the next round. Entries are reached by index because joining may move the vector's storage.
  for (size_t i = objects.size(); i-- > 0 && !isCut_;) {
    // With i = 20 this touches entries 12 and 16: Prefetch comes eight calls ahead and
    // PrefetchUpdate four. The condition also keeps the unsigned index from wrapping below 0.
    if (i >= 2 * kAhead) {
      objects[i - 2 * kAhead]->Prefetch();
      objects[i - kAhead]->PrefetchUpdate();
    }
    call(*objects[i]);
  }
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

void ObjectManager::CutRound() {
  isCut_ = true;
}

void ObjectManager::Destroy() {
  for (size_t list = 0; list < kLists; ++list) {
    if (!isTicking_[list]) ApplyRemovals(list);  // the object that is being called must stay
    for (const Object& object : scenix::Walk(m_triggerObjects[list])) object->Dispose();
  }
  if (Instance == this) Instance = nullptr;
}

int32_t ObjectManager::RunCount() {
  if (Instance == nullptr) return 0;
  size_t count = 0;
  // Counts entries, so an object in two lists counts twice and one that waits for its removal
  // still counts.
  for (const auto& objects : Instance->m_triggerObjects) count += objects.size();
  return static_cast<int32_t>(count);
}

int32_t ObjectManager::Count() {
  return 0;
}

void ObjectManager::OnObjectCreate(const Object&) {}

void ObjectManager::OnObjectDestroy(const Object&) {}

namespace {

scenix::SharedRef<ObjectManager> SharedInstance() {
  // Instance is a bare pointer; this gives scripts a share in the manager instead, or null when no
  // shared owner is left.
  return ObjectManager::Instance ? ObjectManager::Instance->weak_from_this().lock() : nullptr;
}

const auto kTriggerType =
    scenix::Register<TRIGGER_TYPE>()
        .Constant<TRIGGER_TYPE::TRIGGER_TYPE_NON>("TRIGGER_TYPE_NON")  // two names of one value
        .Constant<TRIGGER_TYPE::TRIGGER_TYPE_UPDATE>("TRIGGER_TYPE_UPDATE")
        .Constant<TRIGGER_TYPE::TRIGGER_TYPE_FIXEDUPDATE>()
        .Constant<TRIGGER_TYPE::TRIGGER_TYPE_LATEDUPDATE>()
        .Constant<TRIGGER_TYPE::TRIGGER_TYPE_TYPE_MAX>();
const auto kObjectManager = scenix::Register<ObjectManager>()
                                .Property<&SharedInstance>("Instance")
                                .Method<&ObjectManager::RegisterTrigger>()
                                .Method<&ObjectManager::UnregisterTrigger>()
                                .Method<&ObjectManager::Update>()
                                .Method<&ObjectManager::FixedUpdate>()
                                .Method<&ObjectManager::LateUpdate>()
                                .Method<&ObjectManager::Destroy>()
                                .Method<&ObjectManager::Count>()
                                .Method<&ObjectManager::RunCount>()
                                .Method<&ObjectManager::OnObjectCreate>()
                                .Method<&ObjectManager::OnObjectDestroy>();

}  // namespace

}  // namespace Druv::Script
