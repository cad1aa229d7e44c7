/*
 * Tests the bundle list from the outside: the defaults for short entries, saving and reading back,
 * input that can't be read, the choice of bundles by marks, and use from Lua. Most lists are made
 * from JSON through the helper Read. The tests of marks also change stored preferences and Config,
 * which outlive a list, so they share a fixture that clears both.
 */
#include "assets/versions/hash_check.h"

#include <memory>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "core/config/config.h"
#include "engine/base/log_recorder.h"
#include "engine/device/preferences.h"
#include "engine/lua/lua_env.h"

namespace Druv::Base {
namespace {

using scenix::Preferences;
using testing::ElementsAre;
using List = scenix::SharedRef<hashCheck>;

// Without keys the list is still filtered if its JSON has key2mark; the lists read that way here
// have none, or null.
List Read(const std::string& json, const std::string& key = "", const std::string& channel = "") {
  return hashCheck::Parse(json, key, channel);
}

TEST(FileList, AnswersDefaultsForWhatAnEntryLacks) {
  // "odd" has texts that are there but useless: they come back as they are, or as 0 where a number
  // is wanted. The two large numbers don't fit int32_t.
  const List list = Read(R"({"list": {"full": ["12", "abc", "345", "4294967295", "4294967294"],
                                      "three": ["12", "abc", "345"], "odd": ["", "", "x", "1x", ""],
                                      "none": [], "long": ["1", "2", "3", "4", "5", "6", "7"]}})");
  ASSERT_TRUE(list);
  const struct {
    const char* name;
    const char* version;
    const char* hash;
    int32_t size;
    int64_t checkSum;
    const char* checkSumText;
    int64_t engineCrc;
  } cases[] = {
      {"full", "12", "abc", 345, 4294967295, "4294967295", 4294967294},
      {"three", "12", "abc", 345, 0, "0", 0},
      {"odd", "", "", 0, 0, "1x", 0},
      {"none", "current", "", 0, 0, "0", 0},
      {"long", "1", "2", 3, 4, "4", 5},
      {"absent", "current", "", 0, 0, "0", 0},
      {"", "current", "", 0, 0, "0", 0},
  };
  for (const auto& want : cases) {
    SCOPED_TRACE(want.name);
    EXPECT_EQ(list->GetVer(want.name), want.version);
    EXPECT_EQ(list->GetHash(want.name), want.hash);
    EXPECT_EQ(list->GetSize(want.name), want.size);
    EXPECT_EQ(list->GetCheckSum(want.name), want.checkSum);
    EXPECT_EQ(list->GetCheckSumStr(want.name), want.checkSumText);
    EXPECT_EQ(list->GetScenixCrc(want.name), want.engineCrc);
  }
}

TEST(FileList, KeepsItsOrderAndForeignPartsThroughSaving) {
  // Written exactly as ToJson writes it, without spaces and with the fields in its order, so that
  // the texts can be compared directly.
  const std::string json =
      R"({"isDirty":true,"list":{"z":["1"],"a":["2","\"é"],"m":[]},"key2mark":null,)"
      R"("mark2list":{"k":["z"]},"langkey2mark":null,"langmark2list":null,)"
      R"("collection2mark":{"b":1,"a":[true,null]},"acc":["x"]})";
  const List list = Read(json);
  EXPECT_EQ(list->ToJson(), json);
  EXPECT_EQ(Read(list->ToIndentedJson())->ToJson(), json);
  const scenix::Bytes bytes = list->ToBytes();
  EXPECT_EQ(hashCheck::ParseBytes(bytes, 0, static_cast<int32_t>(bytes.size()))->ToJson(), json);

  // The JSON had set the flag. It is cleared first so that the refused changes below can be seen
  // to leave it alone.
  list->SetDirty(false);
  EXPECT_FALSE(list->Update("", hashCheck::Entry()));
  EXPECT_FALSE(list->Update("q", std::nullopt));
  EXPECT_FALSE(list->Remove(""));
  EXPECT_FALSE(list->IsDirty());
  EXPECT_TRUE(list->Remove("not there"));
  EXPECT_TRUE(list->IsDirty());
  EXPECT_TRUE(list->Remove("a"));
  // Entry(1, "3") is a vector of one text "3", not of two elements. Updating "z" keeps its place,
  // while "a" was removed before and so comes back at the end, behind "m".
  EXPECT_TRUE(list->Update("z", hashCheck::Entry(1, "3")));
  EXPECT_TRUE(list->Update("a", hashCheck::Entry(1, "4")));
  EXPECT_THAT(list->GetListKeys(), ElementsAre("z", "m", "a"));
  EXPECT_EQ(list->GetVer("z") + list->GetVer("a"), "34");
  EXPECT_TRUE(list->CheckSame("a", hashCheck::Entry(1, "4")));
  // Two texts "4" against one: the length counts as well.
  EXPECT_FALSE(list->CheckSame("a", hashCheck::Entry(2, "4")));
}

TEST(FileList, WhatCantBeReadIsNoList) {
  const scenix::LogRecorder log;
  // The empty text is turned down before parsing; the others fail in the parser or on a value of
  // the wrong type.
  for (const char* text : {"", "{", "[]", R"({"list": 5})", R"({"list": {"a": "b"}})"}) {
    EXPECT_FALSE(Read(text)) << text;
  }
  // The start index 3 lies beyond the two bytes.
  EXPECT_FALSE(hashCheck::ParseBytes({'{', '}'}, 3, 1));
}

class Marks : public testing::Test {
 protected:
  // A forced key left in the preferences would change the choice in later tests.
  void TearDown() override {
    Preferences::DeleteAll();
    Config::HookResKey.clear();
    Config::HookChResKey.clear();
  }
  const scenix::LogRecorder log_;
};

TEST_F(Marks, ChooseTheBundlesOfTheKeys) {
  // "ab" belongs to m1 and m2, so it goes as soon as one of them isn't chosen. "free" hangs on a
  // mark that no key names and stays in each case.
  constexpr char kJson[] =
      R"({"key2mark": {"k1": ["m1"], "long2": ["m2"], "ch": ["m3"], "empty": []},
          "mark2list": {"m1": ["a", "ab"], "m2": ["b", "ab"], "m3": ["c"], "other": ["free"]},
          "list": {"a": [], "b": [], "ab": [], "c": [], "free": []}})";
  const struct {
    const char* key;
    const char* channel;
    const char* forced;  // a preference that is set to 1
    std::vector<std::string> kept;
  } cases[] = {
      {"k1", "", "", {"a", "free"}},
      {"k1", "ch", "", {"a", "c", "free"}},
      {"unknown", "", "", {"free"}},
      {"m2", "", "", {"b", "free"}},  // a key that the list doesn't know is a mark
      {"", "", "", {"free"}},
      {"k1", "", "mgame_long2", {"b", "free"}},
      {"k1", "", "ch_res_ch", {"a", "c", "free"}},
      {"k1", "", "ch_res_long2", {"a", "free"}},  // too long for a channel's key
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(std::string(one.key) + "|" + one.channel + "|" + one.forced);
    // Keeps the forced key of one case out of the next.
    Preferences::DeleteAll();
    Preferences::SetInt(one.forced, 1);
    EXPECT_EQ(Read(kJson, one.key, one.channel)->GetListKeys(), one.kept);
  }
  // The hooks keep the last forced keys: the cases that force nothing, and the one whose key
  // doesn't fit, don't reset them.
  EXPECT_EQ(Config::HookResKey, "long2");
  EXPECT_EQ(Config::HookChResKey, "ch");
  // Without key2mark nothing is filtered, whatever the key.
  EXPECT_EQ(Read(R"({"mark2list": {"m": ["a"]}, "list": {"a": []}})", "x")->Count(), 1u);
}

TEST(FileList, ScriptsReadAndChangeIt) {
  scenix::LuaEnv env;
  // Lua counts from 1, so a[1] is the version and a[2] the hash. The write to list.list.a[2] shows
  // up in list.a, which proves that scripts work on the entry itself and not on a copy.
  const auto answer = env.Run(R"(
    local hashCheck = CS.Druv.Base.hashCheck
    local list = hashCheck.Parse('{"list": {"a": ["7", "h", "10", "99"], "b": []}}', "", "")
    assert(list:Item("a") == "h" and list:GetSize("a") == 10 and list:GetCheckSum("a") == 99)
    assert(not list.isDirty and list.key2mark == nil and list.list.a[1] == "7")
    assert(list:Update("c", {"8", "i"}) and list.isDirty and list:GetVer("c") == "8")
    assert(list:GetListKeyContent("c")[2] == "i" and #list:GetListKeys() == 3)
    assert(list.a == "h" and list["no/such"] == "" and #list.list == 3 and next(list.list) == "a")
    list.list.a[2], list.list.d = "j", {"9"}
    assert(list.a == "j" and list:GetVer("d") == "9" and list.list:Remove "d" and hashCheck().list == nil)
    list.pathFunc = function(name) return "/" .. name end
    local bytes = list:ToBytes()
    assert(#hashCheck.Parse(bytes, 0, #bytes):GetListKeys() == 3)
    assert(hashCheck.ChooseMark(list, "x", "y") == list)
    return list.pathFunc("a")
  )");
  ASSERT_EQ(answer.size(), 1u);
  EXPECT_EQ(answer[0], scenix::Value("/a"));
}

}  // namespace
}  // namespace Druv::Base
