/*
 * Starts nginx in a folder of its own and stops it with the object. The constructor's order
 * matters: nginx reads the certificates when it starts, and the configuration needs the port
 * numbers that the listening sockets got. The sockets pass to the child process, and the
 * constructor returns once the server has answered a first request. Stop waits for the process to
 * end.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/file.h"

namespace Druv::Base {

// For tests and measurements: a real web server that serves the folder "files" below `folder`, over
// HTTP and over TLS for "localhost". Its log, "sent.log", has the path and the bytes of each body.
class TestNginx {
 public:
  explicit TestNginx(const std::filesystem::path& folder) : folder_(folder) {
    std::filesystem::create_directories(folder / "files");
    MakeCertificates();
    // The server inherits sockets that listen already, so nobody has to find free ports.
    const int http = Listen(httpPort_);
    // Neither socket is marked close-on-exec, so the descriptors stay open in the spawned process
    // under the same numbers.
    const int https = Listen(httpsPort_);
    // Doubled braces are literal ones for fmt. "daemon off" keeps nginx in the spawned process, so
    // that process_ is the one to signal and wait for. A log line looks like "/a.bin 1234".
    scenix::WriteFileAtomic(folder / "nginx.conf",
                            fmt::format(R"(
daemon off; user root; worker_processes 2; pid {0}/pid; error_log {0}/error.log;
events {{ worker_connections 256; }}
http {{
  log_format sent '$request_uri $body_bytes_sent'; access_log {0}/sent.log sent;
  keepalive_requests 100000;
  client_body_temp_path {0}/t1; proxy_temp_path {0}/t2; fastcgi_temp_path {0}/t3;
  uwsgi_temp_path {0}/t4; scgi_temp_path {0}/t5;
  server {{
    listen 127.0.0.1:{1}; listen 127.0.0.1:{2} ssl; root {0}/files;
    ssl_certificate {0}/server.pem; ssl_certificate_key {0}/server.key;
  }}
}})",
                                        folder.string(), httpPort_, httpsPort_));
    const std::string config = folder / "nginx.conf";
    // nginx takes inherited listeners from this variable, for example "NGINX=5;6;", and matches
    // them to the "listen" lines by address. It is the child's whole environment.
    const std::string sockets = fmt::format("NGINX={};{};", http, https);
    const std::string log = folder / "error.log";
    const char* arguments[] = {"nginx", "-e", log.c_str(), "-c", config.c_str(), nullptr};
    const char* environment[] = {sockets.c_str(), nullptr};
    const int error = posix_spawn(&process_, "/usr/sbin/nginx", nullptr, nullptr,
                                  const_cast<char**>(arguments), const_cast<char**>(environment));
    // With these copies closed, the child alone holds the listeners. If it dies, a connection
    // breaks instead of waiting forever in WaitForAnswer.
    close(http);
    close(https);
    if (error != 0) throw std::runtime_error("can't start nginx");
    WaitForAnswer();
  }
  TestNginx(const TestNginx&) = delete;
  ~TestNginx() { Stop(); }

  // After this the log is complete.
  void Stop() {
    // Makes a second call harmless, such as the destructor's after an explicit Stop. kill with 0
    // would signal the caller's whole process group.
    if (process_ == 0) return;
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
    process_ = 0;
  }

  std::string GetHttpUrl() const { return fmt::format("http://127.0.0.1:{}/", httpPort_); }
  std::string GetHttpsUrl() const { return fmt::format("https://localhost:{}/", httpsPort_); }
  std::string GetAuthority() const { return *scenix::TryReadText(folder_ / "authority.pem"); }

 private:
  // Makes a self-signed authority, then a server certificate signed by it. "-copy_extensions copy"
  // carries the subjectAltName over from the request; without it the certificate would lack the
  // name that clients compare.
  void MakeCertificates() const {
    const std::string script = fmt::format(
        "cd '{}' && exec 2>/dev/null && new='openssl req -newkey ec -pkeyopt "
        "ec_paramgen_curve:P-256 -nodes' && "
        "$new -x509 -subj /CN=authority -keyout authority.key -out authority.pem && "
        "$new -subj /CN=localhost -addext subjectAltName=DNS:localhost -keyout server.key "
        "-out server.csr && openssl x509 -req -in server.csr -CA authority.pem -CAkey "
        "authority.key -CAcreateserial -copy_extensions copy -out server.pem",
        folder_.string());
    if (std::system(script.c_str()) != 0) throw std::runtime_error("can't make certificates");
  }

  static int Listen(int& port) {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);  // as nginx expects them
    // Port 0 lets the system choose a free one, which getsockname then reads back.
    sockaddr_in address = MakeAddress(0);
    socklen_t size = sizeof address;
    if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        listen(listener, 64) != 0 ||
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
      throw std::runtime_error("can't listen");
    }
    port = ntohs(address.sin_port);
    return listener;
  }

  // The sockets take connections at once, but a transfer waits only 5 s for its answer.
  void WaitForAnswer() const {
    const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in address = MakeAddress(httpPort_);
    const std::string_view request = "GET / HTTP/1.0\r\n\r\n";
    char answer;
    // recv blocks until a worker has accepted and replied. One byte is enough, whatever the
    // status.
    const bool isThere =
        connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        send(connection, request.data(), request.size(), MSG_NOSIGNAL) > 0 &&
        recv(connection, &answer, 1, 0) == 1;
    close(connection);
    if (!isThere) throw std::runtime_error("nginx doesn't answer");
  }

  static sockaddr_in MakeAddress(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(static_cast<uint16_t>(port));
    return address;
  }

  const std::filesystem::path folder_;
  int httpPort_ = 0;
  int httpsPort_ = 0;
  pid_t process_ = 0;
};

}  // namespace Druv::Base
