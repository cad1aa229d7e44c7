#include "luahost/bridge/auto_register_method_attribute.h"

#include <deque>
#include <utility>

namespace Wexel {

namespace {

struct Mark {
  const scenix::Class* owner;
  std::string_view method;
  const scenix::FunctionType* type;
  AutoRegisterMethodAttribute attribute;
};

// Made by the first mark, whatever file that is in.
std::deque<Mark>& Marks() {
  static std::deque<Mark> marks;
  return marks;
}

}  // namespace

bool AutoRegisterMethodAttribute::Add(const scenix::Class& owner, std::string_view method,
                                      const scenix::FunctionType& type,
                                      AutoRegisterMethodAttribute attribute) {
  Marks().push_back({&owner, method, &type, std::move(attribute)});
  return true;
}

const AutoRegisterMethodAttribute* AutoRegisterMethodAttribute::Of(
    const scenix::MethodInfo& method) noexcept {
  for (const Mark& mark : Marks()) {
    if (mark.owner == method.owner && mark.method == method.name && mark.type == method.type) {
      return &mark.attribute;
    }
  }
  return nullptr;
}

}  // namespace Wexel
