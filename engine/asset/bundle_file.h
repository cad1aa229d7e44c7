#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/byte_source.h"
#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace scenix {

// The kinds of content that a bundle holds, as its index names them. Further ones can be registered
// (asset_maker.h).
namespace asset_kind {
constexpr std::string_view kText = "text";          // bytes as they are
constexpr std::string_view kData = "data";          // a stored data asset
constexpr std::string_view kTexture = "texture";    // a picture file
constexpr std::string_view kFont = "font";          // a font file
constexpr std::string_view kTemplate = "template";  // a stored object tree
constexpr std::string_view kScene = "scene";        // a stored scene; its name is its path
constexpr std::string_view kManifest = "manifest";  // what BundleManifest reads
}  // namespace asset_kind

// The container of a bundle:
//
//   "SXBUNDL1"   size of the index   CRC-32 of the index   index   contents, one after the other
//
// with two numbers of four bytes. The index holds the bundle's name, the number of contents and,
// for each, its kind, name, size (8 bytes) and CRC-32. Since it has the checksums of all contents,
// its own covers the whole bundle: that one is the engine CRC of the file lists. Whatever follows
// the last content is not looked at.
//
// An open BundleFile holds the index only; contents are read when they are asked for. Safe from any
// thread.
class BundleFile {
 public:
  struct Entry {
    std::string kind;
    std::string name;
    uint64_t offset;
    uint64_t size;
    uint32_t checksum;
    std::vector<std::string> references;
  };

  // Throws Error that says what is wrong with the container. With a checksum, all contents are read
  // once and checked; with 0 each is checked when it is read.
  static SharedRef<const BundleFile> Open(SharedRef<const ByteSource> source,
                                          uint32_t checksum = 0);

  const std::string& GetName() const noexcept { return name_; }
  const std::vector<Entry>& GetEntries() const noexcept { return entries_; }

  // Throws Error when the content is damaged or can't be read any more.
  Bytes Read(const Entry& entry) const;

  struct Scene {
    std::string path;
    std::string text;
  };
  std::vector<Scene> ReadScenes() const;

 private:
  class Pieces;

  void ReadIndex(Pieces& pieces, uint32_t checksum);
  void ParseIndex(std::span<const uint8_t> bytes);
  void CheckContents(Pieces& pieces) const;

  SharedRef<const ByteSource> source_;
  std::string name_;
  std::vector<Entry> entries_;
};

struct BundleContent {
  std::string kind;
  std::string name;
  Bytes bytes;
  // The assets that it refers to, so that they can be read with it. One that is left out is read
  // when it is missed, on the main thread.
  std::vector<std::string> references = {};
};

struct PackedBundle {
  Bytes bytes;
  uint32_t checksum;  // the engine CRC
};

PackedBundle PackBundle(std::string_view name, const std::vector<BundleContent>& contents);

}  // namespace scenix
