/*
 * Runs the loader on a small project with two packages that it accepts, and checks what an import
 * copies and lists, which source wins when files share a name, and what happens to a damaged
 * project. The constructor writes the same files for each test, and a test then overwrites single
 * ones before it calls the loader. Results are read from disk and from the recorded log, which
 * each Take() empties for the next step.
 */
#include "tools/project/lua_package_loader.h"

#include <gmock/gmock.h>

#include "engine/object/json.h"
#include "tools/project/test_project.h"

namespace global {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::StartsWith;

constexpr char kList[] = "Assets/Scripts/GameUpdate/Plugins/_luascript.json";
const std::string kMap = "Packages/com.zerk.l.map/RunTime/";
const std::string kUi = "Packages/com.vrask.ui/RunTime/";

class LuaPackageLoaderTest : public tools::TestProject {
 protected:
  LuaPackageLoaderTest() {
    Write(
        "Packages/manifest.json",
        R"({"dependencies": {"com.zerk.l.map": "2", "org.other": "1", "com.vrask.ui": "file:ui"}})");
    Write(kList, R"({"luascr": ["old"], "list": ["kept"]})");
    Write(kMap + "common/Lua/deep/map.txt", "common");
    Write(kMap + "common/Lua/x.txt", "");
    Write(kMap + "common/Prefabs/map.prefab", "template");
    // Blanks, folder and extension are expected to fall away: the first entry becomes "map". "old"
    // is in the project's list already and "map" comes twice, so this file adds one name.
    Write(kMap + "common/add_to_luaScript.txt", " scripts/map.txt \r\nold.txt\nmap.txt\n");
    Write(kMap + "Tessor/Lua/deep/map.txt", "edition");
    Write(kMap + "Tessor/add_to_luaScript.txt", "extra.txt");
    Write(kUi + "common/Lua/x.txt", "");
    // This package has no Tessor/Lua folder, and the tests expect its entry to stay out of the
    // list.
    Write(kUi + "Tessor/add_to_luaScript.txt", "without_folder.txt");
  }
};

TEST_F(LuaPackageLoaderTest, ImportCopiesAndListsInOrder) {
  LuaPackageLoader::InitLuaPackage();
  // Both editions hold deep/map.txt, so "edition" shows that Tessor is copied over common.
  EXPECT_EQ(Read("Assets/Lua/deep/map.txt"), "edition");
  EXPECT_EQ(Read("Assets/UI/Prefabs/map.prefab"), "template");
  EXPECT_EQ(WriteJson(ParseJson(Read(kList))),
            R"({"luascr":["old","map","extra"],"list":["kept"]})");
  EXPECT_THAT(log.Take(),
              ElementsAre("Warning: 初始化Lua包：packageName: com.zerk.l.map, version: 2",
                          "Warning: 找不到文件: " + kUi + "common/add_to_luaScript.txt",
                          "Warning: 在包中找不到文件夹：" + kUi + "common/Prefabs",
                          "Warning: 初始化Lua包：packageName: com.vrask.ui, version: file:ui"));
}

TEST_F(LuaPackageLoaderTest, LaterSourcesReplaceEarlierOnes) {
  Write(kUi + "common/Lua/y.txt", "");
  Write("Assets/Lua/high/y.txt", "");
  // Files are matched by name alone: x.txt is in both packages and the later one wins, y.txt in
  // Assets/Lua beats the package's, z.txt has no match and stays, and map.txt is added unasked.
  EXPECT_THAT(LuaPackageLoader::LuaFileReplace({"a/x.txt", "a/y.txt", "a/z.txt"}),
              testing::UnorderedElementsAre("a/z.txt", kMap + "Tessor/Lua/deep/map.txt",
                                            kUi + "common/Lua/x.txt",
                                            (root / "Assets/Lua/high/y.txt").string()));
  LuaPackageLoader::LuaConfig config{{"old", false}};
  LuaPackageLoader::LuaScriptReplace(config);
  EXPECT_TRUE(
      (config == LuaPackageLoader::LuaConfig{{"old", true}, {"map", true}, {"extra", true}}));
}

TEST_F(LuaPackageLoaderTest, DamagedProjectIsReportedAndLeftAlone) {
  Write(kList, "{}");
  // A file where the copy needs a folder makes the copying fail, and "{}" then gives the second
  // error.
  Write("Assets/Lua/deep", "a file in the folder's place");
  LuaPackageLoader::CopyLuaPackageLua("com.zerk.l.map");
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: 复制文件时出错: "),
                                      "Error: JSON 内容无效或未找到 'luascr'"));
  EXPECT_EQ(Read(kList), "{}");

  Write("Packages/manifest.json", R"({"dependencies": {"com.vrask.ui/../../x": "1"}})");
  EXPECT_TRUE(LuaPackageLoader::GetLuaPackagesList()->empty());
  EXPECT_THROW(LuaPackageLoader::CopyLuaPackagePrefab(".."), Error);
  log.Take();

  // A list in place of the dependencies' object gives no packages, so the paths come back
  // unchanged and in their order.
  Write("Packages/manifest.json", R"({"dependencies": []})");
  EXPECT_EQ(LuaPackageLoader::LuaFileReplace({"b", "a"}), (Texts{"b", "a"}));
  EXPECT_THAT(log.Take(), ElementsAre("Error: manifest.json 内容无效。",
                                      "Error: 无法找到或解析 manifest.json。"));
}

}  // namespace
}  // namespace global
