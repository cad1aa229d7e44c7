#pragma once

#include <string>

// Scripts are code, and a checksum doesn't tell whose. Any bundle may hold some. So bundles, and
// every file that leads to them (update files, file lists, patches), are only fetched over https or
// from this device. A package whose servers speak plain http says so by ALLOW_PLAIN_HTTP in the
// game configuration. Main thread.
namespace Druv::Base {

// Throws Error for an address that may not be asked for such a file.
void RequireProvenServer(const std::string& url);
// The same as an answer; a refusal is logged as an error.
bool CheckProvenServer(const std::string& url);
// The same as an address to ask: an empty one, which fails, in place of a refused one.
std::string OnlyProven(const std::string& url);

}  // namespace Druv::Base
