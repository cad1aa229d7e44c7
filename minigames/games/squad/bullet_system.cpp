/*
 * Moves registered bullets with a parallel job and writes the results to their transforms. A
 * bullet's slot in the table is also the index of its flight, which holds the position that
 * counts. Update hands the system to the job manager, CreateJobHandle advances the flights, and
 * OnJobCompleted then places each bullet or returns it to its pool.
 */
#include "minigames/games/squad/bullet_system.h"

#include <cmath>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game.h"
#include "minigames/casualgame/scripting/lua_behv.h"

namespace hxsquadsally {

using namespace scenix;
using CasualGame::lib_Pelvar::LuaBehv;
using CasualGame::lib_Pelvar::TulmG::TulmGame;
using Vegetation::JobHandleManger;

namespace {

constexpr int kBulletBatch = 32;
// Marks a flight without an end; it is compared exactly, so it must stay a value that no real end
// time takes.
constexpr float kNever = -1;

bool IsFinite(const Vector3& point) {
  return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

}  // namespace

Ref<BulletSystem> BulletSystem::Instance() {
  return OnDemand(instance_);
}

void BulletSystem::RegisterBullet(Place bullet, float speed, float time) {
  if (!bullet) return;
  // The velocity is fixed here, so turning the bullet later doesn't bend its path.
  Launch(bullet, {bullet->GetPosition(), bullet->GetForward() * speed, time,
                  TulmGame::Loan(bullet->GetSceneObject()->GetComponent<LuaBehv>())});
}

void BulletSystem::RegisterBullet(Place bullet, float speed, const Vector3& direction) {
  if (bullet) Launch(bullet, {bullet->GetPosition(), direction * speed, kNever, {}});
}

void BulletSystem::Launch(const Place& bullet, const Flight& flight) {
  // A full table gives no slot, and then no flight is written either.
  if (const auto slot = bullets_.Enter(bullet)) flights_[*slot] = flight;
}

void BulletSystem::UnregisterBullet(Place bullet) {
  bullets_.Leave(bullet);
}

void BulletSystem::Awake() {
  instance_ = this;
}

void BulletSystem::Update() {
  JobHandleManger::Instance().ExecuteJob(*this);
}

// Waits for the job, so that scripts can register at any time.
JobHandle BulletSystem::CreateJobHandle() {
  const auto fly = [this, seconds = Time::Delta()](int begin, int end) {
    // Each index belongs to one batch, so no lock is needed. Flights of empty slots advance too,
    // but their positions are never written out. At a speed of 10, a frame of 0.02 seconds adds
    // 0.2.
    for (int i = begin; i < end; ++i) flights_[i].position += flights_[i].velocity * seconds;
  };
  JobHandle job =
      Jobs::ScheduleParallel(static_cast<int>(bullets_.GetUsedRange()), kBulletBatch, fly);
  job.Complete();
  return job;
}

void BulletSystem::LateUpdate() {
  JobHandleManger::Instance().OnLateUpdate();
}

// By index: an owner unregisters its bullet while that goes back to the pool.
void BulletSystem::OnJobCompleted() {
  // Returning a bullet can run code that disables this system, so that is checked again before
  // each slot.
  for (size_t slot = 0; IsActiveAndEnabled() && slot < bullets_.GetUsedRange(); ++slot) {
    Transform* bullet = bullets_[slot].Get();
    Flight& flight = flights_[slot];
    if (bullet == nullptr) continue;
    if (flight.recycleTime != kNever && flight.recycleTime < Time::Now())
      flight.loan.Return(false);
    else if (IsFinite(flight.position))
      bullet->SetPosition(flight.position);
  }
}

BulletSystem::~BulletSystem() {
  // The manager was handed this object by reference, so it must let go of it before the memory
  // does.
  JobHandleManger::Instance().Forget(*this);
}

void BulletSystem::OnDestroy() {
  JobHandleManger::Instance().RemoveJob(*this);
}

namespace {

using Place = BulletSystem::Place;

const auto kBulletSystem =
    Register<BulletSystem, Component>()
        .Property<&BulletSystem::Instance>()
        .Method<Overload<void(Place, float, float)>(&BulletSystem::RegisterBullet)>()
        .Method<Overload<void(Place, float, const Vector3&)>(&BulletSystem::RegisterBullet)>()
        .Method<&BulletSystem::UnregisterBullet>();

}  // namespace

// A static member, since its initializer may name the private OnJobCompleted.
const bool BulletSystem::kSteps = Extend<BulletSystem>().Step<&BulletSystem::OnJobCompleted>();

}  // namespace hxsquadsally
