#pragma once

#include <string>
#include <vector>

#include "engine/object/class.h"

namespace global {

// The choices that an inspector offers for a text field: fixed ones, or those that a static method
// without arguments gives.
class StringPopupAttribute {
 public:
  explicit StringPopupAttribute(std::vector<std::string> displayedOptions);
  // A method that isn't there is logged; there are no choices then.
  StringPopupAttribute(const scenix::Class& type, std::string methodOwnPath,
                       const std::string& methodName);

  std::vector<std::string> GetDisplayedOptions() const;

  std::string methodOwnPath;

 private:
  std::vector<std::string> _displayedOptions;
  const scenix::MethodInfo* displayedGetFnc = nullptr;
};

}  // namespace global
