#pragma once

#include <cstddef>
#include <cstdint>

struct lua_State;

namespace scenix {

// The runtime's collector calls scripts: the finalizers of what it takes away. They may change or
// end anything, also the text or list that C++ is just making a script value of. So it rests while
// C++ does that (LuaCore::Protect), and does what it has put off before scripts go on.
class Collector {
 public:
  // While this lives it rests, but for what calls Resume.
  class Rest {
   public:
    explicit Rest(Collector& collector) noexcept
        : collector_(collector), isInner_(collector.IsResting()) {
      collector.Begin();
    }
    ~Rest() { isInner_ ? collector_.Begin() : collector_.End(); }
    Rest(const Rest&) = delete;
    Rest& operator=(const Rest&) = delete;

   private:
    Collector& collector_;
    const bool isInner_;
  };

  // Once in a new runtime, before all else here. May raise, also when the runtime keeps its account
  // in a way that is not known.
  void Open(lua_State* state);

  // In a rest, before a script is called: from here on it works again. May raise what a finalizer
  // raises, as may CatchUp.
  void Resume(lua_State* state) {
    End();
    CatchUp(state);
  }
  // When the C++ objects of a script's call are gone. Does nothing in a rest.
  void CatchUp(lua_State* state) {
    if (account_->used >= account_->limit) [[unlikely]]
      Collect(state);
  }

 private:
  // How the runtime's account of its memory begins.
  struct Account {
    void* allocate;
    void* heap;
    size_t used;
    size_t limit;  // the collector takes its next step when this much is used
  };
  static constexpr size_t kNever = SIZE_MAX;  // another one than the runtime's own

  bool IsResting() const noexcept { return account_->limit == kNever; }
  void Begin() noexcept {
    if (IsResting()) return;
    limit_ = account_->limit;
    account_->limit = kNever;
  }
  void End() noexcept {
    if (IsResting()) account_->limit = limit_;
  }
  void Collect(lua_State* state);

  Account* account_ = nullptr;
  size_t limit_ = 0;  // in a rest, the one that holds after it
};

}  // namespace scenix
