/*
 * Connects a sprite renderer with an asset of the atlas. A name gives an id, the id gives a
 * sprite, either at once when the atlas has it live or later through a callback, and Apply shows
 * it. _pendingLoadAssetId says which answer is still awaited, and proxy_ stands for the one
 * reference that has to go back through ReleaseReference. References are released before
 * ClearSprite, which resets the flag that HoldsReference looks at.
 */
#include "world/atlas/sprite_item.h"

#include <utility>

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/sprites/sprite_switcher.h"
#include "ui/util/item_at.h"
#include "world/atlas/atlas_manager.h"
#include "world/atlas/visibility_manager.h"

namespace Vendar::DynamicAtlas {

using Item = DynamicAtlasSpriteItem;
using Manager = DynamicAtlasManager;

void Item::Awake() {
  _sr = GetSceneObject()->GetComponent<scenix::SpriteRenderer>();
  if (_sr) _originalSize = _sr->size;
  _spriteSwitcher = GetSceneObject()->GetComponent<Druv::UI::SpriteSwitcher>();
  _initialized = Manager::IsOpen();
}

void Item::OnEnable() {
  if (!Manager::IsOpen()) return;
  _initialized = true;
  // With a list the item just gets watched and shows nothing until Switch picks an entry.
  if (!SpriteSwitcherUrlList.empty()) {
    _assetName.clear();
    _assetId = 0;
    Register();
  } else if (!_assetName.empty()) {
    _assetId = Manager::GetEnsureAssetId(_assetName, "");
    LoadFromCacheAndRegister();
  }
}

void Item::OnDisable() {
  if (!_initialized) return;
  Unregister();
  // Has to come before ClearSprite: with _loaded false the reference would not be given back.
  ReleaseReference();
  ClearSprite();
  _pendingLoadAssetId = 0;
}

void Item::SetAssetName(const std::string& newAssetName) {
  if (newAssetName.empty()) return;
  // The same name goes on when it was set while the atlas was closed and has no id yet.
  if (newAssetName == _assetName && (!Manager::IsOpen() || _assetId != 0)) return;
  // Before the release, which empties proxy_, the source of the copy.
  if (HoldsReference()) ShowStandIn();
  ReleaseReference();
  _assetName = newAssetName;
  _loaded = _isUsingAtlas = false;
  _pendingLoadAssetId = 0;
  _assetId = Manager::IsOpen() ? Manager::GetEnsureAssetId(_assetName, "") : 0;
  // A disabled item keeps the name and the id, and OnEnable loads it.
  if (!Manager::IsOpen() || !IsActiveAndEnabled()) return;
  _initialized = true;
  LoadFromCacheAndRegister();
}

void Item::Switch(int index) {
  if (Druv::UI::HasItemAt(SpriteSwitcherUrlList, index)) SetAssetName(SpriteSwitcherUrlList[index]);
}

void Item::LoadFromCacheAndRegister() {
  if (!_sr) return;
  // A sprite that is live already is shown in this very call, and the request below then finds the
  // item loaded.
  if (Manager::Sprite live; Manager::Instance->TryAcquireById(_assetId, live)) Apply({live, true});
  Register();
  // One that is in view already is not told so again.
  if (!watcher_ || !watcher_->IsActiveAndEnabled() || watcher_->IsVisible(this))
    RequestLoadIfNeeded();
}

void Item::Register() {
  if (DynamicAtlasVisibilityManager::Instance) watcher_ = DynamicAtlasVisibilityManager::Instance;
  if (watcher_) watcher_->Register(this);
}

void Item::Unregister() {
  // The field is emptied first, so a second call does nothing.
  if (const auto watcher = std::exchange(watcher_, nullptr)) watcher->Unregister(this);
}

void Item::NotifyPositionChanged() {
  if (watcher_) watcher_->MarkItemDirty(this);
}

void Item::RequestLoadIfNeeded() {
  if (IsLoaded() || !Manager::IsOpen() || _assetName.empty()) return;
  if (_assetId == 0) _assetId = Manager::GetEnsureAssetId(_assetName, "");  // named while closed
  _pendingLoadAssetId = _assetId;
  // The id is kept as it was asked for, since _assetId may be another one when the answer comes.
  const auto take = [self = scenix::Ref(this), id = _assetId](const SpriteAcquireResult& result) {
    // An atlas sprite arrives with a reference. If the item is gone or refuses it, the reference
    // goes back here, or the sprite would stay pinned.
    if ((self && self->Take(id, result)) || !result.usedAtlas) return;
    Manager::Instance->ReleaseSprite(id, result.sprite);
  };
  Manager::GetSpriteCsWithResult(_assetId, _assetName, take);
}

// False for an answer that it no longer waits for.
bool Item::Take(int assetId, const SpriteAcquireResult& result) {
  // The first answer taken sets the awaited id to 0. If the same sprite was asked for twice, the
  // second answer is refused and its reference returned.
  if (!IsActiveAndEnabled() || !_sr || !result.sprite || assetId != _pendingLoadAssetId)
    return false;
  _pendingLoadAssetId = 0;
  Apply(result);
  if (!result.usedAtlas) Unregister();  // there is nothing to let go of
  return true;
}

void Item::Apply(const SpriteAcquireResult& result) {
  ClearSprite();
  if (result.usedAtlas) proxy_ = result.sprite;
  _sr->sprite = result.sprite;
  _sr->size = _originalSize;
  _loaded = true;
  _isUsingAtlas = result.usedAtlas;
  if (_spriteSwitcher) _spriteSwitcher->SetEnabled(false);
}

void Item::ReleaseIfConfigured() {
  // A sprite from outside the atlas has no reference and stays on the renderer.
  if (!releaseWhenInvisible || !HoldsReference()) return;
  ReleaseReference();
  ClearSprite();
}

bool Item::IsLoaded() const noexcept {
  // proxy_ tests false once its sprite is destroyed, though _loaded is still set.
  return _loaded && (!_isUsingAtlas || proxy_);
}

// The sprite ends with the atlas, and so does the reference.
bool Item::HoldsReference() const {
  return _loaded && _isUsingAtlas && proxy_;
}

void Item::ReleaseReference() {
  // Emptying proxy_ makes HoldsReference false, so the same reference can't be released twice.
  if (HoldsReference() && Manager::Instance)
    Manager::Instance->ReleaseSprite(_assetId, std::exchange(proxy_, nullptr));
}

void Item::ShowStandIn() {
  // Needs a live proxy_, which SetAssetName checks. The copy is the item's own and outlasts the
  // release; Apply or OnDisable destroys it through ClearSprite.
  standIn_ = scenix::Sprite::Create(proxy_->texture, proxy_->rect, proxy_->pivot,
                                    proxy_->pixelsPerUnit, proxy_->border);
  if (_sr) _sr->sprite = standIn_;
}

void Item::ClearSprite() {
  if (_sr) _sr->sprite = nullptr;
  scenix::DestroyImmediate(std::exchange(standIn_, nullptr));
  _loaded = false;
}

static const auto kItem = scenix::Register<Item, scenix::Component>()
                              .NoHotfix()
                              .Field<&Item::SpriteSwitcherNameList>()
                              .Field<&Item::SpriteSwitcherUrlList>()
                              .Field<&Item::releaseWhenInvisible>()
                              .Field<&Item::visibilityIndex>()
                              .NotStored()
                              .Property<&Item::GetAssetName, &Item::SetAssetName>("assetName")
                              .Stored()
                              .Alias("_assetName")
                              .Property<&Item::AssetId>()
                              .Property<&Item::SpriteRenderer>()
                              .Property<&Item::IsLoaded>()
                              .Property<&Item::IsUsingAtlas>()
                              .Method<&Item::Switch>()
                              .Method<&Item::RequestLoadIfNeeded>()
                              .Method<&Item::ReleaseIfConfigured>()
                              .Method<&Item::NotifyPositionChanged>();

}  // namespace Vendar::DynamicAtlas
