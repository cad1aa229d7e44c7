#include "engine/object/class_layout.h"

#include <string>

#include <cxxabi.h>
#include <dlfcn.h>
#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/object/object.h"

namespace scenix {

namespace {

// What stands before the methods of a table.
struct TableHead {
  ptrdiff_t toWhole;
  const std::type_info* type;
};

// Ends, and answers true, when `visit` does.
template <class Visit>
bool VisitBases(const BaseClass& from, const Visit& visit) {
  if (visit(from)) return true;
  const std::type_info& kind = typeid(*from.type);
  if (kind == typeid(abi::__si_class_type_info)) {
    const auto* only = static_cast<const abi::__si_class_type_info*>(from.type)->__base_type;
    return VisitBases({only, from.offset, from.isPublic}, visit);
  }
  if (kind != typeid(abi::__vmi_class_type_info)) return false;
  const auto* several = static_cast<const abi::__vmi_class_type_info*>(from.type);
  const abi::__base_class_type_info* base = several->__base_info;
  for (const auto* end = base + several->__base_count; base != end; ++base) {
    if (base->__is_virtual_p()) continue;
    const BaseClass next{base->__base_type, from.offset + base->__offset(),
                         from.isPublic && base->__is_public_p()};
    if (VisitBases(next, visit)) return true;
  }
  return false;
}

}  // namespace

std::vector<BaseClass> GetBases(const std::type_info& type) {
  std::vector<BaseClass> bases;
  VisitBases({&type, 0, true}, [&](const BaseClass& base) { return bases.push_back(base), false; });
  return bases;
}

std::optional<ptrdiff_t> FindBase(const std::type_info& type, const std::type_info& base) noexcept {
  std::optional<ptrdiff_t> offset;
  VisitBases({&type, 0, true}, [&](const BaseClass& each) {
    if (*each.type == base) offset = each.offset;
    return offset.has_value();
  });
  return offset;
}

ptrdiff_t FromReceiver(const std::type_info& type, const std::type_info& base) {
  const std::optional<ptrdiff_t> offset = FindBase(type, base);
  if (!offset) {
    throw Error(fmt::format("{} is registered with a member of {}, which is no plain base of it",
                            type.name(), base.name()));
  }
  return *offset - FindBase(type, typeid(Object)).value_or(0);
}

WholeObject::WholeObject(void* part) noexcept {
  const TableHead& head = (*static_cast<const TableHead**>(part))[-1];
  address = static_cast<char*>(part) + head.toWhole;
  type = head.type;
}

const char* FindVirtualTable(const std::type_info& type, ptrdiff_t offset) {
  const std::string symbol = std::string("_ZTV") + type.name();
  const auto* word = static_cast<const char*>(dlsym(RTLD_DEFAULT, symbol.c_str()));
  if (word == nullptr) return nullptr;
  // The tables for all bases follow each other under that name.
  for (;; word += sizeof(void*)) {
    const auto* head = reinterpret_cast<const TableHead*>(word);
    if (head->toWhole == -offset && head->type == &type) return word + sizeof(TableHead);
  }
}

}  // namespace scenix
