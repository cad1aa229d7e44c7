#pragma once

#include <initializer_list>
#include <string_view>

namespace scenix {

class Class;

// What scripts may use off the main thread; everything else belongs to it. Registrations say so
// with AnyThread. Safe to read while no module is being loaded.

// Without names: all members of the class, and its objects. Throws Error for a name that the class
// doesn't have.
void AllowAnyThread(const Class& type, std::initializer_list<std::string_view> members);

bool IsForAnyThread(const Class& type) noexcept;
bool IsForAnyThread(const Class& owner, std::string_view member) noexcept;

}  // namespace scenix
