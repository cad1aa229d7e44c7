/*
 * Finds the bundles of a source folder and reads their files into assets. FindBundles walks down
 * until a folder has a bundle.json, which makes it one bundle, and turns each other file into a
 * bundle of its own. ReadName gives a file its kind and asset name, and SourceBundle::Read later
 * loads the contents in one of three shapes: a key store, a script pack or separate assets. Lists
 * are sorted because directory iteration has no fixed order.
 */
#include "pack/sources.h"

#include <algorithm>
#include <utility>

#include "core/util/lua_pack_util.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "pack/data_set.h"
#include "pack/key_store.h"
#include "pack/settings.h"

namespace scenix::pack {

namespace {

namespace fs = std::filesystem;

constexpr const char* kDescription = "bundle.json";
constexpr std::string_view kTables = "tables";

constexpr std::pair<std::string_view, std::string_view> kKinds[] = {
    {".template.json", asset_kind::kTemplate},
    {".data.json", asset_kind::kData},
    {".scene.json", asset_kind::kScene},
    {".tables.json", kTables},
};

// Removes the end of the name that tells the kind, and gives the kind.
std::string_view TakeKind(std::string& name) {
  for (const auto& [end, kind] : kKinds) {
    if (!name.ends_with(end)) continue;
    name.resize(name.size() - end.size());
    return kind;
  }
  // The end stays on the name here, unlike the ones above. ReadName cuts it later, but a lone
  // file's bundle keeps it: ui/logo.png is the bundle "ui/logo.png" with the asset "logo".
  if (name.ends_with(".png") || name.ends_with(".jpg")) return asset_kind::kTexture;
  if (name.ends_with(".ttf") || name.ends_with(".otf")) return asset_kind::kFont;
  return asset_kind::kText;
}

Value TextOrBytes(Bytes content) {
  std::string text(content.begin(), content.end());
  // Content that comes back unchanged from UTF-16 is kept as text; anything the trip would alter
  // stays bytes.
  if (FromUtf16(ToUtf16(text)) == text) return Value(std::move(text));
  return Value(std::move(content));
}

SourceFile ReadName(const fs::path& root, const fs::path& folder, const fs::path& path) {
  SourceFile file{path, {}, path.lexically_relative(folder).string()};
  file.kind = TakeKind(file.name);
  if (file.kind == asset_kind::kScene) {  // known to everybody, so by the whole path
    // Only the .json goes: levels/one.scene.json becomes "levels/one.scene".
    file.name = path.lexically_relative(root).replace_extension().string();
    return file;
  }
  // Cuts one extension, but only in the last part of the path: "a.lua.txt" becomes "a.lua", while
  // "v1.2/readme" stays as it is.
  const size_t dot = file.name.find_last_of("./");
  if (dot != std::string::npos && file.name[dot] == '.') file.name.resize(dot);
  return file;
}

SourceBundle ReadFolder(const fs::path& root, const fs::path& folder) {
  SourceBundle bundle{folder.lexically_relative(root).string(), {}, false};
  const fs::path description = folder / kDescription;
  for (const auto& [key, value] : ReadMap(description)) {
    if (key == "variant")
      bundle.isVariant = value.ToBool();
    else if (key == "class")
      bundle.keyStoreClass = ToText(value);
    else if (key == "scripts")
      bundle.isScriptPack = value.ToBool();
    else
      throw Error(description.string() + ": unknown entry " + key);
  }
  for (const fs::path& path : ListFiles(folder)) {
    // Only the bundle's own description is left out; a bundle.json further down is an ordinary
    // file of this bundle.
    if (path != description) bundle.files.push_back(ReadName(root, folder, path));
  }
  return bundle;
}

void FindBelow(const fs::path& root, const fs::path& folder, std::vector<SourceBundle>& bundles) {
  if (fs::exists(folder / kDescription)) {
    bundles.push_back(ReadFolder(root, folder));
    // Bundles never nest, as the search ends here.
    return;
  }
  for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
    if (entry.is_directory()) {
      FindBelow(root, entry.path(), bundles);
      continue;
    }
    std::string name = entry.path().lexically_relative(root).string();
    // ui/shop.template.json gives the bundle "ui/shop", whose single asset is "shop".
    TakeKind(name);
    bundles.push_back({std::move(name), {ReadName(root, folder, entry.path())}, false});
  }
}

}  // namespace

std::vector<BundleContent> SourceBundle::Read() const {
  // A class wins over "scripts" if bundle.json gives both. The asset takes the last part of the
  // bundle's name without its extension.
  if (!keyStoreClass.empty()) {
    ValueMap values;
    for (const SourceFile& file : files) values.Set(file.name, TextOrBytes(ReadFile(file.path)));
    return {MakeKeyStore(fs::path(name).stem().string(), keyStoreClass, values)};
  }
  if (isScriptPack) {
    LuaVFS::LuaPackUtil::Files scripts;
    for (const SourceFile& file : files) scripts.Set(file.name, ReadFile(file.path));
    return {{std::string(asset_kind::kText), fs::path(name).stem().string(),
             LuaVFS::LuaPackUtil::Pack(scripts, true)}};
  }
  std::vector<BundleContent> contents;
  for (const SourceFile& file : files) {
    if (file.kind != kTables) {
      contents.push_back({file.kind, file.name, ReadFile(file.path)});
      continue;
    }
    for (BundleContent& content : MakeDataSet(file.name, file.path)) {
      contents.push_back(std::move(content));
    }
  }
  return contents;
}

std::vector<fs::path> ListFiles(const fs::path& folder) {
  std::vector<fs::path> files;
  if (!fs::exists(folder)) return files;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  std::sort(files.begin(), files.end());
  return files;
}

std::vector<SourceFile> FindResources(const fs::path& folder) {
  std::vector<SourceFile> files;
  for (const fs::path& path : ListFiles(folder)) files.push_back(ReadName(folder, folder, path));
  return files;
}

std::vector<SourceBundle> FindBundles(const fs::path& folder) {
  std::vector<SourceBundle> bundles;
  if (fs::exists(folder)) FindBelow(folder, folder, bundles);
  const auto byName = [](const SourceBundle& a, const SourceBundle& b) { return a.name < b.name; };
  std::sort(bundles.begin(), bundles.end(), byName);
  // Equal names are neighbours after the sort. A folder ui/shop with a bundle.json clashes with a
  // file ui/shop.template.json, for instance.
  const auto same = std::adjacent_find(
      bundles.begin(), bundles.end(),
      [](const SourceBundle& a, const SourceBundle& b) { return a.name == b.name; });
  if (same != bundles.end()) throw Error("two sources for the bundle " + same->name);
  return bundles;
}

}  // namespace scenix::pack
