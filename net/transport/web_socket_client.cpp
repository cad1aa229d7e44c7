/*
 * Opens a WebSocket whose events call back into this object, and passes them on to the sink.
 * CreateConnection starts an attempt, OnConnected switches sending on, and each Update checks the
 * time limit and sends at most one queued message. Failures mostly take the same path: the socket
 * is dropped first and the sink told afterwards, so that the sink may connect again from within
 * the report. The two m_bRun flags tell CanClose whether either direction is still at work.
 */
#include "net/transport/web_socket_client.h"

#include "core/logging/log_debug.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/web/web_socket.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

using scenix::Bind;
using scenix::Format;
using scenix::Log;
using scenix::WebSocket;
using enum SOCKET_ERROR;

// The socket's events are bound to this object, so it is closed before the object goes. The sink
// isn't told.
WebSocketClient::~WebSocketClient() {
  DropSocket();
}

void WebSocketClient::CreateConnection(const std::string& serverAddress, int32_t port) {
  // Has to come first: Disconnect sets the state to idle and m_Abort to true, and both are set
  // anew below.
  if (m_Connection) Disconnect();
  m_connectionState = STATE_CONNECTING;
  m_fConnectStartTime = scenix::Time::SinceStartup();
  const std::string url = port < 0 ? serverAddress : Format("{0}:{1}/", serverAddress, port);
  Log::Warning("WebSocket 连接:" + url);
  m_Abort = false;
  Log::Warning("CreateConnection：");
  m_QueueToSend.clear();
  try {
    m_Connection = WebSocket::Open(url, {.onOpen = Bind<&WebSocketClient::OnConnected>(this),
                                         .onMessage = Bind<&WebSocketClient::OnReceive>(this),
                                         .onClose = Bind<&WebSocketClient::OnClose>(this),
                                         .onError = Bind<&WebSocketClient::OnError>(this),
                                         .hasRoom = Bind<&WebSocketClient::HasRoom>(this)});
    // Set only once Open has returned, so a failed attempt leaves CanClose true.
    m_bRunReceive = m_bRunSend = true;
  } catch (const scenix::Error& error) {
    m_connectionState = STATE_IDLE;
    Log::Error(error.what());
    ReportError(SOCKET_ERROR_CONNECT_FAIL);
  }
}

void WebSocketClient::OnConnected() {
  // An opening that comes after the timeout or a Disconnect must not bring the connection back to
  // life.
  if (m_connectionState != STATE_CONNECTING) {
    return Log::Warning("WebSocket connection callback ignored, current state: {0}",
                        int32_t{m_connectionState});
  }
  m_connectionState = STATE_CONNECTED;
  // Drops what was queued while connecting. It happens before OnConnect, so messages that the sink
  // sends from there are kept.
  m_QueueToSend.clear();
  StartSend();
  try {
    // The sink is copied first, because its handler may call Close, which clears m_socketSink.
    if (const auto sink = m_socketSink) sink->OnConnect(m_nSocketID);
  } catch (const scenix::SocketError& error) {
    m_connectionState = STATE_IDLE;
    LogDebug::LogError(Format("Connected exception:{0}, message: {1}, error code: {2}",
                              error.GetName(), error.what(), error.GetCode()),
                       kNetLogTag);
    ReportError(SOCKET_ERROR_CONNECT_FAIL);
  }
}

void WebSocketClient::Update() {
  if (m_connectionState == STATE_CONNECTING &&
      scenix::Time::SinceStartup() - m_fConnectStartTime > CONNECT_TIMEOUT) {
    // Leaving STATE_CONNECTING makes sure that one attempt is reported as timed out only once.
    m_connectionState = STATE_TIMEOUT;
    Log::Warning("WebSocket连接超时，耗时：{0}秒", CONNECT_TIMEOUT);
    DropSocket();
    ReportError(SOCKET_ERROR_CONNECT_FAIL);
  }
  if (isSending_) UpdateSend();
}

void WebSocketClient::Send(NodePtr<NetData> node) {
  if (!node) throw scenix::Error("can't send a message that isn't built");
  // The state isn't checked: what is queued too early is cleared by CreateConnection or
  // OnConnected.
  m_QueueToSend.push_back(std::move(node));
}

void WebSocketClient::StartSend() {
  isSending_ = true;
}

// Leaves m_bRunReceive alone, so CanClose can stay false until receiving has ended too.
void WebSocketClient::StopSend() {
  isSending_ = m_bRunSend = false;
}

void WebSocketClient::UpdateSend() {
  if (m_Abort || !m_Connection) return StopSend();
  if (m_QueueToSend.empty()) return;
  // Taken off the queue before the sink is called, since its handler may send more or disconnect,
  // which clears the queue.
  NodePtr<NetData> node = std::move(m_QueueToSend.front());
  m_QueueToSend.pop_front();
  _AsyncSend(node->item);
  // This hands the node over to the sink, also after a failed send, because _AsyncSend only logs
  // the failure.
  if (const auto sink = m_socketSink) sink->OnFinishSendData(std::move(node));
}

void WebSocketClient::_AsyncSend(const scenix::SharedRef<NetData>& message) {
  try {
    m_Connection->Send(message->GetBytes());
  } catch (const std::exception& error) {
    LogSendFailure("_AsyncSend", error);
  }
}

void WebSocketClient::OnReceive(const scenix::Bytes& message) {
  if (m_Abort || !m_Connection) {
    m_bRunReceive = false;
    return;
  }
  const auto sink = m_socketSink;
  try {
    // An empty message counts as the end of the stream: the sink hears OnClose, and receiving is
    // over.
    if (message.empty()) {
      if (sink) sink->OnClose(m_nSocketID);
      m_bRunReceive = false;
    } else if (sink) {
      sink->OnReceive(m_nSocketID, message, 0, static_cast<int32_t>(message.size()));
    }
  } catch (const std::exception& error) {
    // An error from the sink's handler winds down both directions: the next UpdateSend stops
    // sending, and the next message clears m_bRunReceive.
    m_Abort = true;
    LogDebug::LogError(std::string("OnReceive error:") + error.what(), kNetLogTag);
    ReportError(SOCKET_ERROR_CONNECT_ERROR);
  }
}

void WebSocketClient::OnClose(int32_t statusCode, const std::string& reason) {
  Log::Error("WebSocket 断开连接!!! statusCode:{0}, reason:{1}", statusCode, reason);
  const auto sink = m_socketSink;
  if (!sink) return;
  // A normal closure is only passed on; the socket is dropped when someone calls Disconnect or
  // Close.
  if (statusCode == WebSocket::kNormalClosure) return sink->OnClose(m_nSocketID);
  // Before the report, or it would tear down a connection that the sink opens in answer to it.
  Disconnect();
  ReportError(SOCKET_ERROR_CONNECT_ERROR);
}

void WebSocketClient::OnError(const std::string& message) {
  Log::Error("WebSocket Error: {0}, exception:{0}", message);
  Disconnect();
  ReportError(SOCKET_ERROR_CONNECT_FAIL);
}

bool WebSocketClient::HasRoom() {
  // Without a sink there is room, as OnReceive then discards the message.
  return !m_socketSink || m_socketSink->HasRoom();
}

void WebSocketClient::ReportError(SOCKET_ERROR reason) {
  if (const auto sink = m_socketSink) sink->OnConnectError(m_nSocketID, reason);
}

// Unsent messages are lost, and the sink isn't told from here.
void WebSocketClient::Disconnect() {
  m_connectionState = STATE_IDLE;
  GameObjectPool::PrintError("关闭WebSocket");
  m_Abort = true;
  m_QueueToSend.clear();
  DropSocket();
}

void WebSocketClient::DropSocket() {
  // Moved out first, so that m_Connection is already empty while Close runs and a second call
  // finds nothing to close.
  if (const auto socket = std::move(m_Connection)) socket->Close();
  isSending_ = m_bRunSend = m_bRunReceive = false;
}

void WebSocketClient::Close() {
  Log::Error("Close socket");
  Disconnect();
  // Cleared last; from here on ReportError has nobody to tell.
  m_socketSink = nullptr;
}

bool WebSocketClient::CanClose() {
  return !m_bRunReceive && !m_bRunSend;
}

namespace {
const auto kWebSocketClient = scenix::Register<WebSocketClient, ISocketClient>()
                                  .Constant<&WebSocketClient::CONNECT_TIMEOUT>()
                                  .Method<&WebSocketClient::OnConnected>()
                                  .Method<&WebSocketClient::OnReceive>()
                                  .Method<&WebSocketClient::OnClose>()
                                  .Method<&WebSocketClient::OnError>()
                                  .Method<&WebSocketClient::StartSend>()
                                  .Method<&WebSocketClient::StopSend>()
                                  .Method<&WebSocketClient::UpdateSend>();
}

const bool WebSocketClient::kSteps =
    scenix::Extend<WebSocketClient>().Step<&WebSocketClient::_AsyncSend>();

}  // namespace Druv::Base
