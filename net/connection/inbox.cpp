/*
 * Carries server messages from the receiving threads to the main thread as bytes, each a Head
 * followed by its body. Push copies a message into the thread's collected buffer during a burst,
 * or else straight into a waiting block. Pop reads from a block that was moved out whole under the
 * lock, and offers it as a spare once it is used up. pushed_ and popped_ count messages, and their
 * difference tells the reader whether the lock is worth taking.
 */
#include "net/connection/inbox.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/base/guard.h"

namespace Druv::Script {

namespace {
constexpr size_t kBlockSize = 64 << 10;  // a larger message has a block of its own
constexpr size_t kMostSpares = 4;

thread_local struct {
  const Inbox* inbox = nullptr;  // of the thread's burst
  scenix::Bytes messages;
  uint32_t count = 0;
} collected;
}  // namespace

Inbox::Burst::Burst(Inbox& inbox) noexcept : inbox_(inbox) {
  collected.inbox = &inbox;
}

Inbox::Burst::~Burst() {
  collected.inbox = nullptr;
  scenix::Guard([&] { inbox_.EnterCollected(); });
}

void Inbox::Push(const Base::NetData& parsed) {
  const std::span<const uint8_t> body = parsed.GetBytes();
  const Head head = {.socketId = parsed.GetClassID(),
                     .action = parsed.m_keyAction,
                     .sid = parsed.m_sid,
                     .bodySize = static_cast<uint32_t>(body.size()),
                     .module = parsed.m_keyModule,
                     .source = parsed.m_srcEndPoint,
                     .destination = parsed.m_dstEndPoint};
  const std::span headBytes(reinterpret_cast<const uint8_t*>(&head), sizeof head);
  auto& [inbox, messages, count] = collected;
  if (inbox != this) return Enter(1, headBytes, body);
  if (messages.size() + sizeof head + body.size() > kBlockSize) {
    // What was collected goes in first, or this message would overtake older ones of the same
    // thread.
    EnterCollected();
    return Enter(1, headBytes, body);
  }
  messages.insert(messages.end(), headBytes.begin(), headBytes.end());
  messages.insert(messages.end(), body.begin(), body.end());
  ++count;
}

void Inbox::EnterCollected() {
  if (collected.count > 0) Enter(std::exchange(collected.count, 0), collected.messages, {});
  collected.messages.clear();
}

void Inbox::Enter(uint32_t count, std::span<const uint8_t> first, std::span<const uint8_t> second) {
  std::lock_guard lock(mutex_);
  scenix::Bytes& block = BlockWithRoom(first.size() + second.size());
  block.insert(block.end(), first.begin(), first.end());
  block.insert(block.end(), second.begin(), second.end());
  waitingBytes_ += first.size() + second.size();
  // Writers hold the lock, so a separate load and store can't lose another thread's count.
  pushed_.store(pushed_.load(std::memory_order_relaxed) + count, std::memory_order_release);
}

scenix::Bytes& Inbox::BlockWithRoom(size_t size) {
  if (!waiting_.empty() && waiting_.back().size() + size <= kBlockSize) return waiting_.back();
  scenix::Bytes block;
  if (!spares_.empty() && size <= kBlockSize) {
    block = std::move(spares_.back());
    spares_.pop_back();
  }
  // A block of the usual size never grows after this, since it is only added to within kBlockSize.
  // With a 20-byte Head and 100-byte bodies it holds 546 messages.
  block.reserve(std::max(size, kBlockSize));
  return waiting_.emplace_back(std::move(block));
}

bool Inbox::HasRoom() const {
  std::lock_guard lock(mutex_);
  return waitingBytes_ < kRoom;
}

std::optional<Inbox::Message> Inbox::Pop() {
  if (next_ == reading_.size() && !TakeNextBlock()) return std::nullopt;
  Head head;
  // Bodies of any length precede it, so the head may lie unaligned and is copied out.
  std::memcpy(&head, &reading_[next_], sizeof head);
  const auto* body = reinterpret_cast<const char*>(&reading_[next_]) + sizeof head;
  next_ += sizeof head + head.bodySize;
  ++popped_;
  return Message{head, {body, head.bodySize}};
}

bool Inbox::TakeNextBlock() {
  if (reading_.empty() && Size() == 0) return false;  // as in most frames
  scenix::Bytes used = std::exchange(reading_, {});
  used.clear();
  next_ = 0;

  std::lock_guard lock(mutex_);
  // An oversized block fails this test, and so does the empty one of the first call.
  if (used.capacity() == kBlockSize && spares_.size() < kMostSpares) {
    spares_.push_back(std::move(used));
  }
  if (waiting_.empty()) return false;
  reading_ = std::move(waiting_.front());
  waiting_.pop_front();
  waitingBytes_ -= reading_.size();
  return true;
}

void Inbox::Clear() {
  next_ = reading_.size();
  std::lock_guard lock(mutex_);
  waiting_.clear();
  waitingBytes_ = 0;
  popped_ = pushed_;
}

int32_t Inbox::Size() const noexcept {
  // Unsigned subtraction survives a wrap of the counters: 3 pushed less 4294967290 popped is 9.
  return static_cast<int32_t>(pushed_ - popped_);
}

}  // namespace Druv::Script
