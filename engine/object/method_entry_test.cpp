#include "engine/object/method_entry.h"

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <exception>
#include <fstream>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#ifdef __x86_64__
#define ROOM ".byte 0x0F, 0x1F, 0x84, 0, 0, 0, 0, 0"
#define TAKE_5 "mov $5, %eax"
#else
#define ROOM "nop; nop"
#define TAKE_5 "mov w0, #5"
#endif

// A function that returns 5, its room lying across two cache lines.
asm(R"(
  .text
  .p2align 6
  .skip 60
  .globl Five
  .type Five, %function
Five:
)" ROOM "\n" TAKE_5 R"(
  ret
  .size Five, . - Five
)");
extern "C" int Five();

namespace scenix {
namespace {

// Tests are compiled with room for a jump, as the game is.
[[gnu::patchable_function_entry(0)]] int Seven() {
  return 7;
}

TEST(MethodEntry, ChangesUnderRunningCalls) {
  const MethodEntry entry(reinterpret_cast<const void*>(&Five));
  std::atomic<bool> stop{false};
  std::atomic<int> wrong{0};
  std::thread caller([&] {
    while (!stop) {
      const int answer = Five();
      if (answer != 5 && answer != 7) ++wrong;
    }
  });
  for (int i = 0; i < 1000; ++i) {
    entry.Lead(reinterpret_cast<const void*>(&Seven));
    if (Five() != 7) ++wrong;
    entry.Restore();
    if (Five() != 5) ++wrong;
  }
  stop = true;
  caller.join();
  EXPECT_EQ(wrong, 0);
}

// The program's start opens the pages of all rooms at once, and must open no others: between code
// and constants there may be a gap, and then none would open.
TEST(MethodEntry, OnlyCodeHasRoom) {
  static constexpr char kConstant[] = "no code";
  const auto place = reinterpret_cast<uintptr_t>(kConstant);
  std::string rights;
  std::ifstream maps("/proc/self/maps");
  for (std::string line; rights.empty() && std::getline(maps, line);) {
    uintptr_t begin = 0, end = 0;
    char found[5] = "";
    if (std::sscanf(line.c_str(), "%lx-%lx %4s", &begin, &end, found) != 3) continue;
    if (begin <= place && place < end) rights = found;
  }
  EXPECT_EQ(rights, "r--p");
}

TEST(MethodEntry, CodeWithoutRoomIsLeftAlone) {
  const MethodEntry entry(reinterpret_cast<const void*>(&Seven));
  EXPECT_FALSE(entry.HasRoom());
  EXPECT_THROW(entry.Lead(reinterpret_cast<const void*>(&Five)), std::exception);
  EXPECT_EQ(Seven(), 7);
}

}  // namespace
}  // namespace scenix
