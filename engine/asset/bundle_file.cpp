/*
 * Reads and writes the bundle format: a header of 16 bytes, an index, then the contents back to
 * back. Open checks the header and the index, and the contents as well when a checksum is given;
 * otherwise a content is checked when Read fetches it. PackBundle writes the same layout and
 * returns the checksum of the index. As the index holds a checksum of each content, that one
 * number covers the whole bundle.
 */
#include "engine/asset/bundle_file.h"

#include <algorithm>
#include <span>
#include <utility>

#include <isa-l/crc.h>

#include "engine/base/byte_stream.h"
#include "engine/base/error.h"
#include "engine/base/format.h"

namespace scenix {

namespace {

constexpr std::string_view kMark = "SXBUNDL1";
constexpr uint64_t kHeaderSize = 16;
constexpr uint64_t kPiece = 256 * 1024;
constexpr uint32_t kLargestIndex = 64u << 20;  // room for a million contents

// Passing the result for one piece as `before` of the next gives the checksum of both together.
uint32_t Checksum(std::span<const uint8_t> bytes, uint32_t before = 0) {
  return crc32_gzip_refl(before, bytes.data(), bytes.size());
}

}  // namespace

// Gives the pieces of a source one at a time. Those in its first bytes are read together: of a
// small bundle, that is all.
class BundleFile::Pieces {
 public:
  Pieces(const ByteSource& source, uint64_t together)
      : source_(source),
        firstSize_(std::min(source.GetSize(), together)),
        first_(std::make_unique_for_overwrite<uint8_t[]>(firstSize_)) {
    source_.Read(0, {first_.get(), firstSize_});
  }

  // Good until the next call.
  std::span<const uint8_t> Get(uint64_t offset, uint64_t size) {
    // Compared by subtraction, because offset + size could overflow with sizes from a damaged
    // file.
    if (offset <= firstSize_ && size <= firstSize_ - offset) return {&first_[offset], size};
    piece_.resize(size);
    source_.Read(offset, piece_);
    return piece_;
  }

 private:
  const ByteSource& source_;
  // Must stay declared before first_, whose allocation uses it: members are initialised in the
  // order of their declaration.
  const uint64_t firstSize_;
  const std::unique_ptr<uint8_t[]> first_;
  Bytes piece_;
};

SharedRef<const BundleFile> BundleFile::Open(SharedRef<const ByteSource> source,
                                             uint32_t checksum) {
  auto file = std::make_shared<BundleFile>();
  file->source_ = std::move(source);
  // With a checksum everything is going to be read, so a bundle of up to 256 KiB takes a single
  // read. Without one, only the header is read ahead and the contents stay untouched.
  Pieces pieces(*file->source_, checksum != 0 ? kPiece : kHeaderSize);
  file->ReadIndex(pieces, checksum);
  if (checksum != 0) file->CheckContents(pieces);
  return file;
}

void BundleFile::ReadIndex(Pieces& pieces, uint32_t checksum) {
  ByteParser start(pieces.Get(0, kHeaderSize));
  const auto mark = start.Raw(kMark.size());
  if (!std::equal(mark.begin(), mark.end(), kMark.begin())) throw Error("it is no bundle");
  const auto indexSize = start.Number<uint32_t>();
  const auto indexChecksum = start.Number<uint32_t>();
  // Compared before the index is read, so a wrong bundle is refused after its header.
  if (checksum != 0 && indexChecksum != checksum) {
    throw Error(Format("its checksum is {0}, expected {1}", indexChecksum, checksum));
  }
  // Checked before the index is fetched, so a damaged size can't cause a huge allocation.
  if (indexSize > std::min<uint64_t>(kLargestIndex, source_->GetSize() - kHeaderSize)) {
    throw Error("it ends too early");
  }
  const auto index = pieces.Get(kHeaderSize, indexSize);
  if (Checksum(index) != indexChecksum) throw Error("its index is damaged");
  ParseIndex(index);
}

void BundleFile::ParseIndex(std::span<const uint8_t> bytes) {
  ByteParser index(bytes);
  name_ = index.Text();
  const auto count = index.Number<uint32_t>();
  // Offsets aren't stored but follow from the sizes. After an index of 100 bytes the first content
  // starts at 116, and if it has 8 bytes, the next one starts at 124.
  uint64_t offset = kHeaderSize + bytes.size();
  for (uint32_t i = 0; i < count; ++i) {
    Entry entry{std::string(index.Text()), std::string(index.Text()), offset, 0, 0, {}};
    entry.size = index.Number<uint64_t>();
    entry.checksum = index.Number<uint32_t>();
    for (auto left = index.Number<uint32_t>(); left > 0; --left) {
      entry.references.emplace_back(index.Text());
    }
    // `offset` never passes the end of the source, since each size is checked before it is added.
    // The subtraction therefore can't wrap.
    if (entry.size > source_->GetSize() - offset) throw Error("it ends too early");
    offset += entry.size;
    entries_.push_back(std::move(entry));
  }
  if (!index.AtEnd()) throw Error("its index is damaged");
}

void BundleFile::CheckContents(Pieces& pieces) const {
  for (const Entry& entry : entries_) {
    uint32_t checksum = 0;
    // A content of 600 KiB is read in pieces of 256, 256 and 88 KiB. An empty one skips the loop
    // and keeps 0, which is also the CRC of no bytes.
    for (uint64_t done = 0; done < entry.size; done += kPiece) {
      const uint64_t size = std::min(entry.size - done, kPiece);
      checksum = Checksum(pieces.Get(entry.offset + done, size), checksum);
    }
    if (checksum != entry.checksum) throw Error(Format("its content {0} is damaged", entry.name));
  }
}

Bytes BundleFile::Read(const Entry& entry) const {
  Bytes bytes(entry.size);
  source_->Read(entry.offset, bytes);
  if (Checksum(bytes) != entry.checksum) throw Error(Format("{0} is damaged", entry.name));
  return bytes;
}

// Keeps the order of packing. One damaged scene throws, and none are returned.
std::vector<BundleFile::Scene> BundleFile::ReadScenes() const {
  std::vector<Scene> scenes;
  for (const Entry& entry : entries_) {
    if (entry.kind != asset_kind::kScene) continue;
    const Bytes text = Read(entry);
    scenes.push_back({entry.name, std::string(text.begin(), text.end())});
  }
  return scenes;
}

PackedBundle PackBundle(std::string_view name, const std::vector<BundleContent>& contents) {
  ByteWriter index;
  index.Text(name);
  index.Number(static_cast<uint32_t>(contents.size()));
  for (const BundleContent& content : contents) {
    index.Text(content.kind);
    index.Text(content.name);
    index.Number(static_cast<uint64_t>(content.bytes.size()));
    index.Number(Checksum(content.bytes));
    index.Number(static_cast<uint32_t>(content.references.size()));
    for (const std::string& reference : content.references) index.Text(reference);
  }
  const Bytes& listed = index.GetBytes();
  // The same limit as in ReadIndex, so a bundle that couldn't be opened is never packed. It also
  // keeps the size within 32 bits.
  if (listed.size() > kLargestIndex) throw Error(Format("bundle {0} has too many contents", name));

  const uint32_t checksum = Checksum(listed);
  ByteWriter bundle;
  bundle.Raw(kMark.data(), kMark.size());
  bundle.Number(static_cast<uint32_t>(listed.size()));
  bundle.Number(checksum);
  bundle.Raw(listed.data(), listed.size());
  // The same order as in the index, since readers derive the offsets from it.
  for (const BundleContent& content : contents) {
    bundle.Raw(content.bytes.data(), content.bytes.size());
  }
  return {bundle.Take(), checksum};
}

}  // namespace scenix
