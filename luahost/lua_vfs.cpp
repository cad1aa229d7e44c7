/*
 * Maps pack files into PackStore and finds modules in them by a 64-bit hash. A request waits in
 * allWWW under the hash of its file name; its second poll maps the file and notes it in allPacks.
 * Lookups normalize the module's name, hash it and ask PackStore, without naming a pack. Mapping
 * and TryGetDecompress share lastError, which holds the latest failure of either.
 */
#include "luahost/lua_vfs.h"

#include <exception>
#include <utility>
#include <vector>

#include "core/util/lua_pack_util.h"
#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "luahost/pack_store.h"

namespace LuaVFS {

using scenix::Log;

// Both maps are keyed by the hash of the file name with its ending, while modules are found by the
// hash of their normalized name; the two kinds of key must not be mixed.
std::map<uint64_t, LuaVFS::FileEntry> LuaVFS::allPacks;
std::map<uint64_t, int> LuaVFS::allWWW;
std::string LuaVFS::lastError;

std::string LuaVFS::Root() {
  return scenix::Device::PersistentDataPath() + "/LuaVFS/";
}

uint64_t LuaVFS::Fnv1a64(std::string_view text) {
  return LuaPackUtil::Fnv1a64(text);
}

void LuaVFS::InitAsync(const std::string& packName) {
  const std::string file = packName + ".luapack";
  // Asking again sets the count back to 0, so the next poll answers false once more.
  allWWW[Fnv1a64(file)] = 0;
  Log::Warning("check init async key " + file);
}

bool LuaVFS::CheckLoadState(const std::string& packName) {
  const std::string file = packName + ".luapack";
  const uint64_t key = Fnv1a64(file);
  const auto request = allWWW.find(key);
  if (request == allWWW.end()) {
    Log::Info("pack request not init");
    return false;
  }
  // The first poll reads 0, leaves 1 and ends here; the second reads 1 and goes on to map. The
  // request stays after success, so polling must stop at true or the file is mapped again.
  if (request->second++ == 0) return false;

  const std::string path = Root() + file;
  Log::Info("check vfs map path: " + path);
  try {
    PackStore::Map(path, key);
  } catch (const std::exception& error) {
    // Without the request, later polls only answer false until InitAsync is called again.
    allWWW.erase(request);
    lastError = error.what();
    throw scenix::Error("LVFS_Map failed: error code:-1, msg: " + lastError);
  }
  const auto pack = PackStore::Get(key);
  const PackMode mode = pack->IsCompressed() ? PackMode::Lz4 : PackMode::Raw;
  Log::Info("[LuaVFS] VFS ready entries={0}", pack->GetChunks().size());
  allPacks[key] = {file, mode};
  Log::Info("[LuaVFS] Mapped pack: {0} mode={1}", file, mode == PackMode::Lz4 ? "Lz4" : "Raw");
  return true;
}

std::string LuaVFS::NormalizeModule(std::string_view name) {
  std::string text = scenix::ToLower(scenix::Replace(name, "\\", "/"));
  // The text is in lower case by now, so ".LUA" is cut too. Dots inside a name stay: "ui.main" and
  // "ui/main" have different hashes.
  for (const std::string_view end : {".lua", ".luac"}) {
    if (text.ends_with(end)) text.erase(text.size() - end.size());
  }
  std::vector<std::string> kept;
  for (std::string& part : scenix::Split(text, '/')) {
    if (part == "..") {
      // "a/../b" becomes "b"; a ".." with nothing before it is dropped, so "../b" is "b" as well.
      if (!kept.empty()) kept.pop_back();
    } else if (!part.empty() && part != ".") {
      kept.push_back(std::move(part));
    }
  }
  return scenix::Join(kept, "/");
}

bool LuaVFS::TryGet(const std::string& moduleName, scenix::Bytes& content) {
  const uint64_t hash = Fnv1a64(NormalizeModule(moduleName));
  Log::Info("try get key {0}", hash);
  const auto found = PackStore::Load(hash);
  if (found) content.assign(found->bytes.begin(), found->bytes.end());
  return found.has_value();
}

int32_t LuaVFS::TryGetSize(const std::string& moduleName) {
  const auto found = PackStore::Find(Fnv1a64(NormalizeModule(moduleName)));
  // Reads the size noted in the chunk without loading it; an empty module gives 0 like a missing
  // one.
  return found.chunk == nullptr ? 0 : static_cast<int32_t>(found.chunk->size);
}

int32_t LuaVFS::TryGetDecompress(const std::string& moduleName, scenix::Bytes& destination,
                                 int32_t& written, int32_t& consumed) {
  const uint64_t hash = Fnv1a64(NormalizeModule(moduleName));
  const auto found = PackStore::Find(hash);
  // Must come before Load, whose result is used below without a test.
  if (found.chunk == nullptr) return kNotFound;
  try {
    const auto content = PackStore::Load(hash);
    destination.assign(content->bytes.begin(), content->bytes.end());
  } catch (const std::exception& error) {
    lastError = error.what();
    return -1;
  }
  written = static_cast<int32_t>(destination.size());
  consumed = static_cast<int32_t>(found.chunk->content.size());
  return 0;
}

std::string LuaVFS::GetLastError() {
  return lastError;
}

void LuaVFS::Shutdown() {
  for (const auto& [key, entry] : allPacks) PackStore::Unmap(key);
}

void LuaVFS::TryGetName() {
  for (const auto& [key, entry] : scenix::Walk(allPacks)) {
    const auto pack = PackStore::Get(key);
    if (!pack || pack->GetChunks().size() < 2) continue;
    // The second chunk serves as a sample: the hash of its name as stored, not normalized here,
    // must lead back to index 1.
    const std::string_view name = pack->GetChunks()[1].name;
    const auto place = pack->GetPlaces().find(Fnv1a64(name));
    const bool isSame = place != pack->GetPlaces().end() && place->second == 1;
    Log::Error(isSame ? "hash equal" : "hash not equal");
    Log::Info("check vfs {0}, file {1}, res {2} ", entry.path, name, 0);
  }
}

namespace {
const bool kPackMode = scenix::RegisterEnum<PackMode, PackMode::Raw, PackMode::Lz4>();
const auto kLuaVFS = scenix::Register<LuaVFS>()
                         .Method<&LuaVFS::InitAsync>()
                         .Method<&LuaVFS::CheckLoadState>()
                         .Method<&LuaVFS::TryGet>()
                         .Method<&LuaVFS::TryGetSize>()
                         .Method<&LuaVFS::TryGetDecompress>()
                         .Method<&LuaVFS::GetLastError>()
                         .Method<&LuaVFS::Shutdown>()
                         .Method<&LuaVFS::TryGetName>()
                         .Method<&LuaVFS::NormalizeModule>()
                         .Method<&LuaVFS::Fnv1a64>();
}  // namespace

}  // namespace LuaVFS
