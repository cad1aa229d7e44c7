/*
 * Measures what a frame costs in which 100,000 entities are placed through commands, against the
 * bare arithmetic for as many matrices and boxes. It also counts the allocations of such frames
 * once they have settled. Both measurements drive the same crowd, whose frame records the writes,
 * plays them back and then steps the frame loop.
 */
#include <memory>
#include <vector>

#include "benchmark/compare.h"
#include "engine/entity/components.h"
#include "engine/entity/entity_commands.h"
#include "engine/entity/entity_world.h"
#include "engine/frame/frame_loop.h"

namespace Scenix::Entities {
namespace {

using namespace scenix;

constexpr int kCount = 100'000;

// Entities that all get a new place in each frame, as the scripts' arrays give it to them.
struct Crowd {
  Crowd() {
    FrameLoop::Reset();
    world = EntityWorld::CreateDefault("crowd");
    for (Entity& entity : entities) {
      entity = world->GetStore().Create(DrawnArchetype() | ArchetypeOf<LocalTransform>());
    }
    Frame();
  }

  void Frame() {
    for (const Entity entity : entities) {
      // The entity with index 7 goes to (7, 7, 7), so the places differ from one entity to the
      // next.
      commands.Write(entity, LocalTransform{.Position = Vector3(entity.index)});
    }
    // Has to come before the step, so that the systems find the new transforms in this very frame.
    commands.Playback(world->GetStore());
    FrameLoop::Step(0.01);
  }

  SharedRef<EntityWorld> world;
  std::vector<Entity> entities = std::vector<Entity>(kCount);
  EntityCommands commands;
};

struct BareCrowd {
  void Frame() {
    for (int i = 0; i < kCount; ++i) {
      matrices[i] = LocalTransform{.Position = Vector3(i)}.ToMatrix();
      boxes[i] = Bounds().Transformed(matrices[i]);
    }
  }

  std::vector<Matrix4> matrices = std::vector<Matrix4>(kCount);
  std::vector<Bounds> boxes = std::vector<Bounds>(kCount);
};

const bench::Row kPlacing{
    "a frame that places 100,000 entities", "their bare matrices and bounds", 2.5, [] {
      // The crowds are built in the captures, when the pair is made, so a call runs nothing but a
      // frame.
      return bench::Pair{[crowd = std::make_shared<Crowd>()] { crowd->Frame(); },
                         [bare = std::make_shared<BareCrowd>()] { bare->Frame(); }};
    }};

const bench::Figure kAllocations{"10 frames that place 100,000 entities", "allocations", 0, [] {
                                   Crowd crowd;
                                   // With the frame in the constructor this makes four before the
                                   // count starts, which keeps the first growth of buffers out of
                                   // it.
                                   for (int i = 0; i < 3; ++i) crowd.Frame();
                                   const uint64_t before = bench::Allocations();
                                   for (int i = 0; i < 10; ++i) crowd.Frame();
                                   return static_cast<double>(bench::Allocations() - before);
                                 }};

}  // namespace
}  // namespace Scenix::Entities
