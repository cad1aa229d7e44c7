/*
 * Builds the inactive scene object that keeps what a template does not turn into entities. By the
 * template's name it either copies the whole tree and strips renderers from it, or collects copies
 * of single objects: texts as they come up, then the collider and the marked ones. Finish does the
 * latter part and has to come last, after the texts.
 */
#include "world/ecs/conversion/scene_part.h"

#include "engine/physics/colliders.h"
#include "engine/ui/text/text_mesh.h"
#include "luahost/bridge/script_connector.h"
#include "world/animation/baked_asset.h"
#include "world/ecs/components.h"
#include "world/ecs/conversion/game_object_conversion_utility.h"

namespace Scenix::Entities {

using scenix::Include;
using scenix::Ref;
using scenix::SceneObject;

namespace {

constexpr std::string_view kMarchPrefix = "ZefSandMarchItem_";
constexpr std::string_view kPlayerHud = "ZefSandPlayerInfoHud";

Ref<scenix::Transform> HybridPrefab() {
  static Ref<SceneObject> holder;
  // One inactive holder, made at the first call, serves the parts of all templates and stays when
  // scenes change.
  if (!holder) {
    holder = SceneObject::Create("HybridPrefab");
    holder->SetActive(false);
    holder->KeepAcrossScenes();
  }
  return holder->GetTransform();
}

Ref<SceneObject> MakePart(const SceneObject& source) {
  const auto part = SceneObject::Create(source.GetName());
  part->GetTransform()->SetParent(HybridPrefab(), false);
  return part;
}

Ref<SceneObject> AddCopy(Ref<SceneObject> object, const SceneObject& part,
                         std::vector<std::string>& childNames) {
  childNames.push_back(object->GetName());
  return SceneObject::Instantiate(object, part.GetTransform());
}

void RemoveFirstScript(const SceneObject& object) {
  for (const auto& component : object.GetComponents(scenix::ClassOf<scenix::Component>())) {
    // Leaves after the first component whose class is not the engine's, so further scripts stay.
    if (!component->GetClass()->IsOfEngine()) return DestroyImmediate(component);
  }
}

// Each copy of one would hand itself over to a new entity, with a new copy of the part.
void RemoveAnimatorConnectors(const SceneObject& part) {
  for (const auto& connector :
       part.GetComponentsInChildren<Wexel::ScriptConnector>(Include::Inactive)) {
    if (GPUAnimationBaker::Engine::GpuAnimatorBehvAsset::HeldBy(*connector))
      DestroyImmediate(connector);
  }
}

}  // namespace

bool ScenePart::KeepsTransformTree() const {
  return source_->GetName().starts_with(kMarchPrefix) || source_->GetName() == kPlayerHud;
}

Ref<SceneObject> ScenePart::GetOrCreate() {
  if (!part_) part_ = MakePart(*source_);
  return part_;
}

void ScenePart::KeepText(Ref<SceneObject> text) {
  GameObjectConversionUtility::FallbackToTextMeshNode(text, source_, part_, childNames_,
                                                      KeepsTransformTree());
}

void GameObjectConversionUtility::FallbackToTextMeshNode(
    Ref<SceneObject> textMeshObject, Ref<SceneObject> prefabGameObject,
    scenix::InOut<Ref<SceneObject>> goPart, scenix::InOut<std::vector<std::string>> goChildNames,
    bool keepTransformTree) {
  // The tree that Finish copies has this text in it already; a copy here would be a second one.
  if (keepTransformTree) return;
  if (!goPart.value) goPart.value = MakePart(*prefabGameObject);
  AddCopy(textMeshObject, *goPart.value, goChildNames.value);
}

Ref<SceneObject> ScenePart::Finish() {
  // In tree mode part_ is still null here, because KeepText makes none and AddText makes no
  // labels, so CopyTree replaces nothing.
  KeepsTransformTree() ? CopyTree() : CopyColliderAndMarked();
  if (!part_) return nullptr;
  RemoveAnimatorConnectors(*part_);
  part_->SetActive(false);
  return part_;
}

void ScenePart::CopyTree() {
  part_ = SceneObject::Instantiate(source_, HybridPrefab());
  for (const auto& renderer : part_->GetComponentsInChildren<scenix::Renderer>(Include::Inactive)) {
    // Texts keep their renderer. The others go, since PieceMaker makes the entities that draw
    // those.
    if (renderer->GetSceneObject()->GetComponent<scenix::TextMesh>()) continue;
    if (source_->GetName() == kPlayerHud) RemoveFirstScript(*renderer->GetSceneObject());
    DestroyImmediate(renderer);
  }
}

void ScenePart::CopyColliderAndMarked() {
  if (const auto collider = source_->GetComponentInChildren<scenix::Collider>()) {
    // Only the first collider found is kept, and its copy loses the renderer, which would draw the
    // object a second time beside its entity.
    DestroyImmediate(AddCopy(collider->GetSceneObject(), *GetOrCreate(), childNames_)
                         ->GetComponent<scenix::Renderer>());
  }
  for (const auto& marker : source_->GetComponentsInChildren<HybridTransKeep>(Include::Inactive)) {
    const Ref<scenix::Transform> copy =
        AddCopy(marker->GetSceneObject(), *GetOrCreate(), childNames_)->GetTransform();
    // Counts down because each removal shortens the list: three children go as 2, 1, 0. With no
    // children the body does not run.
    for (size_t i = copy->GetChildCount(); i-- > 0;)
      DestroyImmediate(copy->GetChild(i)->GetSceneObject());
  }
}

}  // namespace Scenix::Entities
