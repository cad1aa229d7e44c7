/*
 * Runs JavaWorld against a small script of made-up classes, which the fixture puts into the
 * device's profile and takes out again. The tests call methods, read and set fields and hand over
 * proxies as the game would. Then they compare the results, the Java messages and the record of
 * calls that ScriptedJava keeps. Taking that record empties it, so a test sees just what came
 * after the last taking.
 */
#include "engine/device/java_world.h"

#include <cstdint>
#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/device/device.h"
#include "engine/device/scripted_java.h"
#include "engine/frame/dispatcher.h"
#include "engine/object/json.h"

namespace scenix {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The script shows the forms an answer can have: a plain result, one for an exact signature, a
// list of alternatives, an exception and calls to a proxy. GameActivity is also one of the
// built-in classes, and its toast is added to what is there.
class JavaWorldTest : public testing::Test {
 protected:
  JavaWorldTest() {
    DeviceProfile profile;
    profile.java = *ParseJson(R"json({
      "com.example.Sdk": {
        "fields": {"LOGIN_OK": 1, "EPOCH": {"long": 0}},
        "methods": {
          "getToken": {"returns": "abc"},
          "setUser(String,long)": {},
          "getText": [{"arguments": ["name", 3], "returns": "Ann"}, {"returns": {"argument": 1}}],
          "connect": {"throws": "no network"},
          "login": {"calls": [
            {"method": "onStart"},
            {"method": "onLogin", "arguments": [{"new": "com.example.User", "fields": {"id": 7}}]}
          ]}
        }
      },
      "com.example.User": {"methods": {"getId": {"returns": {"field": "id"}}}},
      "org.scenix.GameActivity": {"methods": {"toast(String)": {}}}
    })json")
                        .AsMap();
    Device::SetProfile(profile);
  }
  ~JavaWorldTest() override { Device::SetProfile({}); }

  // The Java message of what `call` raises.
  template <class F>
  static std::string ErrorOf(F call) {
    // Another kind of exception isn't caught here and fails the test. "nothing" stands for a call
    // that went through.
    try {
      call();
      return "nothing";
    } catch (const JavaError& error) {
      return error.what();
    }
  }

  JavaWorld& java_ = JavaWorld::Get();
};

TEST_F(JavaWorldTest, MethodsAreFoundByNameAndExactTypes) {
  const auto sdk = java_.FindClass("com.example.Sdk");
  EXPECT_EQ(sdk->Call("getToken"), Value("abc"));
  sdk->Call("setUser", "Ann", int64_t{5});
  // A plain 5 is an int, and the script has setUser for a long only, without an entry under the
  // bare name to fall back on.
  EXPECT_THAT(ErrorOf([&] { sdk->Call("setUser", "Ann", 5); }), HasSubstr("setUser(String,int)"));
  EXPECT_EQ(sdk->Call("getText", "name", 3), Value("Ann"));
  // The first alternative asks for "name" and 3, so the second one answers, with argument 1,
  // counted from 0: "none".
  EXPECT_EQ(sdk->Call("getText", "town", "none"), Value("none"));
  EXPECT_EQ(ErrorOf([&] { sdk->Call("connect"); }), "no network");
  EXPECT_THAT(ErrorOf([&] { java_.FindClass("com.example.None"); }), HasSubstr("com.example.None"));
  // Calls that failed are in the record too, while FindClass leaves no trace in it.
  EXPECT_THAT(
      ScriptedJava::Get().TakeCalls(),
      ElementsAre("com.example.Sdk.getToken()", "com.example.Sdk.setUser(String Ann, long 5)",
                  "com.example.Sdk.setUser(String Ann, int 5)",
                  "com.example.Sdk.getText(String name, int 3)",
                  "com.example.Sdk.getText(String town, String none)",
                  "com.example.Sdk.connect()"));
}

TEST_F(JavaWorldTest, FieldsKeepWhatIsSet) {
  const auto sdk = java_.FindClass("com.example.Sdk");
  EXPECT_EQ(sdk->GetField("LOGIN_OK"), Value(1));
  // The script writes this one as {"long": 0}, since a bare 0 would come out as an int.
  EXPECT_EQ(sdk->GetField("EPOCH"), Value(int64_t{0}));
  sdk->SetField("LOGIN_OK", 2);
  // Looking the class up again gives the same object, so the static field still has the new value.
  EXPECT_EQ(java_.FindClass("com.example.Sdk")->GetField("LOGIN_OK"), Value(2));
  EXPECT_THAT(ErrorOf([&] { sdk->SetField("NONE", 2); }), HasSubstr("NONE"));
}

TEST_F(JavaWorldTest, ProxiesAreCalledOnAnotherThreadInOrder) {
  std::vector<std::string> heard;
  const auto hear = [&](std::string what) {
    EXPECT_FALSE(Dispatcher::IsMainThread());
    heard.push_back(std::move(what));
    return Value();
  };
  const auto proxy = java_.MakeProxy(
      "com.example.LoginCallback",
      {{"onStart", [&](auto) { return hear("start"); }},
       {"onLogin",
        [&](std::span<const Value> arguments) {
          // The script makes this User while it answers login, with 7 in its field id, which getId
          // then reads.
          const auto user = FromValue<SharedRef<JavaObject>>(arguments[0]);
          return hear("login " + ToText(user->Call("getId")));
        }},
       {"onSwitch", [&](std::span<const Value> arguments) { return hear(ToText(arguments[0])); }}});
  java_.FindClass("com.example.Sdk")->Call("login", proxy);
  // This finds the proxy by its interface, because the login call above handed it to Java.
  ScriptedJava::Get().CallProxy("com.example.LoginCallback", "onSwitch", {"later"});
  // `heard` is filled on the Java thread without a lock, so it may be read only after this wait.
  ScriptedJava::Get().Wait();
  EXPECT_THAT(heard, ElementsAre("start", "login 7", "later"));
  EXPECT_THROW(ScriptedJava::Get().CallProxy("com.example.Other", "on"), JavaError);
}

// What the client needs of Android is there without a script, also where a script adds to it.
TEST_F(JavaWorldTest, AndroidIsThere) {
  const auto activity = java_.GetActivity();
  EXPECT_EQ(activity, java_.GetActivity());
  activity->Call("toast", "hello");
  const auto name = activity->Call("getPackageName");
  const auto manager = FromValue<SharedRef<JavaObject>>(activity->Call("getPackageManager"));
  const auto info = FromValue<SharedRef<JavaObject>>(manager->Call("getPackageInfo", name, 8));
  EXPECT_TRUE(info->GetField("splitNames").IsNone());
  const auto application = FromValue<SharedRef<JavaObject>>(info->GetField("applicationInfo"));
  EXPECT_THAT(*application->GetField("sourceDir").AsText(), testing::EndsWith(".apk"));

  // Drops the calls made so far.
  ScriptedJava::Get().TakeCalls();
  const auto scanner = java_.Construct("android.media.MediaScannerConnection", activity, nullptr);
  // A null has no Java type to match, so the script can answer this call only under the bare name
  // scanFile.
  scanner->Call("scanFile", activity, std::vector<std::string>{"/a.jpg"}, nullptr, nullptr);
  EXPECT_THAT(ScriptedJava::Get().TakeCalls().back(),
              HasSubstr("scanFile(org.scenix.GameActivity, String[] [\"/a.jpg\"], null, null)"));
}

}  // namespace
}  // namespace scenix
