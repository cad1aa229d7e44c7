/*
 * Cuts messages into numbered segments, repeats them until they are acknowledged, and joins those
 * that arrive into messages again. Outgoing segments go from unsent_ to inFlight_ as the peer's
 * window allows and leave it when acknowledged; incoming ones are sorted in early_ and move to
 * inOrder_ once no number is missing before them. Input and Receive only note what the peer must
 * be told. Nothing is sent outside a flush, so the caller has to keep calling Update.
 */
#include "engine/web/kcp.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/format.h"

// A datagram is a row of segments, each behind this header, little-endian:
//
//   conversation u32, command u8, following u8, free window u16, time u32, number u32,
//   first number not yet received u32, size u32
namespace scenix {

namespace {

constexpr size_t kHeaderSize = 24;
constexpr size_t kDatagramSize = 1400;
constexpr size_t kSegmentSize = kDatagramSize - kHeaderSize;
constexpr uint32_t kSendWindow = 32;
constexpr uint32_t kReceiveWindow = 128;

constexpr int32_t kInterval = 10;
constexpr uint32_t kOvertakenTooOften = 2;
constexpr uint32_t kMostEarlyTries = 5;
constexpr int32_t kFirstPatience = 200;
constexpr int32_t kLeastPatience = 30;
constexpr int32_t kMostPatience = 60'000;
constexpr uint32_t kFirstProbePause = 7000;
constexpr uint32_t kMostProbePause = 120'000;
constexpr int32_t kClockJump = 10'000;

// How far `a` is ahead of `b`, of times and numbers that wrap.
int32_t Ahead(uint32_t a, uint32_t b) {
  // The signed difference survives the wrap: 2 is 3 ahead of 0xFFFFFFFF. It holds as long as the
  // two are less than half the range apart.
  return static_cast<int32_t>(a - b);
}

}  // namespace

Kcp::Kcp(uint32_t conversation, Output output)
    : conversation_(conversation),
      output_(std::move(output)),
      peerWindow_(kReceiveWindow),
      patience_(kFirstPatience) {}

void Kcp::Send(std::span<const uint8_t> message) {
  // Rounded up, 3000 bytes make three segments, whose `following` counts 2, 1, 0. An empty message
  // still takes one segment, or the other side would not see it.
  size_t count = std::max<size_t>((message.size() + kSegmentSize - 1) / kSegmentSize, 1);
  // A message must be whole in inOrder_ before Receive can take it, and that holds 128 segments.
  // At most 127 pass here, which also fits the one byte of `following`.
  if (count >= kReceiveWindow) {
    throw Error(Format("a message of {0} bytes is too large for KCP", message.size()));
  }
  while (count-- > 0) {
    const auto piece = message.first(std::min(message.size(), kSegmentSize));
    unsent_.push_back(
        {.following = static_cast<uint8_t>(count), .data = {piece.begin(), piece.end()}});
    message = message.subspan(piece.size());
  }
}

bool Kcp::Input(std::span<const uint8_t> datagram) {
  if (datagram.size() < kHeaderSize) return false;
  std::optional<uint32_t> latestAcknowledged;
  while (datagram.size() >= kHeaderSize) {
    ByteParser header(datagram);
    const auto conversation = header.Number<uint32_t>();
    const auto command = static_cast<Command>(header.Number<uint8_t>());
    const auto following = header.Number<uint8_t>();
    const auto window = header.Number<uint16_t>();
    const auto time = header.Number<uint32_t>();
    const auto number = header.Number<uint32_t>();
    const auto firstMissing = header.Number<uint32_t>();
    const auto size = header.Number<uint32_t>();
    // The loop condition guarantees a whole header, so the subtraction can't wrap. Segments ahead
    // of a refused one in the same datagram have already taken effect.
    if (conversation != conversation_ || size > datagram.size() - kHeaderSize ||
        command < Command::Push || command > Command::TellWindow) {
      return false;
    }
    const auto data = header.Raw(size);
    datagram = datagram.subspan(kHeaderSize + size);

    peerWindow_ = window;
    // The peer has what lies before firstMissing, so those segments are done even if their own
    // receipts got lost.
    while (!inFlight_.empty() && Ahead(firstMissing, inFlight_.front().number) > 0) {
      inFlight_.pop_front();
    }
    if (command == Command::Push) {
      TakeSegment({number, following, {data.begin(), data.end()}}, time);
    } else if (command == Command::Acknowledge) {
      TakeReceipt({number, time});
      if (Ahead(number, latestAcknowledged.value_or(number)) >= 0) latestAcknowledged = number;
    } else if (command == Command::AskWindow) {
      mustTellWindow_ = true;
    }
  }
  // Counts once per datagram, by its latest receipt: with 4 in flight, receipts for 5 and 7
  // together overtake it once. A receipt for a number not yet sent is ignored.
  if (latestAcknowledged && Ahead(nextToSend_, *latestAcknowledged) > 0) {
    for (Segment& segment : inFlight_) {
      if (Ahead(*latestAcknowledged, segment.number) > 0) ++segment.overtaken;
    }
  }
  return true;
}

void Kcp::TakeSegment(Segment segment, uint32_t sentAt) {
  const int32_t place = Ahead(segment.number, nextToReceive_);
  // Too far ahead to keep, so it gets no receipt and the sender will try again.
  if (place >= static_cast<int32_t>(kReceiveWindow)) return;
  // A repeated segment may mean that the first receipt was lost; without another one the sender
  // would go on repeating it.
  receipts_.push_back({segment.number, sentAt});  // also of one that came before
  if (place < 0) return;
  const auto next = std::ranges::find_if(
      early_, [&](const Segment& other) { return Ahead(other.number, segment.number) >= 0; });
  if (next != early_.end() && next->number == segment.number) return;
  early_.insert(next, std::move(segment));
  PassOnInOrder();
}

void Kcp::PassOnInOrder() {
  // When inOrder_ is full, the rest waits in early_ until Receive makes room and calls this again.
  // The limit also keeps the window that Write announces from falling below 0.
  while (!early_.empty() && early_.front().number == nextToReceive_ &&
         inOrder_.size() < kReceiveWindow) {
    inOrder_.push_back(std::move(early_.front()));
    early_.pop_front();
    ++nextToReceive_;
  }
}

void Kcp::TakeReceipt(const Receipt& receipt) {
  if (const int32_t took = Ahead(now_, receipt.sentAt); took >= 0) MeasureRoundTrip(took);
  std::erase_if(inFlight_, [&](const Segment& one) { return one.number == receipt.number; });
}

// As TCP does it.
void Kcp::MeasureRoundTrip(int32_t milliseconds) {
  milliseconds = std::min(milliseconds, kMostPatience);
  // A round trip of 0 means not yet measured, which is why the average below is kept at 1 or more.
  // A first 100 ms gives a spread of 50 and a patience of 100 + 200 = 300; 140 ms after that gives
  // 47, 105 and 105 + 188 = 293.
  if (roundTrip_ == 0) {
    roundTrip_ = milliseconds;
    roundTripSpread_ = milliseconds / 2;
  } else {
    roundTripSpread_ = (3 * roundTripSpread_ + std::abs(milliseconds - roundTrip_)) / 4;
    roundTrip_ = std::max((7 * roundTrip_ + milliseconds) / 8, 1);
  }
  patience_ = std::clamp(roundTrip_ + std::max(kInterval, 4 * roundTripSpread_), kLeastPatience,
                         kMostPatience);
}

std::optional<size_t> Kcp::PeekSize() const {
  size_t size = 0;
  for (const Segment& segment : inOrder_) {
    size += segment.data.size();
    if (segment.following == 0) return size;
  }
  return std::nullopt;
}

void Kcp::Receive(std::span<uint8_t> buffer) {
  // An unfinished message counts as SIZE_MAX bytes, so it is refused like one that is too large.
  if (PeekSize().value_or(SIZE_MAX) > buffer.size()) throw Error("no KCP message fits the buffer");
  const bool wasFull = inOrder_.size() >= kReceiveWindow;
  auto next = buffer.begin();
  for (bool isLast = false; !isLast; inOrder_.pop_front()) {
    next = std::ranges::copy(inOrder_.front().data, next).out;
    isLast = inOrder_.front().following == 0;
  }
  // early_ may fill the room again at once; the peer is told of a reopened window only if some is
  // left after that.
  PassOnInOrder();
  if (wasFull && inOrder_.size() < kReceiveWindow) mustTellWindow_ = true;
}

void Kcp::Update(uint32_t now) {
  now_ = now;
  // With a flush due at 110, a call at 105 returns. A flush that seems 10 s or more away means
  // that the clock jumped, and it is done now. So is the first one.
  if (const int32_t late = Ahead(now, flushAt_.value_or(now)); late < 0 && late > -kClockJump)
    return;
  flushAt_ = now + kInterval;
  Flush();
}

// Nothing leaves between two flushes, so it is the next of those.
uint32_t Kcp::Check(uint32_t now) const {
  const int32_t left = Ahead(flushAt_.value_or(now), now);
  return left > 0 && left <= kInterval ? *flushAt_ : now;
}

void Kcp::Flush() {
  for (const Receipt& receipt : std::exchange(receipts_, {})) {
    Write(Command::Acknowledge, {.number = receipt.number}, receipt.sentAt);
  }
  ProbeWindow();
  if (std::exchange(mustTellWindow_, false)) Write(Command::TellWindow, {}, 0);

  const uint32_t first = inFlight_.empty() ? nextToSend_ : inFlight_.front().number;
  // Counted from the oldest unacknowledged number: with 10 in front and a peer window of 4,
  // numbers up to 13 may leave. A closed window stops new segments but not repeats.
  while (!unsent_.empty() && nextToSend_ - first < std::min(kSendWindow, peerWindow_)) {
    inFlight_.emplace_back(std::move(unsent_.front())).number = nextToSend_++;
    unsent_.pop_front();
  }
  for (Segment& segment : inFlight_) {
    // IsDue sets the patience that resendAt is computed from, so it has to come first.
    if (!IsDue(segment)) continue;
    ++segment.tries;
    segment.resendAt = now_ + segment.patience;
    Write(Command::Push, segment, now_);
  }
  SendDatagram();
}

// A peer without room may have said in vain that it has some again.
void Kcp::ProbeWindow() {
  if (peerWindow_ > 0) {
    probePause_ = 0;
    return;
  }
  // The first flush that finds the window closed only starts the pause. The question goes out
  // after 7 s, then after another 10.5 s, 15.75 s and so on, up to 120 s.
  if (probePause_ > 0 && Ahead(now_, probeAt_) < 0) return;
  if (probePause_ > 0) Write(Command::AskWindow, {}, 0);
  probePause_ = std::clamp(probePause_ + probePause_ / 2, kFirstProbePause, kMostProbePause);
  probeAt_ = now_ + probePause_;
}

// If so, it also sets how long to wait after this try.
bool Kcp::IsDue(Segment& segment) const {
  if (segment.tries == 0) {
    segment.patience = patience_;
  } else if (Ahead(now_, segment.resendAt) >= 0) {
    // Each timeout lengthens the wait by half: 200, 300, 450 ms. A try because of overtaking keeps
    // the patience as it is, but is given only to a segment sent at most five times.
    segment.patience = std::min<uint32_t>(segment.patience + segment.patience / 2, kMostPatience);
  } else if (segment.overtaken >= kOvertakenTooOften && segment.tries <= kMostEarlyTries) {
    segment.overtaken = 0;
  } else {
    return false;
  }
  return true;
}

void Kcp::Write(Command command, const Segment& segment, uint32_t time) {
  // Small segments share a datagram. The largest, 1376 bytes and its header, fills one exactly.
  if (datagram_.GetBytes().size() + kHeaderSize + segment.data.size() > kDatagramSize) {
    SendDatagram();
  }
  datagram_.Number(conversation_);
  datagram_.Number(static_cast<uint8_t>(command));
  datagram_.Number(segment.following);
  datagram_.Number(static_cast<uint16_t>(kReceiveWindow - inOrder_.size()));
  datagram_.Number(time);
  datagram_.Number(segment.number);
  datagram_.Number(nextToReceive_);
  datagram_.Number(static_cast<uint32_t>(segment.data.size()));
  datagram_.Raw(segment.data.data(), segment.data.size());
}

void Kcp::SendDatagram() {
  if (const Bytes datagram = datagram_.Take(); !datagram.empty()) output_(datagram);
}

}  // namespace scenix
