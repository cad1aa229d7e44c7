#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <set>
#include <vector>

#include "engine/object/shared_ref.h"

namespace Druv::Script {

class BaseObject;

enum class TRIGGER_TYPE {
  TRIGGER_TYPE_NON = 0,
  TRIGGER_TYPE_UPDATE = 0,
  TRIGGER_TYPE_FIXEDUPDATE = 1,
  TRIGGER_TYPE_LATEDUPDATE = 2,
  TRIGGER_TYPE_TYPE_MAX = 3
};

// Calls the script objects that have something to do: one list for frames, one for physics steps
// and one for late frames. Who joins during a call is called from the next one on; who leaves stays
// in the list until then. An error of one ends the round and reaches the caller. Main thread.
class ObjectManager : public std::enable_shared_from_this<ObjectManager> {
 public:
  using Object = scenix::SharedRef<BaseObject>;

  ObjectManager();
  ~ObjectManager();

  // These throw when there is no such list or object.
  void RegisterTrigger(TRIGGER_TYPE type, const Object& obj);
  void UnregisterTrigger(TRIGGER_TYPE type, const Object& obj);

  // These throw inside a call of the same list.
  void Update(float deltaTime);
  void FixedUpdate(float fixedDeltaTime);
  void LateUpdate();
  void Destroy();
  void CutRound();  // from inside a call: nobody is called behind it

  static int32_t Count();  // of objects without anything to do, which aren't kept
  static int32_t RunCount();
  void OnObjectCreate(const Object&);
  void OnObjectDestroy(const Object&);

  static inline ObjectManager* Instance = nullptr;

 private:
  static constexpr size_t kLists = 3;

  void ApplyRemovals(size_t list);
  template <class Call>
  void Tick(size_t list, const Call& call);

  // The first object to call is the last one in here.
  std::array<std::vector<Object>, kLists> m_triggerObjects;
  std::array<std::multiset<Object>, kLists> m_triggerObjectsRemove;
  std::array<bool, kLists> isTicking_ = {};
  bool isCut_ = false;
};

}  // namespace Druv::Script
