// Whatever scripts do with the client's classes is an error of theirs, not the end of the process.
//
// To search further than this test does, or to look at one class:
//   ANY_CALL_CLASS=Druv.Base.Config ANY_CALL_SEED=7 ANY_CALL_FRAMES=100 ./test AnyCall
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/logging/log_debug.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_confinement.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/test_any_call.h"
#include "engine/object/hotfix_slot.h"
#include "engine/object/object_table.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

using scenix::AnyCaller;
using scenix::Class;

constexpr int kShares = 8;  // of the classes; each has a process
constexpr int kCallsInFrame = 15;
constexpr int kCannotConfine = 77;

constexpr const char* kConfig = R"({"CHANNEL_ID": 1, "CHANNEL_TAG": "test",
    "RESOURCE_PASS_PHRASE": "test", "UTILITY_PASS_PHRASE": "test"})";

constexpr std::string_view kLeftOut[] = {
    "scenix.FrameLoop.Quit",
    "CaptureImage.CaptureScreenshotMgr.CaptureScreenshot",  // each holds a frame up for its file
};

std::vector<const Class*> AllClasses() {
  std::vector<const Class*> classes = Class::All();
  std::ranges::sort(classes, {}, &Class::GetFullName);
  return classes;
}

std::vector<const Class*> ClassesOf(int share) {
  std::vector<const Class*> classes = AllClasses();
  const char* only = std::getenv("ANY_CALL_CLASS");
  std::erase_if(classes, [&](const Class* type) {
    if (only != nullptr) return share != 0 || type->GetFullName() != only;
    return static_cast<int>(std::hash<std::string>()(type->GetFullName()) % kShares) != share;
  });
  return classes;
}

// Makes an object while all methods of its class fail, and lets it end so.
constexpr const char* kEndWithoutMethods = R"(
  local class, methods = ...
  local function Replace(with)
    for _, method in ipairs(methods) do pcall(hotfix, class, method, with) end
  end
  Replace(function() error "not today" end)
  local holder = CS.scenix.SceneObject.Create "holder"
  if not pcall(holder.AddComponent, holder, class) then
    for _, argument in ipairs{false, true, 1, "a"} do pcall(class, argument) end
  end
  pcall(CS.scenix.Object.DestroyImmediate, holder)
  collectgarbage()
  Replace(nil))";

class AbusedGame : ScriptGame {
 public:
  AbusedGame()
      : ScriptGame({{"bundles/luascript/init.lua", "function Update() end"},
                    {"resources/game_config.json", kConfig},
                    {"resources/distrib_channels.json", "{}"},
                    {"bundles/story.txt", "once"},
                    {"bundles/hero.template.json", R"({"name": "hero"})"}}) {
    Start();
  }

  // Gives how many calls raised no error.
  int Abuse(const std::vector<const Class*>& classes) {
    AnyCaller caller(*LuaEnvironment::LuaEnv(), AllClasses(), kLeftOut);
    int good = 0;
    for (const Class* type : classes) {
      std::fprintf(stderr, "%s\n", type->GetFullName().c_str());
      alarm(AnyCaller::Setting("ANY_CALL_SECONDS", 120));  // for a call that never ends
      if (!type->IsOfEngine()) EndWithoutMethods(*type);
      const int32_t firstId = scenix::SceneObject::Create("first")->GetInstanceId();
      caller.Begin(*type, AnyCaller::Setting("ANY_CALL_SEED", 1));
      for (int frame = AnyCaller::Setting("ANY_CALL_FRAMES", 4); frame > 0; --frame) {
        good += caller.Use(kCallsInFrame);
        scenix::FrameLoop::Step(0.05);
      }
      for (scenix::Object* object : scenix::ObjectTable::Living()) {
        if (object->GetInstanceId() >= firstId) scenix::Destroy(object);
      }
    }
    return good;
  }

 private:
  static void EndWithoutMethods(const Class& type) {
    std::vector<std::string> methods;
    for (const std::string_view name : scenix::HotfixSlot::GetNames(type))
      methods.emplace_back(name);
    Druv::Script::LuaEnvironment::LuaEnv()->Load(kEndWithoutMethods).Call(type, methods);
  }

  void TestBody() override {}
};

[[noreturn]] void RunChild(const scenix::TestFolder& folder, int share) {
  if (!scenix::ConfineProcess(folder.Path())) std::exit(kCannotConfine);
  std::signal(SIGALRM, [](int) { std::abort(); });
  const std::vector<const Class*> classes = ClassesOf(share);
  {
    const scenix::LogRecorder log;
    std::fprintf(stderr, "%d calls went well\n", AbusedGame().Abuse(classes));
    Base::LogDebug::Instance()->Destroy();
  }
  std::exit(0);
}

class AnyCall : public testing::TestWithParam<int> {
 protected:
  // The child begins this test anew, and has all its folders inside of ours. It isn't checked for
  // leaks, because its script makes shared objects hold each other.
  AnyCall() {
    setenv("TEST_TMPDIR", folder.Path().c_str(), 1);
    setenv("LSAN_OPTIONS", "detect_leaks=0", 1);
  }
  ~AnyCall() override {
    setenv("TEST_TMPDIR", folder.Path().parent_path().c_str(), 1);
    unsetenv("LSAN_OPTIONS");
  }

  const scenix::TestFolder folder;
};

TEST_P(AnyCall, LeavesTheProcessStanding) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  bool isConfined = true;
  const auto endsWell = [&](int status) {
    isConfined = !testing::ExitedWithCode(kCannotConfine)(status);
    return status == 0 || !isConfined;
  };
  EXPECT_EXIT(RunChild(folder, GetParam()), endsWell, "");
  if (!isConfined) GTEST_SKIP() << "this needs network namespaces and Landlock";
}

INSTANTIATE_TEST_SUITE_P(Share, AnyCall, testing::Range(0, kShares));

}  // namespace
}  // namespace Druv::Script
