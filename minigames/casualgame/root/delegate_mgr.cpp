/*
 * Keeps the handlers of named and typed events in two tables, by address and then by subscriber,
 * and runs them inside the firing call. Subscribe also records the address in keysDict, from which
 * UnSubAll learns where a subscriber has handlers. The three maps have to change together: an
 * address leaves keysDict when neither table has an entry for the subscriber. Their inner
 * containers are borrowed from pools and must be given back.
 */
#include "minigames/casualgame/root/delegate_mgr.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "minigames/casualgame/collections/pooled_collections.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;

namespace {

constexpr std::string_view kNoSuchEvent = "不存在delegate： {0}";

// Null when the subscriber has none on the event.
template <class Tables, class Address>
auto* FindHandler(Tables& tables, const Address& address, int32_t suber) {
  const auto table = tables.find(address);
  return table == tables.end() ? nullptr : table->second->Find(suber);
}

template <class Tables, class Address>
void RemoveHandler(Tables& tables, const Address& address, int32_t suber) {
  const auto table = tables.find(address);
  if (table == tables.end()) return;
  table->second->Remove(suber);
  // An address without subscribers must not keep a table: VisitHandlers tells by its absence that
  // nobody is listening, and FireAsync then gives null.
  if (table->second->size() == 0) Pool::XDictionaryPool::Free(tables.extract(table).mapped());
}

// Each handler is looked up when its turn has come, as those before it may have changed anything.
template <class Tables, class Address, class Visit>
bool VisitHandlers(Tables& tables, const Address& address, const Visit& visit) {
  const auto table = tables.find(address);
  if (table == tables.end()) return false;
  // The ids are fixed before the first call. If 1, 2 and 3 subscribe and the handler of 1 drops 2
  // and adds 4, then 2 is no longer found, 3 runs, and 4 waits for the next firing. The table
  // itself may be freed on the way, so the iterator isn't used in the loop.
  std::vector<int32_t> subers;
  subers.reserve(table->second->size());
  table->second->ForEach([&](int32_t suber, const auto&) { subers.push_back(suber); });
  for (const int32_t suber : subers) {
    if (const auto* handler = FindHandler(tables, address, suber)) {
      // The copy outlives the entry if the handler unsubscribes itself while it runs.
      const auto copy = *handler;
      visit(copy);
    }
  }
  return true;
}

}  // namespace

void Task::Complete(std::exception_ptr error) noexcept {
  isDone_ = true;
  error_ = std::move(error);
}

bool Task::IsDone() const {
  // A task made from parts starts with isDone_ set, so the parts alone decide; without parts it is
  // done at once.
  return isDone_ && std::ranges::all_of(parts_, &Task::IsDone);
}

std::exception_ptr Task::GetError() const noexcept {
  // The order of the parts counts, not the time of failure. An error can show up here while other
  // parts are still running.
  for (const auto& part : parts_) {
    if (std::exception_ptr error = part->GetError()) return error;
  }
  return error_;
}

size_t DelegateMgr::AddressHash::operator()(const Address& address) const noexcept {
  return std::hash<Key>()(address.key) * 31 + static_cast<size_t>(address.target);
}

// Type Score with " a " gives "Score_a"; with a blank extra key it gives "Score".
std::string DelegateMgr::TypedKey(const std::string& typeName, std::string_view extraKey) {
  extraKey = Trim(extraKey);
  return extraKey.empty() ? typeName : Format("{0}_{1}", typeName, extraKey);
}

std::optional<DelegateMgr::Address> DelegateMgr::AddressOf(const Key& key, Target target) {
  // No target means the root; without a root there is no address, and the callers do nothing.
  if (target.GetInstanceId() == 0) {
    if (!TulmGame::Instance) return std::nullopt;
    target = TulmGame::Instance;
  }
  // " hit " and "hit" are one event. A blank key becomes the empty string, which differs from no
  // key.
  return Address{key ? Key(Trim(*key)) : std::nullopt, target.GetInstanceId()};
}

// Gives the subscriber's entry and makes what is missing on the way. `first` counts only for a new
// entry: a second typed handler is dropped, while SubAcion passes an empty event and adds its
// action to the entry it gets back.
template <class H>
H& DelegateMgr::Subscribe(Tables<H>& tables, const Address& address, TulmBehv& suber, H first) {
  suber.SetEventSuber(true);
  SharedRef<Addresses>& addresses = keysDict[suber.GetSuberId()];
  if (addresses == nullptr) addresses = Pool::HashSetPool<Address, AddressHash>::New();
  addresses->insert(address);
  auto& table = tables[address];
  if (table == nullptr) table = Pool::DictionaryPool<int32_t, H>::New();
  return table->Add(suber.GetSuberId(), std::move(first));
}

// An address stays known while UnSubAll would have anything to drop there. An entry without
// actions is such a thing: it keeps the subscriber's place.
void DelegateMgr::ForgetIfUnused(int32_t suber, const Address& address) {
  const auto known = keysDict.find(suber);
  // Both tables are asked, as a named and a typed event can have the same address.
  if (known == keysDict.end() || FindHandler(eveDictAction, address, suber) ||
      FindHandler(eveDictActionGeneric, address, suber)) {
    return;
  }
  known->second->erase(address);
  if (known->second->empty()) {
    Pool::HashSetPool<Address, AddressHash>::Free(keysDict.extract(known).mapped());
  }
}

void DelegateMgr::SubAcion(Suber suber, Action action, const Key& key, Target targerId) {
  if (const auto address = AddressOf(key, targerId)) {
    Subscribe(eveDictAction, *address, *suber, {}).Add(std::move(action));
  }
}

void DelegateMgr::UnSubAction(Suber suber, const Action& action, const Key& key, Target targerId) {
  const auto address = AddressOf(key, targerId);
  if (!address) return;
  // An unknown event is just logged; the steps below then find nothing to remove.
  if (!eveDictAction.contains(*address)) Log::Info(kNoSuchEvent, address->key.value_or(""));
  const int32_t id = suber->GetSuberId();
  if (Event<>* actions = FindHandler(eveDictAction, *address, id)) actions->Remove(action);
  ForgetIfUnused(id, *address);
}

void DelegateMgr::FireAction(const Key& key, Target targerId) {
  if (const auto address = AddressOf(key, targerId)) {
    // An exception ends the round, so the subscribers after it aren't called.
    VisitHandlers(eveDictAction, *address, [](const Event<>& actions) { actions.RaiseToCaller(); });
  }
}

void DelegateMgr::UnSubAll(Suber suber) {
  const int32_t id = suber->GetSuberId();
  const auto known = keysDict.extract(id);
  if (!known) return;
  for (const Address& address : *known.mapped()) {
    // The address doesn't tell which kind of event it was known for, so both tables are tried.
    RemoveHandler(eveDictActionGeneric, address, id);
    RemoveHandler(eveDictAction, address, id);
  }
  Pool::HashSetPool<Address, AddressHash>::Free(known.mapped());
}

void DelegateMgr::_SubCore(Suber suber, std::any action, const std::string& key, Target target) {
  if (const auto address = AddressOf(key, target)) {
    Subscribe(eveDictActionGeneric, *address, *suber, std::move(action));
  }
}

void DelegateMgr::UnSubCore(Suber suber, const std::string& key, Target target) {
  const auto address = AddressOf(key, target);
  if (!address) return;
  if (!eveDictActionGeneric.contains(*address)) Log::Info(kNoSuchEvent, key);
  // Unlike UnSubAction, this drops the whole entry. It has to come before ForgetIfUnused, which
  // would otherwise still find the handler and keep the address.
  RemoveHandler(eveDictActionGeneric, *address, suber->GetSuberId());
  ForgetIfUnused(suber->GetSuberId(), *address);
}

bool DelegateMgr::VisitTyped(const std::string& key, Target target,
                             const std::function<void(const std::any&)>& visit) {
  const auto address = AddressOf(key, target);
  return address && VisitHandlers(eveDictActionGeneric, *address, visit);
}

// All goes back: the pools would keep it, and the scripts' handlers in it, for good.
void DelegateMgr::OnDestroy() {
  for (const auto& entry : std::exchange(eveDictActionGeneric, {})) {
    Pool::XDictionaryPool::Free(entry.second);
  }
  for (const auto& entry : std::exchange(eveDictAction, {})) {
    Pool::XDictionaryPool::Free(entry.second);
  }
  for (const auto& entry : std::exchange(keysDict, {})) {
    Pool::HashSetPool<Address, AddressHash>::Free(entry.second);
  }
  TulmManager::OnDestroy();
}

namespace {
// Scripts get the named events; the typed ones are templates and stay in C++.
const auto kBus = Register<DelegateMgr, TulmBehvSingleton>()
                      .Property<&DelegateMgr::_Instance>()
                      .Method<&DelegateMgr::SubAcion>(Value())
                      .Method<&DelegateMgr::UnSubAction>(Value())
                      .Method<&DelegateMgr::FireAction>(Value())
                      .Method<&DelegateMgr::UnSubAll>();
}

}  // namespace CasualGame::lib_Pelvar::TulmG
