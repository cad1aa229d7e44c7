/*
 * Runs registered measurements and holds each against its limit. Rows and Figures add entries to
 * one shared list when they are constructed, and RunAll later measures those that match and prints
 * them. A Row's measurement is a ratio of fastest times, while a Figure brings its own function.
 * The global operator new is replaced here to feed the count that Allocations returns.
 */
#include "benchmark/compare.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <new>
#include <utility>
#include <vector>

namespace {
std::atomic<uint64_t> allocations{0};
}

// Applies to the whole program. The default array form calls this one, so it is counted too.
// Memory comes from malloc, which is why both deletes below must use free.
void* operator new(size_t size) {
  allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept {
  std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}

namespace scenix::bench {

namespace {

struct Entry {
  std::string what;
  std::string against;
  double limit;
  std::function<double()> measure;
};

// A local static exists from the first call on, so Rows in other source files can register during
// static initialisation in whatever order they run.
std::vector<Entry>& Entries() {
  static std::vector<Entry> entries;
  return entries;
}

double SecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Chance only slows a side down: by what else the machine does, and by where the memory of a set-up
// happens to lie. So while the ratio is over the limit there are more readings, each of a new
// set-up, and the fastest rounds of all of them count.
double FastestRatio(const std::function<Pair()>& setUp, double limit) {
  constexpr int kMostReadings = 8;
  double ours = std::numeric_limits<double>::infinity();
  double theirs = ours;
  int readings = 0;
  do {
    const Pair pair = setUp();
    // One untimed run of each side, so that first-call costs stay out of the rounds.
    SecondsOf(pair.ours);
    SecondsOf(pair.theirs);
    double spent = 0;
    // At least five rounds, then more until 0.6 s are spent or 2000 rounds are done. Rounds of 0.2
    // s for both sides stop at five, and rounds of 0.01 s at about sixty.
    for (int round = 0; round < 5 || (spent < 0.6 && round < 2000); ++round) {
      const double a = SecondsOf(pair.ours);
      const double b = SecondsOf(pair.theirs);
      ours = std::min(ours, a);
      theirs = std::min(theirs, b);
      spent += a + b;
    }
  } while (ours > limit * theirs && ++readings < kMostReadings);
  return ours / theirs;
}

}  // namespace

Row::Row(std::string what, std::string against, double limit, std::function<Pair()> setUp) {
  Entries().push_back({std::move(what), "x " + std::move(against), limit,
                       [setUp = std::move(setUp), limit] { return FastestRatio(setUp, limit); }});
}

Figure::Figure(std::string what, std::string unit, double limit, std::function<double()> measure) {
  Entries().push_back({std::move(what), std::move(unit), limit, std::move(measure)});
}

uint64_t Allocations() noexcept {
  return allocations.load(std::memory_order_relaxed);
}

bool RunAll(std::string_view pattern) {
  bool good = true;
  for (const Entry& entry : Entries()) {
    if (entry.what.find(pattern) == std::string::npos) continue;
    const double measured = entry.measure();
    // A NaN compares false and so counts as over the limit.
    const bool within = measured <= entry.limit;
    good = good && within;
    std::printf("%-4s %-64s %9.3f %s (at most %g)\n", within ? "ok" : "OVER", entry.what.c_str(),
                measured, entry.against.c_str(), entry.limit);
    // Shows the line before the next measurement, which may take seconds.
    std::fflush(stdout);
  }
  return good;
}

}  // namespace scenix::bench
