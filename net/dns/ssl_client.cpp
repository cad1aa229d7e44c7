#include "net/dns/ssl_client.h"

#include <atomic>
#include <cerrno>
#include <optional>

#include "core/runtime/worker_tasks.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/web/http_head.h"
#include "engine/web/tls_stream.h"
#include "engine/web/web_address.h"
#include "net/dns/dns_logger.h"

namespace Kelvo::Network::DNS {

using scenix::Format;
using scenix::SocketWait;
using Logger = KelvoDNSLogger;
using SslResult = KelvoDNSSslClient::HttpResult;

namespace {

constexpr std::chrono::milliseconds kDefaultTimeout(30'000);
constexpr size_t kLoggedOfAnswer = 500;

// A connection whose calls block, each for `patience` at most.
class Connection {
 public:
  Connection(std::chrono::milliseconds patience, std::stop_token stop)
      : patience_(patience), onStop_(stop, [this] { stopped_.Raise(); }) {}

  // False when it took too long.
  bool Connect(const std::string& host, uint16_t port) {
    return Finish([&] { return socket_.Connect(host, port); });
  }

  std::string StartTls(const std::string& host) {
    stream_ = &tls_.emplace(socket_, host);
    Do("open a safe connection", [&] { return tls_->Handshake(); });
    return tls_->GetProtocol();
  }

  void Write(std::span<const uint8_t> rest) {
    for (int sent = 0; !rest.empty(); rest = rest.subspan(sent)) {
      Do("send the request", [&] { return stream_->Send(rest.data(), rest.size(), sent); });
    }
  }

  size_t Read(std::span<uint8_t> buffer) {
    int size = 0;
    Do("receive the answer", [&] { return stream_->Receive(buffer.data(), buffer.size(), size); });
    return size;
  }

 private:
  bool Finish(const std::function<SocketWait()>& step) {
    while (const SocketWait wait = step()) {
      const scenix::Waited waited = WaitFor(wait, stopped_, patience_);
      if (waited == scenix::Waited::Stopped) throw scenix::Error("the request was given up");
      if (waited == scenix::Waited::TimedOut) return false;
    }
    return true;
  }

  void Do(const char* what, const std::function<SocketWait()>& step) {
    if (!Finish(step)) throw scenix::SocketError(what, ETIMEDOUT);
  }

  const std::chrono::milliseconds patience_;
  scenix::WakeUp stopped_;
  const std::stop_callback<std::function<void()>> onStop_;
  scenix::TcpSocket socket_;
  std::optional<scenix::TlsStream> tls_;
  scenix::SocketStream* stream_ = &socket_;
};

std::string WithoutSecrets(const std::string& head) {
  std::vector<std::string> lines = scenix::Split(head, '\n');
  for (std::string& line : lines) {
    const std::string name = line.substr(0, line.find(':'));
    const std::string lower = scenix::ToLower(name);
    if (lower == "authorization" || lower == "proxy-authorization" || lower == "cookie") {
      line = name + ": ***\r";
    }
  }
  return scenix::Join(lines, "\n");
}

SslResult Failed(const std::exception& error) {
  Logger::LogError("SslClient", std::string("Request failed: ") + error.what());
  const bool ofSocket = dynamic_cast<const scenix::SocketError*>(&error) != nullptr;
  return {.Error = Format("{0}: {1}", ofSocket ? "SocketError" : "Error", error.what())};
}

}  // namespace

scenix::Routine KelvoDNSSslClient::SendRequest(std::string url, std::string originalHost,
                                               std::string method, TextMap headers,
                                               scenix::Bytes bodyData, int64_t timeoutMs,
                                               Completion callback) {
  struct Outcome {
    SslResult result;
    std::atomic<bool> isThere = false;  // set last
  };
  const auto outcome = std::make_shared<Outcome>();
  const auto timeout = timeoutMs < 1 ? kDefaultTimeout : std::chrono::milliseconds(timeoutMs);
  Druv::Base::WorkerTasks::Run([=](std::stop_token stop) {
    try {
      outcome->result = ExecuteRequest(url, originalHost, method, headers, bodyData, timeout, stop);
    } catch (const std::exception& error) {
      if (!stop.stop_requested()) outcome->result = Failed(error);
    }
    outcome->isThere = true;
  });
  do {
    co_await scenix::NextFrame();
  } while (!outcome->isThere);
  if (callback) callback(outcome->result);
}

SslResult KelvoDNSSslClient::ExecuteRequest(const std::string& url, std::string originalHost,
                                            std::string method, const TextMap& headers,
                                            const scenix::Bytes& bodyData,
                                            std::chrono::milliseconds timeout,
                                            std::stop_token stop) {
  const auto address = scenix::WebAddress::Parse(url);
  if (originalHost.empty()) originalHost = address.host;
  method = method.empty() ? "GET" : scenix::ToUpper(method);
  Logger::LogDebug(Format("[SslClient] {0} {1} (Connect: {2}:{3}, SNI: {4})", method, url,
                          address.host, address.port, originalHost));

  Connection connection(timeout, stop);
  if (!connection.Connect(address.host, address.port)) return {.Error = "TCP connection timeout"};
  if (address.scheme == "https") {
    const std::string protocol = connection.StartTls(originalHost);
    Logger::LogDebug(Format("[SslClient] TLS handshake success (SNI: {0}, Protocol: {1})",
                            originalHost, protocol));
  }

  const std::string head =
      BuildHttpRequest(method, address.pathAndQuery, originalHost, address.port, headers, bodyData);
  Logger::LogDebug("[SslClient] HTTP Request:\n" + Preview(WithoutSecrets(head), kLoggedOfAnswer));
  connection.Write(scenix::Bytes(head.begin(), head.end()));
  connection.Write(bodyData);

  SslResult result = ReadHttpResponse(
      [&](std::span<uint8_t> buffer) { return connection.Read(buffer); }, method == "HEAD");
  Logger::LogDebug(Format("[SslClient] Response: HTTP {0}, Body: {1} bytes", result.HttpCode,
                          result.ContentLength));
  return result;
}

std::string KelvoDNSSslClient::BuildHttpRequest(const std::string& method,
                                                const std::string& pathAndQuery,
                                                const std::string& host, uint16_t port,
                                                const TextMap& headers,
                                                const scenix::Bytes& bodyData) {
  scenix::CheckHeader(method, pathAndQuery);  // the first line keeps the same rules
  std::string head = method + " " + pathAndQuery + " HTTP/1.1\r\n";
  const auto add = [&](const std::string& name, const std::string& value) {
    scenix::CheckHeader(name, value);
    head += name + ": " + value + "\r\n";
  };
  add("Host", scenix::HostLineValue(host, port));
  add("User-Agent", "KelvoDNSSslClient/1.0 (Scenix)");
  if (!scenix::FindHeader({headers.begin(), headers.end()}, "accept")) add("Accept", "*/*");
  add("Connection", "close");
  for (const auto& [name, value] : headers) {
    const std::string lower = scenix::ToLower(name);
    if (!name.empty() && lower != "host" && lower != "content-length") add(name, value);
  }
  if (!bodyData.empty()) add("Content-Length", scenix::ToText(bodyData.size()));
  return head + "\r\n";
}

namespace {
using SslResult = KelvoDNSSslClient::HttpResult;
const auto kSslResult = scenix::Register<SslResult>()
                            .Field<&SslResult::Success>()
                            .Field<&SslResult::HttpCode>()
                            .Field<&SslResult::Data>()
                            .Field<&SslResult::Body>()
                            .Field<&SslResult::Headers>()
                            .Field<&SslResult::Error>()
                            .Field<&SslResult::ContentLength>();
const auto kKelvoDNSSslClient = scenix::Register<KelvoDNSSslClient>()
                                    .Step<&KelvoDNSSslClient::SendRequest>()
                                    .Step<&KelvoDNSSslClient::BuildHttpRequest>();
}  // namespace

}  // namespace Kelvo::Network::DNS
