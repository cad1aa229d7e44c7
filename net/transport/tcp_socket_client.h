#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "core/runtime/worker_thread.h"
#include "engine/web/tcp_socket.h"
#include "net/message/tcp_packer.h"
#include "net/transport/socket_client.h"

namespace Druv::Base {

// What the two TCP clients share. One thread connects, reports that and then receives, so no report
// overtakes OnConnect; another one sends. After Disconnect a connected client reports OnClose.
class TcpClient : public ISocketClient {
 public:
  ~TcpClient() override;

  // Blocks for the look-up of the name. An earlier connection ends without a report.
  void CreateConnection(const std::string& serverAddress, int32_t port) override;
  void Send(NodePtr<NetData> node) override;
  void Disconnect() override;
  void Close() override;
  bool CanClose() override;
  void Update() override;

 protected:
  struct Kind {
    double connectTimeout;  // seconds
    const char* connectingLine;
    const char* connectedLine;
    const char* disconnectingLine;
  };
  TcpClient(const Kind& kind, std::unique_ptr<FramePacker> packer);

 private:
  static const bool kSteps;

  // All that the threads use of one connection. It ends after them, so its descriptor's number
  // can't pass to another socket while they work.
  struct Connection {
    scenix::SharedRef<ISocketSink> sink;
    uint32_t id = 0;
    scenix::TcpSocket socket;
    scenix::WakeUp stop;
    std::atomic<bool> isOpen = false;
    std::atomic<bool> isReplaced = false;
  };

  // Runs `work`, and aborts the connection when the thread is told to stop.
  WorkerThread StartThread(std::function<void()> work, std::atomic<bool>& isRunning);
  void Abort() noexcept;
  void EndThreads() noexcept;
  void TimeOut();

  // On the receiving thread.
  void Connect(const std::vector<scenix::SocketAddress>& addresses, uint16_t port);
  bool Connected(const std::string& failure);
  void ThreadReceive();
  void ReceiveToEnd(const scenix::SharedRef<IMemPool>& pool, int64_t& reads);
  void ReportError(SOCKET_ERROR reason);

  // On the sending thread.
  void ThreadSend();
  NodePtr<NetData> WaitForMessage();
  void _ThreadSend(const scenix::SharedRef<NetData>& message);
  void Write(std::span<const uint8_t> frame);

  const Kind kind_;
  const std::unique_ptr<FramePacker> m_packer;
  std::unique_ptr<Connection> m_Connection;
  scenix::Bytes m_sendBuffer;
  double m_fConnectStartTime = 0;
  std::atomic<State> m_connectionState = STATE_IDLE;
  std::atomic<bool> m_Abort = false;
  std::atomic<bool> m_bRunReceive = false;
  std::atomic<bool> m_bRunSend = false;

  std::mutex mutex_;  // guards the queue, and the start of the threads against Abort
  std::condition_variable queued_;
  std::deque<NodePtr<NetData>> m_QueueToSend;

  WorkerThread m_ThreadReceive;
  WorkerThread m_ThreadSend;  // started by the other one
};

class TCPSocketClient final : public TcpClient {
 public:
  static constexpr int32_t CONNECT_TIMEOUT = 60;
  TCPSocketClient();
};

// With TcpPackerNew, and without a time-out of its own.
class TCPSocketClientNew final : public TcpClient {
 public:
  TCPSocketClientNew();
};

}  // namespace Druv::Base
