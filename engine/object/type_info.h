#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"
#include "engine/object/invoker.h"

struct lua_State;

namespace scenix {

class Class;
class Value;
struct FunctionType;

struct ListInfo {
  size_t (*size)(const void* list);
  const void* (*at)(const void* list, size_t index);
  void (*set)(void* list, size_t index, void* item);  // moves out of item
  void (*add)(void* list, void* item);
  void (*resize)(void* list, size_t size);
};

// A set is a map whose items are all true.
struct MapInfo {
  size_t (*size)(const void* map);
  const void* (*find)(const void* map, const void* key);  // null when there is none
  void (*set)(void* map, void* key, void* item);          // moves out of both
  void (*erase)(void* map, const void* key);
  // Calls `visit` for each entry, in the map's order.
  void (*each)(const void* map, void* context,
               void (*visit)(void* context, const void* key, const void* item));
  const void* (*firstKey)(const void* map);  // of one that isn't empty
  bool isSet;
};

// A function of a script, as typed callbacks hold it.
class ScriptFunction : public ScriptTarget {
 public:
  virtual ~ScriptFunction() = default;
  // Calls it with the values that the slots point to and makes the result in `result`. Throws what
  // the script raises.
  virtual void Call(const FunctionType& type, void* const* slots, void* result) const = 0;
  // The same for functions of one number or none, such as scripts have called in every frame.
  // `inputs` and `results` count the numbers.
  virtual double CallWithNumber(double argument, int inputs, int results) const;
  // How many parameters it declares; -1 when it takes any number, or when that isn't known.
  virtual int CountParameters() const { return -1; }
};

struct CallbackInfo {
  const FunctionType* type;
  Invoker invoke;
  // Makes a callback in raw memory. Those made from the same function are equal.
  void (*fromScript)(void* memory, std::shared_ptr<ScriptFunction> function);
  // The function that a callback was made from; null when it isn't a script's.
  std::shared_ptr<ScriptFunction> (*toScript)(const void* callback);
  bool (*equal)(const void* a, const void* b);
};

struct EventInfo {
  void (*add)(void* event, void* callback);  // moves out of callback
  void (*remove)(void* event, const void* callback);
};

// How a type that only scripts know crosses to them; see ScriptCast.
struct ScriptInfo {
  void (*push)(lua_State* state, const void* value);
  void (*read)(lua_State* state, int index, void* memory);
  bool (*fits)(lua_State* state, int index);
};

// What the client knows of a C++ type at run time: how to keep a value of it in raw memory and how
// to hand it on. There is one for each type, TypeOf<T>(), made by the compiler.
struct TypeInfo {
  enum class Form : uint8_t {
    Bool,
    Int8,
    UInt8,
    Int16,
    UInt16,
    Int32,
    UInt32,
    Int64,
    UInt64,
    Float,
    Double,
    Text,      // std::string
    TextView,  // std::string_view
    Bytes,
    Vector2,
    Vector3,
    Vector4,
    Quaternion,
    Color,
    Object,    // Ref<T>
    Shared,    // std::shared_ptr<T>; `container` when T is a list or map
    Record,    // a registered class held by value
    Type,      // const Class*
    List,      // `item`, `list`
    Map,       // `key`, `item`, `map`
    Optional,  // `item`; as a list of none or one
    Callback,  // `callback`
    Event,     // `item` is the callback, `event`
    Value,
    Script,  // `script`
  };

  Form form;
  uint32_t size;
  const Class* type = nullptr;       // of an object, a shared object, a record or an enumeration
  std::string_view spelled = {};     // the type in C++, see GetName
  void (*create)(void*) = nullptr;   // a default value; null when zeros are one
  void (*destroy)(void*) = nullptr;  // null when there is nothing to do
  void (*assign)(void* to, void* from) = nullptr;  // moves; null when a plain copy does it
  Value (*toValue)(const void*) = nullptr;
  void (*fromValue)(void* memory, const Value& value) = nullptr;  // throws Error when it can't
  const TypeInfo* key = nullptr;
  const TypeInfo* item = nullptr;
  union {
    const void* none = nullptr;
    const ListInfo* list;
    const MapInfo* map;
    const CallbackInfo* callback;
    const EventInfo* event;
    const ScriptInfo* script;
    const TypeInfo* container;
  };

  bool IsNumber() const noexcept { return form >= Form::Int8 && form <= Form::Double; }
  bool IsContainer() const noexcept { return form == Form::List || form == Form::Map; }
  // Moves `from` to `to`, which holds a value already.
  void Assign(void* to, void* from) const {
    if (assign != nullptr)
      assign(to, from);
    else
      std::memcpy(to, from, size);
  }
  // "int", "Druv.Base.Config": C++ names with dots.
  std::string GetName() const;
};

// A parameter of type const Class&, while a call is prepared.
struct ClassReference {
  const Class* type;
  operator const Class&() const noexcept { return *type; }
};

struct Parameter {
  enum class Way : uint8_t { In, Out, InOut };
  const TypeInfo* type;
  Way way;
};

// The declared types of a function.
struct FunctionType {
  const TypeInfo* result;  // null when it returns nothing
  std::span<const Parameter> parameters;
  size_t inputs;    // parameters that are arguments
  bool hasOutputs;  // whether some are further results

  static constexpr size_t kMostParameters = 17;  // the object counts when a method is replaced
};

}  // namespace scenix
