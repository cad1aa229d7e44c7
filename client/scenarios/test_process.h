#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include <sys/types.h>

namespace client {

// One of the programs that are built beside the tests, running. It ends with this object at the
// latest, and with the test's process.
class TestProcess {
 public:
  // `variables` ("NAME=value") are added to the environment. What the program writes goes to the
  // files `files`.out and `files`.err. Where the kernel offers it, it changes nothing outside of
  // their folder. Throws Error when it can't be started.
  TestProcess(const std::string& program, std::vector<std::string> arguments,
              std::vector<std::string> variables, const std::filesystem::path& files);
  TestProcess(const TestProcess&) = delete;
  ~TestProcess() { Kill(); }

  bool HasEnded();
  void Kill();      // it has no chance to save anything; comes back when it has ended
  void AskToEnd();  // it ends by itself
  // After its end. Empty for the status 0, else "status 1" or "signal 11".
  std::string DescribeBadEnd() const;
  pid_t GetId() const noexcept { return id_; }

  // The whole lines so far.
  std::vector<std::string> ReadOutput() const;
  std::vector<std::string> ReadErrors() const;

 private:
  void Reap(int options);

  const std::string output_;
  const std::string errors_;
  pid_t id_ = 0;
  std::optional<int> status_;
};

}  // namespace client
