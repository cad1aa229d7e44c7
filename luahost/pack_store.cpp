/*
 * Maps script packs read-only, checks their tables once and then gives out chunks by the hash of
 * their names. PackStore::Map builds a MappedPack, whose ReadTable fills a chunk list and a map
 * from hash to index; Load goes through Find to a chunk and unpacks it if needed. Chunks are views
 * into the mapping, so a result carries a reference that keeps the pack, or the unpacked buffer,
 * in memory. One mutex guards the list of packs; a pack doesn't change once built, so it is read
 * without the lock.
 */
#include "luahost/pack_store.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <lz4.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/base/format.h"

namespace LuaVFS {

using scenix::Error;
using scenix::Format;

namespace {

// Reads a value at any alignment and moves the cursor behind it. It checks no bounds: ReadTable
// compares sizes before it reads.
template <class T>
T Take(const uint8_t*& at) {
  T value;
  std::memcpy(&value, at, sizeof value);  // little-endian, as all our processors are
  at += sizeof value;
  return value;
}

}  // namespace

std::mutex PackStore::lock_;
std::vector<std::pair<uint64_t, scenix::SharedRef<const MappedPack>>> PackStore::packs_;

MappedPack::MappedPack(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat info {};
  if (file >= 0 && fstat(file, &info) == 0 && info.st_size > 0) {
    size_ = static_cast<size_t>(info.st_size);
    void* const mapped = mmap(nullptr, size_, PROT_READ, MAP_PRIVATE, file, 0);
    if (mapped != MAP_FAILED) data_ = static_cast<const uint8_t*>(mapped);
  }
  // Kept before close, which may set errno itself. The mapping outlives the descriptor.
  const int reason = errno;
  if (file >= 0) close(file);
  if (data_ == nullptr) {
    throw Error(Format("can't map {0}: {1}", path,
                       size_ == 0 && file >= 0 ? "it is empty" : std::strerror(reason)));
  }
  // The destructor doesn't run for a constructor that throws, so the mapping is undone here.
  try {
    ReadTable(path);
  } catch (...) {
    munmap(const_cast<uint8_t*>(data_), size_);
    throw;
  }
}

MappedPack::~MappedPack() {
  munmap(const_cast<uint8_t*>(data_), size_);
}

void MappedPack::ReadTable(const std::string& path) {
  const auto refuse = [&](const char* why) {
    throw Error(Format("{0} is no script pack: {1}", path, why));
  };
  if (size_ < PackHeader::kSize) refuse("it is too short");
  const uint8_t* at = data_;
  if (Take<uint32_t>(at) != PackHeader::kMagic) refuse("it doesn't begin as one");
  if (Take<uint16_t>(at) != 257) refuse("its version isn't known");
  compressed_ = Take<uint16_t>(at) == static_cast<uint16_t>(PackFlags::LZ4);
  const auto count = Take<uint32_t>(at);
  const auto tocOffset = Take<uint64_t>(at);
  const auto dataOffset = Take<uint64_t>(at);
  if (Take<uint64_t>(at) != size_) refuse("it isn't complete");
  // The offsets are compared before anything is subtracted, and the room is divided instead of the
  // count multiplied, so nothing wraps. A table at 900 in a file of 1000 bytes must fit into the
  // last 100.
  if (tocOffset > size_ || dataOffset > size_ || count > (size_ - tocOffset) / TocEntry::kSize) {
    refuse("its table lies outside");
  }

  at = data_ + tocOffset;
  const uint64_t room = size_ - dataOffset;
  chunks_.reserve(count);
  places_.reserve(count);
  for (uint32_t i = 0; i < count; ++i) {
    const auto hash = Take<uint64_t>(at);
    const auto offset = Take<uint64_t>(at);
    const auto size = Take<uint32_t>(at);
    const auto stored = Take<uint32_t>(at);
    Take<uint32_t>(at);  // the chunk's id is its place
    const auto nameLength = Take<uint32_t>(at);
    // The sum is taken in 64 bits: in 32, a name length of 0xFFFFFFFF and 1 stored byte would add
    // up to 0 and pass.
    if (offset > room || uint64_t{nameLength} + stored > room - offset)
      refuse("a chunk lies outside");
    const uint8_t* record = data_ + dataOffset + offset;
    chunks_.push_back(
        {{reinterpret_cast<const char*>(record), nameLength}, {record + nameLength, stored}, size});
    // Of two chunks with the same hash, the first one stays findable.
    places_.emplace(hash, i);
  }
}

void PackStore::Map(const std::string& path, uint64_t key) {
  // Built before the lock is taken: others needn't wait for the file, and if it throws, the old
  // pack stays.
  auto pack = std::make_shared<const MappedPack>(path);
  std::lock_guard lock(lock_);
  std::erase_if(packs_, [key](const auto& entry) { return entry.first == key; });
  packs_.emplace_back(key, std::move(pack));
}

void PackStore::Unmap(uint64_t key) {
  std::lock_guard lock(lock_);
  std::erase_if(packs_, [key](const auto& entry) { return entry.first == key; });
}

scenix::SharedRef<const MappedPack> PackStore::Get(uint64_t key) {
  std::lock_guard lock(lock_);
  for (const auto& [own, pack] : packs_) {
    if (own == key) return pack;
  }
  return nullptr;
}

PackStore::Place PackStore::Find(uint64_t nameHash) {
  std::lock_guard lock(lock_);
  for (const auto& [key, pack] : packs_) {
    const auto place = pack->GetPlaces().find(nameHash);
    if (place != pack->GetPlaces().end()) return {pack, &pack->GetChunks()[place->second]};
  }
  return {};
}

std::optional<PackStore::Content> PackStore::Load(uint64_t nameHash) {
  const auto [pack, chunk] = Find(nameHash);
  if (chunk == nullptr) return std::nullopt;
  const std::span<const uint8_t> stored = chunk->content;
  // Content as long as its unpacked size was stored raw, even in a compressed pack.
  if (!pack->IsCompressed() || stored.size() == chunk->size) return Content{stored, pack};
  // LZ4 makes nothing smaller than a 255th: a damaged size must not claim the memory.
  const auto content =
      std::make_shared<scenix::Bytes>(std::min<uint64_t>(chunk->size, stored.size() * 255));
  const int got = LZ4_decompress_safe(
      reinterpret_cast<const char*>(stored.data()), reinterpret_cast<char*>(content->data()),
      static_cast<int>(stored.size()), static_cast<int>(content->size()));
  // 10 stored bytes that claim to be 4,000,000,000 get a buffer of 2550, so the lengths can't
  // agree and it ends here.
  if (got < 0 || static_cast<uint32_t>(got) != chunk->size) {
    throw Error("the packed script " + std::string(chunk->name) + " doesn't unpack");
  }
  return Content{*content, content};
}

}  // namespace LuaVFS
