/*
 * Gives one way of reading at any offset to bytes in memory, in a plain file and in the package.
 * Open picks the source by the form of the address, and the constructors of file and package
 * sources check that the content exists and reaches the starting offset. Their size is fixed at
 * that moment, while the bytes are fetched anew at each read, so a file that has shrunk since
 * shows up as an Error from Read.
 */
#include "engine/asset/byte_source.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <system_error>
#include <utility>

#include "engine/asset/package_reader.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/format.h"

namespace scenix {

namespace {

class MemorySource final : public ByteSource {
 public:
  explicit MemorySource(Bytes content) : content_(std::move(content)) {}
  uint64_t GetSize() const noexcept override { return content_.size(); }
  void Read(uint64_t offset, std::span<uint8_t> buffer) const override {
    // Subtracting avoids a sum that could wrap around. Of 100 bytes, a read of 20 at offset 90
    // fails, as 20 is more than the 10 left.
    if (offset > content_.size() || buffer.size() > content_.size() - offset) {
      throw Error("it ends too early");
    }
    std::copy_n(content_.begin() + static_cast<std::ptrdiff_t>(offset), buffer.size(),
                buffer.begin());
  }

 private:
  const Bytes content_;
};

class FileSource final : public ByteSource {
 public:
  FileSource(std::string path, uint64_t offset) : path_(std::move(path)), begin_(offset) {
    std::error_code error;
    const uint64_t length = std::filesystem::file_size(path_, error);
    if (error) throw Error(Format("can't read {0}: {1}", path_, error.message()));
    // Without this check the subtraction below would wrap to a huge size. A file of 1000 bytes
    // opened at 200 has size 800, and a read at 50 starts at byte 250; an offset of exactly 1000
    // gives an empty source.
    if (length < offset) throw Error("it ends too early");
    size_ = length - offset;
  }
  uint64_t GetSize() const noexcept override { return size_; }
  void Read(uint64_t offset, std::span<uint8_t> buffer) const override {
    // Each read has a reader and thus a position of its own, so threads can't disturb one another.
    FileReader file(path_);
    file.Seek(begin_ + offset);
    if (file.Read(buffer) != buffer.size()) throw Error("it ends too early");
  }

 private:
  const std::string path_;  // thousands are open, and a path keeps its parts, too
  const uint64_t begin_;
  uint64_t size_ = 0;
};

class PackagedSource final : public ByteSource {
 public:
  PackagedSource(std::string name, uint64_t offset) : name_(std::move(name)), begin_(offset) {
    const int64_t length = PackageReader::GetLength(name_);
    // A negative length has to be caught before the cast, which would make it enormous.
    if (length < 0) throw Error("the package has no such file");
    if (static_cast<uint64_t>(length) < offset) throw Error("it ends too early");
    size_ = static_cast<uint64_t>(length) - offset;
  }
  uint64_t GetSize() const noexcept override { return size_; }
  void Read(uint64_t offset, std::span<uint8_t> buffer) const override {
    const int64_t got = PackageReader::Read(name_, buffer, static_cast<int64_t>(begin_ + offset));
    if (got != static_cast<int64_t>(buffer.size())) throw Error("it ends too early");
  }

 private:
  const std::string name_;
  const uint64_t begin_;
  uint64_t size_ = 0;
};

}  // namespace

SharedRef<const ByteSource> ByteSource::Open(std::string_view address, uint64_t offset) {
  if (address.starts_with("jar:")) {
    auto name = PackageReader::NameOf(address);
    if (!name) throw Error("it is in no known package");
    // Asked before the name is moved into the source on the next line.
    const bool isCompressed = PackageReader::IsCompressed(*name);
    auto source = std::make_shared<PackagedSource>(std::move(*name), offset);
    if (!isCompressed) return source;
    // Reading a compressed file at an offset means unpacking all that comes before it, each time.
    // So it is unpacked once, from the starting offset on, and served from memory.
    Bytes content(source->GetSize());
    source->Read(0, content);
    return FromMemory(std::move(content));
  }
  if (address.starts_with("file://")) address.remove_prefix(7);
  return std::make_shared<FileSource>(std::string(address), offset);
}

SharedRef<const ByteSource> ByteSource::FromMemory(Bytes content) {
  return std::make_shared<MemorySource>(std::move(content));
}

}  // namespace scenix
