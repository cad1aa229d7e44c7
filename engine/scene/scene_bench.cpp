/*
 * Measures two costs of a scene: the time of a frame with many updating components against direct
 * virtual calls on the same components, and the heap memory that each scene object takes.
 */
#include <memory>

#include <malloc.h>

#include "benchmark/compare.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

class Counter : public Component {
 public:
  void Update() override { ++count; }
  int count = 0;
};
const auto kCounter = Register<Counter, Component>();

const bench::Row kFrame{"a frame of 10,000 components with Update", "their bare virtual calls", 1.5,
                        [] {
                          FrameLoop::Reset();
                          auto components = std::make_shared<std::vector<Component*>>();
                          for (int i = 0; i < 10000; ++i) {
                            const auto object = SceneObject::Create("unit");
                            components->push_back(object->AddComponent<Counter>().Get());
                          }
                          // One frame ahead of the timing, so that the single work of taking in
                          // 10,000 new components stays out of the measurement.
                          FrameLoop::Step(0.01);
                          // The second function shares ownership of the list, which has to outlive
                          // this setup; the first needs no list, as the frame loop reaches the
                          // components itself.
                          return bench::Pair{[] { FrameLoop::Step(0.01); },
                                             [components] {
                                               for (Component* c : *components) c->Update();
                                             }};
                        }};

// What the allocator has handed out, with its own overhead for each piece.
size_t Allocated() {
  const auto memory = mallinfo2();
  // Large pieces that malloc maps on their own are missing from uordblks, so hblkhd is added.
  return memory.uordblks + memory.hblkhd;
}

const bench::Figure kMemory{"each of 100,000 scene objects with transform", "bytes", 320, [] {
                              constexpr int kCount = 100000;
                              FrameLoop::Reset();
                              const size_t before = Allocated();
                              for (int i = 0; i < kCount; ++i) SceneObject::Create("unit");
                              // Taken while the objects still exist, before the second reset.
                              const auto bytes = static_cast<double>(Allocated() - before);
                              FrameLoop::Reset();
                              return bytes / kCount;
                            }};

}  // namespace
}  // namespace scenix
