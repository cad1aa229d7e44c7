/*
 * Calls the per-frame callbacks of the running components in order of rank, then of making. A
 * component that starts running waits for its Start, which RunStarts gives it; then it enters a
 * Turns list for each callback its class has. Callbacks may add and remove components during a
 * walk, so Turns collects newcomers apart and leaves gaps for those that go, and puts both right
 * before the next walk. Application events go to all awake components on active objects instead.
 */
#include "engine/scene/frame_callbacks.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/class.h"

namespace scenix {

namespace {
std::vector<Ranked> starting;  // running, but without their Start yet
Turns fixed_updates;
Turns updates;
Turns late_updates;
}  // namespace

Ranked::Ranked(Component& component)
    : rank(component.GetClass()->GetRank()), component(&component) {}

// Not put into turns_, which may be in the middle of a walk. The component gets its first turn in
// the next one.
void Turns::Enter(Component& component) {
  entered_.push_back({Ranked(component), &component});
}

void Turns::Leave(Component& component) {
  // Searched from the back, as one that leaves before the next merge has likely entered last.
  const auto entered = std::find_if(entered_.rbegin(), entered_.rend(),
                                    [&](const Turn& turn) { return turn.component == &component; });
  if (entered != entered_.rend()) {
    entered_.erase(std::next(entered).base());
    return;
  }
  // Gaps keep their order value, so the list stays sorted and can be searched by halves.
  const auto turn =
      std::lower_bound(turns_.begin(), turns_.end(), Ranked(component),
                       [](const Turn& a, const Ranked& order) { return a.order < order; });
  if (turn != turns_.end() && turn->component == &component) {
    // Erasing would move the later turns under a running walk, which would then pass one over.
    turn->component = nullptr;
    hasGaps_ = true;
  }
}

void Turns::Merge() {
  if (std::exchange(hasGaps_, false)) {
    // Goes first, so that a component that left and entered again is not there twice and `present`
    // counts only real turns.
    std::erase_if(turns_, [](const Turn& turn) { return turn.component == nullptr; });
  }
  if (entered_.empty()) return;
  const auto earlier = [](const Turn& a, const Turn& b) { return a.order < b.order; };
  std::sort(entered_.begin(), entered_.end(), earlier);
  const auto present = static_cast<std::ptrdiff_t>(turns_.size());
  turns_.insert(turns_.end(), entered_.begin(), entered_.end());
  entered_.clear();
  // Both parts are sorted by now, so merging them is enough: ranks -10, 0 and the new -10, 5
  // become -10, -10, 0, 5.
  std::inplace_merge(turns_.begin(), turns_.begin() + present, turns_.end(), earlier);
}

template <auto Callback>
void Turns::Call() {
  Merge();
  // One boundary around the walk, entered again after an error: thousands of small callbacks then
  // cost little more than the calls.
  size_t next = 0;
  while (next < turns_.size()) {
    try {
      while (next < turns_.size()) {
        // Counted up before the call, so after an error the walk goes on with the next component
        // and doesn't repeat this one.
        Component* component = turns_[next++].component;
        if (component != nullptr) (component->*Callback)();
      }
    } catch (...) {
      // Throws the caught error again inside Guard, which handles it like that of any other
      // callback.
      Guard([] { throw; }, turns_[next - 1].component);
    }
  }
}

void FrameCallbacks::Enter(Component& component) {
  if (component.started_)
    EnterTurns(component);
  else
    starting.emplace_back(component);
}

void FrameCallbacks::EnterTurns(Component& component) {
  // A class without a callback takes no turn for it, so it costs the walk nothing.
  const uint32_t callbacks = component.GetClass()->GetCallbacks();
  if (callbacks & kHasFixedUpdate) fixed_updates.Enter(component);
  if (callbacks & kHasUpdate) updates.Enter(component);
  if (callbacks & kHasLateUpdate) late_updates.Enter(component);
}

void FrameCallbacks::Leave(Component& component) {
  if (!component.started_) return;  // RunStarts passes it over
  const uint32_t callbacks = component.GetClass()->GetCallbacks();
  if (callbacks & kHasFixedUpdate) fixed_updates.Leave(component);
  if (callbacks & kHasUpdate) updates.Leave(component);
  if (callbacks & kHasLateUpdate) late_updates.Leave(component);
}

// Also starts what the starting ones make, so that it is complete in this frame.
void FrameCallbacks::RunStarts() {
  while (!starting.empty()) {
    // The list is emptied first, because a Start may make components that are appended to it; the
    // outer loop takes those in its next round.
    std::vector<Ranked> turns = std::exchange(starting, {});
    std::sort(turns.begin(), turns.end());
    for (const Ranked& turn : turns) {
      Component* component = turn.component.Get();
      // Passes over what ended or was disabled before its Start. One that was switched off and on
      // again is in the list twice, and started_ stops the second entry.
      if (component == nullptr || !component->running_ || component->started_) continue;
      // Set before Start, together with the turns, so that a component disabling itself in Start
      // is taken off the lists again by Leave.
      component->started_ = true;
      EnterTurns(*component);
      Guard([&] { component->Start(); }, component);
    }
  }
}

// Reaches every component on an active object, also a disabled one.
template <auto Callback, class... A>
void FrameCallbacks::TellAll(A... arguments) {
  // Gathered before the first call, as the callbacks may make and end objects. One that ends
  // meanwhile is found absent below.
  std::vector<Ranked> turns;
  for (Object* object : ObjectTable::Living()) {
    auto* component = dynamic_cast<Component*>(object);
    if (component != nullptr && component->life_ == Component::Life::Awake &&
        component->IsObjectActive()) {
      turns.emplace_back(*component);
    }
  }
  std::sort(turns.begin(), turns.end());
  for (const Ranked& turn : turns) {
    if (Component* component = turn.component.Get()) {
      Guard([&] { (component->*Callback)(arguments...); }, component);
    }
  }
}

bool FrameCallbacks::EnterFrame() {
  using Phase = FrameLoop::Phase;
  FrameLoop::AddStep(Phase::Start, &RunStarts);
  FrameLoop::AddStep(Phase::FixedUpdate, [] { fixed_updates.Call<&Component::FixedUpdate>(); });
  FrameLoop::AddStep(Phase::Update, [] { updates.Call<&Component::Update>(); });
  FrameLoop::AddStep(Phase::LateUpdate, [] { late_updates.Call<&Component::LateUpdate>(); });
  FrameLoop::Paused().Add(&TellAll<&Component::OnApplicationPause, bool>);
  FrameLoop::Focused().Add(&TellAll<&Component::OnApplicationFocus, bool>);
  FrameLoop::Quitting().Add(&TellAll<&Component::OnApplicationQuit>);
  return true;
}
// Its initialisation enters the steps and listeners once, when the program starts.
const bool FrameCallbacks::kEntered = EnterFrame();

}  // namespace scenix
