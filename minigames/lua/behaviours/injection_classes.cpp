// The names under which scenes and scripts know the injected values of GameLuaBehaviour.
#include <deque>

#include "engine/animation/animator.h"
#include "engine/audio/audio_source.h"
#include "engine/draw/material.h"
#include "engine/draw/sprite.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/dropdown.h"
#include "engine/ui/widgets/input_field.h"
#include "engine/ui/widgets/slider.h"
#include "minigames/lua/behaviours/game_lua_behaviour.h"

namespace global {

namespace {

using namespace scenix;

// The other names are made from the first two, where none is given.
struct Names {
  std::string_view slot;
  std::string_view list;
  std::string_view arraySlot = {};
  std::string_view arraysByName = {};
};

// Classes keep their names as views.
std::string_view Joined(std::string_view stem, std::string_view end) {
  static auto& kept = *new std::deque<std::string>;
  return kept.emplace_back(stem).append(end);
}

template <class Kind>
bool RegisterKind(Names names) {
  if (names.arraySlot.empty()) names.arraySlot = Joined(names.slot, "Array");
  if (names.arraysByName.empty()) names.arraysByName = Joined(names.list, "DicAry");
  RegisterSlot<typename Kind::Slot>(names.slot);
  RegisterSlot<typename Kind::ArraySlot>(names.arraySlot);
  Extend<GameLuaBehaviour>()
      .Field<&Kind::slots>(names.list)
      .template Field<&Kind::arraySlots>(Joined(names.list, "Ary"))
      .template Field<&Kind::byName>(Joined(names.list, "Dic"))
      .template Field<&Kind::arraysByName>(names.arraysByName);
  return true;
}

const bool kKinds[] = {
    RegisterKind<InjectedRef<Object>>(
        {.slot = "Injection_object", .list = "obj", .arraySlot = "InjectionArray"}),
    RegisterKind<InjectedRef<SceneObject>>(
        {.slot = "InjectionGameObject", .list = "GameObjectObj"}),
    RegisterKind<Injected<Curve>>({.slot = "InjectionAnimationCurve", .list = "AnimationCurveObj"}),
    RegisterKind<InjectedRef<UIInputField>>(
        {.slot = "InjectionInputField", .list = "InputFieldObj"}),
    RegisterKind<InjectedRef<Transform>>({.slot = "InjectionTransform", .list = "TransformObj"}),
    RegisterKind<InjectedRef<UIRawImage>>({.slot = "InjectionRawImage", .list = "RawImageObj"}),
    RegisterKind<InjectedRef<UIButton>>({.slot = "InjectionButton", .list = "ButtonObj"}),
    RegisterKind<InjectedTexture2D>({.slot = "InjectionTexture2D", .list = "Texture2DObj"}),
    RegisterKind<InjectedRef<Material>>({.slot = "InjectionMaterial", .list = "MaterialObj"}),
    RegisterKind<InjectedRef<Texture>>({.slot = "InjectionTexture", .list = "TextureObj"}),
    RegisterKind<InjectedRef<Sprite>>({.slot = "Injectionsprite", .list = "spriteObj"}),
    RegisterKind<InjectedRef<UIToggle>>({.slot = "InjectionToggle", .list = "ToggleObj"}),
    RegisterKind<InjectedRef<UIImage>>({.slot = "Injectionimage", .list = "imageObj"}),
    RegisterKind<InjectedRef<UIText>>({.slot = "InjectionText", .list = "TextObj"}),
    RegisterKind<InjectedRef<TextAsset>>({.slot = "InjectionTextAsset", .list = "TextAssetObj"}),
    RegisterKind<InjectedRef<UISlider>>({.slot = "InjectionSlider", .list = "SliderObj"}),
    RegisterKind<InjectedRef<GameLuaBehaviour>>(
        {.slot = "InjectionGameLuaBehaviour", .list = "GameLuaBehaviourObj"}),
    RegisterKind<InjectedRef<AudioClip>>({.slot = "InjectionAudioClip", .list = "AudioClipObj"}),
    RegisterKind<Injected<int64_t>>({.slot = "Injectionlong", .list = "longObj"}),
    RegisterKind<Injected<std::string>>({.slot = "Injectionstring", .list = "stringObj"}),
    RegisterKind<Injected<double>>({.slot = "Injectiondouble", .list = "doubleObj"}),
    RegisterKind<InjectedRef<Animator>>({.slot = "InjectionAnimator",
                                         .list = "animatorObj",
                                         .arraysByName = "animatorObjAryDicAry"}),
    RegisterKind<InjectedRef<UIDropdown>>({.slot = "InjectionDropdown",
                                           .list = "DropdownObj",
                                           .arraysByName = "DropdownObjAryDicAry"})};

}  // namespace

}  // namespace global
