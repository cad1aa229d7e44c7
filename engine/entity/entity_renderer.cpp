/*
 * Picks draws in two stages: Collect rejects whole chunks by archetype, drawing state, level and
 * frustum, then CollectChunk tests the rows of the rest and appends a Draw for each that passes.
 * Shader values go into blocks from TakeBlock, a pool walked in a circle that reuses a block once
 * nothing outside holds it.
 */
#include "engine/entity/entity_renderer.h"

#include "engine/draw/camera.h"
#include "engine/entity/components.h"
#include "engine/scene/transform.h"

namespace scenix {

namespace {

template <class T>
Ref<T> ItemOf(const std::vector<Ref<T>>& list, int index) {
  // A negative index turns into a huge size_t, so it too gives null.
  return static_cast<size_t>(index) < list.size() ? list[static_cast<size_t>(index)] : nullptr;
}

}  // namespace

struct EntityRenderer::View {
  const Camera& camera;
  Frustum frustum;
  Vector3 position;
};

void EntityRenderer::Collect(const EntityStore& store, const Camera& camera,
                             std::vector<Draw>& draws) {
  const View view{camera, camera.GetFrustum(), camera.GetTransform()->GetPosition()};
  const Archetype drawn = DrawnArchetype();
  // Stays true only if no chunk has the needed components; chunks that are hidden or out of view
  // still keep the blocks.
  bool hasNone = true;
  store.ForEachChunk<>([&](const EntityChunk& chunk) {
    if ((chunk.GetArchetype() & drawn) != drawn) return;
    hasNone = false;
    const EntityChunk::Drawing& drawing = chunk.drawing;
    // A chunk without a simpleLod falls back on the renderer's own level, so it passes at any.
    if (drawing.isPrepared && !drawing.isHidden &&
        drawing.simpleLod.value_or(simpleLod) == simpleLod &&
        view.frustum.Intersects(drawing.worldBounds)) {
      CollectChunk(chunk, view, draws);
    }
  });
  if (!hasNone) return;
  blocks_.clear();  // what a map took goes with it
  nextBlock_ = 0;
}

void EntityRenderer::CollectChunk(const EntityChunk& chunk, const View& view,
                                  std::vector<Draw>& draws) {
  const auto bounds = chunk.Read<WorldRenderBounds>();
  const auto filters = chunk.Read<RenderFilterSettings>();
  const auto arrays = chunk.Read<RenderMeshArray>();
  const auto choices = chunk.Read<MaterialMeshInfo>();
  const auto matrices = chunk.Read<LocalToWorld>();
  const auto shadows =
      chunk.Has<PlanarShadow>() ? chunk.Read<PlanarShadow>() : std::span<const PlanarShadow>();
  const bool isDepthSorted = chunk.Has<DepthSorted>();
  const bool hasShaderValues = (chunk.GetArchetype() & ComponentTypes::ForShaders()) != 0;

  for (size_t row = 0; row < chunk.Size(); ++row) {
    const Bounds& box = bounds[row].Value;
    if (!view.camera.SeesLayer(filters[row].Layer) || !arrays[row].lists) continue;
    if (!chunk.drawing.simpleLod && !view.frustum.Intersects(box)) continue;
    if (!shadows.empty() && shadows[row].isEnabled &&
        glm::distance(box.center, view.position) > planarShadowDistance) {
      continue;
    }
    Draw draw{.mesh = ItemOf(arrays[row].lists->meshes, choices[row].Mesh),
              .material = ItemOf(arrays[row].lists->materials, choices[row].Material),
              .toWorld = matrices[row].Value,
              .subMesh = choices[row].SubMesh,
              .layer = filters[row].Layer,
              .sortingOrder = filters[row].SortingOrder};
    // Comes before TakeBlock, so a row that isn't drawn uses up no block.
    if (!draw.mesh || !draw.material) continue;
    if (isDepthSorted) draw.sortedAt = box.center;
    if (hasShaderValues) {
      auto block = TakeBlock();
      chunk.WriteShaderValues(*block, row);
      draw.properties = std::move(block);
    }
    draws.push_back(std::move(draw));
  }
}

// Those that were handed out last are in use, so most often the next one is free. Some are kept for
// longer, by the last picture of a camera that has ended.
SharedRef<PropertyBlock> EntityRenderer::TakeBlock() {
  // At most one trip around the pool. A count of 1 is the pool's own reference; Clear then drops
  // the values of the block's earlier draw.
  for (size_t passed = 0; passed < blocks_.size(); ++passed) {
    if (nextBlock_ == blocks_.size()) nextBlock_ = 0;
    const SharedRef<PropertyBlock>& block = blocks_[nextBlock_++];
    if (block.use_count() > 1) continue;
    block->Clear();
    return block;
  }
  // All are in use: as many again go in before the next one.
  const size_t added = std::max<size_t>(blocks_.size(), 16);
  // Inserted at nextBlock_, so the new ones are handed out before the busy ones after it: with 16
  // blocks in use and nextBlock_ 5, new ones fill 5 to 20 and the old block 5 moves to 21.
  const auto first = blocks_.insert(blocks_.begin() + nextBlock_, added, nullptr);
  std::generate_n(first, added, [] { return std::make_shared<PropertyBlock>(); });
  return blocks_[nextBlock_++];
}

}  // namespace scenix
