// The names under which scenes and scripts know the injected values of GameLuaBehaviour.
#include <deque>

#include "engine/object/register.h"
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

Names Completed(Names names) {
  if (names.arraySlot.empty()) names.arraySlot = Joined(names.slot, "Array");
  if (names.arraysByName.empty()) names.arraysByName = Joined(names.list, "DicAry");
  return names;
}

// The same type, but that the objects or records in it must be of `itemClass`.
const TypeInfo& Narrowed(const TypeInfo& type, const Class& itemClass) {
  static auto& kept = *new std::deque<TypeInfo>;
  TypeInfo& narrow = kept.emplace_back(type);
  if (type.item != nullptr)
    narrow.item = &Narrowed(*type.item, itemClass);
  else
    narrow.type = &itemClass;
  return narrow;
}

struct Narrowing : Registrar {
  using Registrar::Registrar;
  void NarrowLastField(const Class& itemClass) {
    LastField().type = &Narrowed(*LastField().type, itemClass);
  }
};

template <class Kind>
bool RegisterMaps(const Names& names) {
  Extend<GameLuaBehaviour>()
      .Field<&Kind::byName>(Joined(names.list, "Dic"))
      .template Field<&Kind::arraysByName>(names.arraysByName);
  return true;
}

// A kind that has its C++ types to itself.
template <class Kind>
bool RegisterKind(const Names& given) {
  const Names names = Completed(given);
  RegisterSlot<typename Kind::Slot>(names.slot);
  RegisterSlot<typename Kind::ArraySlot>(names.arraySlot);
  Extend<GameLuaBehaviour>()
      .Field<&Kind::slots>(names.list)
      .template Field<&Kind::arraySlots>(Joined(names.list, "Ary"));
  return RegisterMaps<Kind>(names);
}

// The class of one list's slots.
template <class Slot, auto List>
struct SlotOfList : Slot {};

template <class Slot, auto List>
void RegisterObjectList(std::string_view slotName, std::string_view listName, const Class& type) {
  using Own = SlotOfList<Slot, List>;
  Register<Own, Slot>(slotName).template Field<&Slot::value>("value");
  Narrowing(ClassSlot<Own>(), typeid(Own)).NarrowLastField(type);
  Extend<GameLuaBehaviour>().Field<List>(listName);
  Narrowing(ClassSlot<GameLuaBehaviour>(), typeid(GameLuaBehaviour))
      .NarrowLastField(ClassOf<Own>());
}

// A kind of engine objects of the class T. Its slots derive from those for any object.
template <class T, class Kind = InjectedRef<T>>
bool RegisterObjects(const Names& given) {
  const Names names = Completed(given);
  RegisterObjectList<typename Kind::Slot, &Kind::slots>(names.slot, names.list, ClassOf<T>());
  RegisterObjectList<typename Kind::ArraySlot, &Kind::arraySlots>(
      names.arraySlot, Joined(names.list, "Ary"), ClassOf<T>());
  return RegisterMaps<Kind>(names);
}

const bool kKinds[] = {
    RegisterKind<InjectedRef<Object>>(
        {.slot = "Injection_object", .list = "obj", .arraySlot = "InjectionArray"}),
    RegisterObjects<SceneObject>({.slot = "InjectionGameObject", .list = "GameObjectObj"}),
    RegisterKind<Injected<Curve>>({.slot = "InjectionAnimationCurve", .list = "AnimationCurveObj"}),
    RegisterObjects<UIInputField>({.slot = "InjectionInputField", .list = "InputFieldObj"}),
    RegisterObjects<Transform>({.slot = "InjectionTransform", .list = "TransformObj"}),
    RegisterObjects<UIRawImage>({.slot = "InjectionRawImage", .list = "RawImageObj"}),
    RegisterObjects<UIButton>({.slot = "InjectionButton", .list = "ButtonObj"}),
    RegisterObjects<Texture, InjectedTexture2D>(
        {.slot = "InjectionTexture2D", .list = "Texture2DObj"}),
    RegisterObjects<Material>({.slot = "InjectionMaterial", .list = "MaterialObj"}),
    RegisterObjects<Texture>({.slot = "InjectionTexture", .list = "TextureObj"}),
    RegisterObjects<Sprite>({.slot = "Injectionsprite", .list = "spriteObj"}),
    RegisterObjects<UIToggle>({.slot = "InjectionToggle", .list = "ToggleObj"}),
    RegisterObjects<UIImage>({.slot = "Injectionimage", .list = "imageObj"}),
    RegisterObjects<UIText>({.slot = "InjectionText", .list = "TextObj"}),
    RegisterObjects<TextAsset>({.slot = "InjectionTextAsset", .list = "TextAssetObj"}),
    RegisterObjects<UISlider>({.slot = "InjectionSlider", .list = "SliderObj"}),
    RegisterObjects<GameLuaBehaviour>(
        {.slot = "InjectionGameLuaBehaviour", .list = "GameLuaBehaviourObj"}),
    RegisterObjects<AudioClip>({.slot = "InjectionAudioClip", .list = "AudioClipObj"}),
    RegisterKind<Injected<int64_t>>({.slot = "Injectionlong", .list = "longObj"}),
    RegisterKind<Injected<std::string>>({.slot = "Injectionstring", .list = "stringObj"}),
    RegisterKind<Injected<double>>({.slot = "Injectiondouble", .list = "doubleObj"}),
    RegisterObjects<Animator>({.slot = "InjectionAnimator",
                               .list = "animatorObj",
                               .arraysByName = "animatorObjAryDicAry"}),
    RegisterObjects<UIDropdown>({.slot = "InjectionDropdown",
                                 .list = "DropdownObj",
                                 .arraysByName = "DropdownObjAryDicAry"})};

}  // namespace

}  // namespace global
