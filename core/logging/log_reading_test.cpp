#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include "core/logging/log_debug.h"
#include "core/logging/log_operator.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/test_ftp_server.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

namespace fs = std::filesystem;
using FileInfo = LogDebug::FileInfo;
using scenix::Bytes;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class LogReading : public testing::Test {
 protected:
  LogReading() : root_(fs::path(testing::TempDir()) / fmt::format("log_reading_{}", getpid())) {
    scenix::Device::SetFolders(root_, root_ / "package");
    fs::create_directories(root_);
    LogDebug::Instance()->SetEnableLogFile(true);  // a test before may have destroyed the log
  }
  ~LogReading() override {
    LogDebug::Instance()->Destroy();
    scenix::FrameLoop::Reset();
    fs::remove_all(root_);
  }

  std::string Write(const std::string& name, const std::string& content) {
    const fs::path path = root_ / name;
    std::ofstream(path, std::ios::binary) << content;
    return path;
  }

  static void StepUntil(const std::function<bool()>& done) {
    while (!done()) {
      scenix::FrameLoop::Step(0.001);
      std::this_thread::yield();
    }
  }

  // Reads a file and waits for the answer.
  static scenix::SharedRef<FileInfo> Read(const std::string& path, bool compress) {
    scenix::SharedRef<FileInfo> answer;
    LogDebug::Instance()->ReadFile(
        path, [&](scenix::SharedRef<FileInfo> info) { answer = std::move(info); }, compress);
    StepUntil([&] { return answer != nullptr; });
    return answer;
  }

  static Bytes ToBytes(std::string_view text) { return Bytes(text.begin(), text.end()); }

  fs::path root_;
  scenix::LogRecorder log_;
};

TEST_F(LogReading, AFileArrivesPlainOrCompressed) {
  const std::string path = Write("a.log", "some text");
  const auto plain = Read(path, false);
  EXPECT_EQ(plain->errCode, 0);
  EXPECT_EQ(plain->size, 9);
  EXPECT_EQ(plain->content, ToBytes("some text"));

  const auto packed = Read(path, true);
  EXPECT_EQ(packed->size, std::ssize(packed->content));
  scenix::WriteFileAtomic(root_ / "a.gz", packed->content);
  const std::string target = Write("unpacked", "a longer file that was there before");
  EXPECT_TRUE(LogDebug::Decompress(root_ / "a.gz", target));
  EXPECT_EQ(scenix::TryReadText(target), "some text");
}

TEST_F(LogReading, FailuresAreAnsweredToo) {
  const std::string folder = LogDebug::Instance()->GetLogFileRootPath();
  const auto missing = Read(folder + "old\\1.log", true);
  EXPECT_EQ(missing->errCode, 1901);
  EXPECT_EQ(missing->size, 0);
  EXPECT_EQ(missing->content, Bytes{0});
  EXPECT_EQ(missing->errorDes, "can not find file:old/1.log");

  const auto unreadable = Read(root_, true);  // a folder
  EXPECT_EQ(unreadable->errCode, 1);
  EXPECT_EQ(unreadable->size, 0);
  EXPECT_EQ(unreadable->content, Bytes{0});
  EXPECT_THAT(unreadable->errorDes, HasSubstr("Is a directory"));
}

TEST_F(LogReading, OneRequestOneAnswer) {
  // The reader is held up by a pipe that nobody has written to, so that what follows has to wait.
  const std::string pipe = root_ / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  const std::string path = Write("a.log", "text");
  int first = 0;
  int second = 0;
  bool held = false;
  const FileInfo::Callback countFirst = [&](scenix::SharedRef<FileInfo>) {
    ++first;
    throw scenix::Error("callback is broken");
  };
  const FileInfo::Callback countSecond = [&](scenix::SharedRef<FileInfo>) { ++second; };
  LogDebug& log = *LogDebug::Instance();
  log.ReadFile(
      pipe, [&](scenix::SharedRef<FileInfo>) { held = true; }, false);
  log.ReadFile(path, countFirst, false);
  log.ReadFile(path, countFirst, true);
  log.ReadFile(path, countSecond, false);
  log.ReadFile(path, nullptr, false);
  log.ReadFile("", countSecond, false);
  std::ofstream(pipe) << "x";
  StepUntil([&] { return held && second > 0; });
  for (int i = 0; i < 5; ++i) scenix::FrameLoop::Step(0.001);
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 1);
}

TEST_F(LogReading, DestroyDropsWhatWaitsAndACallbackMayCallIt) {
  const std::string path = Write("a.log", "text");
  int answers = 0;
  const auto destroy = [&](scenix::SharedRef<FileInfo>) {
    ++answers;
    LogDebug::Instance()->Destroy();
    LogDebug::Instance()->ReadFile(
        path, [&](scenix::SharedRef<FileInfo>) { ++answers; }, false);
  };
  LogDebug::Instance()->ReadFile(path, destroy, false);
  StepUntil([&] { return answers > 0; });
  for (int i = 0; i < 5; ++i) scenix::FrameLoop::Step(0.001);
  EXPECT_EQ(answers, 1);
}

TEST_F(LogReading, TextIsDecodedByItsMark) {
  const std::string path = Write("wide.txt", std::string("\xFF\xFEh\0i\0\x2D\x4E", 8));
  LogDebug& log = *LogDebug::Instance();
  EXPECT_EQ(log.ReadAllText2(path, FileAccess::Read, FileShare::ReadWrite), "hi中");
  EXPECT_EQ(log.ReadAllBytes2(path, FileAccess::Read, FileShare::ReadWrite), ToBytes("hi中"));
  EXPECT_THROW(log.ReadAllText2("/none", FileAccess::Read, FileShare::Read), scenix::Error);
  EXPECT_EQ(LogDebug::GetBinaryBytes("/none", FileAccess::Read, FileShare::Read), std::nullopt);
  EXPECT_THAT(log_.Take(), ElementsAre(StartsWith("Error: can't read /none")));
}

TEST_F(LogReading, DamagedArchivesAreRefused) {
  const std::string plain = Write("plain.txt", std::string(10'000, 'x'));
  const std::string packed = root_ / "plain.gz";
  ASSERT_TRUE(LogDebug::CompressFile(plain, packed));
  fs::resize_file(packed, fs::file_size(packed) - 9);
  const std::string target = root_ / "target";
  EXPECT_FALSE(LogDebug::Decompress(packed, target));
  EXPECT_FALSE(LogDebug::Decompress(plain, target));
  EXPECT_THROW(LogDebug::Decompress("/none", target), scenix::Error);
  EXPECT_THROW(LogDebug::CompressFile(plain, "/none/target"), scenix::Error);
}

TEST_F(LogReading, FoldersListTheirFiles) {
  Write("b", "");
  Write("a", "");
  fs::create_directories(root_ / "sub/inner");
  std::vector<std::string> files;
  const LogDebug::FileList keep = [&](std::vector<std::string> list) { files = std::move(list); };
  LogDebug::Instance()->GetFiles(root_, keep);
  EXPECT_THAT(files, ElementsAre((root_ / "a").string(), (root_ / "b").string()));
  EXPECT_THROW(LogDebug::Instance()->GetFiles("/none", keep), scenix::Error);
}

TEST_F(LogReading, FtpUploadReachesAServer) {
  if (!scenix::TestFtpServer::IsInstalled()) GTEST_SKIP() << "vsftpd is not installed";
  const std::string content(300'000, 'x');
  const std::string path = Write("a.log", content);
  const scenix::TestFtpServer server;
  LogDebug& log = *LogDebug::Instance();
  const std::string user = scenix::TestFtpServer::kUser;
  const std::string password = scenix::TestFtpServer::kPassword;

  log.SendFileToFtp(path, server.Url("front.log"), user, password);
  log.LogOpreator()->SendFileToFtp(path, server.Url("operator.log"), user, password);
  EXPECT_EQ(scenix::TryReadText(server.PathOf("front.log")), content);
  EXPECT_EQ(scenix::TryReadText(server.PathOf("operator.log")), content);
  EXPECT_THAT(log_.Take(), ElementsAre("Log: File uploaded successfully using WebClient"));

  log.SendFileToFtp(path, server.Url("refused.log"), user, "wrong");
  log.LogOpreator()->SendFileToFtp(path, server.Url("refused.log"), user, "wrong");
  log.LogOpreator()->SendFileToFtp(path, "http://127.0.0.1/x", user, password);
  EXPECT_THROW(log.LogOpreator()->SendFileToFtp("/none", server.Url("x"), user, password),
               scenix::Error);
  EXPECT_THAT(
      log_.Take(),
      ElementsAre(StartsWith("Warning: WebClient upload failed: can't send a file to ftp://"),
                  StartsWith("Error: FTP upload failed (fallback method): can't send"),
                  StartsWith("Error: can't send a file to ftp://"),
                  "Error: Do not support write, url:http://127.0.0.1/x"));
  EXPECT_FALSE(fs::exists(server.PathOf("refused.log")));
}

TEST_F(LogReading, ASecondFtpAttemptGoesPastADeadProxy) {
  if (!scenix::TestFtpServer::IsInstalled()) GTEST_SKIP() << "vsftpd is not installed";
  const std::string path = Write("a.log", "text");
  const scenix::TestFtpServer server;
  setenv("ftp_proxy", "http://127.0.0.1:1", 1);
  setenv("no_proxy", "", 1);
  LogDebug::Instance()->SendFileToFtp(path, server.Url("a.log"), scenix::TestFtpServer::kUser,
                                      scenix::TestFtpServer::kPassword);
  unsetenv("ftp_proxy");
  unsetenv("no_proxy");
  EXPECT_EQ(scenix::TryReadText(server.PathOf("a.log")), "text");
  EXPECT_THAT(log_.Take(), ElementsAre(StartsWith("Warning: WebClient upload failed: "),
                                       StartsWith("Log: Upload status: 226 ")));
}

TEST_F(LogReading, HttpUploadSendsAForm) {
  scenix::TestServer server([](const scenix::TestServer::Request&) {
    return scenix::TestServer::Answer{.status = 404, .body = "no such player"};
  });
  scenix::SharedRef<scenix::WebRequest> answer;
  const LogDebug::Answer keep = [&](scenix::SharedRef<scenix::WebRequest> request) {
    answer = std::move(request);
  };
  const Bytes data = ToBytes("line\r\n");
  LogDebug::ScenixWebReqPostBytes(server.Url("/log"), "a.log", data, 0, nullptr);
  LogDebug::ScenixWebReqPostBytesWithFiled(server.Url("/log"), "b\".log", data, 0, keep, "up");
  StepUntil([&] { return answer && server.GetRequests().size() == 2; });
  EXPECT_EQ(answer->GetStatus(), 404);
  EXPECT_EQ(answer->GetText(), "no such player");

  std::vector<std::string> bodies;
  for (const auto& request : server.GetRequests()) bodies.push_back(request.body);
  std::ranges::sort(
      bodies, {}, [](const std::string& body) { return body.find("a.log") == std::string::npos; });
  EXPECT_THAT(bodies[0], HasSubstr("form-data; name=\"file\"; filename=\"a.log\"\r\n"
                                   "Content-Type: application/octet-stream\r\n\r\nline\r\n\r\n--"));
  EXPECT_THAT(bodies[1], HasSubstr("form-data; name=\"up\"; filename=\"b%22.log\"\r\n"));
}

}  // namespace
}  // namespace Druv::Base
