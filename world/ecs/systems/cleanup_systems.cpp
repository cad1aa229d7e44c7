/*
 * Frees what entities leave behind: materials made for textures, and the texts of labels.
 * MaterialGcSystem hands out one material per texture and at intervals marks those that a
 * MaterialRef still names, then destroys the others. VTFontCleanupSystem releases the text of each
 * destroyed label and takes the component off it. When the systems end, both let go of all that
 * remains.
 */
#include "world/ecs/systems/cleanup_systems.h"

#include <utility>

#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "world/ecs/components.h"
#include "world/ecs/sprite_render_data.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

using scenix::Ref;

namespace {
constexpr scenix::Archetype kAlsoDisabled = 0;
}

Ref<scenix::Material> MaterialGcSystem::GetOrCreateMaterial(Ref<scenix::Texture> tex) {
  if (!tex) return nullptr;
  const auto known = entries_.find(tex.GetInstanceId());
  const Ref<scenix::Material> material = known != entries_.end() && known->second.material
                                             ? known->second.material
                                             : SpriteRenderData::CreateSpriteMaterial(tex, false);
  // Asking for a material protects it only until the next sweep; by then a MaterialRef must name
  // the texture's id, or the material is destroyed.
  if (material) entries_[tex.GetInstanceId()] = {material, epoch_};
  return material;
}

bool MaterialGcSystem::Exists(int32_t texKey) {
  return entries_.contains(texKey);
}

void MaterialGcSystem::SetSweepInterval(int sweepInterval) {
  sweepInterval_ = sweepInterval;
}

MaterialGcSystem::Place MaterialGcSystem::GetPlace() const {
  return PlaceIn<scenix::SimulationGroup>(Turn::CollectMaterials);
}

void MaterialGcSystem::OnUpdate() {
  // With an interval of 3, two updates return here and the third sweeps. An interval of 1 or less
  // sweeps at every update.
  if (++frames_ < sweepInterval_) return;
  frames_ = 0;
  Sweep();
}

void MaterialGcSystem::Sweep() {
  // After a sweep all remaining entries carry the current value, so flipping one bool makes all of
  // them old at once. If it goes from false to true, an entry that is found in use becomes true,
  // and one left at false is destroyed below.
  epoch_ = !epoch_;
  const auto mark = [&](const scenix::EntityChunk& chunk) {
    for (const MaterialRef& used : chunk.Read<MaterialRef>()) {
      if (const auto entry = entries_.find(used.Key); entry != entries_.end()) {
        entry->second.epoch = epoch_;
      }
    }
  };
  GetStore().ForEachChunk<MaterialRef>(mark, kAlsoDisabled);
  std::erase_if(entries_, [&](const auto& entry) {
    if (entry.second.epoch != epoch_) Destroy(entry.second.material);
    return entry.second.epoch != epoch_;
  });
}

void MaterialGcSystem::OnDestroy() {
  for (const auto& [key, entry] : std::exchange(entries_, {})) DestroyImmediate(entry.material);
}

VTFontCleanupSystem::Place VTFontCleanupSystem::GetPlace() const {
  return PlaceIn<scenix::SimulationGroup>(Turn::ReleaseLabels);
}

void VTFontCleanupSystem::OnUpdate() {
  // The labels are collected into a list first, because Release removes components and so changes
  // the very set that is being searched.
  Release(GetStore().Collect<VTFontCleanup, scenix::Destroyed>());
}

void VTFontCleanupSystem::OnDestroy() {
  Release(GetStore().Collect<VTFontCleanup>(kAlsoDisabled));
}

void VTFontCleanupSystem::Release(const std::vector<Entity>& labels) {
  for (const Entity label : scenix::Walk(labels)) {
    // The text must go before the component does, as the component holds the only handle used
    // here.
    if (auto* held = GetStore().FindToWrite<VTFontCleanup>(label)) held->Text.Release();
    GetStore().Remove<VTFontCleanup>(label);
  }
}

namespace {

const auto kMaterials = scenix::Register<MaterialGcSystem, scenix::EntitySystem>()
                            .Constructor<>()
                            .Method<&MaterialGcSystem::GetOrCreateMaterial>()
                            .Method<&MaterialGcSystem::Exists>()
                            .Method<&MaterialGcSystem::SetSweepInterval>();

const auto kLabels = scenix::Register<VTFontCleanupSystem, scenix::EntitySystem>().Constructor<>();

}  // namespace

}  // namespace Scenix::Entities
