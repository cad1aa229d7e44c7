#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/object/shared_ref.h"

namespace scenix {

class Class;

// Classes that are delivered and loaded together.
struct Assembly {
  std::string name;
  std::vector<const Class*> classes;
};

// The loader of hot-update code. On this platform no foreign code is run: an image is a JSON text
// that names classes which are compiled into the client, and one that names any other is refused.
//
//   {"assembly": "Minigames", "classes": ["Druv.Maze.Board"]}     an assembly
//   {"metadata": "Base", "classes": ["Druv.Base.hashCheck"]}      what assemblies need of the
//   client
//
// What is loaded stays for the life of the process. Any thread.
class CodeLoader {
 public:
  // Both throw Error for bytes that are no such image, or that name a class which isn't there.
  static void RegisterMetadata(std::span<const uint8_t> image);
  static SharedRef<const Assembly> LoadAssembly(std::span<const uint8_t> image);

  // In the order of their first loading. Of several of one name the last one counts.
  static std::vector<std::string> GetMetadataNames();
  static std::vector<SharedRef<const Assembly>> GetAssemblies();
};

}  // namespace scenix
