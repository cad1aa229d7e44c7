#include "engine/lua/script_table.h"

#include <map>
#include <mutex>
#include <string>

#include "engine/base/error.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

struct StandIns {
  using Key = std::pair<const Class*, const LuaHeld*>;

  static StandIns& Get() {
    static auto& all = *new StandIns;  // static objects hold some until the process ends
    return all;
  }

  std::mutex mutex;
  std::map<Key, std::weak_ptr<void>> objects;
};

// The deleter of an object that stands for a table. It tells them from all others.
struct StandIn {
  const Class* interface;
  LuaTable table;
  std::shared_ptr<void> adapter;

  void operator()(void*) noexcept {
    StandIns& all = StandIns::Get();
    {
      const std::lock_guard lock(all.mutex);
      const auto found = all.objects.find({interface, table.GetHeld().get()});
      // Between the last release and this lock another thread may have put a new object under the
      // same key. That entry isn't expired and must stay.
      if (found != all.objects.end() && found->second.expired()) all.objects.erase(found);
    }
    // Let go after the lock, so that whatever ends along with them runs without it.
    adapter = nullptr;
    table = {};
  }
};

}  // namespace

LuaFunction ScriptTable::GetFunction(std::string_view name) const {
  if (std::optional<LuaFunction> function = table_.Get<LuaFunction>(name)) return *function;
  throw Error("the table has no function " + std::string(name));
}

SharedObject ObjectOfTable(const Class& interface, const LuaTable& table) {
  const std::shared_ptr<void> adapter = interface.FromTable(table);
  // Made before the lock is taken, and so destroyed after it is released. If a known object is
  // returned instead, this one's deleter takes the same mutex, which would hang the thread if it
  // were still held.
  const std::shared_ptr<void> made(adapter.get(), StandIn{&interface, table, adapter});
  StandIns& all = StandIns::Get();
  const std::lock_guard lock(all.mutex);
  std::weak_ptr<void>& known = all.objects[{&interface, table.GetHeld().get()}];
  if (std::shared_ptr<void> object = known.lock()) return {std::move(object), &interface};
  known = made;
  return {made, &interface};
}

const LuaTable* TableOfObject(const SharedObject& object) noexcept {
  if (!object.type->TakesTable()) return nullptr;
  const StandIn* standIn = std::get_deleter<StandIn>(object.object);
  return standIn == nullptr ? nullptr : &standIn->table;
}

}  // namespace scenix
