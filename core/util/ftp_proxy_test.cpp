/*
 * Drives FtpProxy from Lua against a real FTP server started for the test, and checks the line
 * filter by itself. The fixture hands the server's address and a local folder to the scripts and
 * puts a Lua function in the place of Insert_Standard_ErrorLog.Insert. Reported failures thus end
 * up in `notes`, which the tests compare with the operations that should have failed.
 */
#include "core/util/ftp_proxy.h"

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include <gmock/gmock.h>

#include "core/util/ftp_listings.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/lua/lua_env.h"
#include "engine/web/test_ftp_server.h"

namespace Druv::Base {
namespace {

class Ftp : public testing::Test {
 protected:
  void SetUp() override {
    // Without a server program on this machine the tests are skipped, not failed.
    if (!scenix::TestFtpServer::IsInstalled()) GTEST_SKIP();
    const std::string url = server.Url("");
    lua.GetGlobals().Set("host", url.substr(6, url.find("/in/") - 6));
    lua.GetGlobals().Set("folder", (folder / "").string());
    lua.GetGlobals().Set("note", scenix::Delegate<void(std::string)>([this](std::string line) {
                           notes.push_back(std::move(line));
                         }));
    log.Take();
    // The pattern keeps only the beginning, such as "Upload Error", since the reason after it
    // depends on the library and the server.
    Run(R"(
      FtpProxy = CS.Druv.Base.FtpProxy
      ftp = FtpProxy(host, "in", "anonymous", "secret")
      hotfix(CS.Druv.Base.Insert_Standard_ErrorLog, "Insert",
             function(_, text) note(text:match("^%a+ Error")) end)
    )");
  }

  void Run(const char* script) { lua.Run(script, "test"); }

  scenix::LogRecorder log;
  scenix::LuaEnv lua;
  std::vector<std::string> notes;
  const scenix::TestFolder folder;
  // Anonymous users may make folders, rename and delete here, and the umask leaves uploaded files
  // readable, so that they can be downloaded again.
  const scenix::TestFtpServer server{
      "anon_mkdir_write_enable=YES\nanon_other_write_enable=YES\nanon_umask=022\n"};
};

// Four entries are there when the details are counted: "abc #1.txt", "copy.txt", "old" and "b".
// The folder list joins to "old|" because of its empty last name.
TEST_F(Ftp, FilesAndFoldersAreMadeListedMovedAndDeleted) {
  Run(R"(
    ftp:Upload("abc #1.txt", "hello")
    ftp:Download(folder .. "copy.txt", "abc #1.txt")
    ftp:Upload(folder .. "copy.txt")
    ftp:MakeDir("old")
    ftp:Upload("b", "")
    assert(ftp:GetFileSize("copy.txt") == 5 and ftp:FileExist(" copy.txt"))
    assert(table.concat(ftp:GetFileList("abc*"), "|") == "abc #1.txt")
    assert(#ftp:GetFilesDetailList() == 4)
    assert(table.concat(ftp:GetDirectoryList(), "|") == "old|" and ftp:DirectoryExist("old"))
    ftp:MovieFile("copy.txt", "old/moved.txt")
    ftp:Delete("abc #1.txt")
    assert(not ftp:FileExist("abc #1.txt"))
    ftp:GotoDirectory("/old", false)
    assert(ftp.ftpURI == "ftp://" .. host .. "/in/old//" and ftp:FileExist("moved.txt"))
  )");
  EXPECT_THAT(notes, testing::IsEmpty());
  EXPECT_EQ(scenix::TryReadText(server.PathOf("old/moved.txt")), "hello");
}

// With only "a" and "b" in the folder, a listing that lost its first lines without looking at them
// would lose these folders.
TEST_F(Ftp, TheFirstFoldersOfAListingAreFoundToo) {
  Run(R"(ftp:MakeDir("a") ftp:MakeDir("b")
         assert(table.concat(ftp:GetDirectoryList(), "|") == "a|b|" and ftp:DirectoryExist("a")))");
}

TEST(FtpListings, OnlyTheTotalAndTheDotsAreNoEntries) {
  const std::string folder = "drwxr-xr-x    2 0        0            4096 Dec 26 16:00 ";
  for (const std::string& line : {std::string("total 8"), folder + ".", folder + ".."})
    EXPECT_TRUE(FtpListings::IsNoEntry(line)) << line;
  // Each of these resembles a line to drop: a file called "total 8", a name ending in " .", and
  // one of three dots. All must stay.
  for (const std::string& line : {folder + "total 8", folder + "a .", folder + "..."})
    EXPECT_FALSE(FtpListings::IsNoEntry(line)) << line;
}

// The names with a line break would delete "victim" if their second half reached the server as a
// command, so the file must still be there at the end. The upload of a missing local file throws
// without a note. The stranger's question leaves one, from the listing beneath it, and then
// throws.
TEST_F(Ftp, FailuresGoToTheErrorLogAndChangeNothing) {
  scenix::WriteFileAtomic(folder / "kept.txt", "kept");
  Run(R"(
    ftp:Upload("victim", "x")
    ftp:Download(folder .. "kept.txt", "missing")
    ftp:MakeDir("a\r\nDELE victim")
    ftp:Upload("b\r\nDELE victim", "x")
    assert(ftp:GetFileSize("missing") == 0 and ftp:GetFileList("no star") == nil)
    assert(not pcall(ftp.Upload, ftp, folder .. "missing"))
    local stranger = FtpProxy("ftp://" .. host, "", "anonymous", "wrong")
    assert(not pcall(stranger.DirectoryExist, stranger, "in"))
  )");
  EXPECT_THAT(notes, testing::ElementsAre("Download Error", "MakeDir Error", "Upload Error",
                                          "GetFileSize Error", "GetFileList Error",
                                          "GetFilesDetailList Error"));
  EXPECT_EQ(scenix::TryReadText(folder / "kept.txt"), "kept");
  EXPECT_TRUE(std::filesystem::exists(server.PathOf("victim")));
}

TEST_F(Ftp, AnAccountInTheAddressIsNotLogged) {
  Run(R"(FtpProxy("ann:hunter2@" .. host, "in", "", ""):Download(folder .. "a", "missing"))");
  const auto lines = log.Take();
  // Makes sure that the failure was logged at all; with an empty log the check for the password
  // would pass without proving anything.
  EXPECT_THAT(lines, testing::Contains(testing::HasSubstr("ftp Download")));
  EXPECT_THAT(lines, testing::Not(testing::Contains(testing::HasSubstr("hunter2"))));
}

}  // namespace
}  // namespace Druv::Base
