#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "net/message/byte_data.h"

namespace Druv::Base {

class IMemPool {
 public:
  virtual ~IMemPool() = default;

  virtual void Create() = 0;  // before its use, and again after Release
  virtual void Release() = 0;
  virtual NodePtr<ByteData> Aloc(int32_t nSize) = 0;  // of at least that size, with nothing in use
  virtual void Recycle(NodePtr<ByteData> node) = 0;
  virtual void SetMaxQueueSize(int32_t nSize) = 0;  // spare buffers kept of each size
};

// Keeps spare buffers whose sizes are powers of two; larger ones are made to measure and not kept.
// One thread may take buffers while another gives them back.
class MemPool : public IMemPool {
 public:
  static constexpr int32_t MIN_SIZE = 8;
  static constexpr int32_t MAX_SIZE = 1024;

  void Create() override;
  void Release() override;
  NodePtr<ByteData> Aloc(int32_t nSize) override;
  void Recycle(NodePtr<ByteData> node) override;
  void SetMaxQueueSize(int32_t nSize) override;

  // The first kept size that is greater; 0 when there is none.
  int32_t GetBoundSize(int32_t nSize) const;

 private:
  using Spares =
      std::array<NodeQueue<ByteData>, std::countr_zero(unsigned{MAX_SIZE / MIN_SIZE}) + 1>;
  NodeQueue<ByteData>* SparesOf(size_t size) const;  // null for a size that isn't kept

  std::unique_ptr<Spares> m_dicMemPool;
  int32_t m_nQueueMaxSize = 30;
};

// Carries buffers from a producer thread to a consumer thread and back into the producer's pool.
class ThreadDataSwap {
 public:
  // While neither thread uses it.
  bool Create();
  void Release();

  // Of the producer.
  NodePtr<ByteData> Aloc(int32_t nSize);
  void Push(NodePtr<ByteData> node);
  void Update();  // takes what the consumer gave back

  // Of the consumer.
  NodePtr<ByteData> Pop();  // null when nothing waits
  void Recycle(NodePtr<ByteData> node);

  int32_t DataCount() const;  // of either

 private:
  MemPool m_oMemPool;
  NodeQueue<ByteData> m_oDataQueue;
  NodeQueue<ByteData> m_oRecycleQueue;
};

}  // namespace Druv::Base
