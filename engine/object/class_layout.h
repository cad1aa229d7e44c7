#pragma once

#include <cstddef>
#include <optional>
#include <typeinfo>
#include <vector>

// What the compiler's own records tell of a C++ class, by the platform's ABI. Virtual bases have no
// fixed place and are left out.

namespace scenix {

struct BaseClass {
  const std::type_info* type;
  ptrdiff_t offset;
  bool isPublic;
};

// The class itself and then all its bases, each before its own.
std::vector<BaseClass> GetBases(const std::type_info& type);

// Where `base` lies in an object of `type`, which may be `base` itself.
std::optional<ptrdiff_t> FindBase(const std::type_info& type, const std::type_info& base) noexcept;

// The way to `base` from a receiver of `type`, as Class describes it. Throws Error when it is none.
ptrdiff_t FromReceiver(const std::type_info& type, const std::type_info& base);

// The object that `part`, of a class with virtual methods, belongs to.
struct WholeObject {
  explicit WholeObject(void* part) noexcept;

  char* address;
  const std::type_info* type;
};

// The table of virtual methods that objects of `type` have for the polymorphic base at `offset`.
// Null for a class of one file only, and for one without a table in the program.
const char* FindVirtualTable(const std::type_info& type, ptrdiff_t offset);

}  // namespace scenix
