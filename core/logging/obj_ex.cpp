#include "core/logging/obj_ex.h"

#include "core/logging/string_ex.h"
#include "engine/object/register.h"

namespace global {

void ObjEx::Print(const scenix::Value& a, const std::optional<scenix::ValueList>& str) {
  if (str) Druv::Base::StringEx::print(a, *str);
}

static const auto kObjEx = scenix::Register<ObjEx>().Method<&ObjEx::Print>().Extensions();

}  // namespace global
