#pragma once

#include "engine/entity/entity_commands.h"
#include "engine/entity/entity_system.h"

namespace Scenix::Entities {

// Keeps the changes that scripts make in a frame: those of the updates until the simulation, those
// of the late updates until the presentation. With it EntityHybridUtility begins and ends.
class ECBInitSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnDestroy() override;

  // Null from the late playback to the next frame: changes are made at once then.
  scenix::EntityCommands* GetEcb() noexcept;

  void PlayUpdateEcb();
  void PlayLateUpdateEcb();

 private:
  scenix::EntityCommands commands_;  // empty after the first playback, so it serves for both
  bool isOpen_ = false;
};

class ECBUpdatePlaybackSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;
};

class ECBLateUpdatePlaybackSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;
};

// Makes the changes that were left with it, then runs its systems.
class StructuralChangePresentationSystemGroup : public scenix::SystemGroup {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;

  scenix::EntityCommands& GetUpdateCommands() noexcept { return commands_; }

 private:
  scenix::EntityCommands commands_;
};

// The last before entities are drawn.
class UpdatePresentationSystemGroup : public scenix::SystemGroup {
 public:
  Place GetPlace() const override;
};

}  // namespace Scenix::Entities
