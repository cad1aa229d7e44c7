/*
 * Reads the command line, hands two folders and the server addresses to Pack, and turns the
 * outcome into an exit code: 0 for success, 1 for an exception, 2 for wrong usage.
 */
#include <cstdio>
#include <cstring>
#include <exception>
#include <string>
#include <vector>

#include "pack/packer.h"

namespace {

constexpr const char* kUsage =
    "pack [--server URL]... SOURCE OUTPUT\n"
    "Makes OUTPUT/package, which ships with the client, and OUTPUT/server, which a web server\n"
    "serves at each URL, from the folder SOURCE.\n";

}  // namespace

// The try covers the whole body, so an exception from reading the arguments is reported like one
// from Pack.
int main(int count, char** arguments) try {
  std::vector<std::string> servers;
  std::vector<std::string> folders;
  for (int i = 1; i < count; ++i) {
    if (std::strcmp(arguments[i], "--server") == 0 && i + 1 < count) {
      servers.emplace_back(arguments[++i]);
    } else {
      folders.emplace_back(arguments[i]);
    }
  }
  if (folders.size() != 2 || folders[0].starts_with('-')) {
    std::fputs(kUsage, stderr);
    return 2;
  }
  scenix::pack::Pack(folders[0], folders[1], servers);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "pack: %s\n", error.what());
  return 1;
}
