#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/base/ordered_map.h"
#include "engine/object/method_shape.h"

namespace LuaVFS {

enum class PackFlags : uint16_t { RAW = 1, LZ4 = 2 };

// The records of a pack file, little-endian and without gaps:
//
//   header, one entry for each chunk, zeros up to a multiple of 4096, then for each chunk its name
//   and its content
struct PackHeader {
  static constexpr size_t kSize = 52;
  static constexpr uint32_t kMagic = 0x5041554C;  // "LUAP"

  uint32_t magic = kMagic;
  uint16_t version = 257;
  uint16_t flags = 0;
  uint32_t count = 0;
  uint64_t tocOffset = kSize;
  uint64_t dataOffset = 0;
  uint64_t packSize = 0;
  uint64_t tocCRC64 = 0;   // these two are
  uint64_t dataCRC64 = 0;  // reserved

  static PackHeader Create(PackFlags flags, uint32_t count, uint64_t tocOffset,
                           uint64_t dataOffset);
};

struct TocEntry {
  static constexpr size_t kSize = 32;

  uint64_t nameHash = 0;
  uint64_t offset = 0;  // of the record, from dataOffset on
  uint32_t size = 0;
  uint32_t zsize = 0;
  uint32_t chunkId = 0;
  uint32_t nameLen = 0;
};

// Writes pack files. Any thread.
class LuaPackUtil {
 public:
  using Files = scenix::OrderedMap<std::string, scenix::Bytes>;

  // Replaces the file as a whole. Chunks without content are left out. Throws Error when it can't
  // be written; there is then no new pack.
  static void RunPack(const Files& files, const std::string& outputFile, bool isLZ4);

  static scenix::Bytes Pack(const Files& files, bool isLZ4);  // the same in memory

  // Case and the kind of slash don't count; of each UTF-16 unit the low eight bits do.
  static uint64_t Fnv1a64(std::string_view text);

  // Append to `writer`. Scripts give a byte string and get the longer one back.
  static void WriteHeader(scenix::InOut<scenix::Bytes> writer, const PackHeader& header);
  static void WriteToc(scenix::InOut<scenix::Bytes> writer, const TocEntry& entry);
};

}  // namespace LuaVFS
