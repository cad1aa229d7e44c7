/*
 * Decides whether a list and its files count, by a signature over the list and a digest for each
 * file. The key is read from the configuration at every call, and a missing key switches both
 * checks off for callers that ask AreListsSigned first.
 */
#include "launch/launcher/provenance.h"

#include "core/config/game_config.h"
#include "core/crypto/signature.h"
#include "engine/base/base64.h"
#include "engine/base/error.h"
#include "engine/base/text.h"

namespace Launch {

namespace {

std::string PublicKey() {
  return Druv::Base::GameConfig::TryGetString("LAUNCH_PUBLIC_KEY").value_or("");
}

}  // namespace

bool AreListsSigned() {
  return !PublicKey().empty();
}

void RequireSignature(std::string_view list, std::string_view signature) {
  const auto decoded = scenix::FromBase64(signature);
  if (!decoded || !Druv::Common::IsSignedBy(PublicKey(), list, *decoded)) {
    throw scenix::Error("the server's list isn't signed with LAUNCH_PUBLIC_KEY");
  }
}

bool HasSignedDigest(const scenix::Bytes& content, const FileData& entry) {
  return !AreListsSigned() || Druv::Common::Sha256(content) == scenix::ToLower(entry.sha256);
}

}  // namespace Launch
