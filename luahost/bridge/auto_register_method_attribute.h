#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "engine/object/class.h"
#include "engine/object/method_shape.h"
#include "engine/object/name_of.h"
#include "engine/object/type_of.h"

namespace Wexel {

// A mark on a registered method, set beside its class's registration:
//
//   const bool kMark = AutoRegisterMethodAttribute::Attach<Shop, &Shop::Reset>({.IsFilter = true});
struct AutoRegisterMethodAttribute {
  std::string Id = {};
  std::string ClassMark = "ALL";
  bool IsFilter = false;  // may be left out when all methods of a class are registered

  template <class T, auto M>
  static bool Attach(AutoRegisterMethodAttribute attribute) {
    using Function = typename scenix::detail::Shape<decltype(M)>::Function;
    return Add(scenix::ClassOf<T>(), scenix::NameOf<M>(),
               scenix::detail::FunctionTypeFor<Function>::value, std::move(attribute));
  }
  // Null for a method without a mark.
  static const AutoRegisterMethodAttribute* Of(const scenix::MethodInfo& method) noexcept;

 private:
  static bool Add(const scenix::Class& owner, std::string_view method,
                  const scenix::FunctionType& type, AutoRegisterMethodAttribute attribute);
};

}  // namespace Wexel
