/*
 * Turns a source folder into a client package and a server tree. Pack builds a Packer, claims the
 * output folder, runs the packer and seals the result. Run writes the packaged resources first,
 * then takes the bundles through WriteBundle, which encrypts them where needed, writes them and
 * records them in two lists. Those lists become the file lists, so they can be written only after
 * the last bundle. The zip of the package comes last because it must hold everything else in
 * there.
 */
#include "pack/packer.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>

#include "core/crypto/crc32.h"
#include "core/util/text_encoding.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/json.h"
#include "engine/web/web_address.h"
#include "pack/bundles.h"
#include "pack/dependencies.h"
#include "pack/launcher.h"
#include "pack/mini_games.h"
#include "pack/output.h"
#include "pack/settings.h"
#include "pack/shipping.h"
#include "pack/sources.h"

namespace scenix::pack {

namespace {

namespace fs = std::filesystem;

// The addresses without a slash at their end, as others are made from them.
std::vector<std::string> CheckAddresses(std::vector<std::string> servers) {
  for (std::string& server : servers) {
    const std::string given = server;
    while (server.ends_with('/')) server.pop_back();
    const std::string known = ToLower(server);
    if (!known.starts_with("https://") && !known.starts_with("http://")) {
      throw Error(Format("a server's address is like https://cdn.example, not \"{0}\"", given));
    }
  }
  return servers;
}

class Packer {
 public:
  Packer(const fs::path& source, const fs::path& output, const std::vector<std::string>& servers)
      : source_(source),
        settings_(ReadSettings(source)),
        version_(std::to_string(settings_.version)),
        servers_(CheckAddresses(servers)),
        package_(output / "package"),
        shipped_(package_ / "AssetBundles" / settings_.platform),
        server_(output / "server"),
        resource_(server_ / "resource" / version_) {}

  void Run() {
    CheckServers();
    WriteResources();
    PackBundles(source_ / "bundles", settings_.platform,
                std::bind_front(&Packer::WriteBundle, this));
    WriteMiniGames();
    // The package's files.txt names just the bundles that ship, while its files2.txt names them
    // all, as both server lists do.
    WriteOutput(shipped_ / "files.txt", ListText(shippedList_));
    WriteOutput(shipped_ / "files2.txt", ListText(list_));
    WriteOutput(resource_ / "files.txt", ListText(list_));
    WriteOutput(resource_ / "files2.txt", ListText(list_));
    ArchiveFile(resource_ / "files2.txt", resource_ / "files2.bytes");
    WriteUpdateFiles();
    if (fs::exists(source_ / "launch")) {
      WriteLauncherFiles(source_ / "launch", settings_,
                         package_ / "AssetBundlesLaunch" / settings_.platform, server_ / "launch",
                         servers_.empty() ? "" : servers_.front() + "/launch");
    }
    // ListFiles gives nothing for a missing folder, so package/ is optional. A file keeps its path
    // below it: package/a/b.txt goes to a/b.txt in the package.
    for (const fs::path& path : ListFiles(source_ / "package")) {
      WriteOutput(package_ / path.lexically_relative(source_ / "package"), ReadFile(path));
    }
    ArchiveFolder(package_, package_.string() + ".zip");
  }

 private:
  void CheckServers() const {
    if (settings_.allowsPlainHttp) return;
    for (const std::string& server : servers_) {
      if (!server.starts_with("http://")) continue;
      const std::string host = WebAddress::Parse(server).host;
      if (host == "127.0.0.1" || host == "localhost") continue;
      Log::Warning(
          "no phone will take updates from {0}: that needs https, or ALLOW_PLAIN_HTTP in "
          "game_config.json",
          server);
    }
  }

  void WriteResources() {
    SourceBundle resources{"resources", {}};
    for (const std::string& scene : settings_.scenes) {
      // Scene "launch" is read from scenes/launch.scene.json and becomes the asset "launch.scene".
      resources.files.push_back({source_ / "scenes" / (scene + ".scene.json"),
                                 std::string(asset_kind::kScene), scene + ".scene"});
    }
    for (SourceFile& file : FindResources(source_ / "resources")) {
      resources.files.push_back(std::move(file));
    }
    std::vector<BundleContent> contents = resources.Read();
    const std::vector<SourceBundle> all = {resources};
    Dependencies(all).Find(resources, contents);  // refuses what the client couldn't read
    // Added after the check above, which therefore sees only what came from the source folder.
    for (BundleContent& content : ShippingResources(settings_)) {
      contents.push_back(std::move(content));
    }
    WriteOutput(package_ / "resources", PackBundle(resources.name, contents).bytes);
  }

  // Writes a bundle into its two places and the lists.
  void WriteBundle(const std::string& name, PackedBundle packed, const std::string& hash) {
    // Encryption comes before the entry is made, because size and CRC must describe the bytes the
    // server holds. The checksum and the hash still come from the packing step.
    if (IsProtected(name, settings_)) {
      packed.bytes = Encrypt(packed.bytes, settings_.resourcePhrase, name);
    }
    const std::string file = FileNameOf(name, settings_);
    const Value entry = ValueList{version_, hash, std::to_string(packed.bytes.size()),
                                  std::to_string(Druv::Common::Crc32(packed.bytes)),
                                  std::to_string(packed.checksum)};
    list_.Set(file, entry);
    WriteOutput(resource_ / file, packed.bytes);
    if (Ships(name)) {
      // The same entry goes into both lists, so for a bundle that ships with filler it gives the
      // size and CRC of the server's file, not of the shipped one.
      shippedList_.Set(file, entry);
      WriteOutput(shipped_ / ShippedName(file, settings_),
                  ShippedForm(std::move(packed.bytes), name, settings_));
    }
  }

  void WriteMiniGames() const {
    if (!fs::is_directory(source_ / "minigames")) return;
    for (const fs::path& game : fs::directory_iterator(source_ / "minigames")) {
      PackMiniGame(game, server_ / "minigames", version_);
      if (Ships("minigames/" + game.filename().string())) {
        PackMiniGame(game, package_ / "minigames", version_);
      }
    }
  }

  // onlyOnServer holds beginnings, not whole names: "ui/shop" holds back "ui/shop" and "ui/shop2"
  // alike, and an empty entry holds back everything.
  bool Ships(std::string_view bundle) const {
    const auto& kept = settings_.onlyOnServer;
    return std::none_of(kept.begin(), kept.end(),
                        [&](const std::string& begin) { return bundle.starts_with(begin); });
  }

  std::string ListText(const ValueMap& list) const {
    ValueMap text{{"isDirty", false}, {"list", list}};
    for (const char* member :
         {"key2mark", "mark2list", "langkey2mark", "langmark2list", "collection2mark", "acc"}) {
      const Value* given = settings_.lists.Find(member);
      text.Set(member, given == nullptr ? Value() : *given);
    }
    return WriteJson(text);
  }

  // The update file tells the client where everything else is.
  void WriteUpdateFiles() {
    ValueMap update;
    if (fs::exists(source_ / "update.json")) update = ReadMap(source_ / "update.json");
    // What update.json sets wins; a computed value only fills a gap.
    const auto add = [&](const char* key, Value value) {
      if (!update.Contains(key)) update.Set(key, std::move(value));
    };
    add("version", settings_.version);
    if (!servers_.empty()) {
      ValueList urls;
      for (const std::string& server : servers_) urls.push_back(server + "/update.json");
      add("update_url", urls.front());
      add("update_urls", std::move(urls));
      // With version 3 this ends in /resource/3/files.txt, while $file_ver below stays in the text
      // as it is.
      add("files_url", servers_.front() + "/resource/" + version_ + "/files.txt");
      add("resource_url", servers_.front() + "/resource/$file_ver/");
    }
    const std::string text = WriteJson(update, JsonStyle::Indented);
    WriteOutput(server_ / "update.json", text);
    ShipUpdateFile("update.json", text);
    if (fs::exists(source_ / "package.json")) {
      ShipUpdateFile("package.json", WriteJson(ReadMap(source_ / "package.json")));
    }
  }

  void ShipUpdateFile(const std::string& name, const std::string& text) {
    const std::string stored = ShippedName(name, settings_);
    // A file without an entry in storedNames ships under its own name as plain text. A renamed one
    // is encrypted as UTF-16 with the stored name, so decrypting takes that name and not the
    // original.
    if (stored == name) {
      WriteOutput(shipped_ / name, text);
    } else {
      WriteOutput(shipped_ / stored, Encrypt(Druv::Common::EncodeText(text, "utf-16"),
                                             settings_.updatePhrase, stored));
    }
  }

  // Members are initialised in this order, and later ones use earlier ones: version_ needs
  // settings_, shipped_ needs package_, resource_ needs server_ and version_.
  const fs::path source_;
  const Settings settings_;
  const std::string version_;
  const std::vector<std::string> servers_;
  const fs::path package_;
  const fs::path shipped_;
  const fs::path server_;
  const fs::path resource_;
  ValueMap list_;         // of all bundles
  ValueMap shippedList_;  // of those in the package
};

}  // namespace

void Pack(const fs::path& source, const fs::path& output, const std::vector<std::string>& servers) {
  if (!fs::is_directory(source)) throw Error("there is no folder " + source.string());
  // Made before the output is claimed, so a bad pack.json or address fails with the output still
  // untouched.
  Packer packer(source, output, servers);
  ClaimOutput(output);
  packer.Run();
  SealOutput(output);
}

}  // namespace scenix::pack
