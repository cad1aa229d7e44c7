// The injected engine objects of GameLuaBehaviour. Other values are in injection_values.cpp.
#include "minigames/lua/behaviours/injection_classes.h"

#include <deque>

namespace global::injection {

using namespace scenix;

std::string_view Joined(std::string_view stem, std::string_view end) {
  static auto& kept = *new std::deque<std::string>;
  return kept.emplace_back(stem).append(end);
}

Names Completed(Names names) {
  if (names.arraySlot.empty()) names.arraySlot = Joined(names.slot, "Array");
  if (names.arraysByName.empty()) names.arraysByName = Joined(names.list, "DicAry");
  return names;
}

namespace {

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

const bool kObjectKinds[] = {
    RegisterKind<InjectedRef<Object>>(
        {.slot = "Injection_object", .list = "obj", .arraySlot = "InjectionArray"}),
    RegisterObjects<SceneObject>({.slot = "InjectionGameObject", .list = "GameObjectObj"}),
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
    RegisterObjects<Animator>({.slot = "InjectionAnimator",
                               .list = "animatorObj",
                               .arraysByName = "animatorObjAryDicAry"}),
    RegisterObjects<UIDropdown>({.slot = "InjectionDropdown",
                                 .list = "DropdownObj",
                                 .arraysByName = "DropdownObjAryDicAry"})};

}  // namespace

}  // namespace global::injection
