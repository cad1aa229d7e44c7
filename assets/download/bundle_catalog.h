#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/event.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// A list of bundles with what identifies each one's content. Any thread.
class BundleList {
 public:
  virtual ~BundleList() = default;
  virtual std::vector<std::string> GetListKeys() const = 0;
  // For a name that the list doesn't hold: no text, 0 and 0.
  virtual std::string GetHash(std::string_view key) const = 0;
  virtual int32_t GetSize(std::string_view key) const = 0;
  virtual int64_t GetCheckSum(std::string_view key) const = 0;  // CRC-32 of the whole file
  virtual bool IsDirty() const = 0;
};

// What the download cache has to know and to ask of the bundle manager, which installs itself here
// before the first request. Any thread, but for the three questions about a bundle's source.
class BundleCatalog {
 public:
  virtual ~BundleCatalog() = default;

  static void Install(scenix::SharedRef<BundleCatalog> catalog);  // null: none
  static scenix::SharedRef<BundleCatalog> Get();

  virtual scenix::SharedRef<BundleList> GetRemoteList() const = 0;   // null until it is there
  virtual scenix::SharedRef<BundleList> GetCachingList() const = 0;  // the verified cached bundles

  virtual bool IsLocalFile(const std::string& abName) = 0;
  virtual bool IsInRemote(const std::string& abName) = 0;
  virtual std::string GetResUrlOffset(const std::string& abName) = 0;  // where to fetch it

  // Enters a verified bundle into the caching list as the remote list has it, unless that now wants
  // content with another CRC-32.
  virtual void SaveCachingHash(const std::string& abName, int64_t checkSum) = 0;
  virtual void UpdateCachingFileTxt() = 0;  // writes the caching list to its file
  virtual scenix::Event<>& OnDestroyAction() = 0;
};

}  // namespace Druv::Base
