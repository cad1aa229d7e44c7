/*
 * Puts functions of scripts in the place of methods of C++ classes. The script function hotfix
 * finds the slots for a class and method name and has the environment's Hotfixes fill or empty
 * them. A call of such a method then reaches Replacement::Call, which enters the environment, sets
 * up a Loan for an object that nobody shares, and runs the function. Hotfixes notes what it
 * filled, so that Clear can restore it later.
 */
#include "engine/lua/hotfix.h"

#include <algorithm>
#include <lua.hpp>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/object/class.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

// The object of a call that nobody shares. What scripts keep of it is absent after the call.
class Loan {
 public:
  Loan(lua_State* state, const FunctionType& type, void* const* slots) noexcept : state_(state) {
    if (type.parameters.empty() || type.parameters[0].type != &TypeOf<Value>()) return;
    const SharedObject* shared = static_cast<const Value*>(slots[0])->As<SharedObject>();
    if (shared == nullptr || std::get_deleter<LentObject>(shared->object) == nullptr) return;
    // type_ stays null then, so this Loan does nothing at its end and the object remains usable
    // for the outer call.
    if (Find(*shared->type, shared->object.get()) != nullptr) return;  // a call around this one's
    type_ = shared->type;
    address_ = shared->object.get();
  }
  ~Loan() {
    ScriptObject* object = type_ == nullptr ? nullptr : Find(*type_, address_);
    // Nothing is found if scripts never got to know the object. Otherwise they may keep the
    // ScriptObject beyond the call, so it loses its pointer, and the address is forgotten so that
    // a later object at the same place isn't taken for this one.
    if (object == nullptr || !object->isLent) return;
    object->shared = nullptr;
    Forget(state_, *type_, address_);
  }
  Loan(const Loan&) = delete;
  Loan& operator=(const Loan&) = delete;

 private:
  ScriptObject* Find(const Class& type, const void* address) const noexcept {
    if (!PushKnown(state_, type, address)) return nullptr;
    auto* object = static_cast<ScriptObject*>(lua_touserdata(state_, -1));
    lua_pop(state_, 1);
    return object;
  }

  lua_State* state_;
  const Class* type_ = nullptr;
  const void* address_ = nullptr;
};

// A function of a script in a method's place.
class Replacement final : public ScriptFunction {
 public:
  Replacement(const HotfixSlot& slot, std::shared_ptr<LuaHeld> function) noexcept
      : slot_(slot), function_(std::move(function)) {}

  void Call(const FunctionType& type, void* const* slots, void* result) const override {
    // Optional, so that failures to enter are caught apart from those of the call, while the entry
    // itself lasts until the function returns.
    std::optional<LuaEntry> entry;
    try {
      entry.emplace(function_->Core());
    } catch (const ScriptEnded&) {
      throw HotfixSlot::Gone();
    } catch (const Error& error) {
      throw Described(error);
    }
    // Declared after entry, so that it ends first, while the state is still entered.
    const Loan loan(entry->State(), type, slots);
    try {
      function_->Call(type, slots, result);
    } catch (const LuaError&) {
      throw;
    } catch (const Error& error) {
      throw Described(error);
    }
  }

 private:
  Error Described(const Error& error) const {
    return Error(fmt::format("replacement of {}: {}", slot_.GetFullName(), error.what()));
  }

  // A mere reference, so the slot has to outlive its replacement.
  const HotfixSlot& slot_;
  std::shared_ptr<LuaHeld> function_;
};

std::string_view MethodNameAt(lua_State* state, int index) noexcept {
  size_t length = 0;
  const char* text =
      lua_type(state, index) == LUA_TSTRING ? lua_tolstring(state, index, &length) : "";
  return {text, length};
}

const Class& PatchedClass(lua_State* state) {
  if (const Class* type = ClassAt(state, 1)) return *type;
  throw Error(fmt::format("hotfix: expected a class, got {}", luaL_typename(state, 1)));
}

// All places where the class's methods of this name can be replaced.
std::vector<HotfixSlot*> SlotsOf(const Class& type, std::string_view method) {
  std::vector<HotfixSlot*> slots = HotfixSlot::Find(type, method);
  if (!slots.empty()) return slots;
  const std::string& name = type.GetFullName();
  if (!type.HasHotfix() || type.IsOfEngine()) {
    throw Error(fmt::format("hotfix: methods of {} can't be replaced", name));
  }
  const MethodInfo* known = type.FindMethod(method);
  // The search relies on GetNames being sorted.
  if (known == nullptr && !std::ranges::binary_search(HotfixSlot::GetNames(type), method)) {
    throw Error(fmt::format("hotfix: {} has no method {}", name, method));
  }
  if (known != nullptr && known->owner != &type) {
    throw Error(
        fmt::format("hotfix: {} has {} from {}", name, method, known->owner->GetFullName()));
  }
  throw Error(fmt::format("hotfix: {}.{} has no code of its own", name, method));
}

// hotfix(class, method, functionOrNil)
int Hotfix(lua_State* state) {
  // Class and method are checked first, so a wrong name raises even when the third argument is
  // nil. The name is a view into the string at index 2, which must stay on the stack meanwhile.
  const std::vector<HotfixSlot*> slots = SlotsOf(PatchedClass(state), MethodNameAt(state, 2));
  Hotfixes& hotfixes = LuaCore::Current().GetHotfixes();
  if (lua_isnoneornil(state, 3)) {
    for (HotfixSlot* slot : slots) hotfixes.Empty(*slot);
    return 0;
  }
  if (lua_type(state, 3) != LUA_TFUNCTION) {
    throw Error(fmt::format("hotfix: expected a function, got {}", luaL_typename(state, 3)));
  }
  const std::shared_ptr<LuaHeld> function = LuaCore::Current().Hold(state, 3);
  try {
    for (HotfixSlot* slot : slots) hotfixes.Fill(*slot, function);
  } catch (const Error&) {
    // All or none: if the second of three slots fails, all three are emptied, along with any
    // replacement they had before.
    for (HotfixSlot* slot : slots) hotfixes.Empty(*slot);
    throw;
  }
  return 0;
}

}  // namespace

void Hotfixes::Fill(HotfixSlot& slot, std::shared_ptr<LuaHeld> function) {
  const auto replacement = std::make_shared<const Replacement>(slot, std::move(function));
  // The slot comes first, so that filled_ stays as it was if this throws.
  slot.Fill(replacement);
  filled_[&slot] = replacement;
}

void Hotfixes::Empty(HotfixSlot& slot) {
  slot.Empty();
  filled_.erase(&slot);
}

void Hotfixes::Clear() {
  // The replacement is passed along so that only this environment's own is taken out, not one that
  // another has put there since.
  for (const auto& [slot, replacement] : filled_) slot->Empty(replacement);
  filled_.clear();
}

void Hotfixes::Open(lua_State* state) {
  lua_pushcfunction(state, &Enter<&Hotfix>);
  lua_setglobal(state, "hotfix");
}

}  // namespace scenix
