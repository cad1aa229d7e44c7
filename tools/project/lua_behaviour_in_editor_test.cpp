/*
 * Runs small scripts in real components and reads the results from the log or from returned
 * values. The tests cover the order of the callbacks, the fresh sandbox for each snippet, and the
 * choices read from protocol files. Make sets up a component for the first two.
 */
#include "tools/project/lua_behaviour_in_editor.h"

#include <gmock/gmock.h>

#include "tools/project/string_popup_attribute.h"
#include "tools/project/test_project.h"

namespace global {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;

class LuaBehaviourInEditorTest : public tools::TestProject {
 protected:
  static Ref<LuaBehaviourInEditor> Make(std::string_view script) {
    const auto object = SceneObject::Create("Sandbox");
    // The object stays inactive until the script, injections and loaders are set, because
    // activating it runs OnEnable, which needs them.
    object->SetActive(false);
    const auto sandbox = object->AddComponent<LuaBehaviourInEditor>();
    // "trial" becomes the chunk's name, which error messages carry.
    sandbox->luaScript = Create<TextAsset>("trial", Bytes(script.begin(), script.end()));
    sandbox->injections = {{"host", object}};
    sandbox->loaders.push_back("More");
    object->SetActive(true);
    return sandbox;
  }
};

TEST_F(LuaBehaviourInEditorTest, ScriptLivesWithItsComponent) {
  const auto sandbox = Make(R"(
    function print(text) CS.ObjEx.Print(nil, {text}) end
    function awake() print("awake") end
    function start() print("start") end
    function update() print("update") end
    function ondestroy() print("ondestroy") end)");
  Make("");  // its environment takes nothing from the first
  sandbox->startWhenPlay = true;
  sandbox->Script = "print('snippet')";
  FrameLoop::Step(2);
  DestroyImmediate(sandbox);
  // awake appears twice but start once: Exe, called from Start, builds a second sandbox and runs
  // only its awake before the snippet.
  EXPECT_THAT(log.Take(),
              ElementsAre(HasSubstr("awake"), HasSubstr("start"), "Log: print('snippet')",
                          HasSubstr("awake"), HasSubstr("snippet"), HasSubstr("update"),
                          HasSubstr("ondestroy")));
}

TEST_F(LuaBehaviourInEditorTest, EachSnippetGetsANewSandbox) {
  Write("More/deep/a.b.txt", "return 7");
  // The script runs three times in all, once in Make and once for each probe. A shared table would
  // reach 21; a new one gives 0 + 7 each time.
  const auto sandbox = Make("runs = (runs or 0) + require('a.b')");
  // This is read when a sandbox is made, so it takes effect with the next ExeScript.
  sandbox->useType = UseType::NETGENERATOR;
  const std::string probe =
      "return runs, _G.runs == nil, self.sceneObject == host, microServiceType";
  sandbox->ExeScript(probe);
  const ValueList results = sandbox->ExeScript(probe);
  EXPECT_EQ(ToText(results), R"([7,true,true,"None"])");

  const auto held = FromValue<LuaTable>(sandbox->ExeScript("return setmetatable({}, {})")[0]);
  EXPECT_NE(held.GetEnvironment(), nullptr);
  // The snippet replaces its own environment and must still deliver its result. The member
  // `Script` is empty here, so the inner Exe doesn't repeat itself. The table held from before has
  // lost its environment by then.
  EXPECT_EQ(ToText(sandbox->ExeScript("self:Exe(); return 1")), "[1]");
  EXPECT_EQ(held.GetEnvironment(), nullptr);
  EXPECT_THAT([&] { sandbox->ExeScript("error('x')"); },
              testing::ThrowsMessage<LuaError>(HasSubstr("trial")));
}

TEST_F(LuaBehaviourInEditorTest, ChoicesComeFromTheProtocolFiles) {
  const Class& type = ClassOf<LuaBehaviourInEditor>();
  const StringPopupAttribute services(type, "", "GET_MicroServiceType");
  // There is no lua.proto yet.
  EXPECT_THROW(services.GetDisplayedOptions(), Error);
  // Covers a line ending with a carriage return, a comment without "=", and an indented line with
  // no space before "=".
  Write("../../Src/Proto/Message/lua.proto",
        "MicroService_Chat = 1;\r\n// MicroService_No\n  MicroService_Mail=2;");
  Write("../../Src/Proto/Message/more/a.proto", "");
  Write("../../Src/Proto/Message/a.txt", "");
  EXPECT_THAT(services.GetDisplayedOptions(),
              ElementsAre("MicroService_Chat", "MicroService_Mail", "None"));
  EXPECT_THAT(LuaBehaviourInEditor::GET_PROTO_PATH(),
              ElementsAre(testing::EndsWith("/lua.proto"), testing::EndsWith("/more/a.proto")));

  // An unknown method gives no choices and a line in the log, rather than an exception.
  EXPECT_TRUE(StringPopupAttribute(type, "", "Nope").GetDisplayedOptions().empty());
  EXPECT_THAT(log.Take(), ElementsAre("Error: No Such Method :Nope for LuaBehaviourInEditor"));
}

}  // namespace
}  // namespace global
