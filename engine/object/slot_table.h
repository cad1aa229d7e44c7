#pragma once

#include <span>
#include <string_view>
#include <typeinfo>

#include "engine/object/signature.h"

namespace scenix {

// The methods that registrations have named for hot-fix slots, by C++ class. It is filled like a
// Class; the slots themselves are made when a script asks for them.
class SlotTable {
 public:
  struct Entry {
    std::string_view name;
    MethodCode code;
    bool isAccessor;  // of a property
  };

  static void Add(const std::type_info& type, const Entry& entry);
  static void DropLast(const std::type_info& type);
  // Without those of its bases.
  static std::span<const Entry> Of(const std::type_info& type);
};

}  // namespace scenix
