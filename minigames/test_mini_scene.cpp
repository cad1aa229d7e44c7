#include "minigames/test_mini_scene.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/asset/asset.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene.h"
#include "engine/scene/stored.h"
#include "luahost/lua_environment.h"

namespace zerk {

using namespace scenix;
using Druv::Script::LuaEnvironment;

namespace {

constexpr std::string_view kHelpers = R"(
  Base, Pelvar = CS.zerk.MiniGameBase, CS.CasualGame.lib_Pelvar
  TulmG = Pelvar.TulmG
  notes = {}
  function Note(...)
    local words = {}
    for i = 1, select("#", ...) do words[i] = tostring((select(i, ...))) end
    notes[#notes + 1] = table.concat(words, ":")
  end
  function Noting(name, ...)
    local made = {}
    for _, key in ipairs({...}) do made[key] = function() Note(name .. "." .. key) end end
    return made
  end
  function Find(path, class)
    local object = assert(CS.scenix.SceneObject.Find(path), path)
    return class and assert(object:GetComponent(class), tostring(class)) or object
  end
  function Same(got, wanted)
    if got == wanted or (type(got) == "number" and math.abs(got - wanted) < 1e-4) then return end
    error(("got %s, wanted %s"):format(tostring(got), tostring(wanted)), 2)
  end
  function Fails(call, text)
    local ok, message = pcall(call)
    if ok or not tostring(message):find(text, 1, true) then error("got " .. tostring(message), 2) end
  end
)";

}  // namespace

MiniScene::MiniScene() {
  FrameLoop::Reset();
  Time::SetManual(true);
  // From a whole second on, so that sums of floats don't depend on when the test began.
  Time::Advance(std::ceil(Time::SinceStartup()) - Time::SinceStartup());
  Lua(kHelpers);
  log.Take();
}

MiniScene::~MiniScene() {
  FrameLoop::Reset();
  LuaEnvironment::Reset();
}

void MiniScene::Lua(std::string_view chunk) try {
  LuaEnvironment::LuaEnv()->Run(chunk, "=test");
} catch (const Error& error) {
  ADD_FAILURE() << error.what() << "\nin\n" << chunk.substr(0, 200);
}

std::string MiniScene::TakeNotes() {
  return LuaEnvironment::LuaEnv()
      ->Load("local all = table.concat(notes, ' '); notes = {}; return all")
      .Call<std::string>();
}

void MiniScene::Place(std::string_view objects) {
  const std::string scene = "{\"objects\": [" + std::string(objects) + "]}";
  Scene::Active().Enter(ReadScene(scene, "test", std::bind_front(&MiniScene::FindAsset, this)));
}

void MiniScene::PlaceGame(std::string_view components, std::string_view children) {
  Place(R"({"name": "Game", "components": [{"class": "TulmGame"}, {"class": "TulmGameEntry"})" +
        std::string(components.empty() ? "" : ",") + std::string(components) +
        R"(], "children": [)" + std::string(children) + "]}");
}

void MiniScene::AddAsset(std::string_view name, std::string_view stored) {
  Keep(name, ReadDataAsset(stored, "test", std::bind_front(&MiniScene::FindAsset, this)));
}

void MiniScene::AddTemplate(std::string_view name, std::string_view stored) {
  Keep(name, ReadTemplate(stored, "test", std::bind_front(&MiniScene::FindAsset, this)));
}

void MiniScene::AddText(std::string_view name, std::string_view text) {
  Keep(name, Create<TextAsset>(name, Bytes(text.begin(), text.end())));
}

// Scripts find it as the global of its name.
void MiniScene::Keep(std::string_view name, Ref<Object> asset) {
  asset->SetName(name);
  assets_.push_back(asset);
  LuaEnvironment::LuaEnv()->GetGlobals().Set(name, asset);
}

Ref<Object> MiniScene::FindAsset(std::string_view name) const {
  const auto found = std::ranges::find_if(
      assets_, [&](const Ref<Object>& asset) { return asset && asset->GetName() == name; });
  return found == assets_.end() ? nullptr : *found;
}

void MiniScene::Frames(int count, double seconds) {
  for (int i = 0; i < count; ++i) FrameLoop::Step(seconds);
}

std::vector<std::string> MiniScene::TakeProblems() {
  std::vector<std::string> lines = log.Take();
  std::erase_if(lines, [](const std::string& line) { return line.starts_with("Log: "); });
  return lines;
}

}  // namespace zerk
