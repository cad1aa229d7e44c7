#pragma once

#include <filesystem>
#include <string>
#include <thread>
#include <vector>

namespace scenix {

// An FTP server for tests: vsftpd, on a port of this machine that the system chooses, with a folder
// of its own. It knows one account and takes files that it doesn't have yet.
class TestFtpServer {
 public:
  static constexpr char kUser[] = "anonymous";
  static constexpr char kPassword[] = "secret";

  // Whether the server's program is on this machine.
  static bool IsInstalled();

  // `settings`: further lines for vsftpd.
  explicit TestFtpServer(const std::string& settings = {});
  TestFtpServer(const TestFtpServer&) = delete;
  ~TestFtpServer();

  std::string Url(const std::string& file) const;
  std::filesystem::path PathOf(const std::string& file) const { return folder_ / "root/in" / file; }

 private:
  void Accept();

  std::filesystem::path folder_;
  int listener_;
  int port_;
  std::vector<int> sessions_;  // process ids, of the accepting thread
  std::thread accepting_;
};

}  // namespace scenix
