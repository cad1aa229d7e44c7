#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"
#include "minigames/casualgame/scripting/value_text.h"
#include "minigames/casualgame/scripting/value_type.h"

namespace CasualGame::lib_Pelvar {

class LuaBehv;

struct SerializedObjValue {
  std::string key;
  scenix::Ref<scenix::Object> value;
};

struct SerializedValue {
  std::string key;
  std::string jsonStr;
};

// The values that a designer has set for an object's script. The script says which it takes:
//
//   _DefineList = {{name = "speed", type = LuaData.SingleType},
//                  {name = "steps", type = LuaData.wrapTypeDict["List<int>"]},
//                  {name = "place", type = CS.scenix.Vector3},
//                  {name = "target", type = CS.scenix.Transform}}
class LuaData : public scenix::Component {
 public:
  scenix::Ref<LuaBehv> luaBehv;
  // For editing tools.
  bool autoUpdate = true;
  bool callEventOnInspectorChange = false;
  std::string LuaScriptPath;

  std::vector<SerializedObjValue> SerializedObjValues;
  std::vector<SerializedValue> SerializedValues;
  scenix::LuaTable luaInstance;  // the table that got them last
  scenix::Delegate<void(scenix::LuaTable)> onEnableFunc, onDisableFunc;  // for scripts

  // Gives the table each value that it declares: objects first, then texts. Both throw Error at a
  // text that isn't of its type.
  void InitLua(const scenix::LuaTable& instance);
  void SyncToLua(const std::string& key);
  // One entry for each key: the last, in the place of the first.
  void SerializedValuesRemoveSameKey();
  void InspectorAutoUpdate();  // for editing tools

  // Scripts have it for vectors and colours, too.
  static std::string ValueToJson(const scenix::Value& value);
  // `type` is a ValueType or a class. None, after a log line, for an enumeration.
  static TypedValue JsonToValue(std::string_view json, const scenix::Value& type);
  // Short texts (value_text.h). What isn't one gives false and zeros.
  static bool V2ConvertFromString(std::string_view input, scenix::Vector2& outValue);
  static bool V3ConvertFromString(std::string_view input, scenix::Vector3& outValue);
  static bool V4ConvertFromString(std::string_view input, scenix::Vector4& outValue);
  static bool V2IntConvertFromString(std::string_view input, Vector2Int& outValue);
  static bool V3IntConvertFromString(std::string_view input, Vector3Int& outValue);
  static bool ColorConvertFromString(std::string_view input, scenix::Color& outValue);
  static bool Color32ConvertFromString(std::string_view input, scenix::Pixel& outValue);

  void OnLoaded() override;
  void Awake() override;

 private:
  void GiveText(const SerializedValue& stored) const;

  std::optional<scenix::OrderedMap<std::string, scenix::Value>> infoDict;  // the declared types
};

// Of the editing tools' loader of scripts; in the running game it has none.
class LuaDataLoader {
 public:
  static std::optional<scenix::Bytes> CustomLoader(const std::string& filepath);
  static std::optional<scenix::Bytes> SafeReadAllBytes(const std::string& inFile);
};

}  // namespace CasualGame::lib_Pelvar
