#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "net/message/net_data.h"

namespace Druv::Base {

// Puts messages into frames and takes them out. Pack: any thread; the rest belongs to one.
class IPacker {
 public:
  virtual ~IPacker() = default;

  virtual scenix::SharedRef<NodeQueue<ByteData>> RecvQueue() const = 0;  // the whole messages
  // Writes one frame and gives its size; 0 when `outData` is too small.
  virtual int32_t Pack(const scenix::Bytes& inData, int32_t inOffset, int32_t inLen,
                       scenix::InOut<scenix::Bytes> outData, int32_t outOffset) const = 0;
  // Takes received bytes, split anywhere, and tells how many messages wait. Throws Error for what
  // can't be decoded; the stream is of no use after that.
  virtual int32_t Unpack(const scenix::Bytes& inData, int32_t inLen,
                         const scenix::SharedRef<IMemPool>& pool) = 0;
};

// A frame is a u16, whose low 15 bits are the size of the payload that follows; the high bit says
// that the server has compressed it with LZO1X. A frame whose plain payload is a full piece is
// continued by the next one. The two kinds differ in how a message ends that fills its last frame.
class FramePacker : public IPacker {
 public:
  static constexpr int32_t kBufferSize = NetData::MAX_NET_PACKAGE_SIZE + 1024;  // holds any frame
  static constexpr int32_t kLargestMessage = 64 << 20;  // that is taken from a server

  scenix::SharedRef<NodeQueue<ByteData>> RecvQueue() const override;
  int32_t Pack(const scenix::Bytes& inData, int32_t inOffset, int32_t inLen,
               scenix::InOut<scenix::Bytes> outData, int32_t outOffset) const override;
  int32_t Unpack(const scenix::Bytes& inData, int32_t inLen,
                 const scenix::SharedRef<IMemPool>& pool) override;
  // Gives the buffers back and forgets all that was received.
  void Release(const scenix::SharedRef<IMemPool>& pool);

  // Gives the payloads of the frames that carry a message, in their order. Any thread.
  using Payloads = std::function<void(const scenix::Bytes& data, int32_t offset, int32_t size)>;
  void Cut(const scenix::Bytes& data, int32_t size, const Payloads& send) const;

  void SetClassID(uint32_t id) noexcept;
  uint32_t GetClassID() const noexcept;

 protected:
  explicit FramePacker(int32_t pieceSize);

 private:
  // Sends a last piece that is a full one.
  virtual void SendFullEnd(const scenix::Bytes& data, int32_t offset,
                           const Payloads& send) const = 0;
  // How many bytes at the end of a complete message are only the mark of its end.
  virtual int32_t EndMarkSize(int32_t messageSize, std::span<const uint8_t> lastPiece,
                              std::span<const uint8_t> asSent) const = 0;

  void TakeFrame(std::span<const uint8_t> payload, bool isCompressed, IMemPool& pool);
  bool UnpackLZO(std::span<const uint8_t> payload);

  const int32_t pieceSize_;
  const scenix::SharedRef<NodeQueue<ByteData>> received_;
  NodePtr<ByteData> m_recvBuff;     // bytes that aren't a whole frame yet
  NodePtr<ByteData> m_packageBuff;  // the message so far
  NodePtr<ByteData> m_decodeBuff;
  uint32_t m_nClassID = 0;
};

// Pieces of 16383 bytes. A full last one is followed by a frame that holds COMBIN_SEND_PADDING.
class TcpPacker final : public FramePacker {
 public:
  TcpPacker();

 private:
  void SendFullEnd(const scenix::Bytes& data, int32_t offset, const Payloads& send) const override;
  int32_t EndMarkSize(int32_t messageSize, std::span<const uint8_t> lastPiece,
                      std::span<const uint8_t> asSent) const override;
};

// Pieces of 16382 bytes. A full last one gets one byte more.
class TcpPackerNew final : public FramePacker {
 public:
  TcpPackerNew();

 private:
  void SendFullEnd(const scenix::Bytes& data, int32_t offset, const Payloads& send) const override;
  int32_t EndMarkSize(int32_t messageSize, std::span<const uint8_t> lastPiece,
                      std::span<const uint8_t> asSent) const override;
};

}  // namespace Druv::Base
