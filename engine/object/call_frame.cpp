/*
 * Carries out calls whose types are known only at run time. CallWithValues turns Values into raw
 * arguments in a CallFrame, invokes the function on the slots and turns its results back into
 * Values. A value is placed, made and then kept, in that order, so an exception destroys just the
 * values that were finished.
 */
#include "engine/object/call_frame.h"

#include <new>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"

namespace scenix {

// Memory for what finds no room in the frame itself; the value follows it.
struct alignas(16) Far {
  // The alignment pads this header to a multiple of 16 bytes, so the value behind it is aligned to
  // 16 as well.
  Far* next;
};

void* CallFrame::PlaceFar(const TypeInfo& type) {
  if (count_ == kMost) throw Error("a call with more than 16 parameters");
  auto* far = static_cast<Far*>(::operator new(sizeof(Far) + type.size, std::align_val_t(16)));
  far->next = far_;
  far_ = far;
  // Set even for types without a destroy function: the destructor calls Clear only with this flag,
  // and the block must be freed.
  mustDestroy_ = true;
  next_ = &type;
  return slots_[count_] = far + 1;
}

void* CallFrame::Create(const TypeInfo& type) {
  void* memory = Place(type);
  if (type.create != nullptr)
    type.create(memory);
  else
    std::memset(memory, 0, type.size);
  Keep();
  return memory;
}

void CallFrame::Clear() noexcept {
  while (count_ > 0) {
    --count_;
    if (types_[count_]->destroy != nullptr) types_[count_]->destroy(slots_[count_]);
  }
  // Freed only after the loop above, because values it destroys may lie in these blocks.
  while (far_ != nullptr) {
    Far* next = far_->next;
    ::operator delete(far_, std::align_val_t(16));
    far_ = next;
  }
}

Value CallWithValues(std::string_view name, const FunctionType& type, Invoker invoke, void* object,
                     std::span<const Value> arguments, std::span<const Value> defaults) {
  // With 3 inputs and 1 default, 2 are required; given 2 arguments, input 2 reads defaults[0].
  const size_t required = type.inputs - defaults.size();
  if (arguments.size() > type.inputs || arguments.size() < required) {
    throw Error(fmt::format("{} takes {} arguments, got {}", name, type.inputs, arguments.size()));
  }
  CallFrame frame;
  size_t input = 0;
  for (const Parameter& parameter : type.parameters) {
    // A pure out parameter takes no argument, so `input` stays where it is.
    if (parameter.way == Parameter::Way::Out) {
      frame.Create(*parameter.type);
      continue;
    }
    const Value& value = input < arguments.size() ? arguments[input] : defaults[input - required];
    parameter.type->fromValue(frame.Place(*parameter.type), value);
    frame.Keep();
    ++input;
  }

  const void* result = nullptr;
  if (type.result == nullptr) {
    invoke(object, frame.Slots(), nullptr);
    if (!type.hasOutputs) return {};
  } else {
    void* memory = frame.Place(*type.result);
    result = invoke(object, frame.Slots(), memory);
    // The function may return the address of something that exists elsewhere; the frame owns the
    // result only if it was made in `memory`.
    if (result == memory) frame.Keep();
    if (!type.hasOutputs) return type.result->toValue(result);
  }

  ValueList results;
  if (result != nullptr) results.push_back(type.result->toValue(result));
  for (size_t i = 0; i < type.parameters.size(); ++i) {
    const Parameter& parameter = type.parameters[i];
    if (parameter.way != Parameter::Way::In) results.push_back(parameter.type->toValue(frame[i]));
  }
  return results.size() == 1 ? std::move(results.front()) : Value(std::move(results));
}

}  // namespace scenix
