/*
 * Checks how a connector reads its stored values and drives its logic object from creation to
 * destruction. The sample classes write each callback into a shared list. The fixture registers
 * their methods and keeps a template object with stored values, and Make clones the template so
 * that the connector wakes with its values in place. The tests then step frames, switch or destroy
 * the clone, and compare the list of calls and the recorded log with what they expect.
 */
#include "luahost/bridge/script_connector.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/bridge/aot_object_container.h"

namespace ConnectorSample {

using scenix::Ref;

// Shared by the sample classes and the tests. It outlives a single test, so the fixture clears it.
std::vector<std::string> calls;
// Holds the finish function of the last slow creator, so that a test can choose when the object
// becomes ready.
scenix::Delegate<void()> finishLater;
bool finishesAtOnce = false;

class Logic {
 public:
  static scenix::SharedRef<Logic> CreateInstance(Ref<Wexel::ScriptConnector> connector) {
    // Reads a field while the logic object is still being made, so "create hello" also proves that
    // the values are there by then.
    calls.push_back("create " + connector->GetString("title"));
    return std::make_shared<Logic>();
  }
  void Awake() { calls.push_back("awake"); }
  void OnEnable() { calls.push_back("enable"); }
  void Start() { calls.push_back("start"); }
  void OnDisable() { calls.push_back("disable"); }
  void OnDestroy() { calls.push_back("destroy"); }
};

class SlowLogic : public Logic {
 public:
  static scenix::SharedRef<Logic> CreateInstance(Ref<Wexel::ScriptConnector>,
                                                 const scenix::Delegate<void()>& finish) {
    // Both orders are needed: finish called before the creator has returned its object, and finish
    // called some time after.
    if (finishesAtOnce)
      finish();
    else
      finishLater = finish;
    return std::make_shared<Logic>();
  }
};

const auto kLogic = scenix::Register<Logic>()
                        .Method<&Logic::CreateInstance>()
                        .Method<&Logic::Awake>()
                        .Method<&Logic::OnEnable>()
                        .Method<&Logic::Start>()
                        .Method<&Logic::OnDisable>()
                        .Method<&Logic::OnDestroy>();
// Registers just the creator and names Logic as base. The callbacks that the fixture adds for
// SlowLogic are the inherited ones.
const auto kSlowLogic = scenix::Register<SlowLogic, Logic>().Method<&SlowLogic::CreateInstance>();

}  // namespace ConnectorSample

namespace Wexel {
namespace {

using ConnectorSample::calls;
using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;
using testing::IsEmpty;
using Strings = std::vector<std::string>;

class ScriptConnectorTest : public testing::Test {
 protected:
  ScriptConnectorTest() {
    const auto add = [](const char* id, const char* type, const char* method) {
      AotObjectContainer::RegisterMethod({id, "", type, method}, false);
    };
    // One entry with "ALL" stands for the methods of the class. A later test removes
    // "Logic_CreateInstance", which comes from here.
    add("Logic", "ConnectorSample.Logic", "ALL");
    add("SlowLogic_CreateInstance", "ConnectorSample.SlowLogic", "CreateInstance");
    for (const char* method : {"Awake", "OnEnable", "Start", "OnDisable", "OnDestroy"}) {
      // The joined text is a temporary, so the pointer passed as id is good only until this call
      // ends.
      add((std::string("SlowLogic_") + method).c_str(), "ConnectorSample.SlowLogic", method);
    }
    calls.clear();
    ConnectorSample::finishesAtOnce = false;
  }
  // The objects go first, while the registry still has its methods. The stored finish function is
  // global and has to be dropped by hand, or it would reach into the next test.
  ~ScriptConnectorTest() override {
    DestroyImmediate(template_);
    DestroyImmediate(made_);
    ConnectorSample::finishLater = nullptr;
    AotObjectContainer::ClearAll();
  }

  // The connector as a scene has it: its stored values are there before it wakes.
  Ref<ScriptConnector> Make(const std::string& type) {
    // The type must be on the template before the copy is made, since the clone wakes inside
    // Instantiate.
    stored_->typeFullName = type;
    made_ = SceneObject::Instantiate(template_);
    return made_->GetComponent<ScriptConnector>();
  }

  scenix::LogRecorder log_;
  const Ref<SceneObject> template_ = scenix::Create<SceneObject>("Panel");
  // Runs while the fixture's members are initialised, so it has to stay below template_, which it
  // uses. Each type occurs once among the fields, hence one value in each list; the two objects
  // belong together to "parts", through the array {0, 2}.
  const Ref<ScriptConnector> stored_ = [this] {
    const auto connector = template_->AddComponent<ScriptConnector>();
    connector->fieldNames = Strings{"count", "speed", "parts", "title", "bundle", "isOn"};
    connector->fieldTypes = {"Int32", "Single", "Part", "String", "String(AbName)", "Boolean"};
    connector->fieldIntValues = {7};
    connector->fieldFloatValues = {1.5f};
    connector->fieldStringValues = {"hello"};
    connector->fieldAbNames = {"art/a.prefab"};
    connector->fieldBoolValues = {true};
    connector->fieldValues = {template_, connector};
    connector->fieldArrays = {{0, 2}};
    return connector;
  }();
  Ref<SceneObject> made_;
};

TEST_F(ScriptConnectorTest, TheLogicObjectLivesWithTheConnector) {
  const auto connector = Make("ConnectorSample.Logic");
  EXPECT_THAT(calls, ElementsAre("create hello", "awake", "enable"));
  // Start comes with the first frame and not on waking. The second step further down shows that
  // enabling again does not start the object twice.
  scenix::FrameLoop::Step(0.01);
  connector->SetEnabled(false);
  connector->SetEnabled(true);
  scenix::FrameLoop::Step(0.01);
  DestroyImmediate(made_);
  EXPECT_THAT(calls, ElementsAre("create hello", "awake", "enable", "start", "disable", "enable",
                                 "disable", "destroy"));
  // Once the connector has ended, it must leave no delegates behind in the registry.
  EXPECT_THAT(AotObjectContainer::GetTupleDelegateKeys(), IsEmpty());
  EXPECT_THAT(log_.Take(), IsEmpty());
}

TEST_F(ScriptConnectorTest, ASlowLogicObjectCatchesUpWhenItIsReady) {
  Make("ConnectorSample.SlowLogic");
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(calls, IsEmpty());
  // The frame has passed without an object, so finish has to make up for the callbacks that were
  // missed, in their usual order.
  ConnectorSample::finishLater();
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(calls, ElementsAre("awake", "enable", "start"));
  DestroyImmediate(made_);
  calls.clear();
  // The test still holds the finish function after the connector is gone. A late call must then
  // run nothing.
  ConnectorSample::finishLater();
  EXPECT_THAT(calls, IsEmpty());

  ConnectorSample::finishesAtOnce = true;
  Make("ConnectorSample.SlowLogic");
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(calls, ElementsAre("awake", "enable", "start"));
}

TEST_F(ScriptConnectorTest, AScriptsCreatorOfTwoArgumentsGetsFinish) {
  scenix::LuaEnv lua;
  // Replaces the registered creator with a Lua function. It puts its second argument into the
  // global "finish", where the later Run can reach it.
  lua.Run(R"(
    local C = CS.Wexel.AotObjectContainer
    C.Remove("SlowLogic_CreateInstance")
    C.Register("SlowLogic_CreateInstance", function(connector, done)
      finish = done
      return CS.ConnectorSample.SlowLogic()
    end, false)
  )");
  Make("ConnectorSample.SlowLogic");
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(calls, IsEmpty());
  lua.Run("finish()");
  // No frame is stepped after finish, so "start" must come from the finish call itself.
  EXPECT_THAT(calls, ElementsAre("awake", "enable", "start"));
}

TEST_F(ScriptConnectorTest, FieldsAreFoundByNameAndByPlace) {
  const auto connector = Make("");
  EXPECT_EQ(connector->GetInt(1), 7);
  EXPECT_EQ(connector->GetFloat(2), 1.5f);
  // The template stored itself and its own connector, but the clone's list holds the clone and the
  // clone's connector.
  EXPECT_THAT(*connector->GetObjectList(3), ElementsAre(Ref<scenix::Object>(made_), connector));
  EXPECT_EQ(connector->GetAssetAbName(5), "art/a.prefab");
  EXPECT_TRUE(connector->GetBool("isOn"));
  EXPECT_EQ(connector->GetInt("speed"), 0);  // by name the type doesn't matter
  EXPECT_THAT(log_.Take(), IsEmpty());

  // Place 0 lies before the first field, place 2 is a Single and not an Int32, and place 7 is past
  // the six fields.
  EXPECT_EQ(connector->GetInt(0), 0);
  EXPECT_EQ(connector->GetInt(2), 0);
  EXPECT_EQ(connector->GetObjectList(7), std::nullopt);
  EXPECT_EQ(connector->GetString("x"), "");
  EXPECT_THAT(
      log_.Take(),
      ElementsAre("Warning: Panel(Clone) ScriptConnector: Can not find int by the key[0]",
                  "Warning: Panel(Clone) ScriptConnector: Can not find int by the key[2]",
                  "Warning: Panel(Clone) ScriptConnector: Can not find List<ScenixEngine.Object> "
                  "by the key[7]",
                  "Warning: Panel(Clone) ScriptConnector: Can not find string by the key[x]"));

  // Without array infos "parts" is read as a single object and takes the first of the two stored
  // ones. Passing true has the fields read again although they were made before.
  connector->fieldArrays.clear();
  connector->OnAfterDeserialize(true);
  EXPECT_EQ(connector->GetObject("parts"), made_);
}

TEST_F(ScriptConnectorTest, DamagedConnectorsSayWhatTheyMiss) {
  Make("Nowhere.Logic");
  EXPECT_THAT(log_.Take(), ElementsAre("Error: LogicType is null in ScriptConnector, typeName: "
                                       "Nowhere.Logic"));
  // The class stays registered and only its creator is gone, so the message differs from the one
  // for an unknown class.
  AotObjectContainer::Remove("Logic_CreateInstance");
  DestroyImmediate(made_);
  Make("ConnectorSample.Logic");
  EXPECT_THAT(log_.Take(), ElementsAre("Error: LogicType(ConnectorSample.Logic) is not exist "
                                       "static method(Logic_CreateInstance)!"));
  // Changes the template, so the next clone has no int for its "count" field. The error from the
  // reading shows up in the log and does not reach the test.
  stored_->fieldIntValues.clear();
  DestroyImmediate(made_);
  Make("");
  EXPECT_THAT(log_.Take(), ElementsAre(testing::HasSubstr("more fields than values")));
}

TEST_F(ScriptConnectorTest, AScriptGetsTheValuesUntilTheConnectorEnds) {
  scenix::LuaEnv lua;
  // Empties the record, so that the check at the end covers only what follows.
  log_.Take();
  const auto connector = Make("ConnectorSample.Logic");
  lua.GetGlobals().Set("connector", connector);
  lua.Run(R"(
    object = {}
    connector:LinkKeyValueInLuaTable(object)
    assert(object.scriptConnector == connector and object.logicObj == connector.LogicObj)
    assert(object.count == 7 and object.speed == 1.5 and object.isOn and object.title == "hello")
    assert(#object.parts == 2 and object.bundle == "art/a.prefab")
    assert(connector:GetInt(1) == 7 and connector:GetInt("count") == 7)
  )");
  // Ending the connector clears references and texts in the script's object: the object list and
  // the asset name become nil and the title becomes empty. The number and the bool keep their
  // values.
  DestroyImmediate(made_);
  lua.Run(R"(
    assert(object.scriptConnector == nil and object.logicObj == nil and object.parts == nil)
    assert(object.bundle == nil and object.title == "" and object.count == 7 and object.isOn)
  )");
  EXPECT_THAT(log_.Take(), IsEmpty());
}

}  // namespace
}  // namespace Wexel
