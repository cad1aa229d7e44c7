#pragma once

#include <span>
#include <string>
#include <string_view>
#include <typeinfo>

#include "annotations/declarations.h"
#include "engine/object/class.h"

namespace scenix::annotations {

// Finds what the headers say of a registered class.

// The name of a C++ class as headers have it: without the arguments of templates.
std::string ScopeOf(const std::type_info& type);

// What a class declares by a name, or else the nearest of its bases.
std::span<const Declaration> FindMember(const Declarations& headers, const Class& type,
                                        std::string_view name);

// What the declarations that fit a method have in common. One without parameters when none does.
Declaration FindFunction(const Declarations& headers, const Class& type, std::string_view name,
                         const FunctionType& function);

}  // namespace scenix::annotations
