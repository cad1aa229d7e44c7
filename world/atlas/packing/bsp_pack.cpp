/*
 * Packs rectangles by splitting free nodes of a tree, and merges free siblings again on removal.
 * Nodes refer to each other by index and stay in _nodes until Dispose. Free nodes are also in the
 * bins, where TryInsert looks for a host, and _rectToLeaf leads Remove from a placed rectangle to
 * its leaf.
 */
#include "world/atlas/packing/bsp_pack.h"

namespace Vendar::DynamicAtlas {

using Bsp = NativeBspGuillotinePack;

void Bsp::Initialize(int w, int h, int quantization) {
  Dispose();
  SetArea(w, h, std::max(quantization, 1));
  AddNode({0, 0, w, h}, kNone, FREE);
}

void Bsp::Dispose() {
  *this = {};
}

uint64_t Bsp::KeyOf(const NativeIntRect& r) noexcept {
  const auto bits = [](int value) { return uint64_t{static_cast<uint16_t>(value)}; };
  // Each value gives its low 16 bits: x 1, y 2, w 3, h 4 make 0x0004000300020001. Larger values
  // can share a key, so Remove compares the whole rectangle too.
  return bits(r.x) | bits(r.y) << 16 | bits(r.w) << 32 | bits(r.h) << 48;
}

int Bsp::AddNode(const NativeIntRect& r, int parent, State state) {
  // An empty rest gets no node, and its parent's link stays kNone.
  if (AreaOf(r) == 0) return kNone;
  const auto id = static_cast<int>(_nodes.size());
  _nodes.push_back({.r = r, .parent = parent, .state = state});
  if (state == FREE) _heaps.Push(id, r);
  return id;
}

bool Bsp::TryInsert(int w, int h, NativeIntRect& placed) {
  placed = {};
  const std::optional<int> host = _heaps.TakeHost(w, h);
  if (!host) return false;
  const Cut cut(_nodes[*host].r, w, h);
  // The strip holds the placed rectangle and the second rest, so it must exist before them as
  // their parent.
  const int strip = AddNode(cut.strip, *host, INTERNAL);
  const int firstRest = AddNode(cut.firstRest, *host, FREE);
  const int leaf = AddNode(cut.placed, strip, FULL);
  const int secondRest = AddNode(cut.secondRest, strip, FREE);
  _nodes[*host].state = INTERNAL;
  _nodes[*host].left = strip;
  _nodes[*host].right = firstRest;
  _nodes[strip].left = leaf;
  _nodes[strip].right = secondRest;

  placed = cut.placed;
  _freeArea -= AreaOf(placed);
  _rectToLeaf[KeyOf(placed)] = leaf;
  return true;
}

void Bsp::Remove(const NativeIntRect& r) {
  const auto found = _rectToLeaf.find(KeyOf(r));
  // An unknown rectangle, or one already removed, changes nothing.
  if (found == _rectToLeaf.end() || _nodes[found->second].r != r) return;
  const int leaf = found->second;
  _rectToLeaf.erase(found);
  _freeArea += AreaOf(r);
  // Must precede MergeAbove, which merges only when both children are FREE.
  Free(leaf);
  MergeAbove(leaf);
}

void Bsp::Free(int id) {
  Node& node = _nodes[id];
  node.left = node.right = kNone;
  node.state = FREE;
  _heaps.Push(id, node.r);
}

// A node with one child is passed over and stays as it is, so what is above it stays split.
void Bsp::MergeAbove(int id) {
  for (int parent = _nodes[id].parent; parent != kNone; parent = _nodes[parent].parent) {
    const int left = _nodes[parent].left, right = _nodes[parent].right;
    if (right == kNone) continue;
    if (_nodes[left].state != FREE || _nodes[right].state != FREE) return;
    for (const int child : {left, right}) {
      // The children leave the bins before the parent enters, or the same area could be given out
      // twice.
      _heaps.Remove(child, _nodes[child].r);
      _nodes[child].state = MERGED;
    }
    Free(parent);
  }
}

void Bsp::CopyFreeRects(std::vector<NativeIntRect>& dst) const {
  dst.clear();
  for (const Node& node : _nodes) {
    if (node.state == FREE) dst.push_back(node.r);
  }
}

}  // namespace Vendar::DynamicAtlas
