#include "engine/object/method_entry.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <mutex>

#include <linux/membarrier.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "engine/base/error.h"

// Where the compiler left room, one address for each function. Absent in a program without game
// code.
extern "C" {
extern const uintptr_t __start___patchable_function_entries[]
    __attribute__((weak, visibility("hidden")));
extern const uintptr_t __stop___patchable_function_entries[]
    __attribute__((weak, visibility("hidden")));
extern const char __ehdr_start[] __attribute__((visibility("hidden")));  // of the program
}

namespace scenix {

namespace {

struct RelayCode {
  unsigned char instructions[40];
  intptr_t place;  // of relayContext, from the thread pointer
  const void* context;
  const void* target;
};

[[gnu::tls_model("initial-exec")]] thread_local const void* volatile relayContext = nullptr;

#if defined(__x86_64__)

// One instruction that does nothing and fills the word.
constexpr uint64_t kEmpty = 0x0000000000841F0F;
constexpr uint32_t kBranchTarget = 0xFA1E0FF3;  // may stand before the room

// 0 when `to` is out of reach.
uint64_t JumpWord(const unsigned char* from, const void* to) noexcept {
  const int64_t distance = static_cast<const unsigned char*>(to) - (from + 5);
  if (distance != static_cast<int32_t>(distance)) return 0;
  return 0x9090900000000000 | uint64_t{static_cast<uint32_t>(distance)} << 8 | 0xE9;
}

constexpr size_t kUsualRoom = 8;
constexpr uint16_t kTwoNops = 0x9090;

RelayCode EncodeRelay(intptr_t place, const void* context, const void* target) noexcept {
  return {{0x4C, 0x8B, 0x15, 33,   0, 0, 0,  // mov r10, [place]
           0x4C, 0x8B, 0x1D, 34,   0, 0, 0,  // mov r11, [context]
           0x64, 0x4D, 0x89, 0x1A,           // mov fs:[r10], r11
           0xFF, 0x25, 32,   0,    0, 0},    // jmp [target]
          place,
          context,
          target};
}

#elif defined(__aarch64__)

constexpr uint64_t kEmpty = 0xD503201FD503201F;  // two instructions that do nothing
constexpr uint32_t kBranchTarget = 0;

uint64_t JumpWord(const unsigned char* from, const void* to) noexcept {
  const int64_t distance = static_cast<const unsigned char*>(to) - from;
  if (distance < -(1 << 27) || distance >= (1 << 27)) return 0;
  return kEmpty << 32 | 0x14000000 | (static_cast<uint64_t>(distance >> 2) & 0x03FFFFFF);
}

constexpr size_t kUsualRoom = 32;
constexpr uint64_t kTwoNops = kEmpty;

RelayCode EncodeRelay(intptr_t place, const void* context, const void* target) noexcept {
  constexpr uint32_t kInstructions[] = {0x58000150,   // ldr x16, place
                                        0xD53BD051,   // mrs x17, tpidr_el0
                                        0x8B100231,   // add x17, x17, x16
                                        0x58000130,   // ldr x16, context
                                        0xF9000230,   // str x16, [x17]
                                        0x58000130,   // ldr x16, target
                                        0xD61F0200};  // br x16
  RelayCode code = {{}, place, context, target};
  std::memcpy(code.instructions, kInstructions, sizeof(kInstructions));
  return code;
}

#else

constexpr uint64_t kEmpty = 0;
constexpr uint32_t kBranchTarget = 0;

uint64_t JumpWord(const unsigned char*, const void*) noexcept {
  return 0;
}

constexpr size_t kUsualRoom = 0;
constexpr uint8_t kTwoNops = 0;

RelayCode EncodeRelay(intptr_t, const void*, const void*) noexcept {
  return {};
}

#endif

constexpr size_t kWord = sizeof(uint64_t);

uint64_t ReadWord(const unsigned char* from) noexcept {
  uint64_t word;
  std::memcpy(&word, from, kWord);
  return word;
}

unsigned char* RoomOf(const void* function) noexcept {
  auto* room = static_cast<unsigned char*>(const_cast<void*>(function));
  uint32_t first;
  std::memcpy(&first, room, sizeof(first));
  return kBranchTarget != 0 && first == kBranchTarget ? room + sizeof(first) : room;
}

// Makes the pages of [from, to) writable for its own life.
class WritableCode {
 public:
  WritableCode(const unsigned char* from, const unsigned char* to) {
    const auto page = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
    const uintptr_t first = reinterpret_cast<uintptr_t>(from) & ~(page - 1);
    begin_ = reinterpret_cast<void*>(first);
    size_ = (reinterpret_cast<uintptr_t>(to) - first + page - 1) & ~(page - 1);
    open_ = mprotect(begin_, size_, PROT_READ | PROT_WRITE | PROT_EXEC) == 0;
  }
  ~WritableCode() {
    if (open_) mprotect(begin_, size_, PROT_READ | PROT_EXEC);
  }
  WritableCode(const WritableCode&) = delete;
  WritableCode& operator=(const WritableCode&) = delete;
  explicit operator bool() const noexcept { return open_; }

 private:
  void* begin_;
  size_t size_;
  bool open_;
};

// Returns once no core runs on with instructions that it fetched before the call.
void RefetchCode() noexcept {
  static const bool known =
      syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED_SYNC_CORE, 0, 0) == 0;
  if (known) syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED_SYNC_CORE, 0, 0);
}

// A store that other threads see as a whole. The sanitizers would take code for data.
template <class Word>
__attribute__((noinline, no_sanitize("address", "thread", "undefined"))) void Store(
    unsigned char* at, Word word) noexcept {
  using Unaligned [[gnu::aligned(1), gnu::may_alias]] = volatile Word;
  *reinterpret_cast<Unaligned*>(at) = word;
}

void ReplaceWord(unsigned char* at, uint64_t word) noexcept {
#if defined(__x86_64__)
  // Functions that do nothing but throw aren't aligned, so a word may lie across two cache lines.
  // Its entry is then closed with a jump to itself until the rest of it has changed.
  constexpr uintptr_t kCacheLine = 64;
  if (reinterpret_cast<uintptr_t>(at) % kCacheLine > kCacheLine - kWord) {
    Store<uint16_t>(at, 0xFEEB);
    RefetchCode();
    for (size_t i = 2; i < kWord; i += 2) {
      Store(at + i, static_cast<uint16_t>(word >> (8 * i)));
    }
    RefetchCode();
    Store(at, static_cast<uint16_t>(word));
    return RefetchCode();
  }
  Store(at, word);
#else
  // The second instruction of the word is the same in both states.
  Store(at, static_cast<uint32_t>(word));
  __builtin___clear_cache(reinterpret_cast<char*>(at), reinterpret_cast<char*>(at + kWord));
#endif
  RefetchCode();
}

std::mutex codeMutex;  // two pieces of code may share a page
constexpr char kCodeIsLocked[] = "the system doesn't let the program's code be changed";

void ChangeCode(unsigned char* at, uint64_t word) {
  const std::lock_guard lock(codeMutex);
  const WritableCode writable(at, at + kWord);
  if (!writable) throw Error(kCodeIsLocked);
  ReplaceWord(at, word);
}

#if defined(__x86_64__)
// The compiler fills the room with eight instructions of one byte. A thread that was stopped
// between two of them would go on inside a jump written over them, so they become one instruction
// while the program has a single thread.
__attribute__((constructor(101))) void JoinRooms() noexcept {
  constexpr uint64_t kEightNops = 0x9090909090909090;
  const uintptr_t* begin = __start___patchable_function_entries;
  const uintptr_t* end = __stop___patchable_function_entries;
  if (begin == end) return;
  // Where the linker dropped the function.
  const auto isGone = [](uintptr_t room) {
    return room == 0 || room == reinterpret_cast<uintptr_t>(__ehdr_start);
  };
  uintptr_t first = UINTPTR_MAX;
  uintptr_t last = 0;
  for (const uintptr_t* room = begin; room != end; ++room) {
    if (isGone(*room)) continue;
    first = std::min(first, *room);
    last = std::max(last, *room);
  }
  const WritableCode writable(reinterpret_cast<unsigned char*>(first),
                              reinterpret_cast<unsigned char*>(last) + kWord);
  if (!writable) return;  // no method has room then
  for (const uintptr_t* room = begin; room != end; ++room) {
    auto* at = reinterpret_cast<unsigned char*>(*room);
    if (!isGone(*room) && ReadWord(at) == kEightNops) Store(at, kEmpty);
  }
}
#endif

}  // namespace

bool MethodEntry::HasRoom() const noexcept {
  return kEmpty != 0 && function_ != nullptr && ReadWord(RoomOf(function_)) == kEmpty;
}

bool MethodEntry::IsMarked() const noexcept {
  const unsigned char* behind = RoomOf(function_) + kUsualRoom;
  return HasRoom() && std::memcmp(behind, &kTwoNops, sizeof(kTwoNops)) == 0;
}

void MethodEntry::Lead(const void* target) const {
  if (kEmpty == 0) throw Error("not supported on this processor");
  if (!HasRoom()) throw Error("its code has no room for a replacement");
  unsigned char* room = RoomOf(function_);
  const uint64_t jump = JumpWord(room, target);
  if (jump == 0) throw Error("its replacement is out of reach");
  ChangeCode(room, jump);
}

void MethodEntry::Restore() const {
  ChangeCode(RoomOf(function_), kEmpty);
}

const void* MethodEntry::Body() const noexcept {
  return RoomOf(function_) + kWord;
}

const void* Relay::Make(const void* context, const void* target) {
  // Among the program's data, which a jump from any of its methods reaches. The pages become code
  // one by one, so they must hold nothing else.
  constexpr size_t kLargestPage = 64 * 1024;
  constexpr size_t kMostRelays = 32 * 1024;
  static unsigned char memory[kMostRelays * sizeof(RelayCode) + 2 * kLargestPage];
  static size_t count = 0;

  const std::lock_guard lock(codeMutex);
  if (count == kMostRelays) throw Error("too many methods have been replaced");
  unsigned char* at = memory + kLargestPage + count * sizeof(RelayCode);
  at -= reinterpret_cast<uintptr_t>(at) % sizeof(RelayCode);
  // The same distance in every thread.
  const intptr_t place = reinterpret_cast<intptr_t>(&relayContext) -
                         reinterpret_cast<intptr_t>(__builtin_thread_pointer());
  const RelayCode code = EncodeRelay(place, context, target);
  const WritableCode writable(at, at + sizeof(code));
  if (!writable) throw Error(kCodeIsLocked);
  std::memcpy(at, &code, sizeof(code));
  __builtin___clear_cache(reinterpret_cast<char*>(at), reinterpret_cast<char*>(at + sizeof(code)));
  ++count;
  return at;
}

const void* Relay::Context() noexcept {
  return relayContext;
}

}  // namespace scenix
