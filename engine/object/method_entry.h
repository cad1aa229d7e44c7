#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <typeinfo>

namespace scenix {

// The room for a jump that game code has at the entry of every function (cmake/folders.cmake).
// Any thread may be calling or running the function while its entry changes.
class MethodEntry {
 public:
  explicit MethodEntry(const void* function) noexcept : function_(function) {}

  // Whether the function was compiled with the room.
  bool HasRoom() const noexcept;
  // Why calls of the function can't be led elsewhere; empty when they can. Asked while calls
  // go to the function itself.
  std::string_view Obstacle() const noexcept;

  // From the return on, every call goes to `target`, a function of the same signature. Throws Error
  // when there is an obstacle, or when the system doesn't let the code be changed.
  void Lead(const void* target) const;
  // Calls go to the function itself again.
  void Restore() const;

  // The function without the jump: runs it whether or not calls are led elsewhere.
  const void* Body() const noexcept;

 private:
  const void* function_;
};

// The code of a virtual method as class `type` has it, from the bits of a pointer to the method.
// Naming the method of an abstract class would ask the linker for code that there may not be.
const void* FindMethodCode(const std::type_info& type, std::array<uintptr_t, 2> method) noexcept;

}  // namespace scenix
