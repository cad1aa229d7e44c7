#include "engine/asset/bundle_file.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <span>
#include <utility>

#include <gtest/gtest.h>
#include <zlib.h>

#include "engine/base/error.h"

namespace scenix {
namespace {

// Notes how much is read of a bundle, and how much at once.
class WatchedSource final : public ByteSource {
 public:
  explicit WatchedSource(Bytes bytes) : bytes_(FromMemory(std::move(bytes))) {}
  uint64_t GetSize() const noexcept override { return bytes_->GetSize(); }
  void Read(uint64_t offset, std::span<uint8_t> buffer) const override {
    total += buffer.size();
    largest = std::max(largest, buffer.size());
    bytes_->Read(offset, buffer);
  }
  mutable size_t total = 0;
  mutable size_t largest = 0;

 private:
  SharedRef<const ByteSource> bytes_;
};

TEST(BundleFile, ReadsOnlyWhatIsAskedFor) {
  const size_t large = 10u << 20;
  const PackedBundle packed =
      PackBundle("b", {{"text", "large", Bytes(large, 'x')}, {"text", "small", Bytes(10, 'y')}});
  const auto source = std::make_shared<WatchedSource>(packed.bytes);
  const auto file = BundleFile::Open(source);
  EXPECT_EQ(file->Read(file->GetEntries()[1]), Bytes(10, 'y'));
  EXPECT_LT(source->total, 200u);
  BundleFile::Open(source, packed.checksum);
  EXPECT_GT(source->total, large);
  EXPECT_LE(source->largest, 1u << 20);
}

// Puts the index's right checksum into the header, so that what reads the index is reached.
void RepairChecksum(Bytes& bytes) {
  uint32_t size;
  std::memcpy(&size, &bytes[8], sizeof(size));
  if (size > bytes.size() - 16) return;
  const auto checksum = static_cast<uint32_t>(crc32(0, &bytes[16], size));
  std::memcpy(&bytes[12], &checksum, sizeof(checksum));
}

// Whatever the bytes, there is an error or there are contents; never a crash. With the checksum
// given, none can come out damaged.
TEST(BundleFile, SurvivesAnyDamage) {
  const PackedBundle packed = PackBundle(
      "ui/shop",
      {{"text", "a", Bytes(300, 'a')}, {"data", "b", {}}, {"scene", "c", Bytes(9, 'c')}});
  std::mt19937 random(7);
  int opened[2] = {};
  for (int round = 0; round < 10000; ++round) {
    Bytes bytes = packed.bytes;
    for (uint32_t changes = random() % 4; changes-- > 0;) {
      const size_t at = random() % (random() % 2 == 0 ? 100 : bytes.size());
      bytes[at] = static_cast<uint8_t>(random() % 3 == 0 ? 0xFF : random());
    }
    if (random() % 4 == 0) bytes.resize(16 + random() % bytes.size());
    const bool isChecked = round % 2 == 0;
    if (!isChecked) RepairChecksum(bytes);
    try {
      const auto file = BundleFile::Open(ByteSource::FromMemory(std::move(bytes)),
                                         isChecked ? packed.checksum : 0);
      ++opened[isChecked];
      if (isChecked) {
        EXPECT_EQ(file->Read(file->GetEntries().at(0)), Bytes(300, 'a'));
      }
      for (const BundleFile::Entry& entry : file->GetEntries()) file->Read(entry);
    } catch (const Error&) {
    }
  }
  EXPECT_GT(opened[0], 100);
  EXPECT_GT(opened[1], 100);
}

}  // namespace
}  // namespace scenix
