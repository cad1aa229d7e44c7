#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include <netinet/in.h>

#include "assets/download/socket_poller.h"
#include "engine/base/error.h"

namespace Druv::Base {

// A failure that the system reported for a socket, with its number.
class SocketError : public scenix::Error {
 public:
  SocketError(const std::string& tried, int code);
  int GetCode() const noexcept { return code_; }

 private:
  int code_;
};

// An IPv4 stream socket whose calls never block: each does what it can and answers what it has to
// wait for before it is called again. Failures throw SocketError.
class TcpSocket {
 public:
  TcpSocket();
  ~TcpSocket();
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  // Finds the host's addresses and connects to the first that answers.
  SocketWait Connect(const std::string& host, uint16_t port);
  SocketWait Send(const uint8_t* data, int size, int& sent);
  SocketWait Receive(uint8_t* buffer, int size, int& received);  // 0 received: the other side ended

  bool IsConnected() const noexcept { return isConnected_; }
  // Whether an idle connection can carry another exchange: still open, with nothing left to read.
  bool IsIdle() const noexcept;
  int GetDescriptor() const noexcept { return fd_; }
  void Close() noexcept;

 private:
  class Lookup;
  bool StartNext(uint16_t port);

  int fd_ = -1;
  bool isConnected_ = false;
  int lastError_ = 0;
  std::unique_ptr<Lookup> lookup_;
  std::vector<in_addr> addresses_;  // not tried yet, the next one last
};

}  // namespace Druv::Base
