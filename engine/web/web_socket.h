#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/web/tls_stream.h"
#include "engine/web/web_address.h"

struct wslay_event_context;

namespace scenix {

// The client's side of a WebSocket. It needs no thread: each frame begins with what can be done
// without waiting, and the listener is called from there. Main thread.
class WebSocket {
 public:
  static constexpr int32_t kNormalClosure = 1000;
  static constexpr int32_t kConnectionLost = 1006;

  // Either onError comes, and nothing else; or onOpen, the messages, and at last onClose.
  struct Listener {
    Delegate<void()> onOpen = {};
    Delegate<void(const Bytes& message)> onMessage = {};  // binary or text
    Delegate<void(int32_t status, const std::string& reason)> onClose = {};
    Delegate<void(const std::string& reason)> onError = {};
    Delegate<bool()> hasRoom = {};  // when it says no, nothing is read in this frame
  };

  // Begins to connect, without a time-out. The engine holds the socket until it has closed. Throws
  // Error for what is no "ws" or "wss" address.
  static SharedRef<WebSocket> Open(const std::string& url, Listener listener);

  // One binary message. Throws Error when the socket isn't open.
  void Send(std::span<const uint8_t> message);
  // The listener hears no more. What was sent still leaves, and a goodbye after it.
  void Close() noexcept;

  // What the server has to answer to a client's key.
  static std::string AcceptanceOf(const std::string& key);

 private:
  enum class State { Connecting, Greeting, Open, Closing, Closed };
  struct Release {
    void operator()(wslay_event_context* frames) const noexcept;
  };

  WebSocket(WebAddress address, Listener listener);

  static void AdvanceAll();
  void Advance();
  void Connect();
  void ReadGreeting();
  void StartFrames();
  void ExchangeFrames();
  void End(int32_t status, const std::string& reason);
  void ReadSocket();
  void WriteSocket();

  const WebAddress address_;
  Listener listener_;
  State state_ = State::Connecting;
  std::string key_;
  double closingSince_ = 0;

  TcpSocket socket_;
  std::optional<TlsStream> tls_;
  SocketStream* stream_ = &socket_;
  std::string incoming_;
  size_t taken_ = 0;  // of that, by the frames
  std::string outgoing_;
  std::optional<std::string> lost_;  // why the connection has ended

  std::unique_ptr<wslay_event_context, Release> frames_;
  std::vector<Bytes> messages_;
  std::string closeReason_;
};

}  // namespace scenix
