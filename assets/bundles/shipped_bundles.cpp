/*
 * Finds and reads files of the package as it stores them. FindStored turns a known path into a
 * stored one, GetLength and Read take a full path and cut it down to the name inside the package,
 * and Read passes the bytes through Restore before it returns them.
 */
#include "assets/bundles/shipped_bundles.h"

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/load_channel_cfg.h"
#include "core/config/ab_path_key.h"
#include "core/config/res_key.h"
#include "engine/asset/package_reader.h"
#include "engine/base/error.h"
#include "engine/device/device.h"

namespace Druv::Base {

using AssetLoadCfg::LoadChannelCfg;
using scenix::PackageReader;

namespace {

std::string NameInPackage(const std::string& path) {
  // The path has to lie below the streaming assets folder; the 1 more is for the separator after
  // it.
  return path.substr(scenix::Device::StreamingAssetsPath().size() + 1);
}

}  // namespace

ShippedBundles::ShippedBundles(int32_t inverted, int32_t baseOffset, int32_t nameMod)
    : inverted(inverted),
      baseOffset(baseOffset),
      nameMod(nameMod),
      names_(Common::ABPathKey::Instance()) {}

ShippedBundles ShippedBundles::OfThisPackage() {
  return {LoadChannelCfg::TryGetResKeyInt("worker"),
          LoadChannelCfg::TryGetResKeyInt("abBaseOffset"),
          LoadChannelCfg::TryGetResKeyInt("abNameMod")};
}

std::optional<std::string> ShippedBundles::FindStored(const std::string& path,
                                                      const std::string& root,
                                                      const std::string& otherName) const {
  if (names_ == nullptr || !path.starts_with(root)) return std::nullopt;
  // With root "r/" and path "r/x" the key is "x", and a stored name "y" gives "r/y".
  auto stored = names_->Get(path.substr(root.size()));
  if (!stored && !otherName.empty()) stored = names_->Get(otherName);
  return stored ? std::optional(root + *stored) : std::nullopt;
}

uint64_t ShippedBundles::GetFillerOf(const std::string& bundle) const {
  if (!HasFiller()) return 0;
  return static_cast<uint64_t>(BundlePaths::GetABOffset(baseOffset, nameMod, bundle));
}

int64_t ShippedBundles::GetLength(const std::string& storedPath) {
  return PackageReader::GetLength(NameInPackage(storedPath));
}

scenix::Bytes ShippedBundles::Read(const std::string& storedPath) const {
  const std::string file = NameInPackage(storedPath);
  const int64_t length = PackageReader::GetLength(file);
  // A file of length 0 counts as missing, too.
  if (length < 1) throw scenix::Error("the package has no file " + file);
  scenix::Bytes content(static_cast<size_t>(length));
  // A short read throws, so that no half-filled buffer gets to Restore.
  if (PackageReader::Read(file, content) != length) {
    throw scenix::Error("can't read all of the packaged file " + file);
  }
  Restore(content);
  return content;
}

void ShippedBundles::Restore(scenix::Bytes& content) const {
  Common::ResKey::CalContent(content, static_cast<int32_t>(content.size()), inverted);
}

}  // namespace Druv::Base
