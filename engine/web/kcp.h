#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/byte_stream.h"

namespace scenix {

// One side of a conversation in the KCP protocol: whole messages, in order and once each, over
// datagrams that get lost, repeated and overtaken. It runs in the protocol's fast mode: no delay, a
// flush each 10 ms, a new try after two later acknowledgements, and no congestion control.
//
// It has neither socket nor clock. Times are milliseconds that may wrap. One thread at a time.
class Kcp {
 public:
  using Output = std::function<void(std::span<const uint8_t> datagram)>;

  Kcp(uint32_t conversation, Output output);

  // Throws Error for a message that needs more segments than the other side's window holds.
  void Send(std::span<const uint8_t> message);
  // Takes any datagram. False when it is damaged or of another conversation.
  bool Input(std::span<const uint8_t> datagram);

  std::optional<size_t> PeekSize() const;   // of the next message, once it is whole
  void Receive(std::span<uint8_t> buffer);  // takes it out; throws Error without one that fits

  void Update(uint32_t now);           // sends what is due
  uint32_t Check(uint32_t now) const;  // when that will next be

 private:
  enum class Command : uint8_t { Push = 81, Acknowledge, AskWindow, TellWindow };

  struct Segment {
    uint32_t number = 0;
    uint8_t following = 0;  // further segments of the same message
    Bytes data = {};
    // Of one that is sent.
    uint32_t tries = 0;
    uint32_t patience = 0;
    uint32_t resendAt = 0;
    uint32_t overtaken = 0;  // how often later ones were acknowledged
  };
  struct Receipt {
    uint32_t number;
    uint32_t sentAt;
  };

  void TakeSegment(Segment segment, uint32_t sentAt);
  void PassOnInOrder();
  void TakeReceipt(const Receipt& receipt);
  void MeasureRoundTrip(int32_t milliseconds);

  void Flush();
  void ProbeWindow();
  bool IsDue(Segment& segment) const;
  void Write(Command command, const Segment& segment, uint32_t time);
  void SendDatagram();

  const uint32_t conversation_;
  const Output output_;
  ByteWriter datagram_;
  uint32_t now_ = 0;
  std::optional<uint32_t> flushAt_;

  std::deque<Segment> unsent_;
  std::deque<Segment> inFlight_;
  uint32_t nextToSend_ = 0;
  uint32_t peerWindow_;
  int32_t roundTrip_ = 0;
  int32_t roundTripSpread_ = 0;
  uint32_t patience_;
  uint32_t probePause_ = 0;  // 0: the peer has room
  uint32_t probeAt_ = 0;

  std::deque<Segment> early_;  // by number
  std::deque<Segment> inOrder_;
  uint32_t nextToReceive_ = 0;
  std::vector<Receipt> receipts_;
  bool mustTellWindow_ = false;
};

}  // namespace scenix
