/*
 * Copies object trees, at once or in a later frame, and finds the counterpart of a component in
 * the copy. Start checks the original and appends a request to a queue; a step after Update takes
 * requests off its front, makes the copies and tells the listeners. The queue shares ownership of
 * a request, so a caller may drop its own reference. A reset of the frame loop cancels what still
 * waits.
 */
#include "engine/scene/async_copy.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

std::deque<SharedRef<AsyncCopy>> waiting;

// Turns an object outside any tree into an error that names it, for both ways of copying.
Ref<SceneObject> TreeOf(const Ref<Object>& original) {
  const Ref<SceneObject> object = SceneObjectOf(original);
  if (!object)
    throw Error("can't copy " + original->GetName() + ": it is no part of an object tree");
  return object;
}

}  // namespace

Ref<SceneObject> SceneObjectOf(const Ref<Object>& object) noexcept {
  if (const auto* component = dynamic_cast<const Component*>(object.Get())) {
    return component->GetSceneObject();
  }
  return dynamic_cast<const SceneObject*>(object.Get());
}

// Copies the whole object and picks the component by its place among those of its class: the
// second of two sphere colliders has index 1 in both lists.
Ref<Object> InstantiateObjectOf(const Ref<Object>& original, Ref<Transform> parent,
                                bool keepWorldPlacement) {
  const Ref<SceneObject> object = TreeOf(original);
  const Ref<SceneObject> copy = SceneObject::Instantiate(object, parent, keepWorldPlacement);
  if (object == original || !copy) return copy;
  const auto components = object->GetComponents(*original->GetClass());
  const auto copies = copy->GetComponents(*original->GetClass());
  const auto index = static_cast<size_t>(std::find(components.begin(), components.end(), original) -
                                         components.begin());
  // Instantiate runs callbacks of the copy, which may end components, so the copy can have fewer
  // than the original.
  return index < copies.size() ? copies[index] : nullptr;
}

SharedRef<AsyncCopy> AsyncCopy::Start(Ref<Object> original, Ref<Transform> parent,
                                      bool keepWorldPlacement) {
  // The first call enters the steps, and the static keeps later calls from entering them again.
  [[maybe_unused]] static const bool kEntered = [] {
    FrameLoop::AddStep(FrameLoop::Phase::AfterUpdate, &MakeDue);
    FrameLoop::AddStep(FrameLoop::Phase::Reset, [] {
      for (const auto& copy : std::exchange(waiting, {})) copy->Cancel();
    });
    return true;
  }();
  // Called only for its error, which so reaches the caller here instead of being caught in a later
  // frame.
  TreeOf(original);
  auto copy = std::make_shared<AsyncCopy>();
  copy->original_ = original;
  // A parent that has already ended is stored as none. Make can then take a stored id without a
  // living object to mean that the parent ended while the request waited.
  copy->parent_ = parent ? parent : nullptr;
  copy->keepWorldPlacement_ = keepWorldPlacement;
  copy->askedInFrame_ = Time::FrameCount();
  waiting.push_back(copy);
  return copy;
}

// The request stays in the queue; MakeDue drops it when it sees isDone_.
void AsyncCopy::Cancel() {
  isDone_ = true;
  completed.Clear();
}

void AsyncCopy::MakeDue() {
  // Cancelled requests don't count towards the limit.
  for (int made = 0; made < kMostInFrame && !waiting.empty();) {
    const SharedRef<AsyncCopy> copy = waiting.front();
    // The queue is in the order of asking, so everything behind this one was asked for in this
    // frame too. This also ends the loop when a listener asks for another copy.
    if (copy->askedInFrame_ == Time::FrameCount()) return;
    // Taken off before anything runs, as callbacks and listeners may append to the queue.
    waiting.pop_front();
    if (copy->isDone_) continue;
    ++made;
    // After an error the request still counts as done, with an absent result, and its listeners
    // are told.
    Guard([&] { copy->Make(); });
    copy->isDone_ = true;
    RaiseGuarded(std::exchange(copy->completed, {}), copy->result_);
  }
}

void AsyncCopy::Make() {
  if (!original_ || (parent_.GetInstanceId() != 0 && !parent_)) return;
  // Read before the copying, whose callbacks may rename or end the original.
  const std::string name = original_->GetName() + " (Clone)";
  result_ = InstantiateObjectOf(original_, parent_, keepWorldPlacement_);
  if (result_) result_->SetName(name);
}

const auto kAsyncCopy = Register<AsyncCopy, AsyncOperation>()
                            .Method<&AsyncCopy::Start>(Ref<Transform>(), false)
                            .Property<&AsyncCopy::GetResult>("result")
                            .Method<&AsyncCopy::Cancel>()
                            .Field<&AsyncCopy::completed>();

}  // namespace scenix
