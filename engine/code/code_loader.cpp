/*
 * Turns JSON images into lists of classes that the client already has and keeps the results in one
 * process-wide record. Both loading calls parse and check an image before they take the mutex, so
 * a refused image leaves the record as it was and slow parsing doesn't hold up other threads. The
 * getters copy under the same mutex, so a caller holds a snapshot that later loads don't change.
 */
#include "engine/code/code_loader.h"

#include <algorithm>
#include <mutex>

#include "engine/object/json.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

struct Loaded {
  std::mutex mutex;  // guards what follows
  std::vector<std::string> metadata;
  OrderedMap<std::string, SharedRef<const Assembly>> assemblies;
};

Loaded& TheLoaded() {
  static auto& loaded = *new Loaded;  // workers may still load while the process ends
  return loaded;
}

Assembly ReadImage(std::span<const uint8_t> image, const std::string& kind) {
  // Bytes that don't parse become an empty Value, so they end in the same error as JSON without a
  // text under kind.
  const Value document =
      TryParseJson({reinterpret_cast<const char*>(image.data()), image.size()}).value_or(Value());
  const std::string* name = document[kind].AsText();
  if (name == nullptr) throw Error(Format("{0} bytes are no {1} image", image.size(), kind));
  Assembly assembly{*name, {}};
  for (const std::string& wanted : FromValue<std::vector<std::string>>(document["classes"])) {
    const Class* type = Class::Find(wanted);
    // The full name is compared as well, so that a short name such as "Scenes" is refused even if
    // Find leads to a class for it.
    if (type == nullptr || type->GetFullName() != wanted) {
      throw Error(Format("{0} {1}: this client has no class {2}", kind, *name, wanted));
    }
    assembly.classes.push_back(type);
  }
  return assembly;
}

}  // namespace

void CodeLoader::RegisterMetadata(std::span<const uint8_t> image) {
  const std::string name = ReadImage(image, "metadata").name;
  Loaded& loaded = TheLoaded();
  std::lock_guard lock(loaded.mutex);
  // A name registered again keeps its first place and isn't listed twice.
  if (std::ranges::count(loaded.metadata, name) == 0) loaded.metadata.push_back(name);
}

SharedRef<const Assembly> CodeLoader::LoadAssembly(std::span<const uint8_t> image) {
  const auto assembly = std::make_shared<const Assembly>(ReadImage(image, "assembly"));
  Loaded& loaded = TheLoaded();
  std::lock_guard lock(loaded.mutex);
  // An earlier assembly of this name gives way here, but lives on for those who still hold a
  // reference to it.
  return loaded.assemblies.Set(assembly->name, assembly);
}

std::vector<std::string> CodeLoader::GetMetadataNames() {
  std::lock_guard lock(TheLoaded().mutex);
  // The copy is made before the lock is released.
  return TheLoaded().metadata;
}

std::vector<SharedRef<const Assembly>> CodeLoader::GetAssemblies() {
  std::lock_guard lock(TheLoaded().mutex);
  std::vector<SharedRef<const Assembly>> all;
  for (const auto& [name, assembly] : TheLoaded().assemblies) all.push_back(assembly);
  return all;
}

namespace {
const auto kAssembly = Register<Assembly>().Field<&Assembly::name>().Field<&Assembly::classes>();
const auto kCodeLoader = Register<CodeLoader>()
                             .Method<&CodeLoader::GetMetadataNames>()
                             .Method<&CodeLoader::GetAssemblies>();
}  // namespace

}  // namespace scenix
