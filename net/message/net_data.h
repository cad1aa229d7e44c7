#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "engine/object/method_shape.h"
#include "net/message/mem_pool.h"

namespace Druv::Base {

// One message between the client and a game server; an object is used for many. On the wire:
//
//   source u8, destination u8, module u16, action u32, then
//   to the server:    wSpType u16 and dwparam u32 if useNewPackage, the body
//   from the server:  sid u32 if the action is below MAX_ACTION_MODULE_MSG, the body
class NetData {
 public:
  static constexpr uint32_t MAX_ACTION_MODULE_MSG = 400;
  static constexpr int32_t ACTIONMSG_UID_LEN = 4;
  // Of the frames that carry messages over TCP (tcp_packer.h).
  static constexpr int32_t MESSAGE_LENFIELD_LEN = 2;
  static constexpr int32_t MAX_NET_PACKAGE_SIZE = 16384;
  static constexpr uint32_t FLAG_COMBIN = 1;
  static constexpr uint32_t COMBIN_SEND_PADDING = 0xBADDBADD;
  static constexpr int32_t COMBIN_SEND_PADDING_LEN = 4;

  static inline std::atomic<bool> useNewPackage = false;
  static int32_t MESSAGE_HEAD_LEN();  // of a message to the server

  // Afterwards Data holds the whole message.
  void BuildMessage(uint8_t srcEndPoint, uint8_t dstEndPoint, uint16_t keyModule,
                    uint32_t keyAction, std::string_view messageBuffer, uint16_t wSpType,
                    uint32_t dwparam);
  // Afterwards Data holds the body. Throws Error when the header isn't whole.
  void ParseData(const scenix::Bytes& data, int32_t len, int32_t offset,
                 const scenix::SharedRef<IMemPool>& pool);
  // Leaves all as it is: the pool belongs to the thread that parses.
  void Release(const scenix::SharedRef<IMemPool>& pool);

  std::span<const uint8_t> GetBytes() const;  // what is in use of Data

  // Writes the `count` low bytes of `v` at `destIndex` and moves that on.
  static const scenix::Bytes& Push(uint32_t v, int32_t count, scenix::InOut<int32_t> destIndex,
                                   scenix::InOut<scenix::Bytes> dest);
  static void WarnOfAction(const std::string& failure, uint16_t keyModule, uint32_t keyAction);

  // Which connection it came over.
  void SetClassID(uint32_t id) noexcept;
  uint32_t GetClassID() const noexcept;

  uint8_t m_srcEndPoint = 0;
  uint8_t m_dstEndPoint = 0;
  uint16_t m_keyModule = 0;
  uint32_t m_keyAction = 0;
  uint32_t m_sid = 0;
  NodePtr<ByteData> Data;

 private:
  uint32_t m_nClassID = 0;
};

// A record of a received message, for scripts.
struct SocketMessageReceived {
  SocketMessageReceived(uint16_t packetId, scenix::Bytes data, uint16_t dataSize)
      : PacketID(packetId), Message(std::move(data)), Length(dataSize) {}

  uint16_t PacketID;
  scenix::Bytes Message;
  uint16_t Length;
};

}  // namespace Druv::Base
