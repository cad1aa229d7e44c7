#include "minigames/games/squad/look_at_target_system.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/object/register.h"

namespace hxsquadsally {

using namespace scenix;
using Vegetation::JobHandleManger;
using SlotPlace = SlotTable::Place;

namespace {

constexpr int kBatch = 64;
constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();

}  // namespace

// The root is drawn only of the few that may be the nearest so far. The margin is for its rounding.
void LookAtTargetSystem::Snapshot::Search(const Snapshot& others, int begin, int end) noexcept {
  constexpr float kMargin = 1.000001f;
  std::array<float, maxSize> squares;
  for (int i = begin; i < end; ++i) {
    nearest[i] = -1;
    if (i >= count || std::isnan(x[i])) continue;
    for (int j = 0; j < maxSize; ++j) {
      const float dx = x[i] - others.x[j], dy = y[i] - others.y[j], dz = z[i] - others.z[j];
      squares[j] = dx * dx + dy * dy + dz * dz;
    }
    float limit = lockDistances[i];
    float widest = limit * limit * kMargin;
    for (int j = 0; j < others.count; ++j) {
      if (!(squares[j] <= widest) || !(std::sqrt(squares[j]) <= limit)) continue;
      nearest[i] = j;
      limit = std::sqrt(squares[j]);
      widest = squares[j] * kMargin;
    }
  }
}

void LookAtTargetSystem::Team::Register(const SlotPlace& unit, float lockDistance) {
  if (!unit) return;
  if (const auto slot = units.Enter(unit)) lockDistances[*slot] = lockDistance;
}

void LookAtTargetSystem::Team::TakeSnapshot() {
  snapshot.count = static_cast<int32_t>(units.GetUsedRange());
  for (size_t slot = 0; slot < maxSize; ++slot) {
    const Transform* unit = units[slot].Get();
    const Vector3 position = unit == nullptr ? Vector3(kNowhere) : unit->GetPosition();
    snapshot.x[slot] = position.x, snapshot.y[slot] = position.y, snapshot.z[slot] = position.z;
    if (unit != nullptr) snapshot.lockDistances[slot] = lockDistances[slot];
  }
}

void LookAtTargetSystem::Team::TakeResults(const Team& others) {
  for (size_t slot = 0; slot < maxSize; ++slot) {
    const int32_t nearest = snapshot.nearest[slot];
    seekers[slot] = units[slot];
    targets[slot] = nearest < 0 ? nullptr : others.units[static_cast<size_t>(nearest)];
  }
}

SlotPlace LookAtTargetSystem::Team::GetTarget(const SlotPlace& unit) const {
  if (!unit) return nullptr;
  size_t slot = units.Find(unit).value_or(0);
  // It may have left or changed its slot since the results came.
  if (seekers[slot] != unit)
    slot = static_cast<size_t>(std::ranges::find(seekers, unit) - seekers.begin());
  return slot < maxSize ? targets[slot].Get() : nullptr;
}

Ref<LookAtTargetSystem> LookAtTargetSystem::Instance() {
  return OnDemand(instance_);
}

void LookAtTargetSystem::RegisterSoldier(SlotPlace soldier, float lockTargetDis) {
  soldiers_.Register(soldier, lockTargetDis);
}

void LookAtTargetSystem::RegisterEnemy(SlotPlace enemy, float lockTargetDis) {
  enemies_.Register(enemy, lockTargetDis);
}

void LookAtTargetSystem::UnregisterSoldier(SlotPlace soldier) {
  soldiers_.units.Leave(soldier);
}

void LookAtTargetSystem::UnregisterEnemey(SlotPlace enemy) {
  enemies_.units.Leave(enemy);
}

SlotPlace LookAtTargetSystem::GetSoldierTarget(SlotPlace trans) const {
  return soldiers_.GetTarget(trans);
}

SlotPlace LookAtTargetSystem::GetEnemyTarget(SlotPlace trans) const {
  return enemies_.GetTarget(trans);
}

void LookAtTargetSystem::Awake() {
  instance_ = this;
}

void LookAtTargetSystem::Update() {
  JobHandleManger::Instance().ExecuteJob(*this);
}

JobHandle LookAtTargetSystem::CreateJobHandle() {
  enemies_.TakeSnapshot();
  soldiers_.TakeSnapshot();
  return Jobs::ScheduleParallel(maxSize, kBatch, [this](int begin, int end) {
    soldiers_.snapshot.Search(enemies_.snapshot, begin, end);
    enemies_.snapshot.Search(soldiers_.snapshot, begin, end);
  });
}

void LookAtTargetSystem::OnJobCompleted() {
  if (!IsActiveAndEnabled()) return;
  soldiers_.TakeResults(enemies_);
  enemies_.TakeResults(soldiers_);
}

void LookAtTargetSystem::OnDestroy() {
  JobHandleManger::Instance().RemoveJob(*this);
}

namespace {
const auto kLookAtTargetSystem = Register<LookAtTargetSystem, Component>()
                                     .Constant<&LookAtTargetSystem::maxSize>()
                                     .Property<&LookAtTargetSystem::Instance>()
                                     .Method<&LookAtTargetSystem::RegisterSoldier>()
                                     .Method<&LookAtTargetSystem::RegisterEnemy>()
                                     .Method<&LookAtTargetSystem::UnregisterSoldier>()
                                     .Method<&LookAtTargetSystem::UnregisterEnemey>()
                                     .Method<&LookAtTargetSystem::GetSoldierTarget>()
                                     .Method<&LookAtTargetSystem::GetEnemyTarget>();
}

}  // namespace hxsquadsally
