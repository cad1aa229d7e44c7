#pragma once

#include <cstdint>
#include <unordered_map>

#include "engine/draw/material.h"
#include "engine/entity/entity_system.h"

namespace Scenix::Entities {

// Materials for the textures that sprites change to, one for each. Every so many frames it destroys
// those that no entity's MaterialRef names.
class MaterialGcSystem : public scenix::EntitySystem {
 public:
  static constexpr int kSweepInterval = 1000;

  scenix::Ref<scenix::Material> GetOrCreateMaterial(scenix::Ref<scenix::Texture> tex);
  bool Exists(int32_t texKey);  // the texture's instance id
  void SetSweepInterval(int sweepInterval);

  Place GetPlace() const override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  struct Entry {
    scenix::Ref<scenix::Material> material;
    bool epoch;  // in which it was last wanted
  };

  void Sweep();

  std::unordered_map<int32_t, Entry> entries_;
  bool epoch_ = false;
  int frames_ = 0;
  int sweepInterval_ = kSweepInterval;
};

// Lets go of the texts of labels that were destroyed.
class VTFontCleanupSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;
  void OnDestroy() override;  // and of those of all others

 private:
  void Release(const std::vector<scenix::Entity>& labels);
};

}  // namespace Scenix::Entities
