#pragma once

#include <functional>
#include <memory>
#include <string>
#include <typeinfo>
#include <unordered_map>

#include "engine/base/delegate.h"
#include "engine/base/listener_list.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// Listener types differ by the number and the types of their arguments.
template <class... A>
using MessageListener = scenix::Delegate<void(A...)>;

// The client's bus of messages by name: whoever subscribed to a key is called, in order of
// subscribing, inside each Broadcast of that key. All listeners of a key are of one type.
//
//   MessageManager.AddListener("login", function() ... end)       -- in Lua
//   MessageManager.Broadcast "login"
//
// In C++ a message may have up to five arguments: Broadcast<int, std::string>("score", 7, "red").
// Listeners may add, remove and broadcast; adding and removing count from the next broadcast on. A
// listener that fails ends that broadcast with a warning; one whose script environment has ended
// is dropped. Main thread only.
class MessageManager {
 public:
  // 0: done; -1: no key or no listener; -11: the key has listeners of another type; -12: subscribed
  // already.
  static int AddListener(const std::string& key, const MessageListener<>& listener);
  template <class... A>
  requires(sizeof...(A) > 0 &&
           sizeof...(A) <= 5) static int AddListener(const std::string& key,
                                                     const MessageListener<A...>& listener) {
    return Add(key, Erased(listener));
  }

  // 0: done; -1: no key or no listener; -11: unknown key; -12: the key has no listeners, or of
  // another type; -13: not subscribed.
  static int RemoveListener(const std::string& key, const MessageListener<>& listener);
  template <class... A>
  requires(sizeof...(A) > 0 &&
           sizeof...(A) <= 5) static int RemoveListener(const std::string& key,
                                                        const MessageListener<A...>& listener) {
    return Remove(key, Erased(listener));
  }

  static void Broadcast(const std::string& key);
  template <class... A>
  requires(sizeof...(A) > 0 && sizeof...(A) <= 5) static void Broadcast(const std::string& key,
                                                                        A... arguments) {
    Send<A...>(key, arguments...);
  }

  static void Clear();

 private:
  // A listener of any type.
  struct AnyListener {
    virtual ~AnyListener() = default;
    virtual const std::type_info& Type() const noexcept = 0;
    virtual bool Equals(const AnyListener& sameType) const noexcept = 0;
    virtual size_t GetHash() const noexcept = 0;
    virtual bool HasEnded() const noexcept = 0;
  };
  using Listener = scenix::SharedRef<const AnyListener>;

  template <class... A>
  struct TypedListener final : AnyListener {
    explicit TypedListener(const MessageListener<A...>& callback) : callback(callback) {}
    const std::type_info& Type() const noexcept override { return typeid(MessageListener<A...>); }
    bool Equals(const AnyListener& sameType) const noexcept override {
      return static_cast<const TypedListener&>(sameType).callback == callback;
    }
    size_t GetHash() const noexcept override { return callback.GetHash(); }
    bool HasEnded() const noexcept override { return callback.HasEnded(); }
    MessageListener<A...> callback;
  };

  template <class... A>
  static Listener Erased(const MessageListener<A...>& listener) {
    return listener ? std::make_shared<TypedListener<A...>>(listener) : nullptr;
  }

  template <class... A>
  static void Send(const std::string& key, const A&... arguments) {
    CallEach(key, typeid(MessageListener<A...>), sizeof...(A), [&](const AnyListener& listener) {
      static_cast<const TypedListener<A...>&>(listener).callback(arguments...);
    });
  }

  static int Add(const std::string& key, Listener listener);
  static int Remove(const std::string& key, const Listener& listener);
  static void CallEach(const std::string& key, const std::type_info& type, size_t arguments,
                       const std::function<void(const AnyListener&)>& call);

  struct Hash {
    size_t operator()(const Listener& listener) const noexcept { return listener->GetHash(); }
  };
  struct Equal {
    bool operator()(const Listener& a, const Listener& b) const noexcept { return a->Equals(*b); }
  };
  struct Listeners {
    const std::type_info* type = nullptr;  // of all of them
    scenix::ListenerList<Listener, Hash, Equal> list;
  };
  static std::unordered_map<std::string, Listeners>& listenerDict();
};

}  // namespace Druv::Base
