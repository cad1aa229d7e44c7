/*
 * Drives the client end of WebSocket connections from the frame loop instead of from a thread of
 * its own. In each Input phase AdvanceAll takes the held sockets as far as they get, from
 * connecting over the HTTP upgrade to the exchange of frames, and then drops the closed ones.
 * Bytes pass through two buffers: ReadSocket and WriteSocket move them between the stream and
 * incoming_ or outgoing_, while the wslay callbacks move them between those buffers and the
 * frames. Received messages are first collected and handed to the listener once wslay has
 * returned. state_ decides which step may run, so changes to it must keep their place in the
 * order.
 */
#include "engine/web/web_socket.h"

#include <algorithm>

#include <fmt/core.h>
#include <openssl/rand.h>
#include <openssl/sha.h>
#include <wslay/wslay.h>

#include "engine/base/base64.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/web/http_head.h"

namespace scenix {

namespace {

constexpr size_t kBlockSize = 16 << 10;
// Checked before each block, so incoming_ can pass it by just under one block. It bounds what is
// buffered, including bytes left from earlier frames.
constexpr size_t kMostReadInAFrame = 1 << 20;
constexpr size_t kLargestGreeting = 64 << 10;
constexpr uint64_t kLargestMessage = 64 << 20;
constexpr size_t kMostUnsent = 64 << 20;  // answers to its pings included
constexpr double kGoodbyeSeconds = 2;

// Keeps a socket alive while it works, even if the caller drops its reference. It leaves the list
// after the pass in which it is found Closed.
std::vector<SharedRef<WebSocket>> sockets;

}  // namespace

void WebSocket::Release::operator()(wslay_event_context* frames) const noexcept {
  wslay_event_context_free(frames);
}

WebSocket::WebSocket(WebAddress address, Listener listener)
    : address_(std::move(address)), listener_(std::move(listener)) {}

SharedRef<WebSocket> WebSocket::Open(const std::string& url, Listener listener) {
  // The static is initialised once, so the two steps are added by the first call however many
  // sockets follow.
  [[maybe_unused]] static const bool entered = [] {
    FrameLoop::AddStep(FrameLoop::Phase::Input, &AdvanceAll);
    FrameLoop::AddStep(FrameLoop::Phase::Reset, [] { sockets.clear(); });
    return true;
  }();
  WebAddress address = WebAddress::Parse(url);
  if (address.scheme != "ws" && address.scheme != "wss") {
    throw Error(fmt::format("\"{}\" is no address of a WebSocket", url));
  }
  // Nothing touches the network yet. The first attempt comes with AdvanceAll, so a failure to
  // connect reaches onError and isn't thrown from here.
  return sockets.emplace_back(new WebSocket(std::move(address), std::move(listener)));
}

void WebSocket::AdvanceAll() {
  for (const auto& socket : Walk(sockets)) Guard([&] { socket->Advance(); });
  // Erasing waits until the walk is over, because a listener may close sockets in the middle of
  // it.
  std::erase_if(sockets, [](const auto& socket) { return socket->state_ == State::Closed; });
}

void WebSocket::Advance() {
  try {
    // These are separate tests and no else-chain: a socket can connect, finish its greeting and
    // exchange its first frames within one call.
    if (state_ == State::Connecting) Connect();
    if (state_ == State::Greeting) ReadGreeting();
  } catch (const Error& error) {
    // Close() empties listener_, so the callback is copied out first. It then runs when the socket
    // is already closed.
    const auto onError = listener_.onError;
    Close();
    if (onError) onError(error.what());
  }
  if (state_ == State::Open || state_ == State::Closing) ExchangeFrames();
}

void WebSocket::Connect() {
  // True means that the connection isn't there yet. The state stays Connecting, and the next frame
  // comes back to this line.
  if (!socket_.IsConnected() && socket_.Connect(address_.host, address_.port)) return;
  if (address_.scheme == "wss") {
    // Made once and kept, since the handshake can take several frames. From here on stream_ leads
    // through TLS, and ReadSocket and WriteSocket needn't know the difference.
    if (!tls_) stream_ = &tls_.emplace(socket_, address_.host);
    if (tls_->Handshake()) return;
  }
  uint8_t nonce[16];
  RAND_bytes(nonce, sizeof nonce);
  // 16 bytes become 24 characters. The key is kept because ReadGreeting compares the server's
  // answer with it.
  key_ = ToBase64(nonce);
  outgoing_ = fmt::format(
      "GET {} HTTP/1.1\r\nHost: {}\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
      "Sec-WebSocket-Key: {}\r\nSec-WebSocket-Version: 13\r\n\r\n",
      address_.pathAndQuery, HostLineValue(address_.host, address_.port), key_);
  state_ = State::Greeting;
}

// Appends the fixed text to the key as it was sent, still in Base64, and hashes both together. The
// 20 bytes of the digest become 28 characters.
std::string WebSocket::AcceptanceOf(const std::string& key) {
  const std::string text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";  // RFC 6455
  uint8_t digest[SHA_DIGEST_LENGTH];
  SHA1(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest);
  return ToBase64(digest);
}

void WebSocket::ReadGreeting() {
  const auto refuse = [&](const std::string& reason) {
    throw Error(fmt::format("can't open a WebSocket to {}: {}", address_.host, reason));
  };
  // The request may have left only in part in earlier frames, so each call first sends what
  // remains of it.
  WriteSocket();
  ReadSocket();
  const size_t end = incoming_.find(kEndOfHttpHead);
  if (end == std::string::npos) {
    // Looked at only while the head is incomplete: an answer that arrived whole counts even if the
    // server hung up right behind it.
    if (lost_) refuse(*lost_);
    if (incoming_.size() > kLargestGreeting) refuse("its answer has no end");
    return;
  }
  const HttpHead head = HttpHead::Parse(std::string_view(incoming_).substr(0, end));
  if (head.status != 101) refuse(fmt::format("it answers with the status {}", head.status));
  const std::string* acceptance = FindHeader(head.headers, "Sec-WebSocket-Accept");
  if (acceptance == nullptr || *acceptance != AcceptanceOf(key_))
    refuse("its answer is to another key");
  // What follows the head already belongs to frames. It stays in incoming_, and ExchangeFrames
  // reads it in this same frame.
  incoming_.erase(0, end + kEndOfHttpHead.size());
  StartFrames();
  // Set after StartFrames and before onOpen, because the listener may call Send at once, which
  // needs both the state and frames_.
  state_ = State::Open;
  if (listener_.onOpen) Guard(listener_.onOpen);
}

// The library only moves bytes between our buffers; nothing of ours runs or throws below it.
void WebSocket::StartFrames() {
  wslay_event_callbacks callbacks{};
  callbacks.recv_callback = [](wslay_event_context* frames, uint8_t* buffer, size_t room, int,
                               void* socket) -> ssize_t {
    WebSocket& self = *static_cast<WebSocket*>(socket);
    // Only taken_ moves forward here. ExchangeFrames cuts the used bytes off once, instead of
    // shifting the buffer after every small read.
    const size_t size = self.incoming_.copy(reinterpret_cast<char*>(buffer), room, self.taken_);
    self.taken_ += size;
    if (size > 0) return size;
    // Tells wslay that there is nothing more for now. Without it, -1 would count as a failure and
    // end the connection.
    wslay_event_set_error(frames, WSLAY_ERR_WOULDBLOCK);
    return -1;
  };
  callbacks.send_callback = [](wslay_event_context*, const uint8_t* data, size_t size, int,
                               void* socket) -> ssize_t {
    // Takes everything, so wslay never sees a slow server. That is noticed by the size of
    // outgoing_ in ExchangeFrames.
    static_cast<WebSocket*>(socket)->outgoing_.append(data, data + size);
    return size;
  };
  callbacks.genmask_callback = [](wslay_event_context*, uint8_t* mask, size_t size, void*) {
    return RAND_bytes(mask, static_cast<int>(size)) == 1 ? 0 : -1;
  };
  callbacks.on_msg_recv_callback = [](wslay_event_context*, const wslay_event_on_msg_recv_arg* got,
                                      void* socket) {
    WebSocket& self = *static_cast<WebSocket*>(socket);
    const std::span content(got->msg, got->msg_length);
    if (!wslay_is_ctrl_frame(got->opcode)) {
      self.messages_.emplace_back(content.begin(), content.end());
    } else if (got->opcode == WSLAY_CONNECTION_CLOSE && content.size() > 2) {
      self.closeReason_.assign(content.begin() + 2, content.end());  // behind the status
    }
  };
  wslay_event_context* frames = nullptr;
  // The context keeps `this` for its callbacks, so the socket must not change its address while
  // frames_ lives.
  if (wslay_event_context_client_init(&frames, &callbacks, this) != 0) throw std::bad_alloc();
  frames_.reset(frames);
  wslay_event_config_set_max_recv_msg_length(frames, kLargestMessage);
}

void WebSocket::ExchangeFrames() {
  wslay_event_context* frames = frames_.get();
  // Without room, bytes stay in the connection and slow the server down. The steps below still
  // run, so sending and the time limit for closing go on.
  if (!listener_.hasRoom || listener_.hasRoom()) ReadSocket();
  const bool isSound = wslay_event_recv(frames) == 0;
  incoming_.erase(0, std::exchange(taken_, 0));
  WriteSocket();
  // The listener is tested for each message, because onMessage may call Close(), after which the
  // rest of the batch is dropped.
  for (const Bytes& message : std::exchange(messages_, {})) {
    if (listener_.onMessage) Guard([&] { listener_.onMessage(message); });
  }

  // The order of these tests picks the reason that is told. A server often hangs up right after
  // its close frame, so that frame must win over lost_, or its status would be replaced by
  // kConnectionLost.
  if (wslay_event_get_close_received(frames)) {
    End(wslay_event_get_status_code_received(frames), closeReason_);
  } else if (!isSound || !wslay_event_get_read_enabled(frames)) {
    End(wslay_event_get_status_code_sent(frames), "the server breaks the protocol");
  } else if (lost_) {
    End(kConnectionLost, *lost_);
  } else if (outgoing_.size() > kMostUnsent) {
    End(kConnectionLost, "the server doesn't take what is sent");
  } else if (state_ == State::Closing && Time::SinceStartup() - closingSince_ > kGoodbyeSeconds) {
    End(kConnectionLost, "the server doesn't answer the goodbye");
  }
}

void WebSocket::End(int32_t status, const std::string& reason) {
  const auto onClose = listener_.onClose;
  // Must precede Close(), which would otherwise begin a goodbye on an Open socket. With Closed it
  // takes its last branch and releases the connection.
  state_ = State::Closed;
  Close();
  if (onClose) onClose(status, reason);
}

void WebSocket::Send(std::span<const uint8_t> message) {
  const wslay_event_msg binary = {WSLAY_BINARY_FRAME, message.data(), message.size()};
  // The state is tested first, as frames_ is still null before the greeting is done. wslay copies
  // the message into its queue, so the caller's bytes are needed only during the call.
  if (state_ != State::Open || wslay_event_queue_msg(frames_.get(), &binary) != 0) {
    throw Error("can't send to " + address_.host + ": the WebSocket isn't open");
  }
  WriteSocket();
}

// An Open socket goes to Closing and is held until the server answers or kGoodbyeSeconds pass. In
// earlier states there is nobody to say goodbye to, and the connection is cut at once. A second
// call while Closing changes nothing, so it can't extend the time limit.
void WebSocket::Close() noexcept {
  listener_ = {};
  if (state_ == State::Open) {
    state_ = State::Closing;
    closingSince_ = Time::SinceStartup();
    wslay_event_queue_close(frames_.get(), kNormalClosure, nullptr, 0);
    WriteSocket();
  } else if (state_ != State::Closing) {
    state_ = State::Closed;
    tls_.reset();
    socket_.Close();
  }
}

// A failure of these two is told after all that came before it.
void WebSocket::ReadSocket() {
  try {
    uint8_t block[kBlockSize];
    for (int size = 0; incoming_.size() < kMostReadInAFrame;
         incoming_.append(block, block + size)) {
      // True means that nothing is there at the moment. A size of 0 without it is the end of the
      // stream.
      if (stream_->Receive(block, sizeof block, size)) return;
      if (size == 0) throw Error("the server has hung up");
    }
  } catch (const Error& error) {
    lost_ = error.what();
  }
}

void WebSocket::WriteSocket() {
  // Turns queued messages, pongs and close frames into bytes in outgoing_. During the greeting
  // there are no frames yet, and only the request is sent.
  if (frames_) wslay_event_send(frames_.get());
  size_t written = 0;
  try {
    for (int sent = 0; written < outgoing_.size(); written += sent) {
      // 40,000 unsent bytes are offered as 16,384, 16,384 and 7,232 when each block is taken
      // whole. After a partial send, the next block begins behind the bytes that were taken.
      const auto size = static_cast<int>(std::min(outgoing_.size() - written, kBlockSize));
      if (stream_->Send(reinterpret_cast<const uint8_t*>(&outgoing_[written]), size, sent)) break;
    }
  } catch (const Error&) {
    written = outgoing_.size();  // reading comes to the same end
  }
  outgoing_.erase(0, written);
}

}  // namespace scenix
