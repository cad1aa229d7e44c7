#include "net/transport/socket_client.h"

#include <cerrno>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/web/socket_wait.h"
#include "net/transport/script_sink.h"

namespace Druv::Base {

void ISocketClient::SetSink(scenix::SharedRef<ISocketSink> sink) {
  m_socketSink = std::move(sink);
}

void ISocketClient::SetSocketID(uint32_t nSocketID) {
  m_nSocketID = nSocketID;
}

uint16_t ISocketClient::ToPort(int32_t port) {
  if (std::in_range<uint16_t>(port)) return static_cast<uint16_t>(port);
  throw scenix::SocketError(scenix::Format("connect to port {0}", port), EINVAL);
}

void LogSendFailure(const char* step, const std::exception& failure) {
  if (const auto* error = dynamic_cast<const scenix::SocketError*>(&failure)) {
    scenix::Log::Error("{0} error>>:{1} {2} {3} {3}", step, error->GetCode(), error->GetName(),
                       error->what());
  } else {
    scenix::Log::Error("{0} error:{1}", step, failure.what());
  }
}

namespace {

void SetScriptSink(const scenix::SharedRef<ISocketClient>& client,
                   const scenix::LuaReference& sink) {
  client->SetSink(SinkFromScript(sink));
}

using enum SOCKET_ERROR;
const bool kReasons =
    scenix::RegisterEnum<SOCKET_ERROR, SOCKET_ERROR_NON, SOCKET_ERROR_CONNECT_FAIL,
                         SOCKET_ERROR_CONNECT_CLOSE, SOCKET_ERROR_CONNECT_ERROR,
                         SOCKET_ERROR_NO_CONNECT, SOCKET_ERROR_SERVER_DISCONNECT,
                         SOCKET_ERROR_CLIENT_DISCONNECT, SOCKET_ERROR_CLIENT_HANDSHAKE_TIMEOUT,
                         SOCKET_ERROR_SERVER_HANDSHAKE_DISCONNECT, SOCKET_ERROR_MAX>();
const auto kISocketSink = scenix::Register<ISocketSink>();
const auto kISocketClient = scenix::Register<ISocketClient>()
                                .Method<&ISocketClient::CreateConnection>()
                                .MethodNamed<&SetScriptSink>("SetSink")
                                .Step<&ISocketClient::SetSink>()
                                .Method<&ISocketClient::SetSocketID>()
                                .Method<&ISocketClient::Send>()
                                .Method<&ISocketClient::Disconnect>()
                                .Method<&ISocketClient::Close>()
                                .Method<&ISocketClient::CanClose>()
                                .Method<&ISocketClient::Update>();

}  // namespace

}  // namespace Druv::Base
