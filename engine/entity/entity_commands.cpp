/*
 * Plays back recorded changes in order, those added meanwhile included, from copies that survive
 * the list's growth.
 */
#include "engine/entity/entity_commands.h"

#include "engine/base/guard.h"

namespace scenix {

void EntityCommands::Playback(EntityStore& store) {
  for (size_t i = 0; i < commands_.size(); ++i) {
    const Command command = commands_[i];  // it may record more
    Guard([&] { command.apply(command.held, store); });
  }
  commands_.clear();
}

}  // namespace scenix
