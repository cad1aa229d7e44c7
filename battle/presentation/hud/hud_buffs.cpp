// The buff icons of a BattleHud.
#include "battle/playback/actors/role.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/hud/hud_manager.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "pools/game_object_pool.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;
using Base::PoolType;

namespace {

constexpr float kIconSize = 22;

// Rotation, depth, scale and size are set anew, whatever the copy came with; the multiplication
// keeps x and y and drops z. None when the pool yields no object.
BattleHud::Pooled TakeIcon(Ref<SceneObject> prefab, Ref<Transform> row) {
  const auto copy = TakeAsNew(prefab, PoolType::BuffIcon, row);
  if (!copy || !copy->gameObject) return nullptr;
  Transform& place = *copy->gameObject->GetTransform();
  place.SetLocalRotation(kNoRotation);
  place.SetLocalPosition(place.GetLocalPosition() * Vector3(1, 1, 0));
  place.SetLocalScale(Vector3(1));
  copy->gameObject->SetActive(true);
  UIRectangle::GetOrAdd(copy->gameObject)->SetSizeDelta(Vector2(kIconSize));
  return copy;
}

template <class Groups>
void ReleaseAll(Groups& groups) {
  // The map is empty before the first icon goes back. Each entry returns one icon, whatever its
  // count.
  for (const auto& [group, icons] : std::exchange(groups, {})) {
    for (const auto& [key, buff] : icons) {
      GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffIcon, buff.icon);
    }
  }
}

}  // namespace

// Repeats of a key stack on one icon: the first takes it from the pool with a count of 1, the
// second just raises the count to 2. `redraw` gets the new count, and on a repeat `iconOfRepeat`
// instead of `icon`.
template <class Key>
void BattleHud::AddIcon(OrderedMap<Key, BuffIcon>& icons, const Key& key, const Role& role,
                        Text icon, Text iconOfRepeat, Redraw redraw) {
  if (BuffIcon* known = icons.Find(key)) {
    return (this->*redraw)(known->icon->gameObject, iconOfRepeat, ++known->count);
  }
  // Leaves before anything is recorded, so a later RemoveIcon for the key finds nothing.
  // `buffIcons` is checked because UpdateBuffGo takes the sprites from it.
  if (!manager || !manager->style || !Style().buffIcons) return;
  const auto row = manager->GetBuffRow(role.position);
  const Pooled copy = TakeIcon(Style().buffTemplate, row ? row : buffList);
  if (!copy) return;
  icons.Set(key, {copy, 1});
  (this->*redraw)(copy->gameObject, icon, 1);
}

template <class Key>
void BattleHud::RemoveIcon(OrderedMap<Key, BuffIcon>* icons, const Key& key, Redraw redraw) {
  BuffIcon* known = icons == nullptr ? nullptr : icons->Find(key);
  if (known == nullptr) return;
  // Held before the erase, as `known` points into the map.
  const Pooled copy = known->icon;
  // The empty name keeps the picture: going from 3 to 2 changes only the number.
  if (known->count > 1) return (this->*redraw)(copy->gameObject, {}, --known->count);
  icons->Erase(key);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffIcon, copy);
}

void BattleHud::AddBuff(const SharedRef<Role>& role, int32_t buffID, Text icon) {
  const Role& owner = *role;
  // Each role has icons of its own, so one buff on two roles takes two icons.
  AddIcon(buffs[owner.id], buffID, owner, icon, icon, &BattleHud::UpdateBuffGo);
}

void BattleHud::RemoveBuff(uint32_t roleID, int32_t buffID) {
  RemoveIcon(buffs.Find(roleID), buffID, &BattleHud::UpdateBuffGo);
}

void BattleHud::ClearAllBuff() {
  ReleaseAll(buffs);
}

// Keyed by buff and icon name, not by role: the same pair from two roles shares one icon with a
// count of 2, in the row of the first.
void BattleHud::AddBuffArray(const SharedRef<Role>& role, int32_t buffID, Text icon) {
  AddIcon(buffsArray[buffID], icon, *role, icon, {}, &BattleHud::UpdateBuffGoArray);
}

void BattleHud::RemoveBuffArray(uint32_t, int32_t buffID, Text icon) {
  RemoveIcon(buffsArray.Find(buffID), icon, &BattleHud::UpdateBuffGoArray);
}

void BattleHud::ClearAllBuffArray() {
  ReleaseAll(buffsArray);
}

void BattleHud::UpdateBuffGo(Ref<SceneObject> buff, Text icon, int32_t count) {
  if (const auto image = buff->GetComponent<UIImage>(); image && !icon.empty()) {
    image->SetSprite(Style().buffIcons->GetSpriteByName(icon));
  }
  // The number is inactive at a count of 1, so a search of active objects alone would miss it when
  // the second buff comes.
  if (const auto number = buff->GetComponentInChildren<UIText>(Include::Inactive)) {
    number->GetSceneObject()->SetActive(count > 1);
    number->SetText(ToText(count));
  }
}

void BattleHud::UpdateBuffGoArray(Ref<SceneObject> buff, Text icon, int32_t count) {
  UpdateBuffGo(buff, icon, count);
}

namespace {
const auto kIcon = Register<BattleHud::BuffIcon>()
                       .Field<&BattleHud::BuffIcon::icon>()
                       .Field<&BattleHud::BuffIcon::count>();
const auto kBuffs = Extend<BattleHud>()
                        .Method<&BattleHud::AddBuff>()
                        .Method<&BattleHud::RemoveBuff>()
                        .Method<&BattleHud::ClearAllBuff>()
                        .Method<&BattleHud::AddBuffArray>()
                        .Method<&BattleHud::RemoveBuffArray>()
                        .Method<&BattleHud::ClearAllBuffArray>()
                        .Method<&BattleHud::UpdateBuffGo>()
                        .Method<&BattleHud::UpdateBuffGoArray>()
                        .Field<&BattleHud::buffList>()
                        .Field<&BattleHud::buffs>()
                        .NotStored()
                        .Field<&BattleHud::buffsArray>()
                        .NotStored();
}  // namespace

}  // namespace Druv::Battle
