#pragma once

#include <string>
#include <vector>

namespace global {

// Logs which of the effect folders that "Assets/Scripts/ExecLua/list.txt" names are in the project.
// Throws Error without that file.
class FolderChecker {
 public:
  static void Main(const std::vector<std::string>& args);
  static void CheckFolder();
};

}  // namespace global
