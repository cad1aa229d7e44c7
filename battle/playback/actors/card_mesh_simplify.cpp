/*
 * Switches a skinned renderer between its simplified and its full mesh. SetMeshSimplify notes
 * which one is wanted and shows it if it is there, otherwise it may start a load. The answer comes
 * to TakeFullMesh, perhaps after the wish has changed, so wantsFullMesh_ is checked again there.
 * OnEnd gives back the bundle.
 */
#include "battle/playback/actors/card_mesh_simplify.h"

#include "assets/bundles/asset_loader.h"
#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;
using Base::AssetLoader;

bool CardMeshSimplify::ForceUseMeshSimplify() {
  return minLOD == 1;
}

void CardMeshSimplify::SetMeshSimplify(bool useMeshSimplify) {
  if (ForceUseMeshSimplify() && simplifyMesh) {
    originalMesh = nullptr;
    useMeshSimplify = true;
  }
  if (!skin) skin = GetSceneObject()->GetComponent<SkinnedMeshRenderer>();
  if (!skin) return;
  // A part with no simplified mesh wants the full one, whatever was asked.
  wantsFullMesh_ = !useMeshSimplify || !simplifyMesh;
  if (!wantsFullMesh_)
    skin->sharedMesh = simplifyMesh;
  else if (originalMesh && originalMesh != simplifyMesh)
    skin->sharedMesh = originalMesh;
  else if (!originalMeshABName.empty() && !hasLoad)
    LoadFullMesh();
}

void CardMeshSimplify::LoadFullMesh() {
  // Set before the request, so that calls made while it runs don't start a second one.
  hasLoad = true;
  // The bundle's name is copied, because the part may be gone when the answer comes. The callback
  // then unloads the bundle itself.
  const auto answer = [self = Ref(this), bundle = originalMeshABName](const Value& asset) {
    if (self)
      self->TakeFullMesh(bundle, asset);
    else
      AssetLoader::UnloadAssetBundle(bundle, false);
  };
  AssetLoader::LoadAssetAsync(originalMeshABName, "", answer);
}

void CardMeshSimplify::TakeFullMesh(const std::string& bundle, const Value& asset) {
  // Noted before the asset is looked at, so OnEnd unloads the bundle even if it held no usable
  // mesh.
  heldBundle_ = bundle;
  const auto* object = asset.As<Ref<Object>>();
  const auto* mesh = object == nullptr ? nullptr : dynamic_cast<Mesh*>(object->Get());
  if (mesh == nullptr) return;
  originalMesh = mesh;
  if (wantsFullMesh_ && skin) skin->sharedMesh = originalMesh;
}

void CardMeshSimplify::OnEnd() {
  bDestroyed = true;
  // Empty until a load has answered. The mesh reference is dropped before its bundle goes.
  if (!heldBundle_.empty()) {
    originalMesh = nullptr;
    hasLoad = false;
    AssetLoader::UnloadAssetBundle(heldBundle_, false);
  }
  Component::OnEnd();
}

namespace {
const auto kPart = Register<CardMeshSimplify, Component>()
                       .Method<&CardMeshSimplify::ForceUseMeshSimplify>()
                       .Method<&CardMeshSimplify::SetMeshSimplify>()
                       .Field<&CardMeshSimplify::minLOD>()
                       .Field<&CardMeshSimplify::skin>()
                       .Field<&CardMeshSimplify::originalMeshABName>()
                       .Field<&CardMeshSimplify::originalMesh>()
                       .Field<&CardMeshSimplify::simplifyMesh>()
                       .Field<&CardMeshSimplify::hasLoad>()
                       .NotStored()
                       .Field<&CardMeshSimplify::bDestroyed>()
                       .NotStored();
}  // namespace

}  // namespace Druv::Battle
