#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/test_any_call.h"
#include "engine/object/register.h"

// Two classes for the test of the caller itself.
namespace Workshop {

struct Tool {
  static std::shared_ptr<Tool> Forge() { return std::make_shared<Tool>(); }
  std::string name;
  std::vector<std::shared_ptr<Tool>> parts;
  scenix::Delegate<void()> onUse;
};

struct Bench {
  void Hold(const std::shared_ptr<Tool>& tool, double place) {
    calls.push_back(scenix::Format("Hold {0} {1}", tool != nullptr, place));
  }
  void Label(const std::string& text) { calls.push_back("Label " + text); }
  static inline std::vector<std::string> calls;
};

const auto kTool = scenix::Register<Tool>()
                       .Method<&Tool::Forge>()
                       .Field<&Tool::name>()
                       .Field<&Tool::parts>()
                       .Field<&Tool::onUse>();
const auto kBench = scenix::Register<Bench>().Method<&Bench::Hold>().Method<&Bench::Label>();

}  // namespace Workshop

namespace scenix {
namespace {

TEST(AnyCaller, ItsChoicesForAClassDontShiftWhenAnotherGainsMembers) {
  const auto calls = [](int seed, const std::vector<std::string_view>& leftOut) {
    LuaEnv env;
    const Class* classes[] = {&ClassOf<Workshop::Tool>(), &ClassOf<Workshop::Bench>()};
    AnyCaller caller(env, classes, leftOut);
    caller.Begin(*classes[1], seed);
    caller.Use(300);
    return std::exchange(Workshop::Bench::calls, {});
  };
  const std::vector<std::string> before =
      calls(1, {"Workshop.Tool.Forge", "Workshop.Tool.parts", "Workshop.Tool.onUse"});
  EXPECT_GT(before.size(), 200u);
  EXPECT_EQ(calls(1, {}), before);
  EXPECT_NE(calls(2, {}), before);
}

// Whatever scripts do with the engine is an error of theirs, not the end of the client.
TEST(LuaBinding, StandsAnyCallWithAnyArguments) {
  std::vector<const Class*> classes;
  for (const Class* type : Class::All()) {
    const std::string& name = type->GetFullName();
    // The tests' own classes are not of the engine. What reaches the network or writes files is
    // left to the client's test, which confines it.
    if (name.starts_with("scenix.") && name != "scenix.WebRequest" &&
        name != "scenix.BundleDownload" && name != "scenix.Preferences") {
      classes.push_back(type);
    }
  }
  const LogRecorder log;
  LuaEnv env;
  AnyCaller caller(env, classes);
  int good = 0;
  for (const Class* type : classes) {
    caller.Begin(*type, AnyCaller::Setting("ANY_CALL_SEED", 5));
    for (int frame = 0; frame < 4; ++frame) {
      good += caller.Use(15);
      FrameLoop::Step(0.02);
      env.Tick();
    }
    FrameLoop::Reset();
  }
  EXPECT_GT(good, 1000);
}

}  // namespace
}  // namespace scenix
