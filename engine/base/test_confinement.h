#pragma once

#include <filesystem>

namespace scenix {

// For tests that can't know what they will call. From here on this process has a network of its own
// with nothing but loopback, works in `folder`, changes no file outside of it, and reads only the
// system's besides. It can't be undone and holds for threads started later only, so it is the first
// thing that a child process does. False when the kernel doesn't offer it.
[[nodiscard]] bool ConfineProcess(const std::filesystem::path& folder);

// For programs that a test starts: a process that has entered it changes no file outside of
// `folder`, and neither do those that it starts. It can't be undone.
class WriteConfinement {
 public:
  explicit WriteConfinement(const std::filesystem::path& folder);
  ~WriteConfinement();
  WriteConfinement(const WriteConfinement&) = delete;
  WriteConfinement& operator=(const WriteConfinement&) = delete;

  // Makes nothing but system calls, as befits a fork. False when the kernel doesn't offer it.
  bool Enter() const noexcept;

 private:
  int rules_;
};

}  // namespace scenix
