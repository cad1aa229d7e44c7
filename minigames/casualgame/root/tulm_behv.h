#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/event.h"
#include "engine/object/class.h"
#include "engine/object/replaceable.h"
#include "engine/scene/component.h"

// The bases of a casual game's components and managers.
namespace CasualGame::lib_Pelvar::TulmG {

// Ranks among the frame's callbacks, lower first.
enum class EScriptsOrder : int32_t {
  TestScene = -9999,
  GizmoHelper = -100,
  Init = -50,
  BehvSingleton = -40,
  Default = 0
};

// For a class's registration: .Rank(ScrptsOrderAttribute(EScriptsOrder::Init))
constexpr int ScrptsOrderAttribute(EScriptsOrder order, int plus = 0) noexcept {
  return static_cast<int>(order) + plus;
}

// On whose behalf handlers are subscribed to the event bus.
class IEventSuber {
 public:
  virtual bool isEventSuber() const = 0;
  virtual void SetEventSuber(bool isSuber) = 0;
  virtual int32_t GetSuberId() const = 0;

 protected:
  ~IEventSuber() = default;
};

// What gets ready some time after it is made.
class ITulmAsync {
 public:
  virtual bool isAsyncInited() const = 0;
  virtual void SetAsyncInited(bool isInited) = 0;  // the flag alone
  virtual void SetAysncInitBool(bool bo) = 0;      // with true, runs the actions that wait
  virtual void RegisterOnAsyncInited(scenix::Delegate<void()> a) = 0;

 protected:
  ~ITulmAsync() = default;
};

// A manager of the scene.
class ITulmSingleton {
 public:
  // The scene isn't inited before this one has said that it is.
  virtual bool needAysncInit() const = 0;

 protected:
  ~ITulmSingleton() = default;
};

// Empties the event, and runs what it held. An action that fails is logged, and the others run.
void RunOnce(scenix::Event<>& actions);

// At its end it leaves the event bus, if it ever subscribed.
class TulmBehv : public scenix::Component, public IEventSuber {
 public:
  bool isEventSuber() const override;
  void SetEventSuber(bool isSuber) override;
  int32_t GetSuberId() const override;
  virtual void SyncName();  // names its object after its class

  void OnDestroy() override;

 private:
  bool _eventSuber = false;
};

class TulmBehvAsync : public TulmBehv, public ITulmAsync {
 public:
  scenix::Event<> onAsyncInited;

  bool isAsyncInited() const override;
  void SetAsyncInited(bool isInited) override;
  void SetAysncInitBool(bool bo) override;
  void RegisterOnAsyncInited(scenix::Delegate<void()> a) override;  // at once when it is ready

 private:
  bool isAsyncInited_ = false;
};

// What the scene's start-up finds its managers by. One that doesn't start asynchronously is always
// ready.
class TulmBehvSingleton : public TulmBehvAsync, public ITulmSingleton {
 public:
  std::vector<scenix::Ref<scenix::Object>> refers;

  bool needAysncInit() const override;
  void SetAysncInitBool(bool bo) override;  // tells the root, if that waits for it
  void RegisterOnAsyncInited(scenix::Delegate<void()> a) override;

  void OnDestroy() override;

 protected:
  // What a class of managers knows of its instance.
  class InstanceLookUp {
   public:
    // The same as before while that lives; else the first of the class at or below the root; else a
    // new one that outlives scenes. None is made without a root, or for a root that has seen one
    // end: its scene may be ending.
    scenix::Ref<TulmBehvSingleton> Get(const scenix::Class& type);
    void NoteEnd();

   private:
    scenix::Ref<TulmBehvSingleton> instance_;
    scenix::Ref<scenix::Component> rootAtEnd_;
  };

 private:
  bool hasEnded_ = false;
};

// The base of the manager class T.
template <class T, class Base = TulmBehvSingleton>
class TulmManager : public Base {
 public:
  SCENIX_REPLACEABLE static scenix::Ref<T> _Instance() {
    return static_cast<T*>(lookUp_.Get(scenix::ClassOf<T>()).Get());
  }

  SCENIX_REPLACEABLE void OnDestroy() override {
    Base::OnDestroy();
    lookUp_.NoteEnd();
  }
  SCENIX_REPLACEABLE void OnApplicationQuit() override { lookUp_ = {}; }

 private:
  static inline typename Base::InstanceLookUp lookUp_;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
