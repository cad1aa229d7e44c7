#pragma once

#include <chrono>
#include <cstdint>
#include <string>

#include "engine/base/error.h"

namespace scenix {

// A failure that the system reported for a socket, with its number.
class SocketError : public Error {
 public:
  SocketError(const std::string& tried, int code);
  int GetCode() const noexcept { return code_; }
  std::string GetName() const;  // of the number: "ECONNREFUSED"

 protected:
  SocketError(int code, const std::string& message) : Error(message), code_(code) {}

 private:
  int code_;
};

// What an unfinished step on a connection waits for. Tests false when the step is finished.
struct SocketWait {
  int fd = -1;
  short events = 0;  // as poll() knows them
  explicit operator bool() const noexcept { return fd >= 0; }
};

// A connection whose calls never block: each does what it can and answers what it has to wait for
// before it is called again. Failures throw Error.
class SocketStream {
 public:
  virtual ~SocketStream() = default;
  virtual SocketWait Send(const uint8_t* data, int size, int& sent) = 0;
  // 0 received: the other side ended.
  virtual SocketWait Receive(uint8_t* buffer, int size, int& received) = 0;
};

// A descriptor that turns readable when it is raised. Any thread.
class WakeUp {
 public:
  WakeUp();
  ~WakeUp();
  WakeUp(const WakeUp&) = delete;
  WakeUp& operator=(const WakeUp&) = delete;

  void Raise() noexcept;
  void Lower() noexcept;
  SocketWait Wait() const noexcept;

 private:
  int fd_;
};

enum class Waited { Ready, TimedOut, Stopped };

// Blocks until `wait` is over, `patience` has passed or `stop` is raised.
Waited WaitFor(SocketWait wait, const WakeUp& stop,
               std::chrono::milliseconds patience = std::chrono::hours(24 * 365));

}  // namespace scenix
