#pragma once

#include <memory>
#include <vector>

#include "engine/base/event.h"
#include "engine/frame/routine.h"
#include "engine/scene/scene_object.h"

namespace scenix {

// A copy of an object tree that is made in a later frame, so that many of them don't hold one frame
// up. They are made in the order of asking. The engine keeps one until it is done. Main thread.
class AsyncCopy final : public AsyncOperation {
 public:
  static constexpr int kMostInFrame = 16;

  // `original` is a scene object or a component; the result is the same of the copy, whose name
  // ends in " (Clone)". Throws NullReference for an absent original and Error for an asset.
  static SharedRef<AsyncCopy> Start(Ref<Object> original, Ref<Transform> parent = {},
                                    bool keepWorldPlacement = false);

  bool IsDone() const override { return isDone_; }
  // Absent until it is done, and when the original or the parent ended meanwhile.
  Ref<Object> GetResult() const noexcept { return result_; }
  // Nothing is made and nobody is told.
  void Cancel();

  // With the result. Raised once; the listeners are let go then.
  Event<Ref<Object>> completed;

 private:
  static void MakeDue();
  void Make();

  Ref<Object> original_;
  Ref<Transform> parent_;
  bool keepWorldPlacement_ = false;
  int askedInFrame_ = 0;
  bool isDone_ = false;
  Ref<Object> result_;
};

// The object itself, or that of a component; absent for everything else.
Ref<SceneObject> SceneObjectOf(const Ref<Object>& object) noexcept;

// As SceneObject::Instantiate, also for a component: its whole object is copied, and the result is
// the component's copy. Throws Error for an asset.
Ref<Object> InstantiateObjectOf(const Ref<Object>& original, Ref<Transform> parent = {},
                                bool keepWorldPlacement = false);

}  // namespace scenix
