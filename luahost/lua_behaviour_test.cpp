/*
 * Runs LuaBehaviour inside a small game whose package holds the same Lua panel in two bundles. The
 * panel appends a word to the global log at each call, so one string shows both which functions
 * ran and in what order. The fixture prepares an inactive object with the component on it; a test
 * then sets one source for the module, activates the object and waits for the expected log. The
 * cases cover a text asset, a packaged bundle, a bundle from the download cache and a template's
 * list.
 */
#include "luahost/lua_behaviour.h"

#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "assets/bundles/base_loader.h"
#include "assets/download/bg_download_file_mgr.h"
#include "engine/base/file.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/test_script_game.h"

// The user interface has this class; scripted objects know it by its name.
namespace BehaviourSample {

// Pairs names with objects by position: names[i] belongs to behvs[i], so behvs must be at least as
// long as names. Of two equal names the first wins, and an unknown name gives null.
class ScrollRectItem : public scenix::Component {
 public:
  std::vector<std::string> names;
  std::vector<scenix::Ref<scenix::Object>> behvs;

  scenix::Ref<scenix::Object> Get(const std::string& name, bool /*skipLog*/) {
    for (size_t i = 0; i < names.size(); ++i) {
      if (names[i] == name) return behvs[i];
    }
    return nullptr;
  }
};
// The registered name has to equal the text that LuaBehaviour passes to GetComponent, and Get must
// be registered because it is called through the class description.
const auto kScrollRectItem =
    scenix::Register<ScrollRectItem, scenix::Component>("UI.PanelkitExtend.ScrollRectItem")
        .Field<&ScrollRectItem::names>()
        .Field<&ScrollRectItem::behvs>()
        .Method<&ScrollRectItem::Get>();

}  // namespace BehaviourSample

namespace Druv::Script {
namespace {

using scenix::SceneObject;

// Writes down what is called.
constexpr char kPanel[] = R"(
  local Panel = {}
  function Panel:New() return setmetatable({}, {__index = self}) end
  function Panel:Awake(arguments) log = "awake" end
  function Panel:Open(words) log = log .. " " .. table.concat(words, " ") end
  function Panel:Start() log = log .. " start" end
  function Panel:OnDestroy() log = log .. " end" end
  return Panel)";

class LuaBehaviours : public ScriptGame {
 protected:
  LuaBehaviours()
      : ScriptGame({{"bundles/luascript/init.lua", "log = '' function Update() end"},
                    {"bundles/ui/panels/shop/bundle.json", "{}"},
                    {"bundles/ui/panels/shop/shop.txt", kPanel},
                    {"bundles/ui/database/bundle.json", "{}"},
                    {"bundles/ui/database/main.txt", kPanel},
                    {"bundles/ui/database/database.template.json",
                     R"({"name": "Database", "components": [
                         {"class": "UI.PanelkitExtend.ScrollRectItem",
                          "fields": {"names": ["main"], "behvs": ["main"]}}]})"}}) {
    Start();
    object_ = SceneObject::Create("panel");
    // The object stays inactive until a test has filled in the fields, because Awake reads them to
    // choose the source and does not look again.
    object_->SetActive(false);
    behaviour_ = object_->AddComponent<LuaBehaviour>();
    behaviour_->luaInitFncName = "Open";
    behaviour_->strParams = {"a", "b"};
  }
  // Runs the game until the log matches, since loading may need several frames. When it never
  // does, the failure message shows the text that was reached.
  void Expect(const std::string& log) {
    EXPECT_TRUE(game.RunUntil([&] { return Global<std::string>("log") == log; }, 5))
        << *Global<std::string>("log");
  }

  scenix::Ref<SceneObject> object_;
  scenix::Ref<LuaBehaviour> behaviour_;
};

TEST_F(LuaBehaviours, RunATextAssetOverTheirWholeLife) {
  // The size of the array counts the closing zero of the literal, and the - 1 keeps that byte out
  // of the script.
  behaviour_->luaScript = scenix::Ref<scenix::Object>(scenix::Create<scenix::TextAsset>(
      "panel", scenix::Bytes(kPanel, kPanel + sizeof kPanel - 1)));
  object_->SetActive(true);
  // Awake sets "awake", Open joins its two words into " a b", and Start adds " start". Any other
  // order would give another text.
  Expect("awake a b start");
  scenix::Destroy(object_);
  Expect("awake a b start end");
}

// A bundle of the package is there at once, so the module misses nothing.
TEST_F(LuaBehaviours, TakeTheirModuleOutOfABundle) {
  behaviour_->luaScriptAssetBundleName = "ui/panels/shop";
  object_->SetActive(true);
  Expect("awake a b start");
  scenix::Destroy(object_);
  Expect("awake a b start end");
}

// A bundle of the download cache is read in the background, and their own start passes meanwhile.
TEST_F(LuaBehaviours, DoNotStartAModuleThatComesLate) {
  const std::string name = "ui/panels/shop";
  // Puts a copy of the packaged bundle where the download cache keeps its files, so that the
  // loader takes the slower way.
  scenix::WriteFileAtomic(Base::BgDownloadFileMgr::GetCurNewCachingDataPath(name),
                          scenix::ReadFile(Base::BaseLoader::GetStreamingAssetsPath() + name));
  behaviour_->luaScriptAssetBundleName = name;
  object_->SetActive(true);
  Expect("awake a b");
  scenix::Destroy(object_);
  // "start" is missing because the component's Start found luaStart empty. The end is still
  // logged, as InitScript fetched OnDestroy when the module arrived.
  Expect("awake a b end");
}

TEST_F(LuaBehaviours, TakeTheirModuleOutOfATemplatesList) {
  behaviour_->prefabDatabase = "ui/database";
  // "main" is looked up in the template's names and leads to the entry at the same position in
  // behvs, the text of main.txt.
  behaviour_->doTextAssetName = "main";
  object_->SetActive(true);
  Expect("awake a b start");
  EXPECT_TRUE(behaviour_->GetDatabase());
}

}  // namespace
}  // namespace Druv::Script
