#pragma once

namespace scenix {

// The room for a jump that game code has at the entry of every function (cmake/folders.cmake).
// Any thread may be calling or running the function while its entry changes.
class MethodEntry {
 public:
  explicit MethodEntry(const void* function) noexcept : function_(function) {}

  // Whether the function was compiled with the room.
  bool HasRoom() const noexcept;
  // Whether it was declared SCENIX_REPLACEABLE.
  bool IsMarked() const noexcept;

  // From the return on, every call goes to `target`, a function of the same signature. Throws Error
  // when there is no room, or when the system doesn't let the code be changed.
  void Lead(const void* target) const;
  // Calls go to the function itself again.
  void Restore() const;

  // The function without the jump: runs it whether or not calls are led elsewhere.
  const void* Body() const noexcept;

 private:
  const void* function_;
};

// A few instructions that note a context for their thread and go on to a function, with all
// arguments untouched. So one function can stand in for many methods and still tell them apart.
class Relay {
 public:
  // Its code, which is there for the life of the process. Throws Error when none can be made.
  static const void* Make(const void* context, const void* target);
  // Of the relay that this thread came through last.
  static const void* Context() noexcept;
};

}  // namespace scenix
