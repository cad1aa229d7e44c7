#pragma once

#include <filesystem>

namespace scenix::annotations {

// Writes the classes that scripts see, with their members and types, into `output`: a file for each
// namespace, as the Lua language server reads them. `sources` is the client's own source tree,
// whose headers have the comments and the names of parameters. Files of an earlier call are
// replaced.
void WriteReference(const std::filesystem::path& sources, const std::filesystem::path& output);

}  // namespace scenix::annotations
