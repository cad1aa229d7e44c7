/*
 * Tells whether the game in play lacks what was packed last. The hashes of the packed list are
 * compared with those of the list that the running game has taken, and versions count only once a
 * hash differs. Either list missing means no line.
 */
#include "client/packed_list.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include <fmt/core.h>

#include "assets/bundles/hash_lists.h"
#include "assets/selection/old_res_version_manager.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace client {

using Druv::Base::hashCheck;
using Druv::Base::HashLists;
using Druv::Base::OldResVersionManager;

std::string DescribeHiddenChanges(const std::filesystem::path& list) {
  const auto packed = hashCheck::Parse(scenix::TryReadText(list).value_or(""), HashLists::res_key,
                                       HashLists::ch_res_key);
  const auto playing = HashLists::GetHashRemote();
  if (!packed || !playing) return {};
  const std::vector<std::string> names = packed->GetListKeys();
  // Only names of the packed list are compared; one that just the playing list has changes
  // nothing. An empty packed list counts as the same, so names.front() below has a name to give.
  const bool isSame = std::ranges::all_of(names, [&](const std::string& name) {
    return packed->GetHash(name) == playing->GetHash(name);
  });
  if (isSame) return {};
  const int32_t packedVersion = scenix::ParseInt32(packed->GetVer(names.front())).value_or(0);
  const int32_t version = OldResVersionManager::IS_OLD_RES_VERSION
                              ? OldResVersionManager::currentOldResVersion
                              : OldResVersionManager::remoteFilesUrlVer;
  // Packed as 5 while 4 plays, the changes can still arrive, so nothing is said; while 5 or 6
  // plays, the line comes.
  if (version < packedVersion) return {};
  const bool isShipped = OldResVersionManager::isUseStreamingAssets;
  return fmt::format(
      "your changes don't show: they are packed as version {}, and {} has {} already. "
      "Raise \"version\" in pack.json{}.",
      packedVersion, isShipped ? "the package" : "the phone", version,
      isShipped ? "" : ", or use another --data");
}

}  // namespace client
