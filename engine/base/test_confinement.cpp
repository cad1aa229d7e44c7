/*
 * Restricts the calling process by Linux network namespaces and Landlock rules. ConfineProcess
 * goes from folder to network to files and stops at the first failure, with the earlier steps
 * still in force. WriteConfinement splits the file part in two: the constructor prepares the
 * rules, and Enter applies them to whichever process calls it.
 */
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
// All access bits up to and including REFER. A kernel that doesn't know one of them refuses the
// rules.
constexpr uint64_t kEverything = (LANDLOCK_ACCESS_FS_REFER << 1) - 1;
constexpr uint64_t kWriting = kEverything & ~kReading & ~uint64_t{LANDLOCK_ACCESS_FS_EXECUTE};

bool ConfineNetwork() {
  // Without the privilege for a network namespace, a new user namespace made along with it grants
  // that.
  if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
  const int control = socket(AF_INET, SOCK_DGRAM, 0);
  // Loopback is down in a new network namespace.
  ifreq loopback = {.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP}};
  const bool isUp = ioctl(control, SIOCSIFFLAGS, &loopback) == 0;
  close(control);
  return isUp;
}

void Allow(int rules, const std::filesystem::path& folder, uint64_t access) {
  // O_PATH is enough to name a place without opening it for reading. A path that can't be opened
  // gets no rule.
  const landlock_path_beneath_attr rule = {access, open(folder.c_str(), O_PATH)};
  if (rule.parent_fd < 0) return;
  syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
  close(rule.parent_fd);
}

// Handled rights are denied wherever no rule allows them; others stay as they were. Negative on
// failure.
int MakeRules(uint64_t handled) {
  landlock_ruleset_attr attributes = {};  // newer headers have more members
  attributes.handled_access_fs = handled;
  return static_cast<int>(syscall(SYS_landlock_create_ruleset, &attributes, sizeof attributes, 0));
}

// The kernel lets an unprivileged process restrict itself only after it has given up gaining
// privileges.
bool Enforce(int rules) noexcept {
  return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
         syscall(SYS_landlock_restrict_self, rules, 0) == 0;
}

bool ConfineFiles(const std::filesystem::path& folder) {
  const int rules = MakeRules(kEverything);
  if (rules < 0) return false;
  Allow(rules, folder, kEverything);
  for (const char* system : {"/usr", "/lib", "/etc", "/proc", "/sys"}) {
    Allow(rules, system, kReading);
  }
  // Sanitizers read the program to name its functions.
  Allow(rules, std::filesystem::read_symlink("/proc/self/exe").parent_path(), kReading);
  const bool isConfined = Enforce(rules);
  close(rules);
  return isConfined;
}

}  // namespace

bool ConfineProcess(const std::filesystem::path& folder) {
  return chdir(folder.c_str()) == 0 && ConfineNetwork() && ConfineFiles(folder);
}

WriteConfinement::WriteConfinement(const std::filesystem::path& folder)
    : rules_(MakeRules(kWriting)) {
  if (rules_ < 0) return;
  Allow(rules_, folder, kWriting);
  Allow(rules_, "/dev/null", LANDLOCK_ACCESS_FS_WRITE_FILE);
}

// Closing the descriptor doesn't lift the restriction from processes that have entered.
WriteConfinement::~WriteConfinement() {
  if (rules_ >= 0) close(rules_);
}

bool WriteConfinement::Enter() const noexcept {
  return rules_ >= 0 && Enforce(rules_);
}

}  // namespace scenix
