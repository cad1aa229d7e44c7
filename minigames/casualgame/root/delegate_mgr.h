#pragma once

#include <any>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "minigames/base/containers/object_pool.h"
#include "minigames/casualgame/collections/slot_map.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Work that a handler has begun, for a routine to wait for.
class Task : public scenix::AsyncOperation {
 public:
  // Done when all of its parts are; it fails with the first of them that failed.
  explicit Task(std::vector<scenix::SharedRef<Task>> parts)
      : parts_(std::move(parts)), isDone_(true) {}
  Task() = default;

  void Complete(std::exception_ptr error = nullptr) noexcept;
  bool IsDone() const override;
  std::exception_ptr GetError() const noexcept;

 private:
  std::vector<scenix::SharedRef<Task>> parts_;
  bool isDone_ = false;
  std::exception_ptr error_;
};

// The event bus of a casual game's scene. An event is a key and a target object, by default the
// root; blanks around a key don't count. Handlers belong to a subscriber, which can drop all of its
// own at once. They run inside the firing call, by the order of their subscribers (see SlotMap),
// and may subscribe and unsubscribe meanwhile: a new subscriber hears the next firing. An error in
// one reaches the caller. Main thread.
class DelegateMgr : public TulmManager<DelegateMgr> {
 public:
  using Suber = scenix::Ref<TulmBehv>;
  using Target = scenix::Ref<scenix::Object>;
  using Key = std::optional<std::string>;  // none is a key of its own
  using Action = scenix::Delegate<void()>;

  // --- Events by name. A subscriber may have several handlers on one, and keeps its place
  // there until UnSubAll.
  void SubAcion(Suber suber, Action action, const Key& key, Target targerId = {});
  void UnSubAction(Suber suber, const Action& action, const Key& key, Target targerId = {});
  void FireAction(const Key& key, Target targerId = {});

  void UnSubAll(Suber suber);  // of both kinds

  // --- Events by the type of their payload. A subscriber keeps its first handler on one.
  template <class T>
  using Handler = scenix::Delegate<void(const T&)>;
  template <class T>
  using TaskHandler = scenix::Delegate<scenix::SharedRef<Task>(const T&)>;

  // `action` takes a T, and may give a Task.
  template <class T, class F>
  void Sub(Suber suber, F action, std::string_view extraKey = {}, Target targerId = {}) {
    using Stored = std::conditional_t<std::is_void_v<std::invoke_result_t<F, const T&>>, Handler<T>,
                                      TaskHandler<T>>;
    _SubCore(suber, Stored(std::move(action)), KeyOf<T>(extraKey), targerId);
  }
  template <class T>
  void UnSub(Suber suber, std::string_view extraKey = {}, Target targerId = {}) {
    UnSubCore(suber, KeyOf<T>(extraKey), targerId);
  }
  template <class T>
  void Fire(const T& obj, std::string_view extraKey = {}, Target targerId = {}) {
    FireAsync(obj, extraKey, targerId);
  }
  // The handlers' tasks as one. Null when nobody has subscribed.
  template <class T>
  scenix::SharedRef<Task> FireAsync(const T& obj, std::string_view extraKey = {},
                                    Target targerId = {}) {
    std::vector<scenix::SharedRef<Task>> tasks;
    // Another type of the same short name shares the event, but not the payloads.
    const bool isHeard = VisitTyped(KeyOf<T>(extraKey), targerId, [&](const std::any& handler) {
      if (const auto* plain = std::any_cast<Handler<T>>(&handler)) (*plain)(obj);
      if (const auto* slow = std::any_cast<TaskHandler<T>>(&handler)) tasks.push_back((*slow)(obj));
    });
    std::erase(tasks, nullptr);
    return isHeard ? std::make_shared<Task>(std::move(tasks)) : nullptr;
  }

  void OnDestroy() override;

 private:
  struct Address {
    Key key;
    int32_t target;
    friend bool operator==(const Address&, const Address&) = default;
  };
  struct AddressHash {
    size_t operator()(const Address& address) const noexcept;
  };
  // For each event, the handlers by subscriber.
  template <class H>
  using Tables = std::unordered_map<Address, scenix::SharedRef<SlotMap<int32_t, H>>, AddressHash>;
  using Addresses = std::unordered_set<Address, AddressHash>;

  template <class T>
  static std::string KeyOf(std::string_view extraKey) {
    static const std::string kName = zerk::MiniGameBase::ShortNameOf<T>();
    return TypedKey(kName, extraKey);
  }
  static std::string TypedKey(const std::string& typeName, std::string_view extraKey);
  // Nothing without a target and a root.
  static std::optional<Address> AddressOf(const Key& key, Target target);

  void _SubCore(Suber suber, std::any action, const std::string& key, Target target);
  void UnSubCore(Suber suber, const std::string& key, Target target);
  bool VisitTyped(const std::string& key, Target target,
                  const std::function<void(const std::any&)>& visit);
  template <class H>
  H& Subscribe(Tables<H>& tables, const Address& address, TulmBehv& suber, H first);
  void ForgetIfUnused(int32_t suber, const Address& address);

  Tables<scenix::Event<>> eveDictAction;
  Tables<std::any> eveDictActionGeneric;
  std::unordered_map<int32_t, scenix::SharedRef<Addresses>> keysDict;  // by subscriber
};

}  // namespace CasualGame::lib_Pelvar::TulmG
