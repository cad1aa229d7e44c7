/*
 * Fills a script's table with stored values, turning texts into the types that the table declares.
 * InitLua keeps the table and reads its _DefineList into infoDict; SyncToLua later writes single
 * keys again and does nothing before that map exists. Texts pass through GiveText to JsonToValue,
 * and ValueToJson goes the other way. The statics at the end register the classes for scripts and
 * add named constants for common types.
 */
#include "minigames/casualgame/scripting/lua_data.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "minigames/casualgame/collections/pooled_collections.h"
#include "minigames/casualgame/scripting/lua_behv.h"
#include "minigames/casualgame/scripting/value_text.h"
#include "minigames/lua/lua_vm_manager.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

// Writes outValue even when the text can't be read, so a caller is not left with an old value:
// Color becomes kClear, other types their default.
template <class T>
bool ConvertFromString(std::string_view input, T& outValue) {
  const std::optional<T> value = ReadShort<T>(input);
  if constexpr (std::is_same_v<T, Color>)
    outValue = value.value_or(kClear);
  else
    outValue = value.value_or(T{});
  return value.has_value();
}

}  // namespace

void LuaData::OnLoaded() {
  if (!luaBehv) luaBehv = LuaBehv::Beside(*this);
}

void LuaData::Awake() {
  OnLoaded();
}

void LuaData::InitLua(const LuaTable& instance) {
  luaInstance = instance;
  const auto declarations = instance.Get<LuaTable>("_DefineList");
  if (!declarations) return Log::Info("_DefineList null");
  // Starts an empty map for each table that has a list, so types declared by an earlier one don't
  // linger.
  infoDict.emplace();
  // Counts from 1 as Lua lists do and stops at the first index that holds no table, so entries
  // after a gap are not read.
  for (int64_t i = 1; const auto entry = declarations->Get<LuaTable>(i); ++i) {
    if (const auto name = entry->Get<std::string>("name")) {
      // A name declared twice keeps its last type: with BoolType and then StringType, the stored
      // text True arrives as a text.
      infoDict->Set(*name, entry->Get<Value>("type").value_or(Value()));
    }
  }
  // Copies, here and below: a table may run a script when it is written to.
  for (const SerializedObjValue& stored : Walk(SerializedObjValues)) {
    // Empty references and undeclared keys are passed over. Texts follow, so where both lists hold
    // a key the text wins.
    if (stored.value && infoDict->Contains(stored.key)) luaInstance.Set(stored.key, stored.value);
  }
  for (const SerializedValue& stored : Walk(SerializedValues)) GiveText(stored);
}

void LuaData::SyncToLua(const std::string& key) {
  if (!infoDict) return;
  for (const SerializedObjValue& stored : Walk(SerializedObjValues)) {
    // Unlike InitLua, this writes an object without asking whether its key is declared or its
    // reference is empty. Texts still need a declared type, as GiveText looks it up.
    if (stored.key == key) luaInstance.Set(key, stored.value);
  }
  for (const SerializedValue& stored : Walk(SerializedValues)) {
    if (stored.key == key) GiveText(stored);
  }
}

// Reads infoDict without a check, so callers must make sure it exists: InitLua fills it first and
// SyncToLua returns early without it. If JsonToValue yields no value, the key becomes nil in the
// table.
void LuaData::GiveText(const SerializedValue& stored) const {
  if (const Value* type = infoDict->Find(stored.key)) {
    luaInstance.Set(stored.key, JsonToValue(stored.jsonStr, *type));
  }
}

void LuaData::SerializedValuesRemoveSameKey() {
  using Scratch = TulmG::Pool::DictionaryPool<std::string, std::string>;
  const auto texts = Scratch::New();
  for (SerializedValue& stored : std::exchange(SerializedValues, {})) {
    // Add gives the slot of a key that is already there, so a later text replaces the earlier one
    // and the key keeps its place. The keys at, steps, at become at, steps, with the text of the
    // second at.
    texts->Add(stored.key) = std::move(stored.jsonStr);
  }
  texts->ForEach([&](const auto& key, const auto& text) {
    SerializedValues.push_back({key, text});
  });
  Scratch::Free(texts);
}

void LuaData::InspectorAutoUpdate() {}

std::string LuaData::ValueToJson(const Value& value) {
  // Relies on the order of Value::Kind: kinds up to Text are written bare, and None has to be kept
  // out separately.
  if (!value.IsNone() && value.GetKind() <= Value::Kind::Text) return ToText(value);
  const Value opened = value.OpenTable();
  const SharedObject* record = opened.As<SharedObject>();
  const Class* type = record == nullptr ? nullptr : record->type;
  // These three have a short form such as (1, -2, 3). What is left goes into a wrapper like
  // {"obj":["a","b"]}.
  if (type == &ClassOf<Vector2Int>()) return WriteShort(FromValue<Vector2Int>(value));
  if (type == &ClassOf<Vector3Int>()) return WriteShort(FromValue<Vector3Int>(value));
  if (type == &ClassOf<Pixel>()) return WriteShort(FromValue<Pixel>(value));
  return ValueType::Wrap(value);
}

TypedValue LuaData::JsonToValue(std::string_view json, const Value& type) {
  const SharedObject* token = type.As<SharedObject>();
  // A class must first be turned into its ValueType, while a handle is used as it is. For a class
  // that has none, an error is logged and no value returned.
  const Class* asClass = token != nullptr && token->type == &ClassOf<Class>()
                             ? FromValue<const Class*>(type)
                             : nullptr;
  const ValueType::Handle kind =
      asClass == nullptr ? FromValue<ValueType::Handle>(type) : ValueType::Of(*asClass);
  if (asClass != nullptr && kind == nullptr) {
    // The test compares this message letter for letter, so a change of its spelling must be made
    // there too.
    Log::Error("msut register {0} in wrapTypeDict, because it is value type!",
               asClass->GetFullName());
    return {};
  }
  const std::string& name = kind->GetName();
  try {
    return kind->Read(json);
  } catch (const Error& error) {
    Log::Error("{0} : {1} : {2}", error.what(), name, json);
    // Thrown on after the log line, so InitLua stops at the damaged text and the texts after it
    // are not given.
    throw;
  }
}

bool LuaData::V2ConvertFromString(std::string_view input, Vector2& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::V3ConvertFromString(std::string_view input, Vector3& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::V4ConvertFromString(std::string_view input, Vector4& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::V2IntConvertFromString(std::string_view input, Vector2Int& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::V3IntConvertFromString(std::string_view input, Vector3Int& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::ColorConvertFromString(std::string_view input, Color& outValue) {
  return ConvertFromString(input, outValue);
}

bool LuaData::Color32ConvertFromString(std::string_view input, Pixel& outValue) {
  return ConvertFromString(input, outValue);
}

std::optional<Bytes> LuaDataLoader::CustomLoader(const std::string&) {
  return std::nullopt;
}

std::optional<Bytes> LuaDataLoader::SafeReadAllBytes(const std::string& inFile) {
  return zerk::MiniGameBase::LuaVmManager::SafeReadAllBytes(inFile);
}

namespace {

// A plain table would pass for a vector, so these are told apart here.
std::string ScriptValueToJson(const LuaReference& value) {
  if (!value.As<LuaTable>()) {
    if (const auto vector = value.As<Vector2>()) return WriteShort(*vector);
    if (const auto vector = value.As<Vector3>()) return WriteShort(*vector);
    if (const auto vector = value.As<Vector4>()) return WriteShort(*vector);
    if (const auto color = value.As<Color>()) return WriteShort(*color);
  }
  return LuaData::ValueToJson(value.As<Value>().value_or(Value()).ToData());
}

bool RegisterTypeHandles() {
  static constexpr std::pair<std::string_view, std::string_view> kHandles[] = {
      {"StringType", "string"},    {"BoolType", "bool"},        {"Int32Type", "int"},
      {"Int64Type", "long"},       {"SingleType", "float"},     {"DoubleType", "double"},
      {"V2Type", "Vector2"},       {"V3Type", "Vector3"},       {"V4Type", "Vector4"},
      {"V2IntType", "Vector2Int"}, {"V3IntType", "Vector3Int"}, {"ColorType", "Color"},
      {"Color32Type", "Pixel"}};
  struct Constants : Registrar {
    using Registrar::AddConstant;
    using Registrar::Registrar;
  } constants(ClassSlot<LuaData>(), typeid(LuaData));
  for (const auto& [handle, name] : kHandles) {
    // Each name must be a key of ValueType::Known, as the constant holds the entry found there.
    constants.AddConstant(handle, ToValue(ValueType::Known()[name]));
  }
  return true;
}

const auto kObjectValue = Register<SerializedObjValue>()
                              .Field<&SerializedObjValue::key>()
                              .Field<&SerializedObjValue::value>();
const auto kTextValue =
    Register<SerializedValue>().Field<&SerializedValue::key>().Field<&SerializedValue::jsonStr>();

// Scripts get ScriptValueToJson under the name ValueToJson, so their vectors and colours take the
// short form, for which the member itself has no case.
const auto kData = Register<LuaData, Component>()
                       .Field<&LuaData::luaBehv>()
                       .Field<&LuaData::autoUpdate>()
                       .Field<&LuaData::callEventOnInspectorChange>()
                       .Field<&LuaData::LuaScriptPath>()
                       .Field<&LuaData::SerializedObjValues>()
                       .Field<&LuaData::SerializedValues>()
                       .Field<&LuaData::luaInstance>()
                       .Field<&LuaData::onEnableFunc>()
                       .Field<&LuaData::onDisableFunc>()
                       .FieldAt<&ValueType::Known>("wrapTypeDict")
                       .Method<&LuaData::InitLua>()
                       .Method<&LuaData::SyncToLua>()
                       .Method<&LuaData::SerializedValuesRemoveSameKey>()
                       .Method<&LuaData::InspectorAutoUpdate>()
                       .MethodNamed<&ScriptValueToJson>("ValueToJson")
                       .Step<&LuaData::ValueToJson>()
                       .Method<&LuaData::JsonToValue>()
                       .Method<&LuaData::V2ConvertFromString>()
                       .Method<&LuaData::V3ConvertFromString>()
                       .Method<&LuaData::V4ConvertFromString>()
                       .Method<&LuaData::V2IntConvertFromString>()
                       .Method<&LuaData::V3IntConvertFromString>()
                       .Method<&LuaData::ColorConvertFromString>()
                       .Method<&LuaData::Color32ConvertFromString>();
const bool kHandles = RegisterTypeHandles();

const auto kLoader = Register<LuaDataLoader>()
                         .Method<&LuaDataLoader::CustomLoader>()
                         .Method<&LuaDataLoader::SafeReadAllBytes>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
