#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace scenix {

struct FieldInfo;
class LuaHeld;

// While one lives, what scripts do to the static state of the client's classes can be taken back:
// the fields and properties that they set or change in place, the listeners that they give to
// anybody, and what methods note. What C++ has changed by itself stays. Of the thread that makes
// it.
class StaticUndo {
 public:
  StaticUndo() noexcept;
  ~StaticUndo();
  StaticUndo(const StaticUndo&) = delete;
  StaticUndo& operator=(const StaticUndo&) = delete;

  // Does nothing when none lives.
  static void TakeBack();

  // For methods that change static state which is no field:
  //
  //   if (StaticUndo::Wants(&volumes)) StaticUndo::Note(&volumes, [before = volumes] { ... });
  static bool Wants(const void* place) noexcept;  // what it was isn't noted yet
  static void Note(const void* place, std::function<void()> putBack);

  // For the functions behind scripts.
  static bool IsNoting() noexcept { return current_ != nullptr; }
  static void NoteField(const FieldInfo& field);                       // before it changes
  static void NoteFunction(const std::shared_ptr<LuaHeld>& function);  // that C++ begins to hold

 private:
  struct Change {
    const void* place;
    std::function<void()> putBack;
  };

  static inline constinit thread_local StaticUndo* current_ = nullptr;

  StaticUndo* const outer_;
  std::vector<Change> changes_;
  std::vector<std::weak_ptr<LuaHeld>> functions_;
};

}  // namespace scenix
