#include "net/transport/tcp_socket_client.h"

#include <cerrno>
#include <cmath>

#include "core/logging/log_debug.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "net/transport/ip.h"

namespace Druv::Base {

using scenix::Format;
using scenix::Log;
using scenix::SocketError;
using scenix::SocketWait;
using scenix::Waited;
using enum SOCKET_ERROR;

namespace {
constexpr int32_t kSpareBuffers = 512;  // of each size: for all the small messages of one read
constexpr std::chrono::milliseconds kPauseForRoom(5);
}  // namespace

TCPSocketClient::TCPSocketClient()
    : TcpClient(
          {CONNECT_TIMEOUT, "Start Tcp  CreateConnection：", "Connected：", "关闭TCPsocket："},
          std::make_unique<TcpPacker>()) {}

TCPSocketClientNew::TCPSocketClientNew()
    : TcpClient({INFINITY, "CreateConnection：", "New Connected：", "关闭NewTCPsocket："},
                std::make_unique<TcpPackerNew>()) {}

TcpClient::TcpClient(const Kind& kind, std::unique_ptr<FramePacker> packer)
    : kind_(kind), m_packer(std::move(packer)), m_sendBuffer(FramePacker::kBufferSize) {}

TcpClient::~TcpClient() {
  Abort();
  EndThreads();
}

void TcpClient::CreateConnection(const std::string& serverAddress, int32_t port) {
  if (m_Connection) {
    m_Connection->isReplaced = true;
    m_bRunReceive ? Disconnect() : Abort();
    EndThreads();
  }
  const uint16_t number = ToPort(port);
  std::vector<scenix::SocketAddress> addresses = scenix::LookUpHost(IP::GetIpV6(serverAddress));
  const bool isIPv6 = addresses.front().IsIPv6();
  std::erase_if(addresses, [&](const auto& address) { return address.IsIPv6() != isIPv6; });
  Log::Warning("connection :{0}", isIPv6 ? "IPv6" : "IPv4");

  m_Connection = std::make_unique<Connection>();
  m_Connection->sink = m_socketSink;
  m_Connection->id = m_nSocketID;
  m_Abort = false;
  m_connectionState = STATE_CONNECTING;
  m_fConnectStartTime = scenix::Time::SinceStartup();
  Log::Warning(kind_.connectingLine);
  m_ThreadReceive = StartThread([=, this] { Connect(addresses, number); }, m_bRunReceive);
}

WorkerThread TcpClient::StartThread(std::function<void()> work, std::atomic<bool>& isRunning) {
  return WorkerThread([this, work = std::move(work), &isRunning](std::stop_token stop) {
    const std::stop_callback end(stop, [this] { Abort(); });
    scenix::Guard(work);
    isRunning = false;
  });
}

void TcpClient::Connect(const std::vector<scenix::SocketAddress>& addresses, uint16_t port) {
  std::string failure;
  try {
    while (const SocketWait wait = m_Connection->socket.Connect(addresses, port)) {
      if (WaitFor(wait, m_Connection->stop) == Waited::Stopped) break;
    }
  } catch (const SocketError& error) {
    failure = error.what();
  }
  if (Connected(failure)) return ThreadReceive();
  m_Connection->socket.Close();
}

bool TcpClient::Connected(const std::string& failure) {
  State found = STATE_CONNECTING;
  {
    std::lock_guard lock(mutex_);
    if (m_connectionState.compare_exchange_strong(found,
                                                  failure.empty() ? STATE_CONNECTED : STATE_IDLE)) {
      m_QueueToSend.clear();
      m_Connection->isOpen = m_bRunReceive = m_bRunSend = failure.empty();
    }
  }
  if (found != STATE_CONNECTING) {
    Log::Warning("Connection callback ignored, current state: {0}", int32_t{found});
    return false;
  }
  Log::Warning(kind_.connectedLine);
  if (!failure.empty()) {
    LogDebug::LogError("Connected error:" + failure, kNetLogTag);
    ReportError(SOCKET_ERROR_CONNECT_FAIL);
    return false;
  }
  m_ThreadSend = StartThread([this] { ThreadSend(); }, m_bRunSend);
  if (m_Connection->sink) m_Connection->sink->OnConnect(m_Connection->id);
  return true;
}

void TcpClient::ReportError(SOCKET_ERROR reason) {
  const Connection& connection = *m_Connection;
  if (connection.sink && !connection.isReplaced)
    connection.sink->OnConnectError(connection.id, reason);
}

void TcpClient::Update() {
  if (scenix::Time::SinceStartup() - m_fConnectStartTime <= kind_.connectTimeout) return;
  State expected = STATE_CONNECTING;
  if (m_connectionState.compare_exchange_strong(expected, STATE_TIMEOUT)) TimeOut();
}

void TcpClient::TimeOut() {
  LogDebug::LogWarning(Format("Connect timeout: {0}", kind_.connectTimeout));
  m_Connection->stop.Raise();
  if (!m_socketSink) return LogDebug::LogWarning(Format("Connect timeout m_socketSink: {0}", true));
  LogDebug::LogWarning("Connect timeout m_socketSink to OnConnect Error");
  m_socketSink->OnConnectError(m_nSocketID, SOCKET_ERROR_CONNECT_ERROR);
}

void TcpClient::ThreadReceive() {
  const scenix::SharedRef<IMemPool> pool = std::make_shared<MemPool>();
  pool->Create();
  pool->SetMaxQueueSize(kSpareBuffers);
  int64_t reads = 0;
  try {
    ReceiveToEnd(pool, reads);
    if (m_Connection->sink && !m_Connection->isReplaced)
      m_Connection->sink->OnClose(m_Connection->id);
  } catch (const std::exception& failure) {
    Abort();
    LogDebug::LogError(std::string("ThreadReceive error:") + failure.what(), kNetLogTag);
    if (const auto* error = dynamic_cast<const SocketError*>(&failure)) {
      Log::Warning("ThreadReceive error>>:{0} {1} {2} {3}", error->GetCode(), error->GetName(),
                   error->what(), reads);
    }
    ReportError(SOCKET_ERROR_CONNECT_ERROR);
  }
  m_packer->Release(pool);
}

void TcpClient::ReceiveToEnd(const scenix::SharedRef<IMemPool>& pool, int64_t& reads) {
  Connection& connection = *m_Connection;
  const auto messages = m_packer->RecvQueue();
  const std::function<void()> handOver = [&] {
    while (NodePtr<ByteData> node = messages->Pop()) {
      const ByteData& message = *node->item;
      if (connection.sink) connection.sink->OnReceive(connection.id, message.data, 0, message.nLen);
      pool->Recycle(std::move(node));
    }
  };
  scenix::Bytes buffer(FramePacker::kBufferSize);
  while (!m_Abort) {
    if (connection.sink && !connection.sink->HasRoom()) {
      WaitFor({}, connection.stop, kPauseForRoom);
      continue;
    }
    int size = 0;
    if (const SocketWait wait = connection.socket.Receive(buffer.data(), buffer.size(), size)) {
      WaitFor(wait, connection.stop);
      continue;
    }
    if (size == 0) return;
    ++reads;
    m_packer->Unpack(buffer, size, pool);
    connection.sink ? connection.sink->ReceiveBurst(handOver) : handOver();
  }
}

void TcpClient::Send(NodePtr<NetData> node) {
  if (!node || !node->item->Data) throw scenix::Error("can't send a message that isn't built");
  {
    std::lock_guard lock(mutex_);
    m_QueueToSend.push_back(std::move(node));
  }
  queued_.notify_one();
}

// A failed write doesn't end the connection; the receiver finds out what is wrong with it.
void TcpClient::ThreadSend() {
  while (NodePtr<NetData> node = WaitForMessage()) {
    try {
      _ThreadSend(node->item);
    } catch (const SocketError& error) {
      Log::Error("Send message error:{0}", error.GetName());
    } catch (const std::exception& error) {
      LogSendFailure("_ThreadSend", error);
    }
    if (m_Connection->sink) m_Connection->sink->OnFinishSendData(std::move(node));
  }
}

// Null once the client is aborted.
NodePtr<NetData> TcpClient::WaitForMessage() {
  std::unique_lock lock(mutex_);
  queued_.wait(lock, [&] { return m_Abort || !m_QueueToSend.empty(); });
  if (m_Abort) return nullptr;
  NodePtr<NetData> node = std::move(m_QueueToSend.front());
  m_QueueToSend.pop_front();
  return node;
}

void TcpClient::_ThreadSend(const scenix::SharedRef<NetData>& message) {
  const ByteData& built = *message->Data->item;
  m_packer->Cut(built.data, built.nLen, [this](const scenix::Bytes& data, int offset, int size) {
    Write(std::span(m_sendBuffer).first(m_packer->Pack(data, offset, size, m_sendBuffer, 0)));
  });
}

void TcpClient::Write(std::span<const uint8_t> frame) {
  while (!frame.empty()) {
    int sent = 0;
    const SocketWait wait = m_Connection->socket.Send(frame.data(), frame.size(), sent);
    if (wait && WaitFor(wait, m_Connection->stop) == Waited::Stopped) {
      throw SocketError("send a frame", ESHUTDOWN);
    }
    frame = frame.subspan(sent);
  }
}

void TcpClient::Disconnect() {
  Log::Warning(kind_.disconnectingLine);
  Abort();
  try {
    if (m_Connection && m_Connection->isOpen) m_Connection->socket.Shutdown();
  } catch (const SocketError& error) {
    Log::Error("Disconnect error:{0}", error.what());
  }
}

// Ends every wait of the threads. After it none of them can begin.
void TcpClient::Abort() noexcept {
  std::lock_guard lock(mutex_);
  m_connectionState = STATE_IDLE;
  m_Abort = true;
  m_QueueToSend.clear();
  queued_.notify_all();
  if (m_Connection) m_Connection->stop.Raise();
}

void TcpClient::EndThreads() noexcept {
  m_ThreadReceive.End();
  m_ThreadSend.End();
  m_Connection = nullptr;
}

void TcpClient::Close() {
  Log::Warning("Close socket：");
  Disconnect();
  EndThreads();
  m_socketSink = nullptr;
}

bool TcpClient::CanClose() {
  return !m_bRunReceive && !m_bRunSend;
}

namespace {
const auto kAnyTcp = scenix::Register<TcpClient, ISocketClient>();
const auto kTcp =
    scenix::Register<TCPSocketClient, TcpClient>().Constant<&TCPSocketClient::CONNECT_TIMEOUT>();
const auto kNewTcp = scenix::Register<TCPSocketClientNew, TcpClient>();
}  // namespace

const bool TcpClient::kSteps =
    scenix::Extend<TcpClient>().Step<&TcpClient::Connected>().Step<&TcpClient::_ThreadSend>();

}  // namespace Druv::Base
