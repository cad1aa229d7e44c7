#pragma once

#include <cstddef>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/entity/entity_store.h"

namespace scenix {

// Changes of a store that are to happen later, in their order. Recording allocates nothing once the
// list has grown to a frame's size. Main thread.
class EntityCommands {
 public:
  // `change(EntityStore&)` holds a few plain values, and nothing that it owns.
  template <class Change>
  void Record(const Change& change) {
    static_assert(std::is_trivially_copyable_v<Change> && sizeof(Change) <= sizeof(Command::held) &&
                  alignof(Change) <= alignof(Command));
    Command& command = commands_.emplace_back();
    new (command.held) Change(change);
    command.apply = [](const std::byte* held, EntityStore& store) {
      (*std::launder(reinterpret_cast<const Change*>(held)))(store);
    };
  }

  // Of a component that the entity has by then.
  template <class T>
  void Write(Entity entity, const T& value) {
    Record([entity, value](EntityStore& store) {
      if (T* place = store.FindToWrite<T>(entity)) *place = value;
    });
  }

  // Leaves it empty. An error of one change is logged.
  void Playback(EntityStore& store);

 private:
  struct Command {
    void (*apply)(const std::byte* held, EntityStore& store);
    std::byte held[56];
  };

  std::vector<Command> commands_;
};

}  // namespace scenix
