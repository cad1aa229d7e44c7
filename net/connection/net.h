#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/component.h"
#include "net/connection/inbox.h"
#include "net/connection/spare_nodes.h"
#include "net/transport/socket_client.h"

namespace Druv::Script {

// The scripts' one connection to a game server. They make the component, which survives scene
// loads:
//
//   net:RegistMessageFunction(function(source, destination, module, action, sid, body) ... end)
//   net:Connect("192.0.2.1", 8001, 1, function(code, reason) ... end)
//   net:SendMessage(1, 2, module, action, body, 0, 0)
//
// Both functions are called in the component's Update, never for an earlier connection. Whether to
// connect again is the scripts' decision. Main thread, but for the operations of the sink.
class Net : public scenix::Component, public Base::ISocketSink {
 public:
  enum class CONNECT_TYPE : int32_t {
    Connect_Type_UDP,  // refused
    Connect_Type_TCP,
    Connect_Type_Max,
    Connect_Type_Web
  };
  // How the frames of messages are told apart (tcp_packer.h).
  enum class ENUM_UNPACK_STRATEGY : int32_t { BADDBADD = 1, INVALID_LENGTH };
  enum class ConnectErrorCode : int32_t { Unknow = -1, Success, Error, Lost };

  using ConnectCallback = scenix::Delegate<void(ConnectErrorCode code, Base::SOCKET_ERROR reason)>;
  using MessageFunction =
      scenix::Delegate<void(uint8_t source, uint8_t destination, uint16_t module, uint32_t action,
                            uint32_t sid, std::string_view body)>;

  static constexpr uint32_t MAX_ACTION_MODULE_MSG = Base::NetData::MAX_ACTION_MODULE_MSG;
  static constexpr int32_t MAX_CACHE_SIZE = 100;  // spare nodes kept for sending
  static constexpr int32_t MESSAGE_HEAD_LEN = 8;
  static constexpr int32_t CONNECT_INDEX_NONE = -1;

  ENUM_UNPACK_STRATEGY TCP_UNPACK_TYPE = ENUM_UNPACK_STRATEGY::BADDBADD;
  static inline int32_t STATIC_MAX_LOOP = 50;  // messages delivered in a frame; at least one is

  // Does nothing while connected. Blocks for the look-up of a name.
  void Connect(const std::string& ip, int32_t port, CONNECT_TYPE type,
               const ConnectCallback& callback);
  void ReConnect(const std::string& ip, int32_t port);  // with the same client and callback
  // Drops the callback and what isn't delivered yet.
  void Disconnect();
  // Nobody is told of a message that is lost, as one is that is sent before the connection stands.
  void SendMessage(uint8_t srcEndPoint, uint8_t dstEndPoint, uint16_t keyModule, uint32_t keyAction,
                   std::string_view messageBuffer, uint16_t wSpType, uint32_t dwparam);
  // Without one, messages wait. While many wait, the connection is not read.
  void RegistMessageFunction(const MessageFunction& callback);

  bool IsConnected() const noexcept { return isConnected; }
  int32_t GetWaitingCount() const noexcept { return m_oRecieveQueue.Size(); }
  int32_t recvMessageCount = 0;  // delivered in this frame

  // The steps of a frame.
  void CheckConnectError();
  void ProccessMessage();

  void OnReceive(uint32_t nSocketID, const scenix::Bytes& buffer, int32_t nOffset,
                 int32_t size) override;
  void ReceiveBurst(const std::function<void()>& receive) override;
  bool HasRoom() override;
  void OnConnect(uint32_t nSocketID) override;
  void OnClose(uint32_t nSocketID) override;
  void OnConnectError(uint32_t nSocketID, Base::SOCKET_ERROR eReason) override;
  void OnReconnect(uint32_t nSocketID) override;
  void OnFinishSendData(Base::NodePtr<Base::NetData> node) override;

  void Awake() override;
  void Update() override;
  void OnDestroy() override;

  Net();

 private:
  friend struct NetMembers;

  scenix::SharedRef<Base::ISocketClient> MakeClient(CONNECT_TYPE type) const;
  void RetireClient();
  void CloseOneRetiredClient();
  void SetResult(ConnectErrorCode code);
  bool IsCurrent(uint32_t nSocketID) const noexcept;
  void executePacket(uint32_t socketId, uint8_t source, uint8_t destination, uint16_t module,
                     uint32_t action, uint32_t sid, std::string_view body);
  void HandleMessage(uint8_t source, uint8_t destination, uint16_t module, uint32_t action,
                     uint32_t sid, std::string_view body);

  const auto& GetClient() const noexcept { return m_CurrentSocketClient; }
  const auto& GetRetiredClients() const noexcept { return m_SocketList; }
  uint32_t GetSocketId() const noexcept { return m_nCurSocketID; }
  // What scripts see of a queue of messages. Received ones need no spare nodes.
  struct QueueState {
    int32_t count;
    int32_t Size() const { return count; }
  };
  QueueState GetSendRecycle() const { return {static_cast<int32_t>(m_oSendRecycle.Size())}; }
  QueueState GetReceiveRecycle() const { return {0}; }
  QueueState GetReceiveQueue() const { return {GetWaitingCount()}; }
  ConnectErrorCode GetResult();
  Base::SOCKET_ERROR GetReason();

  std::string m_IP = "127.0.0.1";
  int32_t m_Port = 0;
  scenix::SharedRef<Base::ISocketClient> m_CurrentSocketClient;
  std::vector<scenix::SharedRef<Base::ISocketClient>> m_SocketList;  // retired, to be closed
  ConnectCallback m_LuaConnectCallback;
  bool wantsResults_ = false;  // between Connect and Disconnect
  MessageFunction m_MessageFunc;

  SpareNodes m_oSendRecycle{MAX_CACHE_SIZE};
  Inbox m_oRecieveQueue;
  const scenix::SharedRef<Base::IMemPool> m_oRecieveMemPool;

  // Guards changes of what follows, so that a client that is being retired can't leave a result.
  std::mutex resultMutex_;
  std::atomic<bool> hasClient_ = false;
  std::atomic<uint32_t> m_nCurSocketID = 0;
  std::atomic<bool> isConnected = false;
  ConnectErrorCode m_ConnErrorCode = ConnectErrorCode::Success;  // Unknow: none is waiting
  Base::SOCKET_ERROR m_eReason = Base::SOCKET_ERROR::SOCKET_ERROR_NON;
};

}  // namespace Druv::Script
