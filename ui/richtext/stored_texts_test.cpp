/*
 * Reads a text component from a JSON template and copies it into a scene while Lua hooks sit on
 * the getter and setter of its text. The counter `calls` shows that neither step runs a hook, and
 * a read from a script then shows that the hooks do work. Each row of the table is a component
 * type and the stem of its hooks' names.
 */
#include "engine/lua/lua_env.h"
#include "engine/scene/stored.h"
#include "engine/ui/test_screen.h"

namespace scenix {
namespace {

using StoredTextsTest = ScreenTest;

TEST_F(StoredTextsTest, TemplatesAreReadAndCopiedPastTheHooksOfScripts) {
  for (const auto& [type, hook] : {std::pair("EmojiText.Lurnip.InlineText", "textInline"),
                                   {"Druv.UI.LinkImageText", "textLinkImage"},
                                   {"Druv.UI.LinkImageTextEx", "textLinkImage"}}) {
    SCOPED_TRACE(type);
    LuaEnv env;
    env.GetGlobals().Set("type", type);
    env.Run(Format("class, get, set = CS.{0}, '{1}GetHandle', '{1}SetHandle'", type, hook));
    env.Run(R"(calls = 0
               class[get] = function(_, text) calls = calls + 1 return text .. "!" end
               class[set] = function() calls = calls + 1 end)");
    const auto original = ReadTemplate(R"({"name": "Text", "components": [{"class": ")" +
                                           std::string(type) + R"(", "fields": {"text": "hi"}}]})",
                                       "text", {});
    env.GetGlobals().Set("copy", SceneObject::Instantiate(original, canvas->GetTransform()));
    Step();
    // Must come before the read below, since that read goes through the getter and raises the
    // counter itself.
    EXPECT_EQ(env.Load("return calls").Call<int>(), 0);
    // The added "!" proves that the getter was in place all along, so the zero above is not for
    // want of a hook.
    EXPECT_EQ(env.Load("return copy:GetComponent(type).text").Call<std::string>(), "hi!");
    env.Run("class[get], class[set] = nil, nil");
  }
}

}  // namespace
}  // namespace scenix
