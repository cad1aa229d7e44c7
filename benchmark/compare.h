#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// Comparison of a hot path with the best alternative, in one run. A *_bench.cpp beside the code
// holds
//
//   const bench::Row kCalls{"a bound method called from Lua", "a hand-written C function", 1.25,
//                           [] { ... set up ...; return bench::Pair{ours, theirs}; }};
//
// Both sides do the same amount of work per call. They are run in turns, so that both meet the same
// machine, and the ratio of their fastest rounds is held against the limit. A row that is over it
// is set up and read again, up to seven times.
namespace scenix::bench {

struct Pair {
  std::function<void()> ours;
  std::function<void()> theirs;
};

class Row {
 public:
  Row(std::string what, std::string against, double limit, std::function<Pair()> setUp);
};

// A figure that is no ratio of times: bytes for each object, allocations, microseconds more.
class Figure {
 public:
  Figure(std::string what, std::string unit, double limit, std::function<double()> measure);
};

// Prints a line for each row whose name contains `pattern`. False when one was over its limit.
bool RunAll(std::string_view pattern);

// Keeps the compiler from dropping a computation.
template <class T>
void Use(const T& value) {
  asm volatile("" : : "r,m"(value) : "memory");
}

// Calls of operator new since the start of the process, on all threads.
uint64_t Allocations() noexcept;

}  // namespace scenix::bench
