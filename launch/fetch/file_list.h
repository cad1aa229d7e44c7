#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/object/value.h"

namespace Druv::Base {
class hashCheck;
}

// What the updater and the per-server resources have in common about a server's file list. It comes
// as an archive that holds one file, or else as that file itself.
namespace Launch {

constexpr char kListArchiveName[] = "files2.bytes";
constexpr char kListTextName[] = "files2.txt";

// The keys of the package that choose among the bundles of a list.
struct ResourceKeys {
  explicit ResourceKeys(const scenix::SharedRef<scenix::ValueMap>& apkUpdateConfig);  // may be null

  bool HasCollection() const { return !collection.empty(); }
  // A collection's key takes the place of the resource key.
  std::string Chosen() const { return HasCollection() ? collection : scenix::ToText(resource); }
  // Null when the text is no list, or one without bundles.
  scenix::SharedRef<Druv::Base::hashCheck> Parse(std::string_view text,
                                                 bool withChannel = true) const;

  scenix::Value resource;
  scenix::Value channel;
  std::string collection;
};

// Unpacks the archive into `folder`, which ends in "/". A list of an earlier archive is gone
// afterwards, also when this one has none or is damaged. Main thread, as the list's name is shared.
bool UnpackFileList(const std::string& archive, const std::string& folder);

}  // namespace Launch
