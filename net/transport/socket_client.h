#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "net/message/net_data.h"

namespace Druv::Base {

enum class SOCKET_ERROR : int32_t {
  SOCKET_ERROR_NON,
  SOCKET_ERROR_CONNECT_FAIL,
  SOCKET_ERROR_CONNECT_CLOSE,
  SOCKET_ERROR_CONNECT_ERROR,
  SOCKET_ERROR_NO_CONNECT,
  SOCKET_ERROR_SERVER_DISCONNECT,
  SOCKET_ERROR_CLIENT_DISCONNECT,
  SOCKET_ERROR_CLIENT_HANDSHAKE_TIMEOUT,
  SOCKET_ERROR_SERVER_HANDSHAKE_DISCONNECT,
  SOCKET_ERROR_MAX
};

// What a socket client reports to, from any of its threads. The id tells the clients apart.
class ISocketSink {
 public:
  virtual ~ISocketSink() = default;

  // One whole message, valid during the call. An error that leaves it ends the connection.
  virtual void OnReceive(uint32_t nSocketID, const scenix::Bytes& buffer, int32_t nOffset,
                         int32_t size) = 0;
  // Has `receive` call OnReceive for all the messages of one read.
  virtual void ReceiveBurst(const std::function<void()>& receive) { receive(); }
  // While it has none the client doesn't read, and the server has to wait.
  virtual bool HasRoom() { return true; }
  virtual void OnConnect(uint32_t nSocketID) = 0;
  virtual void OnClose(uint32_t nSocketID) = 0;
  virtual void OnConnectError(uint32_t nSocketID, SOCKET_ERROR eReason) = 0;
  virtual void OnReconnect(uint32_t nSocketID) = 0;
  virtual void OnFinishSendData(NodePtr<NetData> node) = 0;  // sent, or failed to be
};

// One connection to a game server. Main thread. Its owner sets sink and id, connects, and calls
// Update each frame; to be rid of it without waiting, it calls Disconnect, and Close once CanClose
// holds.
class ISocketClient {
 public:
  virtual ~ISocketClient() = default;

  // The outcome goes to the sink. May throw SocketError at once, for an unknown host above all.
  virtual void CreateConnection(const std::string& serverAddress, int32_t port) = 0;
  void SetSink(scenix::SharedRef<ISocketSink> sink);
  void SetSocketID(uint32_t nSocketID);
  // Only queues. What still waits when the connection opens or ends is dropped.
  virtual void Send(NodePtr<NetData> node) = 0;
  virtual void Disconnect() = 0;
  virtual void Close() = 0;  // forgets the sink, too
  virtual bool CanClose() = 0;
  virtual void Update() = 0;

 protected:
  enum State : int32_t { STATE_IDLE, STATE_CONNECTING, STATE_CONNECTED, STATE_TIMEOUT };

  static uint16_t ToPort(int32_t port);  // throws SocketError for a number that is none

  scenix::SharedRef<ISocketSink> m_socketSink;
  uint32_t m_nSocketID = 0;
};

constexpr char kNetLogTag[] = "Net Debug";

// Logs what `step` threw when it was to send.
void LogSendFailure(const char* step, const std::exception& failure);

}  // namespace Druv::Base
