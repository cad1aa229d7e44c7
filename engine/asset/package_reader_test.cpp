/*
 * Runs the same checks against a folder and a zip archive with the same three files, so that both
 * kinds of package must answer alike. For each parameterized test, the fixture builds the package
 * below its own TestFolder and makes it the current one through PackageReader::SetUp. The tests
 * then read through the static PackageReader functions, or through ByteSource with an address
 * below the root.
 */
#include "engine/asset/package_reader.h"

#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest.h>
#include <zip.h>

#include "engine/asset/byte_source.h"
#include "engine/base/bytes.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"

namespace scenix {
namespace {

const std::string kStored(70000, 's');
// The digits of 0 to 29999 in a row, 138890 characters. They vary, so a part read from a wrong
// offset shows, which it wouldn't in kStored.
const std::string kPacked = [] {
  std::string text;
  for (int i = 0; i < 30000; ++i) text += std::to_string(i);
  return text;
}();

std::filesystem::path MakeFolder(const TestFolder& below) {
  const std::filesystem::path folder = below / "package";
  WriteFileAtomic(folder / "a/stored.bin", kStored);
  WriteFileAtomic(folder / "packed.txt", kPacked);
  WriteFileAtomic(folder / "empty", "");
  // A sibling whose path begins with the folder's own path: comparing prefixes alone would take it
  // for a packaged file.
  WriteFileAtomic(folder.string() + "-secret", "outside");
  return folder;
}

std::filesystem::path MakeArchive(const TestFolder& below) {
  const std::string path = below / "package.zip";
  zip_t* zip = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
  const auto add = [&](const char* name, const std::string& content, int method) {
    // The last 0 leaves the buffer with the caller: libzip neither copies nor frees it.
    zip_source_t* source = zip_source_buffer(zip, content.data(), content.size(), 0);
    const auto index = static_cast<zip_uint64_t>(zip_file_add(zip, name, source, 0));
    zip_set_file_compression(zip, index, method, 0);
  };
  // libzip reads the contents in zip_close, so this has to be a named string that lives until
  // then; a temporary would be gone.
  const std::string empty;
  add("a/stored.bin", kStored, ZIP_CM_STORE);
  add("packed.txt", kPacked, ZIP_CM_DEFLATE);
  add("empty", empty, ZIP_CM_STORE);
  EXPECT_EQ(zip_close(zip), 0);
  return path;
}

std::string ReadText(std::string_view name, size_t size, int64_t offset = 0) {
  // The filler shows up in a comparison if Read counts bytes that it didn't write.
  std::string text(size, '?');
  const int64_t got = PackageReader::Read(
      name, std::span(reinterpret_cast<uint8_t*>(text.data()), text.size()), offset);
  // A failed read gives an empty text, just as an empty file does.
  text.resize(got < 0 ? 0 : static_cast<size_t>(got));
  return text;
}

class PackageReaderTest
    : public testing::TestWithParam<std::filesystem::path (*)(const TestFolder&)> {
 protected:
  void SetUp() override { PackageReader::SetUp(GetParam()(folder_)); }

  const TestFolder folder_;
};
INSTANTIATE_TEST_SUITE_P(Both, PackageReaderTest, testing::Values(&MakeFolder, &MakeArchive));

TEST_P(PackageReaderTest, ReadsWholeFilesAndParts) {
  EXPECT_EQ(PackageReader::GetLength("a/stored.bin"), 70000);
  EXPECT_EQ(PackageReader::GetLength("empty"), 0);
  EXPECT_EQ(ReadText("packed.txt", kPacked.size()), kPacked);
  EXPECT_EQ(ReadText("packed.txt", 10, 100000), kPacked.substr(100000, 10));
  // Only 10 of the 100 bytes asked for lie between 69990 and the end at 70000, so the read comes
  // back short.
  EXPECT_EQ(ReadText("a/stored.bin", 100, 69990), kStored.substr(0, 10));
  EXPECT_FALSE(PackageReader::IsCompressed("a/stored.bin"));
  const std::string address = PackageReader::GetRoot() + "/a/stored.bin";
  EXPECT_EQ(PackageReader::NameOf(address), "a/stored.bin");
  EXPECT_EQ(PackageReader::NameOf("/elsewhere/a"), std::nullopt);
}

TEST_P(PackageReaderTest, FilesCanBeSourcesByAddress) {
  for (const auto& [name, content] :
       {std::pair("a/stored.bin", kStored), {"packed.txt", kPacked}}) {
    const auto source = ByteSource::Open(PackageReader::GetRoot() + "/" + name, 10);
    // The 10 given to Open is where the source begins in the file: position 60000 in it is byte
    // 60010 of the file.
    EXPECT_EQ(source->GetSize(), content.size() - 10);
    Bytes part(20);
    source->Read(60000, part);
    EXPECT_EQ(std::string(part.begin(), part.end()), content.substr(60010, 20));
    // Only 19 bytes are left there for a buffer of 20. Unlike PackageReader::Read, a source throws
    // instead of giving fewer.
    EXPECT_THROW(source->Read(source->GetSize() - 19, part), Error);
  }
  EXPECT_THROW(ByteSource::Open(PackageReader::GetRoot() + "/missing"), Error);
}

TEST_P(PackageReaderTest, RefusesWhatIsNotThere) {
  uint8_t byte = 0;
  // "a" is a directory in the folder and a mere part of a name in the archive. An absolute name
  // would replace the root if the two were joined as filesystem paths.
  for (const char* name : {"missing", "", "../package-secret", "/etc/passwd", "a"}) {
    EXPECT_LT(PackageReader::GetLength(name), 1) << name;
    EXPECT_LT(PackageReader::Read(name, std::span(&byte, 1)), 1) << name;
  }
}

TEST_P(PackageReaderTest, ServesSeveralThreadsAtOnce) {
  std::vector<std::jthread> threads;
  std::atomic<int> good = 0;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&good, i] {
      for (int round = 0; round < 20; ++round) {
        const int64_t at = 1000 * i + round;
        good += ReadText("packed.txt", 50, at) == kPacked.substr(static_cast<size_t>(at), 50);
      }
    });
  }
  // Destroying the jthreads joins them, so the count is final: 8 threads with 20 rounds each give
  // 160.
  threads.clear();
  EXPECT_EQ(good, 160);
}

TEST(PackageReader, SaysWhichPackageIsMissing) {
  try {
    PackageReader::SetUp("/no-such.zip");
    FAIL();
  } catch (const Error& error) {
    EXPECT_NE(std::string(error.what()).find("no-such.zip"), std::string::npos);
  }
}

}  // namespace
}  // namespace scenix
