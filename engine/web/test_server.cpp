/*
 * A small HTTP/1.1 server for tests, plain or over TLS, whose answers come from a handler and can
 * be delayed, cut short, held open or given a false length. One thread accepts connections and
 * starts a thread for each, which reads a request, records it, calls the handler and sends the
 * answer until one side ends. The mutex guards the records and the list of open sockets. The
 * destructor shuts those sockets down to wake the threads before it joins them.
 */
#include "engine/web/test_server.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string_view>
#include <utility>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <netinet/tcp.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/text.h"

namespace scenix {

// One accepted connection, plain or with TLS.
class TestServer::Connection {
 public:
  // The TLS handshake blocks here, in the connection's own thread. If it fails, usable_ turns
  // false and Serve reads no request.
  Connection(int socket, SSL_CTX* context) : socket_(socket) {
    if (context == nullptr) return;
    tls_.reset(SSL_new(context));
    SSL_set_fd(tls_.get(), socket);
    usable_ = SSL_accept(tls_.get()) == 1;
  }

  bool IsUsable() const noexcept { return usable_; }

  // The name that the client asked for in the TLS handshake; empty without TLS or when it sent
  // none.
  std::string GetServerName() const {
    const char* name = tls_ ? SSL_get_servername(tls_.get(), TLSEXT_NAMETYPE_host_name) : nullptr;
    return name == nullptr ? "" : name;
  }

  // False when the client has closed.
  bool ReadMore(std::string& text) {
    char buffer[16 * 1024];
    const ssize_t got = tls_ ? SSL_read(tls_.get(), buffer, sizeof buffer)
                             : recv(socket_, buffer, sizeof buffer, 0);
    if (got <= 0) return false;
    text.append(buffer, static_cast<size_t>(got));
    return true;
  }

  bool Write(std::string_view text) {
    // A call may take only a part of the text, so the rest is offered again.
    while (!text.empty()) {
      const ssize_t sent = tls_ ? SSL_write(tls_.get(), text.data(), static_cast<int>(text.size()))
                                : send(socket_, text.data(), text.size(), MSG_NOSIGNAL);
      if (sent <= 0) return false;
      text.remove_prefix(static_cast<size_t>(sent));
    }
    return true;
  }

  // Tells the end properly, so that the client doesn't take it for a cut.
  void Finish() {
    if (tls_) SSL_shutdown(tls_.get());
  }

  // Reads and drops what the client sends, so the connection stays open until the client gives up
  // or the destructor shuts it down.
  void HoldUntilClosed() {
    std::string ignored;
    while (ReadMore(ignored)) ignored.clear();
  }

 private:
  struct Free {
    void operator()(SSL* tls) const noexcept { SSL_free(tls); }
  };
  // Not owned: Serve closes it after this object is gone.
  int socket_;
  std::unique_ptr<SSL, Free> tls_;
  bool usable_ = true;
};

namespace {

// The next request out of `received`, which may hold the beginning of the one after it. Empty when
// the client has closed.
template <class Connection>
std::optional<TestServer::Request> ReadRequest(Connection& connection, std::string& received) {
  size_t end;
  while ((end = received.find("\r\n\r\n")) == std::string::npos) {
    if (!connection.ReadMore(received)) return std::nullopt;
  }
  TestServer::Request request;
  request.serverName = connection.GetServerName();
  // The head keeps its closing blank line. For "GET / HTTP/1.1\r\nHost: a\r\n\r\n" the search
  // gives 23, and 27 bytes move from `received` to the head.
  request.head = received.substr(0, end + 4);
  received.erase(0, end + 4);
  for (const std::string& line : Split(request.head, '\n')) {
    const size_t colon = line.find(':');
    // An empty method marks the first line, which holds method and target.
    if (request.method.empty()) {
      const std::vector<std::string> words = Split(line, ' ');
      request.method = words.at(0);
      request.target = words.at(1);
    } else if (colon != std::string::npos) {
      // Only the first colon divides, and the trimming removes the \r that Split leaves: "Host:
      // a:80\r" gives "Host" and "a:80".
      request.headers.emplace_back(line.substr(0, colon), Trim(line).substr(colon + 1));
      request.headers.back().second = Trim(request.headers.back().second);
    }
  }
  const std::string* length = FindHeader(request.headers, "Content-Length");
  // Without the header the body counts as empty, and what follows is left for the next request.
  const size_t size = length == nullptr ? 0 : std::stoul(*length);
  while (received.size() < size) {
    if (!connection.ReadMore(received)) return std::nullopt;
  }
  request.body = received.substr(0, size);
  received.erase(0, size);
  return request;
}

// Cuts the body to a range. With 10 bytes, "bytes=2-4" gives from 2 and last 4, so 3 bytes and
// "bytes 2-4/10"; "bytes=7-" has no end and runs to byte 9.
void ApplyRange(const TestServer::Request& request, TestServer::Answer& answer) {
  const std::string* range = FindHeader(request.headers, "Range");
  if (!answer.ranges || range == nullptr || !range->starts_with("bytes=")) return;
  const size_t size = answer.body.size();
  size_t read = 0;
  const size_t from = std::stoul(range->substr(6), &read);
  const std::string to = range->substr(6 + read + 1);
  // This also catches an empty body, for which size - 1 below would wrap around.
  if (from >= size) {
    answer.status = 416;
    answer.headers.emplace_back("Content-Range", fmt::format("bytes */{}", size));
    answer.body.clear();
    return;
  }
  const size_t last = to.empty() ? size - 1 : std::min<size_t>(std::stoul(to), size - 1);
  answer.status = 206;
  answer.headers.emplace_back("Content-Range", fmt::format("bytes {}-{}/{}", from, last, size));
  answer.body = answer.body.substr(from, last - from + 1);
}

std::string_view ReasonOf(int status) {
  switch (status) {
    case 200:
      return "OK";
    case 206:
      return "Partial Content";
    case 302:
      return "Found";
    case 404:
      return "Not Found";
    default:
      return "Status";
  }
}

std::string MakeHead(const TestServer::Answer& answer) {
  std::string head = fmt::format("HTTP/1.1 {} {}\r\n", answer.status, ReasonOf(answer.status));
  for (const auto& [name, value] : answer.headers) head += fmt::format("{}: {}\r\n", name, value);
  // An announced length replaces the real one, even if it is wrong. A negative one leaves the
  // header out, and the client has to take the close for the end.
  const auto announced = answer.announced.value_or(static_cast<int64_t>(answer.body.size()));
  if (answer.chunked)
    head += "Transfer-Encoding: chunked\r\n";
  else if (announced >= 0)
    head += fmt::format("Content-Length: {}\r\n", announced);
  return head + "\r\n";
}

// Each chunk has its size in hex before it: 2500 bytes become chunks of 3e8, 3e8 and 1f4, and a
// chunk of size 0 ends the body.
std::string MakeChunks(std::string_view body) {
  constexpr size_t kChunk = 1000;
  std::string chunks;
  for (; !body.empty(); body.remove_prefix(std::min(kChunk, body.size()))) {
    const std::string_view chunk = body.substr(0, kChunk);
    chunks += fmt::format("{:x}\r\n{}\r\n", chunk.size(), chunk);
  }
  return chunks + "0\r\n\r\n";
}

// False when the connection ends with this answer.
template <class Connection>
bool SendAnswer(Connection& connection, const TestServer::Request& request,
                TestServer::Answer answer) {
  std::this_thread::sleep_for(answer.delay);
  // A raw answer goes out as it is, without a head, and ends the connection.
  if (answer.raw) {
    connection.Write(*answer.raw);
    return false;
  }
  // The range must be applied before the head is made, because it changes the status, the headers
  // and the length.
  ApplyRange(request, answer);
  const std::string head = MakeHead(answer);
  if (answer.chunked) answer.body = MakeChunks(answer.body);
  std::string_view body = answer.body;
  // HEAD gets the same head, with the length of the body it doesn't receive.
  if (request.method == "HEAD") body = {};
  // The smaller limit counts, and without either the body is whole. The head was made before, so
  // Content-Length still names the full size and the client can notice the gap. For chunks the
  // limit includes their framing.
  body = body.substr(
      0, std::min(answer.cutAfter.value_or(SIZE_MAX), answer.holdAfter.value_or(SIZE_MAX)));
  if (!connection.Write(head)) return false;
  // With a pause the body goes out byte by byte; nothing is left then for the Write below.
  for (; answer.pause.count() > 0 && !body.empty(); body.remove_prefix(1)) {
    if (!connection.Write(body.substr(0, 1))) return false;
    std::this_thread::sleep_for(answer.pause);
  }
  // A cut skips Finish, so over TLS the client gets no proper end.
  if (!connection.Write(body) || answer.cutAfter) return false;
  if (answer.holdAfter) {
    connection.HoldUntilClosed();
    return false;
  }
  // After an announced length the connection can't be used again, as the client may read up to the
  // close or expect a different number of bytes.
  if (!answer.announced) return true;
  connection.Finish();
  return false;
}

}  // namespace

TestServer::TestServer(Handler handler, const std::string& tlsHost)
    : handler_(std::move(handler)),
      tls_(tlsHost.empty() ? nullptr : TestAuthority::Get().MakeServerContext(tlsHost)),
      listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  // Port 0 lets the system choose a free one, which getsockname reads back.
  if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
      listen(listener_, 64) != 0 ||
      getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
    throw std::runtime_error("test server can't listen");
  }
  port_ = ntohs(address.sin_port);
  // SSL_write has no counterpart to MSG_NOSIGNAL, so the signal is ignored for the whole process.
  signal(SIGPIPE, SIG_IGN);  // TLS writes without asking
  accepting_ = std::thread([this] { Accept(); });
}

TestServer::~TestServer() {
  {
    // With the flag and the list under one lock, a connection accepted at this moment is either in
    // open_ and shut down here, or Accept sees closing_ and closes it. The lock must be free again
    // before the joins, since Serve takes it at its end.
    std::lock_guard lock(mutex_);
    closing_ = true;
    for (const int connection : open_) shutdown(connection, SHUT_RDWR);
  }
  shutdown(listener_, SHUT_RDWR);
  // Joined first, because only Accept adds to threads_; after that the loop can go through them
  // without a lock.
  accepting_.join();
  for (std::thread& thread : threads_) thread.join();
  close(listener_);
}

std::string TestServer::Url(std::string_view path, std::string_view host) const {
  return fmt::format("{}://{}:{}{}", tls_ ? "https" : "http", host, port_, path);
}

std::vector<TestServer::Request> TestServer::GetRequests() const {
  std::lock_guard lock(mutex_);
  // A copy, since other threads may go on adding requests.
  return requests_;
}

int TestServer::GetMostConnections() const {
  std::lock_guard lock(mutex_);
  return mostOpen_;
}

void TestServer::Accept() {
  for (;;) {
    const int connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) return;
    const int on = 1;  // the end of an answer doesn't wait until its beginning has arrived
    setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    std::lock_guard lock(mutex_);
    if (closing_) {
      close(connection);
      return;
    }
    open_.push_back(connection);
    mostOpen_ = std::max(mostOpen_, static_cast<int>(open_.size()));
    // threads_ only grows while the server accepts, so numbers start at 1 and aren't used twice.
    threads_.emplace_back([this, connection, number = static_cast<int>(threads_.size()) + 1] {
      Serve(connection, number);
    });
  }
}

void TestServer::Serve(int socket, int number) {
  {
    // This scope ends before the socket is closed, so the TLS state is freed while its descriptor
    // is still valid.
    Connection connection(socket, tls_.get());
    std::string received;
    while (connection.IsUsable()) {
      auto request = ReadRequest(connection, received);
      if (!request) break;
      request->connection = number;
      {
        // Recorded before the handler runs, so a client that has its answer finds the request in
        // GetRequests. The lock isn't held during the handler, so a slow one doesn't hold up other
        // connections.
        std::lock_guard lock(mutex_);
        requests_.push_back(*request);
      }
      if (!SendAnswer(connection, *request, handler_(*request))) break;
    }
  }
  // Removing and closing happen under one lock; otherwise the destructor could shut down a
  // descriptor number that the system has already given to something else.
  std::lock_guard lock(mutex_);
  std::erase(open_, socket);
  close(socket);
}

}  // namespace scenix
