/*
 * Declares the BundleCatalog that Install puts in place, whose overrides hold no data and forward
 * to static state elsewhere.
 */
#pragma once

#include <memory>
#include <string>

#include "assets/download/bundle_catalog.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// What the download cache asks of the bundle manager.
class BundleLists final : public BundleCatalog {
 public:
  static void Install();

  scenix::SharedRef<BundleList> GetRemoteList() const override;
  scenix::SharedRef<BundleList> GetCachingList() const override;
  bool IsLocalFile(const std::string& abName) override;
  bool IsInRemote(const std::string& abName) override;
  std::string GetResUrlOffset(const std::string& abName) override;
  // Does nothing unless the remote list gives this very checksum for the bundle, so a stale file
  // isn't recorded as current.
  void SaveCachingHash(const std::string& abName, int64_t checkSum) override;
  void UpdateCachingFileTxt() override;
  scenix::Event<>& OnDestroyAction() override;
};

}  // namespace Druv::Base
