/*
 * Checks Utility mainly from the scripts' side: a Lua expression goes through Eval, and the text
 * of its results, joined by "|" with lists in braces, is compared with the expected one. The Java
 * side answers from the JSON given to Java(). Run sets globals and callbacks that later
 * expressions use, so the order within a test matters. Reading the log or the recorded Java calls
 * empties them, so each check sees what came since the last.
 */
#include "platform/utility/utility.h"

#include "core/config/game_config.h"
#include "engine/base/file.h"
#include "engine/web/web_request.h"
#include "platform/test_phone.h"

namespace Druv::Script {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::StartsWith;

struct ScriptUtility : Phone {
  struct Case {
    std::string expression;
    std::string result;  // "error" for any
  };
  static void Expect(const std::vector<Case>& cases) {
    for (const auto& [expression, result] : cases) {
      const std::string found = Eval(expression);
      // An error's message follows the word "error", so only those five characters count for such
      // a case. All other results must match in full.
      EXPECT_EQ(result == "error" ? found.substr(0, result.size()) : found, result) << expression;
    }
  }
};

TEST_F(ScriptUtility, HashesAsThePublishedVectorsSay) {
  // In the GetSHA256Upper case `:sub` cuts the digest, since Lua makes the call first. For the
  // HMAC, nil for both arguments gives nil, but data with a nil secret is an error.
  Expect({
      {"U.BKDRHash '', U.BKDRHash 'a', U.BKDRHash 'abc', U.BKDRHash '😀'", "0|97|7355|5572"},
      {"U.Md5 'abc'", "900150983cd24fb0d6963f7d28e17f72"},
      {"U.SHA1 'abc'", "A9993E364706816ABA3E25717850C26C9CD0D89D"},
      {"U.SHA1('abc', 'utf-16')", "9F04F41A848514162050E3D68C1A7ABB441DC2B5"},
      {"U.GetSHA256 'abc'", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
      {"U.GetSHA256Upper '':sub(1, 8)", "E3B0C442"},
      {"U.GetHmacSHA256Code('what do ya want for nothing?', 'Jefe')",
       "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"},
      {"U.GetHmacSHA256Code(nil, nil)", "nil"},
      {"U.GetHmacSHA256Code('a', nil)", "error"},
      {"U.GetSHA256(nil)", "error"},
  });
  EXPECT_THAT(Eval("U.SHA1(nil)"), HasSubstr("SHA1加密出错："));
  // Every call of note is one line heard, so the three numbers after seed 1 stand together. They
  // can be exact because the seed fixes the series.
  Run("U.SetSeed(1) note(U.GenerateNum(), U.GenerateNum(), U.GenerateNum()) U.SetSeed(0) "
      "note(U.GenerateNum())");
  EXPECT_THAT(Heard(0), ElementsAre("41|18467|6334", "38"));
  EXPECT_THAT(Utility::NewGUID(),
              MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
  EXPECT_NE(Utility::NewGUID(), Utility::NewGUID());
}

TEST_F(ScriptUtility, EncryptsUnderTheConfiguredPhrase) {
  Run("iv = '0123456789abcdef'");
  // The text of six bytes is padded to one block of 16, which is 24 characters in Base64. An empty
  // text is padded to a full block as well, hence its 24. "AAAA" decodes to three bytes, no whole
  // block, so it fails.
  Expect({
      {"U.Encryptor('héllo', iv)", "W5hMbHEOlebtPooWCnbEzg=="},  // as the openssl tool makes it
      {"U.Decryptor('W5hMbHEOlebtPooWCnbEzg==', iv)", "héllo"},
      {"#U.Encryptor('', iv), U.Decryptor(U.Encryptor('', iv), iv)", "24|"},
      {"U.Encryptor('a', 'short')", "error"},
      {"U.Decryptor('not base64!', iv)", "error"},
      {"U.Decryptor('AAAA', iv)", "error"},
  });
}

TEST_F(ScriptUtility, WorksOnTextsByCharacters) {
  // LimitString(4, 'a😀') has five bytes to cut and would split the emoji, so only "a" is left.
  // ChangeString with 2 swaps the first character with the last and the third with the fourth,
  // which makes "fbdcea" of "abcdef".
  Expect({
      {"U.VersionIsHigher('1.10', '1.9'), U.VersionIsHigher('1.2.0', '1.2')", "true|true"},
      {"U.VersionIsHigher('1.2', '1.2.0'), U.VersionIsHigher('1..2', '1.2')", "false|false"},
      {"U.VersionIsHigher('2.x', '1.0')", "true"},
      {"U.VersionIsHigher('1.x', '1.0')", "error"},
      {"U.LimitString(4, '汉字'), U.LimitString(6, '汉字'), U.LimitString(4, 'a😀'), "
       "U.LimitString(-1, 'a')",
       "汉|汉字|a|"},
      {"U.GetCharInString('x汉z', 3), U.GetCharInString('xyz', 4)", "z|nil"},
      {"U.GetSubString('xyz', 2, 2), U.GetSubString('xyz', 2, 3), U.GetSubString('xyz', 4, 0)",
       "yz|nil|"},
      {"U.GetCharInString('xyz', 0)", "error"},
      {"U.GetCharArray 'a汉', #U.GetCharArray '😀', U.GetStringByteLen '汉'", "{a|汉}|2|3"},
      {"U.GetRichTextElements 'a<b>c</b>'", "{a|<b>|c|</b>}"},
      {"U.GetRichTextElements '<><<i>><x'", "{<|>|<<i>|>|<|x}"},
      {"U.ChangeString('abcdef', 1), U.ChangeString('abcdef', 2), U.ChangeString(nil, 1)",
       "fedcba|fbdcea|nil"},
      {"U.ChangeString('ab', 0)", "error"},
      {"U.HexToColor 'FF0000'", "error"},
      {"U.HexToColor 'FF00zz80'", "error"},
      {"U.IntToBiteArray(5)[0], U.IntToBiteArray(5)[1], U.IntToBiteArray(5)[2]", "1|0|1"},
      {"U.IntToBiteArray(-1)[30], U.IntToBiteArray(-1)[31], U.IntToBiteArray(2^40)[31]", "1|0|1"},
      {"#U.CreateInstance(CS.scenix.SceneObject, 3), U.IsObjNull(nil), U.IsObjNull(0)",
       "3|true|false"},
      {"U.CreateInstance(CS.scenix.SceneObject, 2)[2], U.CreateInstance(CS.scenix.Color, 2)[2]",
       "nil|(0, 0, 0, 0)"},
      {"U.CreateInstance(CS.scenix.Rect, 2)[2].width, U.CreateInstance(CS.scenix.Vector3, 1)[1].z",
       "0|0"},
      {"U.CreateInstance(CS.Druv.Base.SOCKET_ERROR, 2)[2]", "0"},
      {"U.GetArrayIndex({}, 0), U.GetArrayIndex(nil, 0)", "nil|nil"},
  });
  // One line for two calls: the empty list merely has no index 0 and gives nil silently, while the
  // nil list is logged.
  EXPECT_THAT(log.Take(), ElementsAre("Error: GetArrayIndex array can not be empty!"));
  EXPECT_EQ(Utility::HexToColor("FF000080"), (scenix::Color{1, 0, 0, 128 / 255.0f}));
  EXPECT_EQ(static_cast<int64_t>(Utility::GetNowMiliseconds() / 1000), scenix::Time::UnixSeconds());
}

TEST_F(ScriptUtility, ReadsWritesAndListsFiles) {
  // `names` cuts the root off every path in place, so the expected lists don't depend on where the
  // data lies.
  Run(R"(root = U.GetPersistentDataPath() .. '/f/'
         for _, name in ipairs {'a.txt', 'b[1].txt', 'c.txt2', 'plain', 'sub/d.txt'} do
           assert(U.WriteTextFile(root .. name, 'é'))
         end
         function names(files)
           for i, file in ipairs(files) do files[i] = file:sub(#root + 1) end
           return files
         end)");
  // A search looks in the folder before the last slash, so root .. 'any' searches root, and the 1
  // takes in subfolders. Brackets in a pattern are plain characters, and "*.*" also finds "plain",
  // which has no dot, hence 4. A missing folder is an empty list for a search but an error for the
  // plain listing.
  Expect({
      {"U.ReadTextFile(root .. 'a.txt'), #U.ReadAllBytes(root .. 'a.txt')", "é|2"},
      {"U.ReadTextFile(root .. 'no'), U.ReadAllBytes(root .. 'no'), U.FileIsExist(root), "
       "U.FileIsExist(nil)",
       "|nil|false|false"},
      {"U.WriteTextFile(nil, 'x'), U.WriteTextFile(root .. 'a.txt/below', 'x')", "false|false"},
      {"names(U.GetFiles(root))", "{a.txt|b[1].txt|c.txt2|plain}"},
      {"names(U.GetFiles(root .. 'any', '*.txt', 1))", "{a.txt|b[1].txt|sub/d.txt}"},
      {"names(U.GetFiles(root, 'b[?].*', 0)), #U.GetFiles(root, '*.*', 0)", "{b[1].txt}|4"},
      {"U.GetFiles(root .. 'no/', '*', 0)", "{}"},
      {"U.GetFiles(root .. 'no')", "error"},
      {"#U.SearchFiles('/', 'resource?')", "1"},
  });
  EXPECT_THAT(log.Take(), Contains(HasSubstr("a.txt/below")));
}

TEST_F(ScriptUtility, TellsTheApiLevelAndTheRegion) {
  // The first entry names the pair type that the plain braces below take over. A level needs both
  // an Android system and digits after "API-".
  for (const auto& [system, level] : {std::pair{"Android OS 13 / API-33 (TP1A)", 33},
                                      {"Android 13", 0},
                                      {"Android API-", 0},
                                      {"Other API-33", 0}}) {
    scenix::DeviceProfile profile;
    profile.operatingSystem = system;
    scenix::Device::SetProfile(profile);
    EXPECT_EQ(Utility::getSystemVersion(), level) << system;
  }
  for (const auto& [answer, region] : {std::pair{R"("returns": "US")", 2},
                                       {R"("returns": "VN")", 3},
                                       {R"("returns": "FR")", 1},
                                       {R"("throws": "x")", 1}}) {
    Java(
        std::string(
            R"({"org.scenix.GameActivity": {"methods": {"getLocalLanguage": null, "getCountryZipCode": {)") +
        answer + "}}}}");
    EXPECT_EQ(Utility::GetRegion(), region) << answer;
  }
  // Only the throwing answer is logged; it falls back to region 1, which "FR" gets without a log
  // line.
  EXPECT_THAT(log.Take(),
              ElementsAre("Error: Java call failed: Druv.Script.Utility.GetRegion() error: x"));
  Expect({{"U.GetSystemLanguage_Android(), U.IsSystemLanguage(CS.scenix.SystemLanguage.English)",
           "en|true"}});
}

TEST_F(ScriptUtility, LooksHostsUpAndPreparesRequests) {
  // ChangeString swaps the same pairs when applied again, so scrambling here with 2 lets
  // GetAreaScope restore the host. Its address stands in the second list, which is number 1 as
  // lists count from 0.
  Base::GameConfig::SetCfg(R"({"AREA_PROBE_HOST": ")" +
                           *Utility::ChangeString("https://127.0.0.2", 2) +
                           R"(", "AREA_ADDRESSES": [["127.0.0.1"], ["127.0.0.3", "127.0.0.2"]]})");
  Expect({{"U.GetAreaScope(), U.GetHostAddresses '127.0.0.1', U.GetHostAddresses 'a..b'",
           "1|127.0.0.1|"},
          {"U.getIP 'http://a..b'", "error"},
          {"U.ScenixWebRequestPost('', '{}')", "nil"}});
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Warning")));

  // Echoes the method, content type and body, so one comparison of the reply covers the whole
  // request.
  scenix::TestServer server([](const auto& request) {
    return scenix::TestServer::Answer{.body = request.method +
                                              *scenix::FindHeader(request.headers, "Content-Type") +
                                              request.body};
  });
  Run("request = CS.scenix.WebRequest.Send(U.ScenixWebRequestPost('" + server.Url("/") +
      "', '[1]'))");
  ASSERT_TRUE(game.RunUntil([] { return Eval("request.isDone") == "true"; }));
  EXPECT_EQ(Eval("request:GetText()"), "POSTapplication/json;charset=utf-8[1]");
}

TEST_F(ScriptUtility, AsksAndroid) {
  Run("U.CopyTextToClipboard 'code' U():OpenFacebook('app:', 'web:')");
  Expect({{"U.GetTextFromClipboard(), U.GetAppIntProperty('k', 4), U.GetAppProperty('k', 1.5)",
           "code|4|1.5"},
          {"U.GetApplicationIntProperty('k', 4, 'metaData', 128)", "2|4"},
          {"U.GetApplicationIntProperty('k', 4, 'unknown', 128)", "error"}});
  EXPECT_THAT(log.Take(), ElementsAre("Error: 不支持获取此数据类型"));

  Java(R"json({
    "java.util.List": {"methods": {"size()": {"returns": 1},
      "get": {"returns": {"new": "android.content.pm.PackageInfo", "fields": {"packageName": "com.facebook.katana"}}}}},
    "android.content.pm.ApplicationInfo": {"fields": {"metaData": {"new": "Bundle"}}},
    "Bundle": {"methods": {"getDouble(String,double)": {"returns": 2.5}}}})json");
  Run("U():OpenFacebook('app:', 'web:')");
  // Only the last two count: the first OpenFacebook found no package and opened the web address,
  // the second found it in the list and opened the app's.
  const Lines opened = scenix::Device::GetOpenedUrls();
  EXPECT_THAT(Lines(opened.end() - 2, opened.end()), ElementsAre("web:", "app:"));
  Expect({{"U.GetApplicationProperty('k', 1.5, 'metaData', 128)", "0|2.5"}});
  // Drops the calls recorded so far, or the exact list below would not match.
  Calls();
  Run("U.CallScenixFunc('toastMessage', 'hi') U.CallSDKFunc_void('unknown', 1)");
  EXPECT_THAT(Calls(), ElementsAre("toastMessage(String hi)", "unknown(long 1)"));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("Druv.Script.Utility.CallSDKFunc_void() error: ")));
}

TEST_F(ScriptUtility, QuitsByItselfOnlyWhenTheActivityDoesNot) {
  // The activity that quits by itself comes first, while the quitting flag is still clear. The
  // empty set of answers then takes its QuitGame away, and the frame loop has to quit.
  Java(R"({"org.scenix.GameActivity": {"methods": {"QuitGame": {}}}})");
  Utility::QuitGame();
  EXPECT_FALSE(scenix::FrameLoop::IsQuitting());
  Java("{}");
  Utility::QuitGame();
  EXPECT_TRUE(scenix::FrameLoop::IsQuitting());
}

TEST_F(ScriptUtility, NamesSamplesByNumber) {
  // The number index + 1 was never given out and is heard as "Unknown". The third BeginSample
  // comes after the callback is cleared, so just two names are heard.
  Run(R"(U.OnBeginSample = note
         local index = U.AppendProfilerString 'draw'
         U.BeginSample(index) U.BeginSample(index + 1) U.EndSample()
         U.OnBeginSample = nil U.BeginSample(index) U.OpenGameId = 'run')");
  EXPECT_THAT(Heard(0), ElementsAre("draw", "Unknown"));
  EXPECT_THAT(Eval("U.BeginSample(-1)"), StartsWith("error"));
  EXPECT_THAT(Utility::GetGameStackInfo(),
              MatchesRegex("openGameId=run;time=[0-9.E-]+;\nLuaStack=.*;\nblockingTime=0"));
}

}  // namespace
}  // namespace Druv::Script
