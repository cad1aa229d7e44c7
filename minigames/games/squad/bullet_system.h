#pragma once

#include <array>

#include "minigames/casualgame/root/tulm_game.h"
#include "minigames/games/squad/slot_table.h"
#include "world/vegetation/job_handle_manger.h"

namespace hxsquadsally {

// Flies bullets straight on, from where they are when they register; moving one from outside
// changes nothing for long. It also hands all finished jobs of the JobHandleManger back.
class BulletSystem : public scenix::Component, private Vegetation::JobHandleManger::IJobProxy {
 public:
  using Place = SlotTable::Place;
  static constexpr size_t kCapacity = 1000;  // more don't fly

  ~BulletSystem() override;
  static scenix::Ref<BulletSystem> Instance();

  // Along its forward, until the game time `time`. Then it stands still and, if it has a LuaBehv,
  // goes back to its pool, unless it has. It keeps its slot until its owner unregisters it.
  void RegisterBullet(Place bullet, float speed, float time);
  // For ever; the direction's length counts.
  void RegisterBullet(Place bullet, float speed, const scenix::Vector3& direction);
  void UnregisterBullet(Place bullet);

  void Awake() override;
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  struct Flight {
    scenix::Vector3 position{0};
    scenix::Vector3 velocity{0};
    double recycleTime = 0;
    CasualGame::lib_Pelvar::TulmG::TulmGame::Loan loan;
  };

  void Launch(const Place& bullet, const Flight& flight);
  scenix::JobHandle CreateJobHandle() override;
  void OnJobCompleted() override;

  static const bool kSteps;
  static inline scenix::Ref<BulletSystem> instance_;
  SlotTable bullets_{kCapacity};
  std::array<Flight, kCapacity> flights_;
};

}  // namespace hxsquadsally
