/*
 * Restarts the effects of a pooled object when it is taken again. The constructor collects the
 * components once, and SetActive goes through these lists without searching the object again, so
 * effects added later are not covered.
 */
#include "pools/game_object_info.h"

#include "engine/object/register.h"

namespace GenericObjectPool {

using scenix::Ref;

namespace {

// Tests each component just before its call, because it may have ended since the lists were made,
// or through an earlier call.
template <class T, class Call>
void ForLiving(const std::vector<Ref<T>>& components, const Call& call) {
  for (const Ref<T>& component : components) {
    if (component) call(*component);
  }
}

void SwitchOn(const scenix::Component& component) {
  component.GetSceneObject()->SetActive(true);
}

}  // namespace

// The object must not be null, as it is searched here.
GameObjectInfo::GameObjectInfo(Ref<scenix::SceneObject> object)
    : gameObject(object),
      particleSystemSet(object->GetComponentsInChildren<scenix::ParticleSystem>()),
      animtors(object->GetComponentsInChildren<scenix::Animator>()),
      animations(object->GetComponentsInChildren<scenix::Animation>()) {}

void GameObjectInfo::SetActive(bool bActive) const {
  if (!bActive) {
    ForLiving(particleSystemSet, [](scenix::ParticleSystem& particles) { particles.Clear(); });
    return;
  }
  ForLiving(animtors, [](scenix::Animator& animator) { SwitchOn(animator); });
  // Stopped before they are switched on, and set back to time 0 only after all objects are on.
  ForLiving(particleSystemSet, [](scenix::ParticleSystem& particles) {
    particles.Stop();
    SwitchOn(particles);
  });
  ForLiving(animations, [](scenix::Animation& animation) {
    animation.Rewind();
    SwitchOn(animation);
  });
  ForLiving(particleSystemSet,
            [](scenix::ParticleSystem& particles) { particles.Simulate(0, true, true, true); });
  ForLiving(animtors, [](scenix::Animator& animator) {
    // A parent may still be off, and then the animator is left alone.
    if (animator.GetSceneObject()->IsActiveInHierarchy()) {
      animator.Play(animator.GetCurrentState().nameHash, 0);
    }
  });
  ForLiving(animations, [](scenix::Animation& animation) { animation.Play(); });
}

namespace {
const auto kInfo = scenix::Register<GameObjectInfo>()
                       .Field<&GameObjectInfo::gameObject>()
                       .Field<&GameObjectInfo::particleSystemSet>()
                       .Field<&GameObjectInfo::animtors>()
                       .Field<&GameObjectInfo::animations>()
                       .Method<&GameObjectInfo::SetActive>();
}

}  // namespace GenericObjectPool
