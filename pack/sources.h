#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/bundle_file.h"

namespace scenix::pack {

// A file that becomes an asset. Its kind comes from the end of its name:
//
//   *.template.json   a template      *.data.json     a data asset      *.scene.json   a scene
//   *.png, *.jpg      a texture       *.tables.json   a data set, which is several (data_set.h)
//
// and everything else is a text asset, bytes as they are. The asset's name is the path below the
// bundle's folder without that end and without one more extension; a scene keeps its whole path.
struct SourceFile {
  std::filesystem::path path;
  std::string kind;
  std::string name;
};

struct SourceBundle {
  std::vector<BundleContent> Read() const;

  std::string name;
  std::vector<SourceFile> files;
  bool isVariant = false;
  std::string keyStoreClass = {};
  bool isScriptPack = false;
};

// The regular files below a folder, in the order of their names, whatever the file system's.
std::vector<std::filesystem::path> ListFiles(const std::filesystem::path& folder);

// The packaged resources that a folder holds, named by their paths.
std::vector<SourceFile> FindResources(const std::filesystem::path& folder);

// The bundles that a folder holds, in the order of their names. A folder with a "bundle.json" is a
// bundle named by its path, with all files below it; a file outside of such a folder is one by
// itself. "bundle.json" is {} or has
//   "variant": true    what follows the last "." of the bundle's name is a variant
//   "class": "..."     the files become one data asset of this class, which lists their contents by
//                      name in "keys"
//   "scripts": true    the files become one pack of scripts, as the script host maps it
std::vector<SourceBundle> FindBundles(const std::filesystem::path& folder);

}  // namespace scenix::pack
