#pragma once

#include <deque>
#include <memory>

#include "net/transport/socket_client.h"

namespace scenix {
class WebSocket;
}

namespace Druv::Base {

// Carries each message as one binary WebSocket message, without frames of its own. All of it
// happens on the main thread, and one message leaves in each Update.
class WebSocketClient final : public ISocketClient {
 public:
  static constexpr int32_t CONNECT_TIMEOUT = 15;  // seconds

  ~WebSocketClient() override;

  // `serverAddress` begins with "ws://" or "wss://". With a port below 0 it is the whole URL.
  void CreateConnection(const std::string& serverAddress, int32_t port) override;
  void Send(NodePtr<NetData> node) override;
  void Disconnect() override;
  void Close() override;
  bool CanClose() override;
  void Update() override;

  // The socket's events.
  void OnConnected();
  void OnReceive(const scenix::Bytes& message);
  void OnClose(int32_t statusCode, const std::string& reason);
  void OnError(const std::string& message);

  void StartSend();
  void StopSend();
  void UpdateSend();

 private:
  static const bool kSteps;

  void _AsyncSend(const scenix::SharedRef<NetData>& message);
  bool HasRoom();
  void ReportError(SOCKET_ERROR reason);
  void DropSocket();

  scenix::SharedRef<scenix::WebSocket> m_Connection;
  std::deque<NodePtr<NetData>> m_QueueToSend;
  State m_connectionState = STATE_IDLE;
  double m_fConnectStartTime = 0;
  bool m_Abort = false;
  bool m_bRunReceive = false;
  bool m_bRunSend = false;
  bool isSending_ = false;  // from the opening on
};

}  // namespace Druv::Base
