#pragma once

#include <array>
#include <cstdint>

#include "minigames/games/squad/slot_table.h"
#include "world/vegetation/job_handle_manger.h"

namespace hxsquadsally {

// Finds for each unit of two teams the nearest of the other team within its lock distance; of two
// that are equally near, the one in the higher slot. The search runs on the workers, one at a time,
// and its results come when somebody calls JobHandleManger::OnLateUpdate, as BulletSystem does.
class LookAtTargetSystem : public scenix::Component,
                           private Vegetation::JobHandleManger::IJobProxy {
 public:
  using Place = SlotTable::Place;
  static constexpr int32_t maxSize = 256;  // units of a team; more get no target

  ~LookAtTargetSystem() override;
  static scenix::Ref<LookAtTargetSystem> Instance();

  void RegisterSoldier(Place soldier, float lockTargetDis);
  void RegisterEnemy(Place enemy, float lockTargetDis);
  void UnregisterSoldier(Place soldier);
  void UnregisterEnemey(Place enemy);

  // By the last search that has come back; absent when it found none.
  Place GetSoldierTarget(Place trans) const;
  Place GetEnemyTarget(Place trans) const;

  void Awake() override;
  void Update() override;
  void OnDestroy() override;

  // What the job has of one team. The main thread touches it only while no search runs.
  struct Snapshot {
    // Apart, and not a number for a slot without a unit, so that many are measured at once.
    std::array<float, maxSize> x, y, z;
    std::array<float, maxSize> lockDistances;
    std::array<int32_t, maxSize> nearest;  // slots of the other team; -1: none
    int32_t count = 0;

    void Search(const Snapshot& others, int begin, int end) noexcept;
  };

 private:
  struct Team {
    void SetLockDistance(int32_t slot, float lockDistance);
    void TakeSnapshot();
    void TakeResults(const Team& others);
    Place GetTarget(const Place& unit, int32_t slot) const;

    SlotTable units{maxSize};
    std::array<float, maxSize> lockDistances{};
    std::array<Place, maxSize> seekers, targets;  // of the last results, by slot
    Snapshot snapshot;
  };

  // An index is the unit's slot, or -1.
  int32_t CacheSoldierIndex(Place soldier);
  int32_t CacheEnemyIndex(Place enemy);
  int32_t GetSoldierIndex(Place soldier) const;
  int32_t GetEnemyIndex(Place enemy) const;
  void CacheSoliderIndexClear(Place soldier);
  void CacheEnemyIndexClear(Place enemy);
  void UpdateSoldierPosition();
  void UpdateEnemyPosition();

  scenix::JobHandle CreateJobHandle() override;
  void OnJobCompleted() override;

  static const bool kSteps;
  static inline scenix::Ref<LookAtTargetSystem> instance_;
  Team soldiers_, enemies_;
};

}  // namespace hxsquadsally
