#pragma once

#include "engine/object/type_of.h"

namespace scenix {

// Where a script's function lies in its runtime's memory, for callers that have the processor fetch
// it ahead of a call. Null for a function of C++, and for one whose environment has ended.
const void* AddressInScripts(const ScriptFunction* function);

template <class F>
const void* AddressInScripts(const Delegate<F>& function) {
  return AddressInScripts(TypeOf<Delegate<F>>().callback->toScript(&function).get());
}

}  // namespace scenix
