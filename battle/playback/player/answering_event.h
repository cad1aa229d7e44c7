#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/base/guard.h"
#include "engine/base/walk.h"

namespace Druv::Battle {

// An event whose handlers answer. All are asked, in the order in which they were added, and the
// answer of the last one counts. Main thread.
template <class R, class... A>
class AnsweringEvent {
 public:
  using Handler = scenix::Delegate<R(A...)>;

  void Add(const Handler& handler) {
    if (handler) handlers_.push_back(handler);
  }
  // Takes the latest equal one.
  void Remove(const Handler& handler) {
    const auto found = std::find(handlers_.rbegin(), handlers_.rend(), handler);
    if (found != handlers_.rend()) handlers_.erase(std::next(found).base());
  }
  void Clear() { handlers_.clear(); }
  bool Empty() const { return handlers_.empty(); }
  Handler Last() const { return Empty() ? Handler() : handlers_.back(); }

  // R() without a handler. One that fails is logged, and that is its answer too.
  R Ask(A... arguments) const {
    R answer{};
    for (const Handler& handler : scenix::Walk(handlers_)) {
      if (handler.HasEnded()) continue;
      if (!scenix::Guard([&] { answer = handler(arguments...); })) answer = R();
    }
    return answer;
  }

 private:
  std::vector<Handler> handlers_;
};

}  // namespace Druv::Battle
