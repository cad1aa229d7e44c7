#pragma once

#include <cstdint>
#include <type_traits>

#include "engine/math/curve.h"
#include "minigames/lua/behaviours/injection.h"
#include "minigames/lua/behaviours/lua_driven_component.h"

namespace scenix {
class Animator;
class AudioClip;
class Material;
class Sprite;
class TextAsset;
class Texture;
class UIButton;
class UIDropdown;
class UIImage;
class UIInputField;
class UIRawImage;
class UISlider;
class UIText;
class UIToggle;
}  // namespace scenix

namespace global {

class GameLuaBehaviour;

template <class T>
struct InjectedSlot : InjectionSlot<T> {};

// The slots of one kind of value, and the same by name once the component is set up. For numbers
// and texts the maps hold the slots themselves.
//
// All kinds of engine objects share their lists' and maps' C++ types, each of which takes the
// compiler half a second; their class is checked by their registration. `Kind` tells them apart.
template <class T, class Kind = T>
struct Injected {
  using Slot = InjectedSlot<T>;
  using ArraySlot = InjectedSlot<std::vector<T>>;
  static constexpr bool kKeepsSlots = std::is_arithmetic_v<T> || std::is_same_v<T, std::string>;
  template <class S>
  using Slots = std::conditional_t<kKeepsSlots, SharedSlots<S>, std::vector<S>>;
  template <class S, class V>
  using Named = ByName<std::conditional_t<kKeepsSlots, scenix::SharedRef<S>, V>>;

  Slots<Slot> slots;
  Slots<ArraySlot> arraySlots;
  Named<Slot, T> byName;
  Named<ArraySlot, std::vector<T>> arraysByName;
};

template <class T>
using InjectedRef = Injected<scenix::Ref<scenix::Object>, T>;
using InjectedTexture2D = InjectedRef<struct Texture2DKind>;

template <class... Kinds>
struct InjectedKinds : Kinds... {};

// In the order in which their maps are filled.
using Injections = InjectedKinds<
    InjectedRef<scenix::Object>, Injected<int64_t>, Injected<std::string>, Injected<double>,
    InjectedRef<scenix::Animator>, InjectedRef<scenix::UIDropdown>, InjectedRef<scenix::Sprite>,
    InjectedTexture2D, InjectedRef<scenix::Texture>, InjectedRef<scenix::Material>,
    InjectedRef<scenix::UIImage>, InjectedRef<scenix::UIText>, InjectedRef<scenix::TextAsset>,
    InjectedRef<scenix::UISlider>, InjectedRef<GameLuaBehaviour>, InjectedRef<scenix::SceneObject>,
    InjectedRef<scenix::Transform>, InjectedRef<scenix::AudioClip>, InjectedRef<scenix::UIRawImage>,
    InjectedRef<scenix::UIButton>, InjectedRef<scenix::UIToggle>, InjectedRef<scenix::UIInputField>,
    Injected<scenix::Curve>>;

// These have a name only, and no maps.
struct InjectionFlowixAnimation {
  std::string name;
};
struct InjectionFlowixAnimationArray {
  std::string name;
};

// Lets a script drive an object, and hands it the values that the scene has named. Its global
// functions begin with "Zerk_Perfect_Base_". Update and OnTriggerEnter are looked up when a table
// is bound, and the second always in that table.
class GameLuaBehaviour : public LuaDrivenComponent, public Injections {
 public:
  GameLuaBehaviour();

  std::vector<InjectionFlowixAnimation> FlowixAnimationObj;
  std::vector<InjectionFlowixAnimationArray> FlowixAnimationObjAry;

  void OnContact(const scenix::Contact& contact) override;

 private:
  void Fill() override;  // stops at the first name that a list has twice
  LookUp GetLookUp(Callback callback) const override;
  void OnBound() override;

  scenix::LuaFunction fun_triggerenter;
};

}  // namespace global
