#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/math/math.h"
#include "engine/math/shapes.h"
#include "engine/scene/component.h"

namespace Druv::Battle {

class Card;
class Role;

// A place that carries one character model. What needs a card does nothing without one.
class ActorNodeBase : public scenix::Component {
 public:
  using Model = scenix::Ref<scenix::SceneObject>;

  enum class ActorNodeResetting { HideBg = 1 };
  enum class Flag { UseRayBackground = 1, ManualBound = 2 };  // bits

  // Sets the animator's bool `loopStr`, then its trigger `animStr`.
  virtual void AttackTrigger(const std::string& animStr, bool loop, const std::string& loopStr);
  virtual void EnableSimpleShadow(bool enable);  // for models attached afterwards
  // The model gets a Card if it has none. It stays its owner's, who detaches it again.
  virtual void AttachActor(Model actor, bool needLoadEffect, bool useMeshSimplify);
  virtual void ResetRenderOrder();
  virtual void InitAnimatior();
  virtual void DettachActor();
  virtual void Reset();  // the card's looks
  virtual void Clear();
  // Plays the effect that comes with a model's appearance.
  virtual void PlayShowUIEffect(scenix::Ref<scenix::SceneObject> effectObjdect);

  void MarkResetting(ActorNodeResetting resetting);
  void SetBackground(Model bg);
  void ClearBackground();

  bool manualBound() const;
  scenix::Bounds aligmentBounds() const;  // `bounds` in the world

  Flag flags{};
  int32_t order = 0;  // in the layout, from the nearest on; decides the card's scale
  scenix::Bounds bounds;
  std::vector<scenix::Vector2> vb;  // the outline's points and indices; only kept
  std::vector<int32_t> ib;
  bool isSimpleShadow = false;

  int32_t resetFlag = 0;
  scenix::Ref<Card> card;
  scenix::Ref<Card> backgroundCard;
  scenix::SharedRef<Role> role;  // set and cleared by the role

 protected:
  static scenix::Ref<Card> CardOf(Model model);
  static void Trigger(scenix::Ref<Card> card, const std::string& animStr, bool loop,
                      const std::string& loopStr);
  static void InitAnimator(scenix::Ref<Card> card);
  static void Detach(scenix::Ref<Card>& card);
};

// The box between the corners of `local` in the world. An axis that `space` mirrors has a negative
// extent.
scenix::Bounds CornersInWorld(const scenix::Bounds& local, const scenix::Transform& space);

}  // namespace Druv::Battle
