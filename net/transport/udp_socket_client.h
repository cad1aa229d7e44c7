#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>

#include "core/runtime/switch_queue.h"
#include "core/runtime/worker_thread.h"
#include "engine/web/kcp.h"
#include "engine/web/udp_socket.h"
#include "net/message/tcp_packer.h"
#include "net/transport/socket_client.h"

namespace Druv::Base {

// Reaches a game server over UDP. Datagrams of four bytes open the conversation, keep it alive and
// end it; longer ones are KCP, which carries the messages. All protocol work and all reports happen
// in Update; the two threads only move datagrams. The bridge doesn't use it: scripts make one
// themselves.
class UDPSocketClient final : public ISocketClient {
 public:
  // Milliseconds.
  static constexpr uint32_t CONNECT_TIMEOUT = 5000;
  static constexpr uint32_t RESEND_CONNECT = 500;
  static constexpr uint32_t RECEIVE_TIMEOUT = 10000;
  static constexpr uint32_t RESEND_HEART = 1000;
  // Silence must also last so many updates: a paused game hasn't listened.
  static constexpr uint32_t RECEIVE_FRAME_OUT = 300;

  ~UDPSocketClient() override;

  void CreateConnection(const std::string& serverAddress, int32_t port) override;
  void Send(NodePtr<NetData> node) override;  // throws Error
  // One message. Ignored while the conversation isn't open.
  void Send(const scenix::Bytes& data, int32_t nSize);
  void Disconnect() override;
  void Close() override;
  bool CanClose() override;
  // Throws Error for a bad answer to the handshake, which goes on all the same.
  void Update() override;

  static uint32_t iclock();  // the low bits of the milliseconds since 1970
  static std::string dump_bytes(const scenix::Bytes& buf, int32_t size);

 private:
  static const bool kSteps;

  void update(uint32_t current);
  void UpdateHandshake(uint32_t current);
  void UpdateConversation(uint32_t current);
  void process_connect_packet();
  void process_recv_queue(uint32_t current);
  bool HasDatagram();
  void DeliverMessages();
  void init_kcp(uint32_t conv);
  void reset_state();
  void NoteReceipt(uint32_t current);
  void PushSend(std::span<const uint8_t> datagram);
  void Fail(SOCKET_ERROR reason);
  void Abort() noexcept;
  void EndThreads() noexcept;

  void ThreadReceive();
  void OnData(scenix::Bytes datagram);
  void ThreadSend();
  void Write(std::span<const uint8_t> datagram);

  std::optional<scenix::UdpSocket> mUdpClient;
  std::optional<scenix::Kcp> mKcp;
  std::atomic<bool> mInConnectStage = false;
  std::atomic<bool> mConnectSucceed = false;
  uint32_t mConnectStartTime = 0;
  uint32_t mLastSendTime = 0;  // of a handshake or heartbeat
  uint32_t mLastReceiveTime = 0;
  uint32_t mCurFrame = 0;
  uint32_t mLasRecieveFrame = 0;
  bool mNeedUpdateFlag = false;
  uint32_t mNextUpdateTime = 0;
  scenix::Bytes recievebuffer = scenix::Bytes(16384);  // the largest message
  SwitchQueue<scenix::Bytes> mRecvQueue{128};
  std::atomic<int32_t> arrivals_ = 0;  // in that queue since its last switch
  ThreadDataSwap m_oSendDataSwap;

  std::mutex mutex_;  // guards these two
  std::deque<NodePtr<ByteData>> m_QueueToSend;
  bool m_Abort = false;
  std::condition_variable queued_;

  std::atomic<bool> m_bRunSend = false;
  WorkerThread m_ThreadSend;
  WorkerThread receiving_;
};

// Datagrams need no frames: it does nothing.
class UDPPacker final : public IPacker {
 public:
  scenix::SharedRef<NodeQueue<ByteData>> RecvQueue() const override;
  int32_t Pack(const scenix::Bytes&, int32_t, int32_t, scenix::InOut<scenix::Bytes>,
               int32_t) const override;
  int32_t Unpack(const scenix::Bytes&, int32_t, const scenix::SharedRef<IMemPool>&) override;
};

// Names for the scripts' own use.
enum class cliEvent : int32_t { Connected, ConnectFailed, Disconnect, RcvMsg };

}  // namespace Druv::Base
