#include "luahost/datacenter/game_scheme_mgr.h"

#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/test_game.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"
#include "luahost/datacenter/test_data_set.h"
#include "luahost/lua_environment.h"

namespace Druv::Script {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

std::string Description(const std::string& file) {
  return "<set><FileInfo><file STR_ENCODING='1' BIN_FILE_NAME='" + file +
         "' STRCUT_NAME='Item'/></FileInfo><StructDefine><Item><field NAME='name' "
         "FIELD_TYPE='string'/></Item></StructDefine></set>";
}

constexpr char kPrices[] = R"({
  "swords": {"fields": {"name": "string", "price": "double", "level": "uint8"},
             "records": [["剑", 0.1, 255], ["<&'>", -2, 0]]},
  "int32": {"fields": {"id": "int64"}, "records": [[-9007199254740992]]}
})";

class GameSchemeMgrTest : public testing::Test {
 protected:
  explicit GameSchemeMgrTest(const std::string& description = Description("items"))
      : game_(
            {{"bundles/gamescp/GameScheme.dsr.bytes", basetools::Scramble(description, 0xFEDCBA98)},
             {"bundles/gamescp/items.bytes", Items("剑")},
             {"bundles/gamescp/bundle.json", "{}"},
             {"bundles/lang_zh/Lang.dsr.bytes", Description("texts")},
             {"bundles/lang_zh/texts.bytes", Items("你好")},
             {"bundles/lang_zh/bundle.json", "{}"},
             {"bundles/lang_en/Lang.dsr.bytes", Description("texts")},
             {"bundles/lang_en/texts.bytes", Items("hello")},
             {"bundles/lang_en/bundle.json", "{}"},
             {"bundles/prices/Prices.tables.json", kPrices},
             {"bundles/prices/bundle.json", "{}"},
             {"resources/game_config.json", R"({"DATA_SET_KEY": 4275878552})"}}) {}
  ~GameSchemeMgrTest() override {
    game_.Stop();
    GameSchemeMgr::pToolsLib = nullptr;
    LuaEnvironment::Reset();
  }
  void SetUp() override {
    ASSERT_TRUE(game_.Start());
    scenix::SceneObject::Create("tables")->AddComponent<GameSchemeMgr>();
    ASSERT_TRUE(Base::TestGame::RunUntil([] { return bool(GameSchemeMgr::Instance); }));
    Run("manager, calls = CS.Druv.Script.GameSchemeMgr.Instance, 0");
  }

  static std::string Items(std::string_view name) {
    return basetools::DataFileWriter().Records(4).Text(name).Build();
  }
  static void Run(std::string_view script) { LuaEnvironment::LuaEnv()->Run(script); }
  static std::string Text(std::string_view script) {
    return LuaEnvironment::LuaEnv()->Load(script).Call<std::string>();
  }
  static bool WaitForCalls(int count) {
    const auto globals = LuaEnvironment::LuaEnv()->GetGlobals();
    return Base::TestGame::RunUntil([&] { return globals.Get<int>("calls") == count; });
  }

  Base::TestGame game_;
};

TEST_F(GameSchemeMgrTest, ScriptsExportTheirTables) {
  Run("manager:Init(function() calls = calls + 1 end)");
  Run("manager:Init(function() error('the second call does nothing') end)");
  ASSERT_TRUE(WaitForCalls(1));
  EXPECT_EQ(Text("local t = {} return tostring(ExportGameSchemeToLua(0, t)) .. t[0][2][1].name"),
            "true剑");

  scenix::LogRecorder log;
  EXPECT_EQ(Text("return tostring(ExportGameSchemeToLua(0, 'no table'))"), "false");
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_EQ(Text("return tostring(ExportGameSchemeToLua(1, {}))"), "false");
  EXPECT_THAT(log.Take(), Contains(HasSubstr("导出GameScheme失败 指定的数据文件不存在, id = 1")));
}

TEST_F(GameSchemeMgrTest, TablesThatPeopleWroteArrive) {
  Run("manager:InitLangScheme('prices', 'Prices.dsr', function() calls = 1 end)");
  ASSERT_TRUE(WaitForCalls(1));
  Run("t = {} assert(ExportGameSchemeToLua_Lang(-1, t))");
  EXPECT_EQ(Text("local a, b = unpack(t[0][2]) "
                 "return a.name .. a.price .. ' ' .. a.level .. b.name .. b.price .. b.level"),
            "剑0.1 255<&'>-20");
  EXPECT_EQ(Text("return t[0].iRecordLen .. ' ' .. #t[0][2] .. ' ' .. t[1][2][1].id"),
            "13 2 -9.007199254741e+15");
}

// Both loads are under way at the same time, and each opens its own files.
TEST_F(GameSchemeMgrTest, LanguagesChange) {
  Run(R"(
    texts = {}
    local function take(language)
      return function()
        local t = {}
        ExportGameSchemeToLua_Lang(-1, t)
        texts[language], calls = t[0][2][1].name, calls + 1
      end
    end
    manager:InitLangScheme('lang_zh', 'Lang.dsr', take 'zh')
    manager:InitLangScheme('lang_en', 'Lang.dsr', take 'en'))");
  ASSERT_TRUE(WaitForCalls(2));
  EXPECT_EQ(Text("return texts.zh .. texts.en"), "你好hello");

  scenix::LogRecorder log;
  const auto waitForLine = [&](const char* text) {
    return Base::TestGame::RunUntil(
        [&] { return testing::Value(log.Take(), Contains(HasSubstr(text))); });
  };
  Run("manager:InitLangScheme('lang_en', 'Other.dsr', function() calls = 99 end)");
  EXPECT_TRUE(waitForLine("打开Other.dsr 失败，"));
  Run("manager:InitLangScheme('lang_none', 'Lang.dsr', nil)");
  EXPECT_TRUE(waitForLine("打开Lang.dsr 失败，"));
  EXPECT_TRUE(WaitForCalls(2));
}

}  // namespace
}  // namespace Druv::Script
