/*
 * Sets a steady frame of the UI against the bare cost of computing and storing one matrix for each
 * image. The setup builds the tree and runs one frame before it returns the two closures, so the
 * first building of the meshes is part of neither.
 */
#include <memory>

#include "benchmark/compare.h"
#include "engine/draw/drawing.h"
#include "engine/frame/frame_loop.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/graphics/mask.h"

namespace scenix {
namespace {

Ref<SceneObject> AddBelow(const Ref<SceneObject>& parent) {
  const auto object = SceneObject::Create("element");
  object->GetTransform()->SetParent(parent->GetTransform(), false);
  return object;
}

const bench::Row kFrame{
    "a frame of 1,000 images, six deep in a mask", "a draw of each with its matrix", 1, [] {
      FrameLoop::Reset();
      Ref<SceneObject> list = SceneObject::Create("canvas");
      list->AddComponent<UICanvas>();
      // Four plain levels, then the row and the image, put each image six below the canvas.
      for (int depth = 0; depth < 4; ++depth) list = AddBelow(list);
      list->AddComponent<UIMask>();
      auto places = std::make_shared<std::vector<Ref<Transform>>>();
      for (int row = 0; row < 100; ++row) {
        const Ref<SceneObject> parent = AddBelow(list);
        for (int i = 0; i < 10; ++i) {
          places->push_back(AddBelow(parent)->AddComponent<UIImage>()->GetTransform());
        }
      }
      FrameLoop::Step(0.01);
      auto draws = std::make_shared<std::vector<Draw>>();
      return bench::Pair{[] { FrameLoop::Step(0.01); },
                         [places, draws] {
                           // Clearing keeps the capacity, so after its first run this side appends
                           // without allocating.
                           draws->clear();
                           for (const Ref<Transform>& place : *places) {
                             draws->push_back({.toWorld = place->GetLocalToWorld()});
                           }
                         }};
    }};

}  // namespace
}  // namespace scenix
