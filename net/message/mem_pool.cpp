/*
 * Hands out byte buffers, keeps returned ones for reuse, and passes them between two threads.
 * MemPool has a queue of spares for each power of two from 8 to 1024: Aloc takes from it and
 * Recycle refills it. In ThreadDataSwap, a buffer goes from the producer's Aloc and Push to the
 * consumer's Pop and Recycle, then waits in a second queue until the producer's Update. Create has
 * to come before Aloc.
 */
#include "net/message/mem_pool.h"

#include <algorithm>

#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace Druv::Base {

void MemPool::Create() {
  m_dicMemPool = std::make_unique<Spares>();
  for (auto& spares : *m_dicMemPool) spares.Create();
}

void MemPool::Release() {
  m_dicMemPool = nullptr;
}

// The 1 added makes the result strictly greater: 7 gives 8, but 8 gives 16. Negative sizes and 0
// give 8. Returning early for 1024 and above also keeps the addition from overflowing.
int32_t MemPool::GetBoundSize(int32_t nSize) const {
  if (nSize >= MAX_SIZE) return 0;
  return static_cast<int32_t>(std::bit_ceil(static_cast<uint32_t>(std::max(nSize + 1, MIN_SIZE))));
}

NodeQueue<ByteData>* MemPool::SparesOf(size_t size) const {
  if (!m_dicMemPool) throw scenix::Error("a MemPool is used before its Create");
  // The 0 that GetBoundSize returns for large sizes ends here as null.
  if (size < MIN_SIZE || size > MAX_SIZE || !std::has_single_bit(size)) return nullptr;
  // 8 is at index 0, 16 at 1, and 1024 at 7, since 1024 / 8 = 128 has seven trailing zero bits.
  return &(*m_dicMemPool)[std::countr_zero(size / MIN_SIZE)];
}

NodePtr<ByteData> MemPool::Aloc(int32_t nSize) {
  const int32_t bound = GetBoundSize(nSize);
  if (NodeQueue<ByteData>* spares = SparesOf(bound)) {
    if (NodePtr<ByteData> node = spares->Pop()) {
      // Only the length is reset; the bytes of the last use are still there.
      node->item->nLen = 0;
      return node;
    }
  }
  NodePtr<ByteData> node = MakeNode<ByteData>();
  // A request for exactly 1024 skips the spares, but its new buffer has a kept size and so can be
  // recycled.
  node->item->data.resize(scenix::CheckedCount(bound > 0 ? bound : nSize, "bytes of a message",
                                               scenix::kMostBytesAtOnce));
  return node;
}

void MemPool::Recycle(NodePtr<ByteData> node) {
  // The capacity decides, not nLen. A node that isn't queued is freed when this returns.
  NodeQueue<ByteData>* spares = node ? SparesOf(node->item->data.size()) : nullptr;
  if (spares != nullptr && spares->Size() < m_nQueueMaxSize) spares->Push(std::move(node));
}

// Lowering the limit frees no spares; it only stops further ones from being added.
void MemPool::SetMaxQueueSize(int32_t nSize) {
  m_nQueueMaxSize = nSize;
}

bool ThreadDataSwap::Create() {
  m_oMemPool.Create();
  return m_oDataQueue.Create() && m_oRecycleQueue.Create();
}

void ThreadDataSwap::Release() {
  m_oMemPool.Release();
  m_oDataQueue.Release();
  m_oRecycleQueue.Release();
}

NodePtr<ByteData> ThreadDataSwap::Aloc(int32_t nSize) {
  return m_oMemPool.Aloc(nSize);
}

void ThreadDataSwap::Push(NodePtr<ByteData> node) {
  if (node) m_oDataQueue.Push(std::move(node));
}

// Aloc doesn't do this itself: without regular calls, returned buffers pile up and new ones are
// made.
void ThreadDataSwap::Update() {
  while (auto node = m_oRecycleQueue.Pop()) m_oMemPool.Recycle(std::move(node));
}

NodePtr<ByteData> ThreadDataSwap::Pop() {
  return m_oDataQueue.Pop();
}

void ThreadDataSwap::Recycle(NodePtr<ByteData> node) {
  if (node) m_oRecycleQueue.Push(std::move(node));
}

int32_t ThreadDataSwap::DataCount() const {
  return m_oDataQueue.Size();
}

namespace {
const auto kAnyPool = scenix::Register<IMemPool>()
                          .Method<&IMemPool::Create>()
                          .Method<&IMemPool::Release>()
                          .Method<&IMemPool::Aloc>()
                          .Method<&IMemPool::Recycle>()
                          .Method<&IMemPool::SetMaxQueueSize>();
const auto kPool = scenix::Register<MemPool, IMemPool>()
                       .Constant<&MemPool::MIN_SIZE>()
                       .Constant<&MemPool::MAX_SIZE>()
                       .Method<&MemPool::GetBoundSize>();
const auto kSwap = scenix::Register<ThreadDataSwap>()
                       .Method<&ThreadDataSwap::Create>()
                       .Method<&ThreadDataSwap::Release>()
                       .Method<&ThreadDataSwap::Aloc>()
                       .Method<&ThreadDataSwap::Push>()
                       .Method<&ThreadDataSwap::Update>()
                       .Method<&ThreadDataSwap::Pop>()
                       .Method<&ThreadDataSwap::Recycle>()
                       .Method<&ThreadDataSwap::DataCount>();
}  // namespace

}  // namespace Druv::Base
