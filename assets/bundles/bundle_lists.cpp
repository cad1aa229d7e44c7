/*
 * Answers the BundleCatalog's questions by passing them on to HashLists, BundleAddresses and
 * AssetBundleManager, and keeps no state of its own. Only the saving of a caching hash adds a
 * check before it forwards.
 */
#include "assets/bundles/bundle_lists.h"

#include <memory>
#include <string>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"

namespace Druv::Base {

void BundleLists::Install() {
  BundleCatalog::Install(std::make_shared<BundleLists>());
}

scenix::SharedRef<BundleList> BundleLists::GetRemoteList() const {
  return HashLists::GetHashRemote();
}
scenix::SharedRef<BundleList> BundleLists::GetCachingList() const {
  return HashLists::GetHashCaching();
}
bool BundleLists::IsLocalFile(const std::string& abName) {
  return HashLists::IsLocalFile(abName);
}
bool BundleLists::IsInRemote(const std::string& abName) {
  return HashLists::IsInRemote(abName);
}
std::string BundleLists::GetResUrlOffset(const std::string& abName) {
  // A bundle without an offset text yields an empty string.
  return BundleAddresses::GetResUrlOffset(abName).value_or("");
}
void BundleLists::SaveCachingHash(const std::string& abName, int64_t checkSum) {
  const auto remote = GetRemoteList();
  // The remote list is asked by the stored name, which for a protected bundle ends in ".zip",
  // while HashLists::SaveCachingHash takes the plain name.
  const std::string stored = BundlePaths::GetEncryAssetBundleName(abName);
  // Without a remote list, or when it gives another checksum, nothing is recorded.
  if (remote && remote->GetCheckSum(stored) == checkSum) {
    HashLists::SaveCachingHash(abName);
  }
}
void BundleLists::UpdateCachingFileTxt() {
  HashLists::UpdateCachingFileTxt();
}
scenix::Event<>& BundleLists::OnDestroyAction() {
  return AssetBundleManager::OnDestroyAction;
}

}  // namespace Druv::Base
