/*
 * Registers a class whose static state is a property, a list of records, a delegate, an event and
 * a plain number, and lets scripts change it with and without a living StaticUndo. The first test
 * checks that script changes go back while earlier ones and those of C++ stay. The second checks
 * that nothing is noted outside an object's life. The state is static and shared by both tests, so
 * each sets the power it compares with.
 */
#include "engine/lua/static_undo.h"

#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/lua/test_scripts.h"
#include "engine/object/register.h"

namespace Undoing {

struct Station {
  std::string name = "one";
};

struct Radio {
  static int GetPower() { return power; }
  static void SetPower(int value) { power = value; }
  // Lets a script function reach the event as an argument of a C++ method, besides the direct way
  // of tuned:Add.
  static void Hear(const scenix::Delegate<void()>& listener) { tuned.Add(listener); }

  static inline int power = 1;
  static inline std::vector<Station> stations{Station()};
  static inline scenix::Delegate<int()> clock;
  static inline scenix::Event<> tuned;
  static inline int listened = 0;
};

const auto kStation = scenix::Register<Station>().Field<&Station::name>();
const auto kRadio = scenix::Register<Radio>()
                        .Property<&Radio::GetPower, &Radio::SetPower>("power")
                        .Field<&Radio::stations>()
                        .Field<&Radio::clock>()
                        .Field<&Radio::tuned>()
                        .Field<&Radio::listened>()
                        .Method<&Radio::Hear>();

}  // namespace Undoing

namespace scenix {
namespace {

using Undoing::Radio;

TEST(StaticUndo, TakesBackWhatScriptsDidAndNoMore) {
  LuaEnv env;
  // No StaticUndo lives yet, so Old stays a listener and 2 is the power that each round has to
  // return to.
  ExpectScript(env, R"(
    Radio, heard = CS.Undoing.Radio, ""
    function Old() heard = heard .. "old " end
    function New() heard = heard .. "new " end
    Radio.Hear(Old)
    Radio.power = 2)");
  // The second round starts with a new object and the restored state, and gives the same New
  // function again after it was taken back.
  for (int round = 0; round < 2; ++round) {
    const StaticUndo undo;
    // Power changes twice, to show that the 2 comes back and not the 3. The stations change twice
    // in place, once inside an item and once in length, and one saved copy of the field must cover
    // both.
    ExpectScript(env, R"(
      Radio.power = 3
      Radio.power = 4
      Radio.stations[1].name = "two"
      Radio.stations:Add {name = "three"}
      Radio.clock = function() return 5 end
      Radio.Hear(New)
      Radio.tuned:Add(New))");
    Radio::listened = 6;  // by the client
    StaticUndo::TakeBack();
    EXPECT_EQ(Radio::power, 2);
    ASSERT_EQ(Radio::stations.size(), 1u);
    EXPECT_EQ(Radio::stations[0].name, "one");
    EXPECT_FALSE(Radio::clock);
    EXPECT_EQ(Radio::listened, 6);
    // Only Old should hear this, which adds one "old " in each round.
    Radio::tuned();
  }
  // A function that was given then can be given again.
  ExpectScript(env, "Radio.Hear(New)");
  // By now heard is "old old "; this call adds "old " and "new ", as New was given once more with
  // no object living.
  Radio::tuned();
  ExpectScript(env, "assert(heard == 'old old old new ', heard)");
  // The event is static and outlives the Lua environment, so it must not keep functions of it.
  Radio::tuned.Clear();
}

TEST(StaticUndo, LeavesAloneWhatCameBeforeOrAfter) {
  LuaEnv env;
  { const StaticUndo undo; }
  // The object above has ended, so this change is noted nowhere and the TakeBack after it finds
  // nothing to do.
  ExpectScript(env, "CS.Undoing.Radio.power = 7");
  StaticUndo::TakeBack();
  // A new object starts empty and knows nothing of the 7 that was set before it.
  const StaticUndo undo;
  StaticUndo::TakeBack();
  EXPECT_EQ(Radio::power, 7);
}

}  // namespace
}  // namespace scenix
