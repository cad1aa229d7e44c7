#pragma once

#include <memory>
#include <string>

#include "core/runtime/static_cleanup.h"
#include "pools/template_pool.h"

namespace Druv::Base {

enum class PoolType {
  ParticleSystemDriver = 0,
  BuffFx = 1,
  BuffIcon = 2,
  MpEffect = 3,
  HudEffect = 4,
  IntroductionBubble = 5,
  WinningStreak = 6,
  OutsideSkill = 7,
  Stay = 8,
  SimpleShadow = 9
};

// The effects, bars and bubbles of battles, by template and kind. Main thread.
class BattleObjectPool : public IStaticCleanup {
 public:
  using Pool = GenericObjectPool::PrefabObjPool<scenix::Ref<scenix::SceneObject>, PoolType>;
  using Info = GenericObjectPool::Info;

  static void Initialize();
  static scenix::SharedRef<Pool> GetPrefabPool();  // null before Initialize and after DisposePool
  // Null without a template. The object keeps its place in the world when it gets its parent.
  static Info GetPrefabPoolGameObject(const scenix::Ref<scenix::SceneObject>& prefab,
                                      PoolType poolType,
                                      const scenix::Ref<scenix::Transform>& parent,
                                      bool instantiateInWorldSpace);
  static void ReleasePrefabPoolGameObject(PoolType poolType, const Info& obj);
  static void DisposePool();

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static inline scenix::SharedRef<Pool> prefabObjPool;
  static inline scenix::Ref<scenix::SceneObject> battleObjectPool;  // hides what is idle
};

}  // namespace Druv::Base
