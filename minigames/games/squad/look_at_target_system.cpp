/*
 * Finds for each registered soldier the nearest enemy within its lock distance, and the same for
 * each enemy among the soldiers. In every frame the positions of both teams are copied into
 * snapshots, a parallel job searches only those copies, and the indices it finds are turned into
 * targets when it is done. Units can therefore come and go while the job runs. The getters answer
 * from the last results taken, so a new unit has no target until the next ones arrive.
 */
#include "minigames/games/squad/look_at_target_system.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "engine/object/register.h"

namespace hxsquadsally {

using namespace scenix;
using Vegetation::JobHandleManger;
using SlotPlace = SlotTable::Place;

namespace {

constexpr int kBatch = 64;
// Comparisons with NaN are false, so a place at kNowhere is never within reach of anything.
constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();

// Turns away both marks for "no slot": the -1 of ToIndex and the end position of a failed search.
bool IsSlot(int32_t index) {
  return index >= 0 && index < LookAtTargetSystem::maxSize;
}

int32_t ToIndex(std::optional<size_t> slot) {
  return slot ? static_cast<int32_t>(*slot) : -1;
}

}  // namespace

// The root is drawn only of the few that may be the nearest so far. The margin is for its rounding.
void LookAtTargetSystem::Snapshot::Search(const Snapshot& others, int begin, int end) noexcept {
  constexpr float kMargin = 1.000001f;
  std::array<float, maxSize> squares;
  for (int i = begin; i < end; ++i) {
    nearest[i] = -1;
    // TakeSnapshot sets all three coordinates of an empty slot to NaN, so looking at x is enough.
    if (i >= count || std::isnan(x[i])) continue;
    // Runs over all places, used or not, so the loop has a fixed length and no branches and lends
    // itself to vector instructions. Empty places give NaN.
    for (int j = 0; j < maxSize; ++j) {
      const float dx = x[i] - others.x[j], dy = y[i] - others.y[j], dz = z[i] - others.z[j];
      squares[j] = dx * dx + dy * dy + dz * dz;
    }
    // With a lock distance of 10, a unit at a squared distance of 64 passes and lowers the limit
    // to 8; one at 81 is then skipped without a root.
    float limit = lockDistances[i];
    float widest = limit * limit * kMargin;
    for (int j = 0; j < others.count; ++j) {
      // Written as negations so that NaN is skipped too. The second test also rejects everything
      // for a negative lock distance, which the square would hide. At equal distances the later
      // slot wins, because the limit itself still passes.
      if (!(squares[j] <= widest) || !(std::sqrt(squares[j]) <= limit)) continue;
      nearest[i] = j;
      limit = std::sqrt(squares[j]);
      widest = squares[j] * kMargin;
    }
  }
}

void LookAtTargetSystem::Team::SetLockDistance(int32_t slot, float lockDistance) {
  // The slot is -1 when the table had no room; the distance is then dropped.
  if (IsSlot(slot)) lockDistances[slot] = lockDistance;
}

void LookAtTargetSystem::Team::TakeSnapshot() {
  snapshot.count = static_cast<int32_t>(units.GetUsedRange());
  // Goes through all slots, not just the used range, because the other team's search reads every
  // place. One left out would keep the position of a unit that is gone.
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
    // Remembers whom each target was found for, since the slot may have another unit by the time
    // someone asks.
    seekers[slot] = units[slot];
    targets[slot] = nearest < 0 ? nullptr : others.units[static_cast<size_t>(nearest)];
  }
}

SlotPlace LookAtTargetSystem::Team::GetTarget(const Place& unit, int32_t slot) const {
  if (!unit) return nullptr;
  // It may have left or changed its slot since the results came.
  if (!IsSlot(slot) || seekers[slot] != unit)
    slot = static_cast<int32_t>(std::ranges::find(seekers, unit) - seekers.begin());
  // A unit that wasn't there when the results were taken ends up without a slot here and gets
  // null.
  return IsSlot(slot) ? targets[slot].Get() : nullptr;
}

Ref<LookAtTargetSystem> LookAtTargetSystem::Instance() {
  return OnDemand(instance_);
}

void LookAtTargetSystem::RegisterSoldier(SlotPlace soldier, float lockTargetDis) {
  // The distance is stored by slot, so the unit has to be entered first. It counts from the next
  // snapshot on.
  if (soldier) soldiers_.SetLockDistance(CacheSoldierIndex(soldier), lockTargetDis);
}

void LookAtTargetSystem::RegisterEnemy(SlotPlace enemy, float lockTargetDis) {
  if (enemy) enemies_.SetLockDistance(CacheEnemyIndex(enemy), lockTargetDis);
}

void LookAtTargetSystem::UnregisterSoldier(SlotPlace soldier) {
  // A unit that isn't registered is left alone, so unregistering twice does no harm.
  if (GetSoldierIndex(soldier) >= 0) CacheSoliderIndexClear(soldier);
}

void LookAtTargetSystem::UnregisterEnemey(SlotPlace enemy) {
  if (GetEnemyIndex(enemy) >= 0) CacheEnemyIndexClear(enemy);
}

SlotPlace LookAtTargetSystem::GetSoldierTarget(SlotPlace trans) const {
  // The present slot is only a first guess; GetTarget checks that the results there belong to this
  // unit.
  return soldiers_.GetTarget(trans, GetSoldierIndex(trans));
}

SlotPlace LookAtTargetSystem::GetEnemyTarget(SlotPlace trans) const {
  return enemies_.GetTarget(trans, GetEnemyIndex(trans));
}

int32_t LookAtTargetSystem::CacheSoldierIndex(Place soldier) {
  return ToIndex(soldiers_.units.Enter(soldier));
}

int32_t LookAtTargetSystem::CacheEnemyIndex(Place enemy) {
  return ToIndex(enemies_.units.Enter(enemy));
}

int32_t LookAtTargetSystem::GetSoldierIndex(Place soldier) const {
  return ToIndex(soldiers_.units.Find(soldier));
}

int32_t LookAtTargetSystem::GetEnemyIndex(Place enemy) const {
  return ToIndex(enemies_.units.Find(enemy));
}

void LookAtTargetSystem::CacheSoliderIndexClear(Place soldier) {
  soldiers_.units.Leave(soldier);
}

void LookAtTargetSystem::CacheEnemyIndexClear(Place enemy) {
  enemies_.units.Leave(enemy);
}

void LookAtTargetSystem::UpdateSoldierPosition() {
  soldiers_.TakeSnapshot();
}

void LookAtTargetSystem::UpdateEnemyPosition() {
  enemies_.TakeSnapshot();
}

void LookAtTargetSystem::Awake() {
  instance_ = this;
}

void LookAtTargetSystem::Update() {
  JobHandleManger::Instance().ExecuteJob(*this);
}

JobHandle LookAtTargetSystem::CreateJobHandle() {
  // Both snapshots must be complete before the job starts, since each team's search reads the
  // other's positions.
  UpdateEnemyPosition();
  UpdateSoldierPosition();
  // One range serves both teams. Each search writes only its own team's nearest within that range
  // and reads positions that no batch changes, so the batches need no locks.
  return Jobs::ScheduleParallel(maxSize, kBatch, [this](int begin, int end) {
    soldiers_.snapshot.Search(enemies_.snapshot, begin, end);
    enemies_.snapshot.Search(soldiers_.snapshot, begin, end);
  });
}

void LookAtTargetSystem::OnJobCompleted() {
  // A system that was disabled while the job ran drops its results, and the earlier targets stay.
  if (!IsActiveAndEnabled()) return;
  // The order of these two doesn't matter: each reads the other team's units, which neither of
  // them changes.
  soldiers_.TakeResults(enemies_);
  enemies_.TakeResults(soldiers_);
}

LookAtTargetSystem::~LookAtTargetSystem() {
  // Update gave the manager a reference to this object, which must not outlive it.
  JobHandleManger::Instance().Forget(*this);
}

void LookAtTargetSystem::OnDestroy() {
  JobHandleManger::Instance().RemoveJob(*this);
}

namespace {
// The methods go by their names as spelled in the class, UnregisterEnemey included, so renaming
// one also changes what scripts have to call.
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

const bool LookAtTargetSystem::kSteps = Extend<LookAtTargetSystem>()
                                            .Step<&LookAtTargetSystem::CacheSoldierIndex>()
                                            .Step<&LookAtTargetSystem::CacheEnemyIndex>()
                                            .Step<&LookAtTargetSystem::GetSoldierIndex>()
                                            .Step<&LookAtTargetSystem::GetEnemyIndex>()
                                            .Step<&LookAtTargetSystem::CacheSoliderIndexClear>()
                                            .Step<&LookAtTargetSystem::CacheEnemyIndexClear>()
                                            .Step<&LookAtTargetSystem::UpdateSoldierPosition>()
                                            .Step<&LookAtTargetSystem::UpdateEnemyPosition>()
                                            .Step<&LookAtTargetSystem::OnJobCompleted>();

}  // namespace hxsquadsally
