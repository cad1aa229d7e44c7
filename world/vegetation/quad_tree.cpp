/*
 * Turns the plants of a map into entities, sorted into quad trees, and finds which nodes a view
 * shows. The constructor adds the levels from the highest down to 0, and Builder copies each
 * node's plants from a prototype that is moved to the node's own section first. Afterwards each
 * node's reach is widened by those of its children. Cull goes down from the roots, updates isShown
 * and lists the nodes that changed; hiding or showing their chunks is left to its caller.
 */
#include "world/vegetation/quad_tree.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/entity/components.h"

namespace Scenix::Entities {

using scenix::Bounds;
using scenix::Entity;
using scenix::Vector3;

namespace {

constexpr int kMostLevels = 8;
constexpr int kFirstSection =
    1;  // all other entities are in 0, and would be hidden with the plants
// Level n begins at section 1 + n * 100'000, so the levels stay apart while none has more cells
// than that, which allows a side of 316.
constexpr int kSectionsOfLevel = 100'000;
constexpr float kAddExpand = 16;  // a node is shown this near to the view, and kept twice as far
constexpr float kRemoveShrink = 32;

// Of the square that the chunks of a level make up.
int ChunksOnSide(const Vegetation::LODData& level) {
  // Rounded up, so 10 chunks make a square of 4 by 4 with its last 6 places empty.
  return static_cast<int>(std::ceil(std::sqrt(level.m_chunkDataLst.size())));
}

// The first box is taken as it is; growing from a default box would draw the origin in.
void Include(std::optional<Bounds>& bounds, const Bounds& more) {
  if (bounds)
    bounds->Include(more);
  else
    bounds = more;
}

}  // namespace

struct QuadTree::Builder {
  QuadTree& tree;
  scenix::EntityStore& store;
  const Vegetation::InstanceData& data;
  scenix::Quaternion rotation;
  Entity prototype = {};

  void MakePrototype() {
    prototype = store.Create(scenix::DrawnArchetype() |
                             scenix::ArchetypeOf<scenix::Prefab, scenix::LocalTransform,
                                                 scenix::MaterialFloat4, scenix::DepthSorted>());
    using Lists = scenix::RenderMeshArray::Lists;
    store.Set(prototype, scenix::RenderMeshArray{
                             std::make_shared<Lists>(Lists{data.m_matLst, data.m_meshLst})});
    // The first mesh's bounds serve for all plants, whichever mesh they use.
    if (!data.m_meshLst.empty() && data.m_meshLst[0]) {
      store.Set(prototype, scenix::RenderBounds{data.m_meshLst[0]->bounds});
    }
  }

  // Each level has twice the cells on a side of the one above, even where some then lie beside the
  // map: so every node has four children, and they stand together.
  void AddLevel(int level, int side) {
    const int first = static_cast<int>(tree.Nodes.size());
    tree.Nodes.resize(first + side * side);
    for (int cell = 0; cell < side * side; ++cell) {
      const int x = cell % side;
      // On an even side the cells are stored in blocks of 2 by 2, one for each parent. With a side
      // of 4, x = 3 and y = 2 lie in block 3 and get place 13, among the children 12 to 15 of the
      // parent at x = 1, y = 1. Only the top level can have an odd side, and it has no parents.
      const int y = cell / side;
      const int place =
          side % 2 == 0 ? 4 * (y / 2 * (side / 2) + x / 2) + 2 * (y % 2) + x % 2 : cell;
      QuadNode& node = tree.Nodes[first + place];
      node.LodIndex = level;
      // The next level follows directly after this one, and its blocks are ordered by the parent's
      // cell, not by its place.
      if (level > 0) node.FirstChild = first + side * side + 4 * cell;
      store.SetSection(prototype, kFirstSection + level * kSectionsOfLevel + cell);
      AddPlants(node, x, y);
    }
  }

  void AddPlants(QuadNode& node, int x, int y) {
    const Vegetation::LODData& level = data.m_lodDataLst[node.LodIndex];
    const int chunksOnSide = ChunksOnSide(level);
    // A node covers 2^LodIndex chunks on a side: on level 2, x = 1 takes columns 4 to 7, as far as
    // the square has them.
    const int size = 1 << node.LodIndex;
    for (int row = y * size; row < std::min((y + 1) * size, chunksOnSide); ++row) {
      for (int column = x * size; column < std::min((x + 1) * size, chunksOnSide); ++column) {
        // The list runs along the rows first: with 4 chunks on a side, row 1 of column 2 is chunk
        // 9.
        const size_t chunk = row + chunksOnSide * column;
        if (chunk >= level.m_chunkDataLst.size()) continue;
        for (const auto& item : level.m_chunkDataLst[chunk].m_itemDataLst) AddPlant(node, item);
      }
    }
    // No chunk means no plant was added, and reach is then empty and mustn't be read.
    if (node.chunk == nullptr) return;
    // Copied now, while reach holds just this node's own plants; the constructor widens reach
    // later.
    node.box = *node.reach;
    node.chunk->drawing.isHidden = true;
    node.chunk->drawing.simpleLod = node.LodIndex;
  }

  void AddPlant(QuadNode& node, const Vegetation::ItemData& item) {
    const Entity plant = tree.entities.emplace_back(store.Instantiate(prototype));
    store.Set(plant, scenix::LocalTransform{item.Position(), 1, rotation});
    store.Set(plant, scenix::MaterialMeshInfo{item.m_matIndex, item.m_meshIndex});
    store.Set(plant, scenix::MaterialFloat4{{item.m_size, 1}});
    node.chunk = store.FindChunk(plant);
    Include(node.reach, {item.Position()});
  }
};

QuadTree::QuadTree(scenix::EntityStore& store, const Vegetation::InstanceData& data,
                   const scenix::Quaternion& rotation) {
  // Levels past the eighth are left out. Without levels top is -1, neither loop runs, and the tree
  // has no roots.
  const int top = std::min(static_cast<int>(data.m_lodDataLst.size()), kMostLevels) - 1;
  int side = 0;
  for (int level = 0; level <= top; ++level) {
    // A root covers 2^top chunks on a side, rounded up here: 10 chunks with top = 2 need (10 + 3)
    // >> 2 = 3 roots on a side, so RootCount is 9 and the levels below have sides of 6 and 12.
    side = std::max(side, (ChunksOnSide(data.m_lodDataLst[level]) + (1 << top) - 1) >> top);
  }
  RootCount = side * side;

  Builder builder{*this, store, data, rotation};
  builder.MakePrototype();
  for (int level = top; level >= 0; --level, side *= 2) builder.AddLevel(level, side);
  store.Destroy(builder.prototype);

  // Backwards, because children stand after their parents: each child's reach is final before its
  // parent takes it in.
  for (auto node = Nodes.rbegin(); node != Nodes.rend(); ++node) {
    if (node->FirstChild < 0) continue;
    for (const QuadNode& child : std::span(Nodes).subspan(node->FirstChild, 4)) {
      if (child.reach) Include(node->reach, *child.reach);
    }
  }
}

struct QuadTree::Culling {
  std::vector<QuadNode>& nodes;
  const ::Entities::SidePlanes& view;
  int level;
  std::vector<int>& changed;

  bool Sees(const Bounds& box, float margin = 0) const noexcept {
    return view.SeesBox(box.center, box.extents + margin);
  }

  void Visit(int index) const {
    QuadNode& node = nodes[index];
    const bool isWanted = node.isShown ? Sees(node.box, kRemoveShrink)
                                       : node.LodIndex == level && Sees(node.box, kAddExpand);
    const bool isShown = Sees(node.box) && isWanted;
    // Listed only when the state flips, so a node that stays as it was costs the caller nothing.
    if (std::exchange(node.isShown, isShown) != isShown) changed.push_back(index);
    // A sparser level's plants may leave out a part of the square that a denser one's fill.
    if (node.LodIndex == level || node.FirstChild < 0 || !node.reach || !Sees(*node.reach)) return;
    for (int child = 0; child < 4; ++child) Visit(node.FirstChild + child);
  }
};

void QuadTree::Cull(const ::Entities::SidePlanes& view, int level,
                    std::vector<int>& changed) noexcept {
  // The top level was added first, so the roots are the first RootCount nodes.
  for (int root = 0; root < RootCount; ++root) Culling{Nodes, view, level, changed}.Visit(root);
}

}  // namespace Scenix::Entities
