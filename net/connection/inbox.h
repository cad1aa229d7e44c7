#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "net/message/net_data.h"

namespace Druv::Script {

// The server's messages on their way to the main thread. They lie back to back in blocks, and the
// main thread takes a whole block at a time: a message costs no allocation, and its reader no lock.
//
// Push and HasRoom: any threads, for those of a retired connection may still be at work when those
// of the next one begin. The rest: main thread.
class Inbox {
 public:
  static constexpr size_t kRoom = 8 << 20;  // bytes

  struct Head {
    uint32_t socketId;
    uint32_t action;
    uint32_t sid;
    uint32_t bodySize;
    uint16_t module;
    uint8_t source;
    uint8_t destination;
  };
  struct Message : Head {
    std::string_view body;  // until the next Pop or Clear
  };

  // While it lives, what its thread pushes is collected, and enters in one go at its end. Were each
  // message entered by itself, the two threads would meet at the lock and put each other to sleep.
  class Burst {
   public:
    explicit Burst(Inbox& inbox) noexcept;
    ~Burst();
    Burst(const Burst&) = delete;
    Burst& operator=(const Burst&) = delete;

   private:
    Inbox& inbox_;
  };

  void Push(const Base::NetData& parsed);  // copies it, with room or without
  bool HasRoom() const;

  std::optional<Message> Pop();
  void Clear();
  int32_t Size() const noexcept;

 private:
  static constexpr size_t kCacheLine = 64;

  // Whole messages, in two pieces.
  void Enter(uint32_t count, std::span<const uint8_t> first, std::span<const uint8_t> second);
  void EnterCollected();
  scenix::Bytes& BlockWithRoom(size_t size);
  bool TakeNextBlock();

  mutable std::mutex mutex_;  // guards changes of these four
  std::deque<scenix::Bytes> waiting_;
  std::vector<scenix::Bytes> spares_;
  size_t waitingBytes_ = 0;
  std::atomic<uint32_t> pushed_ = 0;

  alignas(kCacheLine) scenix::Bytes reading_;
  size_t next_ = 0;  // in that block
  uint32_t popped_ = 0;
};

}  // namespace Druv::Script
