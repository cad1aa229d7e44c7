/*
 * Cuts file extensions off the names that tools enter, and registers the list of mini-games by
 * static initializers.
 */
#include "minigames/host/catalogue.h"

#include "engine/object/register.h"

namespace zerk::MiniGameBase {

std::string_view WithoutExtension(std::string_view name) noexcept {
  // The last dot or slash decides: in "fx.v2/hit" it is the slash and the name stays whole, while
  // "main.lua.txt" loses only ".txt".
  const size_t last = name.find_last_of("./");
  return last != name.npos && name[last] == '.' ? name.substr(0, last) : name;
}

void BaseMiniConfigStruct::OnMiniGameEnterCSharpChange() {
  // The view points into this same string, so only its length is used and the string is cut in
  // place.
  MiniGameEnterCSharp.resize(WithoutExtension(MiniGameEnterCSharp).size());
}

void BaseMiniConfigStruct::OnMiniGameEnterLuaChange() {
  MiniGameEnterLua.resize(WithoutExtension(MiniGameEnterLua).size());
}

namespace {

using Entry = BaseMiniConfigStruct;

const auto kEntry = scenix::Register<Entry>()
                        .Field<&Entry::MiniGameName>()
                        .Field<&Entry::UseLuaOpen>()
                        .Field<&Entry::MiniGameEnterCSharp>()
                        .Field<&Entry::isJP>()
                        .Field<&Entry::isVerfy>()
                        .Field<&Entry::levelNum>()
                        .Field<&Entry::MiniGameEnterLua>()
                        .Method<&Entry::OnMiniGameEnterCSharpChange>()
                        .Method<&Entry::OnMiniGameEnterLuaChange>();

const auto kConfig =
    scenix::Register<BaseMiniConfig, scenix::DataAsset>().Field<&BaseMiniConfig::miniGameConfigs>();

}  // namespace

}  // namespace zerk::MiniGameBase
