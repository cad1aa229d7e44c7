#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/web/test_authority.h"
#include "engine/web/web_request.h"

namespace scenix {

// A small HTTP server for tests, on a port of this machine that the system chooses. It answers each
// request as the handler says, faults included, and serves many connections at once.
//
//   TestServer server([](const TestServer::Request& request) {
//     return TestServer::Answer{.body = "hello", .cutAfter = 3};
//   });
//   Get(server.Url("/file"));
class TestServer {
 public:
  struct Request {
    std::string method;
    std::string target;  // path and query, as sent
    WebHeaders headers;
    std::string head;  // as it came, with the empty line
    std::string body;
    std::string serverName;  // that TLS was asked for
    int connection = 0;      // which of the server's connections it came over, from 1 on
  };

  struct Answer {
    int status = 200;
    WebHeaders headers = {};
    std::string body = {};
    // Answers "Range: bytes=a-b" and "bytes=a-" with 206 and that part, or with 416.
    bool ranges = false;
    // Announces this length instead of the true one; -1: none, the end of the connection is the end
    // of the body.
    std::optional<int64_t> announced = {};
    bool chunked = false;
    std::chrono::milliseconds delay{0};    // before the answer
    std::chrono::milliseconds pause{0};    // after each byte of the body
    std::optional<size_t> cutAfter = {};   // closes the connection after so many bytes of the body
    std::optional<size_t> holdAfter = {};  // sends no more after them, but keeps the connection
    std::optional<std::string> raw = {};   // sends just this, then closes the connection
  };

  using Handler = std::function<Answer(const Request&)>;

  // With a `tlsHost` it speaks TLS only, with a certificate of the TestAuthority for that host.
  explicit TestServer(Handler handler, const std::string& tlsHost = {});
  TestServer(const TestServer&) = delete;
  ~TestServer();  // closes what is still open

  int GetPort() const noexcept { return port_; }
  // "http://127.0.0.1:4711/file", or with https and another host.
  std::string Url(std::string_view path, std::string_view host = "127.0.0.1") const;

  std::vector<Request> GetRequests() const;
  int GetMostConnections() const;  // that were open at once

 private:
  class Connection;

  void Accept();
  void Serve(int socket, int number);

  const Handler handler_;
  const SharedRef<SSL_CTX> tls_;
  int listener_;
  int port_;

  mutable std::mutex mutex_;  // guards what follows
  std::vector<Request> requests_;
  std::vector<int> open_;
  int mostOpen_ = 0;
  bool closing_ = false;

  std::vector<std::thread> threads_;  // of the accepting thread
  std::thread accepting_;
};

}  // namespace scenix
