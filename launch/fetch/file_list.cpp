/*
 * Picks the keys by which a server's file list is read, and unpacks the archive that carries such
 * a list. Parse applies the chosen key and turns a list without entries into null, so callers have
 * a single case to test.
 */
#include "launch/fetch/file_list.h"

#include <filesystem>

#include "assets/versions/hash_check.h"
#include "platform/utility/utility.h"
#include "platform/utility/zip_streams.h"

namespace Launch {

ResourceKeys::ResourceKeys(const scenix::SharedRef<scenix::ValueMap>& apkUpdateConfig) {
  const scenix::Value config(apkUpdateConfig);
  resource = config["res_key"];
  channel = config["ch_res_key"];
  collection = scenix::ToText(config["collection_res_key"]);
}

scenix::SharedRef<Druv::Base::hashCheck> ResourceKeys::Parse(std::string_view text,
                                                             bool withChannel) const {
  auto list =
      Druv::Base::hashCheck::Parse(text, Chosen(), withChannel ? scenix::ToText(channel) : "");
  // The error that some servers send with status 200 reads like a list without bundles.
  return list && list->Count() > 0 ? list : nullptr;
}

bool UnpackFileList(const std::string& archive, const std::string& folder) {
  // Must come before unpacking: after a failure, the old list could otherwise be taken for the new
  // one. A missing file is no error here.
  std::filesystem::remove(folder + kListTextName);
  return Druv::Script::Utility::DecompressFile(
      std::make_shared<Druv::Script::ZipInputStream>(archive), archive, folder);
}

}  // namespace Launch
