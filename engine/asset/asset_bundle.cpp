/*
 * Loads bundles, finds assets by name or reference, and ends bundles. The four ways to load and
 * the asset calls all build a request with a Read and a Finish step, run either by the background
 * workers or at once inside the call. A new bundle enters itself in `loaded` and its scenes in
 * Scenes, and OnEnd takes both back. References between bundles are looked up through `loaded`, so
 * a bundle can be found by others only between these two points.
 */
#include "engine/asset/asset_bundle.h"

#include <algorithm>
#include <exception>
#include <iterator>
#include <set>
#include <utility>

#include "engine/asset/asset_maker.h"
#include "engine/asset/background.h"
#include "engine/asset/bundle_file.h"
#include "engine/asset/bundle_requests.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"

namespace scenix {

namespace {

const auto kAssetBundle = Register<AssetBundle, Object>()
                              .Method<&AssetBundle::GetAssetNames>()
                              .Method<&AssetBundle::GetScenePaths>()
                              .Method<&AssetBundle::LoadAsset>(Value())
                              .Method<&AssetBundle::LoadAllAssets>()
                              .Method<&AssetBundle::Unload>();

// The loaded bundles by name and instance id, so that of two of one name the later is found last.
std::set<std::pair<std::string, int32_t>> loaded;

// INT32_MAX puts the search behind every entry of the name, and the one before it has the highest
// id. With (a, 3), (a, 7) and (b, 5), a search for "a" stops at (b, 5) and steps back to (a, 7).
// The name is compared because that step may land on another bundle.
Ref<AssetBundle> FindLoaded(const std::string& name) {
  const auto after = loaded.upper_bound({name, INT32_MAX});
  if (after == loaded.begin() || std::prev(after)->first != name) return {};
  return static_cast<AssetBundle*>(ObjectTable::Find(std::prev(after)->second));
}

template <class Request>
SharedRef<Request> InBackground(std::shared_ptr<Request> request) {
  // The work holds the request, so it exists throughout Read. The finishing step has only a weak
  // hold: a request that has been dropped by then is not finished.
  const std::weak_ptr<Request> wanted = request;
  Background::Run([request] { request->Read(); },
                  [wanted] {
                    if (const auto present = wanted.lock()) present->Finish();
                  });
  return request;
}

template <class Request>
Request Now(Request request) {
  request.Read();
  request.Finish();
  return request;
}

}  // namespace

// `file` is moved into the store first, so the body reads it through `store_`.
AssetBundle::AssetBundle(SharedRef<const BundleFile> file, std::vector<BundleFile::Scene> scenes)
    : store_(std::move(file), [this](std::string_view reference) { return Resolve(reference); }) {
  SetName(store_.GetFile()->GetName());
  for (const BundleFile::Entry& entry : store_.GetFile()->GetEntries()) {
    if (entry.kind != asset_kind::kScene) assetNames_.push_back(entry.name);
  }
  // Scenes keeps this function outside the bundle, so it holds a Ref and gives an absent object
  // once the bundle has ended. The store's own function can use `this`, as the store is a member.
  const auto resolve = [self = Ref<AssetBundle>(this)](std::string_view reference) {
    return self ? self->Resolve(reference) : Ref<Object>();
  };
  for (BundleFile::Scene& scene : scenes) {
    // Copied before the path is moved away in the next step; OnEnd needs it to remove the source.
    scenePaths_.push_back(scene.path);
    Scenes::AddSource(std::move(scene.path), std::move(scene.text), resolve);
  }
  loaded.emplace(store_.GetFile()->GetName(), GetInstanceId());
}

void AssetBundle::OnEnd() {
  for (const std::string& path : scenePaths_) Scenes::RemoveSource(path);
  // The key uses the file's name, as in the constructor. The object's own name could have been
  // changed by SetName and would then miss the entry.
  loaded.erase({store_.GetFile()->GetName(), GetInstanceId()});
}

SharedRef<BundleCreateRequest> AssetBundle::LoadFromFileAsync(std::string_view path, uint32_t crc,
                                                              uint64_t offset) {
  return InBackground(std::make_shared<CreateRequest>(path, crc, offset));
}

SharedRef<BundleCreateRequest> AssetBundle::LoadFromMemoryAsync(Bytes content, uint32_t crc) {
  return InBackground(std::make_shared<CreateRequest>(std::move(content), crc));
}

Ref<AssetBundle> AssetBundle::LoadFromFile(std::string_view path, uint32_t crc, uint64_t offset) {
  return Now(CreateRequest(path, crc, offset)).GetBundle();
}

Ref<AssetBundle> AssetBundle::LoadFromMemory(Bytes content, uint32_t crc) {
  return Now(CreateRequest(std::move(content), crc)).GetBundle();
}

SharedRef<BundleAssetRequest> AssetBundle::LoadAssetAsync(std::string_view name,
                                                          const Class* type) {
  return InBackground(std::make_shared<AssetRequest>(*this, name, type));
}

SharedRef<BundleAssetRequest> AssetBundle::LoadAllAssetsAsync() {
  return InBackground(std::make_shared<AssetRequest>(*this));
}

Ref<Object> AssetBundle::LoadAsset(std::string_view name, const Class* type) {
  return Now(AssetRequest(*this, name, type)).GetAsset();
}

std::vector<Ref<Object>> AssetBundle::LoadAllAssets() {
  // GetAllAssets returns a reference into the temporary request; returning by value copies the
  // list before the request ends.
  return Now(AssetRequest(*this)).GetAllAssets();
}

std::optional<AssetBundle::Place> AssetBundle::FindByName(std::string_view name) {
  const auto& entries = store_.GetFile()->GetEntries();
  for (size_t i = 0; i < entries.size(); ++i) {
    // The index counts scenes too, so it can differ from the position in `assetNames_`. The first
    // entry of a repeated name wins.
    if (entries[i].name == name && entries[i].kind != asset_kind::kScene) return Place{this, i};
  }
  return std::nullopt;
}

std::optional<AssetBundle::Place> AssetBundle::Locate(std::string_view reference) {
  // The whole reference is tried first, so an own asset with a colon in its name comes before
  // another bundle. Otherwise "ui:icon" means "icon" in the bundle "ui". Without a colon, `colon`
  // becomes the full length and the whole text is the bundle's name.
  if (const auto own = FindByName(reference)) return own;
  const size_t colon = std::min(reference.find(':'), reference.size());
  const Ref<AssetBundle> other = FindLoaded(std::string(reference.substr(0, colon)));
  if (!other) return std::nullopt;
  if (colon < reference.size()) return other->FindByName(reference.substr(colon + 1));
  return other->assetNames_.empty() ? std::nullopt : other->FindByName(other->assetNames_[0]);
}

Ref<Object> AssetBundle::Resolve(std::string_view reference) {
  const auto place = Locate(reference);
  // Taken from the store of the bundle where the asset lies, not from this one's, so both bundles
  // get the same object.
  return place ? place->bundle->store_.Get(place->index) : Ref<Object>();
}

void AssetBundle::Unload(bool allObjects) {
  // Before the bundle is destroyed, because the store is part of it.
  if (allObjects) store_.EndAll();
  DestroyImmediate(this);
}

void AssetBundle::UnloadAll(bool allObjects) {
  // Goes through a copy, since each Unload erases an entry from `loaded`. The Ref is tested in
  // case ending one bundle has ended another.
  for (const Ref<AssetBundle>& bundle : AllLoaded()) {
    if (bundle) bundle->Unload(allObjects);
  }
}

std::vector<Ref<AssetBundle>> AssetBundle::AllLoaded() {
  std::vector<Ref<AssetBundle>> bundles;
  for (const auto& [name, id] : loaded) {
    bundles.push_back(static_cast<AssetBundle*>(ObjectTable::Find(id)));
  }
  // The set is ordered by name first, so its order says nothing about which bundle came earlier.
  std::sort(bundles.begin(), bundles.end());  // by age
  return bundles;
}

}  // namespace scenix
