#pragma once

#include "engine/asset/asset.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"
#include "minigames/base/named_objects.h"

// Objects by name, as an asset and as a component.
namespace CasualGame::lib_Pelvar::TulmG {

class TulmReferSo;
using TulmReferCollectionData = zerk::NamedObject<TulmReferSo>;

class TulmReferSo : public zerk::NamedObjects<TulmReferSo, scenix::DataAsset> {};

class TulmReferCollection : public zerk::NamedObjects<TulmReferSo, scenix::Component> {
 public:
  void Bind(const scenix::LuaTable& luaInstance);  // each object becomes a field of the table
};

}  // namespace CasualGame::lib_Pelvar::TulmG
