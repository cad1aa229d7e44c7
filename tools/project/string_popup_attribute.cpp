/*
 * Gives the choices for a text field, from a list fixed at construction or from a static method
 * that is looked up once and called at each request. The method pointer decides: while it is null
 * the fixed list answers, and that list is empty after a failed lookup.
 */
#include "tools/project/string_popup_attribute.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

StringPopupAttribute::StringPopupAttribute(std::vector<std::string> displayedOptions)
    : _displayedOptions(std::move(displayedOptions)) {}

StringPopupAttribute::StringPopupAttribute(const Class& type, std::string methodOwnPath,
                                           const std::string& methodName) {
  const MethodInfo* method = type.FindMethod(methodName);
  // A method that needs an object is refused as well, since GetDisplayedOptions calls it with
  // null.
  if (method == nullptr || !method->isStatic) {
    Log::Error("No Such Method :{0} for {1}", methodName, type.GetShortName());
    return;
  }
  displayedGetFnc = method;
  this->methodOwnPath = std::move(methodOwnPath);
}

std::vector<std::string> StringPopupAttribute::GetDisplayedOptions() const {
  if (displayedGetFnc == nullptr) return _displayedOptions;
  return FromValue<std::vector<std::string>>(displayedGetFnc->Call(nullptr, {}));
}

namespace {
const auto kStringPopupAttribute =
    Register<StringPopupAttribute>()
        .Constructor<std::vector<std::string>>()
        .Constructor<const Class&, std::string, std::string>()
        .Field<&StringPopupAttribute::methodOwnPath>()
        .Property<&StringPopupAttribute::GetDisplayedOptions>("displayedOptions");
}  // namespace

}  // namespace global
