#include "engine/object/method_patch.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include <dlfcn.h>
#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/class_layout.h"
#include "engine/object/method_entry.h"
#include "engine/object/symbols.h"

namespace scenix {

namespace {

std::mutex patchMutex;  // for all patches; never held while a replacement runs or ends

// The door of method _ZN... for the base at offset 16 is named _ZThn16_N...
constexpr std::string_view kDoorPrefix = "_ZThn";

// The method behind a door for a base; any other code is a method itself.
const void* MethodBehind(const void* code) {
  const Symbol* symbol = Symbol::At(code);
  if (symbol == nullptr || !std::string_view(symbol->name).starts_with(kDoorPrefix)) return code;
  const std::string name = std::string("_Z") + (std::strchr(symbol->name + 1, '_') + 1);
  return dlsym(RTLD_DEFAULT, name.c_str());
}

// The object of a call, as its replacement gets it. A plain one that nobody shares is lent.
Value ReceiverOf(void* object, const Class& owner, bool isPolymorphic) {
  const Class* type = &owner;
  if (isPolymorphic) {
    const WholeObject whole(object);
    if (const std::optional<ptrdiff_t> offset = FindBase(*whole.type, typeid(Object))) {
      return Ref<Object>(reinterpret_cast<Object*>(whole.address + *offset));
    }
    if (const Class* made = Class::OfObject(*whole.type)) type = made;
    object = whole.address + *FindBase(*whole.type, type->GetType());
  }
  std::shared_ptr<void> shared = type->Share(object);
  if (shared == nullptr) shared = {object, LentObject()};
  return SharedObject{std::move(shared), type};
}

// A result that the method would only refer to needs a place after the call. The last few of each
// type and thread have one.
const void* KeepForCaller(const TypeInfo& type, std::unique_ptr<CallFrame> result) {
  constexpr size_t kKept = 64;
  static thread_local std::unordered_map<const TypeInfo*, std::deque<std::unique_ptr<CallFrame>>>
      kept;
  auto& results = kept[&type];
  if (results.size() == kKept) results.pop_front();
  return (*results.emplace_back(std::move(result)))[0];
}

void CallReplacement(const ScriptFunction& replacement, FunctionType type, bool returnsReference,
                     void* const* slots, void* result) {
  const bool returnsView = type.result == &TypeOf<std::string_view>() && !returnsReference;
  if (!returnsView && !returnsReference) return replacement.Call(type, slots, result);
  if (returnsView) type.result = &TypeOf<std::string>();
  auto frame = std::make_unique<CallFrame>();
  replacement.Call(type, slots, frame->Place(*type.result));
  frame->Keep();
  const void* kept = KeepForCaller(*type.result, std::move(frame));
  if (returnsView)
    new (result) std::string_view(*static_cast<const std::string*>(kept));
  else
    new (result) detail::Address{const_cast<void*>(kept)};
}

}  // namespace

MethodPatch* MethodPatch::At(const void* code, const MethodCode& method,
                             const std::type_info& type) {
  static auto& patches = *new std::unordered_map<const void*, MethodPatch*>;
  if (method.IsVirtual()) code = MethodBehind(code);
  const std::lock_guard lock(patchMutex);
  const auto [place, isNew] = patches.try_emplace(code);
  if (isNew && MethodEntry(code).HasRoom()) {
    place->second = new MethodPatch(code, *method.signature);
    if (method.IsVirtual()) place->second->AddDoorsOfBases(type);
  }
  return place->second;
}

MethodPatch::MethodPatch(const void* code, const MethodSignature& signature)
    : signature_(signature), reach_(Reach::AllCallers), doors_{{this, code, 0}} {
  if (MethodEntry(code).IsMarked()) return;
  // Calls within one file are real ones only when the function could come from elsewhere.
  if (const Symbol* symbol = Symbol::At(code); symbol == nullptr)
    reach_ = Reach::OneFile;
  else if (symbol->isWeak)
    reach_ = Reach::Header;
}

// The method's class is `type` or a base of it, so a door's offset lies between two of its bases.
void MethodPatch::AddDoorsOfBases(const std::type_info& type) {
  const Symbol* method = Symbol::At(doors_.front().code);
  if (method == nullptr) return;
  const std::vector<BaseClass> bases = GetBases(type);
  std::vector<ptrdiff_t> offsets;
  for (const BaseClass& from : bases) {
    for (const BaseClass& to : bases) {
      const ptrdiff_t offset = to.offset - from.offset;
      if (offset <= 0 || std::ranges::find(offsets, offset) != offsets.end()) continue;
      offsets.push_back(offset);
      const std::string name = fmt::format("{}{}_{}", kDoorPrefix, offset, method->name + 2);
      // One without room is no more than a jump to the method.
      const void* door = dlsym(RTLD_DEFAULT, name.c_str());
      if (MethodEntry(door).HasRoom()) doors_.push_back({this, door, offset});
    }
  }
}

void MethodPatch::Put(const Class& owner, HotfixSlot::Replacement replacement) {
  const std::lock_guard lock(patchMutex);
  const auto known = std::ranges::find(fillings_, &owner, &Filling::owner);
  if (known != fillings_.end()) return known->replacement.swap(replacement);
  if (fillings_.empty()) LeadCallsAway();
  fillings_.push_back({&owner, std::move(replacement)});
}

void MethodPatch::LeadCallsAway() {
  const void* catcher;
  std::memcpy(&catcher, signature_.catcher, sizeof(catcher));
  size_t led = 0;
  try {
    for (; led < doors_.size(); ++led) {
      Door& door = doors_[led];
      if (door.relay == nullptr) door.relay = Relay::Make(&door, catcher);
      MethodEntry(door.code).Lead(door.relay);
    }
  } catch (const Error&) {
    while (led > 0) MethodEntry(doors_[--led].code).Restore();
    throw;
  }
}

void MethodPatch::Remove(const Class& owner, const ScriptFunction* only) {
  HotfixSlot::Replacement dropped;  // ends after the lock
  const std::lock_guard lock(patchMutex);
  const auto known = std::ranges::find(fillings_, &owner, &Filling::owner);
  if (known == fillings_.end() || (only != nullptr && known->replacement.get() != only)) return;
  dropped = std::move(known->replacement);
  fillings_.erase(known);
  if (!fillings_.empty()) return;
  for (const Door& door : doors_) MethodEntry(door.code).Restore();
}

MethodPatch::Filling MethodPatch::Choose(void* object) const {
  const Filling* best = nullptr;
  for (const Filling& filling : fillings_) {
    if (signature_.isPolymorphic) {
      const std::type_info& owner = filling.owner->GetType();
      if (!FindBase(*WholeObject(object).type, owner)) continue;
      if (best != nullptr && FindBase(best->owner->GetType(), owner)) continue;
    }
    best = &filling;
  }
  return best == nullptr ? Filling() : *best;
}

bool MethodPatch::Replace(const Filling& filling, void* object, void* const* slots,
                          void* result) const {
  FunctionType type = *signature_.type;
  Value receiver;
  std::array<Parameter, FunctionType::kMostParameters + 1> parameters;
  std::array<void*, parameters.size()> allSlots;
  if (signature_.object != nullptr) {
    receiver = ReceiverOf(object, *filling.owner, signature_.isPolymorphic);
    parameters[0] = {&TypeOf<Value>(), Parameter::Way::In};
    allSlots[0] = &receiver;
    std::ranges::copy(type.parameters, parameters.begin() + 1);
    std::copy_n(slots, type.parameters.size(), allSlots.begin() + 1);
    type.parameters = {parameters.data(), type.parameters.size() + 1};
    ++type.inputs;
    slots = allSlots.data();
  }
  try {
    CallReplacement(*filling.replacement, type, signature_.returnsReference, slots, result);
    return true;
  } catch (const HotfixSlot::Gone&) {
    return false;
  } catch (const std::exception& error) {
    if (!signature_.isNoThrow) throw;
    Log::Exception(error);
    return false;
  }
}

void detail::CatchCall(void* object, void* const* slots, void* result) {
  const auto& door = *static_cast<const MethodPatch::Door*>(Relay::Context());
  std::unique_lock lock(patchMutex);
  const MethodPatch& patch = *door.patch;
  object = static_cast<char*>(object) - door.offset;
  const MethodPatch::Filling filling = patch.Choose(object);
  lock.unlock();
  if (filling.owner != nullptr && patch.Replace(filling, object, slots, result)) return;

  const void* body = MethodEntry(patch.doors_.front().code).Body();
  const void* given = patch.signature_.caller(object, slots, result, const_cast<void*>(body));
  if (patch.signature_.returnsReference) new (result) Address{const_cast<void*>(given)};
}

}  // namespace scenix
