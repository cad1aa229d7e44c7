#include "engine/base/test_confinement.h"

#include <cstdint>

#include <fcntl.h>
#include <linux/landlock.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace scenix {

namespace {

constexpr uint64_t kReading = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
constexpr uint64_t kEverything = (LANDLOCK_ACCESS_FS_REFER << 1) - 1;

bool ConfineNetwork() {
  if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
  const int control = socket(AF_INET, SOCK_DGRAM, 0);
  ifreq loopback = {.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP}};
  const bool isUp = ioctl(control, SIOCSIFFLAGS, &loopback) == 0;
  close(control);
  return isUp;
}

void Allow(int rules, const std::filesystem::path& folder, uint64_t access) {
  const landlock_path_beneath_attr rule = {access, open(folder.c_str(), O_PATH)};
  if (rule.parent_fd < 0) return;
  syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
  close(rule.parent_fd);
}

bool ConfineFiles(const std::filesystem::path& folder) {
  const landlock_ruleset_attr handled = {kEverything};
  const auto rules =
      static_cast<int>(syscall(SYS_landlock_create_ruleset, &handled, sizeof handled, 0));
  if (rules < 0) return false;
  Allow(rules, folder, kEverything);
  for (const char* system : {"/usr", "/lib", "/etc", "/proc", "/sys"}) {
    Allow(rules, system, kReading);
  }
  // Sanitizers read the program to name its functions.
  Allow(rules, std::filesystem::read_symlink("/proc/self/exe").parent_path(), kReading);
  const bool isConfined = prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
                          syscall(SYS_landlock_restrict_self, rules, 0) == 0;
  close(rules);
  return isConfined;
}

}  // namespace

bool ConfineProcess(const std::filesystem::path& folder) {
  return chdir(folder.c_str()) == 0 && ConfineNetwork() && ConfineFiles(folder);
}

}  // namespace scenix
