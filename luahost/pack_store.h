#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/util/lua_pack_util.h"
#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace LuaVFS {

// One pack file, mapped into memory and checked: whatever its table says lies inside the file.
class MappedPack {
 public:
  struct Chunk {
    std::string_view name;
    std::span<const uint8_t> content;  // as stored
    uint32_t size = 0;                 // unpacked
  };

  // Throws Error naming the file and what is wrong with it.
  explicit MappedPack(const std::string& path);
  MappedPack(const MappedPack&) = delete;
  ~MappedPack();

  bool IsCompressed() const noexcept { return compressed_; }
  const std::vector<Chunk>& GetChunks() const noexcept { return chunks_; }
  const std::unordered_map<uint64_t, uint32_t>& GetPlaces() const noexcept { return places_; }

 private:
  void ReadTable(const std::string& path);

  const uint8_t* data_ = nullptr;
  size_t size_ = 0;
  bool compressed_ = false;
  std::vector<Chunk> chunks_;
  std::unordered_map<uint64_t, uint32_t> places_;  // by name hash
};

// The packs that scripts are loaded from, by key. Any thread.
class PackStore {
 public:
  // Maps a pack under `key`; one that was there before is replaced. Throws Error.
  static void Map(const std::string& path, uint64_t key);
  static void Unmap(uint64_t key);
  static scenix::SharedRef<const MappedPack> Get(uint64_t key);

  // The content of a chunk, unpacked, of whichever pack has it. Throws Error for a damaged one.
  struct Content {
    std::span<const uint8_t> bytes;
    scenix::SharedRef<const void> owner;  // keeps them in memory
  };
  static std::optional<Content> Load(uint64_t nameHash);
  // The chunk as stored; both are null when no pack has it.
  struct Place {
    scenix::SharedRef<const MappedPack> pack;
    const MappedPack::Chunk* chunk = nullptr;
  };
  static Place Find(uint64_t nameHash);

 private:
  static std::mutex lock_;
  static std::vector<std::pair<uint64_t, scenix::SharedRef<const MappedPack>>> packs_;
};

}  // namespace LuaVFS
