#pragma once

namespace Druv::Base {

// How scripts ask for a file. The system has no such locks: whoever is asked accepts both, and
// nobody is kept from a file.
enum class FileAccess { Read = 1, Write = 2, ReadWrite = 3 };
enum class FileShare { None = 0, Read = 1, Write = 2, ReadWrite = 3, Delete = 4 };

}  // namespace Druv::Base
