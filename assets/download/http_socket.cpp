#include "assets/download/http_socket.h"

#include <cstdint>

#include "core/runtime/static_cleanup.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

class PoolCleanup : public IStaticCleanup {
 public:
  void CleanupStaticVariables() override { HttpSocket::ClearAllAvaliableSocket(); }
  int GetCleanupPriority() override { return 300; }
  std::string GetCleanupTargetName() override { return "HttpSocket"; }
};

}  // namespace

std::vector<HttpSocket::PooledSocket> HttpSocket::internalPool;
std::mutex HttpSocket::m_lockObj;

HttpSocket::HttpSocket(SocketPoller& poller, bool keepAlive)
    : WebRequest(poller), m_keepAlive(keepAlive) {}

HttpSocket::~HttpSocket() {
  if (m_HttpSocket && m_keepAlive) Forget(m_HttpSocket);
}

SocketWait HttpSocket::ConnectStep(const Uri& uri) {
  if (!m_HttpSocket) {
    m_HttpSocket = m_keepAlive ? GetAvaliableSocket(uri.host, uri.port)
                               : std::make_shared<TcpSocket>(TcpSocket::Family::IPv4);
  }
  return m_HttpSocket->IsConnected() ? SocketWait() : m_HttpSocket->Connect(uri.host, uri.port);
}

SocketWait HttpSocket::SendStep(const uint8_t* data, int size, int& sent) {
  return m_HttpSocket->Send(data, size, sent);
}

SocketWait HttpSocket::RecvStep(uint8_t* buffer, int size, int& received) {
  return m_HttpSocket->Receive(buffer, size, received);
}

void HttpSocket::Close(bool isReusable) {
  if (m_HttpSocket && m_keepAlive) {
    if (isReusable) {
      ReleaseSocket(m_HttpSocket);
    } else {
      RemoveSocket(m_HttpSocket);
    }
  }
  m_HttpSocket.reset();
  WebRequest::Close();
}

scenix::SharedRef<TcpSocket> HttpSocket::GetAvaliableSocket(const std::string& host,
                                                            uint16_t port) {
  static std::once_flag isRegistered;
  std::call_once(isRegistered, [] {
    StaticVariableCleanupManager::RegisterCleanupTarget(std::make_shared<PoolCleanup>());
  });
  std::lock_guard lock(m_lockObj);
  for (auto entry = internalPool.begin(); entry != internalPool.end();) {
    if (!entry->isSocektFree || entry->socketRemoteHost != host || entry->port != port) {
      ++entry;
    } else if (entry->socket->IsIdle()) {
      entry->isSocektFree = false;
      return entry->socket;
    } else {
      entry = internalPool.erase(entry);
    }
  }
  return internalPool
      .emplace_back(std::make_shared<TcpSocket>(TcpSocket::Family::IPv4), host, port, false)
      .socket;
}

void HttpSocket::ReleaseSocket(const scenix::SharedRef<TcpSocket>& socket) {
  std::lock_guard lock(m_lockObj);
  for (PooledSocket& entry : internalPool) {
    if (entry.socket == socket) entry.isSocektFree = true;
  }
}

void HttpSocket::RemoveSocket(const scenix::SharedRef<TcpSocket>& socket) {
  Forget(socket);
}

void HttpSocket::Forget(const scenix::SharedRef<TcpSocket>& socket) noexcept {
  std::lock_guard lock(m_lockObj);
  std::erase_if(internalPool, [&](const PooledSocket& entry) { return entry.socket == socket; });
}

void HttpSocket::ClearAllAvaliableSocket() {
  std::lock_guard lock(m_lockObj);
  internalPool.clear();
}

namespace {
const auto kConnection = scenix::Register<TcpSocket>();
const auto kPlainTransport = scenix::Register<HttpSocket, WebRequest>()
                                 .Step<&HttpSocket::GetAvaliableSocket>()
                                 .Step<&HttpSocket::ReleaseSocket>()
                                 .Step<&HttpSocket::RemoveSocket>()
                                 .Method<&HttpSocket::ClearAllAvaliableSocket>();
}  // namespace

}  // namespace Druv::Base
