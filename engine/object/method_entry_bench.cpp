#include <memory>

#include "benchmark/compare.h"
#include "engine/object/method_entry.h"

namespace scenix {
namespace {

// The same small method twice: with the room that game code has at its entry, and without.
class Account {
 public:
  [[gnu::noinline, gnu::aligned(64), gnu::patchable_function_entry(8)]] int Pay(int sum) {
    balance_ -= sum;
    return balance_ > 0 ? balance_ : 0;
  }
  [[gnu::noinline, gnu::aligned(64)]] int PayPlain(int sum) {
    balance_ -= sum;
    return balance_ > 0 ? balance_ : 0;
  }

 private:
  int balance_ = 1 << 30;
};

template <auto M>
void Call(Account& account) {
  for (int i = 0; i < 100'000; ++i) bench::Use((account.*M)(i & 1));
}

const bench::Row kEmptySlot{"a method with an empty hot-fix slot", "the method without one", 1.02,
                            [] {
                              auto account = std::make_shared<Account>();
                              return bench::Pair{[account] { Call<&Account::Pay>(*account); },
                                                 [account] { Call<&Account::PayPlain>(*account); }};
                            }};

}  // namespace
}  // namespace scenix
