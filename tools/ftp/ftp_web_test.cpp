/*
 * Drives FtpWeb against a running TestFtpServer and checks the answers, the local files and the
 * log. Each test goes through several calls in a row, and later steps rely on what earlier ones
 * left on the server. `log.Take()` hands over the lines so far, so each check sees only what came
 * since the last one.
 */
#include "tools/ftp/ftp_web.h"

#include <gmock/gmock.h>

#include "engine/base/text.h"
#include "engine/web/test_ftp_server.h"
#include "tools/project/test_project.h"

namespace FtpTest1 {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kMissing[] =
    "远程服务器返回错误: (550) 文件不可用(例如，未找到文件，无法访问文件)。";

class FtpWebTest : public tools::TestProject {
 protected:
  void SetUp() override {
    if (!TestFtpServer::IsInstalled()) GTEST_SKIP() << "no FTP server";
  }

  TestFtpServer server{"anon_mkdir_write_enable=YES\nanon_other_write_enable=YES\nanon_umask=0\n"};
  const std::string host = Split(server.Url(""), '/')[2];
  FtpWeb ftp{host, "in", TestFtpServer::kUser, TestFtpServer::kPassword};
};

TEST_F(FtpWebTest, FilesGoUpMoveAndComeBack) {
  Write("local/app 1%.zip", "first");
  ftp.Upload("local/app 1%.zip");
  ftp.Upload("b.txt", {'b'});
  ftp.Upload("c.txt", {});
  // Only "app" counts, so the ".tar" after the star rules nothing out.
  EXPECT_EQ(ftp.GetFileList("app*.tar"), Texts{"app 1%.zip"});
  // Three files are there, but the first two lines of the listing are dropped, which leaves the
  // last.
  EXPECT_THAT(*ftp.GetFilesDetailList(), ElementsAre(testing::EndsWith(" c.txt")));
  EXPECT_EQ(ftp.GetFileSize("app 1%.zip"), 5);

  ftp.MakeDir("old");
  EXPECT_EQ(ftp.GetDirectoryList(), (Texts{"old", ""}));
  EXPECT_FALSE(ftp.DirectoryExist("c.txt"));
  ftp.MovieFile("app 1%.zip", "old/app.zip");
  ftp.Delete("b.txt");
  // A blank mask lists everything, folders included.
  EXPECT_EQ(ftp.GetFileList(" "), (Texts{"c.txt", "old"}));
  EXPECT_FALSE(ftp.FileExist("app.zip"));

  ftp.GotoDirectory("old", false);
  EXPECT_EQ(ftp.GetUri(), "ftp://" + host + "/in/old//");
  EXPECT_TRUE(ftp.FileExist(" app.zip "));
  ftp.Download("local", "app.zip");
  EXPECT_EQ(Read("local/app.zip"), "first");
  EXPECT_EQ(log.Take(), Texts());
}

TEST_F(FtpWebTest, FailuresAreLoggedAndHarmNothing) {
  Write("local/none", "kept");
  // The file already at the target must survive the failed download.
  ftp.Download("local", "none");
  ftp.Delete("none");
  EXPECT_EQ(ftp.GetFileSize("none"), 0);
  EXPECT_EQ(Read("local/none"), "kept");
  EXPECT_THAT(log.Take(),
              ElementsAre(Format("Error: FtpWeb: Download Error --> {0}", kMissing),
                          Format("Error: FtpWeb: Delete Error --> {0}  文件名:none", kMissing),
                          HasSubstr("GetFileSize Error --> ")));

  // A list that can't be had gives nothing and, unlike the calls above, no line in the log.
  ftp.GotoDirectory("nowhere", true);
  EXPECT_FALSE(ftp.GetFileList("*.*"));
  EXPECT_EQ(log.Take(), Texts());

  FtpWeb(host, "in", TestFtpServer::kUser, "hidden").Upload("a", {1});
  EXPECT_THAT(log.Take(),
              ElementsAre(AllOf(HasSubstr("Upload Error --> "), Not(HasSubstr("hidden")))));
}

// A line break would end one FTP command and begin another, here a DELE. "../in/b" leads back to
// the same folder, yet is refused for its form. The refused download must not even create "local".
TEST_F(FtpWebTest, NamesStayInTheFolderAndOnOneLine) {
  ftp.Upload("a", {1});
  ftp.Upload("../in/b", {1});
  ftp.Download("local/deep", "../in/a");
  ftp.MakeDir("x\r\nDELE a");
  ftp.ReName("a", "c\r\nDELE c");
  EXPECT_EQ(log.Take().size(), 4u);
  EXPECT_EQ(ftp.GetFileList(""), Texts{"a"});
  EXPECT_FALSE(std::filesystem::exists("local"));
}

}  // namespace
}  // namespace FtpTest1
