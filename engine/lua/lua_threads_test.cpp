/*
 * Checks how scripts on several threads share one environment. Signals lets the tests fix the
 * order in which threads go on, by giving up the script lock while one waits. The first test
 * interleaves nested calls, the second ends an environment while a worker is inside it, and the
 * third goes through what a script may and may not do off the main thread.
 */
#include "engine/lua/lua_threads.h"

#include <array>
#include <memory>
#include <optional>
#include <semaphore>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "engine/lua/script_lock.h"
#include "engine/lua/test_scripts.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Harbour {

using namespace scenix;

// Lets a test decide in which order scripts that have given up the lock go on.
class Signals {
 public:
  void Give(int signal) { flags_.at(signal).release(); }
  // The pause must come before acquire: a thread that blocked while holding the script lock would
  // keep out the script that is to call Give.
  void Await(int signal) {
    const ScriptLock::Pause pause;
    flags_.at(signal).acquire();
  }

 private:
  // A std::array needs elements with a default constructor, which counting_semaphore lacks.
  struct Flag : std::counting_semaphore<> {
    Flag() : counting_semaphore(0) {}
  };
  std::array<Flag, 4> flags_;
};

struct Office {
  static std::string Stamp(const Value& paper) { return ToText(paper); }
  static void File() {}
  static inline int count = 0;
  static inline std::vector<int> numbers{1};
  static inline const auto papers = std::make_shared<ValueList>(1);
};

const auto kSignals =
    Register<Signals>().AnyThread().Method<&Signals::Give>().Method<&Signals::Await>();
// Stamp alone is opened to other threads here, while Signals is opened as a class. The last test
// relies on the rest of Office being refused.
const auto kOffice = Register<Office>()
                         .Method<&Office::Stamp>()
                         .Method<&Office::File>()
                         .Field<&Office::count>()
                         .Field<&Office::numbers>()
                         .Field<&Office::papers>()
                         .AnyThread({"Stamp"});

namespace {

TEST(ScriptThreads, CallsThatGiveUpTheLockEndInAnyOrder) {
  LuaEnv env;
  env.Run(R"(
    signals = CS.Harbour.Signals()
    -- Waits in the middle of nested calls, with values on the stack that the collector must keep.
    function Wait(depth, give, await)
      local own = {depth .. "/" .. give}
      if depth == 0 then
        signals:Give(give)
        signals:Await(await)
        collectgarbage()
      else
        assert(select(2, assert(pcall(Wait, depth - 1, give, await))) == depth - 1)
      end
      assert(own[1] == depth .. "/" .. give)
      return depth
    end
  )");
  // Signal 0 lets the worker into its own Wait, which gives 1 and pauses. The main thread then
  // unwinds its six calls while the worker's ten are still open, collects, and gives 2 to let the
  // worker finish. `own` and the returned depths show whether a stack was mixed up or a value was
  // lost.
  for (int round = 0; round < 20; ++round) {
    // The main thread is in first and goes on first, while the worker is still inside.
    std::jthread worker([&] { ExpectScript(env, "signals:Await(0) Wait(9, 1, 2)"); });
    ExpectScript(env, "Wait(5, 0, 1)");
    ExpectScript(env, "collectgarbage() signals:Give(2)");
  }
}

TEST(ScriptThreads, AnEnvironmentEndsAfterTheScriptThatAWorkerIsIn) {
  const auto signals = std::make_shared<Signals>();
  std::optional<LuaEnv> env(std::in_place);
  env->GetGlobals().Set("signals", signals);
  const std::weak_ptr<Office> held =
      env->Load("held = CS.Harbour.Office() return held").Call<std::shared_ptr<Office>>();
  // After the wait the script still calls tostring and makes a table, so its Lua state must be
  // intact although the environment is being ended.
  const auto script = env->Load("signals:Give(0) signals:Await(1) return #tostring {}").To<int()>();
  const std::jthread worker([&] { EXPECT_GT(script(), 0); });
  // Makes sure that the worker is inside the script before the environment is ended.
  signals->Await(0);
  // Signal 1 comes after the script counts as ended, so env.reset() is under way while the worker
  // is still waiting. It has to let the worker finish before it closes the state, and the object
  // held by the script must be gone when it returns.
  const std::jthread waker([&] {
    while (!script.HasEnded()) std::this_thread::yield();
    signals->Give(1);
  });
  env.reset();
  EXPECT_TRUE(held.expired());  // on this thread
}

TEST(ScriptThreads, OffTheMainThreadAScriptComputesAndTouchesNothingElse) {
  LuaEnv env;
  LuaEnv other;
  env.GetGlobals().Set("foreign", other.NewTable());
  env.GetGlobals().Set("callback", Delegate<void()>([] {}));
  // Made on the main thread, since the worker would be refused most of this and is to be tested on
  // touching it.
  env.Run(R"(
    Office = CS.Harbour.Office
    object, office = CS.scenix.SceneObject.Create "a", Office()
    papers, numbers = Office.papers, Office.numbers
  )");
  const Ref<SceneObject> unknown = SceneObject::Create("b");
  std::jthread([&] {
    // The first asserts are what a worker may do. In the list, Stamp is refused for its argument
    // when that holds an object or a shared list, although the method itself is allowed.
    ExpectScript(env, R"(
      assert(CS.scenix.Vector3(1, 2, 3).y == 2 and require("table").concat {1, 2} == "12")
      assert(Office.Stamp {1, {2}} == "[1,[2]]" and IsNull(nil) and CS.Harbour.Signals())
      Fails("scenix.SceneObject.Create can only be used on the main thread",
            CS.scenix.SceneObject.Create, "c")
      for _, touch in ipairs {
        function() return object.name end,
        function() object.name = "b" end,
        function() object:SetActive(false) end,
        function() return IsNull(object) end,
        function() return tostring(object) end,
        function() return Office.Stamp(object) end,
        function() return Office.Stamp(office) end,
        function() return Office() end,
        function() return Office.count end,
        function() Office.count = 1 end,
        function() Office.File() end,
        function() return papers[1] end,
        function() papers[1] = 2 end,
        function() return numbers[1] end,
        function() table.insert(numbers, 2) end,
        function() error(Office.Stamp(numbers)) end,
        function() return foreign.x end,
        function() callback() end,
        function() require "module" end,
        function() hotfix(Office, "File", print) end,
      } do
        Fails("main thread", touch)
      end
    )");
    // `unknown` was not given to this environment before; handing it to a script on this thread
    // must fail as well.
    EXPECT_THROW(env.Load("").Call(unknown), LuaError);
  }).join();
  // The name is still 'a', so the refused assignment of "b" changed nothing.
  ExpectScript(env, "assert(object.name == 'a') CS.scenix.Object.DestroyImmediate(object)");
  DestroyImmediate(unknown);
}

}  // namespace
}  // namespace Harbour
