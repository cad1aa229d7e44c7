/*
 * Makes an IFGame out of what a mini-game hands over, be it an engine object, a shared object or a
 * script table, and registers the protocol for scripts. From sorts the value by its kind and gives
 * null when none fits. For a table TableGame stands in, which passes each call on to the table's
 * function of the same name.
 */
#include "minigames/host/game_protocol.h"

#include "engine/lua/script_table.h"
#include "engine/object/register.h"

namespace zerk {

using namespace scenix;

namespace {

class TableGame final : public IFGame, ScriptTable {
 public:
  using ScriptTable::ScriptTable;

  void Open(int32_t levelId, Loader loader, Messager messager) override {
    Call("Open", levelId, loader, messager);
  }
  GAME_STATE State() override { return Call<GAME_STATE>("State"); }
  void Reset() override { Call("Reset"); }
  void Pause() override { Call("Pause"); }
  void Resume() override { Call("Resume"); }
  void Fail() override { Call("Fail"); }
  void Close() override { Call("Close"); }
};

}  // namespace

SharedRef<IFGame> IFGame::From(const Value& value) {
  if (const auto* object = value.As<Ref<Object>>()) {
    auto* game = dynamic_cast<IFGame*>(object->Get());
    if (game == nullptr) return nullptr;
    // The pointer is to the game, but the shared ownership is of the Keep made here from the
    // object's reference.
    return {std::make_shared<Keep<Object>>(*object), game};
  }
  const auto* shared = value.As<SharedObject>();
  if (shared == nullptr) return nullptr;
  if (shared->type->IsA(ClassOf<IFGame>())) return FromValue<SharedRef<IFGame>>(value);
  // Of the shared objects that are no IFGame, only a Lua reference can still become one; if it
  // does not convert, the result is null.
  if (shared->type != &ClassOf<LuaReference>()) return nullptr;
  return LuaReference(std::static_pointer_cast<LuaHeld>(shared->object))
      .As<std::shared_ptr<IFGame>>()
      .value_or(nullptr);
}

namespace {

using enum GAME_STATE;
const bool kStates = RegisterEnum<GAME_STATE, NONE, LOADING, PLAYING, PAUSE, FINISH, SUSPEND>();

const auto kGame = Register<IFGame>()
                       .NoHotfix()
                       .Method<&IFGame::Open>()
                       .Method<&IFGame::State>()
                       .Method<&IFGame::Reset>()
                       .Method<&IFGame::Pause>()
                       .Method<&IFGame::Resume>()
                       .Method<&IFGame::Fail>()
                       .Method<&IFGame::Close>()
                       .TakesTable<TableGame>();

const auto kNet = Register<IFTinyNet>().NoHotfix().Method<&IFTinyNet::SetupNetAPI>();

const auto kEntry =
    Register<global::SorvelPreloadEnter>().Field<&global::SorvelPreloadEnter::Instance>();

}  // namespace

}  // namespace zerk
