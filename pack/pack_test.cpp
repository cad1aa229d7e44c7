/*
 * Runs the whole packer on small source trees in a temporary folder and checks what it writes,
 * largely by reading it back with the engine's own readers. A test fills the source with Add,
 * calls Run or Pack and looks below output_. Several tests run more than once on the same folders,
 * so a later run has to accept and replace what an earlier one left. Tests that load assets
 * through the engine close or reset it at their end.
 */
#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/config/ab_path_key.h"
#include "core/config/res_key.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "core/crypto/crc32.h"
#include "core/util/text_encoding.h"
#include "engine/asset/asset.h"
#include "engine/asset/asset_bundle.h"
#include "engine/asset/bundle_file.h"
#include "engine/asset/bundle_manifest.h"
#include "engine/asset/package_reader.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/component.h"
#include "pack/packer.h"
#include "pack/settings.h"

namespace scenix::pack {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;
namespace fs = std::filesystem;

// GoogleTest makes a new fixture for each test, so none sees another's files. Members are built in
// the order of their declaration: folder_ must stay ahead of the two paths made from it.
class PackTest : public testing::Test {
 protected:
  void Add(const char* name, std::string_view text) { WriteFileAtomic(source_ / name, text); }
  void Run() { Pack(source_, output_, {"https://a.test", "https://b.test"}); }

  scenix::SharedRef<const BundleFile> Open(const fs::path& name) {
    return BundleFile::Open(ByteSource::Open((output_ / name).string()));
  }

  const TestFolder folder_;
  const fs::path source_ = folder_ / "source";
  const fs::path output_ = folder_ / "output";
};

// Gives texts such as "text main" in the order of the file, so that one matcher checks kind, name
// and order.
std::vector<std::string> KindsAndNames(const BundleFile& file) {
  std::vector<std::string> all;
  for (const auto& entry : file.GetEntries()) all.push_back(entry.kind + " " + entry.name);
  return all;
}

// A folder with a bundle.json is one bundle, named by its path; a file outside such a folder is a
// bundle by itself and keeps its extension in the name. Entries lose only the last extension, so
// ui/shop.v2.lua becomes ui/shop.v2.
TEST_F(PackTest, MakesBundlesOfFoldersAndOfSingleFiles) {
  Add("bundles/scripts/bundle.json", "{}");
  Add("bundles/scripts/main.lua", "return 1");
  Add("bundles/scripts/ui/shop.v2.lua", "return 2");
  Add("bundles/art/sound/5.mp3", "music");
  Add("bundles/art/hero.hd/bundle.json", R"({"variant": true})");
  Add("bundles/art/hero.hd/a.bytes", "x");
  Run();
  EXPECT_THAT(KindsAndNames(*Open("server/resource/1/scripts")),
              ElementsAre("text main", "text ui/shop.v2"));
  EXPECT_THAT(KindsAndNames(*Open("package/AssetBundles/Android/art/sound/5.mp3")),
              ElementsAre("text 5"));
  // The bundle must open from within the archive too, not just from the folder.
  PackageReader::SetUp(output_ / "package.zip");
  const auto archived = BundleFile::Open(
      ByteSource::Open(PackageReader::GetRoot() + "/AssetBundles/Android/art/sound/5.mp3"));
  EXPECT_THAT(KindsAndNames(*archived), ElementsAre("text 5"));
  // The manifest is the first entry of a bundle named after the platform, which is Android here as
  // no pack.json sets another.
  const auto file = Open("package/AssetBundles/Android/Android");
  const BundleManifest manifest(BundleManifest::Unpack(file->Read(file->GetEntries().at(0))));
  EXPECT_THAT(manifest.GetAllBundles(), ElementsAre("art/hero.hd", "art/sound/5.mp3", "scripts"));
  EXPECT_THAT(manifest.GetAllBundlesWithVariant(), ElementsAre("art/hero.hd"));
}

class Panel : public Component {
 public:
  Ref<Object> icon;
  Ref<Object> next;
};
// Runs during static initialization, so the class is known by its name before a test reads a
// template with it.
const auto kPanel = Register<Panel, Component>().Field<&Panel::icon>().Field<&Panel::next>();

// Doubled braces stand for single ones in Format, so only {0} and {1} are filled in.
std::string PanelWith(const char* icon, const char* next) {
  return Format(R"({{"name": "Panel", "components": [{{"class": "Panel", "fields":
                    {{"icon": "{0}", "next": "{1}"}}}}]}})",
                icon, next);
}

// The template first refers to icon.txt, a bundle by itself, and to second in its own bundle,
// which adds nothing; second refers to frame in common. So ui needs two bundles.
TEST_F(PackTest, FindsDependenciesInTemplates) {
  Add("bundles/common/bundle.json", "{}");
  Add("bundles/common/frame.txt", "");
  Add("bundles/icon.txt", "");
  Add("bundles/ui/bundle.json", "{}");
  Add("bundles/ui/first.template.json", PanelWith("icon.txt", "second"));
  Add("bundles/ui/second.template.json", PanelWith("common:frame", ""));
  Run();
  const auto file = Open("package/AssetBundles/Android/Android");
  const BundleManifest manifest(BundleManifest::Unpack(file->Read(file->GetEntries().at(0))));
  EXPECT_THAT(manifest.GetAllDependencies("ui"), ElementsAre("common", "icon.txt"));

  // Replaces the template for a second run. The message must name the bundle, the text, the wrong
  // reference and the nearest name that exists, which is one character shorter.
  Add("bundles/ui/second.template.json", PanelWith("common:frame2", ""));
  try {
    Run();
    FAIL();
  } catch (const Error& error) {
    EXPECT_STREQ(error.what(),
                 "bundle ui: second refers to common:frame2, which is no asset; did you mean "
                 "common:frame?");
  }
}

// The class in bundle.json turns the folder's files into the keys of one data asset, named after
// the folder without its extension.
TEST_F(PackTest, AFolderOfFilesCanBecomeOneKeyStore) {
  Add("bundles/exec_pb_0.asset/bundle.json", R"({"class": "Druv.Common.ResKey"})");
  // The byte FF can't occur in UTF-8, so this value has to come back as bytes, while the script
  // comes back as text.
  Add("bundles/exec_pb_0.asset/a_pb_bin.bytes", "\xFF\x01");
  Add("bundles/exec_pb_0.asset/b.lua", "return 1");
  Run();
  const auto file = Open("server/resource/1/exec_pb_0.asset");
  EXPECT_THAT(KindsAndNames(*file), ElementsAre("data exec_pb_0"));
  const auto bundle =
      AssetBundle::LoadFromMemory(ReadFile(output_ / "server/resource/1/exec_pb_0.asset"));
  // The cast to a reference throws if the asset has another class, which fails the test at this
  // point.
  const auto& keys = dynamic_cast<Druv::Common::ResKey&>(*bundle->LoadAsset("exec_pb_0"));
  EXPECT_EQ(keys.GetBytes("a_pb_bin"), Bytes({255, 1}));
  EXPECT_EQ(keys.Get("b"), "return 1");
  FrameLoop::Reset();
}

TEST_F(PackTest, ListsEveryBundleWithItsChecksums) {
  Add("bundles/ui/shop", "content");
  Add("bundles/art/late", "on the server only");
  // The prefix art/ keeps art/late out of the package, though it is still served.
  Add("pack.json", R"({"version": 12, "onlyOnServer": ["art/"], "lists": {"acc": ["a"]}})");
  Run();
  const ValueMap list = ReadMap(output_ / "server/resource/12/files2.txt");
  std::vector<std::string> members;
  for (const auto& [name, value] : list) members.push_back(name);
  // Order counts as well: the fixed members come first and the list from pack.json last.
  EXPECT_THAT(members, ElementsAre("isDirty", "list", "key2mark", "mark2list", "langkey2mark",
                                   "langmark2list", "collection2mark", "acc"));
  const fs::path stored = output_ / "server/resource/12/ui/shop";
  const Value& entry = (*list.Find("list"))["ui/shop"];
  // Stops the test if the size differs, since the lines below index all five: version, MD5, size,
  // CRC-32 and a checksum. The last is tested by use, as the bundle must open with it.
  ASSERT_EQ(entry.AsList()->size(), 5u);
  EXPECT_EQ(entry[0], "12");
  EXPECT_EQ(entry[1], Druv::Common::AlgorithmUtils::HashMD5(ReadFile(stored)));
  EXPECT_EQ(entry[2], std::to_string(fs::file_size(stored)));
  EXPECT_EQ(entry[3], std::to_string(Druv::Common::Crc32OfFile(stored)));
  const auto checksum = static_cast<uint32_t>(std::stoul(*entry[4].AsText()));
  EXPECT_TRUE(BundleFile::Open(ByteSource::Open(stored.string()), checksum));

  // Two lists ship: files.txt leaves out what is on the server only, while files2.txt equals the
  // served list in full.
  const ValueMap shipped = ReadMap(output_ / "package/AssetBundles/Android/files.txt");
  EXPECT_EQ((*shipped.Find("list"))["ui/shop"], entry);
  EXPECT_TRUE((*shipped.Find("list"))["art/late"].IsNone());
  EXPECT_FALSE(fs::exists(output_ / "package/AssetBundles/Android/art/late"));
  EXPECT_EQ(Value(ReadMap(output_ / "package/AssetBundles/Android/files2.txt")), Value(list));
}

TEST_F(PackTest, TheUpdateFileLeadsToTheServers) {
  Add("update.json", R"({"res_key": "k", "version": 77})");
  Add("pack.json", R"({"version": 12})");
  Run();
  // Entries of the source come first and unchanged; its version 77 is independent of the 12 that
  // goes into files_url. The first server gives the single addresses and update_urls names both.
  // $file_ver stays in the text as it is. Since texts are compared, the order of the entries
  // counts.
  EXPECT_EQ(WriteJson(ReadMap(output_ / "server/update.json")),
            R"({"res_key":"k","version":77,"update_url":"https://a.test/update.json",)"
            R"("update_urls":["https://a.test/update.json","https://b.test/update.json"],)"
            R"("files_url":"https://a.test/resource/12/files.txt",)"
            R"("resource_url":"https://a.test/resource/$file_ver/"})");
}

TEST_F(PackTest, AServersAddressMayEndInASlash) {
  Add("launch/bundles/a", "");
  Pack(source_, output_, {"https://a.test/game/", "https://b.test//"});
  const Value update(ReadMap(output_ / "server/update.json"));
  EXPECT_EQ(WriteJson(update["update_urls"]),
            R"(["https://a.test/game/update.json","https://b.test/update.json"])");
  EXPECT_EQ(update["resource_url"], "https://a.test/game/resource/$file_ver/");
  EXPECT_EQ(Value(ReadMap(output_ / "server/launch/launch_update.json"))["launch_resource_url"],
            "https://a.test/game/launch");
}

TEST_F(PackTest, RefusesWhatIsNoServersAddress) {
  Add("bundles/a", "");
  Run();
  // These lack a scheme, a host or both. Each stands second after a good address, so a check of
  // the first alone would not pass.
  for (const char* server : {"cdn.example", "cdn.example:8080/game", "/srv/game", "https://", ""}) {
    try {
      Pack(source_, output_, {"https://a.test", server});
      ADD_FAILURE() << server;
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), HasSubstr("like https://cdn.example")) << server;
    }
  }
  // Shows that the addresses are checked before the output is claimed, which would have removed
  // this file.
  EXPECT_TRUE(fs::exists(output_ / "server/update.json"));  // of the run before
}

TEST_F(PackTest, TellsOfServersFromWhichNoPhoneWouldUpdate) {
  LogRecorder log;
  const auto warnings = [&](const char* config) {
    Add("resources/game_config.json", config);
    // Only the first should bring a warning: the second uses https, and the other two are the
    // machine itself. With ALLOW_PLAIN_HTTP in the game's configuration the first is accepted
    // silently too.
    Pack(source_, output_,
         {"http://a.test/game", "https://b.test", "http://127.0.0.1:80", "http://localhost"});
    return log.Take();
  };
  EXPECT_THAT(warnings("{}"),
              ElementsAre(AllOf(StartsWith("Warning: "), HasSubstr("http://a.test/game"),
                                HasSubstr("ALLOW_PLAIN_HTTP"))));
  EXPECT_THAT(warnings(R"({"ALLOW_PLAIN_HTTP": true})"), IsEmpty());
}

// What the client does to read a bundle that ships in disguise must give the bundle back.
TEST_F(PackTest, ShippedBundlesCanBeDisguised) {
  Add("bundles/luascript/bundle.json", "{}");
  Add("bundles/luascript/main.lua", "return 1");
  Add("bundles/ui/shop", "content");
  // The first phrase encrypts the script bundle, the second the update file that ships.
  Add("resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "eighteen letters!!",
                                        "UPDATE_CONFIG_PASS_PHRASE": "other"})");
  Add("pack.json", R"({"abBaseOffset": 100, "abNameMod": 4,
                       "storedNames": {"update.json": "u.dat", "ui/shop": "s1"}})");
  Run();
  const fs::path shipped = output_ / "package/AssetBundles/Android";
  const auto decrypt = [](const Bytes& bytes, const char* phrase, const char* name) {
    using Druv::Common::AlgorithmUtils;
    // The name goes into the decryption beside the phrase, as 16 characters of its hash from
    // position 8 on, so each file must be read under the name it was encrypted with.
    return Druv::Common::Aes::Decryptor(bytes, AlgorithmUtils::HashUtf8MD5(phrase),
                                        AlgorithmUtils::HashUtf8MD5(name).substr(8, 16));
  };

  const Bytes plain = ReadFile(shipped / "s1");
  const Bytes stored = ReadFile(output_ / "server/resource/1/ui/shop");
  // abBaseOffset plus the length of the name modulo abNameMod: 100 + 3 = 103 bytes. They stand
  // both before and after the bundle, which makes the shipped file 206 bytes longer than the
  // served one.
  constexpr int kFiller = 100 + 7 % 4;  // "ui/shop" has seven letters
  // Must stop the test on a mismatch, because std::equal below would read past the end of a
  // shorter file.
  ASSERT_EQ(plain.size(), stored.size() + 2 * kFiller);
  EXPECT_TRUE(std::equal(stored.begin(), stored.end(), plain.begin() + kFiller));

  // The script bundle gets the extension .zip and is encrypted on the server as well, so both
  // copies are the same. Its name for decryption is luascript, without the extension.
  const Bytes secret = ReadFile(output_ / "server/resource/1/luascript.zip");
  EXPECT_EQ(ReadFile(shipped / "luascript.zip"), secret);
  const auto scripts =
      BundleFile::Open(ByteSource::FromMemory(decrypt(secret, "eighteen letters!!", "luascript")));
  EXPECT_THAT(KindsAndNames(*scripts), ElementsAre("text main"));

  // The shipped copy is UTF-16 text, encrypted under its stored name u.dat; the served one is
  // plain JSON with the same value.
  const std::string update =
      Druv::Common::DecodeText(decrypt(ReadFile(shipped / "u.dat"), "other", "u.dat"), "utf-16");
  EXPECT_EQ(ParseJson(update), Value(ReadMap(output_ / "server/update.json")));

  Resources::Open(ByteSource::Open((output_ / "package/resources").string()));
  // The package itself carries what undoes the disguise: bconfig gives abNameMod back, and
  // garbleABPath leads from ui/shop to s1.
  EXPECT_EQ(Resources::Load<Druv::Common::ResKey>("bconfig")->GetInt("abNameMod"), 4);
  EXPECT_EQ(Resources::Load<Druv::Common::ABPathKey>("garbleABPath")->Get("ui/shop"), "s1");
  Resources::Close();
  ObjectTable::EndFrame();
}

TEST_F(PackTest, SameSourcesGiveTheSameBytes) {
  for (const char* name : {"bundles/b", "bundles/a/x", "resources/r.txt", "package/p.png"}) {
    Add(name, name);
  }
  // Takes in the archive and the mark file too, so a time stamp or an unsteady order inside one of
  // them would show as a difference.
  const auto snapshot = [&] {
    std::map<std::string, Bytes> files;
    for (const auto& entry : fs::recursive_directory_iterator(output_)) {
      if (entry.is_regular_file()) files[entry.path().string()] = ReadFile(entry.path());
    }
    return files;
  };
  Run();
  const auto first = snapshot();
  // Keeps the comparison from passing on an output that is nearly empty.
  EXPECT_GT(first.size(), 10u);
  // The second run adds a bundle and the third has to remove all traces of it, or the snapshots
  // differ.
  Add("bundles/gone", "from an earlier run");
  Run();
  EXPECT_TRUE(fs::exists(output_ / "server/resource/1/gone"));
  fs::remove(source_ / "bundles/gone");
  Run();
  EXPECT_EQ(snapshot(), first);
}

TEST_F(PackTest, LeavesAFolderAloneThatHoldsOtherFilesToo) {
  // A refusal must come before anything is removed, so both the stranger and the earlier archive
  // have to survive it.
  const auto expectRefusal = [&](const char* file) {
    try {
      Run();
      ADD_FAILURE() << file;
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), HasSubstr(file));
    }
    EXPECT_TRUE(fs::exists(output_ / file));
    EXPECT_TRUE(fs::exists(output_ / "package.zip"));
  };
  Add("bundles/a", "");
  Run();
  // A file that pack made itself counts as a stranger once it lies where the mark doesn't list it.
  fs::rename(output_ / "server/update.json", output_ / "update.json");
  expectRefusal("update.json");
  // With an empty mark only the top name decides, and update.json is none of those that pack uses
  // there.
  WriteFileAtomic(output_ / ".packed", "");  // as in releases that have no list yet
  expectRefusal("update.json");

  fs::remove(output_ / "update.json");
  // Succeeds despite the empty mark and writes a full list again, which the last case needs: under
  // an empty mark anything below server/ would pass.
  Run();
  WriteFileAtomic(output_ / "server/game_1.1.0.apk", "");
  expectRefusal("server/game_1.1.0.apk");
}

TEST_F(PackTest, GoesOnWhereARunWasCutOff) {
  Add("bundles/luascript", "without a pass phrase");
  // The missing pass phrase ends the run after package/resources is written, so the mark is still
  // empty and the folder half filled.
  EXPECT_THROW(Run(), Error);
  EXPECT_TRUE(fs::exists(output_ / "package/resources"));
  // Stands for an archive in the making: its longer name must be accepted by its beginning, and
  // the next run must remove it.
  WriteFileAtomic(output_ / "package.zip.x81kQz", "half an archive");
  fs::remove(source_ / "bundles/luascript");
  Run();
  EXPECT_FALSE(fs::exists(output_ / "package.zip.x81kQz"));
}

TEST_F(PackTest, SaysWhatIsWrongAndWhere) {
  const struct {
    const char* file;
    const char* text;
    // A part of the expected message. The numbers lie just out of range: 2147483648 is one more
    // than a signed 32-bit integer holds, 4294967297 would become 1 if cut to 32 bits, and 128 is
    // one more than int8 holds.
    const char* message;
  } cases[] = {
      {"pack.json", R"({"verson": 1})", "pack.json: unknown entry verson"},
      {"pack.json", R"({"version": "1"})", "pack.json: version"},
      {"pack.json", R"({"version": 1.1})",
       "pack.json: version: it needs a whole number in range, not 1.1"},
      {"pack.json", R"({"version": 2147483648})",
       "pack.json: version: it needs a whole number in range, not 2147483648"},
      {"pack.json", R"({"launchVersion": 0.5})",
       "pack.json: launchVersion: it needs a whole number in range, not 0.5"},
      {"pack.json", R"({"abNameMod": 4294967297})",
       "abNameMod: it needs a whole number in range, not 4294967297"},
      {"bundles/a/bundle.json", "[]", "a/bundle.json: it is no JSON object"},
      {"bundles/luascript", "x", "no pass phrase to encrypt luascript"},
      {"bundles/a.tables.json", R"({"t": {"fields": {}}})", "a.tables.json: t: it has no"},
      {"bundles/a.tables.json", R"({"t": {"fields": {"x": "int"}, "records": []}})",
       "t: x: there is no type int"},
      {"bundles/a.tables.json", R"({"t": {"fields": {"x": "int8"}, "records": [[1], [128]]}})",
       "t: record 2: x: it doesn't hold 128"},
      {"bundles/a.tables.json", R"({"t": {"fields": {"x": "int8"}, "records": [[]]}})",
       "t: record 1: it needs a list of 1 values"},
  };
  for (const auto& one : cases) {
    Add(one.file, one.text);
    try {
      Run();
      ADD_FAILURE() << one.message;
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), HasSubstr(one.message));
    }
    // Otherwise this fault would also stop the cases after it, before they reach their own.
    fs::remove(source_ / one.file);
  }
  // Removes the mark as well, and without one a single file is enough for a refusal.
  fs::remove_all(output_);
  WriteFileAtomic(output_ / "mine", "");
  EXPECT_THROW(Run(), Error);
  EXPECT_TRUE(fs::exists(output_ / "mine"));
}

}  // namespace
}  // namespace scenix::pack
