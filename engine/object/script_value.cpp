#include "engine/object/script_value.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/object/class.h"
#include "engine/object/value_cast.h"

namespace scenix {

class LuaReference;  // its class is that of everything held of scripts

namespace {

class DataCopier {
 public:
  Value Copy(const Value& value) {
    // Tables that refer to each other can be reached on more ways than there is time for.
    CheckedCount(++count_, "values read as data");
    const void* identity = value.AsScript();
    if (identity == nullptr) identity = value.AsList();
    if (identity == nullptr) identity = value.AsMap();
    if (identity == nullptr) return value;
    if (std::ranges::find(around_, identity) != around_.end()) return {};
    if (around_.size() == kMostNested) throw Error("too many tables inside of each other");
    around_.push_back(identity);
    Value copy = CopyItems(value.OpenTable());
    around_.pop_back();
    return copy;
  }

 private:
  static constexpr size_t kMostNested = 512;

  Value CopyItems(const Value& value) {
    if (const ValueList* list = value.AsList()) {
      ValueList items = *list;
      for (Value& item : items) item = Copy(item);
      return items;
    }
    if (value.AsMap() == nullptr) return value;
    ValueMap entries;
    for (const auto& [key, item] : *value.AsMap()) entries.Set(key, Copy(item));
    return entries;
  }

  std::vector<const void*> around_;
  int64_t count_ = 0;
};

}  // namespace

Value ScriptValue::Wrap(std::shared_ptr<ScriptValue> held) noexcept {
  return SharedObject{std::move(held), &ClassOf<LuaReference>()};
}

const ScriptValue* Value::AsScript() const noexcept {
  const SharedObject* shared = As<SharedObject>();
  if (shared == nullptr || shared->type != &ClassOf<LuaReference>()) return nullptr;
  return static_cast<const ScriptValue*>(shared->object.get());
}

Value Value::OpenTable() const {
  const ScriptValue* script = AsScript();
  return script == nullptr ? *this : script->Open().value_or(*this);
}

Value Value::ToData() const {
  return DataCopier().Copy(*this);
}

std::shared_ptr<ValueList> ListFrom(const Value& value, const char* wanted) {
  const Value opened = value.OpenTable();
  if (const auto* list = opened.As<std::shared_ptr<ValueList>>()) return *list;
  const bool isEmptyTable = value.AsScript() != nullptr && opened == Value(ValueMap());
  if (!isEmptyTable) ThrowWrongValue(wanted, opened);
  return std::make_shared<ValueList>();
}

std::shared_ptr<ValueMap> MapFrom(const Value& value) {
  const Value opened = value.OpenTable();
  if (const auto* map = opened.As<std::shared_ptr<ValueMap>>()) return *map;
  if (value.AsScript() == nullptr || opened.AsList() == nullptr) ThrowWrongValue("map", opened);
  auto map = std::make_shared<ValueMap>();  // of a table whose keys happen to be 1, 2, 3
  for (Value& item : *opened.AsList()) map->Set(ToText(map->Size() + 1), std::move(item));
  return map;
}

}  // namespace scenix
