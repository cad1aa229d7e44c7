#pragma once

// Lets scripts replace a method that can't be defined in a .cpp, such as that of a template: no
// caller gets a copy of it, or relies on a body that can't throw. It stands before the declaration.
//
//   SCENIX_REPLACEABLE void Clear() { items_.clear(); }
//
// MethodEntry knows such a method by its longer room.
#define SCENIX_REPLACEABLE \
  [[gnu::noipa, gnu::patchable_function_entry(10), gnu::optimize("non-call-exceptions")]]
