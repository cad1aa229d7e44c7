#include "luahost/bridge/method_auto_registrar.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/object/register.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/auto_register_method_attribute.h"

namespace RegistrarSample {

class Base {
 public:
  void Inherited() {}
};
class Window : public Base {
 public:
  void Open() {}
  void Close() {}
  void Move(int) {}
  void Move(int, int) {}
};

const auto kBase = scenix::Register<Base>().Method<&Base::Inherited>();
const auto kWindow = scenix::Register<Window, Base>()
                         .Method<&Window::Open>()
                         .Method<&Window::Close>()
                         .Method<scenix::Overload<void(int)>(&Window::Move)>()
                         .Method<scenix::Overload<void(int, int)>(&Window::Move)>();
const bool kMark =
    Wexel::AutoRegisterMethodAttribute::Attach<Window, &Window::Close>({.IsFilter = true});

}  // namespace RegistrarSample

namespace Wexel {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using C = AotObjectContainer;

class MethodAutoRegistrarTest : public testing::Test {
 protected:
  ~MethodAutoRegistrarTest() override {
    C::ClearAll();
    MethodAutoRegistrar::IsCheckRegisterFilter = false;
  }
  scenix::LogRecorder log_;
};

TEST_F(MethodAutoRegistrarTest, AllOwnMethodsOfATypeAreRegistered) {
  const ConfigMethodEntry all{"W", "Game", "RegistrarSample.Window", "ALL"};
  MethodAutoRegistrar::RegisterMethod(all, false);
  EXPECT_THAT(C::GetKeys(), UnorderedElementsAre("W_Open", "W_Close", "W_Move"));
  EXPECT_EQ(C::GetTypeByName("RegistrarSample.Window"),
            &scenix::ClassOf<RegistrarSample::Window>());
  EXPECT_TRUE(C::IsExistType("RegistrarSample.Window", "Game"));
  EXPECT_THAT(C::GetKeysInTypeHashCodeMap(), ElementsAre(HasSubstr("RegistrarSample.Window: ")));

  C::ClearAll();
  MethodAutoRegistrar::IsCheckRegisterFilter = true;
  MethodAutoRegistrar::RegisterMethod(all, false);
  EXPECT_THAT(C::GetKeys(), UnorderedElementsAre("W_Open", "W_Move"));
  EXPECT_THAT(log_.Take(), ElementsAre("Warning: Filter register for method:Close, typeName: "
                                       "RegistrarSample.Window, assemblyName: Game"));
}

TEST_F(MethodAutoRegistrarTest, AListIsAppliedEntryByEntry) {
  MethodAutoRegistrar::RegisterMethodFromJson(R"({"methodEntries": [
    {"id": "type", "typeName": "RegistrarSample.Base", "methodName": "NONE"},
    {"id": "none", "typeName": "Window", "methodName": "Open"},
    {"id": "over", "typeName": "RegistrarSample.Window", "methodName": "Move"},
    {"id": "miss", "typeName": "RegistrarSample.Window", "methodName": "Shut"},
    {"id": "open", "typeName": "RegistrarSample.Window", "methodName": "Open"},
    {"id": "open", "typeName": "RegistrarSample.Window", "methodName": "Inherited"}]})");
  EXPECT_THAT(C::GetKeys(), ElementsAre("open"));
  EXPECT_THAT(C::GetKeysInTypeAssemblyMap(),
              ElementsAre("RegistrarSample.Base,", "RegistrarSample.Window,"));
  EXPECT_THAT(
      log_.Take(),
      ElementsAre("Error: Failed to register method over: RegistrarSample.Window.Move is "
                  "overloaded",
                  "Error: Method(Shut) not found in type(RegistrarSample.Window), id: miss, "
                  "assemblyName: ",
                  "Log: Object is exist for id: open, RegistrarSample.Window, Inherited, , False"));

  MethodAutoRegistrar::RegisterMethodFromJson("null");
  EXPECT_THAT(log_.Take(),
              ElementsAre("Warning: Invalid config format, config.methodEntries is null"));
  EXPECT_THROW(MethodAutoRegistrar::RegisterMethodFromJson("{"), scenix::Error);
}

TEST_F(MethodAutoRegistrarTest, ListsComeFromBundles) {
  const Druv::Base::TestGame::File list{"bundles/editorconfig/launch/autoregister.bytes", R"({
    "methodEntries": [{"id": "W", "typeName": "RegistrarSample.Window", "methodName": "ALL"}]})"};
  Druv::Base::TestGame game({list});
  ASSERT_TRUE(game.Start());
  int finished = 0;
  C::RegisterMethodsFromConfig([&] { ++finished; });
  EXPECT_TRUE(game.RunUntil([&] { return finished > 0; }));
  EXPECT_TRUE(C::IsExist("W_Open"));
  EXPECT_THAT(log_.Take(),
              Contains("Error: Config file not found: editorconfig/launch/register.bytes"));
}

}  // namespace
}  // namespace Wexel
