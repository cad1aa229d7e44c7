/*
 * Compresses and encrypts the launcher's code images, packs its bundles and writes each file below
 * both output roots. WriteLauncherFiles passes code and bundles through Add, which stores the
 * bytes and enters their checksums in a map shared by all. WriteLists puts that map into
 * files.json, so it has to come last. The files lie in a folder named after the launch version,
 * except launch_update.json, which stands beside that folder and tells the version.
 */
#include "pack/launcher.h"

#include "core/crypto/crc32.h"
#include "core/crypto/signature.h"
#include "engine/base/file.h"
#include "engine/base/gzip.h"
#include "engine/object/json.h"
#include "pack/bundles.h"
#include "pack/output.h"
#include "pack/shipping.h"
#include "pack/sources.h"

namespace scenix::pack {

namespace {

namespace fs = std::filesystem;
using Druv::Common::Crc32;

class LauncherFiles {
 public:
  LauncherFiles(const Settings& settings, std::vector<fs::path> roots)
      : settings_(settings), roots_(std::move(roots)) {}

  // Gives the names of the files.
  ValueList AddCode(const fs::path& folder) {
    ValueList names;
    for (const fs::path& path : ListFiles(folder)) {
      const std::string name = path.lexically_relative(folder);
      const Bytes image = ReadFile(path);
      // Compression comes first, since encrypted bytes hardly shrink. The checksum passed on is
      // that of the image before both steps, while Add works out the others from the stored bytes.
      Add(name, Encrypt(Gzip(image), settings_.launchPhrase, name), Crc32(image));
      names.emplace_back(name);
    }
    return names;
  }

  void Add(const std::string& name, const Bytes& stored, uint32_t contentCrc) {
    // Names are relative to their own source folder, so metas/a and datas/a would both become "a"
    // and the second would overwrite the first.
    if (entries_.Contains(name)) throw Error("two sources for the launcher's file " + name);
    entries_.Set(name, ValueMap{{"version", settings_.launchVersion},
                                {"crc32", contentCrc},
                                {"zipCrc32", Crc32(stored)},
                                {"size", static_cast<int64_t>(stored.size())},
                                {"sha256", Druv::Common::Sha256(stored)}});
    Write(InVersion(name), stored);
  }

  void WriteLists(ValueList metas, ValueList datas, const std::string& url) const {
    const ValueMap list{{"metas", std::move(metas)},
                        {"datas", std::move(datas)},
                        {"filesVersion", settings_.launchVersion},
                        {"fileDatas", entries_}};
    Write(InVersion("files.json"), WriteJson(list));
    const ValueMap version{{"launch_version", settings_.launchVersion},
                           {"launch_resource_url", url},
                           {"isload_assembly_atstartup", settings_.loadsCodeAtStart}};
    Write("launch_update.json", WriteJson(version, JsonStyle::Indented));
  }

 private:
  fs::path InVersion(const std::string& name) const {
    return fs::path(ToText(settings_.launchVersion)) / name;
  }

  template <class Content>
  void Write(const fs::path& name, const Content& content) const {
    for (const fs::path& root : roots_) WriteOutput(root / name, content);
  }

  const Settings& settings_;
  const std::vector<fs::path> roots_;
  ValueMap entries_;
};

}  // namespace

void WriteLauncherFiles(const fs::path& source, const Settings& settings, const fs::path& shipped,
                        const fs::path& served, const std::string& url) {
  LauncherFiles files(settings, {shipped, served});
  ValueList metas = files.AddCode(source / "metas");
  ValueList datas = files.AddCode(source / "datas");
  if (fs::exists(source / "bundles")) {
    PackBundles(source / "bundles", settings.platform,
                [&](const std::string& name, PackedBundle bundle, const std::string&) {
                  // A bundle goes in as it was packed, so crc32 and zipCrc32 are the same here,
                  // unlike those of code.
                  files.Add(name, bundle.bytes, Crc32(bundle.bytes));
                });
  }
  files.WriteLists(std::move(metas), std::move(datas), url);
}

}  // namespace scenix::pack
