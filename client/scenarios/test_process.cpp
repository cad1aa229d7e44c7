/*
 * Starts a program in a forked child, with its output and errors sent to files, and follows it by
 * its process id. The constructor prepares all that needs memory before the fork. Reap is the one
 * place that collects the exit status, and the other methods go by whether it is there.
 */
#include "client/scenarios/test_process.h"

#include <cerrno>
#include <csignal>
#include <cstring>

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/test_confinement.h"
#include "engine/base/text.h"

namespace client {

namespace {

// Ends with the null that execve wants. The pointers lead into `texts`, which must stay as it is
// while they are used.
std::vector<char*> PointersTo(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

bool Redirect(int descriptor, const char* file) {
  // The copy that dup2 makes survives execve, the opened descriptor doesn't. A failed open gives
  // -1, which dup2 refuses.
  return dup2(open(file, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600), descriptor) >= 0;
}

std::vector<std::string> ReadWholeLines(const std::string& file) {
  std::vector<std::string> lines = scenix::Split(scenix::TryReadText(file).value_or(""), '\n');
  if (!lines.empty()) lines.pop_back();  // what follows the last line end
  return lines;
}

}  // namespace

TestProcess::TestProcess(const std::string& program, std::vector<std::string> arguments,
                         std::vector<std::string> variables, const std::filesystem::path& files)
    : output_(files.string() + ".out"), errors_(files.string() + ".err") {
  const auto path = std::filesystem::read_symlink("/proc/self/exe").replace_filename(program);
  if (access(path.c_str(), X_OK) != 0) throw scenix::Error(path.string() + " isn't built");
  arguments.insert(arguments.begin(), path);
  // Behind the given variables, so that a search from the front finds those first.
  for (char** variable = environ; *variable != nullptr; ++variable) variables.push_back(*variable);
  const std::vector<char*> argumentPointers = PointersTo(arguments);
  const std::vector<char*> variablePointers = PointersTo(variables);

  const scenix::WriteConfinement confinement(files.parent_path());

  id_ = fork();
  if (id_ < 0) throw scenix::Error("can't start " + program + ": " + std::strerror(errno));
  if (id_ > 0) return;
  // Other threads may have held locks at the fork: nothing but system calls from here on.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  std::signal(SIGPIPE, SIG_DFL);  // test servers ignore it, which the program would inherit
  if (Redirect(STDOUT_FILENO, output_.c_str()) && Redirect(STDERR_FILENO, errors_.c_str())) {
    confinement.Enter();
    close_range(STDERR_FILENO + 1, ~0U, 0);
    execve(path.c_str(), argumentPointers.data(), variablePointers.data());
  }
  // Reached when a redirection or execve fails. It skips the exit handlers and buffers copied from
  // the test, and shows up as "status 127".
  _exit(127);
}

void TestProcess::Reap(int options) {
  int status = 0;
  // With WNOHANG, waitpid gives 0 for a running child, and no status is stored. Once there is one,
  // the id isn't waited for again.
  if (!status_ && TEMP_FAILURE_RETRY(waitpid(id_, &status, options)) == id_) status_ = status;
}

bool TestProcess::HasEnded() {
  Reap(WNOHANG);
  return status_.has_value();
}

void TestProcess::Kill() {
  // Once the child is reaped, the system may give its id to another process, so no signal is sent
  // then.
  if (!status_) kill(id_, SIGKILL);
  Reap(0);
}

void TestProcess::AskToEnd() {
  if (!status_) kill(id_, SIGTERM);
}

std::string TestProcess::DescribeBadEnd() const {
  // Throws std::bad_optional_access unless HasEnded or Kill has seen the end.
  const int status = status_.value();
  if (WIFSIGNALED(status)) return "signal " + std::to_string(WTERMSIG(status));
  return status == 0 ? "" : "status " + std::to_string(WEXITSTATUS(status));
}

std::vector<std::string> TestProcess::ReadOutput() const {
  return ReadWholeLines(output_);
}

std::vector<std::string> TestProcess::ReadErrors() const {
  return ReadWholeLines(errors_);
}

}  // namespace client
