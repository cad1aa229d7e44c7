#pragma once

#include "engine/object/type_info.h"

namespace scenix {

// Work on values whose type is known only at run time. All of it may throw Error.

// Makes a copy in raw memory. What is shared stays shared.
void CopyValue(const TypeInfo& type, const void* from, void* memory);

// By content; objects by identity. Records without an equality go by their registered fields.
bool AreEqual(const TypeInfo& type, const void* a, const void* b);

// These move out of `item`, and what follows `index` up or down.
void InsertItem(const TypeInfo& type, void* list, size_t index, void* item);
void EraseItem(const TypeInfo& type, void* list, size_t index);

// Makes a std::shared_ptr of `type` to a new, empty list or map in raw memory. Gives that
// container.
void* ShareNewContainer(const TypeInfo& type, void* memory);
// The list or map that a std::shared_ptr of `type` points to; null for all other types.
const TypeInfo* SharedContainerOf(const TypeInfo& type) noexcept;
// Where a shared object, list or map lies; null for every other value.
void* SharedAddress(const Value& value) noexcept;

}  // namespace scenix
