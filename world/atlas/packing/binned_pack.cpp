/*
 * Packs rectangles by cutting them from free ones and keeps the free ones in a flat list. An id is
 * an index into _nodes, which only grows until Dispose, so ids stay valid while _freeIds and the
 * bins change. Successful inserts and removals end in KeepHouse, which now and then joins
 * neighbours and drops dead ids.
 */
#include "world/atlas/packing/binned_pack.h"

namespace Vendar::DynamicAtlas {

using Binned = NativeBinnedGuillotinePack;

namespace {
constexpr int kCompactEvery = 64;
constexpr int kFewestDead = 1024;
constexpr size_t kCompactSample = 2048;
constexpr float kDeadRatio = 0.35f;
}  // namespace

void Binned::Initialize(int w, int h, int quantization) {
  Dispose();
  SetArea(w, h, std::max(quantization, 1));
  AddFree({0, 0, w, h});
}

void Binned::Dispose() {
  *this = {};
}

void Binned::AddFree(const NativeIntRect& r) {
  // A cut can leave an empty rest, which is dropped here.
  if (r.w < 1 || r.h < 1) return;
  const auto id = static_cast<int>(_nodes.size());
  _nodes.push_back({r, true});
  _freeIds.push_back(id);
  _heaps.Push(id, r);
}

void Binned::Kill(int id) {
  _nodes[id].alive = false;
  _heaps.Remove(id, _nodes[id].r);
  ++_deadSinceCompact;
}

bool Binned::TryInsert(int w, int h, NativeIntRect& placed) {
  placed = {};
  const std::optional<int> host = _heaps.TakeHost(w, h);
  if (!host) return false;
  Kill(*host);
  const Cut cut(_nodes[*host].r, w, h);
  placed = cut.placed;
  _freeArea -= AreaOf(placed);
  AddFree(cut.firstRest);
  AddFree(cut.secondRest);
  KeepHouse();
  return true;
}

void Binned::Remove(const NativeIntRect& r) {
  CountAsFree(r);
  AddFree(r);
  KeepHouse();
}

void Binned::KeepHouse() {
  ++_opCounter;
  if (_opCounter % COALESCE_EVERY == 0) Coalesce(COALESCE_BUDGET);
  // 64 is a multiple of 16, so a compaction follows a joining pass and sees what that pass killed.
  if (_opCounter % kCompactEvery == 0) CompactIds();
}

// What it joins is looked at by the next pass.
void Binned::Coalesce(int budget) {
  const size_t count = _freeIds.size();
  for (; _ci < count; ++_ci, _cj = 0) {
    const int a = _freeIds[_ci];
    for (_cj = std::max(_ci + 1, _cj); _cj < count && _nodes[a].alive; ++_cj) {
      if (!_nodes[_freeIds[_cj]].alive) continue;
      // Stops before the pair is compared and leaves _ci and _cj on it. Only live pairs cost
      // budget: 45 rectangles make 990 pairs and fit into 1024, 46 make 1035 and don't, if none
      // are joined.
      if (budget-- == 0) return;
      Compare(a, _freeIds[_cj]);
    }
  }
  _ci = 0;
}

void Binned::Compare(int a, int b) {
  // Copies, because AddFree may move the nodes in memory.
  const NativeIntRect first = _nodes[a].r, second = _nodes[b].r;
  if (first.Contains(second)) return Kill(b);
  if (second.Contains(first)) return Kill(a);
  const bool isInOrder = Continues(first, second);
  if (!isInOrder && !Continues(second, first)) return;
  Kill(a);
  Kill(b);
  AddFree(isInOrder ? Joined(first, second) : Joined(second, first));
}

void Binned::CompactIds() {
  if (_freeIds.empty() || _deadSinceCompact < kFewestDead) return;
  const auto isDead = [this](int id) { return !_nodes[id].alive; };
  const auto sample = static_cast<std::ptrdiff_t>(std::min(kCompactSample, _freeIds.size()));
  const auto dead = std::count_if(_freeIds.begin(), _freeIds.begin() + sample, isDead);
  // With a full sample of 2048, 717 dead ids are enough (0.3501) and 716 are not (0.3496).
  if (static_cast<float>(dead) / static_cast<float>(sample) < kDeadRatio) return;
  std::erase_if(_freeIds, isDead);
  _deadSinceCompact = 0;
}

void Binned::CopyFreeRects(std::vector<NativeIntRect>& dst) const {
  dst.clear();
  for (const int id : _freeIds) {
    if (_nodes[id].alive) dst.push_back(_nodes[id].r);
  }
}

}  // namespace Vendar::DynamicAtlas
