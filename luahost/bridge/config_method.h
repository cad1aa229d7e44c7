#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Wexel {

// What to register of one class. With an empty assembly the type's name alone counts.
struct ConfigMethodEntry {
  std::string id;
  std::string assemblyName;
  std::string typeName;
  std::string methodName;  // or "ALL", or "NONE" for the type alone
};

// A registration list. Without `methodEntries` it is no list at all.
struct ConfigMethod {
  std::optional<std::vector<ConfigMethodEntry>> methodEntries;

  // Throws Error when the text isn't JSON.
  static ConfigMethod FromJson(std::string_view content);
};

}  // namespace Wexel
