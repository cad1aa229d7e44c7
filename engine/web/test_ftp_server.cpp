/*
 * Listens on a loopback port and starts one vsftpd process for each accepted connection. The
 * constructor lays out a temporary folder with the served tree, the password list and the settings
 * before it starts the accepting thread. The destructor stops that thread first, then ends the
 * sessions and removes the folder.
 */
#include "engine/web/test_ftp_server.h"

#include <cerrno>
#include <cstring>
#include <fstream>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/error.h"

namespace scenix {

namespace {

constexpr char kProgram[] = "/usr/sbin/vsftpd";

std::filesystem::path MakeFolder() {
  std::string folder = testing::TempDir() + "ftp_server_XXXXXX";
  // mkdtemp replaces the X's in place, so `folder` then holds the real name.
  if (mkdtemp(folder.data()) == nullptr) throw Error("can't make a folder like " + folder);
  return folder;
}

// One process serves one connection, which it gets as its standard input and output.
int StartSession(const std::filesystem::path& settings, int socket) {
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  // The copies made by dup2 don't inherit close-on-exec, so they stay open in vsftpd although the
  // socket itself has that flag.
  for (int fd = 0; fd < 3; ++fd) posix_spawn_file_actions_adddup2(&files, socket, fd);
  posix_spawnattr_t group;  // its own, so that what it starts can be ended with it
  posix_spawnattr_init(&group);
  posix_spawnattr_setflags(&group, POSIX_SPAWN_SETPGROUP);
  std::string path = settings;
  char program[] = "vsftpd";
  char* const arguments[] = {program, path.data(), nullptr};
  pid_t process = -1;
  posix_spawn(&process, kProgram, &files, &group, arguments, environ);
  posix_spawnattr_destroy(&group);
  posix_spawn_file_actions_destroy(&files);
  return process;
}

}  // namespace

bool TestFtpServer::IsInstalled() {
  return access(kProgram, X_OK) == 0;
}

TestFtpServer::TestFtpServer(const std::string& settings)
    : folder_(MakeFolder()), listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  namespace fs = std::filesystem;
  // mkdtemp opens the folder to its owner alone, but a vsftpd started by root changes to another
  // account that has to get in.
  fs::permissions(folder_, fs::perms::all & ~fs::perms::others_write);
  fs::create_directories(folder_ / "root/in");
  fs::create_directories(folder_ / "empty");
  fs::permissions(folder_ / "root/in", fs::perms::all);
  std::ofstream(folder_ / "passwords") << kPassword << '\n';
  // listen=NO makes vsftpd serve the connection on its standard input. Without root it has to run
  // as the launching user. The caller's lines come last, so they can replace those above.
  std::ofstream(folder_ / "settings")
      << "listen=NO\nlisten_ipv6=NO\nbackground=NO\nseccomp_sandbox=NO\nconnect_from_port_20=NO\n"
      << "delay_failed_login=0\n"
      << "anonymous_enable=YES\nwrite_enable=YES\nanon_upload_enable=YES\n"
      << "secure_email_list_enable=YES\nemail_password_file=" << (folder_ / "passwords").string()
      << "\nanon_root=" << (folder_ / "root").string()
      << "\nsecure_chroot_dir=" << (folder_ / "empty").string()
      << "\nrun_as_launching_user=" << (geteuid() == 0 ? "NO" : "YES") << '\n'
      << settings;

  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  // The port is still 0 here, which lets the system choose one; getsockname then tells which.
  if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
      listen(listener_, 8) != 0 ||
      getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
    throw Error(fmt::format("can't listen: {}", std::strerror(errno)));
  }
  port_ = ntohs(address.sin_port);
  accepting_ = std::thread(&TestFtpServer::Accept, this);
}

TestFtpServer::~TestFtpServer() {
  // This wakes the thread from accept4, which fails and ends the loop. Only after the join may
  // sessions_ be read here, as no lock guards it.
  shutdown(listener_, SHUT_RDWR);
  accepting_.join();
  close(listener_);
  for (const int session : sessions_) {
    // A negative id reaches the whole process group that StartSession made. waitpid then collects
    // the session so that no zombie is left.
    kill(-session, SIGTERM);
    waitpid(session, nullptr, 0);
  }
  std::filesystem::remove_all(folder_);
}

void TestFtpServer::Accept() {
  for (int socket; (socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
    if (const int session = StartSession(folder_ / "settings", socket); session > 0) {
      sessions_.push_back(session);
    }
    // The session has its own copies. If this one stayed open, the client wouldn't see the
    // connection end with the session.
    close(socket);
  }
}

std::string TestFtpServer::Url(const std::string& file) const {
  return fmt::format("ftp://127.0.0.1:{}/in/{}", port_, file);
}

}  // namespace scenix
