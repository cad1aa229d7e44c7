#pragma once

namespace scenix {

// A function as the linker knows it.
struct Symbol {
  // The function that begins at `code`. Null for one that only its own file knows.
  static const Symbol* At(const void* code);

  const void* code;
  const char* name;  // mangled
  bool isWeak;       // defined in a header: every file that uses it may have a copy
};

}  // namespace scenix
