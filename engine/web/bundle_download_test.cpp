/*
 * Runs downloads against a local test server and a cache limited to 1000 bytes, stepping the frame
 * loop until they are done. The server answers /shop with one packed bundle and any other target
 * with 404. It also records the requests, which tells a bundle that was fetched from one that the
 * cache had. The last test works on BundleCache alone.
 */
#include "engine/web/bundle_download.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/asset/bundle_cache.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/test_server.h"

namespace scenix {
namespace {

const std::string kHash(32, 'a');

PackedBundle BundleOf(size_t size) {
  return PackBundle("ui/shop.v1", {{"text", "main", Bytes(size, 'x')}});
}

class BundleDownloadTest : public testing::Test {
 protected:
  BundleDownloadTest() { BundleCache::SetUp(folder_ / "Caching", 1000); }
  ~BundleDownloadTest() override {
    FrameLoop::Reset();
    BundleCache::Close();
  }

  SharedRef<BundleDownload> Get(const char* path, uint32_t crc, const char* name = "ui/shop.v1") {
    auto download = BundleDownload::Send(
        {.web = {.url = server_.Url(path)}, .name = name, .hash = kHash, .crc = crc});
    // This holds for a kept bundle too: Send only starts the opening, and the result is set in a
    // later step of the frame loop.
    EXPECT_FALSE(download->IsDone());
    while (!download->IsDone()) FrameLoop::Step(0);
    return download;
  }

  const TestFolder folder_;
  // The name "ui/shop.v1" leads to the folder ui/shop, without its ending.
  const std::filesystem::path kept_ = folder_ / ("Caching/ui/shop/" + kHash + "/__data");
  const PackedBundle packed_ = BundleOf(300);
  // Declared after packed_, which its answers read, so that it is destroyed first.
  TestServer server_{[this](const TestServer::Request& request) {
    if (request.target != "/shop") return TestServer::Answer{.status = 404, .body = "page"};
    return TestServer::Answer{.body = std::string(packed_.bytes.begin(), packed_.bytes.end())};
  }};
  LogRecorder log_;
};

TEST_F(BundleDownloadTest, IsFetchedOnceAndThenKept) {
  // The first round fetches and stores the bundle and the second opens the stored file, hence one
  // request for two downloads.
  for (int i = 0; i < 2; ++i) {
    const auto download = Get("/shop", packed_.checksum);
    ASSERT_TRUE(download->GetBundle());
    EXPECT_EQ(download->GetResult(), WebResult::Success);
    EXPECT_EQ(download->GetProgress(), 1);
    EXPECT_EQ(download->GetError(), std::nullopt);
    EXPECT_TRUE(download->GetBundle()->LoadAsset("main"));
    EXPECT_EQ(ReadFile(kept_), packed_.bytes);
    download->GetBundle()->Unload(true);
  }
  EXPECT_EQ(server_.GetRequests().size(), 1u);

  // The damaged file doesn't open, so it is removed and the bundle fetched and stored again: the
  // second request.
  WriteFileAtomic(kept_, "damaged");
  EXPECT_TRUE(Get("/shop", packed_.checksum)->GetBundle());
  EXPECT_EQ(ReadFile(kept_), packed_.bytes);
  EXPECT_EQ(server_.GetRequests().size(), 2u);
}

TEST_F(BundleDownloadTest, KeepsNothingThatIsNotTheBundle) {
  const auto missing = Get("/other", 0);
  EXPECT_EQ(missing->GetResult(), WebResult::ProtocolError);
  EXPECT_EQ(missing->GetError(), "404 Not Found");
  // With a checksum that is off by one, the bundle arrives whole and is stored before its opening
  // fails. The last line therefore shows that it was removed again.
  const auto wrong = Get("/shop", packed_.checksum + 1);
  EXPECT_EQ(wrong->GetResult(), WebResult::DataError);
  EXPECT_TRUE(wrong->GetError());
  EXPECT_FALSE(wrong->GetBundle());
  EXPECT_FALSE(std::filesystem::exists(kept_));
}

TEST_F(BundleDownloadTest, WorksWithoutANameAndWithoutACache) {
  EXPECT_TRUE(Get("/shop", packed_.checksum, "")->GetBundle());
  // Now a name is given but there is no cache to hold it, so the bundle is opened from memory.
  BundleCache::Close();
  EXPECT_TRUE(Get("/shop", packed_.checksum)->GetBundle());
  EXPECT_FALSE(std::filesystem::exists(folder_ / "Caching"));
  EXPECT_THAT(log_.Take(), testing::ElementsAre());
}

TEST_F(BundleDownloadTest, TheCacheGivesUpWhatWasUsedLongestAgo) {
  // Three entries of 300 bytes make 900 of the 1000, so a fourth needs one of them to go.
  const Bytes content(300, 'x');
  for (const char* name : {"a", "b", "c"})
    EXPECT_TRUE(BundleCache::Store(name, kHash, content, {}));
  // Finding "a" counts as a use, which leaves "b" as the one used longest ago and "c" as the next.
  EXPECT_TRUE(BundleCache::Find("a", kHash));
  EXPECT_TRUE(BundleCache::Store("d", kHash, content, {"b"}));
  EXPECT_TRUE(BundleCache::Find("a", kHash));
  EXPECT_TRUE(BundleCache::Find("b", kHash));   // in use
  EXPECT_FALSE(BundleCache::Find("c", kHash));  // had to go in its place
  // One byte more than the whole cache may hold is refused.
  EXPECT_FALSE(BundleCache::Store("e", kHash, Bytes(1001), {}));
  // So is a name that leads out of the cache's folder.
  EXPECT_FALSE(BundleCache::Store("../e", kHash, content, {}));
}

}  // namespace
}  // namespace scenix
