#pragma once

#include <memory>
#include <mutex>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/object/shared_ref.h"

namespace CasualGame::lib_Pelvar::TulmG::Pool {

// The state of one pool for the life of the process: what is idle, and what is lent. The one that
// came back last is lent first. Any thread; the functions given run under its lock, and may use the
// same pool.
template <class T>
class Lender {
 public:
  using Item = scenix::SharedRef<T>;

  // Items of different `size` are kept apart.
  template <class Make, class Prepare>
  Item Lend(const Make& make, const Prepare& prepare, size_t size = 0) {
    std::lock_guard lock(mutex_);
    Item item;
    if (std::vector<Item>& idle = free_[size]; idle.empty()) {
      item = make();
    } else {
      item = std::move(idle.back());
      idle.pop_back();
    }
    if (item == nullptr) throw scenix::NullReference("the maker of a pool's items gave none");
    prepare(*item);
    busy_.emplace(item, size);
    return item;
  }

  // Throws Error, which speaks of a `kind` and a `parameter`, for an item that isn't lent.
  template <class Reset>
  void TakeBack(const Item& item, std::string_view kind, std::string_view parameter,
                const Reset& reset) {
    std::lock_guard lock(mutex_);
    const auto lent = busy_.extract(item);
    if (!lent) {
      throw scenix::Error(scenix::Format(
          "The {0} to free is not in use by the pool. (Parameter '{1}')", kind, parameter));
    }
    reset(*item);
    free_[lent.mapped()].push_back(item);
  }

 private:
  std::recursive_mutex mutex_;
  std::unordered_map<size_t, std::vector<Item>> free_;
  std::unordered_map<Item, size_t> busy_;
};

}  // namespace CasualGame::lib_Pelvar::TulmG::Pool
