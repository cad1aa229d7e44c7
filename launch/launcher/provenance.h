#pragma once

#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "launch/launcher/launch_files.h"

// Whether hot-update code is the publisher's. A checksum, and a key that every client has, don't
// tell. The connection proves the server (proven_server.h); but its address comes from other
// servers' files, so a package can also name the publisher itself, by LAUNCH_PUBLIC_KEY (PEM) in
// the game configuration. A list then counts only with a signature beside it, on the server as on
// the device, and a file only with that list's digest:
//
//   openssl dgst -sha256 -sign private.pem 7/files.json | base64 > 7/files.json.sig
//
// Main thread.
namespace Launch {

constexpr char kSignatureSuffix[] = ".sig";

bool AreListsSigned();
void RequireSignature(std::string_view list, std::string_view signature);  // throws Error
// True for every file while lists aren't signed.
bool HasSignedDigest(const scenix::Bytes& content, const FileData& entry);

}  // namespace Launch
