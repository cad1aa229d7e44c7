/*
 * Keeps one current client to a game server and passes its results and messages to script
 * functions on the main thread. Reports from client threads are only stored: the last result under
 * resultMutex_, messages in the inbox. Update then closes a retired client, updates the current
 * one, reports a waiting result and delivers a limited number of messages. A Connect that makes a
 * client raises the socket id, by which reports and messages of earlier clients are recognized and
 * dropped. A replaced client stays in m_SocketList until CanClose allows its Close or the
 * component is destroyed.
 */
#include "net/connection/net.h"

#include <algorithm>

#include "core/logging/log_debug.h"
#include "engine/base/log.h"
#include "engine/lua/lua_env.h"
#include "engine/object/enum_name.h"
#include "engine/scene/scene_object.h"
#include "net/transport/script_sink.h"
#include "net/transport/tcp_socket_client.h"
#include "net/transport/web_socket_client.h"

namespace Druv::Script {

using Base::kNetLogTag;
using Base::LogDebug;
using Base::SOCKET_ERROR;
using scenix::EnumName;
using scenix::Format;
using scenix::Log;

Net::Net() : m_oRecieveMemPool(std::make_shared<Base::MemPool>()) {
  m_oRecieveMemPool->Create();
}

void Net::Awake() {
  GetSceneObject()->KeepAcrossScenes();
}

void Net::OnDestroy() {
  m_MessageFunc = nullptr;
  Disconnect();
  // Disconnect has just put the current client into this list, so it is closed here too, without
  // waiting for CanClose.
  for (const auto& client : std::exchange(m_SocketList, {})) client->Close();
  m_oSendRecycle.Release();
  m_oRecieveQueue.Clear();
}

// --- What the scripts ask for.

void Net::Connect(const std::string& ip, int32_t port, CONNECT_TYPE type,
                  const ConnectCallback& callback) {
  if (isConnected) return;
  m_Port = port;
  m_IP = ip;
  m_LuaConnectCallback = callback;
  wantsResults_ = true;
  Log::Info(" udp==0,tcp==1 当前尝试连接的类型 :{0}连接IP:{1}连接的端口：{2}",
            static_cast<int32_t>(type), m_IP, m_Port);
  if (type == CONNECT_TYPE::Connect_Type_UDP) {
    m_Port = 0;
    Log::Info(" 当前不支持 udp功能，暂时屏蔽，待优化完成后开放！");
  }
  if (m_Port == 0) return SetResult(ConnectErrorCode::Lost);

  RetireClient();
  m_CurrentSocketClient = MakeClient(type);
  {
    std::lock_guard lock(resultMutex_);
    // The id and hasClient_ change under the lock, so that a result is judged against both old
    // values or both new ones.
    ++m_nCurSocketID;
    hasClient_ = true;
    m_eReason = SOCKET_ERROR::SOCKET_ERROR_NON;
  }
  // Sink and id come before the connection starts, since a report without the new id would be
  // taken for an old client's.
  m_CurrentSocketClient->SetSink(Base::SinkOfComponent(this));
  m_CurrentSocketClient->SetSocketID(m_nCurSocketID);
  LogDebug::LogWarning(Format("Connect Socket, socketID:{0}", GetSocketId()), kNetLogTag);
  ReConnect(m_IP, m_Port);
}

scenix::SharedRef<Base::ISocketClient> Net::MakeClient(CONNECT_TYPE type) const {
  if (type == CONNECT_TYPE::Connect_Type_Web) return std::make_shared<Base::WebSocketClient>();
  // Read only now, so a change of TCP_UNPACK_TYPE takes effect with the next Connect.
  if (TCP_UNPACK_TYPE == ENUM_UNPACK_STRATEGY::INVALID_LENGTH) {
    return std::make_shared<Base::TCPSocketClientNew>();
  }
  return std::make_shared<Base::TCPSocketClient>();
}

void Net::ReConnect(const std::string& ip, int32_t port) {
  const auto client = m_CurrentSocketClient;
  if (!client) return Log::Error("can't connect to {0}:{1} again: there was no Connect", ip, port);
  // Clears a result that nobody has taken yet. It must precede CreateConnection, because a
  // client's thread may report before that returns, and its result would be wiped.
  SetResult(ConnectErrorCode::Unknow);
  try {
    client->CreateConnection(ip, port);
  } catch (const scenix::SocketError& error) {
    SetResult(ConnectErrorCode::Error);
    Log::Error("connecting {0}:{1}, {2}", ip, port, error.what());
  }
}

void Net::Disconnect() {
  wantsResults_ = false;
  m_LuaConnectCallback = nullptr;
  // Retired before the queue is cleared, so that OnReceive already refuses new messages. One that
  // still slips past is dropped by its id after the next Connect.
  RetireClient();
  m_oRecieveQueue.Clear();
}

// The client stops being the current one first: its Disconnect makes it report a close.
void Net::RetireClient() {
  {
    // Reports of results hold the same lock, so each either ends before this or finds no client. A
    // result left behind is ignored after Disconnect, and overwritten through ReConnect after
    // Connect.
    std::lock_guard lock(resultMutex_);
    hasClient_ = false;
    isConnected = false;
  }
  if (const auto client = std::move(m_CurrentSocketClient)) {
    m_SocketList.push_back(client);
    client->Disconnect();
  }
}

void Net::SendMessage(uint8_t srcEndPoint, uint8_t dstEndPoint, uint16_t keyModule,
                      uint32_t keyAction, std::string_view messageBuffer, uint16_t wSpType,
                      uint32_t dwparam) {
  if (!m_CurrentSocketClient) return;
  SpareNodes::Node node = m_oSendRecycle.TakeOrMake();
  node->item->BuildMessage(srcEndPoint, dstEndPoint, keyModule, keyAction, messageBuffer, wSpType,
                           dwparam);
  try {
    m_CurrentSocketClient->Send(std::move(node));
  } catch (const std::exception& error) {
    Base::LogSendFailure("_ThreadSend", error);
  }
}

void Net::RegistMessageFunction(const MessageFunction& callback) {
  m_MessageFunc = callback;
}

// --- Each frame.

void Net::Update() {
  CloseOneRetiredClient();
  if (const auto client = m_CurrentSocketClient) client->Update();
  ProccessMessage();
}

void Net::CloseOneRetiredClient() {
  const auto found = std::ranges::find_if(m_SocketList, &Base::ISocketClient::CanClose);
  if (found == m_SocketList.end()) return;
  const auto client = *found;
  m_SocketList.erase(found);
  client->Close();
}

void Net::CheckConnectError() {
  std::unique_lock lock(resultMutex_);
  if (!wantsResults_ || m_ConnErrorCode == ConnectErrorCode::Unknow) return;
  // Taking the result makes it reported once. Only the newest is kept: a Success followed by Lost
  // before this frame reaches the callback as Lost alone.
  const ConnectErrorCode code = std::exchange(m_ConnErrorCode, ConnectErrorCode::Unknow);
  const SOCKET_ERROR reason = m_eReason;
  isConnected = code == ConnectErrorCode::Success;
  // The callback may call Connect or Disconnect, which lock this mutex; were it still held, they
  // would deadlock.
  lock.unlock();
  LogDebug::LogWarning(Format("OnConnectError error:{0},error reason:{1},调用回调处理函数",
                              EnumName(code), EnumName(reason)),
                       kNetLogTag);
  if (m_LuaConnectCallback) m_LuaConnectCallback(code, reason);
}

void Net::ProccessMessage() {
  CheckConnectError();
  if (!m_CurrentSocketClient || !m_MessageFunc) return;
  recvMessageCount = 0;
  int32_t budget = STATIC_MAX_LOOP;
  while (const auto message = m_oRecieveQueue.Pop()) {
    executePacket(message->socketId, message->source, message->destination, message->module,
                  message->action, message->sid, message->body);
    ++recvMessageCount;
    // With a limit of 50, the fiftieth message finds a budget of 1 and ends the loop; with 0, the
    // first one does. The handler may also have disconnected or removed the function, so both are
    // tested again.
    if (budget-- <= 1 || !m_CurrentSocketClient || !m_MessageFunc) break;
  }
}

void Net::executePacket(uint32_t socketId, uint8_t source, uint8_t destination, uint16_t module,
                        uint32_t action, uint32_t sid, std::string_view body) {
  // Such messages can remain because Connect doesn't empty the queue, and OnReceive checks the id
  // without the lock. They still count towards the frame's budget.
  if (socketId != m_nCurSocketID) {
    return Log::Warning("executePacket: Ignore the old connection data");
  }
  try {
    HandleMessage(source, destination, module, action, sid, body);
  } catch (const std::exception& error) {
    if (action < MAX_ACTION_MODULE_MSG) {
      return Base::NetData::WarnOfAction(error.what(), module, action);
    }
    const auto* ofScript = dynamic_cast<const scenix::LuaError*>(&error);
    // Neither a low action nor a script error: the exception leaves ProccessMessage. The message
    // is already popped, so it isn't delivered again.
    if (ofScript == nullptr) throw;
    Log::WriteLine(scenix::LogLevel::Error, error.what(), ofScript->Trace());
  }
}

void Net::HandleMessage(uint8_t source, uint8_t destination, uint16_t module, uint32_t action,
                        uint32_t sid, std::string_view body) {
  m_MessageFunc(source, destination, module, action, sid, body);
}

// --- What the clients report, on any thread.

bool Net::IsCurrent(uint32_t nSocketID) const noexcept {
  return hasClient_ && nSocketID == m_nCurSocketID;
}

void Net::OnReceive(uint32_t nSocketID, const scenix::Bytes& buffer, int32_t nOffset,
                    int32_t size) {
  if (!IsCurrent(nSocketID)) return;
  thread_local Base::NetData message;  // keeps its buffer for the next one
  message.ParseData(buffer, size, nOffset, m_oRecieveMemPool);
  // Push copies the id into the message's head, so it must be set before.
  message.SetClassID(nSocketID);
  m_oRecieveQueue.Push(message);
}

void Net::ReceiveBurst(const std::function<void()>& receive) {
  const Inbox::Burst burst(m_oRecieveQueue);
  receive();
}

bool Net::HasRoom() {
  return m_oRecieveQueue.HasRoom();
}

void Net::OnFinishSendData(Base::NodePtr<Base::NetData> node) {
  if (!node) return;
  node->item->Release(m_oRecieveMemPool);
  m_oSendRecycle.Keep(std::move(node));
}

void Net::OnConnect(uint32_t nSocketID) {
  std::lock_guard lock(resultMutex_);
  if (!IsCurrent(nSocketID)) return;
  isConnected = true;
  m_ConnErrorCode = ConnectErrorCode::Success;
}

void Net::OnClose(uint32_t nSocketID) {
  std::lock_guard lock(resultMutex_);
  if (!IsCurrent(nSocketID)) return;
  m_eReason = SOCKET_ERROR::SOCKET_ERROR_CONNECT_CLOSE;
  // isConnected stays as it is until CheckConnectError takes this result, so until then Connect
  // still does nothing.
  m_ConnErrorCode = ConnectErrorCode::Lost;
}

void Net::OnReconnect(uint32_t nSocketID) {
  std::lock_guard lock(resultMutex_);
  if (IsCurrent(nSocketID)) m_ConnErrorCode = ConnectErrorCode::Lost;
}

void Net::OnConnectError(uint32_t nSocketID, SOCKET_ERROR eReason) {
  std::string line = "OnConnectError error:" + EnumName(eReason);
  {
    std::lock_guard lock(resultMutex_);
    if (IsCurrent(nSocketID)) {
      m_eReason = eReason;
      m_ConnErrorCode = ConnectErrorCode::Error;
    } else if (hasClient_) {
      line += Format(",current socket id:{0}, error occur socket id:{1}", GetSocketId(), nSocketID);
    } else {
      line += Format(",ISocketClient 未初始化, socket id:{0}", nSocketID);
    }
  }
  // Logged after the lock is released, and for a retired client too; only its result is withheld.
  LogDebug::LogError(line, kNetLogTag);
}

void Net::SetResult(ConnectErrorCode code) {
  std::lock_guard lock(resultMutex_);
  m_ConnErrorCode = code;
}

Net::ConnectErrorCode Net::GetResult() {
  std::lock_guard lock(resultMutex_);
  // Looks without taking, unlike CheckConnectError.
  return m_ConnErrorCode;
}

SOCKET_ERROR Net::GetReason() {
  std::lock_guard lock(resultMutex_);
  return m_eReason;
}

}  // namespace Druv::Script
