#include <functional>
#include <memory>

#include "benchmark/compare.h"
#include "engine/object/register.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/method_handle.h"

namespace RegistryBench {

class Counter {
 public:
  [[gnu::noinline]] void Add(int32_t count) { sum += count; }
  int32_t sum = 0;
};
const auto kCounter = scenix::Register<Counter>().Method<&Counter::Add>();

namespace {

using scenix::Value;
using Wexel::AotObjectContainer;
namespace bench = scenix::bench;

constexpr int kCalls = 100'000;

// Calls of a method through the registry, on a counter.
std::function<void()> CallsById() {
  AotObjectContainer::Register(
      "Counter_Add", Wexel::MethodHandle(*scenix::ClassOf<Counter>().FindMethod("Add")), true);
  return [counter = scenix::ToValue(std::make_shared<Counter>())] {
    for (int i = 0; i < kCalls; ++i) AotObjectContainer::Invoke("Counter_Add", counter, i & 1);
  };
}

const bench::Row kCall{
    "a method called by id in the registry", "a call of a std::function", 20, [] {
      auto counter = std::make_shared<Counter>();
      std::function<void(int32_t)> add = [counter](int32_t n) { counter->Add(n); };
      return bench::Pair{CallsById(), [add] {
                           for (int i = 0; i < kCalls; ++i) add(i & 1);
                         }};
    }};

const bench::Figure kAllocations{"allocations of 100,000 calls by id", "allocations", 0, [] {
                                   const auto calls = CallsById();
                                   calls();
                                   const uint64_t before = bench::Allocations();
                                   calls();
                                   return static_cast<double>(bench::Allocations() - before);
                                 }};

}  // namespace
}  // namespace RegistryBench
